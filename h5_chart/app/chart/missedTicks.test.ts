/*
 * Checks what happens after ticks were missed: which bars are loaded, how often the price is
 * requested, and when it counts as stale. Events on the event bus play the part of the tick
 * connection: it connects, is heard with its first message, and is opened once it is stable. The
 * tests of the bars pass in mocks for filling a gap and reloading, while the tests of the price
 * use the real stores with a mocked snapshot request. Timers are fake, so nothing that waits for
 * one goes on until a test advances the time, and the order of these steps matters.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { addPanel, clearCharts, makeBars } from '../../webchart/testing/fixtures'
import { eventBus } from '../eventBus'
import { quotesApi } from '../net/quotesApi'
import type { SnapshotRecord } from '../records'
import { useChartStore } from '../stores/chart'
import { usePriceFeed } from '../stores/priceFeed'
import { useVarietyStore } from '../stores/variety'
import { watchMissedTicks } from './missedTicks'

afterEach(() => {
  clearCharts()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/** Starts to watch a chart whose newest bar has the time 7. Filling a gap takes 100 ms. */
function startWatching() {
  // `Date` stays real here. Only timers and `performance` follow the fake time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  setActivePinia(createPinia())
  // Without loaded bars that reach the newest one, the gap would be dropped instead of filled. The
  // chart has no bars in `panelPointsMap`, so the gap begins at 0, and the start to load from is
  // max(0, 7) = 7.
  Object.assign(useChartStore().panelData, { dataCount: 500, newFinish: true, newestBarTime: 7 })
  const tryFillGap = vi.fn(async () => {
    await new Promise((resolve) => setTimeout(resolve, 100))
    return true
  })
  const reload = vi.fn(async () => {})
  watchMissedTicks(tryFillGap, reload)
  return { tryFillGap, reload }
}

test('ticks that are missed while a gap is being filled make a new gap', async () => {
  const { tryFillGap } = startWatching()
  eventBus.emit('tick_socket_opened')
  // The first gap is now half filled.
  await vi.advanceTimersByTimeAsync(50)
  useChartStore().panelData.loading = true
  // Marks a second gap, which must wait because another load is running. When the first one is
  // filled at 100 ms, the second must not be deleted with it.
  eventBus.emit('tick_socket_opened')
  await vi.advanceTimersByTimeAsync(100)
  useChartStore().panelData.loading = false
  // The end of the other load only starts a timer, so the time has to move on before the second
  // gap is filled.
  await vi.advanceTimersByTimeAsync(10)
  expect(tryFillGap.mock.calls).toEqual([[7], [7]])
})

test.each([
  { period: 'M1', start: 9 },
  // Ticks have opened a later bar.
  { period: 'H1', start: 7 },
])('after a reconnect, $period bars are loaded from $start on', async ({ period, start }) => {
  const { tryFillGap } = startWatching()
  const chart = useChartStore()
  chart.setPeriod(period)
  chart.panelData.panelName = 'p'
  // The newest bar on the chart starts at 9, but the newest one from a request at 7. M1 uses the
  // later time, max(9, 7) = 9. Periods from an hour up go back to 7.
  addPanel('p', makeBars(1, 9))
  eventBus.emit('tick_socket_opened')
  // Needs no waiting: if no other load is running, the request is sent while the event is handled.
  expect(tryFillGap).toHaveBeenCalledWith(start)
})

test('a failed request for missing bars is retried', async () => {
  const { tryFillGap } = startWatching()
  tryFillGap.mockRejectedValueOnce(new Error('offline'))
  eventBus.emit('tick_socket_opened')
  await vi.advanceTimersByTimeAsync(60_000)
  // Exactly two calls: the successful retry removes the gap and starts no further timer.
  expect(tryFillGap.mock.calls).toEqual([[7], [7]])
})

test('the chart reloads if a gap can’t be filled', async () => {
  const { tryFillGap, reload } = startWatching()
  tryFillGap.mockResolvedValueOnce(false)
  eventBus.emit('tick_socket_opened')
  // Advancing by 0 ms lets the pending promises settle, so that the result `false` leads to the
  // reload.
  await vi.advanceTimersByTimeAsync(0)
  expect(reload).toHaveBeenCalledOnce()
})

const setHidden = (isHidden: boolean) => {
  // `document.hidden` is read-only, so its getter is mocked. The event must come afterwards,
  // because its listener reads the new value.
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(isHidden)
  document.dispatchEvent(new Event('visibilitychange'))
}

test('the price is stale after the phone has slept, but not after the page was hidden for a second', () => {
  // `Date` must be fake here, because the hidden time is measured with `Date.now()`.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  setActivePinia(createPinia())
  const symbolStore = useVarietyStore()
  watchMissedTicks(
    async () => true,
    async () => {},
  )
  const isStaleAfter = (hiddenSeconds: number) => {
    usePriceFeed().markPriceLive()
    // Only the first clock change lies between hiding and showing, so only it is measured. 1 s is
    // within 200 to 1500 ms and keeps the price live. 2 s is too long, while 0 s and an hour
    // backwards are below 200 ms.
    for (const isHidden of [true, false]) {
      setHidden(isHidden)
      vi.setSystemTime(Date.now() + hiddenSeconds * 1000)
    }
    // The price becomes stale only after a timeout, which these 600 ms must exceed.
    vi.advanceTimersByTime(600)
    return symbolStore.isPriceStale
  }
  const clockSetBack = -3600
  // 0 seconds: the phone reports only when it wakes up that the page was hidden.
  expect([1, 2, 0, clockSetBack].map(isStaleAfter)).toEqual([false, true, true, true])
})

test('after the user returns to the page, a stale price becomes live only with the response to a new request, not with an older response', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  setActivePinia(createPinia())
  const symbolStore = useVarietyStore()
  // This tick is later than the time 9 in the responses. A new response must make the price live
  // even though its quote is older.
  symbolStore.updateStock({ symbolId: '7', close: '103', time: 1000 }, { isTick: true })
  // Holds a function for each open request, so that the test decides when a response arrives.
  const responses: (() => void)[] = []
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockImplementation(
    () =>
      new Promise((resolve) =>
        responses.push(() => resolve([{ symbolId: '7', close: '104', time: 9 } as SnapshotRecord])),
      ),
  )
  const isStaleAfter = async (newResponses: (() => void)[]) => {
    for (const resolve of newResponses) resolve()
    await vi.advanceTimersByTimeAsync(600)
    return symbolStore.isPriceStale
  }
  const hideAndReturn = async () => {
    setHidden(true)
    vi.setSystemTime(Date.now() + 20_000)
    setHidden(false)
    return isStaleAfter([])
  }
  expect(await hideAndReturn()).toBe(true)
  // Empties the list, so that `responses` afterwards holds only the requests from the second
  // return.
  const oldResponses = responses.splice(0)
  await hideAndReturn()
  expect([await isStaleAfter(oldResponses), await isStaleAfter(responses)]).toEqual([true, false])
})

test('the price is requested on the first message of a new tick connection, before the connection counts as stable, but at most every three seconds', async () => {
  startWatching()
  useVarietyStore().updateStock({ symbolId: '7' }, { isChange: true })
  const snapshot = { symbolId: '7', close: '1' } as SnapshotRecord
  const getSnapshots = vi.spyOn(quotesApi, 'getSnapshotByIds').mockResolvedValue([snapshot])
  eventBus.emit('tick_socket_opened')
  const requestsAfter = async (seconds: number, ...events: ('tick_socket_connected' | 'tick_socket_heard')[]) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    // Forgets the calls made during the wait, so that only requests caused by the events are
    // counted.
    getSnapshots.mockClear()
    for (const event of events) eventBus.emit(event)
    await vi.advanceTimersByTimeAsync(0)
    return getSnapshots.mock.calls.length
  }
  // After 4 s, a new request is due again, so 0 shows that connecting alone sends none.
  expect(await requestsAfter(4, 'tick_socket_connected', 'tick_socket_connected')).toBe(0)
  // The second message sends nothing, because the listener is removed after the first.
  expect(await requestsAfter(0, 'tick_socket_heard', 'tick_socket_heard')).toBe(1)

  // The service closes each connection after its first message.
  await requestsAfter(4)
  // A message every 2 s, but a request every 3 s: the message at 2 s comes too early, so its
  // request waits until 3 s. The one at 4 s leads to the request at 6 s. This gives 60 / 3 + 1 =
  // 21 requests.
  for (let seconds = 0; seconds < 60; seconds += 2) {
    eventBus.emit('tick_socket_connected')
    eventBus.emit('tick_socket_heard')
    await vi.advanceTimersByTimeAsync(2000)
  }
  // At 0, 3, 6 … and 60 seconds.
  expect(getSnapshots).toHaveBeenCalledTimes(21)
})

/**
 * Opens a tick connection every 1.1 s for a minute. Each breaks after its first message. `isFailure` decides by the number
 * of the request for the price whether it fails. `random` determines the delays of repeated requests. Returns the number of
 * requests, and whether the price ever was stale.
 */
async function breakConnections(isFailure: (requestNumber: number) => boolean, random = 0.5) {
  startWatching()
  vi.spyOn(Math, 'random').mockReturnValue(random)
  useVarietyStore().updateStock({ symbolId: '7' }, { isChange: true })
  let requestCount = 0
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockImplementation(async () => {
    // Counts from 1, so a test that fails even numbers lets the first request succeed.
    if (isFailure(++requestCount)) throw new Error('Too many requests')
    return [{ symbolId: '7', close: '1' } as SnapshotRecord]
  })
  useVarietyStore().getSnapshotData()
  let wasStale = false
  // 55 rounds of 1.1 s are 60.5 s.
  for (let i = 0; i < 55; i++) {
    eventBus.emit('tick_socket_connected')
    eventBus.emit('tick_socket_heard')
    await vi.advanceTimersByTimeAsync(1100)
    // Checked after each round, because a later response could make the price live again.
    wasStale ||= usePriceFeed().isPriceStale
  }
  return { requestCount, wasStale }
}

test('if the price service fails while each tick connection breaks after its first message, the price is requested at most 35 times a minute', async () => {
  const { requestCount } = await breakConnections(() => true)
  expect(requestCount).toBeLessThanOrEqual(35)
})

test.each([0, 0.5])(
  'the price stays live if every second request for it fails while each tick connection breaks after its first message: random value %s',
  async (random) => {
    const { wasStale } = await breakConnections((requestNumber) => requestNumber % 2 === 0, random)
    expect(wasStale).toBe(false)
  },
)

test('a failed request for the price of a new symbol is repeated within a second, although tick connections keep breaking', async () => {
  startWatching()
  vi.spyOn(Math, 'random').mockReturnValue(0.5)
  const snapshot = { symbolId: '7', close: '1' } as SnapshotRecord
  const getSnapshots = vi.spyOn(quotesApi, 'getSnapshotByIds').mockResolvedValue([snapshot])
  // Fails only the first request. Later ones get the snapshot.
  getSnapshots.mockRejectedValueOnce(new Error('Too many requests'))
  await vi.advanceTimersByTimeAsync(10_000)
  useVarietyStore().updateStock({ symbolId: '7' }, { isChange: true })
  useVarietyStore().getSnapshotData()
  eventBus.emit('tick_socket_connected')
  eventBus.emit('tick_socket_heard')
  await vi.advanceTimersByTimeAsync(1000)
  expect(usePriceFeed().isPriceStale).toBe(false)
})

test('a response to a request from before a reconnect counts until four seconds after the request', async () => {
  startWatching()
  const feed = usePriceFeed()
  useVarietyStore().updateStock({ symbolId: '7' }, { isChange: true })
  const responses: (() => void)[] = []
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockImplementation(
    () => new Promise((resolve) => responses.push(() => resolve([{ symbolId: '7', close: '1' } as SnapshotRecord]))),
  )
  const isStaleAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    return feed.isPriceStale
  }
  for (const responseTime of [500, 1500]) {
    useVarietyStore().getSnapshotData()
    // The request must be older than the new connection.
    await vi.advanceTimersByTimeAsync(1)
    eventBus.emit('tick_socket_connected')
    await vi.advanceTimersByTimeAsync(responseTime)
    responses.splice(0)[0]()
    // The time is counted from the request, not from the response: after 500 ms, another 3400 ms
    // make 3900. The next 200 ms pass the limit of 4000.
    expect(await isStaleAfter(3900 - responseTime), `a response after ${responseTime} ms`).toBe(false)
    expect(await isStaleAfter(200)).toBe(true)
    // A request made after the reconnect makes the price live for longer, and gives the next round
    // a live price to start with.
    useVarietyStore().getSnapshotData()
    responses.splice(0)[0]()
    expect(await isStaleAfter(3000)).toBe(false)
  }
})
