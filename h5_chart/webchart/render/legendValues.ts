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
import { _drawObjArray, engine, indexDataMap, webChartPanelArray } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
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
  // A series that is shifted into the future also has values in the first `shift` future slots (-1, -2 and so on).
  const rawIndex = Math.max(index, -(results.shift || 0))
  indexModules.find(obj.type)?.calcCurrentMouseItem?.(obj, Math.max(index, 0), rawIndex, price)
}

/** Returns the slot whose values an object shows in the legend while there is no crosshair. */
function defaultLegendSlot(obj: DrawObj, firstIndex: number): number {
  if (isKLineDrawObj(obj)) return firstIndex
  // The newest value of an indicator is `shift` slots to the right of the newest bar. Without a shift, it is at the bar
  // with the index `begin`.
  const { shift, begin } = indexDataMap[obj.name] ?? {}
  return Number.isFinite(shift) ? -Number(shift) : (begin ?? 0)
}

/** Main panels of the charts whose values are updated in the next frame. */
const pendingPanels = new Set<_PanelParam>()

/** Returns the price of the crosshair and its x position in px of the main panel, if it is on this chart's plot area. */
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
  const panels = webChartPanelArray.filter(({ name, belong }) => name === mainPanel.name || belong === mainPanel.name)
  const firstIndex = Math.max(mainPanel.first_element_idx, 0)
  const crosshairIndex = crosshair && getXaxisIdx(crosshair.x, mainPanel).idx
  // Beyond the ends of the series, the values are those of the nearest bar.
  const barIndex = Math.max(crosshairIndex ?? firstIndex, 0)
  const oldestBar = barsOfPanel(mainPanel).at(-1) ?? {}
  const bar = getElement(barIndex, mainPanel) ?? oldestBar
  for (const { name } of panels) {
    for (const obj of _drawObjArray) {
      const isInLegend = obj.draw_where === name && (isIndexType(obj) || isKLineDrawObj(obj))
      if (!isInLegend) continue
      const index = crosshairIndex ?? defaultLegendSlot(obj, firstIndex)
      webchart_calcCurrentMouseItemValue(obj, index, bar, crosshair?.price)
    }
  }
  page.webchart_update_topLeftData?.()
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
