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

const close = (values: number[] | undefined, expected: number[]) => {
  expect(values?.length).toBe(expected.length)
  expected.forEach((value, i) => {
    expect(values?.[i]).toBeCloseTo(value, 10)
  })
}

test('newest first', () => {
  close(SimpleMA([5, 4, 3, 2, 1], 3), [4, 3, 2])
  close(SimpleMA([5, 4, 3, 2, 1], 6), [])
  close(calculateEMA([3, 2, 1], 3), [2.25, 1.5, 1])
  close(calculateEMA([3, 2, 1], 3, 0), [2.25, 1.5, 1])
  close(calculateEMA([4], 3, 2), [3, 2])
  close(CalculateSmoothedMA([5, 4, 3, 2, 1], 3), [31 / 9, 8 / 3, 2])
  close(CalculateSmoothedMA([4], 3), [])
  close(calculateLWMA([3, 2, 1], 3), [14 / 6])
  close(StdDev_Func([3, 2, 1], [2], 3), [Math.sqrt(2 / 3)])
  close([[3, 2, 1], [5]].map(calculateStandardDeviation), [Math.sqrt(2 / 3), 0])
  close(exponentialMAOnBuffer([4, 2, 1], 2, 0), [4 * (2 / 3) + (2 * (2 / 3) + 1.5 / 3) / 3, 2 * (2 / 3) + 1.5 / 3, 1.5])
  expect([getValueByCalMode([], 3, 1), getValueByCalMode([1], 1, 5)]).toEqual([undefined, undefined])
})

test('oldest first, from the start', () => {
  const prices = [1, 2, 3, 4, 5]
  close(get_webchart_calMode_list(1, prices, 3), [0, 0, 2, 3, 4])
  close(get_webchart_calMode_list(3, prices, 3), [0, 0, 2, 8 / 3, 31 / 9])
  close(get_webchart_calMode_list(4, prices, 3), [0, 0, 14 / 6, 20 / 6, 26 / 6])
  close(get_webchrt_EMA_Array([1, 2, 3], 3), [1, 1.5, 2.25])
  expect(webchrt_LinearWeightedMA(4, 3, prices)).toBeCloseTo(26 / 6)
})

test('a buffer that is resumed holds what a full computation gives, and a useless period leaves it alone', () => {
  const prices = Array.from({ length: 30 }, (_, i) => Math.sin(i) * 10)
  for (const calMode of [1, 2, 3, 4]) {
    const buffer = get_webchart_calMode_list(calMode, prices.slice(0, 25), 5) ?? []
    close(get_webchart_calMode_list(calMode, prices, 5, 25, buffer), get_webchart_calMode_list(calMode, prices, 5)!)
  }
  const kept = [7]
  expect([get_webchart_LWMA_Array(prices, 1, 0, kept), get_webchart_LWMA_Array(prices, 31, 0, kept), kept]).toEqual([
    [],
    [],
    [7],
  ])
})
