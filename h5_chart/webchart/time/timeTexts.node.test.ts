/*
 * Checks the text of one date against literal strings in several languages and formats. The
 * formatter takes no language argument: it reads the language from the shared `engine` and the
 * weekday names from `page.t`. Both outlive a test, so they are reset after each one.
 */
import { afterEach, expect, it } from 'vitest'
import { engine } from '../state/engine'
import { page } from '../vocabulary/page'
import { webchart_timeFormat_type } from '../vocabulary/timeTexts'
import { webchart_timeFormat_by_lang } from './timeTexts'

afterEach(() => {
  engine.webchart_current_lang = 'en'
  delete page.t
})

const { MM_DD, MM_DD_HH, MM_DD_HH_MM, YYYY, YYYY_MM, YYYY_MM_DD, YYYY_MM_DD_HH_MM, YYYY_MM_DD_HH_MM_SS } =
  webchart_timeFormat_type
/**
 * Mixes numbers and padded strings, as callers may: `h: 9` must become 09, and `d: '05'` must
 * become 5 in Russian.
 */
const tuesday = { y: 2024, m: 3, d: '05', h: 9, mu: '07', s: 3, w: 2 }

// `MM_DD_HH` expects the full date and time without a weekday, as `choosePattern` returns for a
// format without a pattern.
it.each([
  ['en', YYYY_MM_DD_HH_MM_SS, 'Tues Mar 05, 2024 09:07:03'],
  ['en', MM_DD_HH, 'Mar 05, 2024 09:07:03'],
  ['jp', YYYY_MM_DD_HH_MM, '2024-03-05 09:07 Tues'],
  ['ko', YYYY_MM_DD, '2024년03월05일'],
  ['pt', YYYY_MM, 'Mar. de 2024'],
  ['ru', MM_DD, '5 Март'],
  ['tr', MM_DD_HH, '05/03/2024 09:07:03'],
  ['vi', MM_DD_HH_MM, '09:07,05/03'],
  ['ar', MM_DD_HH_MM, '09:07 \u060C\u200Eمارس\u200E 05'],
  ['xx', YYYY_MM_DD, 'Tues Mar 05, 2024'],
])('formats a date in the language %s and the format %i as %s', (language, format, text) => {
  engine.webchart_current_lang = language
  page.t = (key) => (key === 'vn.uilib_week_by_tues' ? 'Tues' : key)
  expect(webchart_timeFormat_by_lang(tuesday, format, { showWeek: true })).toBe(text)
})

it('the text of a date without a weekday has no additional space', () => {
  const withoutDay = { ...tuesday, w: undefined }
  // `page.t` isn't set yet, so the weekday has no name and its space must go too.
  expect(webchart_timeFormat_by_lang(tuesday, YYYY_MM_DD, { showWeek: true })).toBe('Mar 05, 2024')
  page.t = (key) => key.slice(-3)
  // Sunday is 0 and must not count as missing.
  expect(webchart_timeFormat_by_lang(withoutDay, YYYY_MM_DD, { showWeek: true, w: 0 })).toBe('sun Mar 05, 2024')
  expect(webchart_timeFormat_by_lang({ ...tuesday, w: 7 }, YYYY_MM_DD, { showWeek: true })).toBe('Mar 05, 2024')
  expect(webchart_timeFormat_by_lang(tuesday, YYYY)).toBe(2024)
})
