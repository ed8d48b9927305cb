/** Computes the sessions of the session volume profile: the same hours of every day, at a fixed offset from UTC. */
import type { ProfileRangeItem } from '../state/volumeProfiles'
import { dayOf } from '../time/dates'
import { DAY, HOUR, MINUTE } from '../time/lengths'
import { timeToMinutes } from '../time/sessions'

/**
 * Start and end of a session, from "00:00" to "24:00". `utc` is their offset from UTC in hours; an empty one means UTC.
 */
export interface SessionHours {
  readonly startTime: string
  readonly endTime: string
  readonly utc: number | string
}

/** Converts a time such as "09:30" to ms after midnight. */
const timeOfDay = (time: string): number => timeToMinutes(time.replace(':', '')) * MINUTE

/** Returns the start of a session in ms after midnight UTC, and its length in ms. */
function sessionTiming({ startTime, endTime, utc }: SessionHours): { startOffset: number; duration: number } {
  const start = timeOfDay(startTime)
  const utcStart = start - Number(utc) * HOUR
  // In UTC, the session may start on the previous or the next day. Only the time of day counts.
  const startOffset = utcStart - dayOf(utcStart) * DAY
  // The settings can contain the two times in any order. The session always begins at `startTime`, so 22:00 and 06:00
  // mean 16 hours from 22:00.
  return { startOffset, duration: Math.abs(timeOfDay(endTime) - start) }
}

/** Returns the start `t` and the end `te` of the session that contains a time, or undefined between two sessions. */
export function sessionAt(time: number, hours: SessionHours): { t: number; te: number } | undefined {
  const { startOffset, duration } = sessionTiming(hours)
  // The latest start that isn't after `time`.
  const t = dayOf(time - startOffset) * DAY + startOffset
  const te = t + duration
  return time < te ? { t, te } : undefined
}

/**
 * Returns the sessions of all days that have bars, newest first, except those that haven't begun. No session ends after
 * the newest bar, because a replay may not show what was traded later.
 */
export function sessionsOf(bars: readonly Pick<ProfileRangeItem, 't' | 'te'>[], hours: SessionHours, now: number) {
  if (bars.length === 0) return []

  const { startOffset, duration } = sessionTiming(hours)
  const sessionStarts = new Set<number>()
  // One session begins on each day. It counts even if it doesn't overlap the bars of this day.
  const startOnDayOf = (time: number) => dayOf(time) * DAY + startOffset
  for (const { t, te } of bars) {
    sessionStarts.add(startOnDayOf(t))
    sessionStarts.add(startOnDayOf(te))
    // The session of the day before only counts if it hasn't ended when the bar begins.
    const startOnDayBefore = startOnDayOf(t) - DAY
    if (t < startOnDayBefore + duration) sessionStarts.add(startOnDayBefore)
  }

  const newestEnd = bars[0].te
  return [...sessionStarts]
    .filter((t) => t < newestEnd && t <= now)
    .sort((a, b) => b - a)
    .map((t) => ({ t, te: Math.min(t + duration, newestEnd), isNeedRequest: true }))
}
