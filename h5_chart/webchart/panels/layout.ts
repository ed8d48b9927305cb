/** How a chart's panels share the container, and the panels that are made for indicators. */
import { webChart_ChangePanelSize } from '../axes/viewport'
import { getDigitsType, getWebchartYaxisthItem } from '../objects/indicatorOptions'
import { columnWidth, setAxisWidth } from '../render/axisWidth'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { _drawObjArray, engine, parentBoxInfoMap } from '../state/engine'
import { extraPriceAxes, stackOf, webChart_CreatePanelNameByPrefix } from '../state/lookups'
import { plotHeight } from '../state/plot'
import type { _PanelParam, DrawObj } from '../state/records'
import { services } from '../state/services'
import { fullScreenMode, webChartPanelType, webchart_start_y } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_CreatePanelParam } from './boxes'

/** Makes the panel under the main panel in which an indicator is painted on a scale of its own. */
export function createAssistPanel(obj: DrawObj, mainPanel: _PanelParam): _PanelParam {
  const name = obj.draw_where || webChart_CreatePanelNameByPrefix(mainPanel.name)
  const panel = webChart_CreatePanelParam(name, {
    ...sharedWithMainPanel(mainPanel),
    panel_type: webChartPanelType.w_child,
    hide_type: mainPanel.hide_type,
    hItemFixed: getWebchartYaxisthItem(mainPanel.hItemFixed / 2),
    firstIndexName: obj.name,
  })
  Object.assign(panel.y_axis, {
    start_y: webchart_start_y / 2,
    idx0_value: mainPanel.y_axis.idx0_value,
    precision: getDigitsType(obj.strandOption.digitsType, mainPanel),
  })
  mainPanel.child.push(panel)
  obj.draw_where = name
  obj.y_control = name
  webChart_LayoutPanel(mainPanel)
  return panel
}

/** Makes an extra price axis for an indicator that is painted over the bars. */
export function createYAxisPanel(obj: DrawObj, mainPanel: _PanelParam): _PanelParam {
  const name = obj.y_control || webChart_CreatePanelNameByPrefix(mainPanel.name)
  const panel = webChart_CreatePanelParam(name, {
    ...sharedWithMainPanel(mainPanel),
    panel_type: webChartPanelType.h_child,
  })
  panel.offscreenCanvas.style.zIndex = mainPanel.offscreenCanvas.style.zIndex
  panel.x_axis.visibility = false
  panel.y_axis.precision = getDigitsType(obj.strandOption.digitsType, mainPanel)
  mainPanel.child.push(panel)
  obj.y_control = name
  webChart_LayoutPanel(mainPanel)
  return panel
}

/** The bars of all panels of a chart stand under each other. */
function sharedWithMainPanel(mainPanel: _PanelParam): Partial<_PanelParam> {
  const { name, wItem, wItemRect, xOffset, xOffset_prev, rateLevel, period, cur_utc } = mainPanel
  return { belong: name, k_line_type: -1, wItem, wItemRect, xOffset, xOffset_prev, rateLevel, period, cur_utc }
}

interface Heights {
  readonly main: number
  readonly subPanels: readonly number[]
}

/** In the page: a main panel of the height that the user chose, a third of it for each sub-panel, and the time axis below. */
function heightsInPage(main: number, subPanelCount: number, timeAxis: number): Heights {
  return { main, subPanels: withTimeAxisBelow(0.33 * main, subPanelCount, timeAxis) }
}

/** In full screen: the main panel is as high as three sub-panels. */
function heightsInFullScreen(total: number, subPanelCount: number, timeAxis: number): Heights {
  if (subPanelCount === 0) return { main: total, subPanels: [] }
  const subPanel = (total - timeAxis) / (subPanelCount + 3)
  return { main: 3 * subPanel, subPanels: withTimeAxisBelow(subPanel, subPanelCount, timeAxis) }
}

/** In full screen after the user has moved a border: everyone keeps the share it has now. */
function heightsByShare(total: number, main: number, subPanels: readonly number[]): Heights {
  const scale = total / subPanels.reduce((sum, height) => sum + height, main)
  return { main: main * scale, subPanels: subPanels.map((height) => height * scale) }
}

const withTimeAxisBelow = (height: number, count: number, timeAxis: number) =>
  Array.from({ length: count }, (_, i) => (i === count - 1 ? height + timeAxis : height))

/** Brings the panels of a chart into this order, and so the indicators on them: by their list, a saved chart opens its panels. */
export function stackPanels(mainPanel: _PanelParam, order: readonly string[]): void {
  const placeOf = (panelName: string) => order.indexOf(panelName)
  mainPanel.child.sort((a, b) => placeOf(a.name) - placeOf(b.name))
  const panels = new Set(mainPanel.child.map(({ name }) => name))
  const isBelow = ({ draw_where }: DrawObj) => panels.has(draw_where)
  const indicators = _drawObjArray.filter(isBelow).sort((a, b) => placeOf(a.draw_where) - placeOf(b.draw_where))
  for (const [i, obj] of _drawObjArray.entries()) if (isBelow(obj)) _drawObjArray[i] = indicators.shift() ?? obj
}

/** By the panels of a chart, in any order: how it last stood with just these, from the top, and how high each was. */
const layouts = new Map<string, ReadonlyMap<string, number>>()

const panelsIn = (stack: readonly _PanelParam[]): string =>
  stack
    .map(({ name }) => name)
    .sort()
    .join()

function noteLayout(stack: readonly _PanelParam[]): void {
  layouts.set(panelsIn(stack), new Map(stack.map(({ name, height }) => [name, height])))
}

services.keepLayout = (mainPanel) => {
  const before = new Map(layouts)
  const panels = panelsIn(stackOf(mainPanel))
  return () => {
    const stack = stackOf(mainPanel)
    const heights = panelsIn(stack) === panels ? undefined : before.get(panelsIn(stack))
    if (!heights) return
    stackPanels(mainPanel, [...heights.keys()])
    for (const panel of stack) panel.height = heights.get(panel.name) ?? 0
    webChart_LayoutPanel(mainPanel, true)
  }
}

/** Sizes and stacks a main panel and its sub-panels. Only the lowest one shows the time axis. */
export function webChart_LayoutPanel(mainPanel: _PanelParam, keepRatio = false): void {
  const container = engine._parentDiv
  if (!container) return
  const stack = stackOf(mainPanel)
  const [, ...subPanels] = stack
  const timeAxis = mainPanel.x_axis.height
  const inPage = engine._chartFullScreen === fullScreenMode.NONE

  let heights: Heights
  if (inPage) {
    heights = heightsInPage(engine.webChart_mainPanelH, subPanels.length, timeAxis)
    container.style.height = `${heights.subPanels.reduce((sum, height) => sum + height, heights.main)}px`
  } else {
    const total = container.clientHeight
    if (total === 0) return
    const hasHeights = stack.some((panel) => panel.height > 0)
    heights =
      keepRatio && hasHeights
        ? heightsByShare(
            total,
            mainPanel.height,
            subPanels.map((panel) => panel.height),
          )
        : heightsInFullScreen(total, subPanels.length, timeAxis)
  }

  // An additional price axis may have come or gone.
  setAxisWidth(mainPanel, columnWidth(mainPanel))
  const width = container.clientWidth
  let top = 0
  for (const [i, height] of [heights.main, ...heights.subPanels].entries()) {
    const panel = stack[i]
    const isLowest = i === stack.length - 1
    panel.x_axis.visibility = isLowest
    panel.axisXY_rightBottom_cross_visibility = isLowest
    webChart_ChangePanelSize(panel, 0, top, width, height)
    top += height
  }
  noteLayout(stack)
  placeExtraPriceAxes(mainPanel, width)

  page.webchart_resize_setPannelListLine?.(mainPanel.name)
  placeButtons(mainPanel, stack)
}

/** How high a panel stays when the user moves its border, px. */
const lowestPlot = 50

/** Moves the upper border of a sub-panel up by so many px, as far as both panels stay readable. Tells how far it went. */
export function movePanelBorder(subPanel: _PanelParam, wanted: number): number {
  const stack = stackOf(subPanel)
  const above = stack[stack.indexOf(subPanel) - 1]
  if (!above) return 0
  const timeAxis = subPanel.x_axis.visibility ? subPanel.x_axis.height : 0
  const highest = Math.max(above.height - lowestPlot, 0)
  const lowest = Math.min(lowestPlot + timeAxis - subPanel.height, 0)
  const shift = Math.min(Math.max(wanted, lowest), highest)
  if (shift === 0) return 0
  const { relativeY: top, width, height } = subPanel
  webChart_ChangePanelSize(subPanel, 0, top - shift, width, height + shift)
  webChart_ChangePanelSize(above, 0, above.relativeY, above.width, above.height - shift)
  noteLayout(stack)
  const extraAxes = above === stack[0] ? placeExtraPriceAxes(above, width) : []
  for (const panel of [above, ...extraAxes, subPanel]) webChart_RedrawPanel(panel)
  return shift
}

/** Each is as high as the area in which the bars are painted. */
function placeExtraPriceAxes(mainPanel: _PanelParam, width: number): readonly _PanelParam[] {
  const axes = extraPriceAxes(mainPanel)
  const height = plotHeight(mainPanel)
  for (const panel of axes) webChart_ChangePanelSize(panel, 0, 0, width, height)
  return axes
}

function placeButtons(mainPanel: _PanelParam, stack: readonly _PanelParam[]): void {
  for (const { canvasWrap, x_axis } of stack) {
    const reset = canvasWrap.querySelector<HTMLElement>('.reset')
    if (reset) reset.style.bottom = `${x_axis.visibility ? x_axis.height - 1 : 0}px`
  }
  const exit = parentBoxInfoMap[mainPanel.name].el.querySelector<HTMLElement>('.full')
  if (exit) exit.style.bottom = `${mainPanel.x_axis.visibility ? 35 : 10}px`
}
