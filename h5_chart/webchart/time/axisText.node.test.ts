/*
 * Checks the texts of time labels against fixed UTC times. Axis labels depend on their left
 * neighbour, which the formatter remembers between calls, so each row is formatted in order,
 * starting at index 0. Tips are complete dates and ignore that memory. Periods below one day use
 * the offset passed in, while D1 uses the exchange's zone, here Athens.
 */
import { expect, test } from 'vitest'
import { webChartPanelArray } from '../state/engine'
import type { _PanelParam } from '../state/records'
import { axisX_time_text_format } from './axisText'

const panel = { name: 'main', panel_type: 0, cur_utc: 0, trading_session: { timezone: 'Europe/Athens' } } as _PanelParam
webChartPanelArray.push(panel)

const textOf = (period: string, time: string, i: number, offsetHours = 0, iscrossTipText = false) =>
  axisX_time_text_format({ time: Date.parse(time), period, offsetHours, i, iscrossTipText, panelParam: panel })

// A week's key includes the year: 31 December 2024 and 1 January 2025 both lie in week 1, but the
// second label still needs its date. In the D1 row, 22:00 UTC is midnight in Athens, so each label
// shows the next day.
test.each([
  [
    'a new day, up to H1',
    'H1',
    ['2024-01-09T08:00Z', '2024-01-09T22:00Z', '2024-01-10T12:00Z'],
    ['Jan 09 08:00', '22:00', 'Jan 10 12:00'],
  ],
  [
    'a new week, up to H4',
    'H4',
    ['2024-01-05T08:00Z', '2024-01-07T20:00Z', '2024-01-08T00:00Z'],
    ['Jan 05 08:00', '20:00', 'Jan 08 00:00'],
  ],
  ['a new year within a week', 'H4', ['2024-12-31T08:00Z', '2025-01-01T08:00Z'], ['Dec 31 08:00', 'Jan 01 08:00']],
  [
    'a new month, below D1',
    'H12',
    ['2024-01-05T00:00Z', '2024-01-30T12:00Z', '2024-02-01T00:00Z'],
    ['Jan 05 00:00', '12:00', 'Feb 01 00:00'],
  ],
  [
    'a new year, from D1 on',
    'D1',
    ['2023-12-29T22:00Z', '2023-12-31T22:00Z', '2024-03-04T22:00Z'],
    ['Dec 30, 2023', 'Jan 01, 2024', 'Mar 05'],
  ],
])('an axis label shows what has changed since the previous label: %s', (_case, period, times, texts) => {
  // The index 0 clears the key left by the previous row.
  expect(times.map((time, i) => textOf(period, time, i))).toEqual(texts)
})

test("labels of periods below one day use the user's time zone", () => {
  // 20:00 plus 5.5 hours is 01:30 on the next day.
  expect(textOf('M1', '2024-01-09T20:00Z', 0, 5.5)).toBe('Jan 10 01:30')
})

test.each([
  ['S5', 'Jan 09, 2024 08:30:15'],
  ['M5', 'Jan 09, 2024 08:30'],
  ['D1', 'Jan 09, 2024'],
])('a tip for the period %s contains the full date: %s', (period, text) => {
  expect(textOf(period, '2024-01-09T08:30:15Z', 0, 0, true)).toBe(text)
})
