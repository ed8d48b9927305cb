/** Sums up the closed orders of the simulated account for the order list. */
import { DecimalAdd } from '../../webchart/engine'
import { isMarketOrder } from '../tables/orders'
import type { HistoryEntry } from './records'

/** Deals between the account and its owner, by their `orderType`. */
const Deal = { transfer: 6, credit: 7 }

/** Of all entries, or of those that opened within a range of time (ms). */
export function replayHistorySummary(
  history: readonly HistoryEntry[],
  [startTime, endTime]: readonly [startTime: number, endTime: number] = [0, Number.POSITIVE_INFINITY],
) {
  const sums = { deposit: 0, withdraw: 0, credit: 0, orderCount: 0, ticketCount: 0, profitCount: 0 }
  for (const { openTime = 0, orderType, profit, ticket, totalProfit } of history) {
    if (openTime < startTime || openTime > endTime) continue
    if (orderType === Deal.transfer) {
      if (profit > 0) sums.deposit = DecimalAdd(sums.deposit, profit)
      else sums.withdraw = DecimalAdd(sums.withdraw, Math.abs(profit))
    } else if (orderType === Deal.credit) sums.credit = DecimalAdd(sums.credit, profit)
    else {
      sums.orderCount++
      sums.ticketCount = DecimalAdd(sums.ticketCount, ticket)
      if (isMarketOrder(orderType)) sums.profitCount = DecimalAdd(sums.profitCount, totalProfit)
    }
  }
  return sums
}
