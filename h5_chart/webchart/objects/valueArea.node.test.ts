import { expect, test } from 'vitest'
import { calcPocHandle } from './valueArea'

test.each([
  ['between equal neighbours the lower price goes first', [10, 20, 30, 20, 10], 70, 0, [0, 2, 3]],
  ['the first of equal largest rows is the busiest', [4, 4, 4, 4], 70, 0, [-1, 0, 2]],
  ['a share of 100 % takes every row', [5, 9, 9, 3], 100, 0, [-1, 1, 4]],
  ['rows past the limit don’t count', [1, 2, 3, 900], 100, 3, [-1, 2, 3]],
  ['one row may be enough', [0, 90, 10], 50, 0, [0, 1, 2]],
])('%s', (_, volume, share, limit, [beforeSize, midSize, afterSize]) => {
  expect(calcPocHandle({ volume }, share, limit)).toEqual({ beforeSize, midSize, afterSize })
})

test('without rows there is no value area', () => {
  expect([calcPocHandle({}, 70), calcPocHandle({ volume: [] }, 70)]).toEqual([undefined, undefined])
})

test('the area ends where the busiest row is the last and the one below is negative', () => {
  expect(calcPocHandle({ volume: [5, -1, 6] }, 70)).toEqual({ beforeSize: 0, midSize: 2, afterSize: 3 })
})
