/** What the market does to orders: pending ones open, and held ones close at their take profit or stop loss. */
import type { Clock } from '../clock'
import { remembered } from '../getOrCreate'
import { type Tick, ticksBetween } from '../market/market'
import { type MarketSymbol, symbolById } from '../market/symbols'
import type { OrderRecord } from '../records'
import type { Pushes } from '../sockets/pushes'
import type { UserStore } from '../userData'
import { closeOrder, fillOrder, orderStatus } from './orders'
import { bothPrices } from './values'

/** Pending orders wait for the price at which they would open, held ones for the one at which they would close. */
function isReached(order: OrderRecord, symbol: MarketSymbol, tick: Tick): boolean {
  const { orderType, pendingPrice, takeProfit, stopLoss } = order
  const prices = bothPrices(symbol, tick.price)
  const isPending = order.orderStatus === orderStatus.pending
  const isBuy = orderType % 2 === 0
  const price = (isBuy === isPending ? prices.buy : prices.sell) / 10 ** symbol.digits
  if (isPending) return isBuy === orderType < 4 ? price <= pendingPrice : price >= pendingPrice
  const [high, low] = isBuy ? [takeProfit, stopLoss] : [stopLoss, takeProfit]
  return (high > 0 && price >= high) || (low > 0 && price <= low)
}

export class Triggers {
  private seenUntil: number
  private clockJumps: number

  constructor(private readonly world: { readonly clock: Clock; readonly store: UserStore; readonly pushes: Pushes }) {
    this.seenUntil = world.clock.now()
    this.clockJumps = world.clock.jumps
  }

  /** Carries out what has become due since the last call. */
  flow() {
    const { clock, store, pushes } = this.world
    const now = clock.now()
    // A clock that was set is a new day, not a long wait.
    const since = this.clockJumps === clock.jumps ? this.seenUntil : now
    this.clockJumps = clock.jumps
    this.seenUntil = now
    const ticks = new Map<string, Tick[]>()
    for (const order of store.all().flatMap(({ orders }) => orders)) {
      const symbol = symbolById(order.symbolId)
      if (!symbol || order.closeTime > 0) continue
      for (const tick of remembered(ticks, symbol.id, () => ticksBetween(symbol, since, now))) {
        if (tick.time <= order.openTime || order.closeTime > 0 || !isReached(order, symbol, tick)) continue
        if (order.orderStatus === orderStatus.pending) fillOrder(order, tick.time)
        else closeOrder(order, tick.time)
        store.save()
        pushes.order(order)
      }
    }
  }
}
