/*
 * Simulates twenty pages whose requests always fail, on a fake clock, and checks the gaps between
 * their recorded request times.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { requestUntilAnswered } from './persistentRequest'

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('requests to a failing service are repeated with growing delays of up to 32 s, which differ from page to page', async () => {
  // Evenly distributed values that are the same in each run.
  let randomCalls = 0
  vi.spyOn(Math, 'random').mockImplementation(() => (++randomCalls * 0.618034) % 1)
  const requestTimesByPage = Array.from({ length: 20 }, () => [] as number[])
  let isOver = false
  for (const requestTimes of requestTimesByPage) {
    const request = async () => {
      requestTimes.push(Date.now())
      throw new Error('Too many ask')
    }
    requestUntilAnswered({ request, isStillNeeded: () => !isOver })
  }
  // The async variant also runs promise callbacks between timers, so each rejected request can
  // schedule its next delay.
  await vi.advanceTimersByTimeAsync(600_000)
  isOver = true
  for (const requestTimes of requestTimesByPage) {
    const delays = requestTimes.slice(1).map((time, i) => time - requestTimes[i])
    for (const [failures, delay] of delays.entries()) {
      // The fourth delay has `failures` 3, so it must last 4000 to 8000 ms. From `failures` 5 on,
      // the cap applies.
      const maxDelay = Math.min(1000 * 2 ** failures, 32_000)
      expect(delay).toBeGreaterThanOrEqual(maxDelay / 2)
      expect(delay).toBeLessThanOrEqual(maxDelay)
    }
  }
  // Five delays precede the sixth request, 15.5 to 31 s in total. Without randomness, all pages
  // would share one second.
  const sixthRequestSeconds = requestTimesByPage.map((requestTimes) => Math.floor(requestTimes[5] / 1000))
  expect(new Set(sixthRequestSeconds).size).toBeGreaterThan(5)
})
