/*
 * Checks the conversions between server codes, offsets in hours, labels and zone texts, and the
 * date arithmetic at a fixed offset. Only the zone lookup needs a chart: it writes session fields
 * into a fixture panel and asks for the zone at one winter and one summer instant.
 */
import { beforeEach, expect, it } from 'vitest'
import type { _PanelParam, TradingSession } from '../state/records'
import { addPanel, clearCharts } from '../testing/fixtures'
import {
  addDaysToDate,
  convertToTimestamp,
  formatTimezoneOffset,
  getTimeZoneByPanelName,
  getTimezoneOffset,
  getTimezoneType,
  parseUtcTimestampWithOffset,
  utcOffsetList,
} from './zones'

beforeEach(clearCharts)

it('time zone codes of the server are converted to UTC offsets, and UTC offsets to labels', () => {
  const labels = utcOffsetList.map(({ label }) => label)
  // The positions also pin the length of the list: 26 offsets from +14 to 0, then 15 negative
  // ones. The exchange codes 100 and 101 must not appear in it.
  expect([labels[0], labels[1], labels[25], labels[40]]).toEqual(['+14:00', '+13:45', '+00:00', '-12:00'])
  // 545 matches the label "+05:45" and gives 5.75. No label reads as 8, 560 or 1500, so these come
  // back unchanged.
  expect([800, '800', 545, -230, -1200, 0, 8, 560, 1500].map(getTimezoneOffset)).toEqual([
    8, 8, 5.75, -2.5, -12, 0, 8, 560, 1500,
  ])
  expect([5.5, -9.5, -16.5, Number.NaN].map(getTimezoneType)).toEqual(['+05:30', '-09:30', '+08:00', '+08:00'])
})

const [winter, summer] = [Date.UTC(2024, 0, 15), Date.UTC(2024, 6, 15)]
/**
 * The range runs from April 1 to October 1, so it contains `summer` but not `winter`.
 */
const sumer_winter_time = { 2024: { summer: [[Date.UTC(2024, 3), Date.UTC(2024, 9)] as [number, number]], winter: [] } }

it.each<{ session: Partial<TradingSession>; panel?: Partial<_PanelParam>; zones: [string, string] }>([
  { session: { timezone: 'Asia/Shanghai' }, zones: ['Asia/Shanghai', 'Asia/Shanghai'] },
  { session: {}, panel: { cur_utc: -3.5 }, zones: ['UTC-03:30', 'UTC-03:30'] },
  { session: { timezone: 'velmarsh', utc: 2, sumer_winter_time }, zones: ['UTC+02:00', 'UTC+03:00'] },
  { session: { timezone: 'velmarsh', utc: 3, sumer_winter_time }, zones: ['UTC+02:00', 'UTC+03:00'] },
  { session: { timezone: 'velmarsh', utc: 3 }, zones: ['UTC+03:00', 'UTC+03:00'] },
  // A trading day that crosses midnight has a virtual zone, `zoneDiff` hours ahead of the exchange. This zone follows
  // the exchange's summer time, and may have an offset that users can't choose.
  {
    session: { timezone: 'America/New_York', trading_across_status: true, zoneDiff: 6 },
    zones: ['UTC+01:00', 'UTC+02:00'],
  },
  {
    session: { timezone: 'Asia/Hong_Kong', trading_across_status: true, zoneDiff: -16.5 },
    zones: ['UTC-08:30', 'UTC-08:30'],
  },
  { session: { timezone: '', trading_across_status: true, zoneDiff: 3 }, zones: ['UTC+08:00', 'UTC+08:00'] },
])(
  'a chart with the trading hours $session uses the time zones $zones in winter and summer',
  ({ session, panel = {}, zones }) => {
    // Fields that a row leaves out keep the values of the fixture.
    Object.assign(addPanel('chart', [], panel).trading_session, session)
    expect([winter, summer].map((time) => getTimeZoneByPanelName(time, 'chart'))).toEqual(zones)
  },
)

it('dates are parsed, formatted and computed with a fixed UTC offset', () => {
  expect([formatTimezoneOffset(5.75), formatTimezoneOffset(-9.5), formatTimezoneOffset(2, 1)]).toEqual([
    '+0545',
    '-0930',
    '+0300',
  ])
  // 16:00 UTC on February 15 is 00:00 on February 16 at +08:00, which can also be written as 24:00
  // on the 15th.
  const midnight = Date.UTC(2024, 1, 15, 16)
  expect(convertToTimestamp('2024-02-15T24:00:00+0800')).toBe(midnight)
  expect(convertToTimestamp('2024-02-16T00:00:00+0800')).toBe(midnight)
  expect(convertToTimestamp('2024-02-16')).toBeNaN()
  expect(parseUtcTimestampWithOffset(midnight + 5000, 8)).toEqual({
    year: 2024,
    month: '02',
    day: '16',
    hours: '00',
    minutes: '00',
    seconds: '05',
    dayOfWeek: 5,
    startOfDayTimestamp: midnight,
  })
  // 2024 is a leap year, so February 28 plus two days is March 1. The start of the day is 0 + 2 *
  // 86,400,000 ms.
  expect(addDaysToDate(2024, 2, 28, 0, 2)).toEqual({
    calc_year: 2024,
    calc_month: 3,
    calc_day: 1,
    calc_week: 5,
    startOfDayTimestamp: 172_800_000,
  })
})
