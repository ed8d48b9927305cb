/** Adaptive averages, which follow the price closely in a trend, and hardly at all in a market without direction. */
import { indexModules } from '../objects/kinds'
import { getOptionByValue } from '../vocabulary/indexOptions'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { type PriceSettings, pricesOf, recursiveSeries } from './shared/averages'
import { slidingRanges } from './shared/extremes'
import { indicator } from './shared/indicator'
import { line, shiftSetting } from './shared/lines'

const plots = [line('array', 'line', { shift: shiftSetting })]

/** Adds up the sizes of the changes from bar to bar in a window: `total` for all changes, `up` for the upward ones. */
function sumMoves(prices: readonly number[], from: number, count: number): { total: number; up: number } {
  let total = 0
  let up = 0
  for (let i = from; i < from + count; i++) {
    // Prices are newest first, so the previous one has the next index.
    const change = prices[i] - prices[i + 1]
    total += Math.abs(change)
    if (change > 0) up += change
  }
  return { total, up }
}

interface AmaSettings {
  period: number
  fastEma: number
  slowEma: number
  applyTo: number
}

/** Returns how directly the price has moved: 1 for a move without detours, 0 if the price is where it began. */
export function CalculateER(index: number, prices: readonly number[], period: number): number {
  const { total } = sumMoves(prices, index, period)
  return total === 0 ? 0 : Math.abs(prices[index] - prices[index + period]) / total
}

export const index_trend_ama = indicator({
  compute(bars, { period, fastEma, slowEma, applyTo }: AmaSettings, previous) {
    const prices = pricesOf(bars, applyTo)
    const fastFactor = 2 / (fastEma + 1)
    const slowFactor = 2 / (slowEma + 1)
    const valueAt = (k: number, previousValue: number | undefined) => {
      if (previousValue === undefined) return prices[k]
      // Between `slowFactor` without a direction and `fastFactor` for a move without detours.
      const factor = CalculateER(k, prices, period) * (fastFactor - slowFactor) + slowFactor
      return previousValue + factor ** 2 * (prices[k] - previousValue)
    }
    // A live update continues the average at the bar before the newest one.
    if (previous) return { array: [valueAt(0, previous.array)] }

    // The line begins at the bar that completes `period` + `fastEma` bars.
    const valueCount = Math.max(prices.length - period - fastEma + 1, 0)
    return { array: recursiveSeries(valueCount, valueAt) }
  },
  barsPerUpdate: ({ period }) => period + 1,
  title: ({ period, fastEma, slowEma }) => `AMA(${period}, ${fastEma}, ${slowEma})`,
  plots,
  hidesMissingValues: true,
})

/**
 * Returns the fractal dimension of the price in two successive periods, whose highs and lows are at the indexes `newer`
 * and `newer` + `period`: 1 if it moved straight from one price range to the next, 2 if both ranges are the same.
 * Returns undefined if the price didn't move in either period.
 */
function fractalDimension(highs: number[], lows: number[], newer: number, period: number): number | undefined {
  const older = newer + period
  // Price ranges per bar: the sum for the two periods, and the range of both periods together.
  const halvesRange = (highs[newer] - lows[newer] + highs[older] - lows[older]) / period
  if (halvesRange === 0) return undefined
  const wholeRange = (Math.max(highs[newer], highs[older]) - Math.min(lows[newer], lows[older])) / (2 * period)
  // 2 if the price moved straight, so that each period has half of the whole range. 4 if each has the whole range.
  const ratio = halvesRange / wholeRange
  // The logarithm to base 2.
  return Math.log(ratio) / Math.LN2
}

export const index_trend_frama = indicator({
  compute(bars, { period, applyTo }: PriceSettings, previous) {
    const prices = pricesOf(bars, applyTo)
    const { highs, lows } = slidingRanges(bars, period)
    const valueAt = (k: number, previousValue: number | undefined) => {
      if (previousValue === undefined) return prices[k]
      const dimension = fractalDimension(highs, lows, k, period)
      if (dimension === undefined) return previousValue
      // 1 if the price moved straight, 0.01 if it only moved within the same range. A gap between the two periods makes
      // the dimension smaller than 1. With a factor above 1, the average would move beyond the price.
      const factor = Math.min(Math.exp(-4.6 * (dimension - 1)), 1)
      return factor * prices[k] + (1 - factor) * previousValue
    }
    // Each value compares two successive periods, so it needs 2 * `period` bars.
    const valueCount = Math.max(bars.length - 2 * period + 1, 0)
    return { array: recursiveSeries(valueCount, valueAt, previous?.array) }
  },
  barsPerUpdate: ({ period }) => 2 * period,
  title: ({ period }) => `FRAMA(${period})`,
  plots,
  hidesMissingValues: true,
  endCountsValues: true,
})

interface VidyaSettings {
  periodCmo: number
  periodEma: number
  applyTo: number
}

/**
 * Computes the Chande Momentum Oscillator (CMO), the balance of rising and falling prices: 1 if all changes are upward,
 * -1 if all are downward. Returns 0 if there are too few older prices.
 */
export function calculateCMO(prices: readonly number[], period: number, index: number): number {
  if (index > prices.length - period - 1) return 0
  const { total, up } = sumMoves(prices, index, period)
  // The falls are `total - up`, so this is the difference between rises and falls.
  return total === 0 ? 0 : (2 * up - total) / total
}

export const index_trend_vidya = indicator({
  compute(bars, { periodCmo, periodEma, applyTo }: VidyaSettings, previous) {
    // The line appears with `periodEma` - 1 bars, although it shows only prices then.
    if (!previous && bars.length < periodEma - 1) return undefined
    const prices = pricesOf(bars, applyTo)
    const factor = 2 / (1 + periodEma)
    // The oldest `periodEma` bars have their price instead of an average. A live update computes only the newest
    // average.
    const averageCount = previous ? 1 : prices.length - periodEma
    const valueAt = (k: number, previousValue: number | undefined) => {
      if (previousValue === undefined || k >= averageCount) return prices[k]
      const weight = factor * Math.abs(calculateCMO(prices, periodCmo, k))
      return prices[k] * weight + previousValue * (1 - weight)
    }
    return { array: recursiveSeries(prices.length, valueAt, previous?.array) }
  },
  barsPerUpdate: ({ periodCmo }) => periodCmo + 1,
  initialTitle: ({ periodCmo, periodEma, applyTo }) =>
    `VIDYA(${periodCmo}, ${periodEma}, ${getOptionByValue(applyTo, 1)?.alias})`,
  title: ({ periodCmo, periodEma }) => `VIDYA(${periodCmo},${periodEma})`,
  plots,
})

indexModules.register([T.INDEX_TREND_AMA], index_trend_ama)
indexModules.register([T.INDEX_TREND_FRAMA], index_trend_frama)
indexModules.register([T.INDEX_TREND_VIDYA], index_trend_vidya)
