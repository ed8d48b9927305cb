/**
 * What the review service is told of the simulated account, so that it can judge the training. The account waits for none of
 * it. But a close that comes before its order, or never, makes the result wrong: the messages of a training arrive one after
 * the other, and the question for its result comes last.
 */
import { shallowReactive, watch } from 'vue'
import { eventBus } from '../eventBus'
import { leavesOpen } from '../net/client'
import { askUntilAnswered } from '../net/questions'
import type { ReplayDesk } from './desk'
import type { ReplayOrder } from './records'

/** By review, the newest message that is on its way. */
const untold = shallowReactive(new Map<string, Promise<unknown>>())

/** For screens that show what the service makes of the trainings: it has come to know all of them. */
export const whenAllIsTold = (run: () => void) =>
  watch(
    () => untold.size === 0,
    (isTold) => isTold && run(),
  )

/** Another one after each sign-out: what a user hasn't told by then, the next one must not tell. */
let session = {}
eventBus.on('logout', () => {
  session = {}
})

/**
 * Sends a message when all earlier ones of its review have arrived, until it has an answer. One that the service refuses is
 * passed over. Gives nothing when the user has gone.
 */
export function tell<Message extends { readonly reviewId?: number | string }, Answer>(
  send: (message: Message) => Promise<Answer>,
  message: Message,
): Promise<{ readonly answer: Answer } | undefined> {
  const own = session
  const review = String(message.reviewId)
  const before = untold.get(review) ?? Promise.resolve()
  const told = before
    .catch(() => undefined)
    .then(() =>
      askUntilAnswered({
        ask: () => send(message),
        isWanted: () => own === session,
        isRefusal: (error) => !leavesOpen(error),
      }),
    )
  const leave = () => untold.get(review) === told && untold.delete(review)
  untold.set(review, told)
  told.then(leave, leave)
  return told
}

/** What every message says of an order. The period is that of the chart, not that of the opening. */
const common = (order: ReplayOrder, { replay, period }: ReplayDesk) => ({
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

/** An order that the review doesn't know yet. */
const heldEntry = (order: ReplayOrder, desk: ReplayDesk) => ({
  ...common(order, desk),
  closeStartTime: 0,
  closeEndTime: 0,
  digits: order.digits,
  uniqueCode: order.uniqueCode,
  symbolCode: order.symbolCode,
})

export const openedEntry = (order: ReplayOrder, desk: ReplayDesk) => ({
  ...heldEntry(order, desk),
  price: order.realOpenPrice,
})

/** What is left of an order that closed in part. */
export const remainderEntry = (order: ReplayOrder, desk: ReplayDesk) => ({
  ...heldEntry(order, desk),
  price: order.realClosePrice,
})

export const closedEntry = (order: ReplayOrder, desk: ReplayDesk) => ({
  ...common(order, desk),
  closePrice: order.realClosePrice,
  closeStartTime: order.closeStartTime,
  closeEndTime: order.closeEndTime,
  closeTime: order.closeEndTime,
  profit: order.profit,
  totalProfit: order.totalProfit,
})
