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
/** Newest first; the bars of hour 1, 2, … */
const bars = (first: number, last: number) => makeBars(last - first + 1, start + last * hour)
const end = start + 1000 * hour

type Page = ReturnType<typeof makeBars>
let asked: { from: number; signal: AbortSignal; answer(page: Page): void; fail(subCode: string): void }[]
let queue: BarQueue

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  asked = []
  queue = new BarQueue(
    (from, signal) =>
      new Promise<Page>((answer, refuse) =>
        asked.push({ from, signal, answer, fail: (subCode) => refuse(new ApiError('Error', subCode, '')) }),
      ),
  )
})
afterEach(() => {
  vi.useRealTimers()
})

const settled = () => vi.advanceTimersByTimeAsync(0)
const hours = (taken: Page[number] | undefined) => taken && (taken.t - start) / hour

test('bars are played from the oldest on, once each, up to the end of the replay', async () => {
  queue.begin(start, start + 5 * hour)
  asked[0].answer(bars(1, 3))
  await settled()
  expect(hours(queue.take(start + hour))).toBe(2)
  queue.fillInTime()
  queue.fillInTime()
  expect(asked.map(({ from }) => from)).toEqual([start, bars(1, 3)[0].te])
  asked[1].answer(bars(4, 9))
  await settled()
  expect([queue.take(0), queue.take(0), queue.take(0)].map(hours)).toEqual([3, 4, undefined])
  expect(queue.isPlayedOut).toBe(true)
})

test('what was asked for before a new beginning never gets in, and its failure isn’t tried again', async () => {
  queue.begin(start, end)
  queue.begin(start + 50 * hour, end)
  expect(asked.map(({ signal }) => signal.aborted)).toEqual([true, false])
  asked[1].answer(bars(51, 52))
  asked[0].answer(bars(1, 9))
  await settled()
  expect([queue.take(0), queue.take(0), queue.take(0)].map(hours)).toEqual([51, 52, undefined])
  queue.fillInTime()
  asked[2].fail('')
  queue.clear()
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked).toHaveLength(3)

  const isLeft = vi.fn()
  queue.begin(start, end).then(isLeft)
  asked[3].fail('')
  await settled()
  queue.clear()
  await settled()
  expect(isLeft, 'whoever waits for the first page hears at once').toHaveBeenCalledOnce()
})

test('a failure is tried again, each time a little later, until the service says that there is nothing more', async () => {
  queue.begin(start, end)
  const failed = async (ms: number) => {
    const { length } = asked
    asked[length - 1].fail('')
    await vi.advanceTimersByTimeAsync(ms - 1)
    expect(asked).toHaveLength(length)
    await vi.advanceTimersByTimeAsync(1)
    expect(asked).toHaveLength(length + 1)
  }
  for (let count = 1; count <= 42; count++) await failed(Math.min(50 * count, 2000))
  asked[asked.length - 1].answer(bars(1, 2))
  await settled()
  queue.fillInTime()
  await failed(50)
  const { length } = asked
  asked[length - 1].fail('1006804')
  await vi.advanceTimersByTimeAsync(5000)
  for (const _ of [1, 2]) queue.take(0)
  expect([asked.length, queue.isPlayedOut]).toEqual([length, true])
})

test('a service that answers with nothing isn’t asked on and on', async () => {
  setActivePinia(createPinia())
  const ask = vi.spyOn(quotesApi, 'getOrvKLineData').mockResolvedValue(null as never)
  const panel = addPanel('main', [])
  const { barsSince } = useKLineLoader()
  queue = new BarQueue((from, signal) => barsSince(from, parsePeriodName('H1')!, panel, signal))
  queue.begin(start, end)
  await vi.advanceTimersByTimeAsync(1000)
  expect([ask.mock.calls.length, queue.isPlayedOut]).toEqual([1, true])
  ask.mockRestore()
  clearCharts()
})
