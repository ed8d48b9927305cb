import { expect, test } from 'vitest'
import { saysTheSame, settleOnStep, stepOn } from './numberSteps'

const bounds = { min: 0.01, max: 100, step: 0.01 }

test.each([
  ['0.5', '0.50', '0.51'],
  ['0,5', '0.50', '0.51'],
  ['٠٫٥', '0.50', '0.51'],
  ['۱۲', '12.00', '12.01'],
  ['１２．５', '12.50', '12.51'],
  ['０。５', '0.50', '0.51'],
  ['0..5', '1', '0..5'],
  // A thousand, or one.
  ['1,000', '1', '1,000'],
])('a field in which %s was typed settles on %s, and its button makes it %s', (text, settled, stepped) => {
  expect([settleOnStep(text, '1', bounds), stepOn(text, 0.01, bounds)]).toEqual([settled, stepped])
})

test.each([
  ['0.5', true],
  ['0,50', true],
  ['.5', true],
  ['0.057', false],
  ['1,000', false],
  ['1,234.5', false],
  ['0..5', false],
  ['', false],
  ['101', false],
  ['0', false],
])('a field still says what was typed when it settles from %j: %j', (text, isSame) => {
  expect(saysTheSame(settleOnStep(text, '1', bounds), text)).toBe(isSame)
})
