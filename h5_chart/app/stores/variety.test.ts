import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { watch } from 'vue'
import { type _PanelParam, panelPointsMap, webChart_addPoints } from '../../webchart/engine'
import { addPanel, clearCharts, makeBars } from '../../webchart/testing/fixtures'
import { eventBus } from '../eventBus'
import { ApiError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { tradeApi } from '../net/tradeApi'
import type { SnapshotRecord, Stock } from '../records'
import { useChartStore } from './chart'
import { useMainStore } from './main'
import { Terms } from './panelData'
import { usePriceFeed } from './priceFeed'
import { useReplayStore } from './replay'
import { useVarietyStore } from './variety'

const noon = Date.UTC(2024, 0, 10, 12)
const quote = { symbolId: '7', bidPrice: '103.9', askPrice: '104.1', close: '104', vol: 9, turnOver: 9, tickType: '1' }
const tick = (close: string, time: number): Partial<Stock> => ({ ...quote, close, time })

let panel: _PanelParam
let variety: ReturnType<typeof useVarietyStore>

beforeEach(() => {
  setActivePinia(createPinia())
  variety = useVarietyStore()
  panel = addPanel('main', makeBars(10, noon), { period: 'H1', stock: { symbolId: '7' } })
  Object.assign(useChartStore().panelData, { panelName: 'main', terms: Terms.known, dataCount: 10, initLoaded: true })
  variety.updateStock(tick('103', noon + 1000), { isTick: true })
})
afterEach(() => {
  vi.restoreAllMocks()
  clearCharts()
})

/** The service's newest bars, of which the last one closes at this price. */
function addPage(close: number): void {
  const [newest, ...older] = makeBars(3, noon)
  webChart_addPoints(panel, [{ ...newest, c: close }, ...older], 1, noon)
  variety.addHeldTicks()
}
const line = () => panel._newPrice_obj

test('after a page of bars the price line stands where the newest of page and ticks is', () => {
  const { panelData } = useChartStore()
  addPage(103)
  expect(line(), 'a page without news').toMatchObject({ c: 103, buy: 103.9, sell: 104.1 })
  panelData.loading = true
  variety.updateStock(tick('104', noon + 5000), { isTick: true })
  addPage(103)
  expect([panelPointsMap.main[0].c, line().c], 'a tick while it was on its way').toEqual([104, 104])
  addPage(105)
  expect(line(), 'a page that knows more').toMatchObject({ c: 105 })
  panelData.newFinish = false
  addPage(50)
  expect(line(), 'a page of long ago').toMatchObject({ c: 104 })
})

test('a snapshot is asked for until it answers, and counts unless something newer has come or is shown', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const snapshot = { ...quote, close: '106', spread: 2, time: noon / 1000 + 9 } as unknown as SnapshotRecord
  const answer = (time = snapshot.time) =>
    new Promise<SnapshotRecord[]>((done) => setTimeout(done, 100, [{ ...snapshot, time }]))
  const ask = vi.spyOn(quotesApi, 'getSnapshotByIds').mockImplementation(() => answer())
  const priceAfter = async (meanwhile = () => {}) => {
    variety.stock.close = '103'
    variety.getSnapshotData()
    meanwhile()
    await vi.advanceTimersByTimeAsync(1500)
    return variety.stock.close
  }
  expect(await priceAfter(() => variety.updateStock(tick('104', noon + 9500), { isTick: true }))).toBe('104')
  expect(await priceAfter(() => variety.updateStock({ symbolId: '8', close: '1' }, { isChange: true }))).toBe('1')
  variety.updateStock(tick('103', noon + 9500), { isChange: true })
  const replay = useReplayStore()
  expect(await priceAfter(() => replay.$patch({ replayMode: 1 }))).toBe('103')
  replay.$patch({ replayMode: 0 })
  expect(await priceAfter(variety.forgetPrices), 'one of the account before').toBe('103')
  ask.mockImplementationOnce(() => answer(noon / 1000 + 8))
  expect(await priceAfter(), 'an old one').toBe('103')
  ask.mockRejectedValueOnce(new Error('offline'))
  expect(await priceAfter(), 'of the same second as the last tick').toBe('106')
  for (const nothing of [[], [null], [{}], [{ symbolId: '7', close: null, askPrice: '0', time: snapshot.time }]]) {
    ask.mockResolvedValueOnce(nothing as SnapshotRecord[])
    expect(await priceAfter(), `after ${JSON.stringify(nothing)}`).toBe('106')
  }
  vi.useRealTimers()
})

test('while no tick can come, a price counts as long as it is asked for and answered, also that of a closed market', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let delay = 100
  const closing = { ...quote, close: '103', time: noon / 1000 + 1 } as unknown as SnapshotRecord
  const ask = vi
    .spyOn(quotesApi, 'getSnapshotByIds')
    .mockImplementation(() => new Promise((done) => setTimeout(done, delay, [closing])))
  const staleAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    return variety.isStale
  }
  const questionsIn = async (ms: number) => {
    ask.mockClear()
    await vi.advanceTimersByTimeAsync(ms)
    return ask.mock.calls.length
  }
  const wasStale = vi.fn()
  const stopWatching = watch(() => variety.isStale, wasStale, { flush: 'sync' })
  variety.loseTicks()
  await vi.advanceTimersByTimeAsync(200)
  expect(await questionsIn(31_000)).toBe(10)
  expect(wasStale).not.toHaveBeenCalled()
  stopWatching()
  const barsMissed = vi.fn()
  eventBus.on('barsMissed', barsMissed)
  for (const [close, seconds] of [
    ['105', 60],
    ['106', 3601],
  ] as const) {
    Object.assign(closing, { close, time: noon / 1000 + seconds })
    await vi.advanceTimersByTimeAsync(3200)
    expect(panelPointsMap.main[0].c, 'the newest bar follows until it is over').toBe(105)
  }
  expect(barsMissed).toHaveBeenCalledOnce()
  eventBus.off('barsMissed', barsMissed)
  delay = 12_000
  expect(await questionsIn(13_000), 'one at a time').toBe(1)
  expect(variety.isStale).toBe(true)
  expect(await staleAfter(3000)).toBe(false)
  delay = 100
  closing.time -= 10
  expect(await staleAfter(30_000), 'a service that has stood still').toBe(true)
  useReplayStore().$patch({ replayMode: 1 })
  expect(variety.isStale, 'in a replay').toBe(false)
  useReplayStore().$patch({ replayMode: 0 })

  ask.mockRejectedValue(new Error('offline'))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await questionsIn(30_000), 'however long it has failed').toBe(10)
  usePriceFeed().isCutOff = false
  expect([await questionsIn(30_000), variety.isStale]).toEqual([0, true])
  variety.updateStock(tick('104', noon + 9000), { isTick: true })
  expect(await staleAfter(60_000)).toBe(false)
  vi.useRealTimers()
})

test('a field without a value takes nothing away that is known, whoever sends it', async () => {
  const known = { symbolId: '7', close: '103', time: noon + 1000, digits: 2 }
  variety.updateStock({ digits: 2 })
  variety.setReplayStock(known)
  for (const nothing of [null, undefined, '', Number.NaN]) {
    const empty = Object.fromEntries(Object.keys(known).map((field) => [field, nothing]))
    variety.updateStock(empty, { isTick: true })
    variety.takeTerms({ ...empty, minVolume: 1 })
    variety.setReplayStock(empty, false)
    expect([variety.stock, variety.replayStock], String(nothing)).toMatchObject([known, known])
  }
  expect(panelPointsMap.main[0].c).toBe(103)
})

test('a last price of "0" is none, nor is its change one, and one below is a price', () => {
  variety.updateStock({ change: '-1', changeRate: '-0.0096', close: '103' })
  for (const none of ['0', '0.00', 0]) {
    const quote = { ...tick('0', noon + 2000), close: none as string, change: '-104', changeRate: '-1' }
    variety.updateStock(quote, { isTick: true })
    variety.addSnapshot({ ...quote, time: noon + 9000 } as SnapshotRecord)
    expect([variety.stock.close, panelPointsMap.main[0].c, line().c], String(none)).toEqual(['103', 103, 103])
    expect([variety.stock.change, variety.stock.changeRate]).toEqual(['-1', '-0.0096'])
  }
  variety.updateStock(tick('-37.63', noon + 9000), { isTick: true })
  expect([variety.stock.close, panelPointsMap.main[0].c, line().c]).toEqual(['-37.63', -37.63, -37.63])
})

test('each quote tells both sides of the market: one without a price is dead until it has one, and the other is live', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const sides = () => [variety.stock.bidPrice, variety.stock.askPrice]
  for (const none of [null, '', undefined, '0', '0.00']) {
    const oneSided = { ...quote, askPrice: none as unknown as string }
    variety.updateStock({ ...oneSided, time: noon + 2000 }, { isTick: true })
    expect(sides(), `a tick with ${none}`).toEqual(['103.9', undefined])
    expect([line().buy, line().sell]).toEqual([103.9, Number.NaN])
    await vi.advanceTimersByTimeAsync(10_000)
    expect(variety.isStale).toBe(false)
    variety.updateStock(tick('104', noon + 2000), { isTick: true })
    expect(sides()).toEqual(['103.9', '104.1'])
    variety.addSnapshot({ ...oneSided, time: noon + 9000 })
    expect(sides(), `a snapshot with ${none}`).toEqual(['103.9', undefined])
  }
  vi.useRealTimers()
})

test('before the first trade of a day, a snapshot tells all but prices, and the next one counts, though it is no newer', async () => {
  const ask = vi.spyOn(quotesApi, 'getSnapshotByIds')
  const none = { close: '0', askPrice: null, bidPrice: null, openPrice: '0', high: '0', low: '0', change: '-103' }
  const before = { ...variety.stock }
  const early = { ...quote, ...none, prePrice: '102.5', utc: 2, time: noon / 1000 + 60 } as unknown as SnapshotRecord
  ask
    .mockResolvedValueOnce([early])
    .mockResolvedValueOnce([{ ...early, prePrice: '0' }])
    .mockResolvedValueOnce([{ ...early, ...quote, prePrice: null as never, close: '107' }])
  variety.getSnapshotData()
  await expect.poll(() => variety.stock.prePrice).toBe('102.5')
  expect(variety.stock).toEqual({ ...before, prePrice: '102.5', utc: 2 })
  await expect.poll(() => variety.stock.close).toBe('107')
  expect(variety.stock.prePrice, 'a price of "0" is none').toBe('102.5')
})

test('another account has fees, limits and rights of its own, though it may not say so, and never begins at 0 lots', async () => {
  const contract = { contractSize: 100, tradeSessions: '{}', digits: 2, minVolume: 0.1, volumeStep: 0.1 }
  const terms = { maxVolume: 5, stopsLevel: 30, tradeRight: 7, swapLong: -8.5, commissionsConf: [{ commissions: 5 }] }
  variety.takeTerms({ ...contract, ...terms, market: { initBuy: 0.01 } })
  const unknown = Object.fromEntries(Object.keys({ ...contract, ...terms, market: null }).map((field) => [field, null]))
  vi.spyOn(tradeApi, 'getTradeSymbol').mockResolvedValue({ ...unknown, tradeRight: 3 })
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockResolvedValue([])
  vi.spyOn(variety, 'subscribeTicks').mockReturnValue()
  variety.changeAccount(true)
  await expect.poll(() => variety.stock.tradeRight).toBe(3)
  expect(variety.stock).toMatchObject(contract)
  for (const field of ['maxVolume', 'stopsLevel', 'swapLong', 'commissionsConf', 'market']) {
    expect(variety.stock, field).not.toHaveProperty(field)
  }
})

test('a live chart keeps its bars when another account gets an empty response for the terms, and then a refusal', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  vi.spyOn(variety, 'subscribeTicks').mockReturnValue()
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockResolvedValue([])
  const request = vi
    .spyOn(tradeApi, 'getTradeSymbol')
    .mockResolvedValueOnce(undefined)
    .mockRejectedValueOnce(new ApiError('1', '', ''))
    .mockResolvedValue({ symbolId: '7', tradeRight: 3 })
  variety.changeAccount(true)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(panelPointsMap.main?.length).toBe(10)
  expect(request).toHaveBeenCalledTimes(3)
  expect(variety.stock.tradeRight).toBe(3)
  vi.useRealTimers()
})

test('a chart shows that an account can’t have its symbol, also when the account before got an empty response', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  vi.spyOn(variety, 'subscribeTicks').mockReturnValue()
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockResolvedValue([])
  vi.spyOn(tradeApi, 'getTradeSymbol')
    .mockResolvedValueOnce(undefined)
    .mockRejectedValue(new ApiError('1', 'B221021', ''))
  variety.changeAccount(true)
  await vi.advanceTimersByTimeAsync(10)
  variety.changeAccount(true)
  await vi.advanceTimersByTimeAsync(10)
  expect(useChartStore().notSupport).toBe(true)
  vi.useRealTimers()
})

test('a chart that has another symbol, whose terms fail, has no hours of the one before', () => {
  const hours = () => panel.trading_session.ori_array.flat().length
  variety.setTradingSession({ tradeSessions: JSON.stringify({ monday: { trade: [{ open: 900, close: 1700 }] } }) })
  expect(hours()).toBeGreaterThan(0)
  variety.showSymbolFailure(new ApiError('Error', '1', ''))
  expect(hours()).toBe(0)
})

test('in a tunnel another symbol has no live price either, until one comes', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  usePriceFeed().doubtPrice(1000)
  await vi.advanceTimersByTimeAsync(1000)
  variety.updateStock({ ...tick('1.08', noon), symbolId: '8' }, { isChange: true })
  variety.updateStock({ symbolId: '8', time: noon + 8000, vol: 10 }, { isTick: true })
  expect(variety.isStale).toBe(true)
  variety.updateStock({ ...tick('1.09', noon + 9000), symbolId: '8' }, { isTick: true })
  expect(variety.isStale).toBe(false)
  vi.useRealTimers()
})

test('terms are those of the account', async () => {
  const ask = vi.spyOn(tradeApi, 'getTradeSymbol').mockResolvedValue({ symbolId: '7' })
  for (const acctId of ['', '70', '71']) {
    useMainStore().acctId = acctId
    await variety.getSymbolData()
  }
  expect(ask.mock.calls.map(([{ accountId }]) => accountId)).toEqual([undefined, '70', '71'])
})

test('a star stays with the symbol and the user that it was for when its answer is late, and goes out of every group', async () => {
  const main = useMainStore()
  Object.assign(main, { uid: '7', acctId: '70' })
  let answer = () => {}
  const ask = vi.spyOn(quotesApi, 'modifyOptional').mockImplementation(
    () =>
      new Promise((resolve) => {
        answer = resolve
      }),
  )
  /** What the service is asked for, and whether the symbol on the chart has a star once that has answered. */
  const tapStar = async (meanwhile = () => {}) => {
    ask.mockClear()
    const change = variety.modifyOptional(variety.stock)
    meanwhile()
    await expect.poll(() => ask).toHaveBeenCalledOnce()
    answer()
    await change
    return [ask.mock.calls[0][0], Boolean(variety.stock.selected)]
  }
  const stockArr = [{ groupId: 0, symbolId: '7' }]
  const add = { optional: 0, stockArr }
  expect(await tapStar(() => Object.assign(main, { uid: '8' }))).toEqual([add, false])
  expect(await tapStar(() => variety.updateStock({ symbolId: '8' }, { isChange: true }))).toEqual([add, false])
  variety.updateStock({ symbolId: '7' }, { isChange: true })
  expect(await tapStar()).toEqual([add, true])

  const removal = tapStar()
  const confirm = () => document.querySelector<HTMLElement>('.van-dialog__confirm')
  await expect.poll(confirm).not.toBe(null)
  confirm()!.click()
  expect(await removal).toEqual([{ optional: 1, deleteAll: 1, stockArr }, false])
})
