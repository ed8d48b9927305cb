/*
 * Lays out Arabic dates and amounts in the page and checks where their parts land, because the
 * string alone doesn't show the visible order. Each text is measured in a right-to-left and a
 * left-to-right line, and both must give the same order. The language is shared state, so it
 * returns to English after each test.
 */
import { afterEach, expect, test } from 'vitest'
import { switchLanguage } from '../locales/translator'
import { addDirectionMarks, dateText } from './bidiText'
import { formatBigNumber } from './numbers'

afterEach(() => {
  void switchLanguage('en')
})

/**
 * Returns the words and numbers of a text as they appear on the screen from left to right. The text is between two
 * words, which decide the direction of the line.
 */
function visibleOrder(wordBefore: string, text: string, wordAfter: string): string {
  const line = document.body.appendChild(document.createElement('p'))
  // If the line wrapped, the left edges of its parts could no longer be compared.
  line.style.whiteSpace = 'nowrap'
  line.dir = wordBefore === 'من' ? 'rtl' : 'ltr'
  line.textContent = `${wordBefore} ${text} ${wordAfter}`
  const node = line.firstChild!
  const range = document.createRange()
  // A sign is a part of its own, so its side of the digits is checked too. Direction marks match
  // nothing here and drop out.
  const positions = [...line.textContent.matchAll(/[-+]|[\d.:]+|\p{L}+/gu)].map(({ 0: part, index }) => {
    range.setStart(node, index)
    range.setEnd(node, index + part.length)
    return { part, left: range.getBoundingClientRect().left }
  })
  line.remove()
  const visibleParts = positions.sort((a, b) => a.left - b.left).map(({ part }) => part)
  return visibleParts.filter((part) => part !== wordBefore && part !== wordAfter).join(' ')
}

const time = new Date(2024, 2, 5, 9, 7, 3).getTime()
// The texts are functions because this table is built before a test switches to Arabic.
test.each([
  ['a date', () => dateText(time, 3), '2024 مارس 05'],
  ['a date with a clock time', () => dateText(time, 1), '09:07:03 2024 مارس 05'],
  ['an amount', () => addDirectionMarks(`${formatBigNumber(-94.84e9, '', 2)} USD`), 'USD مليارات - 94.84'],
  ['a gain with a plus sign', () => addDirectionMarks(`+${formatBigNumber(1500)}`), 'ألف + 1.5'],
])('in Arabic, %s has the same order in left-to-right and right-to-left text', (_, format, expected) => {
  void switchLanguage('ar')
  expect(visibleOrder('من', format(), 'إلى')).toBe(expected)
  expect(visibleOrder('from', format(), 'to')).toBe(expected)
})

test('in languages other than Arabic, dates and amounts have no direction marks', () => {
  expect([dateText(time, 3), addDirectionMarks('-1.5K USD')]).toEqual(['Mar 05, 2024', '-1.5K USD'])
})
