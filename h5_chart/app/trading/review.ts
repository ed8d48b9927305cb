/**
 * Reports the orders of a replay to the review service, which calculates the result of the training from them. The
 * replay doesn't wait for the responses.
 *
 * The requests of a training are sent one after the other, and the request for the result comes last. The result would
 * be wrong if the service received the close of an order before its opening, or not at all.
 *
 * A training appears in the user's history only after the request for its result. So the requests of a finished
 * training are also stored. If the page closes or the user signs out, they are sent later.
 */
import { shallowReactive, watch } from 'vue'
import { eventBus } from '../eventBus'
import { isRefusal } from '../net/client'
import { requestUntilAnswered } from '../net/persistentRequest'
import type { ClosedReviewOrder, OpenedReviewOrder } from '../net/requests'
import { currentSession } from '../net/session'
import { tradeApi } from '../net/tradeApi'
import { isPlainRecord, readStorage, removeStorage, writeStorage } from '../storage'
import { unreportedTrainingsKey } from '../tables/replay'
import type { ReplayOrder } from './records'
import type { TradingContext } from './tradingContext'

type MethodName = 'reviewAddorder' | 'reviewUpdateOrder' | 'reviewCloseOrder' | 'getReviewResult'
type RequestBodies = { readonly [Name in MethodName]: Parameters<(typeof tradeApi)[Name]>[0] }
type ReviewRequest = readonly [MethodName, RequestBodies[MethodName]]
type Responses = { readonly [Name in MethodName]: Awaited<ReturnType<(typeof tradeApi)[Name]>> }
const reviewApi: { readonly [Name in MethodName]: (body: RequestBodies[Name]) => Promise<Responses[Name]> } = tradeApi

/** Maps the id of a training to its pending requests, and to a promise of the response to the last one. */
const pendingTrainings = shallowReactive(
  new Map<string, { readonly requests: ReviewRequest[]; lastResponse: Promise<unknown> }>(),
)

/**
 * Runs `callback` when no more reports to the review service are pending. Used by the screens that
 * show results of trainings.
 */
export const onAllReported = (callback: () => void) =>
  watch(
    () => pendingTrainings.size === 0,
    (isAllReported) => isAllReported && callback(),
  )

/** Replaced at each sign-out. Requests from before a sign-out must not be sent in the next user's session. */
let session = {}
eventBus.on('logout', () => {
  session = {}
  pendingTrainings.clear()
})

/** Returns the pending requests of finished trainings from the storage. Each key is a `trainingKey`. */
function readStoredTrainings(): Record<string, unknown> {
  const storedTrainings = readStorage(unreportedTrainingsKey)
  return isPlainRecord(storedTrainings) ? storedTrainings : {}
}
const trainingKey = (reviewId: string) => `${currentSession().uid} ${reviewId}`

const storeTraining = (reviewId: string, requests: readonly ReviewRequest[]) =>
  writeStorage(unreportedTrainingsKey, { ...readStoredTrainings(), [trainingKey(reviewId)]: requests })

function removeStoredTraining(reviewId: string): void {
  const { [trainingKey(reviewId)]: removed, ...remaining } = readStoredTrainings()
  if (Object.keys(remaining).length > 0) writeStorage(unreportedTrainingsKey, remaining)
  else removeStorage(unreportedTrainingsKey)
}

/**
 * Sends the stored requests of the user's finished trainings. Requests stay stored if the page was closed, or the user
 * signed out, before the review service had received them.
 */
export function reportFinishedTrainings(): void {
  const userPrefix = trainingKey('')
  for (const [key, requests] of Object.entries(readStoredTrainings())) {
    const isFromUser = key.startsWith(userPrefix)
    const reviewId = key.slice(userPrefix.length)
    if (!isFromUser || pendingTrainings.has(reviewId) || !Array.isArray(requests)) continue
    for (const [method, body] of requests as ReviewRequest[]) sendToReviewService(method, body)
  }
}

/**
 * Sends a request to the review service after all earlier requests of the same training, and repeats it until the
 * service responds. If the service refuses the request, the promise rejects, and the next request is sent. The promise
 * resolves with undefined if the user has signed out.
 */
export function sendToReviewService<Name extends MethodName>(
  method: Name,
  body: RequestBodies[Name],
): Promise<{ readonly response: Responses[Name] } | undefined> {
  const requestSession = session
  const isSameSession = () => requestSession === session
  const reviewId = String(body.reviewId)
  const endsTraining = method === 'getReviewResult'
  const training = pendingTrainings.get(reviewId) ?? { requests: [], lastResponse: Promise.resolve() }
  pendingTrainings.set(reviewId, training)
  training.requests.push([method, body])
  if (endsTraining) storeTraining(reviewId, training.requests)

  const sendRequest = () =>
    requestUntilAnswered({
      request: () => reviewApi[method](body),
      isStillNeeded: isSameSession,
      isRefusal,
    })
  // A request is also sent if the previous one was refused.
  const response = training.lastResponse.catch(() => undefined).then(sendRequest)
  training.lastResponse = response

  const removeRequest = () => {
    if (!isSameSession()) return
    // This request is the first in the list, because the earlier ones have had their responses.
    training.requests.shift()
    if (training.requests.length === 0) pendingTrainings.delete(reviewId)
    if (endsTraining) removeStoredTraining(reviewId)
  }
  response.then(removeRequest, removeRequest)
  return response
}

/**
 * Returns the fields that the service expects for every order. `period` is the current period of the chart, not the one
 * in which the order was opened.
 */
const orderFields = (order: ReplayOrder, { replay, period }: TradingContext) => ({
  reviewId: replay.replayUserSetting.reviewId,
  orderId: order.orderId,
  orderStatus: order.orderStatus,
  orderType: order.orderType,
  symbolId: order.symbolId,
  ticket: order.ticket,
  ticketAmount: order.ticketAmount,
  openPrice: order.realOpenPrice,
  openTime: order.openTime,
  openStartTime: order.openStartTime,
  openEndTime: order.openEndTime,
  takeProfit: order.takeProfit,
  stopLoss: order.stopLoss,
  slippage: order.slippage,
  margin: order.margin,
  commissions: order.commissions,
  comment: order.comment,
  period: period.peiod,
  periodNum: period.periodNum,
})

/** Creates the report about an order that has just opened. */
export const openReport = (order: ReplayOrder, context: TradingContext): OpenedReviewOrder => ({
  ...orderFields(order, context),
  price: order.realOpenPrice,
  closeStartTime: 0,
  closeEndTime: 0,
  digits: order.digits,
  uniqueCode: order.uniqueCode,
  symbolCode: order.symbolCode,
})

/** Creates the report about the remainder of a partly closed order, which is a new order for the service. */
export const remainderReport = (order: ReplayOrder, context: TradingContext): OpenedReviewOrder => ({
  ...openReport(order, context),
  price: order.realClosePrice,
})

/** Creates the report about an order that has closed. */
export const closeReport = (order: ReplayOrder, context: TradingContext): ClosedReviewOrder => ({
  ...orderFields(order, context),
  closePrice: order.realClosePrice,
  closeStartTime: order.closeStartTime,
  closeEndTime: order.closeEndTime,
  closeTime: order.closeEndTime,
  profit: order.profit,
  totalProfit: order.totalProfit,
})
