import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { panelPointsMap } from '../../webchart/engine'
import { watchMissedTicks } from '../chart/missedTicks'
import { eventBus } from '../eventBus'
import type { SnapshotRecord } from '../records'
import { useChartStore } from '../stores/chart'
import { usePriceFeed } from '../stores/priceFeed'
import { PushSocket } from './PushSocket'
import { QuoteSocket } from './QuoteSocket'
import { quotesApi } from './quotesApi'
import { TickSocket } from './TickSocket'

/** A server's end of every connection that the page opens. */
class FakeSocket {
  static readonly OPEN = 1
  static readonly CLOSED = 3
  static opened: FakeSocket[] = []
  readyState = 0
  readonly sent: string[] = []
  onopen?: () => void
  onclose?: (event: object) => void
  onmessage?: (event: object) => void

  constructor(readonly url: string) {
    FakeSocket.opened.push(this)
  }
  send = (frame: string) => this.sent.push(JSON.parse(frame))
  close = () => {
    this.readyState = 3
  }
  accept() {
    this.readyState = 1
    this.onopen?.()
  }
  end(code = 1006) {
    this.readyState = 3
    this.onclose?.({ code })
  }
  frame(text: string) {
    this.onmessage?.({ data: new TextEncoder().encode(text).buffer })
  }
}
const newest = () => FakeSocket.opened[FakeSocket.opened.length - 1]

/** The trader looks at another app, or at the page again. */
function see(isShown: boolean) {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(!isShown)
  document.dispatchEvent(new Event('visibilitychange'))
}

function watchLooks() {
  setActivePinia(createPinia())
  watchMissedTicks(
    async () => true,
    async () => {},
  )
}

beforeEach(() => {
  setActivePinia(createPinia())
  FakeSocket.opened = []
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', FakeSocket)
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('a broken connection comes back with every subscription, in their order', () => {
  const socket = new PushSocket('ws://x/quotes')
  for (const key of ['account', 'symbols', 'account']) socket.ready(key, () => socket.send(key))
  const first = newest()
  first.accept()
  expect(first.sent).toEqual(['account', 'symbols'])
  socket.forget('account')

  first.end()
  vi.advanceTimersByTime(1000)
  expect(FakeSocket.opened).toHaveLength(2)
  newest().accept()
  expect(newest().sent).toEqual(['symbols'])
  first.end()
  vi.advanceTimersByTime(5000)
  expect(FakeSocket.opened, 'a late close of the first').toHaveLength(2)

  vi.advanceTimersByTime(20_000)
  expect(FakeSocket.opened, 'a server that has gone silent').toHaveLength(3)
  newest().accept()
  newest().end(4444)
  vi.advanceTimersByTime(60_000)
  expect(FakeSocket.opened, 'a server that sent us away').toHaveLength(3)
})

test('an attempt to connect that gets no answer is followed by another', () => {
  new PushSocket('ws://x/quotes')
  vi.advanceTimersByTime(11_000)
  expect(FakeSocket.opened).toHaveLength(2)
  newest().accept()
  vi.advanceTimersByTime(11_000)
  expect(FakeSocket.opened).toHaveLength(2)
})

test('where the service ends each connection at once, everything is loaded with the first new one, and then every ten seconds', () => {
  const socket = new QuoteSocket('ws://x/orders?orvToken=1')
  /** Those of the tests before have none. */
  const orders = () => FakeSocket.opened.filter(({ url }) => url.includes('orvToken')).slice(-1)[0]
  const load = vi.fn()
  eventBus.on('quote_socket_opened', load)
  /** How often everything is loaded when the connection ends, or another account needs a new one. */
  function loadsAfter(end: () => void) {
    load.mockClear()
    end()
    vi.advanceTimersByTime(1000)
    orders().accept()
    return load.mock.calls.length
  }
  const isEnded = () => orders().end()
  orders().accept()
  expect(loadsAfter(isEnded)).toBe(1)
  const minute = Array.from({ length: 60 }, () => loadsAfter(isEnded))
  expect([minute.slice(0, 10), minute.filter(Boolean)]).toEqual([[0, 0, 0, 0, 0, 0, 0, 0, 0, 1], Array(6).fill(1)])
  // One that lives.
  expect(loadsAfter(isEnded)).toBe(0)
  vi.advanceTimersByTime(2000)
  expect(load).toHaveBeenCalledOnce()

  see(false)
  see(true)
  expect([loadsAfter(isEnded), loadsAfter(isEnded)]).toEqual([1, 0])
  expect(loadsAfter(() => socket.updateOrvToken())).toBe(1)
  vi.advanceTimersByTime(10_000)
  expect(loadsAfter(isEnded)).toBe(1)
  vi.setSystemTime(Date.now() - 3_600_000)
  expect([loadsAfter(isEnded), loadsAfter(isEnded)]).toEqual([1, 0])
  orders().end(4444)
  eventBus.off('quote_socket_opened', load)
})

test('ticks are missed after 4 s of silence, whatever the connection does, but not for what a phone has slept through', () => {
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockRejectedValue(new Error('offline'))
  see(true)
  const missed = vi.fn()
  eventBus.on('tick_socket_missed', missed)
  const missedIn = (ms: number) => {
    missed.mockClear()
    vi.advanceTimersByTime(ms)
    return missed.mock.calls.length
  }
  new TickSocket('ws://x/tick')
  newest().accept()
  // A quiet market.
  for (let i = 0; i < 5; i++) {
    expect(missedIn(3000)).toBe(0)
    newest().frame('{"category":0}')
  }
  newest().end()
  expect(missedIn(1100)).toBe(0)
  newest().accept()
  expect([missedIn(2800), missedIn(200)]).toEqual([0, 1])

  see(false)
  expect(missedIn(60_000)).toBe(0)
  see(true)
  expect([missedIn(3900), missedIn(200)]).toEqual([0, 1])
  eventBus.off('tick_socket_missed', missed)
})

test('what has waited for a phone that slept tells no price: neither a tick of its connection nor a late snapshot', async () => {
  watchLooks()
  const ticks = vi.fn()
  eventBus.on('quote_tick_socket', ticks)
  const tick = JSON.stringify({ category: 1, data: Array.from({ length: 21 }, (_, i) => i).join() })
  const answers: ((snapshots: SnapshotRecord[]) => void)[] = []
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockImplementation(() => new Promise((give) => answers.push(give)))
  TickSocket.getInstance()
  vi.advanceTimersByTime(600)
  for (const opensLate of [true, false]) {
    const old = newest()
    see(false)
    vi.setSystemTime(Date.now() + 2000)
    // Some of it may come before the page hears that it is shown.
    old.frame(tick)
    see(true)
    ticks.mockClear()
    if (opensLate) old.accept()
    old.frame(tick)
    for (const give of answers) give([{ symbolId: '7', time: 9 } as SnapshotRecord])
    await vi.advanceTimersByTimeAsync(10)
    expect(ticks).not.toHaveBeenCalled()
    newest().accept()
    newest().frame(tick)
    expect(ticks).toHaveBeenCalledOnce()
  }
  expect(answers).toHaveLength(1)
  eventBus.off('quote_tick_socket', ticks)

  newest().end(4444)
  const { length } = FakeSocket.opened
  see(false)
  vi.setSystemTime(Date.now() + 2000)
  see(true)
  await vi.advanceTimersByTimeAsync(10)
  expect(FakeSocket.opened, 'a server that sent us away').toHaveLength(length)
})

test('after a look elsewhere, a connection for orders that is dead without a word is made anew, not one on a slow line', () => {
  watchLooks()
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockRejectedValue(new Error('offline'))
  // The server may have sent it away before.
  TickSocket.getInstance().reconnect(0)
  QuoteSocket.getInstance().updateOrvToken()
  vi.advanceTimersByTime(1000)
  let orders = newest()
  orders.accept()

  /** On a line with this round trip, ms. */
  function isNewAfterLook(roundTrip: number, answers: boolean) {
    see(false)
    vi.advanceTimersByTime(5000)
    see(true)
    vi.advanceTimersByTime(3 * roundTrip)
    const prices = newest()
    prices.accept()
    vi.advanceTimersByTime(roundTrip)
    prices.frame('{"category":0}')
    vi.advanceTimersByTime(1000)
    if (answers) orders.onmessage?.({ data: '{"cmd":100}' })
    vi.advanceTimersByTime(2000)
    if (newest() === prices) return false
    orders = newest()
    orders.accept()
    return true
  }
  expect([isNewAfterLook(50, true), isNewAfterLook(3000, true)]).toEqual([false, false])
  expect([isNewAfterLook(50, false), isNewAfterLook(50, true)]).toEqual([true, false])
  orders.end(4444)
  expect(isNewAfterLook(50, false), 'a server that sent us away').toBe(false)
})

test('snapshots stand in for ticks until the first frame, ten times at most, and only the market’s own hours count', async () => {
  const snapshots = vi.spyOn(quotesApi, 'getSnapshotByIds').mockRejectedValue(new Error('offline'))
  new TickSocket('ws://x/tick')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(snapshots).toHaveBeenCalledTimes(10)

  snapshots.mockClear()
  new TickSocket('ws://x/tick')
  newest().accept()
  await vi.advanceTimersByTimeAsync(1100)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  newest().frame('{')
  await vi.advanceTimersByTimeAsync(5000)
  expect(snapshots).toHaveBeenCalledTimes(2)

  const ticks = vi.fn()
  eventBus.on('quote_tick_socket', ticks)
  const hours = { before: 5, open: 1, after: 6 }
  for (const type of Object.values(hours)) {
    const values = Array.from({ length: 21 }, (_, i) => (i === 16 ? type : i))
    newest().frame(JSON.stringify({ category: 1, data: values.join() }))
  }
  const prices = { prePrice: '1', askPrice: '2', bidPrice: '3', openPrice: '4', close: '5', high: '6', low: '7' }
  const rest = { spreads: '8', change: '10', changeRate: '11', vol: '14', turnOver: '15', time: 20 }
  expect(ticks.mock.calls).toEqual([[expect.objectContaining({ symbolId: '0', ...prices, ...rest })]])
  eventBus.off('quote_tick_socket', ticks)
})

test('bars are loaded as seldom while prices flap, but from the first on that may lack ticks, in whatever period', async () => {
  setActivePinia(createPinia())
  const newestBar = (t: number) => Object.assign(panelPointsMap, { main: [{ t }] })
  const loaded = { panelName: 'main', dataCount: 500, newFinish: true, newestTime: 0 }
  Object.assign(useChartStore().panelData, loaded)
  const fillGap = vi.fn(async () => true)
  watchMissedTicks(fillGap, async () => {})
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockRejectedValue(new Error('offline'))
  new TickSocket('ws://x/tick')
  newestBar(1)
  newest().accept()
  /** Each connection lasts half a second, and begins a bar. */
  async function loadsWith(connections: number) {
    fillGap.mockClear()
    for (let i = 0; i < connections; i++) {
      newest().end()
      await vi.advanceTimersByTimeAsync(1000)
      newest().accept()
      newestBar(panelPointsMap.main[0].t + 1)
      await vi.advanceTimersByTimeAsync(500)
    }
    return fillGap.mock.calls
  }
  await vi.advanceTimersByTimeAsync(0)
  expect(await loadsWith(1)).toEqual([[1]])
  expect(await loadsWith(16)).toEqual([[2], [9]])
  // Of a longer period.
  newestBar(5)
  expect(await loadsWith(5)).toEqual([[5]])
  newest().end(4444)
  delete panelPointsMap.main
})

test('the price from before a new tick connection counts as old after a second, unless a newer one arrives', () => {
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockRejectedValue(new Error('offline'))
  const feed = usePriceFeed()
  new TickSocket('ws://x/tick')
  newest().accept()
  /** Whether the price is old 0.9 s and 1.2 s after a reconnect. The new connection breaks before it sends a frame. */
  function isOldAfterReconnect(receive = () => {}): boolean[] {
    feed.trustPrice()
    newest().end()
    vi.advanceTimersByTime(1000)
    newest().accept()
    vi.advanceTimersByTime(300)
    newest().end()
    vi.advanceTimersByTime(600)
    const isOldOnSlowNetwork = feed.hasOldPrice
    receive()
    vi.advanceTimersByTime(300)
    return [isOldOnSlowNetwork, feed.hasOldPrice]
  }
  expect(isOldAfterReconnect()).toEqual([false, true])
  expect(isOldAfterReconnect(feed.trustPrice)).toEqual([false, false])
  newest().end(4444)
})

test('while the price is polled, each new tick connection has it requested at once', async () => {
  const snapshot = { symbolId: '7', close: '1' } as SnapshotRecord
  const snapshots = vi.spyOn(quotesApi, 'getSnapshotByIds').mockResolvedValue([snapshot])
  const feed = usePriceFeed()
  feed.isCutOff = true
  feed.askForPrice(() => '7', feed.trustPrice)
  await vi.advanceTimersByTimeAsync(1000)
  expect(snapshots).toHaveBeenCalledTimes(1)
  eventBus.emit('tick_socket_connected')
  await vi.advanceTimersByTimeAsync(1000)
  expect([snapshots.mock.calls.length, feed.hasOldPrice]).toEqual([2, false])
  feed.isCutOff = false
})
