import { expect, test, vi } from 'vitest'
import { writeLine } from './text'

test.each([
  ['الهدف: -3.86 (-0.14%), 195px', 'الهدف: [-3.86] ([-0.14%]), [195px]', 'rtl'],
  ['Target: -3.86', 'Target: -3.86', 'ltr'],
  ['-3.86 (-0.14%)', '-3.86 (-0.14%)', 'ltr'],
])('%s is written with its signs in front of the numbers', (text, marked, direction) => {
  const ctx = document.createElement('canvas').getContext('2d')!
  const written = vi.spyOn(ctx, 'fillText').mockImplementation((line) => {
    expect(ctx.direction).toBe(direction)
    expect(line.replaceAll('\u2066', '[').replaceAll('\u2069', ']')).toBe(marked)
  })
  writeLine(ctx, text, 0, 0)
  expect(written).toHaveBeenCalledOnce()
})
