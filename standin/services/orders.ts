/** Calls for the orders of a trading account, and functions that open, fill and close orders. */
import { createDecipheriv } from 'node:crypto'
import type { Settings } from '../../h5_chart/settings'
import type { Clock } from '../clock'
import { number, oneOf, readFields, text } from '../fields'
import { getOrCreate } from '../getOrCreate'
import { lastTick, marketStatus, marketStatusOf } from '../market/market'
import type { MarketSymbol } from '../market/symbols'
import type { OrderRecord } from '../records'
import { Refusal } from '../refusal'
import { type Call, type Calls, requireAccount, requireSymbol, requireUser } from './calls'
import { contractOf } from './contracts'
import { tradePrices } from './values'

/**
 * A pending order becomes filled or deleted, and a filled one becomes closed. `fillOrder` and
 * `closeOrder` make these changes in place.
 */
export const orderStatus = { pending: 1, filled: 5, closed: 9, deleted: 10 } as const

/** Returns the price at which a user buys or sells at `time`. To close an order, pass the opposite direction. */
function marketPrice(symbol: MarketSymbol, isBuy: boolean, time: number): number {
  // A symbol with a `state` has no usable price, so its ticks aren't even looked up. Both this
  // case and a missing tick end in the refusal below.
  const tick = symbol.state ? undefined : lastTick(symbol, time)
  if (!tick) throw new Refusal('There is no price for this symbol.')
  const { buy, sell } = tradePrices(symbol, tick.price)
  // Market prices count units of the last digit. With 3 digits, 30125 becomes 30.125.
  return (isBuy ? buy : sell) / 10 ** symbol.digits
}

/**
 * Even order types buy and odd ones sell. Types 0 and 1 are market orders, 2 to 5 are pending
 * orders. `ticket` is the volume in lots.
 */
export interface OrderRequest {
  readonly symbol: MarketSymbol
  readonly orderType: number
  readonly ticket: number
  readonly pendingPrice?: number
  readonly takeProfit?: number
  readonly stopLoss?: number
  readonly comment?: string
}

/**
 * Only builds the record: the caller must add it to the user's orders and save it. A market order
 * needs a price at `time` and is refused without one, while a pending order takes its own price as
 * the open price until it is filled.
 */
export function createOrder(orderId: number, accountId: number, request: OrderRequest, time: number): OrderRecord {
  const { symbol, orderType, ticket, pendingPrice = 0, takeProfit = 0, stopLoss = 0, comment = '' } = request
  const isMarketOrder = orderType < 2
  return {
    orderId,
    accountId,
    symbolId: symbol.id,
    orderType,
    orderStatus: isMarketOrder ? orderStatus.filled : orderStatus.pending,
    ticket,
    pendingPrice,
    realOpenPrice: isMarketOrder ? marketPrice(symbol, orderType === 0, time) : pendingPrice,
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

/** Opens a pending order whose price was reached, at the market price at `time`. The order becomes a market order. */
export function fillOrder(order: OrderRecord, time: number) {
  // Keeps the direction and drops the pending kind: 2 and 4 become 0 (buy), 3 and 5 become 1
  // (sell). This must come before the price is read, because the comparison with 0 below would
  // take a pending buy for a sell.
  order.orderType %= 2
  order.orderStatus = orderStatus.filled
  order.realOpenPrice = marketPrice(requireSymbol(order.symbolId), order.orderType === 0, time)
  order.openTime = time
}

/** Closes an open order at the market price at `time`, or deletes a pending order. */
export function closeOrder(order: OrderRecord, time: number) {
  order.closeTime = time
  // A pending order never held a position, so it gets no close price and no profit, and it can be
  // deleted even when the symbol has no price.
  if (order.orderStatus === orderStatus.pending) {
    order.orderStatus = orderStatus.deleted
    return
  }
  const symbol = requireSymbol(order.symbolId)
  const isBuy = order.orderType % 2 === 0
  order.orderStatus = orderStatus.closed
  // Closing a buy means selling, so the opposite side of the spread applies. An order that is
  // closed at an unchanged market therefore loses the spread.
  order.realClosePrice = marketPrice(symbol, !isBuy, time)
  // A falling price is a gain for a sell, hence the sign. A buy of 0.1 lots with a contract size
  // of 5,000 that rises from 30 to 30.5 gains 0.5 * 0.1 * 5,000 = 250; a sell would lose 250.
  const priceGain = (order.realClosePrice - order.realOpenPrice) * (isBuy ? 1 : -1)
  order.totalProfit = Number((priceGain * order.ticket * symbol.contractSize).toFixed(order.profitDigits))
}

const dayMs = 86_400_000

/** Creates sample orders for a new user: an open, a pending and a closed one. */
export function createSampleOrders(accountId: number, nextId: () => number, { now }: Clock): OrderRecord[] {
  const symbol = requireSymbol('562512062912135168')
  // Derives a level from the current buy price, rounded to the symbol's digits. The take profit is
  // thus 3% above today's price and the stop loss 2% below it, although the sample orders were
  // opened a day ago.
  const priceAt = (ratio: number) => Number((marketPrice(symbol, true, now()) * ratio).toFixed(symbol.digits))
  const openRequest = { symbol, orderType: 0, ticket: 0.1, takeProfit: priceAt(1.03), stopLoss: priceAt(0.98) }
  const pendingRequest = { symbol, orderType: 2, ticket: 0.2, pendingPrice: priceAt(0.985) }
  // Opened nine days ago and closed seven days ago at the market prices of those times, so its
  // profit follows from the price history. It is created first and so has the lowest id of the
  // three, though it is last in the list.
  const closedOrder = createOrder(nextId(), accountId, { symbol, orderType: 1, ticket: 0.1 }, now() - 9 * dayMs)
  closeOrder(closedOrder, now() - 7 * dayMs)
  return [
    createOrder(nextId(), accountId, openRequest, now() - dayMs),
    createOrder(nextId(), accountId, pendingRequest, now() - dayMs),
    closedOrder,
  ]
}

function ordersOf(call: Call, accountId: number, statuses: readonly number[]) {
  // Called for its check alone: it must run before any orders of the account are read.
  requireAccount(call, accountId)
  return requireUser(call).data.orders.filter(
    (order) => order.accountId === accountId && statuses.includes(order.orderStatus),
  )
}

/** Decrypts an order with the key that the page and the trading service share. */
function decryptOrder(encryptedOrder: string, { orderKey, orderIv }: Settings): unknown {
  // Covers both the decryption and the parsing, so a wrong key, damaged data and malformed JSON
  // all lead to the same refusal. AES-256-CBC needs a key of 32 bytes and an initialization vector
  // of 16 bytes.
  try {
    const decipher = createDecipheriv('aes-256-cbc', Buffer.from(orderKey), Buffer.from(orderIv))
    return JSON.parse(decipher.update(encryptedOrder, 'base64', 'utf8') + decipher.final('utf8'))
  } catch {
    throw new Refusal('The order can’t be decrypted.')
  }
}

/**
 * Decrypts and checks the request, then creates, stores and announces the order. All refusals come
 * before the order is added, so a refused request leaves the user's orders unchanged.
 */
async function placeOrder(call: Call, settings: Settings): Promise<OrderRecord> {
  const request = readFields(
    decryptOrder(readFields(call.body, { param: text }).param, settings),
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
      // The quick-trade bar sends `operation`. The order form sends all other optional fields.
      ...{ operation: oneOf(0, 1), direction: oneOf(1, 2), count: number },
      ...{ slippage: text, overTrade: number, expirationType: number, expiration: text },
    },
  )
  const account = requireAccount(call, request.accountId)
  if (account.isInvestor) throw new Refusal('This account is read-only.')
  const symbol = requireSymbol(request.symbolId)
  const { contractSize, minVolume, maxVolume, volumeStep } = contractOf(symbol)
  // The page sends the amount in units of the contract, not in lots: 10,000 units at a contract
  // size of 100,000 are 0.1 lots.
  const ticket = Number((request.ticketAmount / contractSize).toFixed(8))
  // The volume must be a whole number of steps. Division by 0.01 isn't exact in floating point,
  // hence the small tolerance below: 0.12 lots are 12 steps and pass, 0.125 lots are 12.5 steps
  // and are refused.
  const steps = ticket / volumeStep
  if (ticket < minVolume || ticket > maxVolume || Math.abs(steps - Math.round(steps)) > 1e-6) {
    throw new Refusal(`${ticket} lots can’t be traded.`)
  }
  // Read once, so that the check of the market hours and the open price refer to the same moment.
  const now = call.clock.now()
  if (marketStatusOf(symbol, now) !== marketStatus.open) throw new Refusal('The market is closed.')
  const { data } = requireUser(call)
  const { orderType, price: pendingPrice, takeProfit, stopLoss, comment } = request
  // The request always has a price, but a market order opens at the market price, so its pending
  // price is stored as 0.
  const details = { pendingPrice: orderType < 2 ? 0 : pendingPrice, takeProfit, stopLoss, comment }
  const order = createOrder(data.nextId++, account.id, { symbol, orderType, ticket, ...details }, now)
  data.orders.push(order)
  // Saving comes before the push message, so pages hear of an order only once it is stored.
  await call.store.save()
  call.pushServer.sendOrder(order)
  return order
}

export function orderCalls(settings: Settings): Calls {
  /**
   * Maps the signature of a request to its response. A repeated request gets the same response again,
   * and places no second order.
   */
  const responses = new Map<string, Promise<OrderRecord>>()
  return {
    'GET /trade/order/list': (call) => {
      // The `orderStatus` of a request is a code of its own, not one of the stored statuses: 2
      // asks here for pending and filled orders, and 1 in the call below for closed and deleted
      // ones.
      const { accountId } = readFields(call.query, { accountId: number, orderStatus: oneOf(2) })
      return ordersOf(call, accountId, [orderStatus.pending, orderStatus.filled])
    },

    'GET /trade/order/page': (call) => {
      const { accountId, pageIndex, pageSize } = readFields(call.query, {
        accountId: number,
        orderStatus: oneOf(1),
        orderType: oneOf(1),
        pageIndex: number,
        pageSize: number,
      })
      const orders = ordersOf(call, accountId, [orderStatus.closed, orderStatus.deleted])
      // Pages count from 1: page 2 with a size of 20 holds the orders at the indexes 20 to 39. A
      // page past the end is empty. `totalCount` covers all pages.
      return { pageDatas: orders.slice((pageIndex - 1) * pageSize, pageIndex * pageSize), totalCount: orders.length }
    },

    'POST /trade/order': (call) => getOrCreate(responses, call.session.sign, () => placeOrder(call, settings)),
  }
}
