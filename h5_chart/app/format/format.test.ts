/*
 * Checks the texts that dates, durations and numbers get in several languages, including missing
 * and invalid input. The formatters read the language from shared state, so each test starts in
 * English and switches where needed. The tests don't await the switch: they rely on it taking
 * effect at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { switchLanguage } from '../locales/translator'
import { deviceOffset, formatDate, formatDuration, formatRelativeTime, formatTimeAgo } from './dates'
import { formatBigNumber, formatFixed, roundDecimalText, toPlainNumberText } from './numbers'

const setLanguage = (lang: string) => void switchLanguage(lang)
beforeEach(() => setLanguage('en'))
afterEach(() => {
  vi.useRealTimers()
})

/**
 * Built from local clock fields, so formatting without an offset gives 09:07:03 in any time zone
 * of the device.
 */
const fifthOfMarch = new Date(2024, 2, 5, 9, 7, 3).getTime()

// A language without its own pattern gets the default one, as "de" does here. The default of
// format 23 is empty, hence "" for "ko".
test.each([
  ['fr', 3, '05 Mars 2024'],
  ['id', 3, 'Mar 2024 5'],
  ['cn', 3, '2024-03-05'],
  ['vi', 3, '05/03/2024'],
  ['ar', 3, '2024 مارس 05'],
  ['en', 1, 'Mar 05, 2024 09:07:03'],
  ['ru', 16, '5 Март, 09:07'],
  ['cn', 23, '3月5日 星期二'],
  ['en', 23, 'Tuesday, Mar 5'],
  ['ko', 23, ''],
  ['de', 2, '2024-03-05 09:07'],
])('in language %s, date format %i returns %s', (lang, format, text) => {
  setLanguage(lang)
  expect(formatDate(fifthOfMarch, format)).toBe(text)
})

test('a time is formatted for the time zone with the given offset', () => {
  setLanguage('cn')
  expect(formatDate(Date.UTC(2024, 2, 5, 2), 2, 0)).toBe('2024-03-05 02:00')
  // 23:00 UTC plus 5.5 hours is 04:30 on the next day, so the date must change too.
  expect(formatDate(Date.UTC(2024, 0, 15, 23), 2, 5.5)).toBe('2024-01-16 04:30')
  // Time 0 counts as no time, not as 1970.
  expect(formatDate(0, 2)).toBe('')
})

test('durations and recent ages are shown in their largest unit, older ages as a date or a clock time', () => {
  // Noon keeps the time 180 minutes earlier on the same day; otherwise it would not be shown as an
  // age.
  vi.useFakeTimers({ now: new Date(2024, 2, 6, 12), toFake: ['Date'] })
  const minutesAgo = (count: number) => Date.now() - count * 60_000
  expect(formatRelativeTime(minutesAgo(1.5))).toBe('1 minute ago')
  expect(formatRelativeTime(minutesAgo(180))).toBe('3 hours ago')
  expect(formatRelativeTime(new Date(2023, 5, 1).getTime())).toBe('Jun 01, 2023')
  expect(formatTimeAgo(minutesAgo(0.5))).toBe('Just now')
  setLanguage('es')
  // This is 13 hours 45 minutes ago, beyond the one-hour limit for ages, and falls on yesterday.
  expect(formatTimeAgo(new Date(2024, 2, 5, 22, 15).getTime(), deviceOffset())).toContain('22:15')
  setLanguage('en')
  // Seconds are rounded before the unit is chosen: 59,600 ms becomes 60 s and so "1 min".
  expect([0, 59_400, 59_600, 5_400_000, 259_200_000].map(formatDuration)).toEqual([
    '--',
    '59 s',
    '1 min',
    '1.5 h',
    '3.0 d',
  ])
})

test('numbers are rounded to a fixed number of decimals', () => {
  for (const invalidDigits of ['text', -1, 400]) expect(formatFixed(2.5, invalidDigits)).toBe('2.5')
  expect(formatFixed(-2.345, 2)).toBe('-2.35')
  // The nearest binary number to 1.005 is slightly smaller, so it rounds down.
  expect(formatFixed(1.005, 2)).toBe('1.00')
  // A negative number that rounds to zero loses its sign.
  expect(formatFixed(-0.001, 2)).toBe('0.00')
  expect(formatFixed(5)).toBe('5')
  expect([roundDecimalText(1.05067, 4), roundDecimalText(1.99996, 4), roundDecimalText(12, 2)]).toEqual([
    '1.0507',
    '2.0000',
    '12.00',
  ])
  expect([roundDecimalText(-3.14162, 3), roundDecimalText(9.5)]).toEqual(['-3.142', '10'])
})

test('a missing or invalid number isn’t rounded', () => {
  // The results differ: null gives a placeholder, text that isn't a number gives null or "".
  expect([formatFixed(null, 2), formatFixed('x', 2), roundDecimalText('x')]).toEqual(['--', null, ''])
})

test('toPlainNumberText writes a small number without an exponent', () => {
  expect([toPlainNumberText(1e-7), toPlainNumberText('+.5'), toPlainNumberText(0)]).toEqual(['0.0000001', '0.5', 0])
})

// The unit must fit the rounded amount: 999,600 would round to 1000K, so it becomes 1M. Without a
// unit text, "K" and "M" keep a space at the end.
test.each([
  ['en', 1500, undefined, '1.5K '],
  ['en', 999_600, undefined, '1M '],
  ['en', 2000, 2, '2K '],
  ['en', 0.001234, undefined, '1.23E-3'],
  ['cn', 123_456_789, undefined, '1.235亿'],
  ['cn', 12_345.6, 4, '1.2346万'],
  ['tw', -123_456_789, undefined, '-1.235億'],
  ['id', 2_500_000_000, undefined, '2.5M '],
  ['ar', 5000, undefined, '5 آلاف'],
  ['ar', 15_000, undefined, '15 ألف'],
  ['ar', 50_000_000_000, undefined, '50 مليارات'],
])('in language %s, the amount %d with %s decimals is shortened to "%s"', (lang, value, digits, text) => {
  setLanguage(lang)
  expect(formatBigNumber(value, undefined, digits)).toBe(text)
})

test('a space separates an amount from its unit, but not from a percent sign', () => {
  expect([
    formatBigNumber('--'),
    formatBigNumber(0),
    formatBigNumber('0.00', '%'),
    formatBigNumber(2500, 'USD'),
  ]).toEqual(['--', '0', '0.00%', '2.5K USD'])
  setLanguage('ar')
  expect(formatBigNumber(12.3456, '%')).toBe('12.346%')
})
