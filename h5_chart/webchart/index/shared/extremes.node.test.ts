import { expect, test } from 'vitest'
import { slidingMax, slidingMin } from './extremes'

test('slidingMax and slidingMin return the highest and the lowest value of each window of a series', () => {
  // Only a few different values, so that many are equal. In the second series, every eleventh value is missing.
  const equalValues = Array.from({ length: 300 }, (_, i) => Math.round(5 * Math.sin(i * i)))
  const missingValues = equalValues.map((value, i) => (i % 11 === 0 ? Number.NaN : value))
  for (const values of [equalValues, missingValues, [7], []]) {
    for (const period of [1, 2, 5, 14, 299, 300, 1000]) {
      const windows = values.map((_, k) => values.slice(k, k + period))
      expect(slidingMax(values, period)).toEqual(windows.map((window) => Math.max(...window)))
      expect(slidingMin(values, period)).toEqual(windows.map((window) => Math.min(...window)))
    }
  }
})
