/**
 * The newest question for a symbol's contract terms. Whoever asks hears of the first try; those of a live chart that were lost,
 * or came empty, are asked for until they come.
 */
import { type ApiError, isCancelled, leavesOpen, noAnswer } from '../net/client'
import { askUntilAnswered } from '../net/questions'
import type { Stock } from '../records'

export type Terms = Promise<Stock | undefined>

interface Question {
  ask(signal: AbortSignal): Terms
  /** Gives the terms back, unless the service had none. */
  take(answer: Stock | undefined): Stock | undefined
  /** None in a replay, whose start tells what went wrong. */
  readonly live?: LiveChart
}

interface LiveChart {
  /** Tells the trader. */
  fail(error: ApiError): void
  /** Whether the page still shows the symbol, live. */
  isOnShow(): boolean
  /** Terms that came when nobody waited for them any more have been taken. */
  catchUp(): void
}

let request: AbortController | undefined
/** Those of the live symbol, known or on their way. */
let newest: Terms | undefined

/** Nothing before anybody has asked for them, nor once they have failed. */
export const newestTerms = (): Terms | undefined => newest

/** Another symbol has come: nobody wants the terms of the one before. */
export function dropTerms(): void {
  request?.abort()
  newest = undefined
}

export function askForTerms(question: Question): Terms {
  dropTerms()
  request = new AbortController()
  const answer = load(question, request.signal)
  const { live } = question
  if (!live) return answer
  const terms: Terms = answer.catch((error) => {
    if (newest === terms) newest = undefined
    // Whoever waits for them has those of another account, which has come meanwhile.
    if (newest && live.isOnShow()) return newest
    throw error
  })
  newest = terms
  return terms
}

async function load(question: Question, signal: AbortSignal): Terms {
  const first = question.ask(signal)
  let answer: Stock | undefined
  try {
    answer = await first
  } catch (error) {
    if (question.live && !isCancelled(error)) question.live.fail(error as ApiError)
    if (question.live && leavesOpen(error)) awaitLost(question, question.live, first, signal)
    throw error
  }
  // Without them the chart opens all the same, but nobody can trade.
  if (question.live && !answer) awaitLost(question, question.live, first, signal)
  return question.take(answer)
}

/** Goes on after the first try. */
async function awaitLost({ ask, take }: Question, chart: LiveChart, first: Terms, signal: AbortSignal): Promise<void> {
  const tries = [first]
  try {
    const known = await askUntilAnswered({
      ask: async () => {
        const answer = await (tries.pop() ?? ask(signal))
        if (!answer) throw noAnswer()
        return answer
      },
      isWanted: () => !signal.aborted && chart.isOnShow(),
      isRefusal: (error) => !leavesOpen(error),
    })
    if (!known) return
    newest = Promise.resolve(take(known.answer))
    chart.catchUp()
  } catch (error) {
    newest = undefined
    chart.fail(error as ApiError)
  }
}
