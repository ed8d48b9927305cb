/*
 * Checks what becomes of a typed text when the user leaves the field or taps plus, and whether the
 * typed number survives, all with the same limits.
 */
import { expect, test } from 'vitest'
import { addStep, isSameNumber, normalizeFieldText } from './numberSteps'

const bounds = { min: 0.01, max: 100, step: 0.01 }

test.each([
  ['0.5', '0.50', '0.51'],
  ['0,5', '0.50', '0.51'],
  ['٠٫٥', '0.50', '0.51'],
  ['۱۲', '12.00', '12.01'],
  ['１２．５', '12.50', '12.51'],
  ['０。５', '0.50', '0.51'],
  ['0..5', '1', '0..5'],
  // May mean 1000, or 1 with three decimals.
  ['1,000', '1', '1,000'],
])('a field with the text %s is normalized to %s, and its plus button makes it %s', (text, normalized, afterPlus) => {
  // The previous text "1" comes back as it is, not as "1.00", if the text isn't a number.
  expect([normalizeFieldText(text, '1', bounds), addStep(text, 0.01, bounds)]).toEqual([normalized, afterPlus])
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
])('the typed text %j keeps its number when the user leaves the field: %j', (text, isKept) => {
  // ".5" is compared as "0.5", with which "0.50" begins. "101" becomes "100.00", so its number is
  // lost.
  expect(isSameNumber(normalizeFieldText(text, '1', bounds), text)).toBe(isKept)
})
