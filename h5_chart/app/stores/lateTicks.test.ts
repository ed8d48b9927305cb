/**
 * Ticks that are older than the newest bar. The chart must only reload if a tick with a wrong time has moved it ahead,
 * because a reload moves the view and cancels a drawing in progress.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ticksBetween } from '../../../standin/market/market'
import { symbolById } from '../../../standin/market/symbols'
import { quoteOf } from '../../../standin/services/quotes'
import { panelPointsMap } from '../../webchart/engine'
import { clearCharts } from '../../webchart/testing/fixtures'
import { eventBus } from '../eventBus'
import { quotesApi } from '../net/quotesApi'
import type { SnapshotRecord } from '../records'
import { PeriodUnit } from '../tables/periods'
import { openChartAt, quoteAt, sendTicks, startLivePage } from '../testing/livePage'
import { currentPanel, useChartStore } from './chart'
import { useVarietyStore } from './variety'

const [minute, hour] = [60_000, 3_600_000]
const gold = '5625'
const usStock = '5801'
/** Morning in New York, on a Wednesday. */
const morning = Date.UTC(2026, 2, 18, 14)
/** Half an hour after the gold market has opened for Thursday. */
const evening = Date.UTC(2026, 2, 18, 22, 30)

let page: ReturnType<typeof startLivePage>
const onReload = vi.fn()
/**
 * Moves the fake clock and runs the timers that fall due. The async variant also lets promises
 * settle between timers, which the mocked requests need.
 */
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

beforeAll(() => {
  page = startLivePage(morning)
})
afterAll(() => {
  eventBus.off('reloadChart', onReload)
  clearCharts()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/**
 * Each case opens its chart here. The listener of the case before goes first, and the new one
 * comes only once the chart is open, so a reload during opening isn't counted.
 */
async function openChart(symbolId: string, period: string, time: number): Promise<void> {
  eventBus.off('reloadChart', onReload)
  await openChartAt(time, page, symbolId, period)
  onReload.mockClear()
  eventBus.on('reloadChart', onReload)
}

/**
 * The bars are stored newest first. This is the bar itself, not a copy, and a panel must be open.
 */
const newestBar = () => panelPointsMap[currentPanel()!.name][0]

/** Sends the latest tick. Its time is wrong by `timeError` ms. */
function tick(timeError = 0): void {
  const quote = quoteAt(Date.now())
  useVarietyStore().updateStock({ ...quote, time: quote.time + timeError }, { isTick: true })
}

test.each([
  {
    situation: 'on the evening before a trading day whose D1 bar begins at midnight, but this bar follows the price',
    async sendLateTicks() {
      // Taken before the mock is replaced: the replacement calls it, and would otherwise call
      // itself without end.
      const request = vi.mocked(quotesApi.getOrvKLineData)
      const respond = request.getMockImplementation()!
      request.mockImplementation(async (body, signal) => {
        const columns = await respond(body, signal)
        const isDaily = body.peiod === PeriodUnit.day
        // The stand-in's own bars begin at 18:00.
        return isDaily ? { ...columns, t: columns.t.map((start) => start + (6 * hour) / 1000) } : columns
      })
      // The start times are in seconds, so the shift is 6 * 3,600,000 / 1000 = 21,600, from 18:00
      // to midnight. The previous answer returns after opening, so that later cases get unshifted
      // bars.
      await openChart(gold, 'D1', evening)
      request.mockImplementation(respond)
      await sendTicks(30)
      // The bar starts after the present, so each tick is older than its start, yet the close must
      // follow the price.
      expect(newestBar().t, 'the start of the newest bar').toBeGreaterThan(Date.now())
      expect(newestBar().c).toBe(Number(useVarietyStore().stock.close))
    },
  },
  {
    situation: 'if all ticks are delayed',
    async sendLateTicks() {
      await openChart(gold, 'M1', morning)
      // 90 s is longer than an M1 bar: a tick sent at 14:00:20 is dated 13:58:50, before the
      // newest bar.
      await sendTicks(30, 90_000)
    },
  },
  {
    situation: 'if the service repeats an old tick after a reconnect',
    async sendLateTicks() {
      await openChart(gold, 'M1', morning)
      tick()
      const lastQuote = quoteAt(Date.now())
      await wait(2 * minute)
      // The old price with the present time, in whole seconds. It makes the repeated quote below
      // more than two minutes older than the newest data. The answer must be queued before the
      // reconnect is announced.
      const snapshot = { ...lastQuote, time: Math.floor(Date.now() / 1000) } as unknown as SnapshotRecord
      vi.mocked(quotesApi.getSnapshotByIds).mockResolvedValueOnce([snapshot])
      eventBus.emit('tick_socket_opened')
      await wait(3000)
      useVarietyStore().updateStock(lastQuote, { isTick: true })
    },
  },
  {
    situation: 'if the ticks of a pause arrive all at once',
    async sendLateTicks() {
      await openChart(gold, 'Tick', morning)
      await sendTicks(5)
      const pauseStart = Date.now()
      await wait(20_000)
      eventBus.emit('tick_socket_opened')
      await wait(2000)
      const symbol = symbolById(gold)!
      // The trades of the 22 s since the pause began, each with its own time, while the clock
      // stands still.
      for (const trade of ticksBetween(symbol, pauseStart, Date.now())) {
        useVarietyStore().updateStock({ ...quoteOf(symbol, trade), time: trade.time }, { isTick: true })
      }
    },
  },
  {
    situation: 'if only some ticks arrive in time, also after a quiet minute',
    async sendLateTicks() {
      await openChart(gold, 'Tick', morning)
      await sendTicks(1)
      await wait(minute)
      // 80 s exceeds the quiet minute, so this tick is dated before the one that preceded the
      // pause.
      await sendTicks(1, 80_000)
      for (let i = 0; i < 3; i++) {
        await sendTicks(1)
        // With one tick a second, the nine are dated from 8 s before the punctual tick up to its
        // own second, so none is newer.
        await sendTicks(9, 9000)
      }
    },
  },
])('late ticks don’t reload the chart $situation', async ({ sendLateTicks }) => {
  await sendLateTicks()
  expect(onReload).not.toHaveBeenCalled()
})

test('a repeated tick of the day before doesn’t change the D1 bar', async () => {
  await openChart(usStock, 'D1', morning)
  tick()
  // Copied, because a bar that is changed in place would equal itself.
  const bar = { ...newestBar() }
  useVarietyStore().updateStock(quoteAt(morning - 12 * hour), { isTick: true })
  expect(newestBar()).toEqual(bar)
})

/** Expects that the newest bar contains the latest tick. */
function expectMovingCandles(): void {
  const { time, close } = useVarietyStore().stock
  const { t, te, c } = newestBar()
  // The start belongs to the bar, its end to the next one. The quote's fields may be texts, hence
  // the conversions.
  expect(t).toBeLessThanOrEqual(Number(time))
  expect(te).toBeGreaterThan(Number(time))
  expect(c).toBe(Number(close))
}

test.each([
  { period: 'Tick', timeError: 15_000 },
  { period: 'M1', timeError: 3 * minute },
  { period: 'D1', timeError: 24 * hour },
  { period: 'W1', timeError: 7 * 24 * hour },
])(
  'the candles of $period move again within ten seconds after a second tick with a wrong time',
  async ({ period, timeError }) => {
    await openChart(gold, period, morning)
    tick()
    tick(timeError)
    await sendTicks(6)
    expect(useChartStore().panelData.loading, 'when the second wrong tick arrives').toBe(true)
    // This one comes while the bars are loading, so the reload itself must cope with a wrong time.
    tick(timeError)
    await sendTicks(10)
    expectMovingCandles()
  },
)

test('a tick with a wrong time after the close doesn’t keep the chart from opening the D1 bar of the next day', async () => {
  const closingTime = Date.UTC(2026, 2, 18, 20)
  await openChart(usStock, 'D1', closingTime - 10_000)
  tick()
  // Dated about 22:00 UTC on Thursday, later than the opening to which the clock jumps next.
  tick(26 * hour)
  // 20:00 plus 17.5 hours is 13:30 UTC, 9:30 in New York. Setting the time fires none of the
  // timers in between.
  vi.setSystemTime(closingTime + 17.5 * hour)
  await sendTicks(10)
  expectMovingCandles()
})

test('the candles move again after a tick with a wrong time, although the connection breaks every four seconds', async () => {
  await openChart(gold, 'M1', morning)
  tick()
  tick(10 * minute)
  for (let i = 0; i < 3; i++) {
    await sendTicks(4)
    eventBus.emit('tick_socket_opened')
  }
  await sendTicks(2)
  expectMovingCandles()
})
