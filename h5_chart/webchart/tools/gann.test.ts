/*
 * Checks the Gann tools at two depths. The first tests call the pure geometry functions with plain
 * points, where y grows downwards. The last two place a drawing on a painted panel through
 * `addOldDrawing`, because hit testing and measuring need real bar and price positions.
 */
import { expect, onTestFinished, test } from 'vitest'
import { isMouseInSomeObj } from '../objects/hitTest'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import type { Point } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedDrawing, addPaintedPanel } from '../testing/paintedPanel'
import { webChart_DrawToolOptionsDefault } from '../vocabulary/drawToolOptions'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { priceLine, sortedLevels, timeLine } from './gann_box'
import { rayTarget } from './gann_fan'
import { angleLineEnd, arcRadiusInCells, gridTowards, measureSquare } from './gann_square'
import { parseLevel, type StepLevel } from './shared/levels'

const at = (...positions: [x: number, y: number][]): Point[] => positions.map(([x, y]) => ({ x, y }))

test('a Gann box sorts its levels without duplicates and negative values', () => {
  // The text '0.5' and the number 0.5 count as the same level, and 'x' has no numeric value. The
  // deselected level 1 must be missing, too.
  const steps = [1.5, '0.5', 0.5, 'x', -1, 0].map((val) => ({ val, select: true }))
  const levels = sortedLevels([...steps, { val: 1, select: false }])
  expect(levels.map(({ text }) => text)).toEqual(['0', '0.5', '1.5'])
})

test('the lines of a Gann box lie at the ratios of its levels', () => {
  const points = at([100, 50], [60, 150])
  expect(priceLine(points, 0.5)).toEqual(at([60, 100], [100, 100]))
  // Level 1.5 lies beyond point 2: x = 100 - 40 * 1.5 = 40.
  expect(timeLine(points, 1.5)).toEqual(at([40, 50], [40, 150]))
})

test('each ray of a Gann fan has the slope that its ratio defines', () => {
  const steps = webChart_DrawToolOptionsDefault[webChart_ToolType.GANN_ANGLE_LINE].steps as StepLevel[]
  const points = at([0, 0], [80, -40])
  const rayPoints = steps.map(({ val }) => rayTarget(points, parseLevel(val)))
  // Ratio 1/8 reaches the full height after 80 / 8 = 10 px, ratio 1 ends at point 2, and ratio 4
  // covers a quarter of the height, -40 / 4 = -10.
  expect(rayPoints.filter((_, i) => [0, 4, 7].includes(i))).toEqual(at([10, -40], [80, -40], [80, -10]))
})

test.each([
  ['to the right and down', [20, 30], [1, 2, 0]],
  ['to the right and up', [20, -30], [1, -2, 270]],
  ['to the left and down', [-20, 30], [-1, 2, 90]],
  ['to the left and up', [-20, -30], [-1, -2, 180]],
  ['upwards if its points have the same price', [20, 0], [1, -2, 270]],
  ['to the left if its points have the same time', [0, 30], [-1, 2, 90]],
] as const)('a Gann square extends %s', (_case, [x, y], expected) => {
  const { xStep, yStep, startAngle } = gridTowards(at([0, 0], [x, y]), 1, 2)
  // The angle is converted from radians and rounded, so that floating-point errors don't matter.
  expect([xStep, yStep, Math.round((startAngle * 180) / Math.PI)]).toEqual(expected)
})

test('the angle lines of a Gann square end at the border of its grid', () => {
  // A ratio below 1 ends at the far row, a ratio above 1 at the far column: 5 / 2 = 2.5.
  expect([0.5, 1, 2].map(angleLineEnd)).toEqual(at([2.5, 5], [5, 5], [5, 2.5]))
})

test('each arc of a Gann square runs through its point of the grid', () => {
  const arc = { select: true, lineColor: '', lineWidth: 1, lineStyle: 1 }
  // Row 0 takes the column as the radius, row 1 the diagonal: the square root of 3² + 1².
  expect([arcRadiusInCells({ ...arc, val1: 1.5, val2: 0 }), arcRadiusInCells({ ...arc, val1: 3, val2: 1 })]).toEqual([
    1.5,
    Math.sqrt(10),
  ])
})

/** Adds a chart with a drawing from bar 120 to bar 100. Both bars are older than the visible ones. */
function addOldDrawing(type: number) {
  const panel = addPaintedPanel('main', makeBars(400), { wItem: 5, stock: { symbolId: 'S' } })
  webChart_RedrawPanel(panel)
  const drawing = addPaintedDrawing(panel, type, [
    [120, 100],
    [100, 101.5],
  ])
  // Runs even if an expectation fails, so the canvas and the charts don't leak into the next test.
  onTestFinished(() => {
    panel.offscreenCanvas.remove()
    clearCharts()
  })
  return { panel, drawing }
}

test("a Gann fan can be hit even if its second point isn't visible", () => {
  const { panel, drawing: fan } = addOldDrawing(webChart_ToolType.GANN_ANGLE_LINE)
  const [p1, p2] = fan.points
  // Guards the setup: with point 2 in view, the hit below would prove nothing about hidden points.
  expect(p2.x).toBeLessThan(0)
  const slope = (p2.y - p1.y) / (p2.x - p1.x)
  // Follows the ray through both points to x = 100.
  expect(isMouseInSomeObj(fan, 100, p1.y + (100 - p1.x) * slope, panel)).toBe(true)
})

test('a Gann square measures the bars and the price change between its points', () => {
  const { panel, drawing: square } = addOldDrawing(webChart_ToolType.GANN_SQUARE)
  const [p1, p2] = square.points
  expect(measureSquare([p1, p2], panel)).toEqual({ bars: '20', price: '1.50', slope: '0.075' })
  expect(measureSquare([p2, p1], panel)).toEqual({ bars: '-20', price: '-1.50', slope: '0.075' })
  // Here the slope is 0 / 0, which isn't finite and becomes '0'.
  expect(measureSquare([p1, p1], panel)).toEqual({ bars: '0', price: '0', slope: '0' })
})
