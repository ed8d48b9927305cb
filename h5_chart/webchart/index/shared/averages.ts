/**
 * Moving averages.
 *
 * Most indicators keep their series newest first, like the bars: element k is the average of element k and older ones.
 * Some oscillators compute from the oldest bar on, into a buffer that a later call can continue.
 *
 * `SimpleMA` and similar functions update a running mean. Keep the order of their operations, because some indicators
 * compare values for equality.
 */

import { getValueByType } from '../../objects/indicatorOptions'
import type { KLinePoint } from '../../state/records'

type Numbers = readonly number[]

/** Settings of indicators that are computed from one price of each bar. */
export interface PriceSettings {
  period: number
  /** Selects the price, such as the close. */
  applyTo: number
}

/** Settings of indicators whose average the user can choose. */
export interface AverageSettings extends PriceSettings {
  /** A code from `AverageMethod`. */
  calMode: number
}

export const AverageMethod = { SIMPLE: 1, EXPONENTIAL: 2, SMOOTHED: 3, LINEAR_WEIGHTED: 4 } as const

/** Returns the mean of `count` successive values, of which the last one is at `lastIndex`. */
export function meanUpTo(values: Numbers, lastIndex: number, count: number): number {
  let sum = 0
  for (let i = lastIndex - count + 1; i <= lastIndex; i++) sum += values[i]
  return sum / count
}

/** Whether there is an average to continue from. An average of 0 counts as none. */
const isValidAverage = (value: number | undefined): value is number => Boolean(value)

type NextAverage = (price: number, previousAverage: number, period: number) => number

/** Computes the exponential average at a bar from its price and the average at the previous bar. */
export function nextExponential(price: number, previousAverage: number, period: number): number {
  const factor = 2 / (period + 1)
  return price * factor + previousAverage * (1 - factor)
}

/** Like `nextExponential`, for a smoothed average. */
export const nextSmoothed = (price: number, previousAverage: number, period: number): number =>
  (previousAverage * (period - 1) + price) / period

// Functions for series that are newest first.

export function SimpleMA(prices: Numbers, period: number): number[] {
  if (prices.length < period) return []
  const averages = [meanUpTo(prices, period - 1, period)]
  // Each step moves the window by one price into the past.
  for (let k = 1; k + period <= prices.length; k++) {
    const addedPrice = prices[k + period - 1]
    const removedPrice = prices[k - 1]
    averages.push(averages[k - 1] + (addedPrice - removedPrice) / period)
  }
  return averages
}

/** Computes the average at each price, from the oldest price on. The result ends with `oldestAverage`. */
function continueAverage(prices: Numbers, period: number, oldestAverage: number, nextAverage: NextAverage): number[] {
  // The loop replaces each price by its average.
  const averages = [...prices, oldestAverage]
  for (let k = prices.length - 1; k >= 0; k--) averages[k] = nextAverage(prices[k], averages[k + 1], period)
  return averages
}

/**
 * Computes an exponential average at each price. To continue an earlier average, pass its value at the bar before the
 * oldest price as `previousAverage`. The result then ends with that value, as an additional element.
 */
export function calculateEMA(prices: Numbers, period: number, previousAverage?: number): number[] {
  if (isValidAverage(previousAverage)) return continueAverage(prices, period, previousAverage, nextExponential)
  if (prices.length === 0) return []
  // The first average is the oldest price.
  const oldestPrice = prices[prices.length - 1]
  return continueAverage(prices.slice(0, -1), period, oldestPrice, nextExponential)
}

/** Computes a smoothed average. `previousAverage` works as in `calculateEMA`. */
export function CalculateSmoothedMA(prices: Numbers, period: number, previousAverage?: number): number[] {
  if (isValidAverage(previousAverage)) return continueAverage(prices, period, previousAverage, nextSmoothed)
  if (prices.length < period) return []
  // The first average is the mean of the `period` oldest prices. Only newer prices continue it.
  const newerPrices = prices.slice(0, prices.length - period)
  const oldestMean = meanUpTo(prices, prices.length - 1, period)
  return continueAverage(newerPrices, period, oldestMean, nextSmoothed)
}

/** Computes a linear weighted average: the newest price has `period` times the weight of the oldest one. */
export function calculateLWMA(prices: Numbers, period: number): number[] {
  const weightSum = (period * (period + 1)) / 2
  const averages: number[] = []
  for (let k = 0; k + period <= prices.length; k++) {
    let weightedSum = 0
    for (let i = 0; i < period; i++) weightedSum += prices[k + i] * (period - i)
    averages.push(weightedSum / weightSum)
  }
  return averages
}

const averageFunctions: Readonly<Record<number, typeof calculateEMA | undefined>> = {
  [AverageMethod.SIMPLE]: SimpleMA,
  [AverageMethod.EXPONENTIAL]: calculateEMA,
  [AverageMethod.SMOOTHED]: CalculateSmoothedMA,
  [AverageMethod.LINEAR_WEIGHTED]: calculateLWMA,
}

/**
 * Computes the average that a `calMode` setting selects. Returns undefined without prices, with a period below 1,
 * and for an unknown method.
 */
export function getValueByCalMode(prices: Numbers, period: number, calMode: number, previous?: number) {
  if (prices.length === 0 || period < 1) return undefined
  return averageFunctions[calMode]?.(prices, period, previous)
}

export const periodOr14 = (period: number): number => (period > 0 ? period : 14)

/** Returns one price of each bar. `applyTo` is the setting that selects which price, such as the close. */
export const pricesOf = (bars: readonly KLinePoint[], applyTo: number): number[] =>
  bars.map((bar) => getValueByType(bar, applyTo) ?? Number.NaN)

/**
 * Computes the average that a `calMode` setting selects. For live updates, pass the average at the previous bar as
 * `previousAverage`. Exponential and smoothed averages then return only the newest value.
 */
export function movingAverage(prices: Numbers, period: number, calMode: number, previousAverage?: number): number[] {
  const canContinue = previousAverage !== undefined && period >= 1
  if (canContinue && calMode === AverageMethod.EXPONENTIAL) return [nextExponential(prices[0], previousAverage, period)]
  if (canContinue && calMode === AverageMethod.SMOOTHED) return [nextSmoothed(prices[0], previousAverage, period)]
  // The other averages don't depend on the previous one, only on the prices of their window.
  return getValueByCalMode(prices, period, calMode) ?? []
}

/** Computes an exponential average. `previousAverage` works as in `movingAverage`. */
export const exponentialAverage = (prices: Numbers, period: number, previousAverage?: number): number[] =>
  movingAverage(prices, period, AverageMethod.EXPONENTIAL, previousAverage)

/** Returns the value at bar `k`. There is no `previousValue` at the oldest bar. */
type RecursiveValue = (k: number, previousValue: number | undefined) => number

/**
 * Computes a series in which each value depends on the previous bar's value. For live updates, pass the previous bar's
 * value as `previous`: then only the newest value is computed.
 */
export function recursiveSeries(length: number, valueAt: RecursiveValue, previous?: number): number[] {
  if (previous !== undefined) return [valueAt(0, previous)]
  const values = Array.from<number>({ length })
  for (let k = length - 1; k >= 0; k--) values[k] = valueAt(k, values[k + 1])
  return values
}

/**
 * Computes a series in which each value depends on a window of `period` bars. `valueAt` receives the index of the
 * newest bar in the window. The oldest bars have no full window, and no value.
 */
export const windowSeries = (barCount: number, period: number, valueAt: (k: number) => number): number[] =>
  Array.from({ length: Math.max(barCount - period + 1, 0) }, (_, k) => valueAt(k))

/**
 * Returns for each value of a series the value before it, except for the oldest one. For live updates, pass the
 * previous bar's value as `previous`: then only this value is returned.
 */
export const previousValuesOf = (values: Numbers, previous: number | undefined): Numbers =>
  previous === undefined ? values.slice(1) : [previous]

/** Appends zeros for the oldest bars, which have no value yet. */
export const padWithZeros = (values: Numbers, length: number): number[] =>
  Array.from({ length: Math.max(length, values.length) }, (_, k) => values[k] ?? 0)

/** Returns the standard deviation of the prices in each window. `averages` has the average of each window. */
export function StdDev_Func(prices: Numbers, averages: Numbers, period: number): number[] {
  return averages.map((average, k) => {
    let squareSum = 0
    for (let i = k; i < k + period; i++) squareSum += (prices[i] - average) ** 2
    return Math.sqrt(squareSum / period)
  })
}

/** Returns the standard deviation of all values from their mean. */
export function calculateStandardDeviation(values: Numbers): number {
  const mean = meanUpTo(values, values.length - 1, values.length)
  const [deviation] = StdDev_Func(values, [mean], values.length)
  return deviation
}

/**
 * Computes an exponential average of prices that are newest first. Continues the average `previous`, if there is one.
 * Otherwise, leaves out the `begin` oldest prices, and starts from the mean of the next `period` prices.
 */
export function exponentialMAOnBuffer(prices: Numbers, period: number, begin: number, previous?: number): number[] {
  if (isValidAverage(previous)) return calculateEMA(prices, period, previous)
  const usedPrices = prices.slice(0, prices.length - begin)
  const meanCount = Math.min(period, usedPrices.length)
  const startMean = meanUpTo(usedPrices, usedPrices.length - 1, meanCount)
  // The mean takes the place of the oldest price. All newer prices are added to it, even if they are part of the mean.
  return calculateEMA(usedPrices.slice(0, -1), period, startMean)
}

// Functions for series that are oldest first.

type AverageWriter = (
  prices: Numbers,
  period: number,
  prevCalculated?: number,
  buffer?: number[],
  begin?: number,
  allCompute?: boolean,
) => number[]

/** Returns the average at price `i`. */
type NextValue = (prices: Numbers, i: number, period: number, previousAverage: number) => number

/**
 * Creates a function that writes an average into a buffer. The first average is the mean of the first `period` prices
 * from `begin` on or, with `startsWithPrice`, the price at `begin`. Elements before it are 0 or, with `allCompute`, the
 * prices themselves. To continue a buffer, pass as `prevCalculated` how many prices it already covers.
 *
 * If there are too few prices for the period, or if it is 1 or less, the buffer stays as it is, and the function
 * returns an empty list.
 */
function createAverageWriter(nextValue: NextValue, { startsWithPrice = false } = {}): AverageWriter {
  return (prices, period, prevCalculated = 0, buffer = [], begin = 0, allCompute = false) => {
    if (period <= 1 || period > prices.length - begin) return []

    const firstCount = startsWithPrice ? 1 : period
    const firstIndex = begin + firstCount - 1
    const isNew = prevCalculated === 0
    if (isNew) {
      for (let i = 0; i < firstIndex; i++) buffer[i] = allCompute ? prices[i] : 0
      buffer[firstIndex] = meanUpTo(prices, firstIndex, firstCount)
    }

    // The last price of the earlier call may have changed, so its average is computed again.
    const nextIndex = isNew ? firstIndex + 1 : prevCalculated - 1
    for (let i = nextIndex; i < prices.length; i++) buffer[i] = nextValue(prices, i, period, buffer[i - 1])
    return buffer
  }
}

export const get_webchart_SMA_Array = createAverageWriter(
  (prices, i, period, previousAverage) => previousAverage + (prices[i] - prices[i - period]) / period,
)

export const get_webchrt_EMA_Array = createAverageWriter(
  (prices, i, period, previousAverage) => nextExponential(prices[i], previousAverage, period),
  { startsWithPrice: true },
)

export const get_webchart_SMMA_Array = createAverageWriter((prices, i, period, previousAverage) =>
  nextSmoothed(prices[i], previousAverage, period),
)

/**
 * Writes the linear weighted averages of the prices from `begin` on into a buffer. Elements before the first average
 * are 0 or, with `allCompute`, the prices themselves. To continue a buffer, pass as `prevCalculated` how many prices it
 * already covers.
 */
export const get_webchart_LWMA_Array: AverageWriter = (
  prices,
  period,
  prevCalculated = 0,
  buffer = [],
  begin = 0,
  allCompute = false,
) => {
  if (period <= 1 || period > prices.length - begin) return []

  // The last three averages of an earlier call are computed again.
  const continuedIndex = prevCalculated - 3
  // The first price that completes a window of `period` prices.
  const firstIndex = begin + period - 1
  if (continuedIndex > firstIndex) return writeWeightedAverages(prices, period, buffer, continuedIndex)

  for (let i = 0; i < firstIndex; i++) buffer[i] = allCompute ? prices[i] : 0
  return writeWeightedAverages(prices, period, buffer, firstIndex)
}

/**
 * Writes the linear weighted averages from `firstIndex` on into the buffer. Updates the sums of the window with each
 * price, so that the cost doesn't depend on the period.
 */
function writeWeightedAverages(prices: Numbers, period: number, buffer: number[], firstIndex: number): number[] {
  let plainSum = 0
  let weightedSum = 0
  for (let weight = 1; weight <= period; weight++) {
    const price = prices[firstIndex - period + weight]
    plainSum += price
    weightedSum += price * weight
  }

  const weightSum = (period * (period + 1)) / 2
  buffer[firstIndex] = weightedSum / weightSum
  for (let i = firstIndex + 1; i < prices.length; i++) {
    // The new price has the weight `period`. Subtracting the plain sum lowers the weight of each earlier price by 1.
    weightedSum += period * prices[i] - plainSum
    plainSum += prices[i] - prices[i - period]
    buffer[i] = weightedSum / weightSum
  }
  return buffer
}

const averageWriters: Readonly<Record<number, AverageWriter>> = {
  [AverageMethod.SIMPLE]: get_webchart_SMA_Array,
  [AverageMethod.EXPONENTIAL]: get_webchrt_EMA_Array,
  [AverageMethod.SMOOTHED]: get_webchart_SMMA_Array,
  [AverageMethod.LINEAR_WEIGHTED]: get_webchart_LWMA_Array,
}

export const get_webchart_calMode_list = (calMode: number, ...args: Parameters<AverageWriter>): number[] | undefined =>
  averageWriters[calMode]?.(...args)

// The functions below return the average at one position of a series whose oldest value comes
// first, or 0 if there is none.

export function webchrt_SimpleMA(position: number, period: number, price: Numbers): number {
  return period <= 0 || period > position + 1 ? 0 : meanUpTo(price, position, period)
}

export function webchrt_ExponentialMA(position: number, period: number, prevValue: number, price: Numbers): number {
  return period <= 0 ? 0 : nextExponential(price[position], prevValue, period)
}

export function webchrt_SmoothedMA(position: number, period: number, prevValue: number, price: Numbers): number {
  if (period <= 0 || period > position + 1) return 0
  if (position === period - 1) return meanUpTo(price, position, period)
  return nextSmoothed(price[position], prevValue, period)
}

export function webchrt_LinearWeightedMA(position: number, period: number, price: Numbers): number {
  if (period <= 0 || position < period - 1) return 0
  const windowPrices = price.slice(position - period + 1, position + 1)
  // `calculateLWMA` takes the newest price first. The window gives a single average.
  const [average] = calculateLWMA(windowPrices.reverse(), period)
  return average
}
