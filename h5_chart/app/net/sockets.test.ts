/*
 * Runs the sockets, the price feed and the watcher for missed ticks with fake timers and a fake
 * `WebSocket`. A reconnect constructs another `FakeSocket`, so tests take the current connection
 * from `newestSocket` and compare the number of instances to see whether one was replaced. The
 * modules talk to each other through the shared `eventBus`, whose listeners outlive a test, so
 * tests remove their own. Many tests end with close code 4444, because a socket that may still
 * reconnect could add instances or events later.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { panelPointsMap } from '../../webchart/engine'
import { watchMissedTicks } from '../chart/missedTicks'
import { eventBus } from '../eventBus'
import type { SnapshotRecord } from '../records'
import { useChartStore } from '../stores/chart'
import { usePriceFeed } from '../stores/priceFeed'
import { useVarietyStore } from '../stores/variety'
import { PushSocket } from './PushSocket'
import { QuoteSocket } from './QuoteSocket'
import { quotesApi } from './quotesApi'
import { TickSocket } from './TickSocket'

/** Replaces `WebSocket`. Tests play the server with `accept`, `closeByServer` and `receive`. */
class FakeSocket {
  /**
   * The stub replaces the whole global, so the constants of `WebSocket` must exist here too.
   */
  static readonly OPEN = 1
  static readonly CLOSED = 3
  static instances: FakeSocket[] = []
  readyState = 0
  readonly sent: string[] = []
  onopen?: () => void
  onclose?: (event: object) => void
  onmessage?: (event: object) => void

  constructor(readonly url: string) {
    FakeSocket.instances.push(this)
  }
  /**
   * Keeps the parsed frame, so that tests compare values and not JSON text. The frame `"account"`,
   * with its quotes, is stored as the plain word.
   */
  send = (frame: string) => this.sent.push(JSON.parse(frame))
  /**
   * Calls no `onclose`. A test that needs the close event, even a late one, calls `closeByServer`.
   */
  close = () => {
    this.readyState = 3
  }
  accept() {
    this.readyState = 1
    this.onopen?.()
  }
  /**
   * Browsers report 1006 when a connection ends without a close frame, as when the network fails.
   */
  closeByServer(code = 1006) {
    this.readyState = 3
    this.onclose?.({ code })
  }
  /**
   * Delivers the text as an `ArrayBuffer`, like a binary frame. A test that needs a text frame
   * calls `onmessage` itself.
   */
  receive(text: string) {
    this.onmessage?.({ data: new TextEncoder().encode(text).buffer })
  }
}
const newestSocket = () => FakeSocket.instances[FakeSocket.instances.length - 1]

/** Hides or shows the page, as when the user switches between apps. */
function setPageVisible(isVisible: boolean) {
  // `document.hidden` is read-only, so its getter is mocked. `restoreAllMocks` removes the mock
  // after the test.
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(!isVisible)
  document.dispatchEvent(new Event('visibilitychange'))
}

function startWatchingMissedTicks() {
  setActivePinia(createPinia())
  // The first callback reports success without loading anything, because these tests look only at
  // connections and prices.
  watchMissedTicks(
    async () => true,
    async () => {},
  )
}

beforeEach(() => {
  setActivePinia(createPinia())
  FakeSocket.instances = []
  // This also replaces `Date`, so that time limits based on the clock advance together with the
  // timers.
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', FakeSocket)
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  // Ends `watchMissedTicks`. Otherwise, each watcher would request the price in later tests.
  eventBus.removeAllListeners('tick_socket_opened')
})

test('the page reconnects after a lost connection and sends all subscriptions again, but not after close code 4444', () => {
  const socket = new PushSocket('ws://x/quotes')
  // The key `account` is used twice but must be sent only once, in its first position.
  for (const key of ['account', 'symbols', 'account']) socket.ready(key, () => socket.send(key))
  const first = newestSocket()
  first.accept()
  expect(first.sent).toEqual(['account', 'symbols'])
  socket.removeSubscription('account')

  first.closeByServer()
  vi.advanceTimersByTime(1000)
  expect(FakeSocket.instances).toHaveLength(2)
  newestSocket().accept()
  expect(newestSocket().sent).toEqual(['symbols'])
  // The first connection has been replaced already. If its late close event counted, it would
  // start another reconnect next to the open second connection.
  first.closeByServer()
  vi.advanceTimersByTime(5000)
  expect(FakeSocket.instances, 'after a late close event of the first connection').toHaveLength(2)

  // The second connection is open but has never received a message. It must be replaced although
  // no close event arrives.
  vi.advanceTimersByTime(20_000)
  expect(FakeSocket.instances, 'after silence of the server').toHaveLength(3)
  newestSocket().accept()
  newestSocket().closeByServer(4444)
  vi.advanceTimersByTime(60_000)
  expect(FakeSocket.instances, 'after code 4444').toHaveLength(3)
})

test('a connection that doesn’t open within ten seconds is replaced', () => {
  new PushSocket('ws://x/quotes')
  vi.advanceTimersByTime(11_000)
  expect(FakeSocket.instances).toHaveLength(2)
  newestSocket().accept()
  // Once the connection is open, the limit for opening must no longer apply. Otherwise this wait
  // would lead to a third instance.
  vi.advanceTimersByTime(11_000)
  expect(FakeSocket.instances).toHaveLength(2)
})

test('if the service closes each connection at once, missed data is loaded by the first reconnect and then every ten seconds', () => {
  const socket = new QuoteSocket('ws://x/orders?orvToken=1')
  /** Returns the newest connection for orders. Connections of other tests have no token in their URL. */
  const orderSocket = () => FakeSocket.instances.filter(({ url }) => url.includes('orvToken')).slice(-1)[0]
  const loadMissedData = vi.fn()
  eventBus.on('quote_socket_opened', loadMissedData)
  /** Returns how often missed data is loaded after `interrupt` has caused a new connection. */
  function countLoadsAfter(interrupt: () => void) {
    // Each round takes one second: it interrupts the connection, lets the reconnect happen and
    // accepts the new one. The calls are cleared first, so the result belongs to this round only.
    loadMissedData.mockClear()
    interrupt()
    vi.advanceTimersByTime(1000)
    orderSocket().accept()
    return loadMissedData.mock.calls.length
  }
  const closeConnection = () => orderSocket().closeByServer()
  orderSocket().accept()
  expect(countLoadsAfter(closeConnection)).toBe(1)
  const loadsPerSecond = Array.from({ length: 60 }, () => countLoadsAfter(closeConnection))
  // The load before these rounds starts the ten seconds. The tenth round is the first that may
  // load again, and 60 rounds contain six such loads.
  expect([loadsPerSecond.slice(0, 10), loadsPerSecond.filter(Boolean)]).toEqual([
    [0, 0, 0, 0, 0, 0, 0, 0, 0, 1],
    Array(6).fill(1),
  ])
  // This connection stays open.
  expect(countLoadsAfter(closeConnection)).toBe(0)
  // The skipped load is only postponed. It must follow without another reconnect, or a connection
  // that stays open would never get the missed data.
  vi.advanceTimersByTime(2000)
  expect(loadMissedData).toHaveBeenCalledOnce()

  setPageVisible(false)
  setPageVisible(true)
  // Showing the page again lifts the limit for one load. The second reconnect comes a second later
  // and is limited again.
  expect([countLoadsAfter(closeConnection), countLoadsAfter(closeConnection)]).toEqual([1, 0])
  expect(countLoadsAfter(() => socket.updateOrvToken())).toBe(1)
  vi.advanceTimersByTime(10_000)
  expect(countLoadsAfter(closeConnection)).toBe(1)
  // Sets the clock back by an hour. A limit that only compared times would now block loads for
  // more than an hour, but the next reconnect must load at once.
  vi.setSystemTime(Date.now() - 3_600_000)
  expect([countLoadsAfter(closeConnection), countLoadsAfter(closeConnection)]).toEqual([1, 0])
  orderSocket().closeByServer(4444)
  eventBus.off('quote_socket_opened', loadMissedData)
})

test('ticks count as missing after four seconds without a message, with or without a connection, but not while the page is hidden', () => {
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockRejectedValue(new Error('offline'))
  setPageVisible(true)
  const onMissed = vi.fn()
  eventBus.on('tick_socket_missed', onMissed)
  // Clears the earlier calls, so that each result counts only the events within the given time.
  const countMissedIn = (ms: number) => {
    onMissed.mockClear()
    vi.advanceTimersByTime(ms)
    return onMissed.mock.calls.length
  }
  new TickSocket('ws://x/tick')
  newestSocket().accept()
  // On a quiet market, a message arrives every three seconds.
  for (let i = 0; i < 5; i++) {
    expect(countMissedIn(3000)).toBe(0)
    newestSocket().receive('{"category":0}')
  }
  newestSocket().closeByServer()
  expect(countMissedIn(1100)).toBe(0)
  newestSocket().accept()
  // The four seconds run from the last message, not from the new connection: 1.1 s without a
  // connection and 2.8 s with one make 3.9 s, and 0.2 s more exceed the limit.
  expect([countMissedIn(2800), countMissedIn(200)]).toEqual([0, 1])

  setPageVisible(false)
  expect(countMissedIn(60_000)).toBe(0)
  setPageVisible(true)
  // The time in the background doesn't count. The four seconds start again when the page is shown,
  // so nothing is missed after 3.9 s, but it is after 4.1 s.
  expect([countMissedIn(3900), countMissedIn(200)]).toEqual([0, 1])
  eventBus.off('tick_socket_missed', onMissed)
})

test('after the page was hidden, ticks of the old connection and a late snapshot are ignored', async () => {
  startWatchingMissedTicks()
  const onTick = vi.fn()
  eventBus.on('quote_tick_socket', onTick)
  // A tick is a comma-separated list, here of 21 fields that each contain their own index.
  const tick = JSON.stringify({ category: 1, data: Array.from({ length: 21 }, (_, i) => i).join() })
  const resolveSnapshots: ((snapshots: SnapshotRecord[]) => void)[] = []
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockImplementation(
    () => new Promise((resolve) => resolveSnapshots.push(resolve)),
  )
  TickSocket.getInstance()
  vi.advanceTimersByTime(600)
  // The old connection is still opening in the first round and open in the second. Both must be
  // dropped when the page is shown.
  for (const isOldStillConnecting of [true, false]) {
    const oldSocket = newestSocket()
    setPageVisible(false)
    // Moves the clock without running timers, as when the system suspends a page in the
    // background.
    vi.setSystemTime(Date.now() + 2000)
    // A tick may arrive before the page notices that it is visible again.
    oldSocket.receive(tick)
    setPageVisible(true)
    // Ticks from before this point may have been reported. Only those after the return to the page
    // matter.
    onTick.mockClear()
    if (isOldStillConnecting) oldSocket.accept()
    oldSocket.receive(tick)
    // Answers the request from before the pause. Its price is older than the pause and must not be
    // shown as new. In the second round the promise is already settled, so this has no effect.
    for (const resolve of resolveSnapshots) resolve([{ symbolId: '7', time: 9 } as SnapshotRecord])
    await vi.advanceTimersByTimeAsync(10)
    expect(onTick).not.toHaveBeenCalled()
    newestSocket().accept()
    newestSocket().receive(tick)
    expect(onTick).toHaveBeenCalledOnce()
  }
  // The snapshot was requested once at the start, and neither return to the page added a request.
  expect(resolveSnapshots).toHaveLength(1)
  eventBus.off('quote_tick_socket', onTick)

  newestSocket().closeByServer(4444)
  const { length } = FakeSocket.instances
  setPageVisible(false)
  vi.setSystemTime(Date.now() + 2000)
  setPageVisible(true)
  await vi.advanceTimersByTimeAsync(10)
  expect(FakeSocket.instances, 'after code 4444').toHaveLength(length)
})

test('when the page is visible again, a dead connection for orders is replaced, but a slow one isn’t', () => {
  startWatchingMissedTicks()
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockRejectedValue(new Error('offline'))
  // Previous tests may have closed the connections with code 4444.
  TickSocket.getInstance().reconnect(0)
  // Comes after the reconnect for ticks, because the test takes the newest connection below as the
  // one for orders.
  QuoteSocket.getInstance().updateOrvToken()
  vi.advanceTimersByTime(1000)
  let orderSocket = newestSocket()
  orderSocket.accept()

  /** Hides and shows the page, and returns whether the connection for orders was replaced. `roundTrip` is in ms. */
  function isReplacedAfterPause(roundTrip: number, responds: boolean) {
    setPageVisible(false)
    vi.advanceTimersByTime(5000)
    setPageVisible(true)
    // Simulates the network: the new tick connection opens after three round trips and gets its
    // first message after a fourth. With 3000 ms it opens after 9 s, just within the ten seconds
    // allowed for opening.
    vi.advanceTimersByTime(3 * roundTrip)
    const priceSocket = newestSocket()
    priceSocket.accept()
    vi.advanceTimersByTime(roundTrip)
    priceSocket.receive('{"category":0}')
    vi.advanceTimersByTime(1000)
    // The answer comes a second after the first message for prices. With a round trip of 50 ms,
    // that is 1.2 s after the page is shown. It is a text frame, so `receive` can't be used.
    if (responds) orderSocket.onmessage?.({ data: '{"cmd":100}' })
    vi.advanceTimersByTime(2000)
    // A replacement would be newer than the tick connection. If there is none, the orders still
    // use their old connection.
    if (newestSocket() === priceSocket) return false
    orderSocket = newestSocket()
    // Opens the replacement, so that the next call starts with a working connection for orders.
    orderSocket.accept()
    return true
  }
  expect([isReplacedAfterPause(50, true), isReplacedAfterPause(3000, true)]).toEqual([false, false])
  // The last call checks the replacement itself: it must be kept if it answers.
  expect([isReplacedAfterPause(50, false), isReplacedAfterPause(50, true)]).toEqual([true, false])
  orderSocket.closeByServer(4444)
  expect(isReplacedAfterPause(50, false), 'after code 4444').toBe(false)
})

test('the page requests price snapshots up to ten times, or until the first message arrives on the tick connection', async () => {
  const onTick = vi.fn()
  eventBus.on('quote_tick_socket', onTick)
  const snapshot = { symbolId: '7', time: 9 } as SnapshotRecord
  const getSnapshots = vi
    .spyOn(quotesApi, 'getSnapshotByIds')
    .mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 4000, [snapshot])))
  new TickSocket('ws://x/tick')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(getSnapshots).toHaveBeenCalledTimes(10)
  expect(onTick, 'late responses').not.toHaveBeenCalled()
  eventBus.off('quote_tick_socket', onTick)
  getSnapshots.mockRejectedValue(new Error('offline'))

  getSnapshots.mockClear()
  new TickSocket('ws://x/tick')
  newestSocket().accept()
  await vi.advanceTimersByTimeAsync(1100)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // This message is not valid JSON, but it still shows that the connection delivers. The requests
  // must end at two, although they all fail and ten are allowed.
  newestSocket().receive('{')
  await vi.advanceTimersByTimeAsync(5000)
  expect(getSnapshots).toHaveBeenCalledTimes(2)
})

test('ticks outside trading hours are ignored', () => {
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockRejectedValue(new Error('offline'))
  new TickSocket('ws://x/tick')
  newestSocket().accept()
  const onTick = vi.fn()
  eventBus.on('quote_tick_socket', onTick)
  const tickTypes = { beforeHours: 5, duringHours: 1, afterHours: 6 }
  for (const type of Object.values(tickTypes)) {
    // Field 16 holds the type of the tick. The other fields keep their index as value, so the
    // expected object below also shows which field each property comes from: `close` is field 5,
    // `time` is field 20.
    const values = Array.from({ length: 21 }, (_, i) => (i === 16 ? type : i))
    newestSocket().receive(JSON.stringify({ category: 1, data: values.join() }))
  }
  const prices = { prePrice: '1', askPrice: '2', bidPrice: '3', openPrice: '4', close: '5', high: '6', low: '7' }
  const otherValues = { spreads: '8', change: '10', changeRate: '11', vol: '14', turnOver: '15', time: 20 }
  // Three ticks were sent, and only the one of type 1 may be reported.
  expect(onTick.mock.calls).toEqual([[expect.objectContaining({ symbolId: '0', ...prices, ...otherValues })]])
  eventBus.off('quote_tick_socket', onTick)
})

test('while tick connections keep breaking, the bars with missing ticks are loaded again at most every ten seconds', async () => {
  setActivePinia(createPinia())
  const setNewestBar = (t: number) => Object.assign(panelPointsMap, { main: [{ t }] })
  const loadedState = { panelName: 'main', dataCount: 500, newFinish: true, newestBarTime: 0 }
  Object.assign(useChartStore().panelData, loadedState)
  const tryFillGap = vi.fn(async () => true)
  watchMissedTicks(tryFillGap, async () => {})
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockRejectedValue(new Error('offline'))
  new TickSocket('ws://x/tick')
  setNewestBar(1)
  newestSocket().accept()
  /**
   * Opens connections that last half a second each. A new bar begins during each connection. Returns the arguments of
   * each reload: the start time of its first bar.
   */
  async function loadsDuring(connectionCount: number) {
    tryFillGap.mockClear()
    for (let i = 0; i < connectionCount; i++) {
      newestSocket().closeByServer()
      await vi.advanceTimersByTimeAsync(1000)
      newestSocket().accept()
      setNewestBar(panelPointsMap.main[0].t + 1)
      await vi.advanceTimersByTimeAsync(500)
    }
    return tryFillGap.mock.calls
  }
  await vi.advanceTimersByTimeAsync(0)
  expect(await loadsDuring(1)).toEqual([[1]])
  // A round takes 1.5 s, so ten seconds have passed by the seventh round after a reload. The
  // reload then starts at the oldest bar with missing ticks: bar 2 was the newest in the first of
  // these rounds, bar 9 in the eighth. The last two rounds are still waiting for their reload.
  expect(await loadsDuring(16)).toEqual([[2], [9]])
  // After a change to a longer period, the newest bar begins earlier than before.
  setNewestBar(5)
  // Two earlier rounds still wait for a reload from bar 16. Bar 5 begins earlier, so the reload
  // must start there. The fifth round is the seventh since the last reload, which is why there is
  // exactly one.
  expect(await loadsDuring(5)).toEqual([[5]])
  newestSocket().closeByServer(4444)
  // The map belongs to the chart's module and would keep this bar for later tests.
  delete panelPointsMap.main
})

test('a price that was three seconds old when a new tick connection opened is stale one second later, unless a newer one arrives', () => {
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockRejectedValue(new Error('offline'))
  const feed = usePriceFeed()
  new TickSocket('ws://x/tick')
  newestSocket().accept()
  /**
   * Opens a new connection, which breaks after 300 ms. Returns whether the price counts as old 0.9 s and 1.2 s after
   * the new connection has opened. Calls `receive` in between.
   */
  function isOldAfterReconnect(receive = () => {}): boolean[] {
    feed.markPriceLive()
    vi.advanceTimersByTime(2000)
    newestSocket().closeByServer()
    vi.advanceTimersByTime(1000)
    newestSocket().accept()
    vi.advanceTimersByTime(300)
    // The connection breaks before its first second is over. This must not cancel the check of the
    // price's age.
    newestSocket().closeByServer()
    vi.advanceTimersByTime(600)
    // The price is 3.9 s old here, and 4.2 s at the second check. `receive` runs between them, so
    // a price that arrives on a slow network still prevents the stale state.
    const isOldOnSlowNetwork = feed.isPriceStale
    receive()
    vi.advanceTimersByTime(300)
    return [isOldOnSlowNetwork, feed.isPriceStale]
  }
  expect(isOldAfterReconnect()).toEqual([false, true])
  expect(isOldAfterReconnect(feed.markPriceLive)).toEqual([false, false])
  newestSocket().closeByServer(4444)
})

test('a price that arrived just before a new tick connection opened is stale after four seconds, unless a newer one arrives', () => {
  const feed = usePriceFeed()
  feed.markPriceLive()
  vi.advanceTimersByTime(100)
  eventBus.emit('tick_socket_connected')
  // The price is 3.9 s old after this step and 4.1 s after the next. The new connection must not
  // cut the wait to one second, because the price was still fresh when it opened.
  vi.advanceTimersByTime(3800)
  expect(feed.isPriceStale).toBe(false)
  vi.advanceTimersByTime(200)
  expect(feed.isPriceStale).toBe(true)
})

test.each([
  { event: 'the newest response', maxSeconds: 6, reconnect: () => {} },
  { event: 'a reconnect', maxSeconds: 3, reconnect: () => eventBus.emit('tick_socket_connected') },
])(
  'while the price is polled, it is stale $maxSeconds s after $event, even if a request is pending',
  async ({ maxSeconds, reconnect }) => {
    const responses: (() => void)[] = []
    vi.spyOn(quotesApi, 'getSnapshotByIds').mockImplementation(
      () => new Promise((resolve) => responses.push(() => resolve([{ symbolId: '7', close: '1' } as SnapshotRecord]))),
    )
    const feed = usePriceFeed()
    feed.isTickFeedDown = true
    // Only the first request gets a response.
    feed.requestPrice(
      () => '7',
      (_, requestTime) => feed.markPriceLive(requestTime),
    )
    await vi.advanceTimersByTimeAsync(1000)
    responses[0]()
    // Lets the promise callbacks run, so that the response is handled before the reconnect.
    await vi.advanceTimersByTimeAsync(0)
    reconnect()
    // The checks are 0.1 s before and after the limit: at 5.9 s and 6.1 s after the response, or
    // at 2.9 s and 3.1 s after the reconnect.
    await vi.advanceTimersByTimeAsync(maxSeconds * 1000 - 100)
    expect(feed.isPriceStale).toBe(false)
    await vi.advanceTimersByTimeAsync(200)
    expect(feed.isPriceStale).toBe(true)
  },
)

/** Starts to poll the price while there is no tick connection. Returns the mock of the request. */
async function startPollingPrice() {
  startWatchingMissedTicks()
  const snapshot = { symbolId: '7', close: '1' } as SnapshotRecord
  const getSnapshots = vi.spyOn(quotesApi, 'getSnapshotByIds').mockResolvedValue([snapshot])
  const symbolStore = useVarietyStore()
  symbolStore.updateStock({ symbolId: '7' }, { isChange: true })
  new TickSocket('ws://x/tick')
  // The socket's own requests for snapshots end after five seconds.
  await vi.advanceTimersByTimeAsync(6000)
  symbolStore.startPricePolling()
  await vi.advanceTimersByTimeAsync(1000)
  // Forgets the requests made so far. `mockClear` keeps the response and returns the mock, so the
  // tests count from zero.
  return getSnapshots.mockClear()
}

test('while the price is polled, it is requested at once when a new tick connection opens', async () => {
  const getSnapshots = await startPollingPrice()
  newestSocket().accept()
  // No time has passed since the connection opened, so the request can't come from the regular
  // polling.
  expect(getSnapshots).toHaveBeenCalledOnce()
  newestSocket().closeByServer(4444)
})

test('if the service closes each tick connection at once, the price stays live with at most 25 requests a minute', async () => {
  const getSnapshots = await startPollingPrice()
  for (let seconds = 0; seconds < 60; seconds++) {
    newestSocket().accept()
    newestSocket().closeByServer()
    await vi.advanceTimersByTimeAsync(1000)
    expect(usePriceFeed().isPriceStale).toBe(false)
  }
  // There are 60 openings in this minute. A request at each of them would exceed the limit, so the
  // immediate request must itself be limited, yet the price may not become stale in between.
  expect(getSnapshots.mock.calls.length).toBeLessThanOrEqual(25)
  newestSocket().closeByServer(4444)
})
