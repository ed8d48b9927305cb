/** Functions for all indicators: the bars to compute, parts of their series, hit tests, and values in the legend. */
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { getElementsFrom } from '../../bars/barStore'
import { getDigitsType } from '../../objects/indicatorOptions'
import { shock_cache_data_begin, shock_cache_data_end } from '../../objects/indicatorResults'
import { isMouseIn } from '../../paint/hit'
import { objSelAssistMap } from '../../state/engine'
import { webChart_GetPanelParamByName } from '../../state/lookups'
import type { _PanelParam, DrawObj, IndexData, Point, TopLeftTextItem } from '../../state/records'

/** A value with the index of its bar. Some indicators choose the colour by `type`. */
export interface IndexBar extends Point {
  type?: number
}

export const isIndexBar = (value: unknown): value is IndexBar => typeof value === 'object'

/**
 * Returns the bars around the view for which an indicator computes results, newest first. `begin` is the
 * index of the newest of them.
 */
export function barsToCompute(obj: DrawObj, firstIndex: number, canvasWidth: number) {
  const begin = shock_cache_data_begin(firstIndex, canvasWidth)
  return { begin, bars: getElementsFrom(obj.belong ?? '', begin, shock_cache_data_end(begin, canvasWidth)) }
}

/** The results of an indicator, and a range of bars. Both indexes are included. */
interface ResultsInRange {
  readonly data: IndexData
  readonly firstIndex: number
  readonly lastIndex: number
}

/**
 * Returns the values of a series for a range of bars, as far as they are computed. `beginIndex` is the index of the bar
 * to which the first value belongs.
 */
export function valuesInRange<Value = number>({ data, firstIndex, lastIndex }: ResultsInRange, seriesName: string) {
  const { begin = 0, [seriesName]: series = [] } = data
  // Limited to `begin`, because `slice` would count a negative position from the end of the series.
  const beginIndex = Math.max(firstIndex, begin)
  const endIndex = Math.max(lastIndex + 1, begin)
  const values: Value[] = series.slice(beginIndex - begin, endIndex - begin)
  return { beginIndex, values }
}

/** Like `valuesInRange`, but returns each value with the index of its bar. */
export function barsInRange(range: ResultsInRange, seriesName: string): IndexBar[] {
  const { beginIndex, values } = valuesInRange<number | IndexBar>(range, seriesName)
  return values.map((value, k) => (isIndexBar(value) ? value : { x: beginIndex + k, y: value }))
}

/** Returns the value of a series at a bar, or undefined if it isn't computed. */
export function valueAtBar(data: IndexData, seriesName: string, barIndex: number): number | undefined {
  const { begin = 0, [seriesName]: series } = data
  return series?.[barIndex - begin]
}

/** Returns the position of a value in the panel. */
export const positionOf = ({ x, y }: IndexBar, panel: _PanelParam, yAxisPanel: _PanelParam): Point => ({
  x: getXValueByIdx(x, panel),
  y: getYaxisValue(y, yAxisPanel),
})

/**
 * Whether a point of the panel hits an indicator. The shapes are in panel pixels, and cached until the view changes.
 */
export function hitTestShapes(
  x: number,
  y: number,
  obj: DrawObj,
  panel: _PanelParam,
  makeShapes: (yAxisPanel: _PanelParam) => unknown[],
): boolean {
  const yAxisPanel = webChart_GetPanelParamByName(obj.y_control)
  if (!yAxisPanel) return false

  const { first_element_idx: begin, last_element_idx: end } = panel
  // Identifies the position and the scale of both axes, which may change by less than a bar.
  const timeAxis = [getXValueByIdx(0, panel), panel.wItem]
  const priceAxis = [getYaxisValue(0, yAxisPanel), getYaxisValue(1, yAxisPanel)]
  const view = [...timeAxis, ...priceAxis].join()
  const cached = objSelAssistMap[obj.name]
  const isCurrent = cached?.view === view && cached.begin === begin && cached.end === end
  if (!isCurrent) objSelAssistMap[obj.name] = { list: makeShapes(yAxisPanel), begin, end, view }
  // Tests the shapes in `objSelAssistMap`.
  return isMouseIn(x, y, obj)
}

/**
 * Returns a legend entry with a value, rounded to the indicator's number of decimals, or with "N/A"
 * if the bar has no value.
 */
export function legendValue(obj: DrawObj, value: number | null | undefined, color: string): TopLeftTextItem {
  if (!Number.isFinite(value)) return { text: 'N/A', color }
  const digits = getDigitsType(obj.strandOption.digitsType, webChart_GetPanelParamByName(obj.belong))
  return { text: Number(value).toFixed(digits), color }
}
