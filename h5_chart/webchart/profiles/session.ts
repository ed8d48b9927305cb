/** Computes the sessions of the session volume profile: the same hours of every day, at a fixed offset from UTC. */
import type { ProfileRangeItem, TimePair } from '../state/volumeProfiles'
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

/** Returns the start of a session in ms after midnight UTC, and its length in ms. */
function sessionTiming({ startTime, endTime, utc }: SessionHours): { startOffset: number; duration: number } {
  const [from, to] = [startTime, endTime].map((time) => timeToMinutes(time.replace(':', '')) * MINUTE)
  const startOffset = from - Number(utc) * HOUR
  return { startOffset: startOffset - dayOf(startOffset) * DAY, duration: Math.abs(to - from) }
}

/** Returns the start and the end of the session that contains a time, or undefined between two sessions. */
export function sessionAt(time: number, hours: SessionHours): TimePair | undefined {
  const { startOffset, duration } = sessionTiming(hours)
  const sessionStart = dayOf(time - startOffset) * DAY + startOffset
  return time < sessionStart + duration ? [sessionStart, sessionStart + duration] : undefined
}

/**
 * Returns the sessions of all days that have bars, newest first, except those that haven't begun. No session ends after
 * the newest bar, because a replay may not show what was traded later.
 */
export function sessionsOf(
  bars: readonly Pick<ProfileRangeItem, 't' | 'te'>[],
  hours: SessionHours,
  now: number,
): ProfileRangeItem[] {
  if (bars.length === 0) return []
  const { startOffset, duration } = sessionTiming(hours)
  const sessionStarts = new Set<number>()
  for (const { t, te } of bars) {
    sessionStarts.add(dayOf(t) * DAY + startOffset).add(dayOf(te) * DAY + startOffset)
    // The session that contains the start of the bar may have begun on the previous day.
    const sessionStart = dayOf(t - startOffset) * DAY + startOffset
    if (t < sessionStart + duration) sessionStarts.add(sessionStart)
  }
  const newestEnd = bars[0].te
  return [...sessionStarts]
    .filter((t) => t < newestEnd && t <= now)
    .sort((a, b) => b - a)
    .map((t) => ({ t, te: Math.min(t + duration, newestEnd), isNeedRequest: true }))
}
