import { expect, test } from 'vitest'
import { exactRange } from './chartRange'

test.each([
  ['close together', 1.0849, 1.08495, 5, [1.08489, 1.08495]],
  ['apart', 1.0849, 1.08512, 5, null],
  ['in another head of decimals', 1.08999, 1.09003, 5, null],
  ['of a symbol with seven decimals', 0.0000123, 0.0009, 7, [0.0000122, 0.0009]],
  ['of a symbol without decimals', 100, 900, 0, [100, 900]],
])('prices %s', (_, min, max, precision, range) => {
  expect(exactRange(min, max, precision)).toEqual(range)
})
