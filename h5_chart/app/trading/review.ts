/**
 * What the review service is told of the simulated account, so that it can judge the training. The account waits for none of
 * it. But a close that comes before its order, or never, makes the result wrong: the messages of a training arrive one after
 * the other, and the question for its result comes last. Only a finished training comes into the user's history, so what it
 * still has to tell outlives the page and the session.
 */
import { shallowReactive, watch } from 'vue'
import { eventBus } from '../eventBus'
import { leavesOpen } from '../net/client'
import { askUntilAnswered } from '../net/persistentRequest'
import { currentSession } from '../net/session'
import { tradeApi } from '../net/tradeApi'
import { isPlainRecord, readStorage, removeStorage, writeStorage } from '../storage'
import { untoldKey } from '../tables/replay'
import type { ReplayOrder } from './records'
import type { ReplayDesk } from './tradingContext'

type Call = 'reviewAddorder' | 'reviewUpdateOrder' | 'reviewCloseOrder' | 'getReviewResult'
interface Message {
  readonly reviewId?: number | string
  readonly [field: string]: unknown
}
type Step = readonly [Call, Message]
type Answers = { readonly [Name in Call]: Awaited<ReturnType<(typeof tradeApi)[Name]>> }
const calls: { readonly [Name in Call]: (message: Message) => Promise<Answers[Name]> } = tradeApi

/** By review, what is on its way and what waits for it. */
const untold = shallowReactive(new Map<string, { readonly steps: Step[]; last: Promise<unknown> }>())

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
  untold.clear()
})

/** Finished trainings, by their user and review. */
function readKept(): Record<string, unknown> {
  const stored = readStorage(untoldKey)
  return isPlainRecord(stored) ? stored : {}
}
const entryOf = (review: string) => `${currentSession().uid} ${review}`

const keep = (review: string, steps: readonly Step[]) =>
  writeStorage(untoldKey, { ...readKept(), [entryOf(review)]: steps })

function forget(review: string): void {
  const { [entryOf(review)]: told, ...others } = readKept()
  if (Object.keys(others).length > 0) writeStorage(untoldKey, others)
  else removeStorage(untoldKey)
}

/** Goes on with what the user's finished trainings had to tell when the page was closed, or the user signed out. */
export function tellTheRest(): void {
  const start = entryOf('')
  for (const [entry, steps] of Object.entries(readKept())) {
    const isOpen = entry.startsWith(start) && !untold.has(entry.slice(start.length))
    if (isOpen && Array.isArray(steps)) for (const [call, message] of steps as Step[]) tell(call, message)
  }
}

/**
 * Sends a message when all earlier ones of its review have arrived, until it has an answer. One that the service refuses is
 * passed over. Gives nothing when the user has gone.
 */
export function tell<Name extends Call>(
  call: Name,
  message: Message,
): Promise<{ readonly answer: Answers[Name] } | undefined> {
  const own = session
  const review = String(message.reviewId)
  const training = untold.get(review) ?? { steps: [], last: Promise.resolve() }
  untold.set(review, training)
  training.steps.push([call, message])
  if (call === 'getReviewResult') keep(review, training.steps)
  const told = training.last
    .catch(() => undefined)
    .then(() =>
      askUntilAnswered({
        ask: () => calls[call](message),
        isWanted: () => own === session,
        isRefusal: (error) => !leavesOpen(error),
      }),
    )
  const leave = () => {
    if (own !== session) return
    training.steps.shift()
    if (training.steps.length === 0) untold.delete(review)
    if (call === 'getReviewResult') forget(review)
  }
  training.last = told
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
