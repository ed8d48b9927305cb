/*
 * Checks how `webChart_addPoints` merges a batch into the stored bars of a panel, and which data
 * of the panel it updates. Each test fills a panel named `p`, passes a batch, and reads the result
 * from `panelPointsMap`, the panel or a drawing. `barsAt` marks bars with a source letter, so that
 * the string from `seriesOf` shows which stored bars were kept and which were replaced.
 */
import { afterEach, expect, test } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { _drawObjArray, panelPointsMap } from '../state/engine'
import type { KLinePoint } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { webChart_addPoints } from './barBatches'

// Bars and drawings are in module state that all tests share, so leftovers of one test could
// change the next.
afterEach(clearCharts)

const hour = 3_600_000
const start = Date.UTC(2024, 0, 10)

/** Creates bars of the given hours, newest first. `source` marks where the bars come from. */
const barsAt = (source: string, ...hours: number[]): (KLinePoint & { source: string })[] =>
  hours.map((at) => ({ ...makeBars(1, start + at * hour)[0], source }))

/**
 * Lists the hours of the stored bars with their sources: "s" for bars that were stored before,
 * "b" for bars of the batch.
 */
const seriesOf = (name: string) =>
  panelPointsMap[name].map((bar) => `${(bar.t - start) / hour}${'source' in bar ? bar.source : ''}`).join(' ')

/**
 * Values of the parameter `direction`. Only 0 means older; any other value, also undefined, means
 * newer.
 */
const older = 0
const newer = 1

// Each batch meets stored bars of the hours 10, 9 and 8. In the row with `lostAt` at hour 8, the
// batch bar 8.5 lasts until 9.5 and so replaces the stored bar 9. Bar 10 overlaps no batch bar and
// stays. Bar 8 overlaps 8.5, but stays because it doesn't begin after `lostAt`.
test.each([
  { effect: 'adds the bars of an older batch', type: older, hours: [7, 6], series: '10s 9s 8s 7b 6b' },
  {
    effect: 'removes the repeated bar from an older batch',
    type: older,
    hours: [8, 7, 6],
    remaining: 2,
    series: '10s 9s 8s 7b 6b',
  },
  { effect: 'keeps the bars that an older batch repeats', type: older, hours: [9, 8, 7], series: '10s 9s 8s 7b' },
  { effect: 'adds the bars of a newer batch', type: newer, hours: [12, 11], series: '12b 11b 10s 9s 8s' },
  { effect: 'takes a batch without a type as newer', type: undefined, hours: [12, 11], series: '12b 11b 10s 9s 8s' },
  {
    effect: 'replaces a bar that a newer batch repeats',
    type: newer,
    hours: [12, 11, 10],
    series: '12b 11b 10b 9s 8s',
  },
  { effect: 'replaces all bars with a newer batch', type: newer, hours: [11, 10, 9, 8], series: '11b 10b 9b 8b' },
  { effect: 'keeps a bar that a newer batch lacks', type: newer, hours: [11, 10, 8], series: '11b 10b 9s 8b' },
  { effect: 'adds a bar between older ones', type: newer, hours: [11, 9.5], series: '11b 10s 9.5b 9s 8s' },
  {
    effect: 'keeps the newest bar if a newer batch begins before its end',
    type: newer,
    hours: [11.5, 10.5],
    series: '11.5b 10.5b 10s 9s 8s',
  },
  { effect: 'sorts an older batch', type: older, hours: [6, 7, 9, 7], series: '10s 9s 8s 7b 6b' },
  { effect: 'sorts a newer batch', type: newer, hours: [11, 12, 10, 12], series: '12b 11b 10b 9s 8s' },
  { effect: 'ignores a batch within the stored range', type: newer, hours: [9, 8], series: '10s 9s 8s' },
  {
    effect: 'replaces the bars after a lost connection that overlap those of the batch',
    type: newer,
    hours: [11.5, 8.5],
    lostAt: start + 8 * hour,
    series: '11.5b 10s 8.5b 8s',
  },
])(
  'merging a batch of bars: webChart_addPoints $effect',
  ({ type, hours, series, lostAt, remaining = hours.length }) => {
    const panel = addPanel('p', barsAt('s', 10, 9, 8))
    const stored = panelPointsMap.p
    const batch = barsAt('b', ...hours)
    webChart_addPoints(panel, batch, type, lostAt)
    expect(seriesOf('p')).toBe(series)
    // The caller counts added bars by this length. Only an older batch whose first bar repeats the
    // oldest stored bar gets shorter: 8, 7, 6 becomes 7, 6.
    expect(batch.length).toBe(remaining)
    expect(panelPointsMap.p, 'the array stays the same').toBe(stored)
  },
)

// Spreading so many bars into the arguments of `push` or `splice` could throw a RangeError.
test('webChart_addPoints merges a batch with more bars than a function call can have arguments', () => {
  const panel = addPanel('p')
  const batch = makeBars(200_000)
  webChart_addPoints(panel, batch, newer)
  expect(panelPointsMap.p.map(({ t }) => t)).toEqual(batch.map(({ t }) => t))
})

test('a newer batch replaces the stored ticks that it repeats, even if several ticks have the same time', () => {
  const panel = addPanel('p', barsAt('s', 10, 9, 9, 8.5), { period: 'Tick' })
  // The oldest tick of the batch is at hour 9, and three stored ticks are at this time or later.
  // All three are removed, and 8.5 stays.
  webChart_addPoints(panel, barsAt('b', 11, 10, 9, 9), newer)
  expect(seriesOf('p')).toBe('11b 10b 9b 9b 8.5s')
  // Without the time of the lost connection, this batch would be ignored, because it lies within
  // the stored range.
  webChart_addPoints(panel, barsAt('c', 10, 9, 9), newer, start + 9 * hour)
  expect(seriesOf('p'), 'after a lost connection').toBe('11b 10c 9c 9c 8.5s')
})

test('the first batch of bars sets up the time axis, the last price and the turnover', () => {
  const panel = addPanel('p', [], { _load_one_line_time_s: start })
  const trading = [{ open: 0, close: 2400 }]
  panel.trading_session.ori_array = Array.from({ length: 7 }, () => trading)
  const batch = barsAt('b', 10, 9)
  // The turnover of a loaded bar is in `to`. The merge copies it to `a`, from which the last price
  // gets it.
  batch[0].to = 77
  webChart_addPoints(panel, batch, newer)
  expect(panel.idx0_timestamp).toBe(batch[0].t)
  expect(panel.x_stand_array.slice(0, 2)).toEqual([
    { s: start + 10 * hour, e: start + 11 * hour },
    { s: start + 11 * hour, e: start + 12 * hour },
  ])
  expect(panel._newPrice_obj).toMatchObject({ c: batch[0].c, buy: batch[0].c, sell: batch[0].c, a: 77 })
  expect(panel._load_one_line_time_s, 'the live feed may open this slot again').toBeUndefined()
})

test('a brush stroke stays on its bars when newer bars are added', () => {
  const panel = addPanel('p', barsAt('s', 10, 9, 8))
  const stroke = createNewDrawingObj(webChart_ToolType.FREE_LINE_DRAWING, panel)
  stroke.points = [{ x: 0, y: 0, t: start + 9 * hour, xIdx: 1, xEditing: 0.25 }]
  _drawObjArray.push(stroke)
  webChart_addPoints(panel, barsAt('b', 12, 11), newer)
  // Two newer bars move the bar of hour 9 from index 1 to 3. The offset `xEditing` stays the same.
  expect(stroke.points[0]).toMatchObject({ xIdx: 3, xEditing: 0.25 })
})
