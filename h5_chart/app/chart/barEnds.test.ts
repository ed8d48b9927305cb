import { afterEach, expect, test } from 'vitest'
import { webChartSetTradingSession, webchartSetOriginTradingHourByTL } from '../../webchart/engine'
import { addPanel, clearCharts } from '../../webchart/testing/fixtures'
import { defaultPeriods, PeriodUnit, parsePeriodName } from '../tables/periods'
import { adjustCustomBarEnd, createdEndTime } from './barEnds'

afterEach(clearCharts)

/** Opens a chart with trading from Monday to Friday, a lunch break and no summer time. */
function openStockChart(hasTradingDays = true): void {
  addPanel('main')
  const day = [
    { open: 930, close: 1130 },
    { open: 1300, close: 1500 },
  ]
  const week = Array.from({ length: 7 }, (_, weekday) => (hasTradingDays && weekday > 0 && weekday < 6 ? day : []))
  const noPricing = week.map(() => [])
  webChartSetTradingSession('main', week, noPricing, 8, 'Asia/Shanghai', false)
}
const seconds = (text: string) => Date.parse(`${text}+08:00`) / 1000
const textOf = (time: number) => new Date((time + 8 * 3600) * 1000).toISOString().slice(0, 16)

test.each([
  ['H1', '2024-03-08T10:30', '2024-03-08T11:30'],
  ['D1', '2024-03-08T09:30', '2024-03-08T15:00'],
  ['W1', '2024-03-04T09:30', '2024-03-08T15:00'],
  ['MN1', '2024-03-01T09:30', '2024-03-29T15:00'],
])('a %s bar that starts at %s ends at %s', (name, start, end) => {
  openStockChart()
  expect(textOf(createdEndTime(seconds(start), parsePeriodName(name)!, 'main'))).toBe(end)
})

test('the newest bar of a user-made period ends with the last of its trading days, even if that day is still to come; a symbol without trading days causes no error', () => {
  openStockChart()
  const D3 = parsePeriodName('D3')!
  const [friday, later] = [seconds('2024-03-08T15:00'), seconds('2024-03-08T16:00')]
  expect(textOf(adjustCustomBarEnd(friday, 1, later, true, D3, 'main'))).toBe('2024-03-12T15:00')
  expect(textOf(adjustCustomBarEnd(friday, 3, later, true, D3, 'main'))).toBe('2024-03-08T15:00')
  clearCharts()
  openStockChart(false)
  expect(adjustCustomBarEnd(friday, 1, later, true, D3, 'main')).toBeGreaterThanOrEqual(friday)
  expect(adjustCustomBarEnd(friday, 1, later, true, D3, 'gone')).toBe(friday)
})

const weekdays = [1, 2, 3, 4, 5]
const markets = {
  stock: {
    zone: 'Asia/Shanghai',
    utc: 8,
    days: weekdays,
    sessions: [
      { open: 930, close: 1130 },
      { open: 1300, close: 1500 },
    ],
  },
  // The trading day begins on the previous evening.
  metal: {
    zone: 'America/New_York',
    utc: -5,
    days: weekdays,
    sessions: [
      { open: 1800, close: 2400 },
      { open: 0, close: 1700 },
    ],
  },
  'around-the-clock symbol': { zone: 'UTC', utc: 0, days: [0, ...weekdays, 6], sessions: [{ open: 0, close: 2400 }] },
}

function openMarket(name: keyof typeof markets): void {
  const { zone, utc, days, sessions } = markets[name]
  addPanel('main')
  const trade = Array.from({ length: 7 }, (_, weekday) => (days.includes(weekday) ? sessions : []))
  webChartSetTradingSession('main', trade, [], utc, zone, true)
  if (name === 'metal') webchartSetOriginTradingHourByTL({ panelName: 'main', diff: true, trade })
}

/**
 * Returns the end of the newest bar of a period. The bar has data for only one unit so far, such as the first day of a
 * bar of five days. `lastUnit` is the time that the service returns for this unit: the end for user-made periods below
 * one day, and otherwise the start.
 */
function endOfNewest(name: string, lastUnit: string, today: string): string {
  const [t, beginTime] = [lastUnit, today].map((text) => Date.parse(`${text}Z`) / 1000)
  const period = parsePeriodName(name)!
  const end = period.delete
    ? adjustCustomBarEnd(t, 1, beginTime, true, period, 'main')
    : createdEndTime(t, period, 'main')
  // A close at midnight is returned as the last second of the day, so this adds one second.
  return new Date(end * 1000 + 1000).toISOString().slice(0, 16)
}

// The last trading day of the year also ends its week and its month.
test.each<[keyof typeof markets, Record<'close' | 'minuteBefore' | 'day' | 'week' | 'month', string>]>([
  [
    'stock',
    {
      close: '2027-12-31T07:00',
      minuteBefore: '2027-12-31T06:59',
      day: '2027-12-31T01:30',
      week: '2027-12-26T16:00',
      month: '2027-11-30T16:00',
    },
  ],
  [
    'metal',
    {
      close: '2027-12-31T22:00',
      minuteBefore: '2027-12-31T21:59',
      day: '2027-12-30T23:00',
      week: '2027-12-26T23:00',
      month: '2027-11-30T23:00',
    },
  ],
  [
    'around-the-clock symbol',
    {
      close: '2029-01-01T00:00',
      minuteBefore: '2028-12-31T23:59',
      day: '2028-12-31T00:00',
      week: '2028-12-25T00:00',
      month: '2028-12-01T00:00',
    },
  ],
])('at the end of a year, the newest bars of all periods end with the same trading day (%s)', (market, times) => {
  openMarket(market)
  const starts: Readonly<Record<number, string>> = {
    [PeriodUnit.day]: times.day,
    [PeriodUnit.week]: times.week,
    [PeriodUnit.month]: times.month,
  }
  const names = [...defaultPeriods.map(({ name }) => name), 'H12', 'D2', 'D5', 'W2', 'W5']
  const ends = names
    .map((name) => parsePeriodName(name)!)
    .filter(({ peiod }) => peiod >= PeriodUnit.min)
    .map(({ name, peiod }) => [name, endOfNewest(name, starts[peiod] ?? times.minuteBefore, times.day)])
  expect(ends.filter(([, end]) => end !== times.close)).toEqual([])
})

test.each<[string, keyof typeof markets, string, string, string, string]>([
  ['continues after a break', 'stock', 'H3', '2026-03-18T02:30', '2026-03-18T01:30', '2026-03-18T06:00'],
  ['ends by summer time', 'metal', 'MN3', '2025-12-31T23:00', '2026-01-05T23:00', '2026-03-31T21:00'],
  ['ends by winter time', 'metal', 'MN6', '2026-06-30T22:00', '2026-07-05T22:00', '2026-12-31T22:00'],
  ['ends with a complete week', 'stock', 'W5', '2026-12-20T16:00', '2026-12-22T01:30', '2027-01-01T07:00'],
])('the newest bar %s (%s, period %s)', (_, market, name, lastUnit, today, end) => {
  openMarket(market)
  expect(endOfNewest(name, lastUnit, today)).toBe(end)
})
