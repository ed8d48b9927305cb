/**
 * MACD: the difference between a fast and a slow average, an average of this difference, and a histogram of the
 * distance between these two lines.
 */
import { indexModules } from '../objects/kinds'
import type { KLinePoint } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { exponentialAverage, pricesOf } from './shared/averages'
import { histogram } from './shared/histogram'
import { indicator } from './shared/indicator'
import { line } from './shared/lines'

export interface MacdSettings {
  fastEma: number
  slowEma: number
  macdEma: number
  applyTo: number
}

export function computeMacd(
  bars: readonly KLinePoint[],
  { fastEma, slowEma, macdEma, applyTo }: MacdSettings,
  previousValues?: Readonly<Record<string, number>>,
) {
  const periods = [fastEma, slowEma, macdEma]
  const hasEnoughBars = Math.min(...periods) > 1 && Math.max(...periods) <= bars.length
  // A live update continues from `previousValues`, and only needs the newest bar.
  const canCompute = previousValues !== undefined || hasEnoughBars
  // Without prices, all series are empty.
  const prices = canCompute ? pricesOf(bars, applyTo) : []

  const fast = exponentialAverage(prices, fastEma, previousValues?.fast)
  const slow = exponentialAverage(prices, slowEma, previousValues?.slow)
  const difs = fast.map((value, k) => value - slow[k])
  const deas = exponentialAverage(difs, macdEma, previousValues?.deas)
  return { histogram: difs.map((dif, k) => dif - deas[k]), difs, deas, fast, slow }
}

export const index_shock_macd = indicator({
  compute: (bars, settings: MacdSettings, previous) => computeMacd(bars, settings, previous),
  barsPerUpdate: () => 1,
  title: ({ fastEma, slowEma, macdEma }) => `MACD(${fastEma},${slowEma},${macdEma})`,
  plots: [
    // A value of 0 has no visible bar, and appears in both legend entries.
    histogram('histogram', { histogramUp: ({ y }) => y >= 0, histogramDown: ({ y }) => y <= 0 }),
    line('difs', 'dif'),
    line('deas', 'dea'),
  ],
})

indexModules.register([T.INDEX_SHOCK_MACD], index_shock_macd)
