import { afterEach, beforeEach, expect, test } from 'vitest'
import { getMouseInDrawObj, isMouseInSomeObj } from '../objects/hitTest'
import { drawToolModules } from '../objects/kinds'
import type { HitSegment } from '../paint/hit'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import type { _PanelParam, Point } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedDrawing, addPaintedPanel } from '../testing/paintedPanel'
import { getDrawObjTotalPointNum } from '../vocabulary/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import './all'
import { retracementLines } from './fibonacci_callback'
import { channelLine, extendLine } from './fibonacci_channel'
import { squareCorner } from './fibonacci_circle'
import { pitchfanPair } from './fibonacci_fanshaped'
import { spiralArcs } from './fibonacci_spiral'
import { timeZoneLines } from './fibonacci_time'
import { placeOnBar, wedgeArc } from './fibonacci_wedge'
import { timeGrid } from './fibonaccifi_angle_line'

const area = { left: 0, top: 0, right: 300, bottom: 200 }
const at = (...places: [x: number, y: number][]): Point[] => places.map(([x, y]) => ({ x, y }))
const numbers = (points: readonly Point[]) => points.flatMap(({ x, y }) => [x, y])

const plain = { extendLeft: false, extendRight: false, overturn: false }
const move = at([100, 50], [60, 150])
test.each([
  ['lies on the end of the move, and 1 on its start', move, plain, [60, 150, 100, 150], [60, 50, 100, 50]],
  ['lies on the start when turned round', move, { ...plain, overturn: true }, [60, 50, 100, 50], [60, 150, 100, 150]],
  [
    'reaches the borders',
    move,
    { ...plain, extendLeft: true, extendRight: true },
    [0, 150, 300, 150],
    [0, 50, 300, 50],
  ],
  ['lies on a third point', [...move, ...at([90, 80])], plain, [60, 80, 90, 80], [60, 180, 90, 180]],
  [
    'lies on a third point, turned round',
    [...move, ...at([90, 80])],
    { ...plain, overturn: true },
    [60, 80, 90, 80],
    [60, -20, 90, -20],
  ],
])('ratio 0 of a retracement %s', (_case, points, options, zero, one) => {
  expect(retracementLines(points, [0, 1], options, area).map(numbers)).toEqual([zero, one])
})

test('time zones count from the first point, or from a third one', () => {
  const xOf = (points: Point[]) => timeZoneLines(points, [0, 1, 3], area).map(([{ x }]) => x)
  expect(xOf(at([20, 0], [50, 0]))).toEqual([20, 50, 110])
  expect(xOf(at([20, 0], [50, 0], [200, 0]))).toEqual([200, 230, 290])
})

test('a Fibonacci channel runs through the third point at ratio 1, and goes on beyond the end that is asked for', () => {
  const line = channelLine(at([200, 100], [100, 50], [200, 140]), 1)
  expect(numbers(line)).toEqual([200, 140, 100, 90])
  const left = { extendLeft: true, extendRight: false }
  // "Left" is the side of the first point, wherever that lies.
  expect(numbers(extendLine(line, left, area))).toEqual([300, 190, 100, 90])
  const [upright, still] = [at([40, 50], [40, 90]), at([40, 50], [40, 50])] as unknown as HitSegment[]
  expect(numbers(extendLine(upright, left, area))).toEqual([40, 0, 40, 90])
  expect(numbers(extendLine(still, left, area))).toEqual([40, 50, 40, 50])
})

test('the rays of a pitchfan stand in pairs about the middle of its last two points', () => {
  expect(numbers(pitchfanPair(at([0, 0], [100, 20], [100, 60]), 0.5))).toEqual([100, 30, 100, 50])
})

test('the time levels of a Fibonacci fan stand on whole bars', () => {
  const xOf = (width: number, levels: number[]) =>
    timeGrid(at([100, 0], [100 + width, 90]), levels, 10).map(([{ x }]) => x)
  expect(xOf(100, [0, 0.25, 0.382, 1])).toEqual([200, 170, 160, 100])
  expect(xOf(-50, [0.5])).toEqual([70])
})

const rounded = (value: number) => Math.round(value * 100) / 100 + 0

test.each([
  [false, [8, 0, 8, -1, 9, -1, 9, 1, 6, 1]],
  [true, [8, 0, 8, 1, 9, 1, 9, -1, 6, -1]],
])('a Fibonacci spiral winds out of its first point, clockwise or not: %s', (isClockwise, centres) => {
  const arcs = spiralArcs(at([9, 0], [13.9, 0]), { maxSegments: 4, isClockwise })
  expect(arcs.map(({ r }) => rounded(r))).toEqual([1, 2, 3, 5, 8])
  expect(numbers(arcs).map(rounded)).toEqual(centres)
})

test.each([
  ['the nearest bar', 50, [130, 40], [30, 40]],
  ['a bar before the arc, when the nearest one lies beyond it', 48, [149, 1], [40, 26.53]],
  ["the centre's bar, above it", 50, [101, -90], [0, -50]],
])('the third point of a wedge stands on %s', (_case, distance, [x, y], place) => {
  const centre = { x: 100, y: 0 }
  const found = placeOnBar(centre, distance, { x, y }, 10)
  expect([found.x - 100, found.y].map(rounded)).toEqual(place)
})

test('a wedge spans the smaller angle between its rays', () => {
  const spans = (second: Point, third: Point) => {
    const { startAngle, endAngle, angleState } = wedgeArc([{ x: 0, y: 0 }, second, third], 1)
    return [Math.round(((endAngle - startAngle) * 180) / Math.PI), angleState]
  }
  const [downLeft, upLeft] = at([-10, 10], [-10, -10])
  expect([spans(downLeft, upLeft), spans(upLeft, downLeft)]).toEqual([
    [90, false],
    [-90, true],
  ])
})

test('circles stay round while the shift key is held', () => {
  const [holding] = at([100, 100])
  expect([squareCorner(holding, { x: 130, y: 90 }), squareCorner(holding, { x: 95, y: 160 })]).toEqual(
    at([130, 70], [40, 160]),
  )
})

let panel: _PanelParam
beforeEach(() => {
  panel = addPaintedPanel('main', makeBars(400), { wItem: 5, stock: { symbolId: 'S' } })
  webChart_RedrawPanel(panel)
})
afterEach(() => {
  panel.offscreenCanvas.remove()
  clearCharts()
})

test.each([T.FIBONACCI_CIRCLES, T.FIBONACCI_SPIRAL, T.FIBONACCI_WEDGE])(
  'a thumb takes tool %i a little beside the line between its points',
  (type) => {
    const drawing = addPaintedDrawing(panel, type, [
      [60, 95],
      [30, 105],
      [20, 95],
    ])
    const [p1, p2] = drawing.points
    const [x, y] = [p1.x + 0.6 * (p2.x - p1.x), p1.y + 0.6 * (p2.y - p1.y)]
    expect([isMouseInSomeObj(drawing, x + 5, y, panel), drawing.edit_status]).toEqual([true, 'move'])
  },
)

test('Fibonacci arcs are taken by their lines on their own side, and erased by all that they fill', () => {
  const arcs = addPaintedDrawing(panel, T.FIBONACCI_ARC, [
    [50, 105],
    [25, 100],
  ])
  const [{ x, y }, end] = arcs.points
  const radius = Math.hypot(end.x - x, end.y - y)
  // Low on the left, where no text stands.
  const hits = (share: number, side = 1) => {
    const place = [x - 0.98 * share * radius, y + 0.2 * side * share * radius] as const
    return [isMouseInSomeObj(arcs, ...place, panel), getMouseInDrawObj(...place, panel) === arcs]
  }
  expect([hits(1), hits(0.9), hits(1, -1)]).toEqual([
    [true, true],
    [false, true],
    [false, false],
  ])
})

test.each([
  ['retracement', T.FIBONACCI_RETRACEMENT_LEVELS],
  ['extension', T.FIBONACCI_EXTENSION],
  ['channel', T.FIBONACCI_CHANNELS],
  ['time extension', T.FIBONACCI_TREND_TIME],
  ['circle', T.FIBONACCI_CIRCLES],
  ['wedge', T.FIBONACCI_WEDGE],
  ['pitchfan', T.PITCHFAN],
])('the eraser hits a Fibonacci %s wherever it is filled, and nowhere else between its lines', (_name, type) => {
  const ends = [[60, 95], [30, 105], [15, 90]] as const // biome-ignore format: one line
  const drawing = addPaintedDrawing(panel, type, ends.slice(0, getDrawObjTotalPointNum(type)))
  const tool = drawToolModules.find(type)!
  const { width, height } = panel
  const ctx = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
  tool.draw(ctx, drawing, panel)
  const { data } = ctx.getImageData(0, 0, width, height)
  let [filled, wrong] = [0, 0]
  for (let x = 0; x < width - panel.y_axis.width; x += 5) {
    for (let y = 0; y < height - panel.x_axis.height; y += 5) {
      // A finger hits lines and labels, also a little beside them.
      if (isMouseInSomeObj(drawing, x, y, panel)) continue
      const isFilled = data[4 * (y * width + x) + 3] > 0
      if (isFilled) filled++
      if (isFilled !== tool.isEraserIn?.(x, y, drawing, panel)) wrong++
    }
  }
  expect(filled).toBeGreaterThan(10)
  // Pixels on the border are filled only in part.
  expect(wrong / filled).toBeLessThan(0.1)
})
