/**
 * Repeats a request until the service responds, with increasing delays. Used for data that the page must know, usually
 * about its user.
 *
 * Until the response arrives, keep such data `undefined`, which means "unknown". Neither an empty value nor the
 * previous one would be correct.
 */
import { retryDelay } from './retryDelay'

interface PersistentRequest<Response> {
  request(): Promise<Response>
  /** Returns false if the response would be outdated, for example because the user has switched to another account. */
  isStillNeeded(): boolean
  /**
   * Whether the service has refused the request with this error. `requestUntilAnswered` throws such an error. After any
   * other error, it repeats the request.
   */
  isRefusal?(error: unknown): boolean
}

/**
 * Repeats a request until the service responds. Returns the response in a record, because it may itself be undefined.
 * Returns undefined if the response isn't needed any more.
 */
export async function requestUntilAnswered<Response>({
  request,
  isStillNeeded,
  isRefusal = () => false,
}: PersistentRequest<Response>): Promise<{ readonly response: Response } | undefined> {
  for (let failureCount = 0; isStillNeeded(); failureCount++) {
    try {
      const response = await request()
      return isStillNeeded() ? { response } : undefined
    } catch (error) {
      if (!isStillNeeded()) return undefined
      if (isRefusal(error)) throw error
      await waitBeforeRetry(failureCount)
    }
  }
  return undefined
}

const pendingDelays = new Set<() => void>()

/** Waits for the next retry. `failureCount` is the number of failures before the latest one. */
export function waitBeforeRetry(failureCount: number): Promise<void> {
  return new Promise((resolve) => {
    const endDelay = () => {
      clearTimeout(timer)
      pendingDelays.delete(endDelay)
      resolve()
    }
    const timer = setTimeout(endDelay, retryDelay(failureCount))
    pendingDelays.add(endDelay)
  })
}

/**
 * Ends the delays of all pending retries. Runs when the phone is online again. Call it when the user taps to try again.
 */
export function retryRequestsNow(): void {
  for (const endDelay of pendingDelays) endDelay()
}
addEventListener('online', retryRequestsNow)
