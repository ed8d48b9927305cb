/*
 * Checks when `tightRange` returns a range of its own, and when it leaves the prices to
 * `roundedRange`.
 */
import { expect, test } from 'vitest'
import { tightRange } from './chartRange'

// In the first row, the last three decimals are 490 and 495. They differ by at most 6, so the
// range starts one unit below the minimum.
test.each([
  ['close together', 1.0849, 1.08495, 5, [1.08489, 1.08495]],
  ['far apart', 1.0849, 1.08512, 5, null],
  ['with different leading decimals', 1.08999, 1.09003, 5, null],
  ['of a symbol with seven decimals', 0.0000123, 0.0009, 7, [0.0000122, 0.0009]],
  ['of a symbol without decimals', 100, 900, 0, [100, 900]],
])(
  'tightRange returns the price range for prices %s, or null if roundedRange must be used',
  (_, min, max, precision, range) => {
    expect(tightRange(min, max, precision)).toEqual(range)
  },
)
