/** Averages that follow the price closely in a trend and hardly at all in a market without direction. */
import { indexModules } from '../objects/kinds'
import { getOptionByValue } from '../vocabulary/indexOptions'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { pricesOf, recurrence } from './shared/averages'
import { rangesOf } from './shared/extremes'
import { indicator } from './shared/indicator'
import { byShift, line } from './shared/lines'

const plots = [line('array', 'line', { shift: byShift })]

/** The changes from bar to bar over a window: the way there, and how much of it was upward. */
function movement(prices: readonly number[], from: number, count: number): { way: number; up: number } {
  let way = 0
  let up = 0
  for (let i = from; i < from + count; i++) {
    const change = prices[i] - prices[i + 1]
    way += Math.abs(change)
    if (change > 0) up += change
  }
  return { way, up }
}

interface AmaSettings {
  period: number
  fastEma: number
  slowEma: number
  applyTo: number
}

/** How straight the price went: 1 without a detour, 0 without getting anywhere. */
export function CalculateER(pos: number, price: readonly number[], period: number): number {
  const { way } = movement(price, pos, period)
  return way === 0 ? 0 : Math.abs(price[pos] - price[pos + period]) / way
}

export const index_trend_ama = indicator({
  compute(bars, { period, fastEma, slowEma, applyTo }: AmaSettings, previous) {
    const prices = pricesOf(bars, applyTo)
    const [fast, slow] = [2 / (fastEma + 1), 2 / (slowEma + 1)]
    const step = (k: number, before: number | undefined) => {
      if (before === undefined) return prices[k]
      const factor = CalculateER(k, prices, period) * (fast - slow) + slow
      return before + factor ** 2 * (prices[k] - before)
    }
    return { array: recurrence(Math.max(prices.length - period - fastEma + 1, 0), step, previous?.array) }
  },
  reach: ({ period }) => period + 1,
  title: ({ period, fastEma, slowEma }) => `AMA(${period}, ${fastEma}, ${slowEma})`,
  plots,
  titleAlone: true,
})

interface FramaSettings {
  period: number
  applyTo: number
}

export const index_trend_frama = indicator({
  compute(bars, { period, applyTo }: FramaSettings, previous) {
    const prices = pricesOf(bars, applyTo)
    const { highs, lows } = rangesOf(bars, period)
    const step = (k: number, before: number | undefined) => {
      if (before === undefined) return prices[k]
      const [newer, older] = [k, k + period]
      const halves = (highs[newer] - lows[newer] + highs[older] - lows[older]) / period
      const whole = (Math.max(highs[newer], highs[older]) - Math.min(lows[newer], lows[older])) / (2 * period)
      // Without any range in either half there is no dimension to follow.
      if (halves === 0) return before
      const dimension = Math.log(halves / whole) / Math.LN2
      const factor = Math.exp(-4.6 * (dimension - 1))
      return factor * prices[k] + (1 - factor) * before
    }
    return { array: recurrence(Math.max(bars.length - 2 * period + 1, 0), step, previous?.array) }
  },
  reach: ({ period }) => 2 * period,
  title: ({ period }) => `FRAMA(${period})`,
  plots,
  titleAlone: true,
  endsWithValues: true,
})

interface VidyaSettings {
  periodCmo: number
  periodEma: number
  applyTo: number
}

/** From -1, when all changes went down, to 1; 0 where the series doesn't reach back far enough. */
export function calculateCMO(price: readonly number[], period: number, pos: number): number {
  if (pos > price.length - period - 1) return 0
  const { way, up } = movement(price, pos, period)
  return way === 0 ? 0 : (2 * up - way) / way
}

export const index_trend_vidya = indicator({
  compute(bars, { periodCmo, periodEma, applyTo }: VidyaSettings, previous) {
    if (!previous && bars.length < periodEma - 1) return undefined
    const prices = pricesOf(bars, applyTo)
    const factor = 2 / (1 + periodEma)
    const step = (k: number, before: number | undefined) => {
      if (before === undefined || (!previous && k >= prices.length - periodEma)) return prices[k]
      const share = factor * Math.abs(calculateCMO(prices, periodCmo, k))
      return prices[k] * share + before * (1 - share)
    }
    return { array: recurrence(prices.length, step, previous?.array) }
  },
  reach: ({ periodCmo }) => periodCmo + 1,
  firstTitle: ({ periodCmo, periodEma, applyTo }) =>
    `VIDYA(${periodCmo}, ${periodEma}, ${getOptionByValue(applyTo, 1)?.alias})`,
  title: ({ periodCmo, periodEma }) => `VIDYA(${periodCmo},${periodEma})`,
  plots,
})

indexModules.register([T.INDEX_TREND_AMA], index_trend_ama)
indexModules.register([T.INDEX_TREND_FRAMA], index_trend_frama)
indexModules.register([T.INDEX_TREND_VIDYA], index_trend_vidya)
