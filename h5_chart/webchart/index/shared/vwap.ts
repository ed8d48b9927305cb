/**
 * Computes the volume-weighted average price bar by bar, for the VWAP indicator and the anchored VWAP drawing. Each
 * step needs only the previous one, so a tick costs the same however long ago the average began.
 */
import { getValueByType } from '../../objects/indicatorOptions'
import type { KLinePoint } from '../../state/records'

export interface VwapStep {
  readonly vwap: number
  /** A bar without volume counts as 1. */
  readonly totalVolume: number
  /** Number of bars. */
  readonly count: number
  /** Mean and standard deviation of `vwap` at all bars so far, not weighted by volume. */
  readonly meanVwap: number
  readonly deviation: number
}

const initialStep: VwapStep = { vwap: 0, totalVolume: 0, count: 0, meanVwap: 0, deviation: 0 }

/**
 * Returns the variance of some values (the square of their standard deviation) after another one was added. `distance`
 * is the distance of the new value from the mean of the previous ones.
 */
function nextVariance(previousVariance: number, previousCount: number, distance: number): number {
  const count = previousCount + 1
  return (previousCount / count) * (previousVariance + distance ** 2 / count)
}

/** Adds a bar to the average. `applyTo` selects its price. A bar without volume counts as one with a volume of 1. */
export function nextVwapStep(bar: KLinePoint, applyTo: number, previous = initialStep): VwapStep {
  const price = getValueByType(bar, applyTo) ?? Number.NaN
  const volume = bar.v > 0 ? bar.v : 1
  const totalVolume = previous.totalVolume + volume
  const vwap = previous.vwap + (price - previous.vwap) * (volume / totalVolume)

  const count = previous.count + 1
  const distance = vwap - previous.meanVwap
  const meanVwap = previous.meanVwap + distance / count
  const variance = nextVariance(previous.deviation ** 2, previous.count, distance)
  return { vwap, totalVolume, count, meanVwap, deviation: Math.sqrt(variance) }
}
