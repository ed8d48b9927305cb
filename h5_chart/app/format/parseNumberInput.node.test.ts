import { expect, test } from 'vitest'
import { nearerFigure, plainFigure, staysFigure, wholeFigure } from './parseNumberInput'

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
  // Its first point was typed as a comma.
  ['1.234.567', undefined],
  // The end of a sentence.
  ['155.829,', undefined],
  ['2,741,50', undefined],
  ['2,74,150.00', undefined],
  ['12 5', undefined],
  ['1.2.3', undefined],
])('a pasted "%s" is read as %s', (text, figure) => {
  const read = Number(plainFigure(text))
  expect(Number.isNaN(read) ? undefined : read).toBe(figure)
})

test.each([
  ['2.741', 2469, '2741'],
  ['75.125', 74, '75.125'],
  ['155.829', 156, '155.829'],
  ['0.741', 2469, '0.741'],
  ['27.41', 2469, '27.41'],
  ['10.000', Number.POSITIVE_INFINITY, '10000'],
])('%s typed where %s stood means %s', (typed, before, meant) => {
  expect(nearerFigure(typed, before)).toBe(meant)
})

test('a field for whole numbers makes no other one of a fraction', () => {
  expect(['14', '14%', '1 000', '1.5', '1,000'].map(wholeFigure)).toEqual(['14', '14', '1000', '', ''])
  const digits = (text: string) => text.replace(/\D/g, '')
  const kept = ['14', '14a', '', '1.', '1.5', '0.5', '-5', '12-26', '1e5', '12.5.', '12.5%'].filter((text) =>
    staysFigure(text, digits(text)),
  )
  expect(kept).toEqual(['14', '14a', '', '1.'])
})

test('a second point is one too many, unless the first may part thousands, also where the last of three digits was cut', () => {
  const withOnePoint = (text: string) => text.replace(/(\..*)\./g, '$1')
  const kept = ['1.2.3', '12.5.', '2469.39.1', '1.234.567', '$1.234.', '2.74.'].filter((text) =>
    staysFigure(text, withOnePoint(text)),
  )
  expect(kept).toEqual(['1.2.3', '12.5.', '2469.39.1'])
})
