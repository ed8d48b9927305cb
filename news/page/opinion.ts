/**
 * Evaluates the trade that an analyst recommends: calculates when the trade closes, its profit or loss, and where its
 * prices are on the range bar.
 */
import { parseNumber, roundHalfAwayFromZero } from './numbers'
import type { AnalystOrder, AnalystOrderState } from './record'

export const BUY = 1
export const PENDING = 1
export const IN_TRADE = 2
export const CLOSED = 3
export const EXPIRED = 4

export type Outcome = 'flat' | 'profit' | 'loss'
type TradePlan = Pick<AnalystOrderState, 'tradeDirection' | 'entryPrice' | 'stopPrice' | 'profitPrice'>

/** Returns the profit of a trade between two prices. A loss is negative. */
const profitOf = (plan: TradePlan, from: number, to: number) => (plan.tradeDirection === BUY ? to - from : from - to)

/** Returns the target or the stop if the price has reached it, otherwise null. */
export function reachedStopOrTarget(plan: TradePlan, price: number): number | null {
  if (profitOf(plan, plan.profitPrice, price) >= 0) return plan.profitPrice
  if (profitOf(plan, plan.stopPrice, price) <= 0) return plan.stopPrice
  return null
}

/** Limits the closing price of a recommended trade to the range between its stop and its target. */
export const clampEndPrice = (plan: TradePlan, price: number) => reachedStopOrTarget(plan, price) ?? price

/**
 * Returns the profit or loss of a recommended trade at a price. `points` counts units of the last decimal, without a
 * sign. It is null if the number of decimals is unknown.
 */
export function resultAt(
  plan: TradePlan & Pick<AnalystOrderState, 'precision'>,
  price: number,
): { outcome: Outcome; points: number | null } {
  const profit = profitOf(plan, plan.entryPrice, price)
  const points = plan.precision === null ? null : roundHalfAwayFromZero(profit * 10 ** plan.precision)
  const sign = Math.sign(points ?? profit)
  return { outcome: sign === 0 ? 'flat' : sign > 0 ? 'profit' : 'loss', points: points && Math.abs(points) }
}

/**
 * Returns the prices at both ends of the range bar, which shows the range between stop and target. The
 * lower price comes first.
 */
const rangeBarEnds = ({ tradeDirection, stopPrice, profitPrice }: TradePlan) =>
  tradeDirection === BUY ? [stopPrice, profitPrice] : [profitPrice, stopPrice]

/** Returns the position of a price on the range bar, in percent. */
export function rangeBarPosition(plan: TradePlan, price = plan.entryPrice): number {
  const [low, high] = rangeBarEnds(plan) as [number, number]
  return (100 * (price - low)) / (high - low)
}

type Stage = 'open' | 'closed' | 'neverEntered'

/**
 * Returns the coloured segment of the range bar between the entry price and `price`: its start and length in percent,
 * and its CSS class.
 */
export function rangeBarSegment(plan: TradePlan, price: number, stage: Stage) {
  const [entryPosition, pricePosition] = [rangeBarPosition(plan), rangeBarPosition(plan, price)]
  return {
    start: Math.min(entryPosition, pricePosition),
    length: Math.abs(pricePosition - entryPosition),
    className: segmentClass(plan, price, stage),
  }
}

function segmentClass(plan: TradePlan, price: number, stage: Stage): string {
  if (stage === 'closed' && price === plan.profitPrice) return 'sucssce'
  if (stage === 'closed' && price === plan.stopPrice) return 'error'
  const profit = profitOf(plan, plan.entryPrice, price)
  if (profit === 0) return 'flat'
  const outcome = profit > 0 ? 'profit' : 'loss'
  return stage === 'open' ? outcome : `${outcome}error`
}

/** Whether the opinion has a symbol and a valid price range. Otherwise, the page shows no card. */
export const isValidOpinion = (opinion: AnalystOrder) =>
  !!opinion.stockId &&
  [opinion.entryPrice, opinion.stopPrice, opinion.profitPrice].every((price) => parseNumber(price) !== null) &&
  Number(opinion.profitPrice) !== Number(opinion.stopPrice)
