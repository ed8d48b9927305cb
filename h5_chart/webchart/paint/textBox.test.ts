import { expect, test, vi } from 'vitest'
import { canvasFillText, getPaddingSize, getTextareaSize, type TextStyle, wrap } from './textBox'

const style: TextStyle = { fontSize: 14, lineSpace: 4, paddingSize: 8, textColor: '#1F2533' }

/** Every letter is 10 px wide. */
const measure = (text: string) => 10 * Array.from(text).length

test.each([
  ['has room', 'abc', ['abc']],
  ['is too long', 'abcdefg', ['abcd', 'efg']],
  ['breaks between words', 'ab cd ef', ['ab ', 'cd ', 'ef']],
  ['holds a word that is too long', 'a bcdefg h', ['a ', 'bcde', 'fg h']],
  ['is Chinese', '守住了两，成交量', ['守住了', '两，成交', '量']],
  ['has spaces where it breaks', 'abcd  efgh', ['abcd  ', 'efgh']],
  ['is nothing but spaces', ' '.repeat(9), [' '.repeat(9)]],
  ['is empty', '', ['']],
  ['breaks in an Arabic word', 'ممممم', ['مممم\u200d', '\u200dم']],
  ['breaks in an Arabic word behind a letter that joins nothing', 'مممدم', ['مممد', 'م']],
])('a paragraph that %s', (_name, paragraph, lines) => {
  expect(wrap(paragraph, 40, measure)).toEqual(lines)
})

test('an emoji made of several signs stays whole, and one wider than the line stands alone', () => {
  expect(wrap('ab👩‍👩‍👧c', 40, measure)).toEqual(['ab', '👩‍👩‍👧', 'c'])
})

test('a box grows with its lines, its spaces, its padding and its border, up to the widest that is allowed', () => {
  const size = (text: string, more: TextStyle = {}) => getTextareaSize(text, { ...style, ...more })
  expect(size('')).toEqual({ clientWidth: 18, clientHeight: 34 })
  expect(size('abc\n').clientHeight - size('abc').clientHeight).toBe(18)
  expect(size('a   b').clientWidth).toBeGreaterThan(size('a b').clientWidth)
  expect(size('abc', { paddingSize: [20, 6] }).clientWidth).toBe(size('abc').clientWidth + 24)
  expect(size('abc', { showBorder: true, lineWidth: null }).clientWidth).toBe(size('abc').clientWidth + 2)
  const long = 'This resistance has held since spring'
  const { clientWidth, clientHeight } = size(long, { maxWidth: 240 })
  expect([clientWidth > 200 && clientWidth <= 240, clientHeight]).toEqual([true, 52])
  expect(size(long).clientHeight).toBe(34)
  expect(getPaddingSize([8, 6])).toEqual({ paddingX: 8, paddingY: 6, css: '6px 8px' })
})

test('lines stand under each other, Arabic ones at the right', () => {
  const ctx = document.createElement('canvas').getContext('2d')!
  const fillText = vi.spyOn(ctx, 'fillText')
  const { clientWidth } = getTextareaSize('first line\n\n مرحبا', style)
  canvasFillText(ctx, 100, 50, 'first line\n\n مرحبا', style)
  const right = 100 + clientWidth - 8
  expect(fillText.mock.calls).toEqual([
    ['first line', 108, 74],
    ['', 108, 92],
    ['مرحبا', right, 110],
  ])
})
