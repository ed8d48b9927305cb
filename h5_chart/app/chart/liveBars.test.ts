/** Whatever the market, the period and the clocks do: bars that live ticks have made are those that a reload brings. */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { Clock } from '../../../standin/clock'
import { dayLength, type Hours, isTradingDay, openTimesOf } from '../../../standin/market/hours'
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
import { Terms } from '../stores/panelData'
import { useVarietyStore } from '../stores/variety'
import { clearBars, useKLineLoader } from './historyLoader'

afterEach(() => {
  vi.restoreAllMocks()
  clearCharts()
})

/** A chart of the symbol, and what loads it anew as it would at some time. */
function openChart(symbol: MarketSymbol, period: string) {
  const clock = new Clock(0, 0)
  const answer = (path: string, body: unknown) => barCalls[path]({ body, clock } as Call)
  vi.spyOn(quotesApi, 'getOrvKLineData').mockImplementation(
    async (request) => answer('POST /quotes/quoteData/postOrvKline', request) as KLineColumns,
  )
  vi.spyOn(quotesApi, 'getCustomIntervalKline').mockImplementation(
    async (request) => answer('POST /quotes/customCycle/getCustomIntervalKlineByTime', request) as CustomKLineColumns,
  )
  setActivePinia(createPinia())
  const stock = { symbolId: symbol.id }
  addPanel('main', [], { period, stock })
  const chart = useChartStore()
  Object.assign(chart.panelData, { panelName: 'main', init: true, terms: Terms.known })
  chart.setPeriod(period)
  const variety = useVarietyStore()
  variety.stock = stock
  const { tradeSessions, zoneId, timezone, dst, quotesCrossDay } = contractOf(symbol)
  variety.setTradingSession({ tradeSessions, zoneId, timezone, dst, quotesCrossDay })
  const { getStockData } = useKLineLoader()

  return async function reload(time: number): Promise<KLinePoint[]> {
    clock.set(time)
    chart.leadTo({ time })
    clearBars()
    await getStockData()
    return panelPointsMap.main
  }
}

const [minute, hour] = [60_000, 3_600_000]
const periods = {
  M1: minute,
  M30: 30 * minute,
  H3: 3 * hour,
  H4: 4 * hour,
  D1: dayLength,
  W1: 7 * dayLength,
  MN1: 30 * dayLength,
}

/** The real times of all sessions from one day to another. */
const sessionsBetween = (hours: Hours, from: number, until: number) =>
  Array.from({ length: Math.ceil((until - from) / dayLength) + 3 }, (_, i) => Math.floor(from / dayLength) - 1 + i)
    .filter((day) => isTradingDay(hours, day))
    .flatMap((day) => openTimesOf(hours, day))

/** The ticks around every border of a session and of a bar: those in between would change no more than highs and lows. */
function trade(symbol: MarketSymbol, from: number, until: number, bars: readonly KLinePoint[]): void {
  const borders = sessionsBetween(symbol.hours, from, until).flatMap(({ start, end }) => [start, end])
  const times = new Set([...borders, ...bars.flatMap(({ t, te }) => [t, te]), until])
  let done = from
  for (const time of [...times].sort((a, b) => a - b)) {
    const end = Math.min(time + 1000, until)
    if (end <= done) continue
    for (const tick of ticksBetween(symbol, Math.max(time - 1000, done), end)) {
      set_webchart_panel_newPriceData(tickFields(symbol, tick), 'main', true)
    }
    done = end
  }
}

const markets = [...new Map(symbols.filter(({ state }) => !state).map((symbol) => [symbol.hours, symbol])).values()]

test.each(markets)(
  '$code: live bars are those of a reload, over the weekends on which clocks change',
  async (symbol) => {
    for (const [period, length] of Object.entries(periods)) {
      const reload = openChart(symbol, period)
      for (const sunday of ['2026-03-08', '2026-11-01']) {
        const midnight = Date.parse(sunday)
        const sessions = sessionsBetween(symbol.hours, midnight - 4 * dayLength, midnight + 4 * dayLength)
        const next = sessions.findIndex(({ start }) => start > midnight)
        const from = sessions[next - 1].end - 1.5 * length
        const until = sessions[next].start + 1.5 * length
        const shown = (bars: readonly KLinePoint[]) =>
          bars.filter(({ te }) => te > from).map(({ t, o, c, v }) => ({ start: new Date(t).toISOString(), o, c, v }))
        const wanted = [...(await reload(until))]
        await reload(from)
        trade(symbol, from, until, wanted)
        expect(shown(panelPointsMap.main), period).toEqual(shown(wanted))
      }
      clearCharts()
    }
  },
)
