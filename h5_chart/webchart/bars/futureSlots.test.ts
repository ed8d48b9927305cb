/*
 * Checks the time slots that continue the time axis after the newest bar. Most tests set the
 * trading hours of a chart, convert a bar from local time to timestamps, request the slots that
 * follow it, and compare these as local time again. This makes a shift by a clock change, a break
 * or a weekend visible in the expected texts. The last two tests cover the axis itself: the slots
 * on both sides of the bars, and when the stored slots are computed again.
 */
import { DateTime } from 'luxon'
import { beforeEach, expect, it } from 'vitest'
import type { _PanelParam, SessionHours, TimeSlot } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChartSetTradingSession, webchartSetOriginTradingHourByTL } from '../time/sessions'
import {
  getLongXstandTradingTime4Future,
  getTimestampInPanel,
  reCreatedFutureTradingByTickTime,
  tryNeedMoreFutureTradingTimeInXAaxis,
} from './futureSlots'

// Every test names its chart 'chart', and trading hours are set by that name, so nothing may
// remain from the test before.
beforeEach(clearCharts)

/** Parses trading hours such as "0930-1130 1300-1500". */
const parseHours = (text: string): SessionHours[] =>
  text.split(' ').map((session) => {
    // Hours become plain numbers in the form hhmm: "0930" is 930, and "2400" is 2400, the midnight
    // at the end of the day.
    const [open, close] = session.split('-').map(Number)
    return { open, close }
  })
/**
 * The week begins with Sunday, so the first and the last entry, the weekend, have no sessions.
 * `parseHours` runs once per day, so the days don’t share session objects.
 */
const mondayToFriday = (text: string) => [[], ...Array.from({ length: 5 }, () => parseHours(text)), []]
const everyDay = (text: string) => Array.from({ length: 7 }, () => parseHours(text))

/**
 * Returns a slot as a text in the local time of a zone, such as "2024-03-08 09:30 - 10:30". The end has a date if it
 * isn't on the same day.
 */
const slotText = (zone: string, { s, e }: TimeSlot) => {
  // The zone is given explicitly, so the texts don’t depend on the time zone of the machine that
  // runs the tests.
  const [from, to] = [s, e].map((time) => DateTime.fromMillis(time, { zone }))
  // Removes zero milliseconds, and zero seconds only together with them: 09:30:00.000 becomes
  // 09:30, 11:29:57.000 becomes 11:29:57, and 23:59:59.999 stays as it is.
  const clock = (time: DateTime) => time.toFormat('HH:mm:ss.SSS').replace(/(:00)?\.000$/, '')
  // A slot that ends at midnight ends on the next date, so its text has two dates, as in
  // "2024-03-08 23:45 - 2024-03-09 00:00".
  const isSameDay = from.toISODate() === to.toISODate()
  return `${from.toISODate()} ${clock(from)} - ${isSameDay ? '' : `${to.toISODate()} `}${clock(to)}`
}
/** Parses a text in the form of `slotText`. */
const parseSlot = (zone: string, text: string): TimeSlot => {
  // The separator includes its spaces, so the hyphens within the dates don’t split the text.
  const [from, to] = text.split(' - ')
  // An end without a date takes the first ten characters of the start, which are its date.
  const [s, e] = [from, to.includes(' ') ? to : `${from.slice(0, 10)} ${to}`].map((time) =>
    DateTime.fromSQL(time, { zone }).toMillis(),
  )
  return { s, e }
}

/** Returns the first slots after a bar. The bar and the slots are texts in the local time of `zone`. */
function slotsAfter(panel: _PanelParam, zone: string, bar: string, count: number): string[] {
  const { s: t, e: te } = parseSlot(zone, bar)
  // The result can have more slots than requested (a request for 5000 months returns 5001), so it
  // is cut to `count`.
  return getLongXstandTradingTime4Future({ t, te }, panel, count)
    .slice(0, count)
    .map((slot) => slotText(zone, slot))
}

/**
 * `bar` is the newest bar of a chart, and `slots` are the slots expected right after it, in order.
 * The number of expected slots is also the number requested.
 */
interface Case {
  period: string
  bar: string
  slots: string[]
}

// M15 and M7 differ at the break. From 11:20, a slot of 15 minutes would last until 11:35, so it
// is cut at 11:30 and the next one begins at 13:00. From 11:26, a slot of 7 minutes has 4 minutes
// before the break and takes the other 3 after it, until 13:03. At 14:56 it ends at the close
// after 4 minutes, as nothing is carried into the next day.
it.each<Case>([
  {
    period: 'H1',
    bar: '2024-03-08 09:30 - 10:30',
    slots: [
      '2024-03-08 10:30 - 11:30',
      '2024-03-08 13:00 - 14:00',
      '2024-03-08 14:00 - 15:00',
      '2024-03-11 09:30 - 10:30',
    ],
  },
  { period: 'M1', bar: '2024-03-08 11:29 - 11:30', slots: ['2024-03-08 13:00 - 13:01'] },
  { period: 'M15', bar: '2024-03-08 11:15 - 11:20', slots: ['2024-03-08 11:20 - 11:30', '2024-03-08 13:00 - 13:15'] },
  // A slot of a custom period continues after the break, but not on the next day.
  { period: 'M7', bar: '2024-03-08 11:19 - 11:26', slots: ['2024-03-08 11:26 - 13:03', '2024-03-08 13:03 - 13:10'] },
  { period: 'M7', bar: '2024-03-08 14:49 - 14:56', slots: ['2024-03-08 14:56 - 15:00', '2024-03-11 09:30 - 09:37'] },
  {
    period: 'S5',
    bar: '2024-03-08 11:29:52 - 11:29:57',
    slots: ['2024-03-08 11:29:57 - 11:30', '2024-03-08 13:00 - 13:00:05'],
  },
  { period: 'D1', bar: '2024-03-08 09:30 - 15:00', slots: ['2024-03-11 09:30 - 15:00', '2024-03-12 09:30 - 15:00'] },
])('the time slots of future bars respect the lunch break: $period after $bar', ({ period, bar, slots }) => {
  const panel = addPanel('chart', [], { period })
  webChartSetTradingSession('chart', mondayToFriday('0930-1130 1300-1500'), [], 8, 'Asia/Shanghai', false)
  expect(slotsAfter(panel, 'Asia/Shanghai', bar, slots.length)).toEqual(slots)
})

/**
 * The sessions are in the order of the trading day, which opens at 18:00 on the evening before and
 * closes at 17:00.
 */
const gold = { zone: 'America/New_York', utc: -5, trade: '1800-2400 0000-1700', diff: true }

// Slots of H4 count elapsed hours, not clock hours. On 10 March, 00:00 to 05:00 is four hours
// because the clock skips one, and on 3 November, 00:00 to 03:00 is four hours because one is
// repeated. Midnight also ends a slot here, so the one from 22:00 has only two hours. In the row
// for M15, the slot on Saturday 9 March still belongs to the trading day of Friday.
it.each<Case & typeof gold & { isDaily?: boolean }>([
  {
    // The trading day of Monday begins on Sunday evening.
    zone: 'America/Chicago',
    utc: -6,
    trade: '1700-2400 0000-1600',
    diff: true,
    period: 'D1',
    bar: '2024-03-06 17:00 - 2024-03-07 16:00',
    // Summer time begins on 10 March.
    slots: ['2024-03-07 17:00 - 2024-03-08 16:00', '2024-03-10 17:00 - 2024-03-11 16:00'],
  },
  {
    // Monday’s trading day ends on Tuesday. It gets a virtual time zone (see `sessions.ts`): UTC-08:30,
    // which users can't choose.
    zone: 'Asia/Hong_Kong',
    utc: 8,
    trade: '1715-2400 0000-0300 0915-1200 1300-1630',
    diff: false,
    period: 'H1',
    bar: '2024-03-05 01:15 - 02:15',
    slots: ['2024-03-05 02:15 - 03:00', '2024-03-05 09:15 - 10:15'],
  },
  {
    zone: 'Asia/Hong_Kong',
    utc: 8,
    trade: '1715-2400 0000-0300 0915-1200 1300-1630',
    diff: false,
    period: 'M15',
    bar: '2024-03-08 23:30 - 23:45',
    slots: ['2024-03-08 23:45 - 2024-03-09 00:00', '2024-03-09 00:00 - 00:15'],
  },
  {
    // Gold opens on Sunday evening, after the change to summer time.
    ...gold,
    period: 'H1',
    bar: '2024-03-08 16:00 - 17:00',
    slots: ['2024-03-10 18:00 - 19:00', '2024-03-10 19:00 - 20:00'],
  },
  { ...gold, period: 'M5', bar: '2024-11-01 16:55 - 17:00', slots: ['2024-11-03 18:00 - 18:05'] },
  {
    zone: 'Australia/Sydney',
    utc: 10,
    trade: '1710-2400 0000-0700 0950-1630',
    diff: false,
    period: 'M30',
    bar: '2024-04-06 15:50 - 16:30',
    slots: ['2024-04-08 17:10 - 17:40'],
  },
  // This trading day of 23 hours has 22 or 24 hours when the clocks change.
  {
    ...gold,
    isDaily: true,
    period: 'H4',
    bar: '2024-03-09 18:00 - 22:00',
    slots: [
      ...['2024-03-09 22:00 - 2024-03-10 00:00', '2024-03-10 00:00 - 05:00', '2024-03-10 05:00 - 09:00'],
      ...['2024-03-10 09:00 - 13:00', '2024-03-10 13:00 - 17:00', '2024-03-10 18:00 - 22:00'],
    ],
  },
  {
    ...gold,
    isDaily: true,
    period: 'H4',
    bar: '2024-11-02 18:00 - 22:00',
    slots: [
      ...['2024-11-02 22:00 - 2024-11-03 00:00', '2024-11-03 00:00 - 03:00', '2024-11-03 03:00 - 07:00'],
      ...[
        '2024-11-03 07:00 - 11:00',
        '2024-11-03 11:00 - 15:00',
        '2024-11-03 15:00 - 17:00',
        '2024-11-03 18:00 - 22:00',
      ],
    ],
  },
])('the time slots of future bars respect a trading day that spans midnight: $period after $bar in $zone', (chart) => {
  const panel = addPanel('chart', [], { period: chart.period })
  // The clocks change early on Sunday, when a market with hours from Monday to Friday is closed.
  // Only a market that is open every day has slots across the change.
  const trade = (chart.isDaily ? everyDay : mondayToFriday)(chart.trade)
  webChartSetTradingSession('chart', trade, [], chart.utc, chart.zone, true)
  // Only this test passes the hours here as well. The sessions in the other tests don’t run past
  // midnight.
  webchartSetOriginTradingHourByTL({ panelName: 'chart', diff: chart.diff, trade })
  expect(slotsAfter(panel, chart.zone, chart.bar, chart.slots.length)).toEqual(chart.slots)
})

// Between Friday 8 March and Monday 11 March, 09:30 in New York moves from 14:30 to 13:30 UTC.
// Adding three days of 24 hours to Friday’s opening would give 10:30 on Monday, so the slots have
// to be derived from local time.
it.each<Case & { week: SessionHours[][] }>([
  {
    period: 'H4',
    week: everyDay('0-2400'),
    bar: '2024-03-09 20:00 - 2024-03-10 00:00',
    slots: ['2024-03-10 00:00 - 05:00', '2024-03-10 05:00 - 09:00'],
  },
  {
    period: 'H4',
    week: everyDay('0-2400'),
    bar: '2024-11-02 20:00 - 2024-11-03 00:00',
    slots: ['2024-11-03 00:00 - 03:00', '2024-11-03 03:00 - 07:00'],
  },
  {
    period: 'M30',
    week: mondayToFriday('0930-1600'),
    bar: '2024-03-08 15:30 - 16:00',
    slots: ['2024-03-11 09:30 - 10:00', '2024-03-11 10:00 - 10:30'],
  },
  {
    period: 'D1',
    week: mondayToFriday('0930-1600'),
    bar: '2024-03-08 09:30 - 16:00',
    slots: ['2024-03-11 09:30 - 16:00'],
  },
  {
    period: 'W1',
    week: mondayToFriday('0930-1600'),
    bar: '2024-03-04 00:00 - 2024-03-08 16:00',
    slots: ['2024-03-11 00:00 - 2024-03-15 16:00'],
  },
])(
  'the time slots of future bars keep the local time of the exchange when summer time begins or ends: $period after $bar',
  (chart) => {
    const panel = addPanel('chart', [], { period: chart.period })
    // The offset of -5 is right only in winter. The expected slots after 10 March are at UTC-4, so
    // they depend on the name of the time zone.
    webChartSetTradingSession('chart', chart.week, [], -5, 'America/New_York', true)
    expect(slotsAfter(panel, 'America/New_York', chart.bar, chart.slots.length)).toEqual(chart.slots)
  },
)

// Midnight on the server is 22:00 UTC at an offset of 2 hours, and 21:00 UTC in summer. The first
// daily slot contains the change, so it has only 23 hours: from 22:00 on 26 March to 20:59:59 on
// 27 March.
it.each<Case>([
  {
    period: 'D1',
    bar: '2024-03-25 22:00 - 2024-03-26 21:59:59',
    slots: ['2024-03-26 22:00 - 2024-03-27 20:59:59', '2024-03-27 21:00 - 2024-03-28 20:59:59'],
  },
  {
    period: 'W1',
    bar: '2024-03-24 22:00 - 2024-03-31 20:59:59',
    slots: ['2024-03-31 21:00 - 2024-04-07 20:59:59', '2024-04-07 21:00 - 2024-04-14 20:59:59'],
  },
])(
  'the time slots of future bars follow the summer time of the server’s own time zone: $period after $bar in UTC',
  (chart) => {
    const panel = addPanel('chart', [], { period: chart.period })
    // The engine moves the dates of the server’s table two days earlier, so summer time begins on 27 March here.
    const summer: [number, number] = [Date.UTC(2024, 2, 29, 1), Date.UTC(2024, 9, 29, 1)]
    const table = [{ year: 2024, summer_time: [summer], winter_time: [] }]
    // The offset of 2 applies outside the summer period of the table. Within that period, the
    // expected slots are one hour further ahead of UTC.
    webChartSetTradingSession('chart', mondayToFriday('0-2400'), [], 2, 'velmarsh', true, table)
    expect(slotsAfter(panel, 'UTC', chart.bar, 2)).toEqual(chart.slots)
  },
)

// Multi-week periods start again on the first Monday of a year. After 29 December 2024, W2 gets a
// single week, because 6 January 2025 begins a new slot. Month periods start again in January, so
// MN5 has a slot of two months, November and December. D5 counts trading days: two are left in
// 2024, and the next slot has 1, 2, 3, 6 and 7 January, without the weekend.
it.each<Case>([
  {
    period: 'W1',
    bar: '2020-12-21 00:00 - 2020-12-27 23:59:59',
    slots: ['2020-12-28 00:00 - 2021-01-03 23:59:59', '2021-01-04 00:00 - 2021-01-10 23:59:59'],
  },
  {
    period: 'W2',
    bar: '2024-12-16 00:00 - 2024-12-29 23:59:59',
    slots: ['2024-12-30 00:00 - 2025-01-05 23:59:59', '2025-01-06 00:00 - 2025-01-19 23:59:59'],
  },
  {
    period: 'W3',
    bar: '2025-12-01 00:00 - 2025-12-21 23:59:59',
    slots: ['2025-12-22 00:00 - 2026-01-04 23:59:59', '2026-01-05 00:00 - 2026-01-25 23:59:59'],
  },
  {
    period: 'W3',
    bar: '2026-12-07 00:00 - 2026-12-27 23:59:59',
    slots: ['2026-12-28 00:00 - 2027-01-03 23:59:59', '2027-01-04 00:00 - 2027-01-24 23:59:59'],
  },
  {
    // This bar ends with the last trading session of the week, at midnight after Friday.
    period: 'W2',
    bar: '2024-12-16 00:00 - 2024-12-28 00:00',
    slots: ['2024-12-30 00:00 - 2025-01-04 00:00', '2025-01-06 00:00 - 2025-01-18 00:00'],
  },
  {
    // This bar begins on Sunday in the user’s time zone, as the exchange is further east.
    period: 'W1',
    bar: '2025-12-21 11:00 - 2025-12-28 10:59:59',
    slots: ['2025-12-28 11:00 - 2026-01-04 10:59:59', '2026-01-04 11:00 - 2026-01-11 10:59:59'],
  },
  {
    period: 'MN1',
    bar: '2024-11-01 00:00 - 2024-11-30 23:59:59',
    slots: [
      '2024-12-01 00:00 - 2024-12-31 23:59:59.999',
      '2025-01-01 00:00 - 2025-01-31 23:59:59.999',
      '2025-02-01 00:00 - 2025-02-28 23:59:59.999',
    ],
  },
  {
    period: 'MN5',
    bar: '2024-06-01 00:00 - 2024-10-31 23:59:59',
    slots: ['2024-11-01 00:00 - 2024-12-31 23:59:59.999', '2025-01-01 00:00 - 2025-05-31 23:59:59.999'],
  },
  {
    // This bar ends with the last trading session of the month, at the midnight when the next month begins.
    period: 'MN1',
    bar: '2024-05-01 00:00 - 2024-06-01 00:00',
    slots: ['2024-06-01 00:00 - 2024-06-30 23:59:59.999', '2024-07-01 00:00 - 2024-07-31 23:59:59.999'],
  },
  {
    period: 'D5',
    bar: '2024-12-23 00:00 - 2024-12-28 00:00',
    slots: ['2024-12-30 00:00 - 2024-12-31 23:59:59', '2025-01-01 00:00 - 2025-01-07 23:59:59'],
  },
])(
  'a new time slot begins with each year, or with its first full week: $period after $bar',
  ({ period, bar, slots }) => {
    const panel = addPanel('chart', [], { period })
    // UTC has no summer time, so only the calendar determines where these slots begin and end.
    webChartSetTradingSession('chart', mondayToFriday('0-2400'), [], 0, 'UTC', false)
    expect(slotsAfter(panel, 'UTC', bar, slots.length)).toEqual(slots)
  },
)

// 7 April has 24.5 hours on Lord Howe Island. If days were counted as 24 hours, the slot of 8
// April would begin at 23:30 on the day before. For D2, the weekend doesn’t count: Thursday and
// Friday are followed by Monday and Tuesday.
it.each<Case & { zone: string; week: SessionHours[][] }>([
  {
    zone: 'Asia/Kolkata',
    week: mondayToFriday('0915-1530'),
    period: 'H1',
    bar: '2024-03-08 13:15 - 14:15',
    // The last slot of the day ends early, at the close.
    slots: ['2024-03-08 14:15 - 15:15', '2024-03-08 15:15 - 15:30', '2024-03-11 09:15 - 10:15'],
  },
  {
    zone: 'Asia/Kathmandu',
    week: mondayToFriday('1100-1500'),
    period: 'D2',
    bar: '2024-03-07 11:00 - 2024-03-08 15:00',
    slots: ['2024-03-11 11:00 - 2024-03-12 15:00'],
  },
  {
    // Summer time is half an hour here. It ends on 7 April.
    zone: 'Australia/Lord_Howe',
    week: everyDay('0-2400'),
    period: 'D1',
    bar: '2024-04-05 00:00 - 2024-04-06 00:00',
    slots: ['2024-04-06 00:00 - 23:59:59', '2024-04-07 00:00 - 23:59:59', '2024-04-08 00:00 - 23:59:59'],
  },
])(
  'the time slots of future bars follow time zones with half or quarter hours: $period in $zone',
  ({ zone, week, period, bar, slots }) => {
    const panel = addPanel('chart', [], { period })
    // The offset of 5.5 hours fits only Asia/Kolkata. The other two rows pass only if the named
    // time zone takes precedence over it.
    webChartSetTradingSession('chart', week, [], 5.5, zone, true)
    expect(slotsAfter(panel, zone, bar, slots.length)).toEqual(slots)
  },
)

it('the time slots of future bars use the user’s UTC offset if the symbol has no time zone', () => {
  // 5.75 hours are UTC+05:45. With the offset of 8 hours that is set for the symbol, Monday’s slot
  // would begin at 21:45 on Sunday in this zone.
  const panel = addPanel('chart', [], { period: 'D1', cur_utc: 5.75 })
  webChartSetTradingSession('chart', mondayToFriday('0-2400'), [], 8, '', false)
  expect(slotsAfter(panel, 'UTC+05:45', '2024-03-08 00:00 - 23:59:59', 1)).toEqual(['2024-03-11 00:00 - 23:59:59'])
})

it('if a symbol has no trading hours, periods from seconds to days have no time slots for future bars, but months do', () => {
  const [bar] = makeBars(1)
  // No trading hours are set for this chart. Slots of seconds, minutes, hours and days are placed
  // within sessions, so none can be made, while months follow from the calendar alone.
  const slotsOf = (period: string) => getLongXstandTradingTime4Future(bar, addPanel('chart', [], { period }), 5000)
  expect(['S1', 'M1', 'H4', 'D1', 'D3'].map((period) => slotsOf(period).length)).toEqual([0, 0, 0, 0, 0])
  expect(slotsOf('MN1')).toHaveLength(5001)
})

it('a daily chart has no time slots for future bars if the time zone of its symbol is unknown', () => {
  const panel = addPanel('chart', [], { period: 'D1' })
  webChartSetTradingSession('chart', everyDay('0-2400'), [], 8, 'Nowhere', false)
  // Trading hours alone aren’t enough, as they can’t be converted to timestamps without a valid
  // time zone. The result is then an empty array, not an error.
  expect(getLongXstandTradingTime4Future(makeBars(1)[0], panel, 5000)).toEqual([])
})

it('the time axis also has slots before the oldest bar, and a limited number of slots after the newest bar', () => {
  const hour = 3_600_000
  const bars = makeBars(3, 10 * hour)
  const panel = addPanel('chart', bars, { period: 'H1' })
  webChartSetTradingSession('chart', everyDay('0-2400'), [], 0, 'UTC', false)
  tryNeedMoreFutureTradingTimeInXAaxis(panel, true)
  // The newest bar begins at hour 10, so the slot at index -n begins at hour 10 + n, up to 5011 at
  // -5001. Beyond this last slot, the start is 0. The oldest bar begins at hour 8, and older slots
  // continue in steps of one hour: 7, then 6.
  const starts = [-5002, -5001, -1, 0, 2, 3, 4].map((index) => getTimestampInPanel(index, panel).s / hour)
  expect(starts).toEqual([0, 5011, 11, 10, 8, 7, 6])

  panel.period = 'MN1'
  // Index 3 is one slot before this bar, the oldest. February has no 31st, so a month before 31
  // March is 29 February, and the slot ends where the bar begins.
  bars[2].t = Date.UTC(2024, 2, 31)
  expect(slotText('UTC', getTimestampInPanel(3, panel))).toBe('2024-02-29 00:00 - 2024-03-31 00:00')
})

it('the time slots of future bars are computed again only if few are left, or if a tick arrives after a long pause', () => {
  const panel = addPanel('chart', makeBars(1, Date.UTC(2024, 2, 8, 9), 300_000), { period: 'M5', new_data_count: 7 })
  webChartSetTradingSession('chart', everyDay('0-2400'), [], 0, 'UTC', false)
  tryNeedMoreFutureTradingTimeInXAaxis(panel)
  // The array has an entry for the newest bar itself, followed by 5001 future slots. Computing it
  // also sets `new_data_count` back to 0.
  expect([panel.x_stand_array.length, panel.new_data_count]).toEqual([5002, 0])
  // This leaves 1001 entries, the lowest number that is still enough. The `shift` below leaves
  // 1000, and the array is filled again.
  panel.x_stand_array.splice(0, 4001)
  const [first] = panel.x_stand_array
  tryNeedMoreFutureTradingTimeInXAaxis(panel)
  // `toBe` compares identity, so it proves that the array still begins with the same slot object.
  expect(panel.x_stand_array[0]).toBe(first)
  panel.x_stand_array.shift()
  tryNeedMoreFutureTradingTimeInXAaxis(panel)
  expect(panel.x_stand_array).toHaveLength(5002)

  // The stored slots cover about 17 days after 8 March, so this tick in June is far beyond them.
  // The new slots begin at the full minute of the tick, 10:07, not at a multiple of five minutes.
  // The entry of the newest bar stays in front, and the pause between them gets no slots.
  reCreatedFutureTradingByTickTime(panel, Date.UTC(2024, 5, 3, 10, 7, 30))
  expect(panel.x_stand_array.slice(0, 3).map((slot) => slotText('UTC', slot))).toEqual([
    '2024-03-08 09:00 - 09:05',
    '2024-06-03 10:07 - 10:12',
    '2024-06-03 10:12 - 10:17',
  ])
})
