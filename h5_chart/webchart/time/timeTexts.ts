/** Formats dates in the user's language. Callers pass the parts of the date, already in the right time zone. */
import { engine } from '../state/engine'
import { page } from '../vocabulary/page'
import { timePatterns, webchart_lang_12_MonthMap, webchart_timeFormat_type, weekStrList } from '../vocabulary/timeTexts'
import { twoDigits } from './dates'

type DatePart = number | string

interface TimeFormatDate {
  y: DatePart
  /** Month, from 1 to 12. */
  m?: DatePart
  d?: DatePart
  h?: DatePart
  /** Minute. */
  mu?: DatePart
  s?: DatePart
  /** Weekday, from 0 for Sunday to 6 for Saturday. */
  w?: number
}

const { YYYY, HH_MM, YYYY_MM_DD_HH_MM_SS } = webchart_timeFormat_type

/**
 * Formats a date. `formatType` is a code of `webchart_timeFormat_type`. With `YYYY`, returns the year unchanged. `w` is
 * the weekday if `date` has none.
 */
export function webchart_timeFormat_by_lang(
  date: TimeFormatDate,
  formatType: number,
  { showWeek = false, w }: { showWeek?: boolean; w?: number } = {},
): DatePart {
  if (formatType === YYYY) return date.y
  return formatDate(date, formatType, showWeek ? (date.w ?? w) : undefined)
}

/** Formats a date, with the weekday if one is given. */
export function formatDate(date: TimeFormatDate, formatType: number, weekday?: number): string {
  const language = engine.webchart_current_lang
  const monthNames = webchart_lang_12_MonthMap[language] ?? webchart_lang_12_MonthMap.en
  const weekdayText = weekdayName(weekday)
  const texts: Record<string, unknown> = {
    Y: date.y,
    Mon: monthNames[Number(date.m)],
    MM: padToTwoDigits(date.m),
    DD: padToTwoDigits(date.d),
    D: Number(date.d),
    hh: padToTwoDigits(date.h),
    mm: padToTwoDigits(date.mu),
    ss: padToTwoDigits(date.s),
    W: weekdayText,
  }
  const pattern = choosePattern(formatType, language, Boolean(weekdayText))
  return pattern.replace(/Mon|MM|DD|D|hh|mm|ss|Y|W/g, (part) => `${texts[part]}`)
}

/** Returns the pattern of a format. An unknown format shows the date and time, but never the weekday. */
function choosePattern(formatType: number, language: string, showsWeekday: boolean): string {
  if (formatType === HH_MM) return 'hh:mm'
  const patterns = timePatterns[language] ?? timePatterns.en
  const pattern = patterns[formatType]
  if (!pattern) return withoutWeekday(patterns[YYYY_MM_DD_HH_MM_SS])
  return showsWeekday ? pattern : withoutWeekday(pattern)
}

const withoutWeekday = (pattern: string): string => pattern.replace(/W | W/, '')

const padToTwoDigits = (part: DatePart | undefined) => (Number(part) < 10 ? twoDigits(Number(part)) : part)

function weekdayName(weekday: number | undefined): string | undefined {
  if (weekday === undefined) return undefined
  const key = weekStrList[weekday]
  return key && page.t?.(key)
}
