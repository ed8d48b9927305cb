/*
 * Checks the date formats of the languages and the completeness of the label tables. Before each
 * test, the clock is set to 1 June 2025 and the page's time zone to UTC. Both matter, because
 * `timeAgo` shows the year only if it differs from the current one in that zone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { langeuageText, mhost } from './languages'
import { page } from './state'
import { NULL_CELL } from './texts'
import { formatDates, timeAgo } from './time'

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2025, 5, 1), toFake: ['Date'] })
  page.UTC = 0
})
afterEach(() => void vi.useRealTimers())

const march = Date.UTC(2025, 2, 5, 9, 30)
const marchLastYear = Date.UTC(2024, 2, 5, 9, 30)

test.each([
  [0, 'Mar 05 09:30', 'Mar 05, 2024 09:30'],
  [14, '05 Mar 09:30', '05 Mar 2024 09:30'],
  [13, '5 Mar 09:30', '5 Mar 2024 09:30'],
  [10, '09:30, 05/03', '09:30, 05/03/2024'],
  [8, '03-05 09:30', '2024-03-05 09:30'],
])('language %i shows a time as "%s", or in another year as "%s"', (langId, sameYear, otherYear) => {
  expect(timeAgo(march, langId)).toBe(sameYear)
  expect(timeAgo(String(marchLastYear), langId)).toBe(otherYear)
  // `formatDates` leaves out the year even for a time in 2024.
  expect(formatDates(marchLastYear, 16, langId)).toBe(sameYear)
})

test('the user’s time zone decides which year is the current one', () => {
  vi.setSystemTime(Date.UTC(2025, 11, 31, 20))
  // Nine hours east of UTC, so it is already 05:00 on 1 January 2026. 15:05 UTC becomes 00:05 on
  // that day, while 14:55 UTC is still 23:55 in 2025 and needs its year.
  page.UTC = -9
  expect(timeAgo(Date.UTC(2025, 11, 31, 15, 5), 0)).toBe('Jan 01 00:05')
  expect(timeAgo(Date.UTC(2025, 11, 31, 14, 55), 0)).toBe('Dec 31, 2025 23:55')
})

test('every label has a text with its placeholders for all seventeen language ids', () => {
  for (const [key, texts] of Object.entries(langeuageText)) {
    expect(texts, key).toHaveLength(17)
    expect(texts.every(Boolean), key).toBe(true)
    expect(texts[12], key).toBe(texts[1])
  }
  // Collects the language ids whose calendar text is `NULL_CELL`.
  const missing = langeuageText.news_tip_calendar_text1.flatMap((text, id) => (text === NULL_CELL ? [id] : []))
  expect(missing).toEqual([5, 6, 15])
  expect(langeuageText.news_tip_calendar_text1.every((text) => text === NULL_CELL || text.includes('{0}'))).toBe(true)
  expect(langeuageText.tl_common_ltd_text.every((text) => text.includes('©') && text.includes('%s%'))).toBe(true)
  expect([0, 2, 12, 40].map(mhost)).toEqual(['/resource', '/tw/resource', '/resource', '/resource'])
})
