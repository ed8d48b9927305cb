/** Sums up the history of the simulated account for the order list. */
import { DecimalAdd } from '../../webchart/engine'
import { isMarketOrder } from '../tables/orders'
import type { HistoryEntry } from './records'

/** Values of `orderType` for payments between the user and the account. */
const PaymentType = { transfer: 6, credit: 7 }

/** Sums up all entries, or only those with an opening time within a range, in ms. */
export function replayHistorySummary(
  history: readonly HistoryEntry[],
  [startTime, endTime]: readonly [startTime: number, endTime: number] = [0, Number.POSITIVE_INFINITY],
) {
  const sums = { deposit: 0, withdraw: 0, credit: 0, orderCount: 0, ticketCount: 0, profitCount: 0 }
  for (const { openTime = 0, orderType, profit, ticket, totalProfit } of history) {
    if (openTime < startTime || openTime > endTime) continue
    if (orderType === PaymentType.transfer) {
      if (profit > 0) sums.deposit = DecimalAdd(sums.deposit, profit)
      else sums.withdraw = DecimalAdd(sums.withdraw, Math.abs(profit))
    } else if (orderType === PaymentType.credit) sums.credit = DecimalAdd(sums.credit, profit)
    else {
      sums.orderCount++
      sums.ticketCount = DecimalAdd(sums.ticketCount, ticket)
      if (isMarketOrder(orderType)) sums.profitCount = DecimalAdd(sums.profitCount, totalProfit)
    }
  }
  return sums
}
