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
  isOnShow(): boolean
  /** Terms that came when nobody waited for them any more have been taken. */
  catchUp(): void
}

let request: AbortController | undefined
let newest: Terms | undefined

/** Another symbol has come: nobody wants the terms of the one before. */
export const dropTerms = (): void => request?.abort()

export function askForTerms(question: Question): Terms {
  dropTerms()
  request = new AbortController()
  newest = load(question, request.signal)
  return newest
}

/** While a chart waits for its symbol, another account may ask for it anew: then that answer counts. */
export async function newestTerms(isWanted: () => boolean): Terms {
  const terms = newest
  try {
    return await terms
  } catch (error) {
    if (terms === newest || !isWanted()) throw error
    return newestTerms(isWanted)
  }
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
    take(known.answer)
    chart.catchUp()
  } catch (error) {
    chart.fail(error as ApiError)
  }
}
