/*
 * Checks the Fibonacci tools in two ways. The first tests call the geometry functions with small
 * coordinates whose results can be worked out by hand. The later ones paint drawings on a panel
 * and compare the hit test and the eraser with the painted result. The hooks in the middle apply
 * to the whole file, so every test gets a freshly painted panel, even those that don't use it.
 */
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
import { retracementLine } from './fibonacci_callback'
import { channelLine, extendLine } from './fibonacci_channel'
import { squareCorner } from './fibonacci_circle'
import { pitchfanPair } from './fibonacci_fanshaped'
import { spiralArcs } from './fibonacci_spiral'
import { fibonacciTimeLine } from './fibonacci_time'
import { circlePointAtSlot, wedgeArc } from './fibonacci_wedge'
import { timeGridLine } from './fibonaccifi_angle_line'

const area = { left: 0, top: 0, right: 300, bottom: 200 }
const at = (...positions: [x: number, y: number][]): Point[] => positions.map(([x, y]) => ({ x, y }))
/**
 * Flattens points to x, y, x, y, so that a whole line fits in one short list.
 */
const numbers = (points: readonly Point[]) => points.flatMap(({ x, y }) => [x, y])

const allOff = { extendLeft: false, extendRight: false, overturn: false }
/**
 * The move goes left and down on the screen, yet the expected lines run from the smaller x to the
 * larger one.
 */
const move = at([100, 50], [60, 150])
// A third point moves ratio 0 to its own height, and ratio 1 is then one height of the move away:
// 80 + 100 = 180, or 80 - 100 = -20 if reversed.
test.each([
  ['at the end of the move', move, allOff, [60, 150, 100, 150], [60, 50, 100, 50]],
  ['at the start of the move if reversed', move, { ...allOff, overturn: true }, [60, 50, 100, 50], [60, 150, 100, 150]],
  [
    'from border to border if extended to both sides',
    move,
    { ...allOff, extendLeft: true, extendRight: true },
    [0, 150, 300, 150],
    [0, 50, 300, 50],
  ],
  ['at the third point if there is one', [...move, ...at([90, 80])], allOff, [60, 80, 90, 80], [60, 180, 90, 180]],
  [
    'at the third point, also if reversed',
    [...move, ...at([90, 80])],
    { ...allOff, overturn: true },
    [60, 80, 90, 80],
    [60, -20, 90, -20],
  ],
])('a retracement draws the line of ratio 0 %s', (_case, points, options, zero, one) => {
  const lines = [0, 1].map((ratio) => retracementLine(points, ratio, options, area))
  expect(lines.map(numbers)).toEqual([zero, one])
})

test('Fibonacci time zones are measured from the first point, or from the third point if there is one', () => {
  // The first two points set the unit of 30 px in both cases, so ratio 3 is at 20 + 90 = 110 or at
  // 200 + 90 = 290.
  const xOf = (points: Point[]) => [0, 1, 3].map((ratio) => fibonacciTimeLine(points, ratio, area)[0].x)
  expect(xOf(at([20, 0], [50, 0]))).toEqual([20, 50, 110])
  expect(xOf(at([20, 0], [50, 0], [200, 0]))).toEqual([200, 230, 290])
})

test('a Fibonacci channel draws the line of ratio 1 through the third point, and can extend it', () => {
  // The third point is 40 below the first, so ratio 1 shifts both ends of the base line down by
  // 40.
  const line = channelLine(at([200, 100], [100, 50], [200, 140]), 1)
  expect(numbers(line)).toEqual([200, 140, 100, 90])
  const beyondFirstPoint = { extendLeft: true, extendRight: false }
  // `extendLeft` extends the line beyond its first point, even if this point is on the right.
  expect(numbers(extendLine(line, beyondFirstPoint, area))).toEqual([300, 190, 100, 90])
  // Neither line has a usable slope. The vertical one must still reach the border at y = 0, and
  // the one without a length has no direction and must stay as it is.
  const [verticalLine, emptyLine] = [at([40, 50], [40, 90]), at([40, 50], [40, 50])] as unknown as HitSegment[]
  expect(numbers(extendLine(verticalLine, beyondFirstPoint, area))).toEqual([40, 0, 40, 90])
  expect(numbers(extendLine(emptyLine, beyondFirstPoint, area))).toEqual([40, 50, 40, 50])
})

test('a pitchfan has one ray on each side of its median for each level', () => {
  // The median passes through y = 40, halfway between 20 and 60. Level 0.5 is half of the
  // remaining 20 px away on each side, at 30 and 50.
  expect(numbers(pitchfanPair(at([0, 0], [100, 20], [100, 60]), 0.5))).toEqual([100, 30, 100, 50])
})

test('the time levels of a Fibonacci fan are rounded to whole slots', () => {
  // Levels count back from the second point. Level 0.382 is 38.2 px from x = 200, which becomes 4
  // slots and gives 160. Half slots depend on the direction: 2.5 becomes 3 slots and gives 170,
  // but -2.5 becomes -2 and gives 70.
  const xOf = (width: number, levels: number[]) =>
    levels.map((level) => timeGridLine(at([100, 0], [100 + width, 90]), level, 10)[0].x)
  expect(xOf(100, [0, 0.25, 0.382, 1])).toEqual([200, 170, 160, 100])
  expect(xOf(-50, [0.5])).toEqual([70])
})

/**
 * Adding 0 turns -0 into 0, which `toEqual` would treat as different.
 */
const rounded = (value: number) => Math.round(value * 100) / 100 + 0

// Each centre is as far from the one before as the two radii differ, so the arcs join smoothly.
// From radius 3 to 5 it moves by 2, from (9, -1) to (9, 1). The other direction only mirrors y.
test.each([
  [false, [8, 0, 8, -1, 9, -1, 9, 1, 6, 1]],
  [true, [8, 0, 8, 1, 9, 1, 9, -1, 6, -1]],
])('the arcs of a Fibonacci spiral begin at its first point, with isClockwise = %s', (isClockwise, centres) => {
  const arcs = spiralArcs(at([9, 0], [13.9, 0]), { maxSegments: 4, isClockwise })
  expect(arcs.map(({ r }) => rounded(r))).toEqual([1, 2, 3, 5, 8])
  expect(numbers(arcs).map(rounded)).toEqual(centres)
})

// With slots of 10 px, an offset of 49 rounds to 50, which a radius of 48 can't reach. The point
// falls back to 40, and its y is the root of 48² - 40², about 26.53.
test.each([
  ['the nearest slot', 50, [130, 40], [30, 40]],
  ['the slot before the nearest one if that is outside the arc', 48, [149, 1], [40, 26.53]],
  ['the slot of the first point, above this point', 50, [101, -90], [0, -50]],
])('the third point of a Fibonacci wedge snaps to %s', (_case, radius, [x, y], expected) => {
  const centre = { x: 100, y: 0 }
  const point = circlePointAtSlot(centre, radius, { x, y }, 10)
  expect([point.x - 100, point.y].map(rounded)).toEqual(expected)
})

test('a Fibonacci wedge covers the smaller of the two angles between its lines', () => {
  const turnAndDirection = (second: Point, third: Point) => {
    const { startAngle, endAngle, angleState } = wedgeArc([{ x: 0, y: 0 }, second, third], 1)
    return [Math.round(((endAngle - startAngle) * 180) / Math.PI), angleState]
  }
  // On the screen these points are at 135 and -135 degrees. A plain subtraction would give 270
  // degrees, so the pair tests the jump at 180 degrees.
  const [downLeft, upLeft] = at([-10, 10], [-10, -10])
  expect([turnAndDirection(downLeft, upLeft), turnAndDirection(upLeft, downLeft)]).toEqual([
    [90, false],
    [-90, true],
  ])
})

test('with the shift key, the points of Fibonacci circles are opposite corners of a square', () => {
  const [fixedCorner] = at([100, 100])
  // The longer side sets the size, and each axis keeps its own direction: (30, -10) becomes (30,
  // -30), and (-5, 60) becomes (-60, 60).
  expect([squareCorner(fixedCorner, { x: 130, y: 90 }), squareCorner(fixedCorner, { x: 95, y: 160 })]).toEqual(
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
  'a touch hits a drawing of type %i 5 px beside the line between its points',
  (type) => {
    const drawing = addPaintedDrawing(panel, type, [
      [60, 95],
      [30, 105],
      [20, 95],
    ])
    const [p1, p2] = drawing.points
    const [x, y] = [p1.x + 0.6 * (p2.x - p1.x), p1.y + 0.6 * (p2.y - p1.y)]
    // The status is read after the hit test in the same list, because the hit test is what sets
    // it.
    expect([isMouseInSomeObj(drawing, x + 5, y, panel), drawing.edit_status]).toEqual([true, 'move'])
  },
)

test('a touch hits only the lines of Fibonacci arcs, but the eraser also hits the area between them', () => {
  const arcs = addPaintedDrawing(panel, T.FIBONACCI_ARC, [
    [50, 105],
    [25, 100],
  ])
  const [{ x, y }, end] = arcs.points
  const radius = Math.hypot(end.x - x, end.y - y)
  /**
   * Tests a touch and the eraser to the left of the centre, where there are no labels: a little below the centre, or
   * above it if `direction` is -1.
   */
  const hitResults = (radiusFraction: number, direction = 1) => {
    // 0.98² + 0.2² is almost exactly 1, so the position is `radiusFraction` times the radius from
    // the centre.
    const position = [x - 0.98 * radiusFraction * radius, y + 0.2 * direction * radiusFraction * radius] as const
    return [isMouseInSomeObj(arcs, ...position, panel), getMouseInDrawObj(...position, panel) === arcs]
  }
  // On the arc both hit. At 0.9 of the radius, between two arcs, only the eraser does. Above the
  // centre neither does, as the second point has the lower price and the arcs open downwards.
  expect([hitResults(1), hitResults(0.9), hitResults(1, -1)]).toEqual([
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
])('the eraser hits the filled areas of a Fibonacci %s, but not the empty areas between its lines', (_name, type) => {
  // The list is long enough for three points, and tools with two use its start.
  const indicesAndPrices = [[60, 95], [30, 105], [15, 90]] as const // biome-ignore format: one line
  const drawing = addPaintedDrawing(panel, type, indicesAndPrices.slice(0, getDrawObjTotalPointNum(type)))
  const tool = drawToolModules.find(type)!
  const { width, height } = panel
  // A separate, empty canvas holds this drawing alone, so any pixel that isn't transparent belongs
  // to it.
  const ctx = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
  tool.draw(ctx, drawing, panel)
  const { data } = ctx.getImageData(0, 0, width, height)
  let [filledCount, wrongCount] = [0, 0]
  // Samples every fifth pixel in both directions and leaves out the two axes.
  for (let x = 0; x < width - panel.y_axis.width; x += 5) {
    for (let y = 0; y < height - panel.x_axis.height; y += 5) {
      // Skips lines and labels, which a touch hits even a little beside them.
      if (isMouseInSomeObj(drawing, x, y, panel)) continue
      // Each pixel has four bytes, and the one at offset 3 is its opacity.
      const isFilled = data[4 * (y * width + x) + 3] > 0
      if (isFilled) filledCount++
      // For a tool without `isEraserIn` the result is undefined, which differs from both booleans,
      // so every sample would count as wrong.
      if (isFilled !== tool.isEraserIn?.(x, y, drawing, panel)) wrongCount++
    }
  }
  // Without enough filled samples, the share of wrong ones below would mean nothing.
  expect(filledCount).toBeGreaterThan(10)
  // Pixels at the edges are only partly filled.
  expect(wrongCount / filledCount).toBeLessThan(0.1)
})
