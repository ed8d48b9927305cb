/** Reads the settings of indicators: parameters, line styles, price source and decimals. */
import simplify from 'simplify-js'
import type { _PanelParam, DrawObj, KLinePoint, Point } from '../state/records'
import { digitsType, type IndexOptionItem, type IndexStyleItem, numberRangeOf } from '../vocabulary/indexOptions'
import { applyToEnum } from '../vocabulary/priceSource'

type WithSettings = Pick<DrawObj, 'strandOption'>

/**
 * Returns a list of an indicator's settings. The list is empty for indicators with their own settings component, which
 * have `true` instead of a list.
 */
function entriesOf<Item extends { name: string }>(obj: WithSettings, list: 'option' | 'styleList'): readonly Item[] {
  const items = obj.strandOption?.[list]
  return Array.isArray(items) ? items : []
}

/** Returns the parameters by name, with the values as they are stored. */
export function getValueFromIndexObjByString(obj: WithSettings): Record<string, unknown> {
  return Object.fromEntries(entriesOf<IndexOptionItem>(obj, 'option').map(({ name, value }) => [name, value]))
}

/**
 * Returns the parameters by name, ready to compute with. Numeric texts become numbers, and values below the minimum are
 * raised to it. Older releases accepted lengths below 1, with which some averages grow to infinity.
 *
 * If an indicator also has lists and switches, pass the types of its parameters as `Values`.
 */
export function getValueFromIndexObj<Values = Record<string, number>>(
  obj: WithSettings & Partial<Pick<DrawObj, 'type'>>,
): Partial<Values> {
  const values = getValueFromIndexObjByString(obj)
  for (const [name, value] of Object.entries(values)) {
    const isNumeric = typeof value !== 'boolean' && typeof value !== 'object'
    if (isNumeric) values[name] = toValidNumber(value, Number(obj.type), name)
  }
  return values as Partial<Values>
}

function toValidNumber(value: unknown, indicatorType: number, name: string): number {
  const range = numberRangeOf(indicatorType, name)
  // For some oscillators, a period of 0 means their default period.
  const minimum = name === 'period' ? 0 : (range?.minimum ?? Number.NEGATIVE_INFINITY)
  const number = range?.isWhole ? Math.trunc(Number(value)) : Number(value)
  // Lengths, which are at least 1, always get a valid value.
  if (Number.isNaN(number) && minimum > 0) return minimum
  return Math.max(number, minimum)
}

/** Returns the line styles of an indicator by name. */
export function getStyleFromIndexObj(obj: WithSettings): Record<string, IndexStyleItem> {
  return Object.fromEntries(entriesOf<IndexStyleItem>(obj, 'styleList').map((style) => [style.name, style]))
}

type Prices = Pick<KLinePoint, 'o' | 'h' | 'l' | 'c'>

const priceGetters: Readonly<Record<number, (bar: Prices) => number>> = {
  [applyToEnum.close]: ({ c }) => c,
  [applyToEnum.open]: ({ o }) => o,
  [applyToEnum.high]: ({ h }) => h,
  [applyToEnum.low]: ({ l }) => l,
  [applyToEnum.hl]: ({ h, l }) => (h + l) / 2,
  [applyToEnum.hlc]: ({ h, l, c }) => (h + l + c) / 3,
  [applyToEnum.hlcc]: ({ h, l, c }) => (2 * c + h + l) / 4,
  [applyToEnum.ohlc]: ({ o, h, l, c }) => (o + h + l + c) / 4,
}

/** Returns the price of a bar that an `applyTo` setting selects. */
export const getValueByType = (bar: Prices, type: number): number | undefined => priceGetters[type]?.(bar)

const fixedDecimals: Readonly<Record<number, number | undefined>> = {
  [digitsType.FIXED_ZERO]: 0,
  [digitsType.FIXED_ONE]: 1,
  [digitsType.FIXED_TWO]: 2,
  [digitsType.FIXED_THREE]: 3,
  [digitsType.FIXED_FIVE]: 5,
}

/**
 * Returns the number of decimals for an indicator's values. It is fixed, or depends on the decimals of the chart's
 * prices.
 */
export function getDigitsType(type: number | undefined, panel: _PanelParam | undefined): number {
  // Prices without decimals count as prices with two.
  const priceDecimals = panel?.y_axis?.precision || 2
  if (type === digitsType.ADD_ONE) return priceDecimals + 1
  if (type === digitsType.ADD_TWO) return priceDecimals + 2
  return fixedDecimals[type ?? digitsType.ORIGIN] ?? priceDecimals
}

/**
 * Thins out a series for low zoom levels. A value becomes null if it is at most `tolerance` away from the line
 * between the remaining values.
 */
export function simplePoint(data: readonly (number | null | undefined)[], tolerance = 1): (number | null)[] {
  const points: Point[] = []
  data.forEach((y, x) => {
    if (typeof y === 'number' && Number.isFinite(y)) points.push({ x, y })
  })
  const remainingPoints = simplify(points, tolerance, true)
  const simplified: (number | null)[] = Array.from(data, () => null)
  for (const { x, y } of remainingPoints) simplified[x] = y
  return simplified
}

/** Returns the height of a grid cell in a sub-panel: the preferred height, but at least 32 px. */
export const getWebchartYaxisthItem = (height: number): number => Math.max(height, 32)
