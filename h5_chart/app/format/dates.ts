/** Formats dates, times and durations in the language of the page. Offsets of time zones are in hours from UTC. */
import { language as pageLanguage, t } from '../locales/translator'
import type { Language } from '../tables/languages'
import {
  currentYearFormats,
  DateFormat,
  type DatePatterns,
  dateFormats,
  monthNames,
  todayFormats,
  weekdayNames,
} from './datePatterns'
import { formatFixed } from './numbers'

const secondMs = 1000
const hourMs = 3_600_000
const dayMs = 86_400_000
/** Larger times are in ms, smaller ones in seconds. In seconds, this is the year 5138; in ms, it is 1973. */
const maxSeconds = 1e11

/**
 * Returns the time of a price in ms. Host apps, symbol lists and saved charts may use seconds; ticks and snapshots use
 * ms.
 */
export const priceTimeToMs = (time: number): number => (time > maxSeconds ? time : time * secondMs)

/** Returns the device's offset from UTC in hours. It depends on the time because of summer time. */
export const deviceOffset = (time = Date.now()): number => -new Date(time).getTimezoneOffset() / 60

/**
 * Shifts a time so that the getters of a `Date`, which use the device's time zone, return the
 * clock time at `utcOffset`.
 */
export function shiftToUtc(time: number | Date, utcOffset?: number | null): number {
  const ms = Number(time)
  if (typeof utcOffset !== 'number' || Number.isNaN(utcOffset)) return ms
  const shiftedTime = ms + (utcOffset - deviceOffset(ms)) * hourMs
  // The getters use the device's offset at the shifted time. It is different if summer time has begun or ended between
  // the two times.
  return ms + (utcOffset - deviceOffset(shiftedTime)) * hourMs
}

/** Reverses `shiftToUtc`: converts the clock time in a time zone back to a timestamp. */
export const fromZoneTime = (zoneTime: number, utcOffset: number): number =>
  zoneTime + (deviceOffset(zoneTime) - utcOffset) * hourMs

const language = () => pageLanguage.value as Language
export const twoDigits = (value: number): string => String(value).padStart(2, '0')

/** Replaces the fields of a pattern, such as "YYYY", by those of a date. `DatePatterns` describes the fields. */
function formatPattern(pattern: string, date: Date): string {
  const month = date.getMonth() + 1
  const fields: Record<string, () => string> = {
    YYYY: () => String(date.getFullYear()),
    MM: () => twoDigits(month),
    DD: () => twoDigits(date.getDate()),
    D: () => String(date.getDate()),
    HH: () => twoDigits(date.getHours()),
    mm: () => twoDigits(date.getMinutes()),
    ss: () => twoDigits(date.getSeconds()),
    Mon: () => monthName(month, language()),
    MD: () => formatMonthDay(month, date.getDate()),
    Wd: () => weekdayNames[language()]?.[date.getDay()] ?? '',
  }
  // Longer fields come first: "DD" must not be read as "D" and "D".
  return pattern.replace(/YYYY|Mon|MM|MD|DD|D|HH|mm|ss|Wd/g, (field) => fields[field]())
}

const monthName = (month: number, lang: Language) => (monthNames[lang] ?? monthNames.en)?.[month - 1] ?? ''
const patternOf = ({ byLanguage, defaultPattern }: DatePatterns) => byLanguage[language()] ?? defaultPattern
/** Whether two dates are on the same day in the device's time zone. */
const isSameDay = (a: Date, b: Date) => a.toDateString() === b.toDateString()

/** Returns the date formats for a date. Some formats are shorter for dates of today or of the current year. */
function formatsFor(date: Date): typeof dateFormats {
  // The date on the device, even if `date` is the time in another time zone.
  const today = new Date()
  if (isSameDay(date, today)) return todayFormats
  return date.getFullYear() === today.getFullYear() ? currentYearFormats : dateFormats
}

/** Formats a time with one of the numbered `dateFormats`. Returns "" without a time. */
export function formatDate(
  time: number | Date | null | undefined,
  formatId: number,
  utcOffset?: number | null,
): string {
  if (!time) return ''
  const date = new Date(shiftToUtc(time, utcOffset))
  const patterns = formatsFor(date)[formatId]
  return patterns ? formatPattern(patternOf(patterns), date) : ''
}

/** Formats a month (1 to 12) and a day as one text, such as "5 Mar", "3月5日" or "05/03". */
function formatMonthDay(month: number, dayOfMonth: number): string {
  const lang = language()
  switch (lang) {
    case 'cn':
    case 'tw':
      return `${month}月${dayOfMonth}日`
    case 'ar':
    case 'ms':
    case 'fr':
    case 'it':
      return `${twoDigits(dayOfMonth)} ${monthName(month, lang)}`
    case 'id':
      return `${dayOfMonth} ${monthName(month, lang)}`
    case 'vi':
    case 'th':
    case 'tr':
      return `${twoDigits(dayOfMonth)}/${twoDigits(month)}`
    default:
      return `${monthName(month, 'en')} ${dayOfMonth}`
  }
}

const agoText = (key: string, count: number) => t(key, { x: count }, count)

function timeAgoText(seconds: number): string {
  if (seconds < 60) return t('chart.justNow')
  if (seconds < 3600) return agoText('chart.minuteAgo', Math.floor(seconds / 60))
  return agoText('chart.hourAgo', Math.floor(seconds / 3600))
}

/**
 * Returns when a saved chart was changed: as "5 minutes ago" if it was today, otherwise as a date, which may include
 * the clock time. Uses the device's time zone.
 */
export function formatRelativeTime(time: number): string {
  const now = new Date()
  const date = new Date(time)
  const ageSeconds = Math.round(Math.abs(now.getTime() - time) / secondMs)
  if (isSameDay(date, now)) return timeAgoText(ageSeconds)
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1)
  if (isSameDay(date, yesterday)) return yesterdayText(formatPattern('HH:mm', date))
  if (date.getFullYear() === now.getFullYear())
    return formatDate(time, language() === 'en' ? DateFormat.monthAndDay : DateFormat.monthDayAndMinutes)
  return formatDate(time, DateFormat.date)
}

/** Returns a text such as "Ayer 13:05" for yesterday. In English, it is only "Yesterday". */
function yesterdayText(timeText: string): string {
  const yesterdayWord = t('chart.yesterday', { x: '' })
  switch (language()) {
    case 'en':
      return yesterdayWord
    // In these languages, the time comes first.
    case 'vi':
      return `${timeText}, ${yesterdayWord}`
    case 'ms':
    case 'th':
      return `${timeText} ${yesterdayWord}`
    default:
      return t('chart.yesterday', { x: timeText })
  }
}

/**
 * Returns when a replay was saved: as "5 minutes ago" within an hour, later as a clock time or a date in the
 * time zone with this offset.
 */
export function formatTimeAgo(time: number, utcOffset?: number | null): string {
  const ageSeconds = (Date.now() - time) / secondMs
  if (ageSeconds > 0 && ageSeconds < 3600) return timeAgoText(ageSeconds)

  const shiftedTime = shiftToUtc(time, utcOffset)
  const timeText = formatPattern('HH:mm', new Date(shiftedTime))
  // "Today" is the current day on the device, even if the time is shown in another time zone.
  const todayStart = new Date().setHours(0, 0, 0, 0)
  const isWithinDayFrom = (start: number) => shiftedTime >= start && shiftedTime < start + dayMs
  if (isWithinDayFrom(todayStart)) return timeText
  if (isWithinDayFrom(todayStart - dayMs)) return t('chart.yesterday', { x: timeText })
  return formatDate(time, DateFormat.date, utcOffset)
}

export function formatDuration(ms: number | null | undefined): string {
  const seconds = Math.round(Number(ms) / secondMs)
  if (!ms || Number.isNaN(seconds)) return '--'
  const unitText = (key: string, value: number, decimals: number) => t(key, { x: formatFixed(value, decimals) ?? '' })
  if (seconds < 60) return t('chart.shortsecond', { x: seconds })
  if (seconds < 3600) return unitText('chart.shortminutes', seconds / 60, 0)
  if (seconds < 86_400) return unitText('chart.shorthour', seconds / 3600, 1)
  return unitText('chart.shortday', seconds / 86_400, 1)
}

/** Formats a time, or the current time, with a pattern of YYYY, MM, DD, HH, mm and ss. */
export const formatDateTime = (time?: number | Date | null, pattern = 'YYYY-MM-DD HH:mm:ss'): string =>
  formatPattern(pattern, time ? new Date(time) : new Date())
