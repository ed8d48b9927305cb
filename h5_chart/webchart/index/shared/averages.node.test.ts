/*
 * Checks the moving averages against small hand-computed series, first newest first, then oldest
 * first. A last test compares continued buffers with full computations, and shows that a refused
 * period writes nothing.
 */
import { expect, test } from 'vitest'
import {
  CalculateSmoothedMA,
  calculateEMA,
  calculateLWMA,
  calculateStandardDeviation,
  exponentialMAOnBuffer,
  get_webchart_calMode_list,
  get_webchart_LWMA_Array,
  get_webchrt_EMA_Array,
  getValueByCalMode,
  SimpleMA,
  StdDev_Func,
  webchrt_LinearWeightedMA,
} from './averages'

/**
 * The length is compared first, because the loop visits only expected elements and would miss
 * surplus ones.
 */
const expectClose = (values: number[] | undefined, expected: number[]) => {
  expect(values?.length).toBe(expected.length)
  expected.forEach((value, i) => {
    expect(values?.[i]).toBeCloseTo(value, 10)
  })
}

test('computes averages of series that are newest first', () => {
  expectClose(SimpleMA([5, 4, 3, 2, 1], 3), [4, 3, 2])
  expectClose(SimpleMA([5, 4, 3, 2, 1], 6), [])
  expectClose(calculateEMA([3, 2, 1], 3), [2.25, 1.5, 1])
  // A previous average of 0 counts as none, so the result again starts from the oldest price, 1.
  expectClose(calculateEMA([3, 2, 1], 3, 0), [2.25, 1.5, 1])
  expectClose(calculateEMA([4], 3, 2), [3, 2])
  // The three oldest prices give 2, then (2 * 2 + 4) / 3 = 8 / 3 follows.
  expectClose(CalculateSmoothedMA([5, 4, 3, 2, 1], 3), [31 / 9, 8 / 3, 2])
  expectClose(CalculateSmoothedMA([4], 3), [])
  expectClose(calculateLWMA([3, 2, 1], 3), [14 / 6])
  expectClose(StdDev_Func([3, 2, 1], [2], 3), [Math.sqrt(2 / 3)])
  expectClose([[3, 2, 1], [5]].map(calculateStandardDeviation), [Math.sqrt(2 / 3), 0])
  // The mean 1.5 of 2 and 1 replaces the oldest price, so 2 enters twice.
  expectClose(exponentialMAOnBuffer([4, 2, 1], 2, 0), [
    4 * (2 / 3) + (2 * (2 / 3) + 1.5 / 3) / 3,
    2 * (2 / 3) + 1.5 / 3,
    1.5,
  ])
  // The first call has no prices, the second an unknown method.
  expect([getValueByCalMode([], 3, 1), getValueByCalMode([1], 1, 5)]).toEqual([undefined, undefined])
})

test('computes averages of series that are oldest first', () => {
  const prices = [1, 2, 3, 4, 5]
  expectClose(get_webchart_calMode_list(1, prices, 3), [0, 0, 2, 3, 4])
  expectClose(get_webchart_calMode_list(3, prices, 3), [0, 0, 2, 8 / 3, 31 / 9])
  expectClose(get_webchart_calMode_list(4, prices, 3), [0, 0, 14 / 6, 20 / 6, 26 / 6])
  expectClose(get_webchrt_EMA_Array([1, 2, 3], 3), [1, 1.5, 2.25])
  expect(webchrt_LinearWeightedMA(4, 3, prices)).toBeCloseTo(26 / 6)
})

test('averages that continue an earlier result equal those of a full computation, and an invalid period leaves the earlier result unchanged', () => {
  const prices = Array.from({ length: 30 }, (_, i) => Math.sin(i) * 10)
  for (const calMode of [1, 2, 3, 4]) {
    const buffer = get_webchart_calMode_list(calMode, prices.slice(0, 25), 5) ?? []
    // The call writes into `buffer` itself, recomputing from index 24, or from 22 for the linear
    // weighted average.
    expectClose(
      get_webchart_calMode_list(calMode, prices, 5, 25, buffer),
      get_webchart_calMode_list(calMode, prices, 5)!,
    )
  }
  const unchanged = [7]
  expect([
    get_webchart_LWMA_Array(prices, 1, 0, unchanged),
    get_webchart_LWMA_Array(prices, 31, 0, unchanged),
    unchanged,
  ]).toEqual([[], [], [7]])
})
