/*
 * Checks the geometry of two chart patterns on plain points in px, without a canvas. The triangle
 * cases compare exact corners, and the head-and-shoulders test varies one set of points by
 * mirroring, shortening and cutting it.
 */
import { expect, test } from 'vitest'
import type { Point } from '../state/records'
import { patternShape } from './form_head_shoulder'
import { triangleThrough } from './form_trigonometry'

const at = (...positions: readonly (readonly [number, number])[]): Point[] => positions.map(([x, y]) => ({ x, y }))

// In the first row, the lines y = x / 2 and y = 105 - x / 2 cross at x = 105, right of all points,
// so the vertical side stands at the leftmost x, 0.
test.each([
  ['converge to the right', at([0, 0], [10, 100], [20, 10], [30, 90]), at([0, 0], [105, 52.5], [0, 105])],
  ['converge to the left', at([100, 90], [110, 10], [120, 100], [130, 0]), at([130, 0], [25, 52.5], [130, 105])],
  ['are parallel', at([0, 0], [10, 100], [20, 10], [30, 110]), undefined],
  ['include a vertical one', at([0, 0], [10, 100], [0, 10], [30, 90]), undefined],
])('triangleThrough returns the triangle between lines that %s, if there is one', (_what, points, triangle) => {
  expect(triangleThrough(points)).toEqual(triangle)
})

test('the neckline of a head-and-shoulders pattern ends at the outer legs, or at the border', () => {
  const plot = { left: 0, top: 0, right: 400, bottom: 300 }
  const points = at([20, 200], [60, 60], [100, 100], [140, 20], [180, 100], [220, 60], [260, 200])
  const completePattern = patternShape(points, plot)
  // The first leg falls from y 200 to 60 over 40 px and meets y = 100 at x = 20 + 40 * 100 / 140,
  // about 48.6, expected as 49.
  expect(completePattern?.neckline).toEqual(at([49, 100], [231, 100]))
  expect(completePattern?.areas).toHaveLength(3)

  // The mirrored pattern without its last leg.
  const mirrored = points.map(({ x, y }) => ({ x: 400 - x, y })).slice(0, 6)
  const unfinishedPattern = patternShape(mirrored, plot)
  expect(unfinishedPattern?.neckline).toEqual(at([351, 100], [0, 100]))
  expect(unfinishedPattern?.areas).toHaveLength(2)

  // The first leg begins above the neckline, and doesn't cross it.
  const pointsWithShortLeg = [{ x: 20, y: 90 }, ...points.slice(1)]
  expect(patternShape(pointsWithShortLeg, plot)?.neckline[0]).toEqual({ x: 0, y: 100 })
  expect(patternShape(points.slice(0, 4), plot)).toBeUndefined()
})
