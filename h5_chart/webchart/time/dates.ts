/**
 * Calendar arithmetic with numbers. A wall time is the time that clocks in a zone show, in ms as if it were UTC. Days
 * are counted from 1 January 1970, months from January of the year 0.
 */
import { DAY, WEEK } from './lengths'

export const dayOf = (wallMs: number): number => Math.floor(wallMs / DAY)

/**
 * Returns the weekday, from 0 for Sunday to 6 for Saturday. Day 0 was a Thursday (4). Before 1970, the first remainder
 * can be negative.
 */
export const weekdayOf = (epochDay: number): number => (((epochDay + 4) % 7) + 7) % 7

export const yearOf = (wallMs: number): number => new Date(wallMs).getUTCFullYear()
export const startOfYear = (year: number): number => Date.UTC(year, 0)

export const absoluteMonthOf = (wallMs: number): number => yearOf(wallMs) * 12 + new Date(wallMs).getUTCMonth()
export const startOfMonth = (absoluteMonth: number): number =>
  Date.UTC(Math.floor(absoluteMonth / 12), absoluteMonth % 12)

/** Adds `count` months. If the new month is too short for the day, returns its last day. */
export function addMonths(wallMs: number, count: number): number {
  const month = absoluteMonthOf(wallMs)
  const timeInMonth = wallMs - startOfMonth(month)
  const newMonth = month + count
  const sameDay = startOfMonth(newMonth) + dayOf(timeInMonth) * DAY
  const lastDay = startOfMonth(newMonth + 1) - DAY
  return Math.min(sameDay, lastDay) + (timeInMonth % DAY)
}

/** Returns the midnight at which the week's Monday begins. */
export function startOfWeek(wallMs: number): number {
  const day = dayOf(wallMs)
  const daysSinceMonday = (weekdayOf(day) + 6) % 7
  return (day - daysSinceMonday) * DAY
}

/** Returns the ISO week number. Week 1 contains the first Thursday of the year. */
export function weekNumberOf(wallMs: number): number {
  const thursday = startOfWeek(wallMs) + 3 * DAY
  const timeInYear = thursday - startOfYear(yearOf(thursday))
  return Math.floor(timeInYear / WEEK) + 1
}

export const twoDigits = (value: number): string => String(value).padStart(2, '0')
