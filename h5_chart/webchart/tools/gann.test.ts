import { expect, test } from 'vitest'
import type { Point } from '../state/records'
import { webChart_DrawToolOptionsDefault } from '../vocabulary/drawToolOptions'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { levelsInBox, lineInBox, type StepLevel } from './gann_box'
import { ratioPoint } from './gann_fan'
import { angleEnd, gridTowards, unitsOf } from './gann_square'
import { levelValue } from './levels'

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
