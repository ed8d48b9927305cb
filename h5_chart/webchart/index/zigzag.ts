/** The swings of the price: where it turned. The ZigZag draws them, and chart patterns are found among them. */
import { getElement, getElementsFrom } from '../bars/barStore'
import { getValueFromIndexObj } from '../objects/indicatorOptions'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { DrawObj, KLinePoint } from '../state/records'
import { highest, lowest } from './extremes'

/** How many of the newest swings are worked out anew when the newest bar changes. */
export const webchart_zigzag_calcNewPoint_count = 6

/** A swing high or low, at the bar with index `x`, which began at `s`. Lists of them are newest first. */
export interface ZigZagPoint {
  x: number
  value: number
  s?: number
}

export interface ZigZagOptions {
  /** A swing is the extreme of this many bars. */
  depth: number
  /** In points: how far a bar may miss a new extreme and still make weaker swings near it give way. */
  deviation: number
  /** How many older bars are near. */
  backstep: number
}

/** The bars of which a swing low or high may be made: their prices, and 0 for all others. */
function candidatesOf(
  prices: readonly number[],
  direction: 1 | -1,
  options: ZigZagOptions,
  pointSize: number,
): number[] {
  const { depth, deviation, backstep } = options
  const extremes = direction === 1 ? highest(prices, depth) : lowest(prices, depth)
  const candidates = prices.map(() => 0)
  let lastExtreme = 0
  for (let i = prices.length - depth; i >= 0; i--) {
    const extreme = extremes[i]
    if (extreme === lastExtreme) continue
    lastExtreme = extreme
    if (direction * (extreme - prices[i]) > deviation * pointSize) continue
    for (let k = i + 1; k <= i + backstep && k < prices.length; k++) {
      if (direction * (extreme - candidates[k]) > 0) candidates[k] = 0
    }
    if (prices[i] === extreme) candidates[i] = extreme
  }
  return candidates
}

/** Swings alternate: of several highs without a low between them the highest stays, of lows the lowest. */
function swingsOf(bars: readonly KLinePoint[], options: ZigZagOptions, pointSize: number): Omit<ZigZagPoint, 's'>[] {
  const highs = candidatesOf(
    bars.map(({ h }) => h),
    1,
    options,
    pointSize,
  )
  const lows = candidatesOf(
    bars.map(({ l }) => l),
    -1,
    options,
    pointSize,
  )
  const swings: Omit<ZigZagPoint, 's'>[] = []
  let isLow = false
  for (let x = bars.length - options.depth; x >= 0; x--) {
    const [high, low] = [highs[x], lows[x]]
    const last = swings.at(-1)
    if (!last) {
      // A bar that is both begins with its low.
      if (high || low) swings.push({ x, value: low || high })
      isLow = low !== 0
      continue
    }
    // A bar that is both turns nothing.
    if ((high !== 0) === (low !== 0)) continue
    const isNextLow = low !== 0
    const value = low || high
    if (isNextLow !== isLow) swings.push({ x, value })
    else if (isLow ? value < last.value : value > last.value) swings[swings.length - 1] = { x, value }
    isLow = isNextLow
  }
  return swings.reverse()
}

/** The last search. Each chart pattern asks for the swings of the same bars, one after the other. */
let known: { options: string; prices: Float64Array; swings: Omit<ZigZagPoint, 's'>[] } | undefined

function isKnown(options: string, prices: Float64Array): boolean {
  return (
    known?.options === options &&
    known.prices.length === prices.length &&
    prices.every((p, k) => p === known?.prices[k])
  )
}

/** The swings of a run of bars, newest first, whose newest has the index `beginIndex`. */
export function calcZigZag(
  indexObj: DrawObj,
  data: readonly KLinePoint[],
  beginIndex: number,
  option?: Partial<Record<keyof ZigZagOptions, string | number>>,
): ZigZagPoint[] {
  const chosen = option ?? getValueFromIndexObj<ZigZagOptions>(indexObj)
  const options = {
    depth: Number(chosen.depth),
    deviation: Number(chosen.deviation),
    backstep: Number(chosen.backstep),
  }
  const panel = webChart_GetPanelParamByName(indexObj.belong)
  if (!panel || !(data.length >= options.depth)) return []
  const pointSize = 10 ** -panel.y_axis.precision
  const key = [...Object.values(options), pointSize].join()
  const prices = new Float64Array(2 * data.length)
  data.forEach(({ h, l }, k) => {
    prices[2 * k] = h
    prices[2 * k + 1] = l
  })
  if (!isKnown(key, prices)) known = { options: key, prices, swings: swingsOf(data, options, pointSize) }
  return (known?.swings ?? []).map(({ x, value }) => ({
    x: beginIndex + x,
    value,
    s: getElement(beginIndex + x, panel)?.t,
  }))
}

/**
 * The swings after a change of the newest bar, from those `known` before at their present places. Only the newest are sought
 * anew: from the oldest on which both agree, all newer ones are true. A swing that the newest bars undo is gone.
 */
export function renewZigZag(indexObj: DrawObj, known: readonly ZigZagPoint[], barCount: number): ZigZagPoint[] {
  const search = (end: number) => calcZigZag(indexObj, getElementsFrom(indexObj.belong ?? '', 0, end), 0)
  const recent = search(known[webchart_zigzag_calcNewPoint_count - 1]?.x ?? 0)
  const { backstep } = getValueFromIndexObj<ZigZagOptions>(indexObj)
  for (let i = recent.length - 1; i >= 0 && recent[i].x > Number(backstep); i--) {
    const place = known.findIndex(({ x, value }) => x === recent[i].x && value === recent[i].value)
    const renewed = [...recent.slice(0, i + 1), ...known.slice(place + 1)]
    if (place >= 0 && renewed.length >= known.length) return renewed
  }
  return search(barCount)
}
