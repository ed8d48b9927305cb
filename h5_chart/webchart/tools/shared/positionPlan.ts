/** The sums of a planned trade: how much to trade for a given risk, and how the market has run the plan since its entry. */
import type { KLinePoint } from '../../state/records'
import { webchart_stop_calculation } from '../../vocabulary/symbolTexts'
import type { Span } from './barRanges'

export interface PlannedPrices {
  readonly entry: number
  readonly target: number
  readonly stop: number
}

export interface RiskOptions {
  acountSize: number | string
  risk: number | string
  /** 1 percent of the account, 2 an amount. */
  riskMode: number
}

/** What a symbol's record tells of its contract. */
interface Contract {
  calculation?: number
  contractSize?: number | string
  tickPrice?: number | string
  tickSize?: number | string
}

/** The lots that lose the risked amount at the stop, with two decimals. Undefined while the contract isn't known. */
export function lotsFor(
  { acountSize, risk, riskMode }: RiskOptions,
  { entry, stop }: PlannedPrices,
  { calculation, contractSize, tickPrice, tickSize }: Contract,
): string | undefined {
  if (stop === entry) return '0.00'
  const amount = riskMode === 1 ? (Number(acountSize) * Number(risk)) / 100 : Number(risk)
  const isFuture = calculation === webchart_stop_calculation.futuresMode
  const unit = isFuture ? Number(tickPrice) / Number(tickSize) : Number(contractSize)
  const lots = amount / Math.abs(stop - entry) / unit
  return Number.isFinite(lots) ? lots.toFixed(2) : undefined
}

/** Indices of bars. An open trade ends at the newest bar of the plan. */
export interface Trade {
  readonly from: number
  readonly to: number
  readonly end: 'target' | 'stop' | 'open'
}

/** Walks through the bars as time did. Undefined when none has touched the entry. */
export function replayTrade(
  bars: readonly KLinePoint[],
  { newest, oldest }: Span,
  entry: number,
  target: number,
  stop: number,
): Trade | undefined {
  let from: number | undefined
  for (let i = oldest; i >= newest; i--) {
    const touches = (price: number) => bars[i].l <= price && price <= bars[i].h
    if (from === undefined && touches(entry)) from = i
    if (from === undefined) continue
    // Nobody knows what a bar touched first: the plan is given the benefit of the doubt.
    if (touches(target)) return { from, to: i, end: 'target' }
    if (touches(stop)) return { from, to: i, end: 'stop' }
  }
  return from === undefined ? undefined : { from, to: newest, end: 'open' }
}
