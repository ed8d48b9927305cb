/*
 * Checks that `valueAxis` finds round steps that cover zero and the values, also for empty lists,
 * missing values and tiny losses.
 */
import { expect, test } from 'vitest'
import { valueAxis } from './statsPainter'

test.each([
  [[], 0, 1],
  [[100], 0, 25],
  [[Number.NaN, 100], 0, 25],
  [[-12.5, 300], -100, 100],
  [[-0.02], -0.02, 0.005],
  [[-30, -4000], -4000, 1000],
  [[-990, 990], -1000, 500],
])('the axis for the values %j starts at %d and has steps of %d', (values, from, step) => {
  const axis = valueAxis(values)
  expect(axis.from).toBeCloseTo(from)
  expect(axis.step).toBeCloseTo(step)
})
