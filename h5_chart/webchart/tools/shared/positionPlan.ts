/**
 * Calculates a planned trade: the number of lots for a given risk, and what would have happened to the trade since its
 * entry. Used by the long and short position tools.
 */
import type { KLinePoint } from '../../state/records'
import { webchart_stop_calculation } from '../../vocabulary/symbolTexts'
import type { BarRange } from './barRanges'

export interface PlannedPrices {
  readonly entry: number
  readonly target: number
  readonly stop: number
}

export interface RiskOptions {
  acountSize: number | string
  risk: number | string
  /** 1: `risk` is a percentage of the account. 2: `risk` is an amount of money. */
  riskMode: number
}

/** The contract terms of a symbol. */
interface ContractTerms {
  calculation?: number
  contractSize?: number | string
  tickPrice?: number | string
  tickSize?: number | string
}

/**
 * Returns the number of lots that lose the risked amount at the stop price, with two decimals. Undefined while the
 * contract terms aren't known.
 */
export function calculateLots(riskOptions: RiskOptions, { entry, stop }: PlannedPrices, contractTerms: ContractTerms) {
  if (stop === entry) return '0.00'
  // The risked amount, divided by the loss of one lot at the stop price.
  const lots = riskedAmount(riskOptions) / Math.abs(stop - entry) / lotValue(contractTerms)
  return Number.isFinite(lots) ? lots.toFixed(2) : undefined
}

const riskedAmount = ({ acountSize, risk, riskMode }: RiskOptions): number =>
  riskMode === 1 ? (Number(acountSize) * Number(risk)) / 100 : Number(risk)

/** Returns the amount that one lot gains or loses if the price changes by 1. */
function lotValue({ calculation, contractSize, tickPrice, tickSize }: ContractTerms): number {
  const isFutures = calculation === webchart_stop_calculation.futuresMode
  return isFutures ? Number(tickPrice) / Number(tickSize) : Number(contractSize)
}

/**
 * The course of a simulated trade. `from` and `to` are the indices of the bars in which the trade was entered and
 * closed. If the trade is still open, `to` is the newest bar that was checked.
 */
export interface Trade {
  readonly from: number
  readonly to: number
  readonly outcome: 'target' | 'stop' | 'open'
}

/**
 * Checks the bars of a range from the oldest to the newest, and returns the trade that the plan would have led to.
 * Undefined if no bar has touched the entry price.
 */
export function simulateTrade(
  bars: readonly KLinePoint[],
  { newest, oldest }: BarRange,
  entry: number,
  target: number,
  stop: number,
): Trade | undefined {
  // Bar indices decrease towards the newest bar.
  let entryIndex = oldest
  while (entryIndex >= newest && !barTouches(bars[entryIndex], entry)) entryIndex--
  if (entryIndex < newest) return undefined

  for (let i = entryIndex; i >= newest; i--) {
    // If a bar touches both prices, nobody knows which came first. The target then counts as reached.
    if (barTouches(bars[i], target)) return { from: entryIndex, to: i, outcome: 'target' }
    if (barTouches(bars[i], stop)) return { from: entryIndex, to: i, outcome: 'stop' }
  }
  return { from: entryIndex, to: newest, outcome: 'open' }
}

const barTouches = ({ l, h }: KLinePoint, price: number): boolean => l <= price && price <= h
