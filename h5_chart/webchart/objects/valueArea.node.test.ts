/*
 * Checks how `calcPocHandle` grows a value area around the largest row. Both bounds lie just
 * outside the area, so -1 or the number of rows means that it reaches that end.
 */
import { expect, test } from 'vitest'
import { calcPocHandle } from './valueArea'

// In the first case, the limit is 72 % of 90, or 64.8. Row 2 has 30, and row 1 wins the tie, which
// makes 50. Another 20 would exceed the limit.
test.each([
  ['of two rows with equal volumes, the one with the lower price comes first', [10, 20, 30, 20, 10], 70, 0, [0, 2, 3]],
  ['the first of several largest rows is the point of control', [4, 4, 4, 4], 70, 0, [-1, 0, 2]],
  ['a value area of 100 % contains every row', [5, 9, 9, 3], 100, 0, [-1, 1, 4]],
  ['rows after the limit are ignored', [1, 2, 3, 900], 100, 3, [-1, 2, 3]],
  ['the value area may consist of one row', [0, 90, 10], 50, 0, [0, 1, 2]],
])('value area of a volume profile: %s', (_, volume, percent, limit, [beforeSize, midSize, afterSize]) => {
  expect(calcPocHandle({ volume }, percent, limit)).toEqual({ beforeSize, midSize, afterSize })
})

test('a profile without rows has no value area', () => {
  expect([calcPocHandle({}, 70), calcPocHandle({ volume: [] }, 70)]).toEqual([undefined, undefined])
})

// Row 1 lowers the sum from 6 to 5. Then row 0 would make 10, above the limit of 7.2.
test('the value area may contain a row with a negative volume', () => {
  expect(calcPocHandle({ volume: [5, -1, 6] }, 70)).toEqual({ beforeSize: 0, midSize: 2, afterSize: 3 })
})

test.each([
  { rows: '[5, null, 5]', area: { beforeSize: -1, midSize: 0, afterSize: 2 } },
  { rows: '[4, null, 9, null, 4]', area: { beforeSize: 0, midSize: 2, afterSize: 3 } },
])('rows without a volume count as 0 in a value area: $rows', ({ rows, area }) => {
  expect(calcPocHandle({ volume: JSON.parse(rows) }, 70)).toEqual(area)
})
