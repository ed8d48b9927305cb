/*
 * Checks that columns passed by a host become the same bars from texts as from numbers, and that a
 * bar opening at 0 is dropped.
 */
import { expect, test } from 'vitest'
import { columnsToBars } from './parseBars'

/**
 * The oldest entry has only zero prices, so two of the three bars remain.
 */
const numbers = {
  t: [7200, 3600, 0],
  te: [10800, 7200, 3600],
  o: [999, 1000, 0],
  h: [1001, 1002, 0],
  l: [998, 997, 0],
  c: [1000, 999, 0],
}

test('prices that a host passes as texts result in the same bars as numbers', () => {
  const texts = JSON.parse(JSON.stringify(numbers, (_, value) => (typeof value === 'number' ? String(value) : value)))
  expect(columnsToBars(texts)).toEqual(columnsToBars(numbers))
})

test('bars without a price are omitted', () => {
  expect(columnsToBars(numbers)).toMatchObject([
    { o: 999, l: 998 },
    { o: 1000, l: 997 },
  ])
})
