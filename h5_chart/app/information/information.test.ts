/*
 * Checks the texts, colours and time ranges that the information screens derive from the record of
 * a symbol or an event. Most tests pass a small record straight to a formatting function, so a
 * field left out of it stands for a missing value. The dividend test mounts `eventList` instead
 * and reads its request from a spy, so the store, the panel and the spy must be in place before
 * mounting.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createApp, h } from 'vue'
import type { TradingSession } from '../../webchart/state/records'
import { addPanel, clearCharts } from '../../webchart/testing/fixtures'
import { quotesApi } from '../net/quotesApi'
import type { Stock } from '../records'
import { useChartStore } from '../stores/chart'
import {
  commissionText,
  contractSections,
  marginRateRows,
  orderRightsText,
  tradeRightsText,
  tradingHoursTables,
} from './contract'
import eventList from './eventList.vue'
import { EventListType, eventTimeText } from './events'
import { performanceCells } from './performance'

test('the trading rights and order types in a bit mask are listed by name', () => {
  // A full mask has one summary name: 7 is 1 + 2 + 4, while 3 lists the names of its two bits. An
  // empty mask gives a word here, but an empty text for order types.
  expect([7, 3, 0].map(tradeRightsText)).toEqual(['Full Access', 'Long Only, Short Only', 'Disabled'])
  expect([127, 5, 0].map(orderRightsText)).toEqual(['All Type', 'Market, Stop', ''])
})

// The fraction 0.001 becomes 0.1% in mode 3, whereas 3 stays a number of points in mode 2. A rule
// without a minimum omits that part.
test.each([
  [
    { commissionsMode: 3, commissionsTiming: 2, commissions: 0.001, minCommissions: 5, minCommissionsCurrency: 'USD' },
    '0.1%, minimum 5 USD/order, charged at close',
  ],
  [{ commissionsMode: 2, commissionsTiming: 3, commissions: 3 }, '3 Points/lot, charged at open and close'],
  [{ commissionsTiming: 9 }, ''],
])('a commission rule is described in words: %j', (rule, text) => {
  expect(commissionText(rule)).toBe(text)
})

test('contract terms are shown with readable values', () => {
  const commissionsConf = [1, 2].map((commissions) => ({ commissions }))
  const amounts = { swapLong: -7.5, swapShort: 2.1, initialMargin: 1000, maintenanceMargin: 500 }
  // JavaScript itself writes 1e-7 with an exponent, so this step proves that the volume is written
  // out in decimals.
  const lots = { dispMinVolume: 0.01, dispMaxVolume: 50, volumeStep: 1e-7 }
  const tick = { digits: 5, tickSize: 0.00001, tickPrice: 1 }
  const stock = { spread: 2, swapStatus: 1, swapType: 4, commissionsConf, ...tick, ...lots, ...amounts }
  const sections = contractSections(stock, { isReplay: false, depositCurrency: 'EUR' })
  const valueOfRow = (label: string) => sections.flatMap(({ rows }) => rows).find((row) => row.label === label)?.value
  expect(['Spread', 'Swap Type'].map(valueOfRow)).toEqual(['Fixed', 'EUR'])
  expect(['Minimal Volume', 'Maximal Volume', 'Volume Step'].map(valueOfRow)).toEqual(['0.01', '50', '0.0000001'])
  expect(['Tick Size', 'Tick Price'].map(valueOfRow)).toEqual(['0.00001', '1.00'])
  const amountLabels = ['Swap Long', 'Swap Short', 'Initial Margin', 'Maintenance Margin']
  expect(amountLabels.map(valueOfRow)).toEqual(['-7.5', '2.1', '1000.00', '500.00'])
  // The rows come in the reverse order of `commissionsConf`.
  expect(sections.find(({ title }) => title === 'Commission')?.rows.map(({ value }) => value[0])).toEqual(['2', '1'])
})

test('contract terms are shown only in the sections that apply to the symbol', () => {
  const titles = (account: { isReplay: boolean }) => contractSections({}, account).map(({ title }) => title)
  expect([titles({ isReplay: false }).length, titles({ isReplay: true }).at(-1)]).toEqual([4, 'Commission'])
})

test('trading hours have a column for each kind of session of the symbol', () => {
  // Times are numbers whose last two digits are the minutes: 930 is 9:30. Sunday has no entry, so
  // its cell is a dash text.
  const day = { trade: [{ open: 930, close: 1600 }] }
  const [hours, ...otherTables] = tradingHoursTables({
    timezone: 'New York',
    tradeSessions: JSON.stringify({ monday: day }),
  })
  expect(hours.columns.map(({ name, days }) => [name, days[0], days[1]])).toEqual([
    ['Time', 'Sun', 'Mon'],
    ['Trade', '---', '9:30 - 16:00'],
  ])
  expect(otherTables).toEqual([])
})

test('missing margin rates are shown as --', () => {
  // `maintenanceBuy` is left out, while `initBuy` is a real zero: only the former may become `--`.
  const limit = { initBuy: 0, initSell: 1, maintenanceSell: 0.5 }
  expect(marginRateRows({ limit }).slice(2, 4)).toEqual([
    ['Buy Limit', '0', '--'],
    ['Sell Limit', '1', '0.5'],
  ])
})

test('events with a time are shown in the chart’s time zone, events with only a date in that of their exchange', () => {
  const [newYork, tokyo] = [-5, 9]
  // Months count from 0, so this is 4 March, 15:00 UTC: midnight on 5 March in Tokyo (+9), but
  // 10:00 on 4 March at -5.
  const tokyoMidnight = Date.UTC(2024, 2, 4, 15)
  const { CALENDAR, DIVIDEND, SPLIT, REPORT } = EventListType
  const times = {
    releasedDate: tokyoMidnight,
    exDividendDate: tokyoMidnight,
    executionTime: tokyoMidnight,
    time: tokyoMidnight,
  }
  const timeText = (type: number, timezone = tokyo) => eventTimeText({ ...times, timezone }, type, newYork)
  expect(timeText(CALENDAR)).toBe('Mar 04, 2024 10:00:00')
  expect([DIVIDEND, SPLIT, REPORT].map((type) => timeText(type))).toEqual(Array(3).fill('Mar 05, 2024 (UTC+09:00)'))
  // At +5:30 the same moment is 20:30 on 4 March, so the date falls back by a day.
  expect(timeText(DIVIDEND, 5.5)).toBe('Mar 04, 2024 (UTC+05:30)')
})

test('the list of a dividend that is marked in summer covers its whole day at the exchange', async () => {
  setActivePinia(createPinia())
  const getEvents = vi.spyOn(quotesApi, 'getEventItemByTime').mockResolvedValue({ list: [], nextPage: false })
  useChartStore().panelData.panelName = 'main'
  // `utc` holds the winter offset, but New York is at -4 in July. With -5 the range would start at
  // 01:00 local time instead of midnight.
  const session = { timezone: 'America/New_York', utc: -5 } as TradingSession
  addPanel('main', [], { trading_session: session })
  const times = { sTime: Date.parse('2026-07-15T10:30-04:00'), eTime: Date.parse('2026-07-15T11:30-04:00') }
  const mark = { type: EventListType.DIVIDEND, ...times }
  const app = createApp(() => h(eventList, { show: true, mark }))
  app.mount(document.createElement('div'))
  // Registered before the assertion, so that the app and the chart are also removed if it fails.
  onTestFinished(() => {
    app.unmount()
    clearCharts()
  })
  const [{ startTime, endTime }] = getEvents.mock.lastCall!
  expect([startTime, endTime]).toEqual(['2026-07-15T00:00-04:00', '2026-07-15T23:59:59-04:00'].map(Date.parse))
})

test('the highest and lowest price of a year include the latest price, and the high and low of the day', () => {
  const yearPrices = { digits: 0, price52WeekHigh: 50, price52WeekLow: 30 }
  const extremes = (today: Stock) =>
    performanceCells({}, { ...yearPrices, ...today })
      .slice(6, 8)
      .map(({ value }) => value)
  expect(extremes({ close: 40, high: 60, low: 20 })).toEqual(['60', '20'])
  // An empty high and a zero low count as missing and fall back to the year's values: max(50, 60,
  // 50) is 60 and min(30, 60, 30) is 30. Taken literally, the zero would become the lowest price.
  expect(extremes({ close: 60, high: '', low: 0 })).toEqual(['60', '30'])
})

test('the performance of a symbol shows a change of zero as +0.00%, and a missing change as --', () => {
  // The latest price of 1.2 exceeds the year's high of 1.1, so it replaces it in the seventh cell.
  const stock = { digits: 4, close: 1.2, price52WeekHigh: 1.1, price52WeekLow: 0.9 }
  const cells = performanceCells({ day5: 0.01234, mon1: -0.005, mon6: 0, maxDrawDown: 0.35 }, stock)
  expect(cells.map(({ value, colour }) => [value, colour])).toEqual([
    ['+1.23%', 'rise-color'],
    ['-0.50%', 'fall-color'],
    ['+0.00%', undefined],
    ['--', undefined],
    ['--', undefined],
    ['--', undefined],
    ['1.2000', undefined],
    ['0.9000', undefined],
    ['35.00%', 'fall-color'],
  ])
})
