/**
 * What the modules of series indicators have in common: the bars they compute over, keeping a series in step with the live
 * chart, hitting it with a finger, and its values in the legend. Element k of a series belongs to the bar `begin` + k.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { getElementsFrom } from '../bars/barStore'
import { emptyRange, type ValueRange, widenRange } from '../bars/valueRange'
import { getDigitsType } from '../objects/indicatorOptions'
import { shock_cache_data_begin, shock_cache_data_end } from '../objects/indicatorResults'
import { isMouseIn } from '../paint/hit'
import { objSelAssistMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj, IndexData, KLinePoint, Point, TopLeftTextItem } from '../state/records'
import { type IndexNewDataType, indexNewDataType } from '../vocabulary/enumerations'

type Series = readonly (number | null | undefined)[]

/** The window of bars around the view over which an indicator computes its results, newest first. */
export function barsToCompute(obj: DrawObj, firstIndex: number, width: number): { begin: number; bars: KLinePoint[] } {
  const begin = shock_cache_data_begin(firstIndex, width)
  return { begin, bars: getElementsFrom(obj.belong ?? '', begin, shock_cache_data_end(begin, width)) }
}

/**
 * Results that lie wholly in the past stay as they are; a new bar only makes all older ones older. True when that is the
 * case, and the newest bar needs no value.
 */
export function liesInThePast(data: IndexData, kind: IndexNewDataType): boolean {
  if (!data.begin) return false
  if (kind === indexNewDataType.ADD) {
    data.begin += 1
    data.end = (data.end ?? 0) + 1
  }
  return true
}

/** Puts the newest bar's value into a series: in place of the last one, or in front of it for a new bar. */
export function putNewest(data: IndexData, series: number[], value: number, kind: IndexNewDataType): void {
  if (kind === indexNewDataType.ADD) {
    series.unshift(value)
    data.end = (data.end ?? 0) + 1
  } else {
    series[0] = value
  }
}

export function rangeOf(...series: readonly Series[]): ValueRange {
  const range = emptyRange()
  for (const values of series) {
    for (const value of values) widenRange(range, value)
  }
  return range
}

/** Whether a point of the panel lies on one of the lines. Their shapes are made once for each view. */
export function isOnLines(
  x: number,
  y: number,
  obj: DrawObj,
  panel: _PanelParam,
  { begin = 0 }: IndexData,
  lines: readonly Series[],
  shift = 0,
): boolean {
  const [first, last] = [panel.first_element_idx, panel.last_element_idx]
  const known = objSelAssistMap[obj.name]
  const scalePanel = webChart_GetPanelParamByName(obj.y_control)
  if (scalePanel && (known?.begin !== first || known.end !== last)) {
    const from = Math.max(first, 0)
    const placeOf = (value: number | null | undefined, k: number): Point => ({
      x: getXValueByIdx(from + k - shift, panel),
      y: getYaxisValue(Number(value ?? Number.NaN), scalePanel),
    })
    const list = lines.flatMap((series) => {
      const places = series.slice(from - begin, last + 1 - begin).map(placeOf)
      return places.slice(1).map((place, k) => [places[k], place])
    })
    objSelAssistMap[obj.name] = { list, begin: first, end: last }
  }
  return isMouseIn(x, y, obj)
}

/** A value of the legend, with the indicator's decimals; "N/A" where the series has none. */
export function legendValue(obj: DrawObj, value: number | null | undefined, color: string): TopLeftTextItem {
  const digits = getDigitsType(obj.strandOption.digitsType, webChart_GetPanelParamByName(obj.belong))
  return { text: Number.isFinite(value) ? Number(value).toFixed(digits) : 'N/A', color }
}
