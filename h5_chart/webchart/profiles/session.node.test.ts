/*
 * Checks that `sessionAt` and `sessionsOf` turn daily hours at a fixed offset from UTC into the
 * right spans of time. Times are written as a day and time in May 2024. `at` converts them to ms,
 * and `dayAndTime` converts results back, so that the expected sessions can be read as text.
 */
import { expect, test } from 'vitest'
import { sessionAt, sessionsOf } from './session'

const at = (text: string) => Date.parse(`2024-05-${text}Z`)
const dayAndTime = (time: number) => new Date(time).toISOString().slice(8, 16)
const allDay = { startTime: '00:00', endTime: '24:00' }
const newYork = { startTime: '09:30', endTime: '16:00', utc: -5 }
/**
 * The default for `now`. It is later than all bars below, so a session is only dropped as not yet
 * begun in the case that sets its own `now`.
 */
const later = at('31T00:00')

/** Returns one bar for each pair of times, newest first. */
const barsOf = (...slots: [from: string, to: string][]) =>
  slots.map(([from, to]) => ({ t: at(from), te: at(to) })).reverse()

// In the last case, 05:15 at an offset of 5:45 is 30 minutes before midnight UTC, so the start
// wraps to 23:30. The 18:45 hours up to 24:00 then end at 18:15 on the next day.
test.each([
  [{ ...allDay, utc: 8 }, '03T16:00', '04T16:00'],
  [{ ...allDay, utc: 5.5 }, '03T18:30', '04T18:30'],
  [{ ...allDay, utc: '' }, '03T00:00', '04T00:00'],
  [newYork, '03T14:30', '03T21:00'],
  [{ ...allDay, startTime: '23:45', utc: -3.5 }, '03T03:15', '03T03:30'],
  [{ ...allDay, startTime: '05:15', utc: 5.75 }, '03T23:30', '04T18:15'],
])('a session with the hours %o lasts from %s to %s', (hours, from, to) => {
  const session = { t: at(from), te: at(to) }
  expect(sessionAt(at(from), hours)).toEqual(session)
  expect(sessionAt(at(to) - 1, hours)).toEqual(session)
  // The end is exclusive. At `to`, the all-day hours give the next session, and shorter hours give
  // undefined.
  expect(sessionAt(at(to), hours)?.t).not.toBe(at(from))
})

// In the first case, the bar of Friday ends at 04T00:00, which is already Saturday, so that
// session counts. The session of Sunday ends exactly when the bar of Monday begins, so it is left
// out.
test.each([
  {
    name: 'of Saturday, too, if the last bar of Friday ends at midnight',
    bars: barsOf(['03T00:00', '04T00:00'], ['06T00:00', '07T00:00']),
    hours: { ...allDay, utc: 0 },
    sessions: ['06T00:00 07T00:00', '04T00:00 05T00:00', '03T00:00 04T00:00'],
  },
  {
    name: 'that begin on the previous day in UTC',
    bars: barsOf(['06T01:30', '06T07:00']),
    hours: { ...allDay, utc: 8 },
    sessions: ['05T16:00 06T07:00'],
  },
  {
    name: 'up to the end of the newest bar',
    bars: barsOf(['02T14:30', '02T21:00'], ['03T13:30', '03T14:30'], ['03T14:30', '03T15:30']),
    hours: newYork,
    sessions: ['03T14:30 03T15:30', '02T14:30 02T21:00'],
  },
  {
    name: 'that have already begun',
    bars: barsOf(['03T12:00', '03T16:00']),
    hours: newYork,
    now: at('03T13:00'),
    sessions: [],
  },
  { name: 'of a chart without bars', bars: [], hours: newYork, sessions: [] },
])('sessionsOf returns the sessions $name', ({ bars, hours, now = later, sessions }) => {
  expect(sessionsOf(bars, hours, now).map(({ t, te }) => `${dayAndTime(t)} ${dayAndTime(te)}`)).toEqual(sessions)
})
