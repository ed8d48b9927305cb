/**
 * Updates the values that the page's legend shows: those of the bar under the crosshair. Without a crosshair, these are
 * the prices of the newest visible bar, and the newest values of the indicators.
 */
import { webChart_GetPanelParamByCoordinate } from '../axes/panelAt'
import { getValueByY } from '../axes/priceScale'
import { getXaxisIdx } from '../axes/viewport'
import { barsOfPanel, getElement } from '../bars/barStore'
import { indexModules } from '../objects/kinds'
import { checkPeriodVisible } from '../objects/periodVisibility'
import { _drawObjArray, engine, indexDataMap } from '../state/engine'
import { mainPanelNameOf, webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'
import { webChartWorkAreaType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { isIndexType, isKLineDrawObj } from '../vocabulary/toolTypes'
import { calcCurrentMouseItem } from './seriesValues'

/** Updates the values of one object in the legend. `index` is the slot of the bar, and negative for future slots. */
export function webchart_calcCurrentMouseItemValue(
  obj: DrawObj,
  index: number,
  bar: Partial<KLinePoint>,
  price?: number,
) {
  if (isKLineDrawObj(obj)) {
    calcCurrentMouseItem(obj, bar)
    return
  }
  const results = indexDataMap[obj.name]
  const panel = webChart_GetPanelParamByName(obj.belong)
  if (!results || !panel) return
  if (!checkPeriodVisible(obj, panel)) {
    // Removes the values from the legend, but not the title, because the object is hidden in this period.
    results._top_left_TextArr?.splice(1)
    return
  }
  const barIndex = Math.max(index, 0)
  // A series that is shifted into the future also has values in the first `shift` future slots (-1, -2 and so on).
  const valueIndex = Math.max(index, -(results.shift || 0))
  indexModules.find(obj.type)?.calcCurrentMouseItem?.(obj, barIndex, valueIndex, price)
}

/** Returns the slot of an indicator's newest value. */
function newestValueSlot({ name }: DrawObj): number {
  // `shift` slots to the right of the newest bar. Without a shift, at the bar with the index `begin`.
  const { shift, begin } = indexDataMap[name] ?? {}
  return Number.isFinite(shift) ? -Number(shift) : (begin ?? 0)
}

/** Main panels of the charts whose values are updated in the next frame. */
const pendingPanels = new Set<_PanelParam>()

/**
 * Returns the price of the crosshair and its x position in px of the main panel, if it is on this chart's plot area.
 */
function crosshairOver(mainPanel: _PanelParam) {
  const position = engine.webchartContainerAreaMouseMove_event
  if (!engine.showCrossLine || !position) return undefined
  const { offsetX: x, offsetY: y } = position
  const { e: panel, t: area } = webChart_GetPanelParamByCoordinate(x, y)
  if (!panel || area !== webChartWorkAreaType.DRAW_AREA) return undefined
  if (webChart_GetMainPanelByPanel(panel) !== mainPanel) return undefined
  return { x: x - panel.x, price: Number(getValueByY(y - panel.y, panel)) }
}

/** Updates the values in the legend of a chart. By default, `crosshair` is the visible crosshair. */
export function _draw_top_left_hocl_text(mainPanel: _PanelParam, crosshair = crosshairOver(mainPanel)): void {
  pendingPanels.delete(mainPanel)
  const crosshairSlot = crosshair && getXaxisIdx(crosshair.x, mainPanel).idx
  const bar = nearestBar(crosshairSlot ?? mainPanel.first_element_idx, mainPanel)
  for (const obj of _drawObjArray) {
    const hasValues = isIndexType(obj) || isKLineDrawObj(obj)
    if (!hasValues || mainPanelNameOf(obj.draw_where) !== mainPanel.name) continue
    // The series of bars only uses `bar`, indicators only the slot.
    webchart_calcCurrentMouseItemValue(obj, crosshairSlot ?? newestValueSlot(obj), bar, crosshair?.price)
  }
  page.webchart_update_topLeftData?.()
}

/** Returns the bar in a slot. For slots beyond the ends of the series, returns the newest or the oldest bar. */
function nearestBar(slotIndex: number, mainPanel: _PanelParam): Partial<KLinePoint> {
  const oldestBar = barsOfPanel(mainPanel).at(-1) ?? {}
  return getElement(Math.max(slotIndex, 0), mainPanel) ?? oldestBar
}

/**
 * Updates the values in the legend of a chart in the next frame, and only once, however many ticks arrive until then.
 */
export function refreshLegendSoon(mainPanel: _PanelParam): void {
  if (pendingPanels.size === 0) {
    requestAnimationFrame(() => {
      const panels = [...pendingPanels]
      pendingPanels.clear()
      for (const panel of panels) _draw_top_left_hocl_text(panel)
    })
  }
  pendingPanels.add(mainPanel)
}
