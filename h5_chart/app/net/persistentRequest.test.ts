import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { askUntilAnswered } from './persistentRequest'

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('a service in trouble is asked less and less, but always within half a minute, and not by all pages together', async () => {
  // Evenly spread, and the same in each run.
  let calls = 0
  vi.spyOn(Math, 'random').mockImplementation(() => (++calls * 0.618034) % 1)
  const pages = Array.from({ length: 20 }, () => [] as number[])
  let isOver = false
  for (const asked of pages) {
    const ask = async () => {
      asked.push(Date.now())
      throw new Error('Too many ask')
    }
    askUntilAnswered({ ask, isWanted: () => !isOver })
  }
  await vi.advanceTimersByTimeAsync(600_000)
  isOver = true
  for (const asked of pages) {
    const waits = asked.slice(1).map((time, i) => time - asked[i])
    for (const [failures, wait] of waits.entries()) {
      const longest = Math.min(1000 * 2 ** failures, 32_000)
      expect(wait).toBeGreaterThanOrEqual(longest / 2)
      expect(wait).toBeLessThanOrEqual(longest)
    }
  }
  const seconds = pages.map((asked) => Math.floor(asked[5] / 1000))
  expect(new Set(seconds).size).toBeGreaterThan(5)
})
