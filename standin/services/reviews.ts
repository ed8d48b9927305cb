/** Calls of the review service: it stores a user's trainings with their orders, and computes the results. */

import type { Clock } from '../clock'
import { listOf, number, oneOf, readFields, record, text } from '../fields'
import { seededRandom } from '../market/random'
import { unit } from '../market/slots'
import type { Review } from '../records'
import { Refusal } from '../refusal'
import { standardBars } from './bars'
import { type Call, type Calls, requireSymbol, requireUser } from './calls'
import { contractOf } from './contracts'
import { closeOrder, createOrder } from './orders'

type Fields = Record<string, unknown>

const [hourMs, dayMs] = [3_600_000, 86_400_000]

/** Value of each currency in US dollars. */
const usdRates: Readonly<Record<string, number>> = { USD: 1, EUR: 1.1, JPY: 0.0066, CNY: 0.14, HKD: 0.13 }
const examMode = 2
const mode = oneOf(1, examMode)
/**
 * An order with this status is final for saveOrder, and only such orders count in the results.
 */
const closedStatus = 9
const checkFlag = { open: 1, closed: 3 }

/**
 * The keys are the period names that getKlineTime returns. Each pair holds the unit and the count
 * that standardBars needs.
 */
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

/**
 * Both ways to register a review read these fields, and what they yield is stored as the review's
 * setting. A field added here is therefore required by both calls and also appears in `attach` of
 * the order list.
 */
const registrationFields = {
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

const sampleCount = 23
/**
 * Creates the replay history of a new user: a training every three days, each with three months
 * of bars. Some are exams.
 */
export function createSampleReviews(nextId: () => number, { now }: Clock): Review[] {
  const symbol = requireSymbol('5625')
  return Array.from({ length: sampleCount }, (_, i) => {
    // The first training was created 69 days ago and the last one 3 days ago. This ascending order
    // matches that of registerReview, which appends, and finishedReviews depends on it.
    const createdTime = now() - (sampleCount - i) * 3 * dayMs
    const endTime = createdTime - (60 + 9 * i) * dayMs
    // The trainings have 0 to 3 trades in turn, so the history also shows results without any
    // trade.
    const trades = Array.from({ length: i % 4 }, (_, k) => {
      // Trade k opens 36 hours and k weeks before the end of the bars and closes 30 hours later.
      // So even the latest trade closes 6 hours before the end, and the earliest opens well within
      // the 91 days.
      const openTime = endTime - 7 * k * dayMs - 36 * hourMs
      const order = createOrder(10_001 + k, 0, { symbol, orderType: (i + k) % 2, ticket: 0.1 }, openTime)
      closeOrder(order, openTime + 30 * hourMs)
      // closeOrder has filled in the closing values of the same object. They are copied to the
      // names that stored orders use, since getOrderListByReviewId derives its real prices from
      // openPrice and closePrice.
      const { realOpenPrice: openPrice, realClosePrice: closePrice, totalProfit: profit } = order
      const times = { openStartTime: openTime, openEndTime: openTime, closeStartTime: order.closeTime }
      return { ...order, ...times, closeEndTime: order.closeTime, openPrice, closePrice, profit }
    })
    // Every sixth training is an exam. Its 91 days are 2.99 months of 30.4 days, which monthsOf
    // rounds to 3.
    const setting = {
      symbolId: symbol.id,
      reviewMode: i % 6 === 5 ? examMode : 1,
      startTime: endTime - 91 * dayMs,
      endTime,
      initFund: 100_000,
      profitLossCurrency: 'USD',
      commissionsCurrency: 'USD',
      lever: 400,
      spreads: 0,
      stopOutLevel: 50,
    }
    return { id: nextId(), setting, orders: trades, createdTime, finishTime: createdTime + hourMs }
  })
}

/** Returns the ranking of the exams with `months` months of bars: invented users with their results, best first. */
function createRanking(months: number) {
  // The number of months is the seed, so each call with the same length creates the same traders.
  // The pages of getRanking thus fit together, and examRankOf ranks the user among the same
  // results.
  const random = seededRandom(months)
  // No sorting is needed, because the random factor lies between 0.9 and 0.92 and can't swap
  // neighbours: 38 * 0.9 = 34.2 is still more than 37 * 0.92 = 34.04. The results fall from a gain
  // through 0 at index 38 to losses for the last six.
  return Array.from({ length: 45 }, (_, i) => ({
    nickname: `Trader ${Math.floor(random() * 9000) + 1000}`,
    avatar: '',
    profitLoss: Number(((38 - i) * 250 * months * (0.9 + random() / 50)).toFixed(2)),
    profitLossCurrency: 'USD',
    winRate: 0.3 + random() / 2,
  }))
}

async function registerReview(call: Call, setting: Review['setting'], orders: Fields[]): Promise<number> {
  // An unknown symbol must be refused before anything is stored, because the history and the order
  // list look the symbol up again.
  requireSymbol(setting.symbolId)
  const { data } = requireUser(call)
  // The counter is shared with the user's chart and drawing templates, so ids are unique across
  // them but may have gaps within the reviews.
  const id = data.nextId++
  data.reviews.push({ id, setting, orders, createdTime: call.clock.now() })
  await call.store.save()
  return id
}

function requireReview(call: Call, reviewId: unknown): Review {
  // Ids are compared as text, because addOrder and updateOrder pass the id from the body without
  // converting it. Only the user's own reviews are searched.
  const review = requireUser(call).data.reviews.find(({ id }) => String(id) === String(reviewId))
  if (!review) throw new Refusal('There is no such review.')
  return review
}

/**
 * Adds an order to the review, or updates it. The page repeats a message that got no response, and the first message
 * may still arrive after later ones. So an order is added only once, and a closed order doesn't change any more.
 */
function saveOrder(review: Review, order: Fields, isNew = false): void {
  // An update of an unknown order adds it. If the message that closes order 7 arrives first, the
  // order is stored as closed, and the late message that opens it changes nothing. Object.assign
  // keeps the stored fields that an update doesn't mention.
  const savedOrder = review.orders.find(({ orderId }) => String(orderId) === String(order.orderId))
  if (!savedOrder) review.orders.push(order)
  else if (!isNew && savedOrder.orderStatus !== closedStatus) Object.assign(savedOrder, order)
}

/**
 * Only order types 0 and 1 count as trades. The type may be a text, but the status must be the
 * number 9.
 */
const closedTradesOf = ({ orders }: Review) =>
  orders.filter(({ orderType, orderStatus }) => Number(orderType) < 2 && orderStatus === closedStatus)
/** Returns the user's rank among exams of the same length, and the fraction of the other users who did worse. */
function examRankOf(months: number, profitLoss: number) {
  const otherTraders = createRanking(months)
  const betterCount = otherTraders.filter((other) => other.profitLoss > profitLoss).length
  // If 9 of the 45 others did better, the rank is 10 and the fraction is 1 - 9 / 45 = 0.8. An
  // equal result isn't better, so the user gets the higher place in a tie.
  return { ranking: betterCount + 1, beyond: 1 - betterCount / otherTraders.length }
}

/**
 * A missing or unreadable value counts as 0, since a single NaN would spoil the whole total.
 */
const sum = (values: readonly unknown[]) => values.reduce<number>((total, value) => total + (Number(value) || 0), 0)

function resultOf(review: Review) {
  const trades = closedTradesOf(review)
  const profits = trades.map(({ totalProfit }) => Number(totalProfit) || 0)
  // A profit of exactly 0 is neither a gain nor a loss, but the trade still counts in the win
  // rate. Profits of 30, 10, 0 and -10 give a win rate of 2 / 4 = 0.5 and a ratio of 20 / 10 = 2.
  const [gains, losses] = [profits.filter((profit) => profit > 0), profits.filter((profit) => profit < 0)]
  const mean = (values: number[]) => sum(values) / values.length
  // The ratio is null unless there are both gains and losses, because the mean of an empty list is
  // 0 / 0. Without trades, the win rate is 0 for the same reason.
  return {
    profitLoss: Number(sum(profits).toFixed(2)),
    profitLossCurrency: review.setting.profitLossCurrency,
    profitLossRatio: gains.length > 0 && losses.length > 0 ? Math.abs(mean(gains) / mean(losses)) : null,
    winRate: trades.length > 0 ? gains.length / trades.length : 0,
    transactions: trades.length,
    lots: sum(trades.map(({ ticket }) => ticket)),
  }
}

const monthsOf = ({ startTime, endTime }: Review['setting']) => Math.round((endTime - startTime) / (30.4 * dayMs))

function symbolInfo(symbolId: string) {
  const { code: symbolCode, uniqueCode, name, type: symbolType, digits } = requireSymbol(symbolId)
  return { symbolId, symbolCode, uniqueCode, name, symbolType, digits }
}

function historyEntry(review: Review) {
  const { setting, id: reviewId, createdTime, finishTime } = review
  const { profitLoss, profitLossCurrency, transactions: transactionsNum, winRate } = resultOf(review)
  const { symbolId, reviewMode, startTime, endTime } = setting
  const result = { profitLoss, profitLossCurrency, transactionsNum, winRate }
  // Only exams have a length in months, the same number that selects their ranking.
  const period = reviewMode === examMode ? monthsOf(setting) : null
  return {
    ...symbolInfo(symbolId),
    ...result,
    reviewId,
    reviewMode,
    startTime,
    endTime,
    createdTime,
    finishTime,
    period,
  }
}

/**
 * The filter creates a new array, so reverse doesn't disturb the stored order. The result starts
 * with the review that was added last, whenever it was finished.
 */
const finishedReviews = (call: Call) =>
  requireUser(call)
    .data.reviews.filter(({ finishTime }) => finishTime)
    .reverse()

export const reviewCalls: Calls = {
  'GET /quotes/chart/getKlineTime': ({ query, clock }) => {
    const { symbolId } = readFields(query, { symbolId: text })
    const now = clock.now()
    // Asks for a single bar: type 1 with time 0 yields the first bar, and type 0 with the current
    // time yields the last one. The bar times are in seconds, hence the factor 1000.
    const startOfBar = (unitAndCount: (typeof periods)[keyof typeof periods], type: 0 | 1, time: number) => {
      const [peiod, periodNum] = unitAndCount
      return standardBars({ peiod, period: peiod, periodNum, size: 1, symbolId, type }, time, now).t[0] * 1000
    }
    const periodList = Object.entries(periods).map(([period, unitAndCount]) => ({
      period,
      firstTime: startOfBar(unitAndCount, 1, 0),
      lastTime: startOfBar(unitAndCount, 0, now),
    }))
    return { periodList }
  },

  'GET /symbol/rate': (call) => {
    const currency = oneOf('USD')
    const { symbolId, commissions } = readFields(call.query, {
      symbolId: text,
      reviewMode: mode,
      commissionsCurrency: currency,
      depositCurrency: currency,
      commissions: number,
      time: number,
    })
    requireUser(call)
    const contract = contractOf(requireSymbol(symbolId))
    // Deposits and commissions are accepted only in US dollars, so the rates lead to dollars and
    // the one for commissions is 1. A profit of 1000 JPY becomes 1000 * 0.0066 = 6.6 USD. A margin
    // currency without a rate counts as 1.
    return {
      ...contract,
      commissions,
      profit2DepositRate: usdRates[contract.profitCurrency],
      margin2DepositRate: usdRates[contract.marginCurrency] ?? 1,
      commissions2DepositRate: 1,
    }
  },

  'POST /review/addViewInfo': (call) => registerReview(call, readFields(call.body, registrationFields), []),

  'POST /review/addReviewArchive': (call) => {
    // The orders are split off, so that the setting has the same fields as after addViewInfo. They
    // are stored as sent, without saveOrder.
    const { orderList, ...setting } = readFields(call.body, { ...registrationFields, orderList: listOf(record) })
    return registerReview(call, setting, orderList)
  },

  'POST /review/addOrder': async (call) => {
    // A body that isn't a record becomes an empty order, whose missing review id makes
    // requireReview refuse it.
    const order = record(call.body) ?? {}
    saveOrder(requireReview(call, order.reviewId), order, true)
    await call.store.save()
  },

  'POST /review/closeOrderBatch': async (call) => {
    const orders = listOf(record)
    const { reviewId, updateList, addList } = readFields(call.body, {
      reviewId: number,
      updateList: orders,
      addList: orders,
    })
    const review = requireReview(call, reviewId)
    // The whole batch is applied in memory before the single save below.
    for (const order of updateList) saveOrder(review, order)
    for (const order of addList) saveOrder(review, order, true)
    await call.store.save()
  },

  'POST /review/updateOrder': async (call) => {
    const order = record(call.body) ?? {}
    saveOrder(requireReview(call, order.reviewId), order)
    await call.store.save()
  },

  'GET /review/getOrderListByReviewId': (call) => {
    const { reviewId } = readFields(call.query, { isPage: oneOf(0), reviewId: number })
    const review = requireReview(call, reviewId)
    // The order of the spreads matters: fields of the order replace those of the symbol, and the
    // prices and the flag computed here replace those of the order.
    const pageDatas = review.orders.map((order) => ({
      ...symbolInfo(review.setting.symbolId),
      ...order,
      realOpenPrice: order.openPrice,
      realClosePrice: order.closePrice,
      checkFlag: order.orderStatus === closedStatus ? checkFlag.closed : checkFlag.open,
    }))
    const { initFund } = review.setting
    // Only closed trades change the balance. Initial funds of 100,000 and closed profits of 250
    // give 100,250, whatever the open orders are worth.
    return { pageDatas, attach: { ...review.setting, balance: initFund + resultOf(review).profitLoss } }
  },

  'POST /review/finish': async (call) => {
    const { reviewId, reviewEndTime } = readFields(call.body, {
      reviewEndTime: number,
      duration: number,
      reviewId: number,
    })
    const review = requireReview(call, reviewId)
    // A repeated message keeps the time of the first one.
    review.finishTime ??= call.clock.now()
    // Store the real end, because the user may have ended the training early. If the user opens the training from the
    // history, the chart then shows the time of the orders.
    review.setting = { ...review.setting, endTime: reviewEndTime }
    await call.store.save()
    const { transactions: numberOfTransactions, lots: numberOfLotsTraded, ...result } = resultOf(review)
    const times = { reviewStartTime: review.setting.startTime, reviewEndTime }
    // This uses the shortened setting, so an exam that ended after 61 days is ranked among those
    // of 2 months. For other trainings the value is false, which adds no fields when it is spread.
    const ranking = review.setting.reviewMode === examMode && examRankOf(monthsOf(review.setting), result.profitLoss)
    return { ...result, ...times, numberOfTransactions, numberOfLotsTraded, ...ranking }
  },

  'GET /review/getInfoList': (call) => {
    const { pageIndex, pageSize } = readFields(call.query, { pageIndex: number, pageSize: number })
    const entries = finishedReviews(call).map(historyEntry)
    // Page 2 with a size of 10 has the entries 10 to 19. A page after the end is empty and not
    // refused, unlike in the symbol list.
    return { pageDatas: entries.slice((pageIndex - 1) * pageSize, pageIndex * pageSize), totalCount: entries.length }
  },

  'GET /review/getRanking': (call) => {
    const { type, pageIndex, pageSize } = readFields(call.query, { type: number, pageIndex: number, pageSize: number })
    const entries = createRanking(type)
    return { pageDatas: entries.slice((pageIndex - 1) * pageSize, pageIndex * pageSize), totalCount: entries.length }
  },

  'DELETE /review/delInfoByViewId/': async (call) => {
    // The id comes from the end of the path: handleRequest in rest.ts cuts it off and passes it as
    // a query parameter. That is why the name of this call ends with a slash.
    const { id } = readFields(call.query, { id: number })
    const review = requireReview(call, id)
    const { data } = requireUser(call)
    // requireReview returns the stored object itself, so comparing references is enough. Deleting
    // the same review again is refused there.
    data.reviews = data.reviews.filter((other) => other !== review)
    await call.store.save()
  },
}
