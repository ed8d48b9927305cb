/** The review service: it registers a user's trainings in the past, hears of every order in them, and judges the finished ones. */

import type { Clock } from '../clock'
import { listOf, number, oneOf, read, record, text } from '../fields'
import { chanceFrom } from '../market/random'
import { unit } from '../market/slots'
import type { Review } from '../records'
import { Refusal } from '../refusal'
import { standardPage } from './bars'
import { type Call, type Calls, symbolOf, userOf } from './calls'
import { contractOf } from './contracts'
import { closeOrder, openOrder } from './orders'

type Fields = Record<string, unknown>

const [hour, day] = [3_600_000, 86_400_000]

/** What one unit of a currency is worth in dollars. */
const dollars: Readonly<Record<string, number>> = { USD: 1, EUR: 1.1, JPY: 0.0066, CNY: 0.14, HKD: 0.13 }
const exam = 2
const mode = oneOf(1, exam)
const closed = 9
const checkFlag = { held: 1, closed: 3 }

const periods = {
  M1: [unit.minute, 1],
  M5: [unit.minute, 5],
  M15: [unit.minute, 15],
  M30: [unit.minute, 30],
  H1: [unit.hour, 1],
  H4: [unit.hour, 4],
  D1: [unit.day, 1],
  W1: [unit.week, 1],
  MN: [unit.month, 1],
} as const

const registration = {
  accountNum: number,
  depositCurrency: text,
  initFund: number,
  lever: number,
  reviewMode: mode,
  stopOutLevel: number,
  commissions: number,
  commissionsCurrency: text,
  spreads: number,
  startTime: number,
  endTime: number,
  symbolId: text,
  profitLossCurrency: text,
  exType: oneOf(1),
}

const historyLength = 23
/** So that the history has something to show: a training every third day, and some exams of three months. */
export function reviewsOfNewUser(nextId: () => number, { now }: Clock): Review[] {
  const symbol = symbolOf('5625')
  return Array.from({ length: historyLength }, (_, i) => {
    const createdTime = now() - (historyLength - i) * 3 * day
    const endTime = createdTime - (60 + 9 * i) * day
    const trades = Array.from({ length: i % 4 }, (_, k) => {
      const openTime = endTime - 7 * k * day - 36 * hour
      const order = openOrder(10_001 + k, 0, { symbol, orderType: (i + k) % 2, ticket: 0.1 }, openTime)
      closeOrder(order, openTime + 30 * hour)
      const { realOpenPrice: openPrice, realClosePrice: closePrice, totalProfit: profit } = order
      const times = { openStartTime: openTime, openEndTime: openTime, closeStartTime: order.closeTime }
      return { ...order, ...times, closeEndTime: order.closeTime, openPrice, closePrice, profit }
    })
    const setting = {
      symbolId: symbol.id,
      reviewMode: i % 6 === 5 ? exam : 1,
      startTime: endTime - 91 * day,
      endTime,
      initFund: 100_000,
      profitLossCurrency: 'USD',
      commissionsCurrency: 'USD',
      lever: 400,
      spreads: 0,
      stopOutLevel: 50,
    }
    return { id: nextId(), setting, orders: trades, createdTime, finishTime: createdTime + hour }
  })
}

/** Made-up traders, the best first: a list of its own for each length of exam. */
function rankingOf(type: number) {
  const chance = chanceFrom(type)
  return Array.from({ length: 45 }, (_, i) => ({
    nickname: `Trader ${Math.floor(chance() * 9000) + 1000}`,
    avatar: '',
    profitLoss: Number(((38 - i) * 250 * type * (0.9 + chance() / 50)).toFixed(2)),
    profitLossCurrency: 'USD',
    winRate: 0.3 + chance() / 2,
  }))
}

async function register(call: Call, setting: Review['setting'], orders: Fields[]): Promise<number> {
  symbolOf(setting.symbolId)
  const { data } = userOf(call)
  const id = data.nextId++
  data.reviews.push({ id, setting, orders, createdTime: call.clock.now() })
  await call.store.save()
  return id
}

function reviewOf(call: Call, reviewId: unknown): Review {
  const review = userOf(call).data.reviews.find(({ id }) => String(id) === String(reviewId))
  if (!review) throw new Refusal('There is no such review.')
  return review
}

/**
 * Takes over what is new of an order. A message without an answer comes again, and the first one may still arrive after later
 * ones: an order is added once, and one that has closed stays as it is.
 */
function keep(review: Review, given: Fields, isNew = false): void {
  const known = review.orders.find(({ orderId }) => String(orderId) === String(given.orderId))
  if (!known) review.orders.push(given)
  else if (!isNew && known.orderStatus !== closed) Object.assign(known, given)
}

const tradesOf = ({ orders }: Review) =>
  orders.filter(({ orderType, orderStatus }) => Number(orderType) < 2 && orderStatus === closed)
/** The trader's place among those of an exam of `months`, and the part of them who did worse. */
function placeAmong(months: number, profitLoss: number) {
  const others = rankingOf(months)
  const better = others.filter((other) => other.profitLoss > profitLoss).length
  return { ranking: better + 1, beyond: 1 - better / others.length }
}

const sum = (values: readonly unknown[]) => values.reduce<number>((total, value) => total + (Number(value) || 0), 0)

function resultOf(review: Review) {
  const trades = tradesOf(review)
  const profits = trades.map(({ totalProfit }) => Number(totalProfit) || 0)
  const [gains, losses] = [profits.filter((profit) => profit > 0), profits.filter((profit) => profit < 0)]
  const mean = (values: number[]) => sum(values) / values.length
  return {
    profitLoss: Number(sum(profits).toFixed(2)),
    profitLossCurrency: review.setting.profitLossCurrency,
    profitLossRatio: gains.length > 0 && losses.length > 0 ? Math.abs(mean(gains) / mean(losses)) : null,
    winRate: trades.length > 0 ? gains.length / trades.length : 0,
    transactions: trades.length,
    lots: sum(trades.map(({ ticket }) => ticket)),
  }
}

const monthsOf = ({ startTime, endTime }: Review['setting']) => Math.round((endTime - startTime) / (30.4 * day))

function symbolFacts(symbolId: string) {
  const { code: symbolCode, uniqueCode, name, type: symbolType, digits } = symbolOf(symbolId)
  return { symbolId, symbolCode, uniqueCode, name, symbolType, digits }
}

function entryOf(review: Review) {
  const { setting, id: reviewId, createdTime, finishTime } = review
  const { profitLoss, profitLossCurrency, transactions: transactionsNum, winRate } = resultOf(review)
  const { symbolId, reviewMode, startTime, endTime } = setting
  const figures = { profitLoss, profitLossCurrency, transactionsNum, winRate }
  const period = reviewMode === exam ? monthsOf(setting) : null
  return {
    ...symbolFacts(symbolId),
    ...figures,
    reviewId,
    reviewMode,
    startTime,
    endTime,
    createdTime,
    finishTime,
    period,
  }
}

const finished = (call: Call) =>
  userOf(call)
    .data.reviews.filter(({ finishTime }) => finishTime)
    .reverse()

export const reviewCalls: Calls = {
  'GET /quotes/chart/getKlineTime': ({ query, clock }) => {
    const { symbolId } = read(query, { symbolId: text })
    const now = clock.now()
    const startOf = (code: (typeof periods)[keyof typeof periods], type: 0 | 1, time: number) => {
      const [peiod, periodNum] = code
      return standardPage({ peiod, period: peiod, periodNum, size: 1, symbolId, type }, time, now).t[0] * 1000
    }
    const periodList = Object.entries(periods).map(([period, code]) => ({
      period,
      firstTime: startOf(code, 1, 0),
      lastTime: startOf(code, 0, now),
    }))
    return { periodList }
  },

  'GET /symbol/rate': (call) => {
    const currency = oneOf('USD')
    const { symbolId, commissions } = read(call.query, {
      symbolId: text,
      reviewMode: mode,
      commissionsCurrency: currency,
      depositCurrency: currency,
      commissions: number,
      time: number,
    })
    userOf(call)
    const contract = contractOf(symbolOf(symbolId))
    return {
      ...contract,
      commissions,
      profit2DepositRate: dollars[contract.profitCurrency],
      margin2DepositRate: dollars[contract.marginCurrency] ?? 1,
      commissions2DepositRate: 1,
    }
  },

  'POST /review/addViewInfo': (call) => register(call, read(call.body, registration), []),

  'POST /review/addReviewArchive': (call) => {
    const { orderList, ...setting } = read(call.body, { ...registration, orderList: listOf(record) })
    return register(call, setting, orderList)
  },

  'POST /review/addOrder': async (call) => {
    const order = record(call.body) ?? {}
    keep(reviewOf(call, order.reviewId), order, true)
    await call.store.save()
  },

  'POST /review/closeOrderBatch': async (call) => {
    const orders = listOf(record)
    const { reviewId, updateList, addList } = read(call.body, { reviewId: number, updateList: orders, addList: orders })
    const review = reviewOf(call, reviewId)
    for (const order of updateList) keep(review, order)
    for (const order of addList) keep(review, order, true)
    await call.store.save()
  },

  'POST /review/updateOrder': async (call) => {
    const order = record(call.body) ?? {}
    keep(reviewOf(call, order.reviewId), order)
    await call.store.save()
  },

  'GET /review/getOrderListByReviewId': (call) => {
    const { reviewId } = read(call.query, { isPage: oneOf(0), reviewId: number })
    const review = reviewOf(call, reviewId)
    const pageDatas = review.orders.map((order) => ({
      ...symbolFacts(review.setting.symbolId),
      ...order,
      realOpenPrice: order.openPrice,
      realClosePrice: order.closePrice,
      checkFlag: order.orderStatus === closed ? checkFlag.closed : checkFlag.held,
    }))
    const { initFund } = review.setting
    return { pageDatas, attach: { ...review.setting, balance: initFund + resultOf(review).profitLoss } }
  },

  'POST /review/finish': async (call) => {
    const { reviewId, reviewEndTime } = read(call.body, { reviewEndTime: number, duration: number, reviewId: number })
    const review = reviewOf(call, reviewId)
    review.finishTime ??= call.clock.now()
    // The trader may have stopped early. The history then opens where the trades are.
    review.setting = { ...review.setting, endTime: reviewEndTime }
    await call.store.save()
    const { transactions: numberOfTransactions, lots: numberOfLotsTraded, ...result } = resultOf(review)
    const times = { reviewStartTime: review.setting.startTime, reviewEndTime }
    const place = review.setting.reviewMode === exam && placeAmong(monthsOf(review.setting), result.profitLoss)
    return { ...result, ...times, numberOfTransactions, numberOfLotsTraded, ...place }
  },

  'GET /review/getInfoList': (call) => {
    const { pageIndex, pageSize } = read(call.query, { pageIndex: number, pageSize: number })
    const entries = finished(call).map(entryOf)
    return { pageDatas: entries.slice((pageIndex - 1) * pageSize, pageIndex * pageSize), totalCount: entries.length }
  },

  'GET /review/getRanking': (call) => {
    const { type, pageIndex, pageSize } = read(call.query, { type: number, pageIndex: number, pageSize: number })
    const entries = rankingOf(type)
    return { pageDatas: entries.slice((pageIndex - 1) * pageSize, pageIndex * pageSize), totalCount: entries.length }
  },

  'DELETE /review/delInfoByViewId/': async (call) => {
    const { id } = read(call.query, { id: number })
    const review = reviewOf(call, id)
    const { data } = userOf(call)
    data.reviews = data.reviews.filter((known) => known !== review)
    await call.store.save()
  },
}
