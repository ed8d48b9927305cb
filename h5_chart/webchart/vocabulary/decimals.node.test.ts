import { expect, test, vi } from 'vitest'
import { DecimalAdd, DecimalDiv, DecimalModulo, DecimalMul, DecimalPow, DecimalSub } from './decimals'

test.each([
  ['a sum', DecimalAdd(0.1, 0.2), 0.3],
  ['a sum with nothing', DecimalAdd(undefined, 5), 5],
  ['a sum with an empty text', DecimalAdd('', 5), 5],
  ['a difference', DecimalSub(0.3, '0.1'), 0.2],
  ['a product', DecimalMul(1.1, 1.1), 1.21],
  ['a quotient', DecimalDiv(1, 3), 1 / 3],
  ['a quotient by nothing', DecimalDiv(-1, undefined), Number.NEGATIVE_INFINITY],
  ['nothing by nothing', DecimalDiv(0, 0), Number.NaN],
  ['a remainder', DecimalModulo(0.3, 0.1), 0],
  ['a remainder below zero', DecimalModulo(-7, 3), -1],
  ['a remainder by nothing', DecimalModulo(7, 0), 0],
  ['a power', DecimalPow(0.1, 2), 0.01],
  ['a power of 0', DecimalPow(5, 0), 1],
])('%s is exact', (_, result, expected) => {
  expect(result).toBe(expected)
})

test('a text without a number is an error, but for a product', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(() => DecimalAdd('abc', 2)).toThrow()
  expect(DecimalMul('abc', 2)).toBe(0)
  expect(log).toHaveBeenCalledWith('DecimalMul', expect.anything())
})
