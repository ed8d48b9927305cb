/**
 * Dates, times and ages as the screens show them. They follow the language of the page; a zone is given as hours from UTC.
 */
import { language as pageLanguage, t } from '../locales/translator'
import type { Language } from '../tables/languages'
import { clockToday, type DateForms, dateFormats, monthNames, thisYearForms, weekdayNames } from './datePatterns'
import { formatFixed } from './numbers'

const [second, hour, day] = [1000, 3_600_000, 86_400_000]

/** The device's offset from UTC in hours, now or at another time: summer time makes a difference. */
export const deviceOffset = (at = Date.now()): number => -new Date(at).getTimezoneOffset() / 60

/** Moves a time so that the device's clock fields show the wall clock of another zone. */
export function shiftToUtc(time: number | Date, offset?: number | null): number {
  const millis = Number(time)
  if (typeof offset !== 'number' || Number.isNaN(offset)) return millis
  const shifted = millis - (deviceOffset(millis) - offset) * hour
  // The result is read with the device's clock, which may be set differently at that moment.
  return millis - (deviceOffset(shifted) - offset) * hour
}

/** The way back: when the wall clock of that zone shows what the device's clock fields show at `clock`. */
export const timeOfClock = (clock: number, offset: number): number => clock + (deviceOffset(clock) - offset) * hour

const language = () => pageLanguage.value as Language
const two = (value: number) => String(value).padStart(2, '0')

function write(pattern: string, date: Date): string {
  const month = date.getMonth() + 1
  const fields: Record<string, () => string> = {
    YYYY: () => String(date.getFullYear()),
    MM: () => two(month),
    DD: () => two(date.getDate()),
    D: () => String(date.getDate()),
    HH: () => two(date.getHours()),
    mm: () => two(date.getMinutes()),
    ss: () => two(date.getSeconds()),
    Mon: () => monthName(month, language()),
    MD: () => formatMonthDay(month, date.getDate()),
    Wd: () => weekdayNames[language()]?.[date.getDay()] ?? '',
  }
  return pattern.replace(/YYYY|Mon|MM|MD|DD|D|HH|mm|ss|Wd/g, (field) => fields[field]())
}

const monthName = (month: number, of: Language) => (monthNames[of] ?? monthNames.en)?.[month - 1] ?? ''
const patternOf = ({ own, other }: DateForms) => own[language()] ?? other
const isSameDay = (a: Date, b: Date) => a.toDateString() === b.toDateString()

/** A time in one of the numbered formats; "" for no time. */
export function formatDate(time: number | Date | null | undefined, format: number, offset?: number | null): string {
  if (!time) return ''
  const date = new Date(shiftToUtc(time, offset))
  const now = new Date()
  if (clockToday.includes(format) && isSameDay(date, now)) return write('HH:mm:ss', date)
  const thisYear = format === 11 && date.getFullYear() === now.getFullYear()
  const forms = thisYear ? thisYearForms : dateFormats[format]
  return forms ? write(patternOf(forms), date) : ''
}

/** Month (1 to 12) and day as one text: "5 Mar", "3月5日", "05/03". */
function formatMonthDay(month: number, dayOfMonth: number): string {
  const of = language()
  switch (of) {
    case 'cn':
    case 'tw':
      return `${month}月${dayOfMonth}日`
    case 'ar':
    case 'ms':
    case 'fr':
    case 'it':
      return `${two(dayOfMonth)} ${monthName(month, of)}`
    case 'id':
      return `${dayOfMonth} ${monthName(month, of)}`
    case 'vi':
    case 'th':
    case 'tr':
      return `${two(dayOfMonth)}/${two(month)}`
    default:
      return `${monthName(month, 'en')} ${dayOfMonth}`
  }
}

const ago = (key: string, count: number) => t(key, { x: count }, count)

/** How long ago a saved chart was changed, by the device's clock. */
export function formatRelativeTime(time: number): string {
  const now = new Date()
  const date = new Date(time)
  const age = Math.round(Math.abs(now.getTime() - time) / second)
  if (isSameDay(date, now)) {
    if (age >= 3600) return ago('chart.hourAgo', Math.floor(age / 3600))
    return age >= 60 ? ago('chart.minuteAgo', Math.floor(age / 60)) : t('chart.justNow')
  }
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1)
  if (isSameDay(date, yesterday)) return yesterdayText(write('HH:mm', date))
  if (date.getFullYear() === now.getFullYear()) return formatDate(time, language() === 'en' ? 10 : 16)
  return formatDate(time, 3)
}

/** Some languages put the clock in front of the word, English leaves it out. */
function yesterdayText(clock: string): string {
  const word = () => t('chart.yesterday', { x: '' })
  switch (language()) {
    case 'en':
      return word()
    case 'vi':
      return `${clock}, ${word()}`
    case 'ms':
    case 'th':
      return `${clock} ${word()}`
    default:
      return t('chart.yesterday', { x: clock })
  }
}

/** How long ago a replay was saved, with the wall clock of a zone. */
export function formatTimeAgo(time: number, offset?: number | null): string {
  const age = (Date.now() - time) / second
  if (age > 0 && age < 60) return t('chart.justNow')
  if (age >= 60 && age < 3600) return ago('chart.minuteAgo', Math.floor(age / 60))
  const shown = shiftToUtc(time, offset)
  const midnight = new Date().setHours(0, 0, 0, 0)
  const clock = write('HH:mm', new Date(shown))
  if (shown >= midnight && shown < midnight + day) return clock
  if (shown >= midnight - day && shown < midnight) return t('chart.yesterday', { x: clock })
  return formatDate(time, 3, offset)
}

export function formatDuration(ms: number | null | undefined): string {
  const seconds = Math.round(Number(ms) / second)
  if (!ms || Number.isNaN(seconds)) return '--'
  const text = (key: string, value: number, decimals: number) => t(key, { x: formatFixed(value, decimals) ?? '' })
  if (seconds < 60) return t('chart.shortsecond', { x: seconds })
  if (seconds < 3600) return text('chart.shortminutes', seconds / 60, 0)
  if (seconds < 86_400) return text('chart.shorthour', seconds / 3600, 1)
  return text('chart.shortday', seconds / 86_400, 1)
}

/** A time, or now, by a pattern of YYYY, MM, DD, HH, mm and ss. */
export const formatDateTime = (time?: number | Date | null, pattern = 'YYYY-MM-DD HH:mm:ss'): string =>
  write(pattern, time ? new Date(time) : new Date())
