import { expect, test } from 'vitest'
import { isMouseInSomeObj } from '../objects/hitTest'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import type { Point } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedDrawing, addPaintedPanel } from '../testing/paintedPanel'
import { webChart_DrawToolOptionsDefault } from '../vocabulary/drawToolOptions'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { levelsInBox, lineInBox, type StepLevel } from './gann_box'
import { ratioPoint } from './gann_fan'
import { angleEnd, gridTowards, measureSquare, unitsOf } from './gann_square'
import { levelValue } from './shared/levels'

const at = (...places: [x: number, y: number][]): Point[] => places.map(([x, y]) => ({ x, y }))

test('a Gann box has each level once, in order, and none before its first point', () => {
  const steps = [1.5, '0.5', 0.5, 'x', -1, 0].map((val) => ({ val, select: true }))
  const levels = levelsInBox([...steps, { val: 1, select: false }])
  expect(levels.map(({ style }) => style.val)).toEqual([0, '0.5', 1.5])
  const points = at([100, 50], [60, 150])
  const [, half, beyond] = levels
  expect(lineInBox(points, half, true)).toEqual(at([60, 100], [100, 100]))
  expect(lineInBox(points, beyond, false)).toEqual(at([40, 50], [40, 150]))
})

test('the rays of a Gann fan run through the height of its second point, or through its side', () => {
  const steps = webChart_DrawToolOptionsDefault[webChart_ToolType.GANN_ANGLE_LINE].steps as StepLevel[]
  const points = at([0, 0], [80, -40])
  const through = steps.map(({ val }) => ratioPoint(points, levelValue(val)))
  expect(through.filter((_, i) => [0, 4, 7].includes(i))).toEqual(at([10, -40], [80, -40], [80, -10]))
})

test.each([
  ['right and down', [20, 30], [1, 2, 0]],
  ['right and up', [20, -30], [1, -2, 270]],
  ['left and down', [-20, 30], [-1, 2, 90]],
  ['left and up', [-20, -30], [-1, -2, 180]],
  ['up, for a point on the right at the same height', [20, 0], [1, -2, 270]],
  ['left, for a point straight below', [0, 30], [-1, 2, 90]],
] as const)('a Gann square opens %s', (_case, [x, y], grid) => {
  const { xStep, yStep, startAngle } = gridTowards(at([0, 0], [x, y]), 1, 2)
  expect([xStep, yStep, Math.round((startAngle * 180) / Math.PI)]).toEqual(grid)
})

test('the lines and arcs of a Gann square end on its grid', () => {
  expect([0.5, 1, 2].map(angleEnd)).toEqual(at([2.5, 5], [5, 5], [5, 2.5]))
  const arc = { select: true, lineColor: '', lineWidth: 1, lineStyle: 1 }
  expect([unitsOf({ ...arc, val1: 1.5, val2: 0 }), unitsOf({ ...arc, val1: 3, val2: 1 })]).toEqual([1.5, Math.sqrt(10)])
})

test('a Gann fan shows as long as its rays do, and a Gann square tells what lies between its points', () => {
  const panel = addPaintedPanel('main', makeBars(400), { wItem: 5, stock: { symbolId: 'S' } })
  webChart_RedrawPanel(panel)
  const fan = addPaintedDrawing(panel, webChart_ToolType.GANN_ANGLE_LINE, [
    [120, 100],
    [100, 101.5],
  ])
  const [p1, p2] = fan.points
  expect(p2.x).toBeLessThan(0)
  const slope = (p2.y - p1.y) / (p2.x - p1.x)
  expect(isMouseInSomeObj(fan, 100, p1.y + (100 - p1.x) * slope, panel)).toBe(true)

  expect(measureSquare([p1, p2], panel)).toEqual({ bars: '20', price: '1.50', slope: '0.075' })
  expect(measureSquare([p2, p1], panel)).toEqual({ bars: '-20', price: '-1.50', slope: '0.075' })
  expect(measureSquare([p1, p1], panel)).toEqual({ bars: '0', price: '0', slope: '0' })
  panel.offscreenCanvas.remove()
  clearCharts()
})
