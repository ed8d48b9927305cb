/**
 * Bars that are created by live ticks must equal reloaded ones, for all markets and periods, and also when the clocks
 * change to or from summer time.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { Clock } from '../../../standin/clock'
import { dayMs, type Hours, isTradingDay, sessionTimesOf } from '../../../standin/market/hours'
import { ticksBetween } from '../../../standin/market/market'
import { type MarketSymbol, symbols } from '../../../standin/market/symbols'
import { barCalls } from '../../../standin/services/bars'
import type { Call } from '../../../standin/services/calls'
import { contractOf } from '../../../standin/services/contracts'
import { tickFields } from '../../../standin/services/quotes'
import { type KLinePoint, panelPointsMap, set_webchart_panel_newPriceData } from '../../webchart/engine'
import { addPanel, clearCharts } from '../../webchart/testing/fixtures'
import { quotesApi } from '../net/quotesApi'
import type { CustomKLineColumns, KLineColumns } from '../records'
import { useChartStore } from '../stores/chart'
import { TermsState } from '../stores/panelData'
import { useVarietyStore } from '../stores/variety'
import { clearBars, useKLineLoader } from './historyLoader'

afterEach(() => {
  vi.restoreAllMocks()
  clearCharts()
})

/** Opens a chart of the symbol. Returns a function that reloads its bars as they were at a certain time. */
function openChart(symbol: MarketSymbol, period: string) {
  // The mocked requests and `reload` share this clock. When `reload` sets it, the services answer
  // as they would at that time.
  const clock = new Clock(0, 0)
  // Calls the handler of the service directly, without a network. The handler gets only the body
  // and the clock, hence the cast.
  const respond = (path: string, body: unknown) => barCalls[path]({ body, clock } as Call)
  vi.spyOn(quotesApi, 'getOrvKLineData').mockImplementation(
    async (request) => respond('POST /quotes/quoteData/postOrvKline', request) as KLineColumns,
  )
  vi.spyOn(quotesApi, 'getCustomIntervalKline').mockImplementation(
    async (request) => respond('POST /quotes/customCycle/getCustomIntervalKlineByTime', request) as CustomKLineColumns,
  )
  setActivePinia(createPinia())
  const stock = { symbolId: symbol.id }
  addPanel('main', [], { period, stock })
  const chart = useChartStore()
  Object.assign(chart.panelData, { panelName: 'main', init: true, contractTerms: TermsState.known })
  chart.setPeriod(period)
  const symbolStore = useVarietyStore()
  symbolStore.stock = stock
  // The chart needs the sessions, time zone and summer time rules to decide where a tick opens a
  // new bar. They come from the same symbol that makes the ticks.
  const { tradeSessions, zoneId, timezone, dst, quotesCrossDay } = contractOf(symbol)
  symbolStore.setTradingSession({ tradeSessions, zoneId, timezone, dst, quotesCrossDay })
  const { getStockData } = useKLineLoader()

  return async function reload(time: number): Promise<KLinePoint[]> {
    clock.set(time)
    // The loading state and the old bars must be reset before the request. Otherwise bars of an
    // earlier call could remain and hide a difference.
    chart.resetLoading({ time })
    clearBars()
    await getStockData()
    // This is the chart's own array, not a copy. Callers that need the bars after the next change
    // must copy them.
    return panelPointsMap.main
  }
}

const [minute, hour] = [60_000, 3_600_000]
const periods = {
  M1: minute,
  M30: 30 * minute,
  H3: 3 * hour,
  H4: 4 * hour,
  D1: dayMs,
  W1: 7 * dayMs,
  MN1: 30 * dayMs,
}

/** Returns the start and end of each session between two times, and of some sessions before and after. */
const sessionsBetween = (hours: Hours, from: number, until: number) =>
  Array.from({ length: Math.ceil((until - from) / dayMs) + 3 }, (_, i) => Math.floor(from / dayMs) - 1 + i)
    .filter((day) => isTradingDay(hours, day))
    .flatMap((day) => sessionTimesOf(hours, day))

/**
 * Sends the ticks around the start and end of each session and bar. The ticks in between would
 * only change highs and lows.
 */
function sendTicks(symbol: MarketSymbol, from: number, until: number, bars: readonly KLinePoint[]): void {
  const sessionEnds = sessionsBetween(symbol.hours, from, until).flatMap(({ start, end }) => [start, end])
  // The set removes duplicates, because the end of a bar is often the start of the next one.
  // `until` is included so that the last ticks set the close of the unfinished bar.
  const times = new Set([...sessionEnds, ...bars.flatMap(({ t, te }) => [t, te]), until])
  // Prevents ticks from being sent twice when the spans around two times overlap. For the times
  // 10,000 and 11,000, the spans are 9,000 to 11,000 and then only 11,000 to 12,000.
  let sentUntil = from
  for (const time of [...times].sort((a, b) => a - b)) {
    const end = Math.min(time + 1000, until)
    // Also skips times that are more than a second before `from` or after `until`.
    if (end <= sentUntil) continue
    for (const tick of ticksBetween(symbol, Math.max(time - 1000, sentUntil), end)) {
      set_webchart_panel_newPriceData(tickFields(symbol, tick), 'main', true)
    }
    sentUntil = end
  }
}

/**
 * Keeps one symbol for each set of trading hours, the last one in the list, because equal hours
 * lead to equal bar limits.
 */
const markets = [...new Map(symbols.filter(({ state }) => !state).map((symbol) => [symbol.hours, symbol])).values()]

test.each(markets)(
  'live bars of $code equal reloaded ones, also on weekends when the clocks change',
  async (symbol) => {
    for (const [period, length] of Object.entries(periods)) {
      const reload = openChart(symbol, period)
      // On these Sundays, summer time begins and ends in the United States.
      for (const sunday of ['2026-03-08', '2026-11-01']) {
        const midnight = Date.parse(sunday)
        // Four days on each side make sure that there is a session before and after the Sunday,
        // even with a long weekend break.
        const sessions = sessionsBetween(symbol.hours, midnight - 4 * dayMs, midnight + 4 * dayMs)
        const nextIndex = sessions.findIndex(({ start }) => start > midnight)
        // One and a half bars before the break and after it, so that bars are unfinished at both
        // ends. For H4, the ticks begin six hours before the end of one session and stop six hours
        // after the start of the next.
        const from = sessions[nextIndex - 1].end - 1.5 * length
        const until = sessions[nextIndex].start + 1.5 * length
        // Highs and lows are left out, because `sendTicks` skips the ticks that would set them.
        // Bars that end by `from` are left out too, as no tick can change them.
        const summarize = (bars: readonly KLinePoint[]) =>
          bars.filter(({ te }) => te > from).map(({ t, o, c, v }) => ({ start: new Date(t).toISOString(), o, c, v }))
        // The expected bars are loaded first, because `sendTicks` needs their times. They are
        // copied, since the second reload clears the chart and takes it back to `from`.
        const reloadedBars = [...(await reload(until))]
        await reload(from)
        sendTicks(symbol, from, until, reloadedBars)
        expect(summarize(panelPointsMap.main), period).toEqual(summarize(reloadedBars))
      }
      clearCharts()
    }
  },
)
