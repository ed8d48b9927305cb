import { expect, test } from 'vitest'
import { partToClose, partToOpen, unitsOf } from './volumes'

const rules = { minVolume: 0.01, volumeStep: 0.01 }

test.each([
  [0.07, [0.07, 0.03, 0.02, 0.01]],
  [0.05, [0.05, 0.02, 0.01, 0.01]],
  [0, [0, 0.01, 0.01, 0.01]],
])('parts of %d lots are whole steps', (lots, parts) => {
  expect([1, 2, 3, 4].map((part) => partToOpen(lots, part, rules))).toEqual(parts)
  if (lots > 0) expect([1, 2, 3, 4].map((part) => partToClose(lots, part, rules))).toEqual(parts)
})

test('a least volume between two steps is cut for a new order, and kept for a close', () => {
  const uneven = { minVolume: 0.015, volumeStep: 0.01 }
  expect([partToOpen(0.02, 2, uneven), partToClose(0.02, 2, uneven)]).toEqual([0.01, 0.015])
  expect(partToClose(0.005, 2, uneven)).toBe(0.005)
})

test('units are exact, and shares count themselves', () => {
  expect([unitsOf('0.07', { contractSize: 100 }), unitsOf('3', { isStock: true, contractSize: 100 })]).toEqual([7, 3])
})
