/**
 * Asks a service for what the page must know of its user, with backoff, until it answers. Before that the page doesn't know, which
 * is neither "nothing there" nor "as before": whoever needs the answer keeps it as `undefined` until it has come.
 */
import { retryDelay } from './retryDelay'

interface Question<Answer> {
  ask(): Promise<Answer>
  /** False once the user has gone on, and the answer would come to another world. */
  isWanted(): boolean
  /** Whether an error tells what the service has to say, as a refusal does. It is thrown; all others are asked about again. */
  isRefusal?(error: unknown): boolean
}

/** Gives nothing when the answer isn't wanted any more. A service may well answer with nothing, so an answer is wrapped. */
export async function askUntilAnswered<Answer>({
  ask,
  isWanted,
  isRefusal = () => false,
}: Question<Answer>): Promise<{ readonly answer: Answer } | undefined> {
  for (let failures = 0; isWanted(); failures++) {
    try {
      const answer = await ask()
      return isWanted() ? { answer } : undefined
    } catch (error) {
      if (!isWanted()) return undefined
      if (isRefusal(error)) throw error
      await pauseBefore(failures)
    }
  }
  return undefined
}

const pauses = new Set<() => void>()

/** After so many failures, this one not counted. */
export function pauseBefore(failures: number): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer)
      pauses.delete(end)
      resolve()
    }
    const timer = setTimeout(end, retryDelay(failures))
    pauses.add(end)
  })
}

/** Whatever waits for its next try has it now: the user asks for it, or the phone has its line back. */
export function tryNow(): void {
  for (const end of pauses) end()
}
addEventListener('online', tryNow)
