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

const sum = (values: Numbers, begin: number, end: number): number => {
  let total = 0
  for (let i = begin; i < end; i++) total += values[i]
  return total
}

/** Whether there is an average to continue from. An average of 0 counts as none. */
const isValidAverage = (value: number | undefined): value is number => Boolean(value)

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
  const averages = [sum(prices, 0, period) / period]
  // Each step moves the window by one price into the past.
  for (let k = 1; k + period <= prices.length; k++) {
    const addedPrice = prices[k + period - 1]
    const removedPrice = prices[k - 1]
    averages.push(averages[k - 1] + (addedPrice - removedPrice) / period)
  }
  return averages
}

/**
 * Computes an exponential average. To continue an earlier average, pass its value at the bar before the oldest price as
 * `previousAverage`. The result then ends with that value.
 */
export function calculateEMA(prices: Numbers, period: number, previousAverage?: number): number[] {
  // The last element is the average from which the loop starts. Without one to continue, that is the oldest price. The
  // loop replaces all other prices by their averages.
  const averages = [...prices]
  if (isValidAverage(previousAverage)) averages.push(previousAverage)
  for (let k = averages.length - 2; k >= 0; k--) averages[k] = nextExponential(prices[k], averages[k + 1], period)
  return averages
}

/** Computes the smoothed averages that follow `oldestAverage`. The result ends with that value. */
function continueSmoothed(prices: Numbers, period: number, oldestAverage: number): number[] {
  // The loop replaces each price by its average.
  const averages = [...prices, oldestAverage]
  for (let k = prices.length - 1; k >= 0; k--) averages[k] = nextSmoothed(prices[k], averages[k + 1], period)
  return averages
}

/** Computes a smoothed average. `previousAverage` works as in `calculateEMA`. */
export function CalculateSmoothedMA(prices: Numbers, period: number, previousAverage?: number): number[] {
  if (isValidAverage(previousAverage)) return continueSmoothed(prices, period, previousAverage)
  // The first average is the mean of the `period` oldest prices. Only newer prices continue it.
  const newerCount = prices.length - period
  if (newerCount < 0) return []
  const oldestMean = sum(prices, newerCount, prices.length) / period
  return continueSmoothed(prices.slice(0, newerCount), period, oldestMean)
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

/**
 * Computes the average that a `calMode` setting selects. Returns undefined without prices, with a period below 1,
 * and for an unknown method.
 */
export function getValueByCalMode(prices: Numbers, period: number, calMode: number, previous?: number) {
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

/**
 * Computes a series in which each value depends on the previous bar's value. `valueAt` receives that value, or
 * undefined at the oldest bar. For live updates, pass the previous bar's value as `previous`: then only the
 * newest value is computed.
 */
export function recursiveSeries(
  length: number,
  valueAt: (k: number, previousValue: number | undefined) => number,
  previous?: number,
): number[] {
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
export const padWithZeros = (values: Numbers, length: number): number[] => [
  ...values,
  ...Array.from({ length: Math.max(length - values.length, 0) }, () => 0),
]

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
  const count = values.length
  const mean = sum(values, 0, count) / count
  const squares = values.map((value) => (value - mean) ** 2)
  return Math.sqrt(sum(squares, 0, count) / count)
}

/**
 * Computes an exponential average. Without `previous`, it leaves out the `begin` oldest prices, and starts from the
 * mean of the `period` oldest ones that remain.
 */
export function exponentialMAOnBuffer(prices: Numbers, period: number, begin: number, previous?: number): number[] {
  if (isValidAverage(previous)) return calculateEMA(prices, period, previous)
  const newerPrices = prices.slice(0, prices.length - begin)
  const meanCount = Math.min(period, newerPrices.length)
  const oldestMean = sum(newerPrices, newerPrices.length - meanCount, newerPrices.length) / meanCount
  // The mean is the average at the oldest remaining price.
  return calculateEMA(newerPrices.slice(0, -1), period, oldestMean)
}

// Functions for series that are oldest first. `prevCalculated` is the number of prices that an earlier call with the
// same buffer has already covered.

type AverageWriter = (
  prices: Numbers,
  period: number,
  prevCalculated?: number,
  buffer?: number[],
  begin?: number,
  allCompute?: boolean,
) => number[]

/** Defines an average whose values depend on the value before them. */
interface RecursiveAverage {
  /** Returns the index of the first average. */
  firstIndex(period: number, begin: number): number
  firstValue(prices: Numbers, firstIndex: number, period: number): number
  /** Returns the average at price `i`. */
  nextValue(prices: Numbers, i: number, period: number, previousAverage: number): number
}

/**
 * Creates a function that writes an average into a buffer. Elements before the first average are 0 or, with
 * `allCompute`, the prices themselves. If there are too few prices for the period, or if it is 1 or less,
 * the buffer stays as it is, and the function returns an empty list.
 */
function createAverageWriter({ firstIndex, firstValue, nextValue }: RecursiveAverage): AverageWriter {
  return (prices, period, prevCalculated = 0, buffer = [], begin = 0, allCompute = false) => {
    if (period <= 1 || period > prices.length - begin) return []

    const first = firstIndex(period, begin)
    if (prevCalculated === 0) {
      for (let i = 0; i < first; i++) buffer[i] = allCompute ? prices[i] : 0
      buffer[first] = firstValue(prices, first, period)
    }
    // The first call continues after the first average. Later calls compute the last average of the earlier call again.
    const nextIndex = prevCalculated === 0 ? first + 1 : prevCalculated - 1
    for (let i = nextIndex; i < prices.length; i++) buffer[i] = nextValue(prices, i, period, buffer[i - 1])
    return buffer
  }
}

const firstFullWindow = (period: number, begin: number) => period + begin - 1
const windowMean = (prices: Numbers, lastIndex: number, period: number) =>
  sum(prices, lastIndex - period + 1, lastIndex + 1) / period

export const get_webchart_SMA_Array = createAverageWriter({
  firstIndex: firstFullWindow,
  firstValue: windowMean,
  nextValue: (prices, i, period, previousAverage) => previousAverage + (prices[i] - prices[i - period]) / period,
})

export const get_webchrt_EMA_Array = createAverageWriter({
  firstIndex: (_period, begin) => begin,
  firstValue: (prices, firstIndex) => prices[firstIndex],
  nextValue: (prices, i, period, previousAverage) => nextExponential(prices[i], previousAverage, period),
})

export const get_webchart_SMMA_Array = createAverageWriter({
  firstIndex: firstFullWindow,
  firstValue: windowMean,
  nextValue: (prices, i, period, previousAverage) => nextSmoothed(prices[i], previousAverage, period),
})

/**
 * Updates the plain and the weighted sum of the window with each price, so that the cost doesn't depend on the period.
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

  // The last three averages of an earlier call are computed again, or all if there are hardly more than these.
  const isContinued = prevCalculated > period + begin + 2
  const firstIndex = isContinued ? prevCalculated - 3 : firstFullWindow(period, begin)
  if (!isContinued) {
    for (let i = 0; i < firstIndex; i++) buffer[i] = allCompute ? prices[i] : 0
  }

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
    // Subtracting the plain sum lowers the weight of each earlier price by 1, so that of the oldest one becomes 0.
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
  return period <= 0 || period > position + 1 ? 0 : windowMean(price, position, period)
}

export function webchrt_ExponentialMA(position: number, period: number, prevValue: number, price: Numbers): number {
  return period <= 0 ? 0 : nextExponential(price[position], prevValue, period)
}

export function webchrt_SmoothedMA(position: number, period: number, prevValue: number, price: Numbers): number {
  if (period <= 0 || period > position + 1) return 0
  if (position === period - 1) return windowMean(price, position, period)
  return nextSmoothed(price[position], prevValue, period)
}

export function webchrt_LinearWeightedMA(position: number, period: number, price: Numbers): number {
  if (period <= 0 || position < period - 1) return 0
  const windowPrices = price.slice(position - period + 1, position + 1)
  // `calculateLWMA` takes the newest price first. The window gives a single average.
  const [average] = calculateLWMA(windowPrices.reverse(), period)
  return average
}
