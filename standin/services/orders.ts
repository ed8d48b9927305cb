/** The orders of the trading accounts. An order at market fills at once, at the price of the moment. */
import { createDecipheriv } from 'node:crypto'
import type { Settings } from '../../h5_chart/settings'
import type { Clock } from '../clock'
import { number, oneOf, read, text } from '../fields'
import { remembered } from '../getOrCreate'
import { lastTick, marketStatus, statusOf } from '../market/market'
import type { MarketSymbol } from '../market/symbols'
import type { OrderRecord } from '../records'
import { Refusal } from '../refusal'
import { accountOf, type Call, type Calls, symbolOf, userOf } from './calls'
import { contractOf } from './contracts'
import { bothPrices } from './values'

export const orderStatus = { pending: 1, filled: 5, closed: 9, deleted: 10 } as const

/** The price at which an order opens at `time`; closing takes the other one. */
function marketPrice(symbol: MarketSymbol, isBuy: boolean, time: number): number {
  const tick = symbol.state ? undefined : lastTick(symbol, time)
  if (!tick) throw new Refusal('There is no price for this symbol.')
  const { buy, sell } = bothPrices(symbol, tick.price)
  return (isBuy ? buy : sell) / 10 ** symbol.digits
}

export interface OrderWish {
  readonly symbol: MarketSymbol
  readonly orderType: number
  readonly ticket: number
  readonly pendingPrice?: number
  readonly takeProfit?: number
  readonly stopLoss?: number
  readonly comment?: string
}

export function openOrder(orderId: number, accountId: number, wish: OrderWish, time: number): OrderRecord {
  const { symbol, orderType, ticket, pendingPrice = 0, takeProfit = 0, stopLoss = 0, comment = '' } = wish
  const isAtMarket = orderType < 2
  return {
    orderId,
    accountId,
    symbolId: symbol.id,
    orderType,
    orderStatus: isAtMarket ? orderStatus.filled : orderStatus.pending,
    ticket,
    pendingPrice,
    realOpenPrice: isAtMarket ? marketPrice(symbol, orderType === 0, time) : pendingPrice,
    takeProfit,
    stopLoss,
    realClosePrice: 0,
    openTime: time,
    closeTime: 0,
    profitDigits: 2,
    totalProfit: 0,
    comment,
  }
}

/** A pending order whose price has come opens at market, and is one like any other from then on. */
export function fillOrder(order: OrderRecord, time: number) {
  order.orderType %= 2
  order.orderStatus = orderStatus.filled
  order.realOpenPrice = marketPrice(symbolOf(order.symbolId), order.orderType === 0, time)
  order.openTime = time
}

/** Closes a held order at the market's price; a pending one is deleted. */
export function closeOrder(order: OrderRecord, time: number) {
  order.closeTime = time
  if (order.orderStatus === orderStatus.pending) {
    order.orderStatus = orderStatus.deleted
    return
  }
  const symbol = symbolOf(order.symbolId)
  const isBuy = order.orderType % 2 === 0
  order.orderStatus = orderStatus.closed
  order.realClosePrice = marketPrice(symbol, !isBuy, time)
  const gain = (order.realClosePrice - order.realOpenPrice) * (isBuy ? 1 : -1)
  order.totalProfit = Number((gain * order.ticket * symbol.contractSize).toFixed(order.profitDigits))
}

const day = 86_400_000

/** So that a chart has orders to show: one held, one pending, one closed. */
export function ordersOfNewUser(accountId: number, nextId: () => number, { now }: Clock): OrderRecord[] {
  const symbol = symbolOf('562512062912135168')
  const at = (part: number) => Number((marketPrice(symbol, true, now()) * part).toFixed(symbol.digits))
  const held = { symbol, orderType: 0, ticket: 0.1, takeProfit: at(1.03), stopLoss: at(0.98) }
  const pending = { symbol, orderType: 2, ticket: 0.2, pendingPrice: at(0.985) }
  const closed = openOrder(nextId(), accountId, { symbol, orderType: 1, ticket: 0.1 }, now() - 9 * day)
  closeOrder(closed, now() - 7 * day)
  return [
    openOrder(nextId(), accountId, held, now() - day),
    openOrder(nextId(), accountId, pending, now() - day),
    closed,
  ]
}

function ordersOf(call: Call, accountId: number, statuses: readonly number[]) {
  accountOf(call, accountId)
  return userOf(call).data.orders.filter(
    (order) => order.accountId === accountId && statuses.includes(order.orderStatus),
  )
}

/** An order comes encrypted with the key that the page and the trading service share. */
function decryptOrder(param: string, { orderKey, orderIv }: Settings): unknown {
  try {
    const decipher = createDecipheriv('aes-256-cbc', Buffer.from(orderKey), Buffer.from(orderIv))
    return JSON.parse(decipher.update(param, 'base64', 'utf8') + decipher.final('utf8'))
  } catch {
    throw new Refusal('The order can’t be decrypted.')
  }
}

async function placeOrder(call: Call, settings: Settings): Promise<OrderRecord> {
  const wish = read(
    decryptOrder(read(call.body, { param: text }).param, settings),
    {
      orderType: oneOf(0, 1, 2, 3, 4, 5),
      price: number,
      ticketAmount: number,
      digits: number,
      symbolId: text,
      accountId: number,
      ts: number,
    },
    {
      ...{ takeProfit: number, stopLoss: number, comment: text },
      // The bar sends the first, the form the others.
      ...{ operation: oneOf(0, 1), direction: oneOf(1, 2), count: number },
      ...{ slippage: text, overTrade: number, expirationType: number, expiration: text },
    },
  )
  const account = accountOf(call, wish.accountId)
  if (account.isInvestor) throw new Refusal('This account may look, not trade.')
  const symbol = symbolOf(wish.symbolId)
  const { contractSize, minVolume, maxVolume, volumeStep } = contractOf(symbol)
  const ticket = Number((wish.ticketAmount / contractSize).toFixed(8))
  const steps = ticket / volumeStep
  if (ticket < minVolume || ticket > maxVolume || Math.abs(steps - Math.round(steps)) > 1e-6) {
    throw new Refusal(`${ticket} lots can’t be traded.`)
  }
  const now = call.clock.now()
  if (statusOf(symbol, now) !== marketStatus.open) throw new Refusal('The market is closed.')
  const { data } = userOf(call)
  const { orderType, price: pendingPrice, takeProfit, stopLoss, comment } = wish
  const levels = { pendingPrice: orderType < 2 ? 0 : pendingPrice, takeProfit, stopLoss, comment }
  const order = openOrder(data.nextId++, account.id, { symbol, orderType, ticket, ...levels }, now)
  data.orders.push(order)
  await call.store.save()
  call.pushes.order(order)
  return order
}

export function orderCalls(settings: Settings): Calls {
  /** By the signature of the request: one that comes again gets the first answer again. */
  const answers = new Map<string, Promise<OrderRecord>>()
  return {
    'GET /trade/order/list': (call) => {
      const { accountId } = read(call.query, { accountId: number, orderStatus: oneOf(2) })
      return ordersOf(call, accountId, [orderStatus.pending, orderStatus.filled])
    },

    'GET /trade/order/page': (call) => {
      const { accountId, pageIndex, pageSize } = read(call.query, {
        accountId: number,
        orderStatus: oneOf(1),
        orderType: oneOf(1),
        pageIndex: number,
        pageSize: number,
      })
      const orders = ordersOf(call, accountId, [orderStatus.closed, orderStatus.deleted])
      return { pageDatas: orders.slice((pageIndex - 1) * pageSize, pageIndex * pageSize), totalCount: orders.length }
    },

    'POST /trade/order': (call) => remembered(answers, call.session.sign, () => placeOrder(call, settings)),
  }
}
