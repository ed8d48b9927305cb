/*
 * Captures what `fillTextLine` passes to a spied `fillText`, for a right-to-left, a left-to-right
 * and a letterless text.
 */
import { expect, test, vi } from 'vitest'
import { fillTextLine } from './text'

test.each([
  ['الهدف: -3.86 (-0.14%), 195px', '[الهدف: [-3.86] ([-0.14%]), [195px]]', 'rtl'],
  ['Target: -3.86', 'Target: -3.86', 'ltr'],
  ['-3.86 (-0.14%)', '-3.86 (-0.14%)', 'ltr'],
])('a minus sign stays in front of its number in the text "%s"', (text, markedText, direction) => {
  const ctx = document.createElement('canvas').getContext('2d')!
  const fillText = vi.spyOn(ctx, 'fillText').mockImplementation((line) => {
    // Checked during the call, because `fillTextLine` sets the direction back to `ltr` before it
    // returns.
    expect(ctx.direction).toBe(direction)
    // Brackets stand for the invisible marks around each embedding.
    expect(line.replace(/\u200F[\u202A\u202B]/g, '[').replaceAll('\u202C\u200F', ']')).toBe(markedText)
  })
  fillTextLine(ctx, text, 0, 0)
  expect(fillText).toHaveBeenCalledOnce()
})
