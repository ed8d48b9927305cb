import { expect, test } from 'vitest'
import { makeBars } from '../testing/fixtures'
import { fitLine } from './channel_regression'

test.each<[string, number[], { slope: number; start: number; deviation: number }]>([
  ['that turn', [1, 3, 2], { slope: 0.5, start: 1.5, deviation: 0.612372 }],
  ['on a line', [1, 2, 3], { slope: 1, start: 1, deviation: 0 }],
])('the line through closes %s', (_name, closes, { slope, start, deviation }) => {
  const bars = makeBars(closes.length + 2)
  closes.forEach((c, i) => {
    bars[closes.length - i] = { ...bars[0], c, h: 100 - c }
  })
  const span = { newest: 1, oldest: closes.length }
  const line = fitLine(bars, span, 'c')
  expect([line.slope, line.start]).toEqual([slope, start].map((value) => expect.closeTo(value, 9)))
  expect(line.deviation).toBeCloseTo(deviation, 6)
  expect(fitLine(bars, span, 'h')).toMatchObject({ slope: expect.closeTo(-slope), start: expect.closeTo(100 - start) })
})
