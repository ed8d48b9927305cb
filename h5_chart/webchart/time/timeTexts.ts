/** Formats dates in the user's language. Callers pass the parts of the date, already in the right time zone. */
import { engine } from '../state/engine'
import { page } from '../vocabulary/page'
import { timePatterns, webchart_lang_12_MonthMap, webchart_timeFormat_type, weekStrList } from '../vocabulary/timeTexts'
import { twoDigits } from './dates'

type DatePart = number | string

interface TimeFormatDate {
  y: DatePart
  m?: DatePart
  d?: DatePart
  h?: DatePart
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
  const patterns = timePatterns[language] ?? timePatterns.en
  const pattern = formatType === HH_MM ? 'hh:mm' : patterns[formatType]
  const weekdayText = pattern && showWeek ? weekdayName(date.w ?? weekday) : undefined
  const texts: Record<string, unknown> = {
    Y: date.y,
    Mon: (webchart_lang_12_MonthMap[language] ?? webchart_lang_12_MonthMap.en)[Number(date.m)],
    MM: padToTwoDigits(date.m),
    DD: padToTwoDigits(date.d),
    D: Number(date.d),
    hh: padToTwoDigits(date.h),
    mm: padToTwoDigits(date.mu),
    ss: padToTwoDigits(date.s),
    W: weekdayText,
  }
  const usedPattern = pattern ?? patterns[YYYY_MM_DD_HH_MM_SS]
  return (weekdayText ? usedPattern : usedPattern.replace(/W | W/, '')).replace(
    /Mon|MM|DD|D|hh|mm|ss|Y|W/g,
    (part) => `${texts[part]}`,
  )
}

const padToTwoDigits = (part: DatePart | undefined) => (Number(part) < 10 ? twoDigits(Number(part)) : part)

function weekdayName(weekday: number | undefined): string | undefined {
  const key = weekday === undefined ? undefined : weekStrList[weekday]
  return key && page.t?.(key)
}
