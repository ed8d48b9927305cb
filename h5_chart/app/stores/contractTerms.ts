/**
 * The contract terms of the live symbol. Whoever needs them waits until they come, whichever question brings them: one that fails
 * ends no wait. Terms that were lost, or came empty, are asked for again.
 */
import { type ApiError, leavesOpen, noAnswer } from '../net/client'
import { pauseBefore } from '../net/questions'
import type { Stock } from '../records'

export type Terms = Promise<Stock | undefined>

interface Question {
  ask(signal: AbortSignal): Terms
  /** Nothing came: the chart opens all the same, but nobody can trade. */
  take(answer: Stock | undefined): void
  /** Tells the trader. */
  fail(error: ApiError): void
  /** Whether the page still shows the symbol, live. */
  isOnShow(): boolean
  /** Terms that came when nobody waited for them any more have been taken. */
  catchUp(): void
}

let request: AbortController | undefined
/** Known or awaited. */
let newest: Terms | undefined
/** Ends the wait for them. */
let bring: ((terms: Stock | undefined) => void) | undefined
/** The last question has brought nothing yet: whoever needs them asks at once. */
let hasFailed = false
/** It has been refused, and the trader told. */
let refused: Question | undefined
/** Settles once it has failed. */
let failure: Promise<void>
let tellFailure: () => void

/** Nothing before anybody has asked for them, nor once they have failed. */
export const newestTerms = (): Terms | undefined => (hasFailed ? undefined : newest)
/** For whoever goes on without them then. */
export const termsOrFailure = (): Promise<unknown> | undefined => newest && Promise.race([newest, failure])

/** Ends the question before. */
function nextRequest(): AbortSignal {
  request?.abort()
  request = new AbortController()
  hasFailed = false
  refused = undefined
  failure = new Promise((resolve) => (tellFailure = resolve))
  return request.signal
}

/** Another symbol has come, or a replay, which asks with this signal: whoever waits for the terms before hears no more of them. */
export function dropTerms(): AbortSignal {
  newest = undefined
  bring = undefined
  return nextRequest()
}

export function askForTerms(question: Question): Terms {
  const awaited = bring && newest
  const terms: Terms = awaited ?? new Promise((resolve) => (bring = resolve))
  newest = terms
  askUntilKnown(question, nextRequest())
  return terms
}

/** A chart has its bars without them: nobody waits any more, and refused ones are asked for again, until they come. */
export function openWithoutTerms(): void {
  if (!hasFailed || !request) return
  bring?.(undefined)
  bring = undefined
  if (refused) askUntilKnown(refused, request.signal)
  refused = undefined
}

async function askUntilKnown(question: Question, signal: AbortSignal): Promise<void> {
  const isWanted = () => !signal.aborted && question.isOnShow()
  for (let failures = 0; isWanted(); failures++) {
    const [outcome] = await Promise.allSettled([question.ask(signal)])
    if (!isWanted()) return
    const isOver =
      outcome.status === 'fulfilled' ? hear(question, outcome.value) : hearFailure(question, outcome.reason as ApiError)
    if (isOver) return
    await pauseBefore(failures)
  }
}

/** Both tell whether there is nothing more to ask. */
function hear(question: Question, terms: Stock | undefined): boolean {
  const endWait = bring
  try {
    if (endWait || terms) question.take(terms)
  } catch (error) {
    // A damaged answer counts as none.
    console.error(error)
    return hearFailure(question, noAnswer())
  }
  bring = undefined
  hasFailed = false
  if (endWait) endWait(terms)
  else if (terms) question.catchUp()
  return Boolean(terms)
}

function hearFailure(question: Question, error: ApiError): boolean {
  const isRefusal = !leavesOpen(error)
  // A chart that has opened without terms stays when they fail once more.
  const isNews = bring !== undefined && (isRefusal || !hasFailed)
  hasFailed = true
  if (isNews) question.fail(error)
  tellFailure()
  if (!isNews || !isRefusal) return false
  refused = question
  return true
}
