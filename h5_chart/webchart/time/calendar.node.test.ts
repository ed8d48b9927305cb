/*
 * Checks the calendar functions with UTC instants as input and expected output. Intervals in a
 * named zone come from the zone's own clock changes, whereas those of the server come from a
 * summer time table or from its clock settings. The expected borders form one chain, in which each
 * interval ends where the next begins. `getRangesWithDST` differs: it takes wall times and ends
 * each interval one millisecond early. The last tests cover invalid ranges, date parts and unknown
 * zones.
 */
import { expect, it } from 'vitest'
import {
  type CalendarInterval,
  convertToTimezone,
  getRangesWithDST,
  getServerTimeRanges,
  getTimeRangesBetween,
  getTimeString,
  getTimestampFromDateInTimezone,
  parseTimeByTimeZone,
} from './calendar'

/**
 * The added Z matters: without it, a date with a time would be read in the time zone of the
 * device.
 */
const utc = (text: string) => Date.parse(`${text}Z`)
const asText = (time: number) => new Date(time).toISOString().slice(0, 16)

// A row with n intervals lists n + 1 borders. In Shanghai (UTC+8), 15:59 UTC on 31 December is
// 23:59 and 16:00 is already the new year, so a range of one minute touches two years.
it.each<{ zone: string; interval: CalendarInterval; from: string; to: string; borders: string[] }>([
  {
    zone: 'UTC',
    interval: 'week',
    from: '2024-02-15T10:00',
    to: '2024-02-15T10:00',
    borders: ['2024-02-12T00:00', '2024-02-19T00:00'],
  },
  {
    zone: 'UTC',
    interval: 'quarter',
    from: '2024-02-15T00:00',
    to: '2024-05-15T00:00',
    borders: ['2024-01-01T00:00', '2024-04-01T00:00', '2024-07-01T00:00'],
  },
  {
    zone: 'Asia/Shanghai',
    interval: 'year',
    from: '2023-12-31T15:59',
    to: '2023-12-31T16:00',
    borders: ['2022-12-31T16:00', '2023-12-31T16:00', '2024-12-31T16:00'],
  },
  {
    // The day on which summer time begins has 23 hours.
    zone: 'America/New_York',
    interval: 'day',
    from: '2024-03-10T12:00',
    to: '2024-03-11T12:00',
    borders: ['2024-03-10T05:00', '2024-03-11T04:00', '2024-03-12T04:00'],
  },
])('getTimeRangesBetween lists each $interval from $from to $to in $zone', ({ zone, interval, from, to, borders }) => {
  const ranges = getTimeRangesBetween(zone, utc(from), utc(to), interval)
  expect(ranges.map(({ start }) => asText(start))).toEqual(borders.slice(0, -1))
  // Together with the check of the starts, this proves that there are no gaps or overlaps.
  expect(ranges.map(({ end }) => asText(end))).toEqual(borders.slice(1))
})

// The midnight of 14 July lies before the summer range and is moved by 2 hours, that of 15 July by
// 3. The first day therefore ends just before 22:00 UTC, although the second begins at 21:00: they
// overlap by an hour.
it("getRangesWithDST ends each day of the server's time zone with its last millisecond", () => {
  const summer: [number, number] = [utc('2024-07-15T00:00'), utc('2024-10-01T00:00')]
  const table = { 2024: { summer: [summer], winter: [] } }
  expect(getRangesWithDST(utc('2024-07-14T12:00'), utc('2024-07-15T12:00'), table, 'day')).toEqual([
    { start: utc('2024-07-13T22:00'), end: utc('2024-07-14T22:00') - 1 },
    { start: utc('2024-07-14T21:00'), end: utc('2024-07-15T21:00') - 1 },
  ])
})

// New York changes its clocks on 10 March and 3 November 2024. The summer time table contains
// both dates two days early.
const summer: [number, number] = [utc('2024-03-08T07:00'), utc('2024-11-01T06:00')]
const table = { 2024: { summer: [summer], winter: [] } }

// For 8 March at 21:30, the table already says summer time, which would put the next midnight at
// 21:00 UTC. The offset one day before that midnight is still 2 hours, and the smaller offset
// counts, so the day lasts until 22:00. In November the same rule gives 1 November 25 hours, from
// 21:00 to 22:00 UTC.
it.each<{ interval?: CalendarInterval; from: string; to?: string; clock?: object; borders: string[] }>([
  { from: '2024-02-15T21:59', borders: ['2024-02-14T22:00', '2024-02-15T22:00'] },
  { from: '2024-02-15T22:00', borders: ['2024-02-15T22:00', '2024-02-16T22:00'] },
  { from: '2024-02-16T00:30', borders: ['2024-02-15T22:00', '2024-02-16T22:00'] },
  { from: '2024-07-15T20:59', borders: ['2024-07-14T21:00', '2024-07-15T21:00'] },
  { from: '2024-07-15T21:00', borders: ['2024-07-15T21:00', '2024-07-16T21:00'] },
  // The last hour of trading before the weekend of a clock change, and the first hour after the weekend.
  { from: '2024-03-08T21:30', borders: ['2024-03-07T22:00', '2024-03-08T22:00'] },
  { from: '2024-03-10T21:00', borders: ['2024-03-10T21:00', '2024-03-11T21:00'] },
  { from: '2024-11-01T20:30', borders: ['2024-10-31T21:00', '2024-11-01T22:00'] },
  { from: '2024-11-03T22:00', borders: ['2024-11-03T22:00', '2024-11-04T22:00'] },
  {
    interval: 'week',
    from: '2024-03-08T21:30',
    to: '2024-03-10T21:00',
    borders: ['2024-03-03T22:00', '2024-03-10T21:00', '2024-03-17T21:00'],
  },
  { interval: 'month', from: '2024-03-31T21:00', borders: ['2024-03-31T21:00', '2024-04-30T21:00'] },
  { interval: 'year', from: '2024-12-31T22:00', borders: ['2024-12-31T22:00', '2025-12-31T22:00'] },
  // Years that are missing in the summer time table.
  { from: '2026-03-06T21:30', clock: { dst: true }, borders: ['2026-03-05T22:00', '2026-03-06T22:00'] },
  { from: '2026-03-08T21:00', clock: { dst: true }, borders: ['2026-03-08T21:00', '2026-03-09T21:00'] },
  { from: '2026-11-01T22:00', clock: { dst: true }, borders: ['2026-11-01T22:00', '2026-11-02T22:00'] },
  { from: '2026-07-15T21:00', clock: { utc: 3 }, borders: ['2026-07-15T21:00', '2026-07-16T21:00'] },
  { from: '2026-07-15T21:00', borders: ['2026-07-14T22:00', '2026-07-15T22:00'] },
])(
  "in the server's time zone, the calendar intervals from $from on have the borders $borders",
  ({ interval = 'day', from, to = from, clock, borders }) => {
    // `clock` comes last, so a row can replace the defaults. The table has only 2024, so the rows
    // for 2026 depend on `dst` and `utc`.
    const server = { utc: 2, dst: false, sumer_winter_time: table, ...clock }
    const ranges = getServerTimeRanges(utc(from), utc(to), server, interval)
    // Lists all starts and the last end. If no interval were found, the fallback 0 would give a
    // date in 1970 and a readable failure instead of an exception.
    expect([...ranges.map(({ start }) => start), ranges.at(-1)?.end].map((time) => asText(time ?? 0))).toEqual(borders)
  },
)

it('listing calendar intervals throws an error if the start is after the end, or if the interval is unknown', () => {
  const [earlier, later] = [utc('2024-02-15T00:00'), utc('2024-02-16T00:00')]
  expect(() => getTimeRangesBetween('UTC', later, earlier)).toThrow('Invalid timestamps provided.')
  expect(() => getTimeRangesBetween('UTC', Number.NaN, later)).toThrow('Invalid timestamps provided.')
  // The range is valid here, so the error comes from looking up the interval. The cast lets an
  // unknown name through the type check.
  expect(() => getRangesWithDST(earlier, later, {}, 'hour' as CalendarInterval)).toThrow('Invalid interval provided.')
})

it('times are split into date parts in a time zone, and date parts are converted back to times', () => {
  // Kathmandu is 5:45 ahead of UTC, so 18:15:07 becomes 00:00:07 on Monday, 30 December. The hour
  // is "00", not "24", and the week is already week 1 although the year is still 2024.
  expect(parseTimeByTimeZone(utc('2024-12-29T18:15:07'), 'Asia/Kathmandu')).toEqual({
    year: '2024',
    month: '12',
    day: '30',
    hours: '00',
    minutes: '00',
    seconds: '07',
    dayOfWeek: 1,
    weekNumber: 1,
  })
  // This Sunday belongs to week 53 of 2020.
  expect(parseTimeByTimeZone(utc('2021-01-03T12:00'), 'UTC')).toMatchObject({ dayOfWeek: 0, weekNumber: 53 })
  // Hour 24 on 15 February is midnight of 16 February in UTC+8, which is 16:00 UTC on the 15th.
  expect(asText(getTimestampFromDateInTimezone(2024, 2, 15, 24, 0, 0, 'UTC+08:00'))).toBe('2024-02-15T16:00')
  expect(convertToTimezone(utc('2024-02-15T01:30'), 'UTC+08:00')).toBe('2024-02-15 09:30:00')
  expect(getTimeString(5, 'other')).toBe('时间戳:5')
})

it('dates in an unknown time zone are invalid', () => {
  expect(parseTimeByTimeZone(0, 'Nowhere')).toMatchObject({ year: 'Invalid DateTime', weekNumber: Number.NaN })
  expect(convertToTimezone(0, 'Nowhere')).toBe('Invalid DateTime')
  expect(getTimestampFromDateInTimezone(2024, 1, 1, 0, 0, 0, 'Nowhere')).toBeNaN()
  // The times 0 and 1 pass the range check, but their wall times are NaN. Comparing NaN is false,
  // so the loop ends before its first interval and the list is empty.
  expect(getTimeRangesBetween('Nowhere', 0, 1)).toEqual([])
})
