/*
 * Checks the decimal functions with fractions, missing operands, zero divisors and invalid text.
 * The results in the table are computed while the tests are collected, so a function that throws
 * there stops the whole file, not one row.
 */
import { expect, test, vi } from 'vitest'
import { DecimalAdd, DecimalDiv, DecimalModulo, DecimalMul, DecimalPow, DecimalSub } from './decimals'

test.each([
  ['a sum', DecimalAdd(0.1, 0.2), 0.3],
  ['a sum with undefined', DecimalAdd(undefined, 5), 5],
  ['a sum with an empty text', DecimalAdd('', 5), 5],
  ['a difference', DecimalSub(0.3, '0.1'), 0.2],
  ['a product', DecimalMul(1.1, 1.1), 1.21],
  ['a quotient', DecimalDiv(1, 3), 1 / 3],
  ['a quotient by undefined', DecimalDiv(-1, undefined), Number.NEGATIVE_INFINITY],
  ['0 divided by 0', DecimalDiv(0, 0), Number.NaN],
  ['a remainder', DecimalModulo(0.3, 0.1), 0],
  ['a remainder below zero', DecimalModulo(-7, 3), -1],
  ['a remainder of a division by 0', DecimalModulo(7, 0), 0],
  ['a power', DecimalPow(0.1, 2), 0.01],
  ['a power of 0', DecimalPow(5, 0), 1],
])('the decimal functions calculate exactly: %s', (_, result, expected) => {
  // `toBe` compares with `Object.is`, so NaN matches NaN, while 0.30000000000000004 would not pass
  // for 0.3.
  expect(result).toBe(expected)
})

test('the decimal functions throw for a text that isn’t a number, but DecimalMul returns 0', () => {
  // Keeps the expected error out of the test output and records it for the last check.
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(() => DecimalAdd('abc', 2)).toThrow()
  expect(DecimalMul('abc', 2)).toBe(0)
  expect(log).toHaveBeenCalledWith('DecimalMul', expect.anything())
})
