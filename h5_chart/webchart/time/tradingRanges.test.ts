/*
 * Checks which trading ranges and bar requests result from a chart's trading hours, zone and
 * period. Each test builds a trading week with `onDays`, puts it into a panel with `addChart`, and
 * passes this panel to the functions under test. Expected times are mostly written as wall times
 * at UTC+8, which `at` and `written` convert from and to instants. The summer time test uses UTC
 * instants instead, because its charts have other zones.
 */
import { DateTime } from 'luxon'
import { beforeEach, expect, it } from 'vitest'
import type { SessionHours, TradingSession } from '../state/records'
import { addPanel, clearCharts } from '../testing/fixtures'
import {
  getCustomIntervalKlineParams,
  getEndTimeByPeriod,
  getLongXstandTradingTime5Future,
  getLongXstandTradingTime5FutureWithVelmarsh,
  type TimeRange,
} from './tradingRanges'

beforeEach(clearCharts)

/**
 * The index in the week is the weekday, with 0 for Sunday. Days that aren't listed get an empty
 * array, which means no trading. Hours are HHMM numbers, so 930 is 09:30 and 2400 is the midnight
 * at the end of the day.
 */
const onDays = (days: readonly number[], ...hours: [number, number][]): SessionHours[][] =>
  Array.from({ length: 7 }, (_, day) => (days.includes(day) ? hours.map(([open, close]) => ({ open, close })) : []))
const weekdays = [1, 2, 3, 4, 5]
const withLunch = onDays(weekdays, [930, 1130], [1300, 1500])
const wholeDays = onDays(weekdays, [0, 2400])
const aroundTheClock = onDays([0, 6, ...weekdays], [0, 2400])

/**
 * Must match the `utc: 8` in `addChart`, or all expected wall times would be shifted.
 */
const zone = 'UTC+08:00'
const at = (text: string) => DateTime.fromSQL(text, { zone }).toMillis()
const written = (range: TimeRange | undefined) =>
  range?.map((time) => DateTime.fromMillis(time, { zone }).toFormat('yyyy-MM-dd HH:mm')).join(' - ')

/**
 * `session` is applied last, so it can replace the default offset of 8 hours.
 */
function addChart(ori_array: SessionHours[][], session: Partial<TradingSession> = {}) {
  const panel = addPanel('chart', [], { period: 'D1' })
  Object.assign(panel.trading_session, { ori_array, utc: 8, ...session })
  return panel
}

// Slots restart each year, which explains the short ones: MN5 gives January to May, June to
// October, and then just November and December. In M7, the 240 trading minutes of a day give 34
// whole slots and one of 2 minutes, 14:58 to 15:00. The slot from 11:29 has 1 minute before lunch
// and 6 after it, so it ends at 13:06.
it.each([
  // 1 January and 31 December 2029 are Mondays, 1 January 2023 is a Sunday.
  [
    'W1',
    '2029-01-01 00:00',
    '2029-12-31 23:00',
    52,
    '2029-01-01 00:00 - 2029-01-08 00:00',
    '2029-12-24 00:00 - 2030-01-01 00:00',
  ],
  [
    'W1',
    '2023-01-01 00:00',
    '2023-01-03 00:00',
    2,
    '2023-01-01 00:00 - 2023-01-02 00:00',
    '2023-01-02 00:00 - 2023-01-09 00:00',
  ],
  [
    'MN5',
    '2024-01-01 00:00',
    '2024-12-31 00:00',
    3,
    '2024-01-01 00:00 - 2024-06-01 00:00',
    '2024-11-01 00:00 - 2025-01-01 00:00',
  ],
  [
    'D1',
    '2024-03-08 12:00',
    '2024-03-12 12:00',
    3,
    '2024-03-08 00:00 - 2024-03-09 00:00',
    '2024-03-12 00:00 - 2024-03-13 00:00',
  ],
  [
    'D2',
    '2024-12-31 00:00',
    '2025-01-02 00:00',
    2,
    '2024-12-30 00:00 - 2025-01-01 00:00',
    '2025-01-01 00:00 - 2025-01-03 00:00',
  ],
  [
    'M5',
    '2024-03-08 00:00',
    '2024-03-09 00:00',
    48,
    '2024-03-08 09:30 - 2024-03-08 09:35',
    '2024-03-08 14:55 - 2024-03-08 15:00',
  ],
  [
    'M7',
    '2024-03-08 00:00',
    '2024-03-09 00:00',
    35,
    '2024-03-08 09:30 - 2024-03-08 09:37',
    '2024-03-08 14:58 - 2024-03-08 15:00',
  ],
  // The result has only ranges that overlap the requested time: one that continues after the lunch
  // break, and the next one.
  [
    'M7',
    '2024-03-08 11:30',
    '2024-03-08 13:07',
    2,
    '2024-03-08 11:29 - 2024-03-08 13:06',
    '2024-03-08 13:06 - 2024-03-08 13:13',
  ],
  ['Tick', '2024-03-08 00:00', '2024-03-09 00:00', 0, undefined, undefined],
])('lists the trading ranges of the period %s from %s to %s', (period, start, end, count, first, last) => {
  const ranges = getLongXstandTradingTime5Future(at(start), at(end), addChart(withLunch), period)
  // For ticks the list is empty, so both ends are undefined and `written` passes this on.
  expect([ranges.length, written(ranges[0]), written(ranges[ranges.length - 1])]).toEqual([count, first, last])
})

// Clocks in New York go forward on 10 March 2024, so that day lasts 23 hours, from 05:00 to 04:00
// UTC.
it("with summer time, days begin at the exchange's midnight, without gaps or overlaps", () => {
  const hour = (time: string) => Date.parse(`2024-${time}:00Z`)
  const newYork = addChart(aroundTheClock, { utc: -5, dst: true, timezone: 'America/New_York' })
  const twoDays = [hour('03-10T12'), hour('03-11T12')] as const
  expect(getLongXstandTradingTime5FutureWithVelmarsh(...twoDays, newYork)).toEqual([
    [hour('03-10T05'), hour('03-11T04')],
    [hour('03-11T04'), hour('03-12T04')],
  ])
  // This function keeps the winter offset of -5 hours, so the next day still begins at 05:00 UTC.
  expect(getLongXstandTradingTime5Future(...twoDays, newYork)[1]).toEqual([hour('03-11T05'), hour('03-12T05')])

  // The next chart has the same name as the one above, so the charts are cleared within the test,
  // too.
  clearCharts()
  const summer: [number, number] = [hour('04-01T00'), hour('10-01T00')]
  // The summer time of this zone comes from the panel's own table, not from the browser.
  const sumer_winter_time = { 2024: { summer: [summer], winter: [] } }
  const server = addChart(aroundTheClock, { utc: 2, dst: true, timezone: 'velmarsh', sumer_winter_time })
  const noon = [hour('07-15T12'), hour('07-15T13')] as const
  // Midnight at UTC+2 is 22:00 UTC, and one hour of summer time moves it to 21:00. Slots of H4
  // counted from there begin at 21:00, 01:00, 05:00 and 09:00, hence the range from 09:00 to 13:00
  // below.
  expect(getLongXstandTradingTime5FutureWithVelmarsh(...noon, server)).toEqual([[hour('07-14T21'), hour('07-15T21')]])
  expect(getLongXstandTradingTime5Future(...noon, server)).toEqual([[hour('07-14T22'), hour('07-15T22')]])
  // For periods below one day, `getLongXstandTradingTime5Future` uses summer time, too.
  expect(getLongXstandTradingTime5Future(...noon, server, 'H4')).toEqual([[hour('07-15T09'), hour('07-15T13')]])
})

const minute = 60_000

// For M15, 500 bars are 7500 minutes. A week has 7200, so this is 5.2 trading days, rounded down
// plus one: 6 days back from 13 March. M1 needs 1 day, but from a Monday this is a Sunday, so it
// goes back 4 days. H4 counts 120 minutes per bar, the length of a session: 50 weeks of 5 days
// plus one are 251 days.
it.each([
  {
    name: 'M15',
    week: wholeDays,
    period: { peiod: 0, millisecond: 15 * minute },
    from: '2024-03-13',
    day: '2024-03-07',
  },
  { name: 'M1', week: wholeDays, period: { peiod: 0, millisecond: minute }, from: '2024-03-13', day: '2024-03-12' },
  {
    name: 'M1 on a Monday',
    week: wholeDays,
    period: { peiod: 0, millisecond: minute },
    from: '2024-03-11',
    day: '2024-03-07',
  },
  // Bars of hour periods are never longer than a session.
  {
    name: 'H4',
    week: withLunch,
    period: { peiod: 1, millisecond: 240 * minute },
    from: '2024-03-13',
    day: '2023-07-06',
  },
  {
    name: 'M15 without hours',
    week: [],
    period: { peiod: 0, millisecond: 15 * minute },
    from: '2024-03-13',
    day: '2024-03-09',
  },
])('a request for older bars goes back by about 500 bars: $name', ({ week, period, from, day }) => {
  // The request starts at noon, but the limit is always a midnight at the exchange.
  expect(getEndTimeByPeriod(addChart(week), at(`${from} 12:00`), period)).toBe(at(`${day} 00:00`))
})

it('a request for bars of a custom period has times in seconds, and the newest slot first', () => {
  const panel = addChart(withLunch)
  // The slots follow the panel's period code, while the batch size and the request type follow the
  // record below, so both must describe 90 minutes.
  panel.period = 'M90'
  const period = { peiod: 0, millisecond: 90 * minute }
  const seconds = (text: string) => at(text) / 1000
  const older = getCustomIntervalKlineParams(at('2024-03-13 12:00'), panel, period)
  // 12:00 is in the lunch break. The slot around it has 30 minutes before the break and 60 after
  // it, so it lasts from 11:00 to 14:00 and the request ends later than the given time.
  expect(older).toMatchObject({ endTime: seconds('2024-03-13 14:00'), type: 2 })
  expect(older.timeRange[0]).toEqual([seconds('2024-03-13 11:00'), seconds('2024-03-13 14:00')])
  expect(older.timeRange[older.timeRange.length - 1][0]).toBe(older.startTime)

  // In the other direction, the same slot is the oldest one, so the request starts before the
  // given time.
  const newer = getCustomIntervalKlineParams(at('2024-03-13 12:00'), panel, period, 1)
  expect(newer.startTime).toBe(seconds('2024-03-13 11:00'))
  expect(newer.endTime).toBe(newer.timeRange[0][1])

  // Without trading hours there are no slots, and the request falls back to its plain limits: the
  // given time and the midnight 4 days earlier.
  panel.trading_session.ori_array = []
  expect(getCustomIntervalKlineParams(at('2024-03-13 12:00'), panel, period)).toEqual({
    startTime: seconds('2024-03-09 00:00'),
    endTime: seconds('2024-03-13 12:00'),
    timeRange: [],
    type: 2,
  })
})
