import { expect, test } from 'vitest'
import type { Point } from '../state/records'
import { neckAndShoulders } from './form_head_shoulder'
import { triangleThrough } from './form_trigonometry'

const at = (...places: readonly (readonly [number, number])[]): Point[] => places.map(([x, y]) => ({ x, y }))

test.each([
  ['closing to the right', at([0, 0], [10, 100], [20, 10], [30, 90]), at([0, 0], [105, 52.5], [0, 105])],
  ['closing to the left', at([100, 90], [110, 10], [120, 100], [130, 0]), at([130, 0], [25, 52.5], [130, 105])],
  ['of lines that run alike', at([0, 0], [10, 100], [20, 10], [30, 110]), undefined],
  ['with an upright line', at([0, 0], [10, 100], [0, 10], [30, 90]), undefined],
])('a triangle %s', (_what, points, triangle) => {
  expect(triangleThrough(points)).toEqual(triangle)
})

test('the neckline ends at the outer legs, or at the border where they do not reach it', () => {
  const plot = { left: 0, top: 0, right: 400, bottom: 300 }
  const points = at([20, 200], [60, 60], [100, 100], [140, 20], [180, 100], [220, 60], [260, 200])
  const whole = neckAndShoulders(points, plot)
  expect(whole?.neckline).toEqual(at([49, 100], [231, 100]))
  expect(whole?.areas).toHaveLength(3)

  // Mirrored, and without the last leg.
  const mirrored = points.map(({ x, y }) => ({ x: 400 - x, y })).slice(0, 6)
  const unfinished = neckAndShoulders(mirrored, plot)
  expect(unfinished?.neckline).toEqual(at([351, 100], [0, 100]))
  expect(unfinished?.areas).toHaveLength(2)

  const shallow = [{ x: 20, y: 90 }, ...points.slice(1)]
  expect(neckAndShoulders(shallow, plot)?.neckline[0]).toEqual({ x: 0, y: 100 })
  expect(neckAndShoulders(points.slice(0, 4), plot)).toBeUndefined()
})
