/*
 * Checks what becomes of typed texts when a field is left or its button is tapped, with bounds
 * whose step gives two decimals.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { leaveField, settleField, settleOnStep, stepOn } from './steps'

const bounds = { min: 0.01, max: 100, step: 0.01 }

afterEach(() => vi.restoreAllMocks())

test.each([
  ['0.5', '0.50', '0.51'],
  ['0,5', '0.50', '0.51'],
  ['٠٫٥', '0.50', '0.51'],
  ['۱۲', '12.00', '12.01'],
  ['0..5', '1', '0..5'],
])('a field in which %s was typed settles on %s, and its button makes it %s', (text, settled, stepped) => {
  // Two points make '0..5' NaN, so settling returns the earlier '1', while the button leaves the
  // text alone. '٠٫٥' first becomes '0,5', then 0.5.
  expect([settleOnStep(text, '1', bounds), stepOn(text, 0.01, bounds)]).toEqual([settled, stepped])
})

test.each([
  ['0.5', true],
  ['0,50', true],
  ['.5', true],
  ['0.057', false],
  ['1,000', false],
  ['1,234.5', false],
  ['0..5', false],
  ['', false],
  ['101', false],
  ['0', false],
])('a tap that leaves a field with %j counts: %j', (text, counts) => {
  const now = vi.spyOn(performance, 'now').mockReturnValue(1e6)
  settleField(null, text, '1', bounds)
  expect(leaveField()).toBe(counts)
  now.mockReturnValue(1.001e6)
  expect(leaveField()).toBe(true)
})
