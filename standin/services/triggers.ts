/** Opens pending orders, and closes open ones, when the market reaches their price. */
import type { Clock } from '../clock'
import { getOrCreate } from '../getOrCreate'
import { type Tick, ticksBetween } from '../market/market'
import { type MarketSymbol, symbolById } from '../market/symbols'
import type { OrderRecord } from '../records'
import type { PushServer } from '../sockets/pushes'
import type { UserStore } from '../userData'
import { closeOrder, fillOrder, orderStatus } from './orders'
import { tradePrices } from './values'

/** Whether a tick opens a pending order, or closes an open order at its take profit or stop loss. */
function isTriggered(order: OrderRecord, symbol: MarketSymbol, tick: Tick): boolean {
  const { orderType, pendingPrice, takeProfit, stopLoss } = order
  const prices = tradePrices(symbol, tick.price)
  const isPending = order.orderStatus === orderStatus.pending
  const isBuy = orderType % 2 === 0
  const price = (isBuy === isPending ? prices.buy : prices.sell) / 10 ** symbol.digits
  if (isPending) return isBuy === orderType < 4 ? price <= pendingPrice : price >= pendingPrice
  const [upperLimit, lowerLimit] = isBuy ? [takeProfit, stopLoss] : [stopLoss, takeProfit]
  return (upperLimit > 0 && price >= upperLimit) || (lowerLimit > 0 && price <= lowerLimit)
}

export class OrderTriggers {
  private checkedUntil: number
  private seenJumpCount: number

  constructor(
    private readonly context: { readonly clock: Clock; readonly store: UserStore; readonly pushServer: PushServer },
  ) {
    this.checkedUntil = context.clock.now()
    this.seenJumpCount = context.clock.jumpCount
  }

  /** Opens and closes the orders whose price was reached since the last call. */
  processOrders() {
    const { clock, store, pushServer } = this.context
    const now = clock.now()
    // If the clock was set, ignore the ticks between its old and its new time.
    const since = this.seenJumpCount === clock.jumpCount ? this.checkedUntil : now
    this.seenJumpCount = clock.jumpCount
    this.checkedUntil = now
    const ticksBySymbol = new Map<string, Tick[]>()
    for (const order of store.all().flatMap(({ orders }) => orders)) {
      const symbol = symbolById(order.symbolId)
      if (!symbol || order.closeTime > 0) continue
      for (const tick of getOrCreate(ticksBySymbol, symbol.id, () => ticksBetween(symbol, since, now))) {
        if (tick.time <= order.openTime || order.closeTime > 0 || !isTriggered(order, symbol, tick)) continue
        if (order.orderStatus === orderStatus.pending) fillOrder(order, tick.time)
        else closeOrder(order, tick.time)
        store.save()
        pushServer.sendOrder(order)
      }
    }
  }
}
