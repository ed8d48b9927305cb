/**
 * Bars and quotes of services that differ from the mock ones, for example because a day begins at midnight. The chart must
 * show the same bars as the service.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { panelPointsMap } from '../../webchart/engine'
import { clearCharts } from '../../webchart/testing/fixtures'
import { eventBus } from '../eventBus'
import { quotesApi } from '../net/quotesApi'
import type { KLineColumns } from '../records'
import { currentPanel } from '../stores/chart'
import { useVarietyStore } from '../stores/variety'
import { PeriodUnit } from '../tables/periods'
import { openChartAt, quoteAt, sendTicks, services, startLivePage } from '../testing/livePage'

const [minute, hour, day] = [60_000, 3_600_000, 86_400_000]
const [gold, usStock, wheat] = ['5625', '5801', '5902']
/** Monday, 00:00 in New York. */
const monday = Date.UTC(2026, 2, 16, 4)

let page: ReturnType<typeof startLivePage>
let loadMockBars: typeof quotesApi.getOrvKLineData

beforeAll(() => {
  page = startLivePage(monday)
  loadMockBars = vi.mocked(quotesApi.getOrvKLineData).getMockImplementation()!
})
beforeEach(() => {
  vi.mocked(quotesApi.getOrvKLineData).mockImplementation(loadMockBars)
})
afterAll(() => {
  clearCharts()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/** Changes the responses with bars. */
function changeBars(change: (columns: KLineColumns) => Partial<KLineColumns>): void {
  vi.mocked(quotesApi.getOrvKLineData).mockImplementation(async (request, signal) => {
    const columns = await loadMockBars(request, signal)
    return { ...columns, ...change(columns) }
  })
}

/** Reloads the bars. The market doesn't move during the request. */
async function reload(): Promise<void> {
  const { responseTime } = services
  services.responseTime = 0
  eventBus.emit('reloadChart')
  await vi.advanceTimersByTimeAsync(1)
  services.responseTime = responseTime
}

/**
 * Reloads the bars, and expects that the chart already had the newest ones. Their highs and lows aren't compared, because
 * they depend on ticks that the test leaves out.
 */
async function expectBarsOfService(): Promise<void> {
  const newestBars = () =>
    panelPointsMap[currentPanel()!.name]
      .slice(0, 50)
      .map(({ t, o, c, v }) => ({ start: new Date(t).toISOString(), o, c, v }))
  const bars = newestBars()
  await reload()
  expect(bars).toEqual(newestBars())
}

/** Wakes up the phone. The missed bars are loaded a few seconds after the first ticks. */
async function wakeUpAt(time: number): Promise<void> {
  vi.setSystemTime(time)
  eventBus.emit('tick_socket_connected')
  await sendTicks(3)
  eventBus.emit('tick_socket_opened')
  await sendTicks(3)
}

/** Lets the service begin D1 bars at midnight in New York. */
const beginDaysAtMidnight = () =>
  changeBars(({ t }) => ({ t: t.map((start) => start - ((start * 1000 - monday) % day) / 1000) }))

/** Lets the service begin H1 bars at full hours, although the market opens at half past. */
function beginHoursAtFullHours(): void {
  vi.mocked(quotesApi.getOrvKLineData).mockImplementation(async (request, signal) => {
    const halfHours = { peiod: PeriodUnit.min, period: PeriodUnit.min, periodNum: 30 }
    const columns = await loadMockBars({ ...request, ...halfHours }, signal)
    const hourOf = (i: number) => columns.t[i] - (columns.t[i] % 3600)
    const indices = columns.t.map((_, i) => i)
    // The newer and the older half of each hour. Hours in which the market opens or closes have only one half.
    const newerHalves = indices.filter((i) => hourOf(i) !== hourOf(i - 1))
    const olderHalves = indices.filter((i) => hourOf(i) !== hourOf(i + 1))
    return {
      ...columns,
      t: newerHalves.map(hourOf),
      te: newerHalves.map((i) => hourOf(i) + 3600),
      o: olderHalves.map((i) => columns.o[i]),
      h: newerHalves.map((i) => columns.h[i]),
      l: newerHalves.map((i) => columns.l[i]),
      c: newerHalves.map((i) => columns.c[i]),
      vt: newerHalves.map((i, k) => columns.vt!.slice(i, olderHalves[k] + 1).reduce((sum, volume) => sum + volume)),
    }
  })
}

test.each([
  { period: 'D1', starts: 'at midnight', symbolId: usStock, imitateService: beginDaysAtMidnight },
  { period: 'H1', starts: 'at full hours', symbolId: wheat, imitateService: beginHoursAtFullHours },
])(
  'if the service begins $period bars $starts, a phone that wakes up after the opening has each bar once',
  async ({ period, symbolId, imitateService }) => {
    imitateService()
    await openChartAt(monday + 11 * hour, page, symbolId, period)
    for (let days = 1; days < 5; days++) {
      for (const hours of [9.55, 10.6, 12.1]) await wakeUpAt(monday + days * day + hours * hour)
    }
    await expectBarsOfService()
  },
)

/** Sends a quote between two trading days. `vol` is the volume of the new day so far. */
function sendQuote(close: number, vol: number): void {
  const quote = { ...quoteAt(Date.now()), close, vol, turnOver: vol * close, time: Date.now() }
  useVarietyStore().updateStock(quote, { isTick: true })
}

test.each([
  { market: 'a share', symbolId: usStock, period: 'D1', openedAt: 16.1, openingTime: 33.5, volumes: [0, 5000] },
  { market: 'a share', symbolId: usStock, period: 'M5', openedAt: 16.1, openingTime: 33.5, volumes: [0, 5000] },
  { market: 'a share', symbolId: usStock, period: 'M5', openedAt: 33.2, openingTime: 33.5, volumes: [0, 5000] },
  { market: 'gold', symbolId: gold, period: 'M5', openedAt: 17.1, openingTime: 18, volumes: [0] },
  { market: 'gold', symbolId: gold, period: 'M5', openedAt: 17.8, openingTime: 18, volumes: [0] },
])(
  'quotes before the opening don’t change the last $period bar of $market: chart opened at hour $openedAt',
  async ({ symbolId, period, openedAt, openingTime, volumes }) => {
    // Shortly before the opening, the volume of the day has already begun at 0 again.
    changeBars(({ vol }) => ({ vol: openingTime - openedAt < 0.5 ? 0 : vol }))
    await openChartAt(monday + openedAt * hour, page, symbolId, period)
    vi.setSystemTime(monday + openingTime * hour - 5 * minute)
    const price = 1.02 * Number(quoteAt(Date.now()).close)
    for (const volume of volumes) sendQuote(price, volume)
    await expectBarsOfService()
  },
)

test('a price from before the opening stays in the price scale when the bars are loaded again', async () => {
  await openChartAt(monday + 33.2 * hour, page, usStock, 'M5')
  sendQuote(1.02 * Number(quoteAt(Date.now()).close), 0)
  await reload()
  expect(currentPanel()?._newPrice_obj.isInBreak).toBe(true)
})

test.each([
  { period: 'M1', openedAt: 33.2, auctionVolume: 5000, volumeBefore: 0 },
  { period: 'M15', openedAt: 33.2, auctionVolume: 200, volumeBefore: 200 },
  { period: 'H8', openedAt: 15.9, auctionVolume: 0, volumeBefore: 0 },
])(
  'the first $period bar after an opening has its own volume, even if the first trades were missed',
  async ({ period, openedAt, auctionVolume, volumeBefore }) => {
    const openingTime = monday + 33.5 * hour
    changeBars(({ vol, vt }) =>
      Date.now() < openingTime
        ? { vol: volumeBefore }
        : { vol: vol! + auctionVolume, vt: [vt![0] + auctionVolume, ...vt!.slice(1)] },
    )
    await openChartAt(monday + openedAt * hour, page, usStock, period)
    vi.setSystemTime(openingTime)
    for (let seconds = 0; seconds < 5; seconds++) {
      await vi.advanceTimersByTimeAsync(1000)
      const quote = quoteAt(Date.now())
      useVarietyStore().updateStock({ ...quote, vol: quote.vol + auctionVolume }, { isTick: true })
    }
    const newestVolume = () => panelPointsMap[currentPanel()!.name][0].v
    const volume = newestVolume()
    await reload()
    expect(volume).toBe(newestVolume())
  },
)

test('the newest bar of a market without a central volume has its own volume if the service counts ticks', async () => {
  changeBars(({ vol }) => ({ vol: 0, volTick: vol }))
  await openChartAt(monday + 11 * hour, page, gold, 'M1')
  await sendTicks(5)
  await expectBarsOfService()
})

test('a bar that the service has opened for a trade with a wrong time doesn’t appear on the chart', async () => {
  await openChartAt(monday + 11 * hour, page, gold, 'M1')
  const columnNames = ['t', 'te', 'o', 'h', 'l', 'c', 'vt', 'to'] as const
  changeBars((columns) => {
    const wrongBar = { ...columns, t: [columns.t[0] + 7200], te: [columns.te[0] + 7200] }
    return Object.fromEntries(columnNames.map((name) => [name, [wrongBar[name]![0], ...columns[name]!]]))
  })
  await wakeUpAt(monday + 12 * hour)
  vi.mocked(quotesApi.getOrvKLineData).mockImplementation(loadMockBars)
  await expectBarsOfService()
})

test('a phone whose clock is behind loads the newest bars, even if it has received no current quote yet', async () => {
  await openChartAt(monday + 11 * hour, page, gold, 'M1')
  const clockLag = 4 * minute
  const addLag = (time: number) => time + clockLag / 1000
  changeBars(({ t, te }) => ({ t: t.map(addLag), te: te.map(addLag) }))
  eventBus.emit('tick_socket_opened')
  await vi.advanceTimersByTimeAsync(3000)
  expect(panelPointsMap[currentPanel()!.name][0].t).toBe(monday + 11 * hour + clockLag)
})
