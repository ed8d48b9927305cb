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

/** Formats a date. `formatType` is a code of `webchart_timeFormat_type`. With `YYYY`, returns the year unchanged. */
export function webchart_timeFormat_by_lang<Year extends DatePart>(
  date: TimeFormatDate & { y: Year },
  formatType: number,
  { showWeek = false, w: weekday }: { showWeek?: boolean; w?: number } = {},
): Year | string {
  if (formatType === YYYY) return date.y
  const language = engine.webchart_current_lang
  const monthNames = webchart_lang_12_MonthMap[language] ?? webchart_lang_12_MonthMap.en
  const weekdayText = showWeek ? weekdayName(date.w ?? weekday) : undefined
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
  if (pattern && showsWeekday) return pattern
  const patternWithWeekday = pattern ?? patterns[YYYY_MM_DD_HH_MM_SS]
  return patternWithWeekday.replace(/W | W/, '')
}

const padToTwoDigits = (part: DatePart | undefined) => (Number(part) < 10 ? twoDigits(Number(part)) : part)

function weekdayName(weekday: number | undefined): string | undefined {
  if (weekday === undefined) return undefined
  const key = weekStrList[weekday]
  return key && page.t?.(key)
}
