/*
 * Paints separators on a canvas whose `moveTo` is watched, since each vertical line begins with
 * one such call. The x positions are then turned back into bars, so the tests can name the times
 * at which separators stand.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { getXValueByIdx } from '../axes/viewport'
import { webChart_OperateHabit } from '../state/engine'
import type { TradingSession } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { draw_timeDivisionLine } from './periodSeparators'

afterEach(() => {
  clearCharts()
  delete webChart_OperateHabit.kLineTime
})

const MINUTE = 60_000
const DAY = 1440 * MINUTE

// Expected times run from new to old, as the bars are searched, and only a part of each has to
// match. 1 January 2025 lies inside the week that begins on 30 December, so both get a separator.
// At UTC-5, Monday begins at 05:00 UTC, and the first 4-hour bar after that starts at 08:00.
test.each<[string, string, string, number, string[], Partial<TradingSession>?]>([
  ['M1', 'a new hour', '2024-01-10T12:02Z', MINUTE, ['12:00', '11:00']],
  ['M30', 'a new day', '2024-01-10T01:00Z', 30 * MINUTE, ['2024-01-10T00:00', '2024-01-09T00:00']],
  ['H4', 'a new week', '2024-01-09T00:00Z', 240 * MINUTE, ['2024-01-08', '2024-01-01']],
  ['H4', 'a new week and a new year', '2025-01-02T00:00Z', 240 * MINUTE, ['2025-01-01', '2024-12-30', '2024-12-23']],
  ['D1', 'a new month', '2024-02-02T00:00Z', DAY, ['2024-02-01', '2024-01-01', '2023-12-01']],
  ['W1', 'a new year', '2024-01-15T00:00Z', 7 * DAY, ['2024-01-01', '2023-01-02']],
  [
    'H4',
    'a new week in the time zone of the exchange, not of the user',
    '2024-01-09T00:00Z',
    240 * MINUTE,
    ['2024-01-08T08:00', '2024-01-01T08:00'],
    { utc: -5 },
  ],
  [
    'H4',
    'a new week, which begins on Sunday at 21:00 in summer',
    '2026-07-13T21:00Z',
    240 * MINUTE,
    ['2026-07-12T21:00', '2026-07-05T21:00'],
    { timezone: 'velmarsh', utc: 2, dst: true },
  ],
])('on %s charts, a separator marks the start of %s', (period, _case, newest, length, expected, session = {}) => {
  const bars = makeBars(70, Date.parse(newest), length)
  // Slots of 4 px keep all 70 bars within 280 px.
  const panel = addPanel('main', bars, { period, cur_utc: 0, wItem: 4, timeDivisionLine_visibility: true })
  Object.assign(panel.trading_session, { utc: 0, ...session })
  const ctx = panel.offscreenCanvas.getContext('2d')!
  const moveTo = vi.spyOn(ctx, 'moveTo')
  draw_timeDivisionLine(ctx, panel)
  const starts = moveTo.mock.calls.map(([x]) => {
    // Allows for a shift of less than a pixel, and is still unambiguous because the slots are 4 px
    // wide.
    const index = bars.findIndex((_bar, i) => Math.abs(getXValueByIdx(i, panel) - x) < 1)
    return new Date(bars[index].t).toISOString()
  })
  expect(starts).toEqual(expected.map((part) => expect.stringContaining(part)))
})

test('if bars are labelled by their end, period separators follow the ends of the bars', () => {
  webChart_OperateHabit.kLineTime = 2
  const bars = makeBars(70, Date.parse('2024-01-10T00:30Z'), 30 * MINUTE)
  const panel = addPanel('main', bars, { period: 'M30', cur_utc: 0, timeDivisionLine_visibility: true })
  const ctx = panel.offscreenCanvas.getContext('2d')!
  const moveTo = vi.spyOn(ctx, 'moveTo')
  draw_timeDivisionLine(ctx, panel)
  // The bars at indices 0 to 3 end at 01:00, 00:30, 00:00 and 23:30, so index 2 is the first of
  // the new day. By start times it would be index 1.
  expect(moveTo.mock.calls[0][0]).toBeCloseTo(getXValueByIdx(2, panel), 0)
})
