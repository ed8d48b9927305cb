import { afterEach, expect, test } from 'vitest'
import { switchLanguage } from '../locales/translator'
import { amountInOrder, dateText } from './bidiText'
import { formatBigNumber } from './numbers'

afterEach(() => {
  void switchLanguage('en')
})

/** The words and figures of a text as they stand on the screen, from left to right, amid words of either direction. */
function shownAmid(before: string, text: string, after: string): string {
  const line = document.body.appendChild(document.createElement('p'))
  line.style.whiteSpace = 'nowrap'
  line.dir = before === 'من' ? 'rtl' : 'ltr'
  line.textContent = `${before} ${text} ${after}`
  const node = line.firstChild!
  const range = document.createRange()
  const parts = [...line.textContent.matchAll(/[-+]|[\d.:]+|\p{L}+/gu)].map(({ 0: part, index }) => {
    range.setStart(node, index)
    range.setEnd(node, index + part.length)
    return { part, left: range.getBoundingClientRect().left }
  })
  line.remove()
  const shown = parts.sort((a, b) => a.left - b.left).map(({ part }) => part)
  return shown.filter((part) => part !== before && part !== after).join(' ')
}

const time = new Date(2024, 2, 5, 9, 7, 3).getTime()
test.each([
  ['a date', () => dateText(time, 3), '2024 مارس 05'],
  ['a date with its clock', () => dateText(time, 1), '09:07:03 2024 مارس 05'],
  ['an amount', () => amountInOrder(`${formatBigNumber(-94.84e9, '', 2)} USD`), 'USD مليارات - 94.84'],
  ['a gain', () => amountInOrder(`+${formatBigNumber(1500)}`), 'ألف + 1.5'],
])('in Arabic, %s stands in one order amid any words', (_, write, shown) => {
  void switchLanguage('ar')
  expect(shownAmid('من', write(), 'إلى')).toBe(shown)
  expect(shownAmid('from', write(), 'to')).toBe(shown)
})

test('other languages need no marks', () => {
  expect([dateText(time, 3), amountInOrder('-1.5K USD')]).toEqual(['Mar 05, 2024', '-1.5K USD'])
})
