/*
 * Checks how lots are split into parts, rounded and converted to units.
 */
import { expect, test } from 'vitest'
import { lotsToClose, lotsToOpen, unitsOf } from './volumes'

const rules = { minVolume: 0.01, volumeStep: 0.01 }

// For example, 0.07 / 4 = 0.0175, which becomes 0.01.
test.each([
  [0.07, [0.07, 0.03, 0.02, 0.01]],
  [0.05, [0.05, 0.02, 0.01, 0.01]],
  [0, [0, 0.01, 0.01, 0.01]],
])(
  'a half, a third and a quarter of %d lots are rounded down to the volume step, but not below the minimum volume',
  (lots, parts) => {
    expect([1, 2, 3, 4].map((part) => lotsToOpen(lots, part, rules))).toEqual(parts)
    // Zero is left out because `lotsToClose` is capped at the order's size and would return 0, not
    // 0.01.
    if (lots > 0) expect([1, 2, 3, 4].map((part) => lotsToClose(lots, part, rules))).toEqual(parts)
  },
)

test('a minimum volume between two steps is rounded down for a new order, but not when an order is closed', () => {
  const uneven = { minVolume: 0.015, volumeStep: 0.01 }
  // Opening raises 0.01 to 0.015, then rounds down; closing rounds first, then raises.
  expect([lotsToOpen(0.02, 2, uneven), lotsToClose(0.02, 2, uneven)]).toEqual([0.01, 0.015])
  expect(lotsToClose(0.005, 2, uneven)).toBe(0.005)
})

test('lots are converted to exact units, except for stocks, whose size is in units already', () => {
  expect([unitsOf('0.07', { contractSize: 100 }), unitsOf('3', { isStock: true, contractSize: 100 })]).toEqual([7, 3])
})
