import { afterEach, beforeEach, expect, test } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { drawToolModules } from '../objects/kinds'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import type { _PanelParam, DrawObj } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { magnetType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import './channel_equidistant'
import { fitLine } from './channel_regression'
import './channel_sloped'

const ctx = document.createElement('canvas').getContext('2d')!
let panel: _PanelParam

beforeEach(() => {
  panel = addPanel('main', makeBars(100), { wItem: 10 })
})
afterEach(clearCharts)

/** A channel whose first line rises from the left; the third point was tapped aside of the second. */
function addChannel(type: number, options: Partial<DrawObj> = {}): DrawObj {
  const drawing = createNewDrawingObj(type, panel)
  drawing.points = [
    { x: 100, y: 150, ing: 1 },
    { x: 200, y: 100, ing: 1 },
    { x: 240, y: 180, ing: 1 },
  ]
  Object.assign(drawing, { extendLeft: false, extendRight: false }, options)
  drawToolModules.find(type)?.draw(ctx, drawing, panel)
  return drawing
}

/** Both lines from point 1's side to point 2's. */
const linesOf = ({ assistSelect }: DrawObj) =>
  (assistSelect as { x: number; y: number }[][])
    .slice(0, 2)
    .map((line) => line.map(({ x, y }) => `${x} ${y}`).join(' - '))

test.each<[string, number, number, string, string]>([
  ['stays parallel when point 1 moves', T.EQUIDISTANT_CHANNEL, 0, '120 160 - 200 100', '120 240 - 200 180'],
  ['takes both right ends along', T.EQUIDISTANT_CHANNEL, 2, '100 150 - 220 110', '100 230 - 220 190'],
  ['gets another width from its first line', T.EQUIDISTANT_CHANNEL, 4, '100 160 - 200 110', '100 230 - 200 180'],
  ['gets another width from its second line', T.EQUIDISTANT_CHANNEL, 5, '100 150 - 200 100', '100 240 - 200 190'],
  ['has a flat bottom as long as its other line', T.FLAT_TOP_BOTTOM, 2, '100 150 - 220 100', '100 190 - 220 190'],
  ['has a flat bottom that its corner lowers', T.FLAT_TOP_BOTTOM, 3, '120 150 - 200 100', '120 190 - 200 190'],
  ['mirrors point 2', T.DISJOINT_CHANNEL, 1, '100 150 - 220 110', '100 130 - 220 170'],
  ['mirrors its corner', T.DISJOINT_CHANNEL, 3, '120 140 - 200 100', '120 140 - 200 180'],
])('a channel %s', (_name, type, handle, ...lines) => {
  const drawing = addChannel(type)
  drawing.edit_status = handle
  drawToolModules.find(type)?.drawInEditMode?.(ctx, drawing, panel, 20, 10, 0, 0)
  expect(linesOf(drawing)).toEqual(lines)
})

test.each([1, 2, 4])('the magnet leaves a channel its form when handle %i is dragged', (handle) => {
  webChart_RedrawPanel(panel)
  const drawing = addChannel(T.EQUIDISTANT_CHANNEL)
  const rise = () => drawing.points[1].y - drawing.points[0].y
  const width = () => drawing.points[2].y - drawing.points[1].y
  const before = [rise(), width()]
  Object.assign(panel, { magnet_type: magnetType.STRONG })
  drawing.edit_status = handle
  drawToolModules.find(drawing.type)?.drawInEditMode?.(ctx, drawing, panel, 0, 7, 0, 0)
  expect(handle === 4 ? rise() : width()).toBeCloseTo(before[handle === 4 ? 0 : 1], 6)
})

test('the eraser takes a channel by its band, also where that reaches into a corner of the plot', () => {
  const drawing = addChannel(T.EQUIDISTANT_CHANNEL, { extendRight: true, extendLeft: true })
  const tool = drawToolModules.find(drawing.type)!
  const inBand = [
    [150, 145],
    [345, 60],
    [4, 250],
  ]
  const places = [...inBand, [150, 90], [150, 240]]
  expect(places.map(([x, y]) => tool.isMouseIn?.(x, y, drawing, panel))).toEqual(places.map(() => false))
  expect(places.map(([x, y]) => tool.isEraserIn?.(x, y, drawing, panel))).toEqual([true, true, true, false, false])
})

test.each<[string, number[], { slope: number; start: number; deviation: number }]>([
  ['that turn', [1, 3, 2], { slope: 0.5, start: 1.5, deviation: 0.612372 }],
  ['on a line', [1, 2, 3], { slope: 1, start: 1, deviation: 0 }],
])('the line through closes %s', (_name, closes, { slope, start, deviation }) => {
  const bars = makeBars(closes.length + 2)
  closes.forEach((c, i) => {
    bars[closes.length - i] = { ...bars[0], c, h: 100 - c }
  })
  const span = { newest: 1, oldest: closes.length }
  const line = fitLine(bars, span, 'c')
  expect([line.slope, line.start]).toEqual([slope, start].map((value) => expect.closeTo(value, 9)))
  expect(line.deviation).toBeCloseTo(deviation, 6)
  expect(fitLine(bars, span, 'h')).toMatchObject({ slope: expect.closeTo(-slope), start: expect.closeTo(100 - start) })
})
