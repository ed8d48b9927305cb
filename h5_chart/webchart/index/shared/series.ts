/** What all indicators have in common: the bars they compute over, their hit shapes, and their values in the legend. */
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { getElementsFrom } from '../../bars/barStore'
import { getDigitsType } from '../../objects/indicatorOptions'
import { shock_cache_data_begin, shock_cache_data_end } from '../../objects/indicatorResults'
import { isMouseIn } from '../../paint/hit'
import { objSelAssistMap } from '../../state/engine'
import { webChart_GetPanelParamByName } from '../../state/lookups'
import type { _PanelParam, DrawObj, KLinePoint, TopLeftTextItem } from '../../state/records'

/** The window of bars around the view over which an indicator computes its results, newest first. */
export function barsToCompute(obj: DrawObj, firstIndex: number, width: number): { begin: number; bars: KLinePoint[] } {
  const begin = shock_cache_data_begin(firstIndex, width)
  return { begin, bars: getElementsFrom(obj.belong ?? '', begin, shock_cache_data_end(begin, width)) }
}

/**
 * Whether a point of the panel lies on an indicator. Its shapes are in panel pixels: they are made anew when the chart has
 * moved, by less than a bar too, or when its prices are scaled anew.
 */
export function isOnShapes(
  x: number,
  y: number,
  obj: DrawObj,
  panel: _PanelParam,
  makeShapes: (scalePanel: _PanelParam) => unknown[],
): boolean {
  const { first_element_idx: begin, last_element_idx: end, wItem } = panel
  const scalePanel = webChart_GetPanelParamByName(obj.y_control)
  if (!scalePanel) return false
  const view = [getXValueByIdx(0, panel), wItem, getYaxisValue(0, scalePanel), getYaxisValue(1, scalePanel)].join()
  const known = objSelAssistMap[obj.name]
  if (known?.view !== view || known.begin !== begin || known.end !== end) {
    objSelAssistMap[obj.name] = { list: makeShapes(scalePanel), begin, end, view }
  }
  return isMouseIn(x, y, obj)
}

/** A value of the legend, with the indicator's decimals; "N/A" where the series has none. */
export function legendValue(obj: DrawObj, value: number | null | undefined, color: string): TopLeftTextItem {
  const digits = getDigitsType(obj.strandOption.digitsType, webChart_GetPanelParamByName(obj.belong))
  return { text: Number.isFinite(value) ? Number(value).toFixed(digits) : 'N/A', color }
}
