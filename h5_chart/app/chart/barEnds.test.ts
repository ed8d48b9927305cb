import { afterEach, expect, test } from 'vitest'
import { webChartSetTradingSession } from '../../webchart/engine'
import { addPanel, clearCharts } from '../../webchart/testing/fixtures'
import { parsePeriodName } from '../tables/periods'
import { adjustCustomBarEnd, createdEndTime } from './barEnds'

afterEach(clearCharts)

/** Monday to Friday with a lunch break, in a zone without summer time. */
function stockChart(trades = true): void {
  addPanel('main')
  const day = [
    { open: 930, close: 1130 },
    { open: 1300, close: 1500 },
  ]
  const week = Array.from({ length: 7 }, (_, weekday) => (trades && weekday > 0 && weekday < 6 ? day : []))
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
  stockChart()
  expect(textOf(createdEndTime(seconds(start), parsePeriodName(name)!, 'main'))).toBe(end)
})

test('the growing bar of a user-made period ends after its missing trading days, and none loops without any', () => {
  stockChart()
  const D3 = parsePeriodName('D3')!
  const [friday, later] = [seconds('2024-03-08T15:00'), seconds('2024-03-08T16:00')]
  expect(textOf(adjustCustomBarEnd(friday, 1, later, true, D3, 'main'))).toBe('2024-03-12T15:00')
  expect(textOf(adjustCustomBarEnd(friday, 3, later, true, D3, 'main'))).toBe('2024-03-08T15:00')
  clearCharts()
  stockChart(false)
  expect(adjustCustomBarEnd(friday, 1, later, true, D3, 'main')).toBeGreaterThanOrEqual(friday)
  expect(adjustCustomBarEnd(friday, 1, later, true, D3, 'gone')).toBe(friday)
})
