/** Lays out the panels of a chart, and creates the panels that indicators need. */
import { webChart_ChangePanelSize } from '../axes/viewport'
import { getDigitsType, getWebchartYaxisthItem } from '../objects/indicatorOptions'
import { axisColumnWidth, setAxisColumnWidth } from '../render/axisWidth'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { _drawObjArray, engine, parentBoxInfoMap } from '../state/engine'
import { extraAxisPanelsOf, stackedPanelsOf, webChart_CreatePanelNameByPrefix } from '../state/lookups'
import { plotHeight } from '../state/plot'
import type { _PanelParam, DrawObj } from '../state/records'
import { services } from '../state/services'
import { fullScreenMode, webChartPanelType, webchart_start_y } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_CreatePanelParam } from './boxes'

/** Creates a sub-panel for an indicator that isn't painted over the bars. */
export function createAssistPanel(obj: DrawObj, mainPanel: _PanelParam): _PanelParam {
  const name = obj.draw_where || webChart_CreatePanelNameByPrefix(mainPanel.name)
  const panel = webChart_CreatePanelParam(name, {
    ...sharedPanelFields(mainPanel),
    panel_type: webChartPanelType.w_child,
    hide_type: mainPanel.hide_type,
    // Height of a grid cell in px: half of that in the main panel, or more if that is too low.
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

/** Creates an additional price axis for an indicator that is painted over the bars, but has its own scale. */
export function createYAxisPanel(obj: DrawObj, mainPanel: _PanelParam): _PanelParam {
  const name = obj.y_control || webChart_CreatePanelNameByPrefix(mainPanel.name)
  const panel = webChart_CreatePanelParam(name, {
    ...sharedPanelFields(mainPanel),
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

/**
 * Returns the fields that are the same in all sub-panels and additional price axes of a chart. The zoom and the scroll
 * position are those of the main panel, so that all bars are aligned.
 */
function sharedPanelFields(mainPanel: _PanelParam): Partial<_PanelParam> {
  const { name, wItem, wItemRect, xOffset, xOffset_prev, rateLevel, period, cur_utc } = mainPanel
  // `k_line_type` -1 means that the panel doesn't show the bars.
  return { belong: name, k_line_type: -1, wItem, wItemRect, xOffset, xOffset_prev, rateLevel, period, cur_utc }
}

const sumOf = (heights: readonly number[]): number => heights.reduce((sum, height) => sum + height, 0)

/**
 * Returns the heights of the panels outside full screen. The user has chosen the height of the main panel. Each
 * sub-panel has a third of it.
 */
function getPageLayoutHeights(panels: readonly _PanelParam[]): number[] {
  const mainHeight = engine.webChart_mainPanelH
  return createHeights(panels, mainHeight, 0.33 * mainHeight)
}

/**
 * Returns the heights of the panels in full screen, which add up to `totalHeight`. By default, the main panel is three
 * times as high as a sub-panel. With `keepRatio`, the panels keep the ratio of their current heights, if they have any.
 */
function getFullScreenHeights(panels: readonly _PanelParam[], totalHeight: number, keepRatio: boolean): number[] {
  const currentHeights = panels.map(({ height }) => height)
  if (keepRatio && currentHeights.some((height) => height > 0)) {
    const scale = totalHeight / sumOf(currentHeights)
    return currentHeights.map((height) => height * scale)
  }
  if (panels.length === 1) return [totalHeight]
  // `createHeights` adds the time axis to the lowest panel.
  const heightWithoutTimeAxis = totalHeight - panels[0].x_axis.height
  // The main panel counts as three sub-panels.
  const subPanelHeight = heightWithoutTimeAxis / (panels.length + 2)
  return createHeights(panels, 3 * subPanelHeight, subPanelHeight)
}

/** Returns the heights of the panels, from top to bottom. The lowest sub-panel also contains the time axis. */
function createHeights([mainPanel, ...subPanels]: readonly _PanelParam[], mainHeight: number, subPanelHeight: number) {
  const heights = [mainHeight, ...subPanels.map(() => subPanelHeight)]
  if (subPanels.length > 0) heights[heights.length - 1] += mainPanel.x_axis.height
  return heights
}

/**
 * Sorts the sub-panels of a chart in the order of `panelNames`, and their indicators in the same order. A saved chart
 * creates its panels in the order of its indicators.
 */
export function sortSubPanels(mainPanel: _PanelParam, panelNames: readonly string[]): void {
  const getPosition = (panelName: string) => panelNames.indexOf(panelName)
  mainPanel.child.sort((a, b) => getPosition(a.name) - getPosition(b.name))

  const subPanelNames = new Set(mainPanel.child.map(({ name }) => name))
  const isInSubPanel = ({ draw_where }: DrawObj) => subPanelNames.has(draw_where)
  const indicators = _drawObjArray.filter(isInSubPanel)
  // The indicators exchange their places in the list. All other objects stay where they are.
  const places = indicators.map((obj) => _drawObjArray.indexOf(obj))
  indicators.sort((a, b) => getPosition(a.draw_where) - getPosition(b.draw_where))
  for (const [i, obj] of indicators.entries()) _drawObjArray[places[i]] = obj
}

/**
 * The latest layout for each set of panels, by `getLayoutKey`. A layout maps panel names to heights, from top to
 * bottom.
 */
const layouts = new Map<string, ReadonlyMap<string, number>>()

const getLayoutKey = (panels: readonly _PanelParam[]): string =>
  panels
    .map(({ name }) => name)
    .sort()
    .join()

function saveLayout(panels: readonly _PanelParam[]): void {
  layouts.set(getLayoutKey(panels), new Map(panels.map(({ name, height }) => [name, height])))
}

/**
 * Call before undo or redo, and call the returned function afterwards. If panels were added or removed, it restores the
 * order and, in full screen, the heights that the chart had when it last contained exactly these panels.
 */
services.captureLayout = (mainPanel) => {
  // Copied, because undo and redo lay out the chart, which replaces the saved layouts.
  const previousLayouts = new Map(layouts)
  const initialKey = getLayoutKey(stackedPanelsOf(mainPanel))
  return () => {
    const panels = stackedPanelsOf(mainPanel)
    const key = getLayoutKey(panels)
    const heights = previousLayouts.get(key)
    if (key === initialKey || !heights) return
    sortSubPanels(mainPanel, [...heights.keys()])
    for (const panel of panels) panel.height = heights.get(panel.name) ?? 0
    webChart_LayoutPanel(mainPanel, true)
  }
}

/**
 * Sets the sizes and positions of a main panel and its sub-panels. With `keepRatio`, keeps the ratio of their heights
 * in full screen. Only the lowest panel shows the time axis.
 */
export function webChart_LayoutPanel(mainPanel: _PanelParam, keepRatio = false): void {
  const container = engine._parentDiv
  if (!container) return
  const panels = stackedPanelsOf(mainPanel)
  const isFullScreen = engine._chartFullScreen !== fullScreenMode.NONE
  // The container may be hidden.
  if (isFullScreen && container.clientHeight === 0) return
  const heights = isFullScreen
    ? getFullScreenHeights(panels, container.clientHeight, keepRatio)
    : getPageLayoutHeights(panels)
  // In full screen, the container fills the screen.
  if (!isFullScreen) container.style.height = `${sumOf(heights)}px`

  fitPriceAxes(mainPanel)
  const width = container.clientWidth
  stackPanels(panels, heights, width)
  saveLayout(panels)
  layOutExtraAxes(mainPanel, width)

  page.webchart_resize_setPannelListLine?.(mainPanel.name)
  placeButtons(mainPanel, panels)
}

/** Fits the price axes of a chart to their number of columns. Each column keeps its width. */
const fitPriceAxes = (mainPanel: _PanelParam): void => setAxisColumnWidth(mainPanel, axisColumnWidth(mainPanel))

/** Places panels one below the other. The lowest one shows the time axis. */
function stackPanels(panels: readonly _PanelParam[], heights: readonly number[], width: number): void {
  let top = 0
  for (const [i, panel] of panels.entries()) {
    const isLowest = i === panels.length - 1
    panel.x_axis.visibility = isLowest
    panel.axisXY_rightBottom_cross_visibility = isLowest
    webChart_ChangePanelSize(panel, 0, top, width, heights[i])
    top += heights[i]
  }
}

/** Minimum height of a plot area, in px, when the user moves the border of a panel. */
const minPlotHeight = 50

/**
 * Moves the upper border of a sub-panel up by `wantedShift` px, or down if that is negative, as far as both panels keep
 * their minimum height. Returns by how many px the border has moved.
 */
export function movePanelBorder(subPanel: _PanelParam, wantedShift: number): number {
  const panels = stackedPanelsOf(subPanel)
  const upperPanel = panels[panels.indexOf(subPanel) - 1]
  if (!upperPanel) return 0
  const timeAxisHeight = subPanel.x_axis.visibility ? subPanel.x_axis.height : 0
  const minHeight = minPlotHeight + timeAxisHeight
  // By how many px each panel can shrink: 0 if it is already lower than the minimum, for example on a small screen.
  const spareAbove = Math.max(upperPanel.height - minPlotHeight, 0)
  const spareBelow = Math.max(subPanel.height - minHeight, 0)
  const shift = Math.min(Math.max(wantedShift, -spareBelow), spareAbove)
  if (shift === 0) return 0
  const { relativeY: top, width, height } = subPanel
  webChart_ChangePanelSize(subPanel, 0, top - shift, width, height + shift)
  webChart_ChangePanelSize(upperPanel, 0, upperPanel.relativeY, upperPanel.width, upperPanel.height - shift)
  saveLayout(panels)
  // The first panel is the main panel. Only this one has additional price axes.
  const extraAxes = upperPanel === panels[0] ? layOutExtraAxes(upperPanel, width) : []
  for (const panel of [upperPanel, ...extraAxes, subPanel]) webChart_RedrawPanel(panel)
  return shift
}

/** Fits the additional price axes to the plot area of the main panel, and returns them. */
function layOutExtraAxes(mainPanel: _PanelParam, width: number): readonly _PanelParam[] {
  const axisPanels = extraAxisPanelsOf(mainPanel)
  const height = plotHeight(mainPanel)
  for (const panel of axisPanels) webChart_ChangePanelSize(panel, 0, 0, width, height)
  return axisPanels
}

function placeButtons(mainPanel: _PanelParam, panels: readonly _PanelParam[]): void {
  for (const { canvasWrap, x_axis } of panels) {
    const resetButton = canvasWrap.querySelector<HTMLElement>('.reset')
    if (resetButton) resetButton.style.bottom = `${x_axis.visibility ? x_axis.height - 1 : 0}px`
  }
  const exitButton = parentBoxInfoMap[mainPanel.name].el.querySelector<HTMLElement>('.full')
  if (exitButton) exitButton.style.bottom = `${mainPanel.x_axis.visibility ? 35 : 10}px`
}
