/**
 * Moving averages. Most indicators keep their series newest first, as the bars are: element k is the average that ends at
 * element k and reaches back in time. Some oscillators compute from the oldest bar on, in buffers that they can resume.
 *
 * `SimpleMA` and its like carry a running mean along. Some indicators compare values for equality, so the order of the
 * operations matters.
 */

import { getValueByType } from '../../objects/indicatorOptions'
import type { KLinePoint } from '../../state/records'

type Numbers = readonly number[]

export const AverageMethod = { SIMPLE: 1, EXPONENTIAL: 2, SMOOTHED: 3, LINEAR_WEIGHTED: 4 } as const

const sum = (values: Numbers, begin: number, end: number): number => {
  let total = 0
  for (let i = begin; i < end; i++) total += values[i]
  return total
}

/** An average of 0 counts as none. */
const isValue = (value: number | undefined): value is number => Boolean(value)

// Newest first.

export function SimpleMA(prices: Numbers, period: number): number[] {
  if (prices.length < period) return []
  const averages = [sum(prices, 0, period) / period]
  for (let k = 1; k + period <= prices.length; k++) {
    averages.push(averages[k - 1] + (prices[k + period - 1] - prices[k - 1]) / period)
  }
  return averages
}

/** With the average of the bar before the oldest price, it goes on from there and returns that one too. */
export function calculateEMA(prices: Numbers, period: number, previous?: number): number[] {
  const factor = 2 / (period + 1)
  const averages = [...prices]
  if (isValue(previous)) averages.push(previous)
  for (let k = averages.length - 2; k >= 0; k--) averages[k] = prices[k] * factor + averages[k + 1] * (1 - factor)
  return averages
}

export function CalculateSmoothedMA(prices: Numbers, period: number, previous?: number): number[] {
  const last = prices.length - period
  if (!isValue(previous) && last < 0) return []
  const averages = isValue(previous)
    ? [...prices, previous]
    : [...prices.slice(0, last), sum(prices, last, prices.length) / period]
  for (let k = averages.length - 2; k >= 0; k--) averages[k] = (averages[k + 1] * (period - 1) + prices[k]) / period
  return averages
}

/** The newest price weighs `period` times as much as the oldest. */
export function calculateLWMA(prices: Numbers, period: number): number[] {
  const weights = (period * (period + 1)) / 2
  const averages: number[] = []
  for (let k = 0; k + period <= prices.length; k++) {
    let total = 0
    for (let i = 0; i < period; i++) total += prices[k + i] * (period - i)
    averages.push(total / weights)
  }
  return averages
}

/** The average by a `calMode` setting; nothing for no prices, no period or an unknown method. */
export function getValueByCalMode(
  prices: Numbers,
  period: number,
  calMode: number,
  previous?: number,
): number[] | undefined {
  if (prices.length === 0 || period < 1) return undefined
  switch (calMode) {
    case AverageMethod.SIMPLE:
      return SimpleMA(prices, period)
    case AverageMethod.EXPONENTIAL:
      return calculateEMA(prices, period, previous)
    case AverageMethod.SMOOTHED:
      return CalculateSmoothedMA(prices, period, previous)
    case AverageMethod.LINEAR_WEIGHTED:
      return calculateLWMA(prices, period)
    default:
      return undefined
  }
}

/** Some oscillators take a period of 0 or less as 14. */
export const periodOr14 = (period: number): number => (period > 0 ? period : 14)

/** The prices that an `applyTo` setting names. */
export const pricesOf = (bars: readonly KLinePoint[], applyTo: number): number[] =>
  bars.map((bar) => getValueByType(bar, applyTo) ?? Number.NaN)

/**
 * The averages of all prices. Those that build on the one before need but the newest price and the `previous` average: then
 * only the newest is given.
 */
export function averages(prices: Numbers, period: number, calMode: number, previous?: number): number[] {
  if (previous === undefined || period < 1) return getValueByCalMode(prices, period, calMode) ?? []
  const [price] = prices
  const factor = 2 / (period + 1)
  if (calMode === AverageMethod.EXPONENTIAL) return [price * factor + previous * (1 - factor)]
  if (calMode === AverageMethod.SMOOTHED) return [(previous * (period - 1) + price) / period]
  return getValueByCalMode(prices, period, calMode) ?? []
}

/** A series in which each value builds on that of the bar before. With `previous` only the newest is given. */
export function recurrence(
  length: number,
  next: (k: number, before: number | undefined) => number,
  previous?: number,
): number[] {
  if (previous !== undefined) return [next(0, previous)]
  const values = Array.from<number>({ length })
  for (let k = length - 1; k >= 0; k--) values[k] = next(k, values[k + 1])
  return values
}

/** The deviation of the prices of each window from its average. */
export function StdDev_Func(prices: Numbers, averages: Numbers, period: number): number[] {
  return averages.map((average, k) => {
    let squares = 0
    for (let i = k; i < k + period; i++) squares += (prices[i] - average) ** 2
    return Math.sqrt(squares / period)
  })
}

/** The deviation of all values from their mean. */
export function calculateStandardDeviation(values: Numbers): number {
  const sum = (numbers: Numbers): number => numbers.reduce((total, value) => total + value, 0)
  const mean = sum(values) / values.length
  return Math.sqrt(sum(values.map((value) => (value - mean) ** 2)) / values.length)
}

/** An exponential average that leaves out the `begin` oldest prices; without a previous one it starts from their mean. */
export function exponentialMAOnBuffer(prices: Numbers, period: number, begin: number, previous?: number): number[] {
  if (isValue(previous)) return calculateEMA(prices, period, previous)
  const used = prices.slice(0, prices.length - begin)
  const first = Math.max(used.length - period, 0)
  const seed = sum(used, first, used.length) / Math.min(period, used.length)
  return calculateEMA(used.slice(0, -1), period, seed)
}

// Oldest first. `prevCalculated` prices were covered by an earlier call on the same buffer.

type BufferRoutine = (
  prices: Numbers,
  period: number,
  prevCalculated?: number,
  buffer?: number[],
  begin?: number,
  allCompute?: boolean,
) => number[]

/**
 * The frame of the buffer routines: what lies before the first average is filled with 0, or with the prices themselves. A
 * period that makes no average leaves the buffer alone.
 */
function onBuffer(
  firstAverage: (period: number, begin: number) => number,
  seed: (prices: Numbers, first: number, period: number) => number,
  next: (previous: number, prices: Numbers, i: number, period: number) => number,
): BufferRoutine {
  return (prices, period, prevCalculated = 0, buffer = [], begin = 0, allCompute = false) => {
    if (period <= 1 || period > prices.length - begin) return []
    let from = prevCalculated - 1
    if (prevCalculated === 0) {
      const first = firstAverage(period, begin)
      for (let i = 0; i < first; i++) buffer[i] = allCompute ? prices[i] : 0
      buffer[first] = seed(prices, first, period)
      from = first + 1
    }
    for (let i = from; i < prices.length; i++) buffer[i] = next(buffer[i - 1], prices, i, period)
    return buffer
  }
}

const endOfFirstWindow = (period: number, begin: number) => period + begin - 1
const meanTo = (prices: Numbers, last: number, period: number) => sum(prices, last - period + 1, last + 1) / period

export const get_webchart_SMA_Array = onBuffer(
  endOfFirstWindow,
  meanTo,
  (previous, prices, i, period) => previous + (prices[i] - prices[i - period]) / period,
)

export const get_webchrt_EMA_Array = onBuffer(
  (_period, begin) => begin,
  (prices, first) => prices[first],
  (previous, prices, i, period) => {
    const factor = 2 / (1 + period)
    return prices[i] * factor + previous * (1 - factor)
  },
)

export const get_webchart_SMMA_Array = onBuffer(
  endOfFirstWindow,
  meanTo,
  (previous, prices, i, period) => (previous * (period - 1) + prices[i]) / period,
)

/** Keeps the plain and the weighted sum of the window, so that a step costs the same whatever the period. */
export const get_webchart_LWMA_Array: BufferRoutine = (
  prices,
  period,
  prevCalculated = 0,
  buffer = [],
  begin = 0,
  allCompute = false,
) => {
  if (period <= 1 || period > prices.length - begin) return []
  const isResumed = prevCalculated > period + begin + 2
  const last = isResumed ? prevCalculated - 3 : endOfFirstWindow(period, begin)
  if (!isResumed) for (let i = 0; i < last; i++) buffer[i] = allCompute ? prices[i] : 0
  const weights = (period * (period + 1)) / 2
  let plain = 0
  let weighted = 0
  for (let i = 0; i < period; i++) {
    const price = prices[last - period + 1 + i]
    plain += price
    weighted += price * (i + 1)
  }
  buffer[last] = weighted / weights
  for (let i = last + 1; i < prices.length; i++) {
    weighted += period * prices[i] - plain
    plain += prices[i] - prices[i - period]
    buffer[i] = weighted / weights
  }
  return buffer
}

const bufferRoutines: Readonly<Record<number, BufferRoutine>> = {
  [AverageMethod.SIMPLE]: get_webchart_SMA_Array,
  [AverageMethod.EXPONENTIAL]: get_webchrt_EMA_Array,
  [AverageMethod.SMOOTHED]: get_webchart_SMMA_Array,
  [AverageMethod.LINEAR_WEIGHTED]: get_webchart_LWMA_Array,
}

export const get_webchart_calMode_list = (calMode: number, ...call: Parameters<BufferRoutine>): number[] | undefined =>
  bufferRoutines[calMode]?.(...call)

// One position of an oldest-first list; 0 where there is no average.

export function webchrt_SimpleMA(position: number, period: number, price: Numbers): number {
  return period <= 0 || period > position + 1 ? 0 : meanTo(price, position, period)
}

export function webchrt_ExponentialMA(position: number, period: number, prevValue: number, price: Numbers): number {
  if (period <= 0) return 0
  const factor = 2 / (period + 1)
  return price[position] * factor + prevValue * (1 - factor)
}

export function webchrt_SmoothedMA(position: number, period: number, prevValue: number, price: Numbers): number {
  if (period <= 0 || period > position + 1) return 0
  if (position === period - 1) return meanTo(price, position, period)
  return (prevValue * (period - 1) + price[position]) / period
}

export function webchrt_LinearWeightedMA(position: number, period: number, price: Numbers): number {
  if (period <= 0 || position < period - 1) return 0
  return calculateLWMA(price.slice(position - period + 1, position + 1).reverse(), period)[0]
}
