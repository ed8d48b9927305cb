import { expect, test } from 'vitest'
import { highest, lowest } from './extremes'

test('each window has the extremes that a look at all its values finds', () => {
  // Few different values, so that many tie; every eleventh is missing in the second series.
  const ties = Array.from({ length: 300 }, (_, i) => Math.round(5 * Math.sin(i * i)))
  const holes = ties.map((value, i) => (i % 11 === 0 ? Number.NaN : value))
  for (const values of [ties, holes, [7], []]) {
    for (const period of [1, 2, 5, 14, 299, 300, 1000]) {
      const windows = values.map((_, k) => values.slice(k, k + period))
      expect(highest(values, period)).toEqual(windows.map((window) => Math.max(...window)))
      expect(lowest(values, period)).toEqual(windows.map((window) => Math.min(...window)))
    }
  }
})
