/*
 * Overlays a symbol X on a chart and checks which bars its series has afterwards. Before each
 * test, the chart gets three hourly slots and X gets two bars, 0 and 1 hours old. Ages count back
 * from the chart's newest bar, so a negative age is in a future slot.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { panelSuperpositionPointsMap } from '../state/engine'
import type { _PanelParam } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChart_GetSuperpositionPoints } from './barStore'
import { webChart_addNewSuperpositionPoints, webChart_addSuperpositionPoints } from './overlaySeries'

const hour = 3_600_000
const [newest] = makeBars(1)
let panel: _PanelParam

/** Returns a bar of the overlaid symbol as an array. It begins `ago` hours before the chart's newest bar. */
const barAt = (ago: number, close = 5) => {
  const t = newest.t - ago * hour
  // The order is start, end, high, open, low, close, volume, turnover.
  return [t, t + hour, 6, 5, 4, close, 10, 20, 0, 0]
}
const overlay = () => webChart_GetSuperpositionPoints('p', 'X')
const barAges = () => overlay().map((bar) => (newest.t - bar.t) / hour)

beforeEach(() => {
  panel = addPanel('p', makeBars(5))
  panel.x_stand_array = [0, 1, 2].map((i) => ({ s: newest.t + i * hour, e: newest.te + i * hour }))
  webChart_addSuperpositionPoints(panel, 'X', [barAt(0), barAt(1)], 1)
})
afterEach(() => {
  clearCharts()
  // Batches keep bars with equal times, so leftover bars would be doubled in the next test.
  delete panelSuperpositionPointsMap.p
})

test('batches of bars are added at both ends of an overlaid series', () => {
  webChart_addSuperpositionPoints(panel, 'X', [barAt(2), barAt(3)], 0)
  webChart_addSuperpositionPoints(panel, 'X', [barAt(-1)], 1)
  expect(barAges()).toEqual([-1, 0, 1, 2, 3])
  expect(overlay()[0]).toMatchObject({ h: 6, o: 5, l: 4, c: 5, v: 10, a: 20 })
})

// At -0.5, the high becomes max(6, 7) = 7 and the change 7 - 5 = 2, which is 0.4 of the previous
// close. At -2, the bar begins exactly where the next slot ends, and a slot excludes its end.
test.each([
  { live: 'in the newest slot', ago: -0.5, series: [0, 1], bar: { o: 5, h: 7, l: 4, c: 7, cha: 2, char: 0.4 } },
  { live: 'in the next slot', ago: -1.5, series: [-1, 0, 1], bar: { o: 7, h: 7, l: 7, c: 7, cha: 2, char: 0.4 } },
  { live: 'two slots ahead', ago: -2, series: [0, 1], bar: { c: 5 } },
])('a live bar of an overlaid symbol only changes the newest or the next slot ($live)', ({ ago, series, bar }) => {
  webChart_addNewSuperpositionPoints(panel, 'X', barAt(ago, 7))
  expect(barAges()).toEqual(series)
  expect(overlay()[0]).toMatchObject(bar)
})

test('a live bar of an overlaid symbol is added to the newest slot if only the chart’s own symbol has a bar there', () => {
  // X's newest bar now ends where the chart's newest slot begins, so this slot counts as empty.
  overlay().shift()
  webChart_addNewSuperpositionPoints(panel, 'X', barAt(-0.5, 7))
  expect(barAges()).toEqual([0, 1])
  expect(overlay().map((bar) => bar.c)).toEqual([7, 5])
})

test('further ticks of an overlaid symbol in the next slot change its bar there, and add no bars', () => {
  // The change stays relative to the bar before: 8 - 5 = 3.
  for (const price of [7, 9, 8]) webChart_addNewSuperpositionPoints(panel, 'X', barAt(-1.5, price))
  expect(barAges()).toEqual([-1, 0, 1])
  expect(overlay()[0]).toMatchObject({ o: 7, h: 9, l: 7, c: 8, cha: 3, char: 0.6 })
})
