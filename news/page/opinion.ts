/** The rules of an analyst's opinion: when it closes, what it brought, and where its prices lie on the range bar. */
import { numberIn, roundHalfAway } from './numbers'
import type { AnalystOrder, AnalystOrderState } from './record'

export const BUY = 1
export const PENDING = 1
export const IN_TRADE = 2
export const CLOSED = 3
export const EXPIRED = 4

export type Outcome = 'flat' | 'profit' | 'loss'
type Range = Pick<AnalystOrderState, 'tradeDirection' | 'entryPrice' | 'stopPrice' | 'profitPrice'>

/** How far `price` lies beyond `from` in the direction that earns: negative for a loss. */
const gain = (order: Range, from: number, price: number) => (order.tradeDirection === BUY ? price - from : from - price)

/** The target or the stop, once the price has reached it. The target comes first. */
export function reachedEnd(order: Range, price: number): number | null {
  if (gain(order, order.profitPrice, price) >= 0) return order.profitPrice
  if (gain(order, order.stopPrice, price) <= 0) return order.stopPrice
  return null
}

/** A closed opinion ends inside its range, wherever the market went. */
export const clampEnd = (order: Range, price: number) => reachedEnd(order, price) ?? price

/** The result in units of the last decimal, without a sign; null while nobody knows the decimals. */
export function resultAt(
  order: Range & Pick<AnalystOrderState, 'precision'>,
  price: number,
): { outcome: Outcome; points: number | null } {
  const earned = gain(order, order.entryPrice, price)
  const points = order.precision === null ? null : roundHalfAway(earned * 10 ** order.precision)
  const sign = Math.sign(points ?? earned)
  return { outcome: sign === 0 ? 'flat' : sign > 0 ? 'profit' : 'loss', points: points && Math.abs(points) }
}

/** The range bar runs from the lower end of the range, on the left, to the higher one. */
const barEnds = ({ tradeDirection, stopPrice, profitPrice }: Range) =>
  tradeDirection === BUY ? [stopPrice, profitPrice] : [profitPrice, stopPrice]

/** Where a price lies on the range bar, in percent. */
export function markerPosition(order: Range, price = order.entryPrice): number {
  const [low, high] = barEnds(order) as [number, number]
  return (100 * (price - low)) / (high - low)
}

type Stage = 'open' | 'closed' | 'neverEntered'

/** The stretch of the bar between the entry and `price`: start and length in percent, and the class of its look. */
export function segmentTo(order: Range, price: number, stage: Stage) {
  const [entry, end] = [markerPosition(order), markerPosition(order, price)]
  return { start: Math.min(entry, end), length: Math.abs(end - entry), look: segmentLook(order, price, stage) }
}

function segmentLook(order: Range, price: number, stage: Stage): string {
  if (stage === 'closed' && price === order.profitPrice) return 'sucssce'
  if (stage === 'closed' && price === order.stopPrice) return 'error'
  const earned = gain(order, order.entryPrice, price)
  if (earned === 0) return 'flat'
  const look = earned > 0 ? 'profit' : 'loss'
  return stage === 'open' ? look : `${look}error`
}

/** Without these an opinion has no range, and the page shows no card. */
export const hasRange = (order: AnalystOrder) =>
  !!order.stockId &&
  [order.entryPrice, order.stopPrice, order.profitPrice].every((price) => numberIn(price) !== null) &&
  Number(order.profitPrice) !== Number(order.stopPrice)
