/*
 * Checks the number formatters against tables of exact texts, with many inputs at rounding limits.
 * Each count is shortened with an explicit language id, so the shared page state does not matter.
 */
import { expect, test } from 'vitest'
import { addPlusMinus, format450, maxDecimals, nubString } from './numbers'

// -1.125 is -112.5 hundredths and must round away from zero to -113; Math.round alone would give
// -112.
test.each([
  [2.5, 0, '2.5'],
  [-1.005, 2, '-1.00'],
  [-1.125, 2, '-1.13'],
  ['1.08732', 4, '1.0873'],
  [1.08732 - 1.0851, Number.NaN, '0.00222'],
  ['0.0022200000000001108', null, '0.00222'],
  ['2391.10', null, '2391.10'],
  [0, 5, '0.00000'],
  ['', 2, ''],
  ['n/a', 2, ''],
])('the price %s with %s decimals is shown as "%s"', (value, precision, text) => {
  expect(format450(value, precision)).toBe(text)
})

// 0.1 + 0.2 has 18 digits, so it is first reduced to 0.3 and counts as one decimal.
test('the number of decimals is that of the most precise price, without rounding errors', () => {
  expect(maxDecimals([1.0851, '1.08734', null, '', 0.1 + 0.2])).toBe(5)
  expect(maxDecimals([2391, null])).toBe(0)
})

// The text '0' is truthy, so it counts as a given change and removes the plus sign.
test.each([
  [0.0123, undefined, '+1.23'],
  [-0.005, undefined, '-0.50'],
  [0, undefined, '0.00'],
  [0.0123, '0', '1.23'],
  [0.0123, '-4', '-1.23'],
  [0.0123, 0.3, '+1.23'],
])('the rate %d with the change %s is shown as "%s"', (rate, change, text) => {
  expect(addPlusMinus(rate, change)).toBe(text)
})

test.each([
  [0, '999 1.3K 10K 10K 999K 1M 1M 1M+', [999, 1250, 9950, 10_499, 999_499, 999_500, 1_000_000, 1_000_001]],
  [13, '1.3rb 1jt 1jt+', [1250, 999_500, 1_000_001]],
  [10, '1.3N 1Tr 1Tr+', [1250, 999_500, 1_000_001]],
  [1, '9999 1.6万 10万 99万 100万+ 100万 100万+', [9999, 15_500, 99_999, 994_999, 995_000, 1_000_000, 1_000_001]],
  [2, '1.6萬', [15_500]],
])('language %i shortens large counts to %s', (langId, expected, counts) => {
  expect(counts.map((count) => nubString(count, langId)).join(' ')).toBe(expected)
})

test('Arabic uses the form of "thousand" that the number needs', () => {
  // 10949 rounds to 10.9 and keeps the plural, but 10950 rounds to 11 and takes the singular.
  const counts = [999, 1250, 3000, 10_949, 10_950, 11_000, 999_500, 1_000_000, 1_000_001]
  const texts = ['999', '1.3 ألف', '3 آلاف', '10.9 آلاف', '11 ألف', '11 ألف', '1 مليون', '1 مليون', '1 مليون+']
  expect(counts.map((count) => nubString(count, 8))).toEqual(texts)
})
