/** Functions for all indicators: the bars to compute, hit tests, and the values in the legend. */
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { getElementsFrom } from '../../bars/barStore'
import { getDigitsType } from '../../objects/indicatorOptions'
import { shock_cache_data_begin, shock_cache_data_end } from '../../objects/indicatorResults'
import { isMouseIn } from '../../paint/hit'
import { objSelAssistMap } from '../../state/engine'
import { webChart_GetPanelParamByName } from '../../state/lookups'
import type { _PanelParam, DrawObj, KLinePoint, TopLeftTextItem } from '../../state/records'

/**
 * Returns the bars around the view for which an indicator computes results, newest first. `begin` is the
 * index of the newest of them.
 */
export function barsToCompute(
  obj: DrawObj,
  firstIndex: number,
  canvasWidth: number,
): { begin: number; bars: KLinePoint[] } {
  const begin = shock_cache_data_begin(firstIndex, canvasWidth)
  return { begin, bars: getElementsFrom(obj.belong ?? '', begin, shock_cache_data_end(begin, canvasWidth)) }
}

/**
 * Whether a point of the panel hits an indicator. The shapes are in panel pixels. They are created again after the
 * chart has moved, even by less than a bar, and after its prices have been scaled.
 */
export function hitTestShapes(
  x: number,
  y: number,
  obj: DrawObj,
  panel: _PanelParam,
  makeShapes: (yAxisPanel: _PanelParam) => unknown[],
): boolean {
  const { first_element_idx: begin, last_element_idx: end, wItem } = panel
  const yAxisPanel = webChart_GetPanelParamByName(obj.y_control)
  if (!yAxisPanel) return false
  const viewKey = [getXValueByIdx(0, panel), wItem, getYaxisValue(0, yAxisPanel), getYaxisValue(1, yAxisPanel)].join()
  const cached = objSelAssistMap[obj.name]
  if (cached?.view !== viewKey || cached.begin !== begin || cached.end !== end) {
    objSelAssistMap[obj.name] = { list: makeShapes(yAxisPanel), begin, end, view: viewKey }
  }
  return isMouseIn(x, y, obj)
}

/**
 * Returns a legend entry with a value, rounded to the indicator's number of decimals, or with "N/A"
 * if the bar has no value.
 */
export function legendValue(obj: DrawObj, value: number | null | undefined, color: string): TopLeftTextItem {
  const digits = getDigitsType(obj.strandOption.digitsType, webChart_GetPanelParamByName(obj.belong))
  return { text: Number.isFinite(value) ? Number(value).toFixed(digits) : 'N/A', color }
}
