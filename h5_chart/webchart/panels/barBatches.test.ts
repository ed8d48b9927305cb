import { afterEach, expect, test } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { _drawObjArray, panelPointsMap } from '../state/engine'
import type { KLinePoint } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { webChart_addPoints } from './barBatches'

afterEach(clearCharts)

const hour = 3_600_000
const start = Date.UTC(2024, 0, 10)

/** Bars of the given hours, newest first, marked with where they came from. */
const barsAt = (source: string, ...hours: number[]): (KLinePoint & { source: string })[] =>
  hours.map((at) => ({ ...makeBars(1, start + at * hour)[0], source }))

const seriesOf = (name: string) =>
  panelPointsMap[name].map((bar) => `${(bar.t - start) / hour}${'source' in bar ? bar.source : ''}`).join(' ')

const older = 0
const newer = 1

test.each([
  { page: 'an older page', type: older, at: [7, 6], series: '10s 9s 8s 7p 6p' },
  {
    page: 'an older page that begins with the oldest bar',
    type: older,
    at: [8, 7, 6],
    left: 2,
    series: '10s 9s 8s 7p 6p',
  },
  { page: 'an older page that repeats two bars', type: older, at: [9, 8, 7], series: '10s 9s 8s 7p' },
  { page: 'a newer page', type: newer, at: [12, 11], series: '12p 11p 10s 9s 8s' },
  { page: 'a page of no kind', type: undefined, at: [12, 11], series: '12p 11p 10s 9s 8s' },
  { page: 'a newer page that ends with the newest bar', type: newer, at: [12, 11, 10], series: '12p 11p 10p 9s 8s' },
  { page: 'a newer page that repeats all bars', type: newer, at: [11, 10, 9, 8], series: '11p 10p 9p 8p' },
  { page: 'a newer page with a gap', type: newer, at: [11, 10, 8], series: '11p 10p 9s 8p' },
  { page: 'a newer page that matches no bar', type: newer, at: [11, 9.5], series: '11p 10s 9.5p 9s 8s' },
  { page: 'an older page in the wrong order', type: older, at: [6, 7, 9, 7], series: '10s 9s 8s 7p 6p' },
  { page: 'a newer page in the wrong order', type: newer, at: [11, 12, 10, 12], series: '12p 11p 10p 9s 8s' },
  { page: 'a page inside the stored range', type: newer, at: [9, 8], series: '10s 9s 8s' },
  { page: 'the same after the socket was cut', type: newer, at: [9, 8], cutAt: start, series: '10s 9p 8p' },
])('merges $page', ({ type, at, series, cutAt, left = at.length }) => {
  const panel = addPanel('p', barsAt('s', 10, 9, 8))
  const stored = panelPointsMap.p
  const page = barsAt('p', ...at)
  webChart_addPoints(panel, page, type, cutAt)
  expect(seriesOf('p')).toBe(series)
  expect(page.length).toBe(left)
  expect(panelPointsMap.p, 'whoever reads the series keeps seeing it').toBe(stored)
})

test('takes more bars at once than a call takes arguments', () => {
  const panel = addPanel('p')
  const page = makeBars(200_000)
  webChart_addPoints(panel, page, newer)
  expect(panelPointsMap.p.map(({ t }) => t)).toEqual(page.map(({ t }) => t))
})

test('ticks of one time all stay, repeated ones are replaced', () => {
  const panel = addPanel('p', barsAt('s', 10, 9, 9, 8), { period: 'Tick' })
  webChart_addPoints(panel, barsAt('p', 11, 10, 9, 9), newer)
  expect(seriesOf('p')).toBe('11p 10p 9p 9p 8s')
})

test('a first page sets up the time axis, the last price and the turnover', () => {
  const panel = addPanel('p', [], { _load_one_line_time_s: start })
  const trading = [{ open: 0, close: 2400 }]
  panel.trading_session.ori_array = Array.from({ length: 7 }, () => trading)
  const page = barsAt('p', 10, 9)
  page[0].to = 77
  webChart_addPoints(panel, page, newer)
  expect(panel.idx0_timestamp).toBe(page[0].t)
  expect(panel.x_stand_array.slice(0, 2)).toEqual([
    { s: start + 10 * hour, e: start + 11 * hour },
    { s: start + 11 * hour, e: start + 12 * hour },
  ])
  expect(panel._newPrice_obj).toMatchObject({ c: page[0].c, buy: page[0].c, sell: page[0].c, a: 77 })
  expect(panel._load_one_line_time_s, 'a slot opened in the series before must open again').toBeUndefined()
})

test('a brush stroke stays on its bars when newer ones come in front', () => {
  const panel = addPanel('p', barsAt('s', 10, 9, 8))
  const stroke = createNewDrawingObj(webChart_ToolType.FREE_LINE_DRAWING, panel)
  stroke.points = [{ x: 0, y: 0, t: start + 9 * hour, xIdx: 1, xEditing: 0.25 }]
  _drawObjArray.push(stroke)
  webChart_addPoints(panel, barsAt('p', 12, 11), newer)
  expect(stroke.points[0]).toMatchObject({ xIdx: 3, xEditing: 0.25 })
})
