/** How indicators read their own settings: parameters, line styles, the price of a bar, and the decimals of a value. */
import simplify from 'simplify-js'
import type { _PanelParam, DrawObj, KLinePoint, Point } from '../state/records'
import { digitsType, figureOf, type IndexOptionItem, type IndexStyleItem } from '../vocabulary/indexOptions'
import { applyToEnum } from '../vocabulary/priceSource'

type WithSettings = Pick<DrawObj, 'strandOption'>

/** Kinds with a settings component of their own have `true` in place of a list. */
function settings<Item extends { name: string }>(obj: WithSettings, list: 'option' | 'styleList'): readonly Item[] {
  const items = obj.strandOption?.[list]
  return Array.isArray(items) ? items : []
}

/** The parameters as they are stored. */
export function getValueFromIndexObjByString(obj: WithSettings): Record<string, unknown> {
  return Object.fromEntries(settings<IndexOptionItem>(obj, 'option').map(({ name, value }) => [name, value]))
}

/**
 * The parameters by name, ready to compute with: numeric texts become numbers, and lengths that older versions let through
 * can't make an average grow without end. An indicator that also has lists and switches names their types.
 */
export function getValueFromIndexObj<Values = Record<string, number>>(
  obj: WithSettings & Partial<Pick<DrawObj, 'type'>>,
): Partial<Values> {
  const values = getValueFromIndexObjByString(obj)
  for (const [name, value] of Object.entries(values)) {
    if (typeof value === 'boolean' || typeof value === 'object') continue
    const figure = figureOf(Number(obj.type), name)
    const number = figure?.isWhole ? Math.trunc(Number(value)) : Number(value)
    // Some oscillators take a period of 0 for their usual one.
    const least = name === 'period' ? 0 : (figure?.least ?? Number.NEGATIVE_INFINITY)
    values[name] = Math.max(least > 0 ? number || least : number, least)
  }
  return values as Partial<Values>
}

/** The styles of the drawn series by name. */
export function getStyleFromIndexObj(obj: WithSettings): Record<string, IndexStyleItem> {
  return Object.fromEntries(settings<IndexStyleItem>(obj, 'styleList').map((style) => [style.name, style]))
}

type Prices = Pick<KLinePoint, 'o' | 'h' | 'l' | 'c'>

const priceOf: Readonly<Record<number, (bar: Prices) => number>> = {
  [applyToEnum.close]: ({ c }) => c,
  [applyToEnum.open]: ({ o }) => o,
  [applyToEnum.high]: ({ h }) => h,
  [applyToEnum.low]: ({ l }) => l,
  [applyToEnum.hl]: ({ h, l }) => (h + l) / 2,
  [applyToEnum.hlc]: ({ h, l, c }) => (h + l + c) / 3,
  [applyToEnum.hlcc]: ({ h, l, c }) => (2 * c + h + l) / 4,
  [applyToEnum.ohlc]: ({ o, h, l, c }) => (o + h + l + c) / 4,
}

/** The price of a bar that an `applyTo` setting names. */
export const getValueByType = (bar: Prices, type: number): number | undefined => priceOf[type]?.(bar)

/** The decimals of an indicator's values, fixed or from the price decimals of its chart. */
export function getDigitsType(type: number | undefined, panel: _PanelParam | undefined): number {
  const base = panel?.y_axis?.precision || 2
  switch (type) {
    case digitsType.FIXED_ZERO:
      return 0
    case digitsType.FIXED_ONE:
      return 1
    case digitsType.FIXED_TWO:
      return 2
    case digitsType.FIXED_THREE:
      return 3
    case digitsType.FIXED_FIVE:
      return 5
    case digitsType.ADD_ONE:
      return base + 1
    case digitsType.ADD_TWO:
      return base + 2
    default:
      return base
  }
}

/** Thins a series for a far zoom: values that a straight line replaces within `tolerance` become null. */
export function simplePoint(data: readonly (number | null | undefined)[], tolerance = 1): (number | null)[] {
  const points: Point[] = []
  data.forEach((y, x) => {
    if (typeof y === 'number' && Number.isFinite(y)) points.push({ x, y })
  })
  const thinned: (number | null)[] = Array.from(data, () => null)
  for (const { x, y } of simplify(points, tolerance, true)) thinned[x] = y
  return thinned
}

/** The height of a grid cell in a panel under the chart, from the height it would like to have. */
export const getWebchartYaxisthItem = (height: number): number => Math.max(height, 32)
