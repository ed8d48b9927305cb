/*
 * Compares the server's offset at seven instants around New York's two clock changes, for settings
 * with and without a summer time table.
 */
import { expect, it } from 'vitest'
import { type ServerClock, serverOffsetHours } from './serverClock'

// New York changes its clocks on 8 March and 1 November 2026 at 2:00. The summer time table contains
// both dates two days early.
const times = ['03-06T06:59', '03-06T21:59', '03-08T06:59', '03-08T07:00', '10-30T20:59', '11-01T05:59', '11-01T06:00']
const summer: [number, number] = [Date.parse('2026-03-06T07:00Z'), Date.parse('2026-10-30T06:00Z')]
const table = { 2026: { summer: [summer], winter: [] } }

// Without a table, `dst` decides and `utc` is ignored: at 03-08T07:00 New York is at -4, and -4 +
// 7 = 3. With a table, its dates decide, so 10-30T20:59 already gives 2.
it.each<{ clock: Partial<ServerClock>; offsets: number[] }>([
  { clock: { utc: 2, dst: true }, offsets: [2, 2, 2, 3, 3, 3, 2] },
  { clock: { utc: 3, dst: true }, offsets: [2, 2, 2, 3, 3, 3, 2] },
  { clock: { utc: 2 }, offsets: [2, 2, 2, 2, 2, 2, 2] },
  { clock: { utc: 3 }, offsets: [3, 3, 3, 3, 3, 3, 3] },
  { clock: { utc: 2, dst: true, sumer_winter_time: table }, offsets: [2, 3, 3, 3, 2, 2, 2] },
  { clock: { utc: 3, sumer_winter_time: table }, offsets: [2, 3, 3, 3, 2, 2, 2] },
])("with the settings $clock, the server's offsets around the clock changes are $offsets", ({ clock, offsets }) => {
  // The empty default table makes rows without their own table fall back to `dst` or `utc`.
  const server = { utc: 2, dst: false, sumer_winter_time: {}, ...clock }
  expect(times.map((time) => serverOffsetHours(Date.parse(`2026-${time}Z`), server))).toEqual(offsets)
})
