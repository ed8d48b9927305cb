/*
 * Checks line breaking with a fixed letter width, so that the expected lines don't depend on a
 * font. Box sizes and painting positions use the real canvas measurement, so widths are mostly
 * compared with each other, while heights follow exactly from the style.
 */
import { expect, test, vi } from 'vitest'
import { canvasFillText, getPaddingSize, getTextareaSize, type TextStyle, wrapParagraph } from './textBox'

const style: TextStyle = { fontSize: 14, lineSpace: 4, paddingSize: 8, textColor: '#1F2533' }

/** Every letter is 10 px wide. */
const measure = (text: string) => 10 * Array.from(text).length

test.each([
  ['fits into a line', 'abc', ['abc']],
  ['is longer than a line', 'abcdefg', ['abcd', 'efg']],
  ['breaks between words', 'ab cd ef', ['ab ', 'cd ', 'ef']],
  ['contains a word that is longer than a line', 'a bcdefg h', ['a ', 'bcde', 'fg h']],
  ['is Chinese', '守住了两，成交量', ['守住了', '两，成交', '量']],
  ['has several spaces where it breaks', 'abcd  efgh', ['abcd  ', 'efgh']],
  ['contains only spaces', ' '.repeat(9), [' '.repeat(9)]],
  ['is empty', '', ['']],
  ['breaks within an Arabic word', 'ممممم', ['مممم\u200d', '\u200dم']],
  ['breaks after an Arabic letter that isn’t joined to the next one', 'مممدم', ['مممد', 'م']],
])('wraps a paragraph that %s', (_name, paragraph, lines) => {
  // Four letters fit into 40 px. Spaces at a line's end stay in the result but aren't measured, so
  // nine spaces remain one line.
  expect(wrapParagraph(paragraph, 40, measure)).toEqual(lines)
})

test('an emoji of several characters is never broken, even if it is wider than a line', () => {
  // The emoji has five code points, so `measure` returns 50 px for it, but it is a single letter
  // for the segmenter.
  expect(wrapParagraph('ab👩‍👩‍👧c', 40, measure)).toEqual(['ab', '👩‍👩‍👧', 'c'])
})

test('a text box grows with its lines, repeated spaces, padding and border, and wraps long text at the maximum width', () => {
  const size = (text: string, otherStyle: TextStyle = {}) => getTextareaSize(text, { ...style, ...otherStyle })
  // Width: 2 px for the caret plus 2 × 8 padding. Height: one line of 14 + 4, plus 2 × 8.
  expect(size('')).toEqual({ clientWidth: 18, clientHeight: 34 })
  expect(size('abc\n').clientHeight - size('abc').clientHeight).toBe(18)
  expect(size('a   b').clientWidth).toBeGreaterThan(size('a b').clientWidth)
  expect(size('abc', { paddingSize: [20, 6] }).clientWidth).toBe(size('abc').clientWidth + 24)
  // A `lineWidth` of null counts as 1 px on each side.
  expect(size('abc', { showBorder: true, lineWidth: null }).clientWidth).toBe(size('abc').clientWidth + 2)
  const long = 'This resistance has held since spring'
  const { clientWidth, clientHeight } = size(long, { maxWidth: 240 })
  // Two lines: 2 × 18 + 16 = 52.
  expect([clientWidth > 200 && clientWidth <= 240, clientHeight]).toEqual([true, 52])
  expect(size(long).clientHeight).toBe(34)
  expect(getPaddingSize([8, 6])).toEqual({ paddingX: 8, paddingY: 6, css: '6px 8px' })
})

test('the lines of a text are painted one below the other, and Arabic lines are aligned to the right', () => {
  const ctx = document.createElement('canvas').getContext('2d')!
  const fillText = vi.spyOn(ctx, 'fillText')
  const { clientWidth } = getTextareaSize('first line\n\n مرحبا', style)
  canvasFillText(ctx, 100, 50, 'first line\n\n مرحبا', style)
  const right = 100 + clientWidth - 8
  // The first baseline is at 50 + 8 + 4 / 2 + 14 = 74, and each line adds 18, even the empty one.
  // The Arabic line loses its leading space.
  expect(fillText.mock.calls).toEqual([
    ['first line', 108, 74],
    ['', 108, 92],
    ['مرحبا', right, 110],
  ])
})
