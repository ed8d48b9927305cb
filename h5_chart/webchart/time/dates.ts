/**
 * Dates as numbers. A wall time is what clocks in some zone show, written in ms as if it were UTC; a day counts from
 * 1 January 1970, a month from January of the year 0. So calendars and sessions are plain arithmetic.
 */
import { DAY, WEEK } from './lengths'

export const dayOf = (wall: number): number => Math.floor(wall / DAY)

/** 0 Sunday to 6 Saturday. */
export const weekdayOf = (day: number): number => (((day + 4) % 7) + 7) % 7

export const yearOf = (wall: number): number => new Date(wall).getUTCFullYear()
export const startOfYear = (year: number): number => Date.UTC(year, 0)

export const monthOf = (wall: number): number => yearOf(wall) * 12 + new Date(wall).getUTCMonth()
export const startOfMonth = (month: number): number => Date.UTC(Math.floor(month / 12), month % 12)

/** The same day and time `count` months later; the last day of a month that has no such day. */
export function addMonths(wall: number, count: number): number {
  const from = startOfMonth(monthOf(wall))
  const to = monthOf(wall) + count
  const lastDay = startOfMonth(to + 1) - DAY
  return Math.min(startOfMonth(to) + dayOf(wall - from) * DAY, lastDay) + ((wall - from) % DAY)
}

/** Midnight of the week's Monday. */
export function startOfWeek(wall: number): number {
  const day = dayOf(wall)
  return (day - ((weekdayOf(day) + 6) % 7)) * DAY
}

/** The ISO week; the first one of a year holds its first Thursday. */
export function weekNumberOf(wall: number): number {
  const thursday = startOfWeek(wall) + 3 * DAY
  return Math.floor((thursday - startOfYear(yearOf(thursday))) / WEEK) + 1
}

export const twoDigits = (value: number): string => String(value).padStart(2, '0')
