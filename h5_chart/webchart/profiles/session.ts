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
function sessionTimes({ startTime, endTime, utc }: SessionHours): { start: number; length: number } {
  const [from, to] = [startTime, endTime].map((time) => timeToMinutes(time.replace(':', '')) * MINUTE)
  const start = from - Number(utc) * HOUR
  return { start: start - dayOf(start) * DAY, length: Math.abs(to - from) }
}

/** Returns the start and the end of the session that contains a time, or undefined between two sessions. */
export function sessionAt(time: number, hours: SessionHours): TimePair | undefined {
  const { start, length } = sessionTimes(hours)
  const sessionStart = dayOf(time - start) * DAY + start
  return time < sessionStart + length ? [sessionStart, sessionStart + length] : undefined
}

/**
 * Returns the sessions of all days that have bars, newest first. The newest session ends with the newest bar, because a
 * replay may not show what was traded later.
 */
export function sessionsOf(
  bars: readonly Pick<ProfileRangeItem, 't' | 'te'>[],
  hours: SessionHours,
  now: number,
): ProfileRangeItem[] {
  if (bars.length === 0) return []
  const { start, length } = sessionTimes(hours)
  const starts = new Set<number>()
  for (const { t, te } of bars) {
    starts.add(dayOf(t) * DAY + start).add(dayOf(te) * DAY + start)
    // The session that contains the start of the bar may have begun on the previous day.
    const sessionStart = dayOf(t - start) * DAY + start
    if (t < sessionStart + length) starts.add(sessionStart)
  }
  const end = bars[0].te
  return [...starts]
    .filter((t) => t < end && t <= now)
    .sort((a, b) => b - a)
    .map((t) => ({ t, te: Math.min(t + length, end), isNeedRequest: true }))
}
