/**
 * Calculates when the trade of an analyst's opinion closes, its profit or loss, and where its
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
type PriceRange = Pick<AnalystOrderState, 'tradeDirection' | 'entryPrice' | 'stopPrice' | 'profitPrice'>

/** Returns the profit of a trade between two prices. A loss is negative. */
const profitOf = (order: PriceRange, from: number, to: number) => (order.tradeDirection === BUY ? to - from : from - to)

/** Returns the target or the stop if the price has reached it, otherwise null. */
export function reachedEndPrice(order: PriceRange, price: number): number | null {
  if (profitOf(order, order.profitPrice, price) >= 0) return order.profitPrice
  if (profitOf(order, order.stopPrice, price) <= 0) return order.stopPrice
  return null
}

/** Limits the price at which the trade of an opinion has closed to the range between its stop and its target. */
export const clampEndPrice = (order: PriceRange, price: number) => reachedEndPrice(order, price) ?? price

/**
 * Returns the result of an opinion at a price. `points` counts units of the last decimal, without a sign. It is null if
 * the number of decimals is unknown.
 */
export function resultAt(
  order: PriceRange & Pick<AnalystOrderState, 'precision'>,
  price: number,
): { outcome: Outcome; points: number | null } {
  const profit = profitOf(order, order.entryPrice, price)
  const points = order.precision === null ? null : roundHalfAwayFromZero(profit * 10 ** order.precision)
  const sign = Math.sign(points ?? profit)
  return { outcome: sign === 0 ? 'flat' : sign > 0 ? 'profit' : 'loss', points: points && Math.abs(points) }
}

/** Returns the prices at the start and at the end of the range bar. The lower price comes first. */
const rangeBarEnds = ({ tradeDirection, stopPrice, profitPrice }: PriceRange) =>
  tradeDirection === BUY ? [stopPrice, profitPrice] : [profitPrice, stopPrice]

/** Returns the position of a price on the range bar, in percent. */
export function rangeBarPosition(order: PriceRange, price = order.entryPrice): number {
  const [low, high] = rangeBarEnds(order) as [number, number]
  return (100 * (price - low)) / (high - low)
}

type Stage = 'open' | 'closed' | 'neverEntered'

/**
 * Returns the coloured segment of the range bar between the entry price and `price`: its start and length in percent,
 * and its CSS class.
 */
export function rangeBarSegment(order: PriceRange, price: number, stage: Stage) {
  const [entryPosition, pricePosition] = [rangeBarPosition(order), rangeBarPosition(order, price)]
  return {
    start: Math.min(entryPosition, pricePosition),
    length: Math.abs(pricePosition - entryPosition),
    className: segmentClass(order, price, stage),
  }
}

function segmentClass(order: PriceRange, price: number, stage: Stage): string {
  if (stage === 'closed' && price === order.profitPrice) return 'sucssce'
  if (stage === 'closed' && price === order.stopPrice) return 'error'
  const profit = profitOf(order, order.entryPrice, price)
  if (profit === 0) return 'flat'
  const outcome = profit > 0 ? 'profit' : 'loss'
  return stage === 'open' ? outcome : `${outcome}error`
}

/** Whether the opinion has a symbol and a valid price range. Otherwise, the page shows no card. */
export const isValidOpinion = (order: AnalystOrder) =>
  !!order.stockId &&
  [order.entryPrice, order.stopPrice, order.profitPrice].every((price) => parseNumber(price) !== null) &&
  Number(order.profitPrice) !== Number(order.stopPrice)
