/*
 * Tests the order, end, cancellation and retries of the bar queue without a network. Most tests
 * use a queue whose loader records each request in `requests` and leaves it open until the test
 * responds or fails it by index. Timers are faked, so a retry happens only when a test advances
 * the time. The last test instead connects the queue to the real history loader and mocks only the
 * API call.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { addPanel, clearCharts, makeBars } from '../../webchart/testing/fixtures'
import { useKLineLoader } from '../chart/historyLoader'
import { ApiError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { parsePeriodName } from '../tables/periods'
import { BarQueue } from './barQueue'

const start = Date.UTC(2024, 0, 10)
const hour = 3_600_000
/** Returns the bars of some hours after `start`, newest first. */
const barsOfHours = (firstHour: number, lastHour: number) => makeBars(lastHour - firstHour + 1, start + lastHour * hour)
/**
 * Far beyond the hours that the tests load, so the end of the replay doesn't stop loading in tests
 * that use it.
 */
const end = start + 1000 * hour

type Batch = ReturnType<typeof makeBars>
let requests: { from: number; signal: AbortSignal; respond(batch: Batch): void; fail(subCode: string): void }[]
let queue: BarQueue

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  requests = []
  queue = new BarQueue(
    (from, signal) =>
      new Promise<Batch>((respond, reject) =>
        requests.push({ from, signal, respond, fail: (subCode) => reject(new ApiError('Error', subCode, '')) }),
      ),
  )
})
afterEach(() => {
  vi.useRealTimers()
})

/**
 * Runs pending promise callbacks without moving the clock, so a retry delay that has begun stays
 * pending.
 */
const flushPromises = () => vi.advanceTimersByTimeAsync(0)
const hourOf = (bar: Batch[number] | undefined) => bar && (bar.t - start) / hour

test('the bar queue of a replay returns each bar once, from the oldest one to the end of the replay', async () => {
  queue.begin(start, start + 5 * hour)
  requests[0].respond(barsOfHours(1, 3))
  await flushPromises()
  expect(hourOf(queue.takeBarAfter(start + hour))).toBe(2)
  // Both calls share one pending batch, so only one request follows, from the end of bar 3.
  queue.loadAhead()
  queue.loadAhead()
  expect(requests.map(({ from }) => from)).toEqual([start, barsOfHours(1, 3)[0].te])
  requests[1].respond(barsOfHours(4, 9))
  await flushPromises()
  // The replay ends at hour 5. Bar 4 ends exactly then and is kept, while bars 5 to 9 end later
  // and are dropped.
  expect([queue.takeBarAfter(0), queue.takeBarAfter(0), queue.takeBarAfter(0)].map(hourOf)).toEqual([3, 4, undefined])
  expect(queue.isExhausted).toBe(true)
})

test('after the bar queue of a replay was cleared or started again, its earlier requests are neither used nor repeated', async () => {
  queue.begin(start, end)
  queue.begin(start + 50 * hour, end)
  expect(requests.map(({ signal }) => signal.aborted)).toEqual([true, false])
  requests[1].respond(barsOfHours(51, 52))
  // The outdated response arrives last, so it would add hours 1 to 9 if its aborted signal were
  // ignored.
  requests[0].respond(barsOfHours(1, 9))
  await flushPromises()
  expect([queue.takeBarAfter(0), queue.takeBarAfter(0), queue.takeBarAfter(0)].map(hourOf)).toEqual([51, 52, undefined])
  queue.loadAhead()
  requests[2].fail('')
  queue.clear()
  await vi.advanceTimersByTimeAsync(1000)
  expect(requests).toHaveLength(3)

  const onReady = vi.fn()
  queue.begin(start, end).then(onReady)
  requests[3].fail('')
  // Lets the queue enter its 50 ms retry delay first, so that `clear` has to end the delay itself.
  await flushPromises()
  queue.clear()
  await flushPromises()
  expect(onReady, '`begin` resolves as soon as the queue is cleared').toHaveBeenCalledOnce()
})

test('the bar queue of a replay retries a failed request after longer and longer delays, until the service reports that there are no more bars', async () => {
  queue.begin(start, end)
  const failAndExpectRetryAfter = async (ms: number) => {
    const { length } = requests
    requests[length - 1].fail('')
    await vi.advanceTimersByTimeAsync(ms - 1)
    expect(requests).toHaveLength(length)
    await vi.advanceTimersByTimeAsync(1)
    expect(requests).toHaveLength(length + 1)
  }
  // The delay reaches 2000 ms at the 40th failure. Two more failures check that it stays there.
  for (let count = 1; count <= 42; count++) await failAndExpectRetryAfter(Math.min(50 * count, 2000))
  requests[requests.length - 1].respond(barsOfHours(1, 2))
  await flushPromises()
  queue.loadAhead()
  // The delay is counted per batch, so after a success it starts at 50 ms again.
  await failAndExpectRetryAfter(50)
  const { length } = requests
  requests[length - 1].fail('1006804')
  await vi.advanceTimersByTimeAsync(5000)
  // Takes bars 1 and 2, because the queue is exhausted only once it is also empty.
  for (const _ of [1, 2]) queue.takeBarAfter(0)
  expect([requests.length, queue.isExhausted]).toEqual([length, true])
})

test('the bar queue of a replay doesn’t repeat a request whose response is null', async () => {
  setActivePinia(createPinia())
  const request = vi.spyOn(quotesApi, 'getOrvKLineData').mockResolvedValue(null as never)
  const panel = addPanel('main', [])
  const { loadBarsSince } = useKLineLoader()
  queue = new BarQueue((from, signal) => loadBarsSince(from, parsePeriodName('H1')!, panel, signal))
  queue.begin(start, end)
  // Long enough for five retries, after 50, 150, 300, 500 and 750 ms, if the queue made them.
  await vi.advanceTimersByTimeAsync(1000)
  expect([request.mock.calls.length, queue.isExhausted]).toEqual([1, true])
  request.mockRestore()
  clearCharts()
})
