/*
 * Checks how trading hours are stored in a panel and converted between time zones. Sessions are
 * written as short texts, parsed into weeks of seven days, passed to the setters, and read back
 * from the panel's `trading_session` as text. The last two tests call the calculations directly,
 * without a panel.
 */
import { beforeEach, expect, it } from 'vitest'
import type { SessionHours } from '../state/records'
import { addPanel, clearCharts } from '../testing/fixtures'
import { DAY } from './lengths'
import {
  checkDiffMinutesWidthZone,
  minutesToTime,
  timeToMinutes,
  webChartChangeUtc,
  webChartSetTradingSession,
  webchartSetOriginTradingHourByTL,
} from './sessions'

beforeEach(clearCharts)

/** `hours` parses sessions such as "0930-1130 1300-1500", `text` formats them. */
const hours = (text: string): SessionHours[] =>
  text
    .split(' ')
    .filter(Boolean)
    .map((session) => {
      // `Number` drops the leading zero, so "0930" becomes the HHMM number 930. `text` pads it
      // again.
      const [open, close] = session.split('-').map(Number)
      return { open, close }
    })
const text = (sessions: SessionHours[]) =>
  sessions.map(({ open, close }) => [open, close].map((time) => String(time).padStart(4, '0')).join('-')).join(' ')
/**
 * Days that aren't listed become empty arrays, so that a week has seven entries, as the conversion
 * expects.
 */
const week = (days: Record<number, string>) => Array.from({ length: 7 }, (_, day) => hours(days[day] ?? ''))

// For the offset 5.5, times move by (5.5 - 8) * 60 = -150 minutes. 0100 becomes 2230 of the day
// before and 0400 becomes 0130, so the session is split at midnight. The rows for -12 and 9 wrap
// around the ends of the week.
it.each<{ viewer: number; days: Record<number, string>; seen: Record<number, string> }>([
  { viewer: 8, days: { 1: '0930-1130 1300-1500' }, seen: { 1: '0930-1130 1300-1500' } },
  { viewer: 0, days: { 1: '0930-1130' }, seen: { 1: '0130-0330' } },
  { viewer: -12, days: { 0: '0930-1130' }, seen: { 6: '1330-1530' } },
  { viewer: 9, days: { 6: '2200-2400' }, seen: { 6: '2300-2400', 0: '0000-0100' } },
  { viewer: 5.5, days: { 1: '0100-0400' }, seen: { 0: '2230-2400', 1: '0000-0130' } },
])('a user with the UTC offset $viewer sees the trading hours $days of Shanghai as $seen', ({ viewer, days, seen }) => {
  const panel = addPanel('chart')
  webChartSetTradingSession('chart', week(days), [], 8, 'Asia/Shanghai', false)
  webChartChangeUtc('chart', viewer)
  expect(panel.trading_session.array.map(text)).toEqual(week(seen).map(text))
})

it('sessions without trading are left out of the stored trading hours, and the dates of summer time are stored two days early', () => {
  const { trading_session } = addPanel('chart')
  const summer: [number, number] = [Date.UTC(2024, 2, 10, 6), Date.UTC(2024, 10, 3, 6)]
  // Only a session with the same open and close is omitted. On day 2 the close differs, 1545
  // instead of 1600, so the session stays.
  const pricing = week({ 1: '1530-1600', 2: '1530-1545' })
  const trade = week({ 1: '0930-1500 1530-1600', 2: '0930-1500 1530-1600' })
  const table = [{ year: 2024, summer_time: [summer], winter_time: [] }]
  webChartSetTradingSession('chart', trade, pricing, -5, 'velmarsh', true, table)
  expect(trading_session.ori_array.slice(1, 3).map(text)).toEqual(['0930-1500', '0930-1500 1530-1600'])
  expect(trading_session.sumer_winter_time).toEqual({
    2024: { summer: [[summer[0] - 2 * DAY, summer[1] - 2 * DAY]], winter: [] },
  })
})

// In the first row, 2100 is 180 minutes before midnight, so times move 3 hours later. In the
// second, the latest close, 1500, moves them 15 hours earlier. That close lands on 0, which is
// stored as 2400.
it.each([
  { utc: 8, diff: true, day: '2100-2400 0000-0230 0900-1500', moved: 3, as: '0000-0300 0300-0530 1200-1800' },
  { utc: 8, diff: false, day: '2100-2400 0000-0230 0900-1500', moved: -15, as: '0600-0900 0900-1130 1800-2400' },
  // The next two rows have virtual zones that don't exist, UTC+16 and UTC-14. Any existing zone would give the
  // trading days a wrong date.
  { utc: 12, diff: true, day: '2000-2400 0000-1000', moved: 4, as: '0000-0400 0400-1400' },
  { utc: 2, diff: false, day: '1700-2400 0000-1600', moved: -16, as: '0100-0800 0800-2400' },
])(
  'the trading day $day at UTC+$utc becomes one calendar day with the sessions $as',
  ({ utc, diff, day, moved, as }) => {
    const { trading_session } = addPanel('chart')
    const trade = week({ 1: day })
    // Has to come first, because it resets the fields that the next call fills.
    webChartSetTradingSession('chart', trade, [], utc, '', false)
    webchartSetOriginTradingHourByTL({ panelName: 'chart', diff, trade })
    expect(trading_session).toMatchObject({ trading_across_status: true, zoneDiff: moved })
    expect(trading_session.origin_trading_hour?.map(text)).toEqual(week({ 1: as }).map(text))
  },
)

it('new trading hours remove the virtual time zone of the previous symbol, whose trading days crossed midnight', () => {
  const { trading_session } = addPanel('chart')
  const trade = week({ 1: '2100-2400 0000-1500' })
  webchartSetOriginTradingHourByTL({ panelName: 'chart', diff: true, trade })
  webChartSetTradingSession('chart', week({ 1: '0930-1500' }), [], 8, 'Asia/Shanghai', false)
  expect(trading_session.trading_across_status).toBe(false)
  expect(trading_session.origin_trading_hour).toBeUndefined()
  expect(trading_session.zoneDiff).toBeUndefined()
})

it('checkDiffMinutesWidthZone returns whether a time zone that is moved earlier or later stays within UTC-12 and UTC+14', () => {
  // The first zone reaches 8 - 15 = -7 and 8 + 3 = 11, both within the limits. The second reaches
  // 12 + 4 = 16, above 14, and the third 2 - 16 = -14, below -12.
  expect([
    checkDiffMinutesWidthZone({ utc: 8, startMinutes: 900, endMinutes: 180 }),
    checkDiffMinutesWidthZone({ utc: 12, startMinutes: 600, endMinutes: 240 }),
    checkDiffMinutesWidthZone({ utc: 2, startMinutes: 960, endMinutes: 420 }),
  ]).toEqual([
    [true, true],
    [true, false],
    [false, true],
  ])
})

it('times in the form HHMM are converted to minutes since midnight and back', () => {
  expect([930, '0930', 2400].map(timeToMinutes)).toEqual([570, 570, 1440])
  // 1440 stays 2400, as only larger values lose a day: 1470 becomes 30 minutes, or 0030. Negative
  // values gain one: -30 becomes 1410, or 2330.
  expect([570, 1440, 1470, 1620, -30, 0].map(minutesToTime)).toEqual([930, 2400, 30, 300, 2330, 0])
})
