/**
 * The volume-weighted average price, bar by bar: the one rule behind the VWAP indicator and the anchored VWAP drawing. Each
 * step builds on the one before, so that a tick costs the same however long ago the average began.
 */
import { getValueByType } from '../../objects/indicatorOptions'
import type { KLinePoint } from '../../state/records'

export interface VwapStep {
  readonly vwap: number
  /** All volume so far. */
  readonly weight: number
  readonly count: number
  /** The plain mean of the averages so far, and how far they stray from it. */
  readonly mean: number
  readonly deviation: number
}

const start: VwapStep = { vwap: 0, weight: 0, count: 0, mean: 0, deviation: 0 }

/** Takes in one more bar; `applyTo` names its price. A bar without volume weighs 1. */
export function nextVwap(bar: KLinePoint, applyTo: number, before = start): VwapStep {
  const price = getValueByType(bar, applyTo) ?? Number.NaN
  const volume = bar.v > 0 ? bar.v : 1
  const weight = before.weight + volume
  const vwap = before.vwap + (price - before.vwap) * (volume / weight)
  const count = before.count + 1
  const distance = vwap - before.mean
  const variance = (before.count / count) * (before.deviation ** 2 + distance ** 2 / count)
  return { vwap, weight, count, mean: before.mean + distance / count, deviation: Math.sqrt(variance) }
}
