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

/** Whether a point of the panel lies on one of the lines. */
export function isOnLines(
  x: number,
  y: number,
  obj: DrawObj,
  panel: _PanelParam,
  { begin = 0 }: IndexData,
  lines: readonly Series[],
  shift = 0,
): boolean {
  return isOnShapes(x, y, obj, panel, (scalePanel) => {
    const from = Math.max(panel.first_element_idx, begin)
    const to = Math.max(panel.last_element_idx + 1, begin)
    const placeOf = (value: number | null | undefined, k: number): Point => ({
      x: getXValueByIdx(from + k - shift, panel),
      y: getYaxisValue(Number(value ?? Number.NaN), scalePanel),
    })
    return lines.flatMap((series) => {
      const places = series.slice(from - begin, to - begin).map(placeOf)
      return places.slice(1).map((place, k) => [places[k], place])
    })
  })
}

/** A value of the legend, with the indicator's decimals; "N/A" where the series has none. */
export function legendValue(obj: DrawObj, value: number | null | undefined, color: string): TopLeftTextItem {
  const digits = getDigitsType(obj.strandOption.digitsType, webChart_GetPanelParamByName(obj.belong))
  return { text: Number.isFinite(value) ? Number(value).toFixed(digits) : 'N/A', color }
}
