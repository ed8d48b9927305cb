/*
 * Runs pasted and typed texts through the number parsers. Pasted texts are judged by their form
 * alone, typed ones also by the value they replace. The last two tests pass `isSafeCleanup` a text
 * with its cleaned form, and list those it accepts.
 */
import { expect, test } from 'vitest'
import { dropThousandsPoint, isSafeCleanup, normalizeNumberText, wholeNumberDigits } from './parseNumberInput'

test.each([
  ['2,741.50', 2741.5],
  ['2.741,50', 2741.5],
  ['2 741,50', 2741.5],
  ["-2'741.50", -2741.5],
  ['٢٬٧٤١٫٥٠', 2741.5],
  ['2741,5', 2741.5],
  [' 1,234,567 ', 1_234_567],
  ['1.234.567,8', 1_234_567.8],
  ['1\u00a0000', 1000],
  ['0,002', 0.002],
  ['155.829', 155.829],
  ['٢٫٧٤١', 2.741],
  ['2,741', undefined],
  ['２，７４１', undefined],
  // Ambiguous: the user may have typed "1,234.567", because number fields replace a typed comma by a point.
  ['1.234.567', undefined],
  // A number that was copied with the comma of its sentence.
  ['155.829,', undefined],
  ['2,741,50', undefined],
  ['2,74,150.00', undefined],
  ['12 5', undefined],
  ['1.2.3', undefined],
])('a pasted "%s" is parsed as %s', (text, expected) => {
  // A text that is still ambiguous keeps its separators, so `Number` gives NaN, which the table
  // writes as undefined.
  const parsed = Number(normalizeNumberText(text))
  expect(Number.isNaN(parsed) ? undefined : parsed).toBe(expected)
})

// "27.41" after 2469 is closer without its point (ratio 11 against 90), but stays because three
// digits must follow the point. An infinite previous value makes the ratio without the point 0, so
// the point is always dropped where the pattern fits.
test.each([
  ['2.741', 2469, '2741'],
  ['75.125', 74, '75.125'],
  ['155.829', 156, '155.829'],
  ['0.741', 2469, '0.741'],
  ['27.41', 2469, '27.41'],
  ['10.000', Number.POSITIVE_INFINITY, '10000'],
])('the typed text "%s", which replaces the value %s, is parsed as "%s"', (typed, previousValue, expected) => {
  expect(dropThousandsPoint(typed, previousValue)).toBe(expected)
})

// "-5" is refused because its digits, 5, lose the sign, and "0.5" because "05" is larger.
test('a field for whole numbers rejects "1.5" instead of turning it into 15', () => {
  expect(['14', '14%', '1 000', '1.5', '1,000'].map(wholeNumberDigits)).toEqual(['14', '14', '1000', '', ''])
  const digits = (text: string) => text.replace(/\D/g, '')
  const accepted = ['14', '14a', '', '1.', '1.5', '0.5', '-5', '12-26', '1e5', '12.5.', '12.5%'].filter((text) =>
    isSafeCleanup(text, digits(text)),
  )
  expect(accepted).toEqual(['14', '14a', '', '1.'])
})

// "2.74." is refused, as it may be the start of a grouped number, but "12.5." has too few digits
// after its point for that.
test('a number field removes a second decimal point, unless both points may separate thousands', () => {
  const withOnePoint = (text: string) => text.replace(/(\..*)\./g, '$1')
  const accepted = ['1.2.3', '12.5.', '2469.39.1', '1.234.567', '$1.234.', '2.74.'].filter((text) =>
    isSafeCleanup(text, withOnePoint(text)),
  )
  expect(accepted).toEqual(['1.2.3', '12.5.', '2469.39.1'])
})
