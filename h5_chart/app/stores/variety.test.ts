/*
 * Runs the symbol store against a real chart panel with ten hourly bars, and replaces only the
 * calls to the services. Before each case, a new Pinia, the panel and one tick at a price of 103
 * give the same starting point. The cases then feed ticks, snapshots, bar batches and contract
 * terms in a certain order, and compare what reaches the store's `stock`, the newest bar and the
 * price line. Cases that depend on retries or on the age of a price use fake timers, so the order
 * of events and the milliseconds between them are part of what they check.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { watch } from 'vue'
import { type _PanelParam, engine, panelPointsMap, webChart_addPoints } from '../../webchart/engine'
import { addPanel, clearCharts, makeBars } from '../../webchart/testing/fixtures'
import { eventBus } from '../eventBus'
import { ApiError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { tradeApi } from '../net/tradeApi'
import type { SnapshotRecord, Stock } from '../records'
import { useChartStore } from './chart'
import { useMainStore } from './main'
import { TermsState } from './panelData'
import { usePriceFeed } from './priceFeed'
import { useReplayStore } from './replay'
import { useVarietyStore } from './variety'

/**
 * In milliseconds, like the time of a tick. The responses of `getSnapshotByIds` have seconds
 * instead, so they use `noon / 1000`. `addSnapshot` is called with milliseconds.
 */
const noon = Date.UTC(2024, 0, 10, 12)
/**
 * Has no time, so that each use must state how old its quote is.
 */
const quote = { symbolId: '7', bidPrice: '103.9', askPrice: '104.1', close: '104', vol: 9, turnOver: 9, tickType: '1' }
const tick = (close: string, time: number): Partial<Stock> => ({ ...quote, close, time })

let panel: _PanelParam
let symbolStore: ReturnType<typeof useVarietyStore>

beforeEach(() => {
  setActivePinia(createPinia())
  symbolStore = useVarietyStore()
  // The symbol must be the one of `quote`, and the period sets when the newest bar ends: the bar
  // of 12:00 takes prices until 13:00.
  panel = addPanel('main', makeBars(10, noon), { period: 'H1', stock: { symbolId: '7' } })
  Object.assign(useChartStore().panelData, {
    panelName: 'main',
    contractTerms: TermsState.known,
    dataCount: 10,
    initLoaded: true,
  })
  // Many cases below rely on this tick: the known price is 103, one second after noon, with a bid
  // of 103.9 and an ask of 104.1.
  symbolStore.updateStock(tick('103', noon + 1000), { isTick: true })
})
afterEach(() => {
  // The spies sit on API objects that all cases share, and the panels belong to the engine. A new
  // Pinia resets neither, so both are cleared here.
  vi.restoreAllMocks()
  clearCharts()
})

/** Adds a batch with the newest bars. The newest bar closes at `close`. */
function addBatch(close: number): void {
  // The newest bar comes first, as in `panelPointsMap.main`, where index 0 is the newest bar.
  const [newest, ...older] = makeBars(3, noon)
  webChart_addPoints(panel, [{ ...newest, c: close }, ...older], 1, noon)
  // Must follow the batch: ticks that arrived during loading are applied on top of the new bars,
  // otherwise the older close of the batch would stay visible.
  symbolStore.addQueuedTicks()
}
/**
 * A function, because each case has its own panel and the current price line must be read at the
 * time of the check.
 */
const priceLine = () => panel._newPrice_obj

/** Lets a change of the account request prices and ticks without a service. */
function fakePriceService(): void {
  // An account change subscribes to ticks and requests a snapshot. The empty list brings no price,
  // so cases about contract terms aren't affected by one.
  vi.spyOn(symbolStore, 'subscribeTicks').mockReturnValue()
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockResolvedValue([])
}

test('the price line shows the newest price of the loaded bars and the ticks', () => {
  const { panelData } = useChartStore()
  addBatch(103)
  expect(priceLine(), 'a batch without a new price').toMatchObject({ c: 103, buy: 103.9, sell: 104.1 })
  // The tick of 104 arrives while bars are loading, and the batch then brings a close of 103. Both
  // the newest bar and the line must end at 104, so the batch can't undo a newer tick.
  panelData.loading = true
  symbolStore.updateStock(tick('104', noon + 5000), { isTick: true })
  addBatch(103)
  expect([panelPointsMap.main[0].c, priceLine().c], 'a tick that arrived while the batch was loading').toEqual([
    104, 104,
  ])
  addBatch(105)
  expect(priceLine(), 'a batch with a newer price').toMatchObject({ c: 105 })
  // Two hours after noon, so this quote lies beyond the end of the newest bar at 13:00. The batch
  // with 105 is therefore older than the quote, and 106 stays.
  symbolStore.updateStock(tick('106', noon + 7_200_000), { isTick: true })
  addBatch(105)
  expect(priceLine(), 'a batch that ended before the last quote').toMatchObject({ c: 106 })
  // Marks the next batch as one that doesn't contain the newest bars, so its close of 50 must not
  // reach the price line.
  panelData.newFinish = false
  addBatch(50)
  expect(priceLine(), 'a batch of old bars').toMatchObject({ c: 106 })
})

test('the current price is requested until it arrives, unless newer data, another symbol or a replay makes it useless', async () => {
  // The date is also fake, and starts at the second of the snapshot, 9 s after noon.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'performance'], now: noon + 9000 })
  const snapshot = { ...quote, close: '106', spread: 2, time: noon / 1000 + 9 } as unknown as SnapshotRecord
  const respond = (time = snapshot.time) =>
    new Promise<SnapshotRecord[]>((done) => setTimeout(done, 100, [{ ...snapshot, time }]))
  const request = vi.spyOn(quotesApi, 'getSnapshotByIds').mockImplementation(() => respond())
  // Starts each round at 103, so that 106 can only come from a snapshot. The 1500 ms cover the
  // response after 100 ms and also a repeated request.
  const priceAfter = async (meanwhile = () => {}) => {
    symbolStore.stock.close = '103'
    symbolStore.getSnapshotData()
    // The next event is later than the request.
    await vi.advanceTimersByTimeAsync(1)
    meanwhile()
    await vi.advanceTimersByTimeAsync(1500)
    return symbolStore.stock.close
  }
  // The snapshot has the same second as this tick (9 s against 9.5 s) and would be accepted on its
  // time alone, as a later check shows. It loses here because the tick arrived after the request
  // had been sent.
  expect(await priceAfter(() => symbolStore.updateStock(tick('104', noon + 9500), { isTick: true }))).toBe('104')
  expect(await priceAfter(() => symbolStore.updateStock({ symbolId: '8', close: '1' }, { isChange: true }))).toBe('1')
  // Returns to symbol 7 with a last price at 9.5 s, which the comparisons with snapshots below
  // depend on.
  symbolStore.updateStock(tick('103', noon + 9500), { isChange: true })
  const replay = useReplayStore()
  expect(await priceAfter(() => replay.$patch({ replayMode: 1 }))).toBe('103')
  replay.$patch({ replayMode: 0 })
  expect(await priceAfter(symbolStore.clearPrices), 'a snapshot for the previous account').toBe('103')
  // 8 s is before the second of the last tick (9.5 s), so the snapshot is dropped. A repeated
  // request would bring 106, so the 103 also shows that an old snapshot doesn't lead to another
  // request within this time.
  request.mockImplementationOnce(() => respond(noon / 1000 + 8))
  expect(await priceAfter(), 'an old snapshot').toBe('103')
  // Only the first request fails, so 106 proves a retry. The snapshot of 9 s is accepted although
  // the last tick was at 9.5 s, because snapshots have whole seconds.
  request.mockRejectedValueOnce(new Error('offline'))
  expect(await priceAfter(), 'a snapshot of the same second as the last tick').toBe('106')
  // Each of these counts as no answer: no list entry, a null entry, an entry without fields, and
  // one without a usable price. Only the first response is empty, so 106 comes from a second
  // request.
  for (const emptyResponse of [
    [],
    [null],
    [{}],
    [{ symbolId: '7', close: null, askPrice: '0', time: snapshot.time }],
  ]) {
    request.mockResolvedValueOnce(emptyResponse as SnapshotRecord[])
    expect(await priceAfter(), `after ${JSON.stringify(emptyResponse)}`).toBe('106')
  }
  vi.useRealTimers()
})

test('without ticks, a price stays live as long as requests for the price succeed, also on a closed market', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  usePriceFeed().discardPrice()
  let delay = 800
  // Has the time and the price of the first tick, like a closed market where nothing new is
  // traded. Later steps change this same object, and the mock returns it with the new values.
  const closing = { ...quote, close: '103', time: noon / 1000 + 1 } as unknown as SnapshotRecord
  const request = vi
    .spyOn(quotesApi, 'getSnapshotByIds')
    .mockImplementation(() => new Promise((done) => setTimeout(done, delay, [closing])))
  const isStaleAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    return symbolStore.isPriceStale
  }
  const countRequests = async (ms: number) => {
    request.mockClear()
    await vi.advanceTimersByTimeAsync(ms)
    return request.mock.calls.length
  }
  const onStaleChange = vi.fn()
  // With a synchronous flush, the callback also sees a price that turns stale and live again at
  // once. The default flush would merge these changes and hide the flicker.
  const stopWatching = watch(() => symbolStore.isPriceStale, onStaleChange, { flush: 'sync' })
  symbolStore.startPricePolling()
  await vi.advanceTimersByTimeAsync(200)
  expect(await countRequests(31_000)).toBe(10)
  expect(onStaleChange, 'on a slow network').not.toHaveBeenCalled()
  delay = 100
  // This promise never settles. One lost response must neither block the following requests nor
  // make the price stale.
  request.mockReturnValueOnce(new Promise(() => {}))
  await vi.advanceTimersByTimeAsync(20_000)
  expect(onStaleChange, 'after a lost response').not.toHaveBeenCalled()
  stopWatching()
  const barsMissed = vi.fn()
  eventBus.on('barsMissed', barsMissed)
  // The price of 105 at 60 s belongs to the bar of 12:00 and updates it. The price of 106 at 3601
  // s comes after its end at 3600 s, so the bar keeps 105 and `barsMissed` is emitted once
  // instead. The 3200 ms cover one request interval and the response.
  for (const [close, seconds] of [
    ['105', 60],
    ['106', 3601],
  ] as const) {
    Object.assign(closing, { close, time: noon / 1000 + seconds })
    await vi.advanceTimersByTimeAsync(3200)
    expect(panelPointsMap.main[0].c, 'snapshots update the newest bar until it ends').toBe(105)
  }
  expect(barsMissed).toHaveBeenCalledOnce()
  eventBus.off('barsMissed', barsMissed)
  // Ten requests in 30 s are one every 3 s, while each response takes 12 s. So the polling doesn't
  // wait for the previous response. Such a late price is shown, but doesn't count as live.
  delay = 12_000
  closing.close = '107'
  expect(await countRequests(30_000), 'on a very slow network').toBe(10)
  expect([symbolStore.isPriceStale, symbolStore.stock.close], 'the late price is shown, but stale').toEqual([
    true,
    '107',
  ])
  delay = 100
  // The time falls from 3601 s to 3501 s, before the price that is already shown. Successful
  // responses alone don't keep a price live if their data is outdated.
  closing.time -= 100
  expect(await isStaleAfter(30_000), 'a service that returns an outdated price').toBe(true)
  useReplayStore().$patch({ replayMode: 1 })
  expect(symbolStore.isPriceStale, 'in a replay').toBe(false)
  useReplayStore().$patch({ replayMode: 0 })

  request.mockRejectedValue(new Error('offline'))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await countRequests(30_000), 'requests continue after a long failure').toBe(10)
  // Polling ends when the tick feed is back, but the price remains stale until a tick really
  // arrives. After that tick, the price stays live for a minute without further ticks or requests.
  usePriceFeed().isTickFeedDown = false
  expect([await countRequests(30_000), symbolStore.isPriceStale]).toEqual([0, true])
  symbolStore.updateStock(tick('104', noon + 9000), { isTick: true })
  expect(await isStaleAfter(60_000)).toBe(false)
  vi.useRealTimers()
})

test('an empty field in an update keeps the known value, whichever service sends it', async () => {
  const known = { symbolId: '7', close: '103', time: noon + 1000, digits: 2 }
  // The tick from the setup has no digits, so they are added for the comparison with `known`.
  symbolStore.updateStock({ digits: 2 })
  symbolStore.setReplayStock(known)
  for (const emptyValue of [null, undefined, '', Number.NaN]) {
    // Has every field of `known`, each with the same empty value. It then goes through all three
    // ways into the store: a tick, the contract terms and the replay.
    const empty = Object.fromEntries(Object.keys(known).map((field) => [field, emptyValue]))
    symbolStore.updateStock(empty, { isTick: true })
    symbolStore.mergeTerms({ ...empty, minVolume: 1 })
    symbolStore.setReplayStock(empty, false)
    expect([symbolStore.stock, symbolStore.replayStock], String(emptyValue)).toMatchObject([known, known])
  }
  // The empty close must not reach the chart either, where it would turn the newest bar into 0 or
  // NaN.
  expect(panelPointsMap.main[0].c).toBe(103)
})

test('the last price of a symbol may be negative, but a last price of "0" is ignored', () => {
  // These values fit a previous close of 104: 103 - 104 = -1, and -1 / 104 = -0.0096. A price of 0
  // gives -104 and -1 below, so the change and its rate must be ignored together with the price.
  symbolStore.updateStock({ change: '-1', changeRate: '-0.0096', close: '103' })
  for (const zero of ['0', '0.00', 0]) {
    const quote = { ...tick('0', noon + 2000), close: zero as string, change: '-104', changeRate: '-1' }
    symbolStore.updateStock(quote, { isTick: true })
    symbolStore.addSnapshot({ ...quote, time: noon + 9000 } as SnapshotRecord)
    expect([symbolStore.stock.close, panelPointsMap.main[0].c, priceLine().c], String(zero)).toEqual(['103', 103, 103])
    expect([symbolStore.stock.change, symbolStore.stock.changeRate]).toEqual(['-1', '-0.0096'])
  }
  // Only zero means that there is no price. A check for positive prices would lose this one.
  symbolStore.updateStock(tick('-37.63', noon + 9000), { isTick: true })
  expect([symbolStore.stock.close, panelPointsMap.main[0].c, priceLine().c]).toEqual(['-37.63', -37.63, -37.63])
})

test('a quote without an ask price removes the previous ask price, but still counts as a live price', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const sides = () => [symbolStore.stock.bidPrice, symbolStore.stock.askPrice]
  for (const emptyPrice of [null, '', undefined, '0', '0.00']) {
    // Unlike an empty field in other updates, an empty ask next to a valid bid means that there is
    // no ask now. Keeping the old ask would show a price that nobody offers.
    const oneSided = { ...quote, askPrice: emptyPrice as unknown as string }
    symbolStore.updateStock({ ...oneSided, time: noon + 2000 }, { isTick: true })
    expect(sides(), `a tick with ${emptyPrice}`).toEqual(['103.9', undefined])
    expect([priceLine().buy, priceLine().sell]).toEqual([103.9, Number.NaN])
    await vi.advanceTimersByTimeAsync(10_000)
    expect(symbolStore.isPriceStale).toBe(false)
    // Restores the ask, so that the snapshot below has one to remove. From the second round on,
    // this tick is older than the last snapshot (2 s against 9 s after noon) and must still be
    // applied.
    symbolStore.updateStock(tick('104', noon + 2000), { isTick: true })
    expect(sides()).toEqual(['103.9', '104.1'])
    symbolStore.addSnapshot({ ...oneSided, time: noon + 9000 })
    expect(sides(), `a snapshot with ${emptyPrice}`).toEqual(['103.9', undefined])
  }
  vi.useRealTimers()
})

test('before the first trade of a day, a symbol keeps its previous prices until the quotes service has new ones', async () => {
  const request = vi.spyOn(quotesApi, 'getSnapshotByIds')
  const emptyPrices = {
    close: '0',
    askPrice: null,
    bidPrice: null,
    openPrice: '0',
    high: '0',
    low: '0',
    change: '-103',
  }
  const previousStock = { ...symbolStore.stock }
  const earlySnapshot = {
    ...quote,
    ...emptyPrices,
    prePrice: '102.5',
    utc: 2,
    time: noon / 1000 + 60,
  } as unknown as SnapshotRecord
  // The first two responses have no last price, so the store must keep asking. The second and
  // third have a previous close of "0" and null, and neither may replace 102.5.
  request
    .mockResolvedValueOnce([earlySnapshot])
    .mockResolvedValueOnce([{ ...earlySnapshot, prePrice: '0' }])
    .mockResolvedValueOnce([{ ...earlySnapshot, ...quote, prePrice: null as never, close: '107' }])
  symbolStore.getSnapshotData()
  await expect.poll(() => symbolStore.stock.prePrice).toBe('102.5')
  // Only the previous close and `utc` are taken. The zero prices, the change of -103 and even the
  // time of the early snapshot are left out.
  expect(symbolStore.stock).toEqual({ ...previousStock, prePrice: '102.5', utc: 2 })
  await expect.poll(() => symbolStore.stock.close).toBe('107')
  expect(symbolStore.stock.prePrice, 'a price of "0" is none').toBe('102.5')
})

test('a change of the account replaces the prices, and removes the fees and limits of the previous account, but keeps the minimum lots', async () => {
  // The fields in `contract` must survive the account change, while those in `terms` must
  // disappear. The new account returns null for all of them except `tradeRight`, so the store
  // can't tell the two groups apart by the response.
  const contract = { contractSize: 100, tradeSessions: '{}', digits: 2, minVolume: 0.1, volumeStep: 0.1 }
  const terms = { maxVolume: 5, stopsLevel: 30, tradeRight: 7, swapLong: -8.5, commissionsConf: [{ commissions: 5 }] }
  symbolStore.mergeTerms({ ...contract, ...terms, market: { initBuy: 0.01 } })
  const emptyFields = Object.fromEntries(
    Object.keys({ ...contract, ...terms, market: null }).map((field) => [field, null]),
  )
  vi.spyOn(tradeApi, 'getTradeSymbol').mockResolvedValue({ ...emptyFields, tradeRight: 3 })
  fakePriceService()
  const prices = { askPrice: '102.8', bidPrice: '103.2' }
  const snapshot = { ...quote, ...prices, time: noon / 1000 + 1 } as unknown as SnapshotRecord
  // Must come after `fakePriceService`, because it replaces the empty snapshot list set there.
  vi.mocked(quotesApi.getSnapshotByIds).mockResolvedValue([snapshot])
  symbolStore.changeAccount(true)
  expect(symbolStore.subscribeTicks, 'for the new account').toHaveBeenCalledOnce()
  // Checked before any response can arrive: the bid and ask of the previous account disappear at
  // once, not when the new ones are loaded.
  expect([symbolStore.stock.askPrice, symbolStore.stock.bidPrice]).toEqual([undefined, undefined])
  await expect.poll(() => symbolStore.stock.tradeRight).toBe(3)
  await expect.poll(() => symbolStore.stock).toMatchObject({ ...contract, ...prices })
  // The property itself must be gone. An undefined value would fail this check.
  for (const field of ['maxVolume', 'stopsLevel', 'swapLong', 'commissionsConf', 'market']) {
    expect(symbolStore.stock, field).not.toHaveProperty(field)
  }
})

test('a live chart keeps its bars after a change of the account, even if the contract terms are missing at first and then refused', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  fakePriceService()
  // Neither the empty response nor this refusal may clear the bars. Exactly three calls in a
  // minute show that the store retries after both and stops once it has the terms.
  const request = vi
    .spyOn(tradeApi, 'getTradeSymbol')
    .mockResolvedValueOnce(undefined)
    .mockRejectedValueOnce(new ApiError('1', '', ''))
    .mockResolvedValue({ symbolId: '7', tradeRight: 3 })
  symbolStore.changeAccount(true)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(panelPointsMap.main?.length).toBe(10)
  expect(request).toHaveBeenCalledTimes(3)
  expect(symbolStore.stock.tradeRight).toBe(3)
  vi.useRealTimers()
})

test('a chart without contract terms keeps its bars after a change of the account, even if the service refuses the terms', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  fakePriceService()
  vi.spyOn(tradeApi, 'getTradeSymbol').mockRejectedValue(new ApiError('1', '', ''))
  // In this state the chart works without terms, so a refusal has no effect on its bars.
  useChartStore().panelData.contractTerms = TermsState.optional
  symbolStore.changeAccount(true)
  await vi.advanceTimersByTimeAsync(5000)
  expect(panelPointsMap.main?.length).toBe(10)
  vi.useRealTimers()
})

test.each([
  { event: 'when the chart opened', contractTerms: TermsState.awaited },
  { event: 'after the chart had opened', contractTerms: TermsState.known },
])(
  'a chart shows that its symbol isn’t available to the account, even if the response for the previous account was empty $event',
  async ({ contractTerms }) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    fakePriceService()
    // Only the first response is empty. Each later request is refused with the code that makes the
    // chart show the symbol as not available, unlike the refusals without a code above.
    const request = vi
      .spyOn(tradeApi, 'getTradeSymbol')
      .mockResolvedValueOnce(undefined)
      .mockRejectedValue(new ApiError('1', 'B221021', ''))
    useChartStore().panelData.contractTerms = contractTerms
    symbolStore.changeAccount(true)
    await vi.advanceTimersByTimeAsync(10)
    symbolStore.changeAccount(true)
    // The host may report the account again when its user signs in.
    symbolStore.changeAccount(false)
    await vi.advanceTimersByTimeAsync(10)
    // Here the bars are removed, and the report of the same account must not bring them back. The
    // refusal is also final: no request follows in the next minute.
    expect([useChartStore().notSupport, panelPointsMap.main]).toEqual([true, []])
    request.mockClear()
    await vi.advanceTimersByTimeAsync(60_000)
    expect(request).not.toHaveBeenCalled()
    vi.useRealTimers()
  },
)

// In the first case nothing is called after the empty response, so the store must ask again by
// itself within 2 s. In the second, the request for the missing terms brings the refusal.
test.each([
  { event: 'an empty response', loadBars: () => {}, firstResponse: () => Promise.resolve(undefined) },
  {
    event: 'a failed request, when the user has already loaded bars',
    // The table is built before `beforeEach` has set `symbolStore`, so the store may only be read
    // inside a function. The rejected promise below is also created only when it is requested, so
    // that it isn't reported as unhandled.
    loadBars: () => symbolStore.requestMissingTerms(),
    firstResponse: () => Promise.reject(new ApiError('1', '', '')),
  },
])(
  'a chart shows that its symbol isn’t available to the account, even if this is only known after $event',
  async ({ loadBars, firstResponse }) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    vi.spyOn(tradeApi, 'getTradeSymbol')
      .mockImplementationOnce(firstResponse)
      .mockRejectedValue(new ApiError('1', 'B221021', ''))
    const { panelData } = useChartStore()
    panelData.contractTerms = TermsState.awaited
    symbolStore.getSymbolData()
    await vi.advanceTimersByTimeAsync(10)
    loadBars()
    await vi.advanceTimersByTimeAsync(2000)
    expect([useChartStore().notSupport, panelPointsMap.main]).toEqual([true, []])

    // The user can still load bars. They stay, although the service refuses the terms again.
    symbolStore.requestMissingTerms()
    await vi.advanceTimersByTimeAsync(2000)
    // In this state a further refusal doesn't clear the chart, so the bars that the user loads
    // remain.
    expect(panelData.contractTerms).toBe(TermsState.optional)
    vi.useRealTimers()
  },
)

test('a symbol whose terms can’t be loaded doesn’t keep the trading hours of the previous symbol', () => {
  const hours = () => panel.trading_session.ori_array.flat().length
  symbolStore.setTradingSession({ tradeSessions: JSON.stringify({ monday: { trade: [{ open: 900, close: 1700 }] } }) })
  // Makes sure that the panel had trading hours, as the check for 0 below would prove nothing
  // otherwise.
  expect(hours()).toBeGreaterThan(0)
  symbolStore.showSymbolFailure(new ApiError('Error', '1', ''))
  expect(hours()).toBe(0)
})

test('if the user switches symbols while the connection is lost, the price of the new symbol stays stale until a new price arrives', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  usePriceFeed().discardPrice()
  usePriceFeed().markPriceStaleAfter(1000)
  await vi.advanceTimersByTimeAsync(1000)
  // The price that comes with the switch is shown, but doesn't count as live. Neither does the
  // next tick, which has a newer time but only a volume. Only the tick of 1.09 ends the stale
  // state.
  symbolStore.updateStock({ ...tick('1.08', noon), symbolId: '8' }, { isChange: true })
  symbolStore.updateStock({ symbolId: '8', time: noon + 8000, vol: 10 }, { isTick: true })
  expect(symbolStore.isPriceStale).toBe(true)
  symbolStore.updateStock({ ...tick('1.09', noon + 9000), symbolId: '8' }, { isTick: true })
  expect(symbolStore.isPriceStale).toBe(false)
  vi.useRealTimers()
})

test('the last tick of a closed market doesn’t change the known lag of the phone’s clock, but a tick after one with a wrong time does', () => {
  const now = Date.now()
  // Returns the lag in minutes. Rounding hides the few milliseconds that pass between reading
  // `now` and handling the tick.
  const lagAfter = (symbolId: string, time: number) => {
    symbolStore.updateStock({ ...tick('1', time), symbolId }, { isTick: true })
    return Math.round(engine.clockLag / 60_000)
  }
  expect(lagAfter('7', now + 3_600_000)).toBe(60)
  symbolStore.updateStock({ symbolId: '8' }, { isChange: true })
  // A tick from a day ago would give a lag of -1440 minutes. As the first tick of a new symbol it
  // may just be the last one before the market closed, so the 60 minutes stay.
  expect(lagAfter('8', now - 86_400_000)).toBe(60)
  expect(lagAfter('8', now + 7_200_000)).toBe(120)
  // This tick is an hour older than the previous one, but the lag must follow it. Otherwise a
  // single tick with a wrong time would spoil the lag for good.
  expect(lagAfter('8', now + 3_600_000)).toBe(60)
  // The lag belongs to the engine and not to a store, so a new Pinia doesn't reset it for the
  // following cases.
  engine.clockLag = 0
})

test('the contract terms are requested for the current trading account', async () => {
  const request = vi.spyOn(tradeApi, 'getTradeSymbol').mockResolvedValue({ symbolId: '7' })
  for (const acctId of ['', '70', '71']) {
    useMainStore().acctId = acctId
    await symbolStore.getSymbolData()
  }
  // Without an account, the id is left undefined instead of being sent as an empty string.
  expect(request.mock.calls.map(([{ accountId }]) => accountId)).toEqual([undefined, '70', '71'])
})

test('a late response to a change of the watchlist affects only the symbol and the user of the request', async () => {
  const main = useMainStore()
  Object.assign(main, { uid: '7', acctId: '70' })
  let respond = () => {}
  const request = vi.spyOn(quotesApi, 'modifyOptional').mockImplementation(
    () =>
      new Promise((resolve) => {
        respond = resolve
      }),
  )
  /**
   * Adds the chart's symbol to the watchlist, or removes it. Calls `meanwhile` before the response. Returns the request
   * to the service, and whether the symbol is in the watchlist afterwards.
   */
  const toggleFavourite = async (meanwhile = () => {}) => {
    // Clears the recorded calls but keeps the implementation, so that each round counts only its
    // own request.
    request.mockClear()
    const change = symbolStore.modifyOptional(symbolStore.stock)
    meanwhile()
    // `respond` belongs to the current request only after the mock has been called. Responding
    // earlier would resolve the previous promise and leave this one open.
    await expect.poll(() => request).toHaveBeenCalledOnce()
    respond()
    await change
    return [request.mock.calls[0][0], Boolean(symbolStore.stock.selected)]
  }
  const stockArr = [{ groupId: 0, symbolId: '7' }]
  const add = { optional: 0, stockArr }
  // The request still adds symbol 7, but its response arrives for user 8, so the symbol isn't
  // marked. In the next check the user stays the same and the chart's symbol changes.
  expect(await toggleFavourite(() => Object.assign(main, { uid: '8' }))).toEqual([add, false])
  expect(await toggleFavourite(() => symbolStore.updateStock({ symbolId: '8' }, { isChange: true }))).toEqual([
    add,
    false,
  ])
  symbolStore.updateStock({ symbolId: '7' }, { isChange: true })
  // Leaves the symbol selected, which makes the next call a removal.
  expect(await toggleFavourite()).toEqual([add, true])

  // Not awaited yet, because a removal sends its request only after the user has confirmed the
  // dialog. Awaiting it here would block the click below.
  const removal = toggleFavourite()
  const confirm = () => document.querySelector<HTMLElement>('.van-dialog__confirm')
  await expect.poll(confirm).not.toBe(null)
  confirm()!.click()
  expect(await removal).toEqual([{ optional: 1, deleteAll: 1, stockArr }, false])
})
