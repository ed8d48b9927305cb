/*
 * Checks the arithmetic behind the three cycle tools with plain numbers, without a chart or a
 * canvas. The tests pass points and a panel width to the exported position functions and compare
 * the x or y values that come back.
 */
import { expect, test } from 'vitest'
import { cycleCentres } from './cycle_arcs'
import { cyclicLinePositions } from './cycle_lines'
import { sineAt } from './cycle_sine'

const at = (x: number, y = 0) => ({ x, y })

// With slots of 10 px and a panel of 200 px, the points -10,000 and -9970 give a spacing of 30.
// The first index is then ceil(10,000 / 30) = 334, and -10,000 + 334 * 30 = 20.
test.each<[string, number, number, number[]]>([
  ['to the right of point 1', 100, 130, [100, 130, 160, 190]],
  ['to the left of point 1', 100, 60, [100, 60, 20]],
  ['if point 1 is far in the past', -10_000, -9970, [20, 50, 80, 110, 140, 170, 200]],
  ['if point 1 is far in the future', 10_070, 10_020, [170, 120, 70, 20]],
  ['if all lines are outside the panel', 240, 280, []],
  ['at a distance of at least one slot', 100, 101, Array.from({ length: 11 }, (_, i) => 100 + 10 * i)],
])('cyclicLinePositions returns the visible lines %s', (_name, from, to, positions) => {
  expect(cyclicLinePositions(from, to, 10, 200)).toEqual(positions)
})

test('time cycles fill the whole width of the panel, wherever their points are', () => {
  // 80,000 px are exactly 1000 diameters, so all three cases must give the same centres.
  for (const from of [100, 100 - 80_000, 100 + 80_000]) {
    expect(cycleCentres(at(from), at(from + 80), 200)).toEqual([-20, 60, 140, 220, 300])
  }
})

test.each([
  [at(100, 200), at(140, 160)],
  [at(140, 160), at(100, 200)],
])('the sine line has its crest and its trough at its two points', (p1, p2) => {
  const wave = [100, 120, 140, 180, 220].map((x) => sineAt(x, p1, p2))
  expect(wave).toEqual([200, 180, 160, 200, 160].map((y) => expect.closeTo(y, 6)))
})
