/**
 * The sessions of the session volume profile: the same hours of every day, at a fixed offset from UTC. The indicator finds
 * those of its bars here, and the one that a live tick belongs to.
 */
import type { ProfileRangeItem, TimePair } from '../state/volumeProfiles'
import { dayOf } from '../time/dates'
import { DAY, HOUR, MINUTE } from '../time/lengths'
import { timeToMinutes } from '../time/sessions'

/** From "00:00" to "24:00", with an offset in hours; an empty one is UTC. */
export interface SessionHours {
  readonly startTime: string
  readonly endTime: string
  readonly utc: number | string
}

/** When a session begins after midnight UTC, and how long it lasts. */
function clockOf({ startTime, endTime, utc }: SessionHours): { start: number; length: number } {
  const [from, to] = [startTime, endTime].map((time) => timeToMinutes(time.replace(':', '')) * MINUTE)
  const start = from - Number(utc) * HOUR
  return { start: start - dayOf(start) * DAY, length: Math.abs(to - from) }
}

/** Start and end of the session that a time lies in. */
export function sessionAt(time: number, hours: SessionHours): TimePair | undefined {
  const { start, length } = clockOf(hours)
  const from = dayOf(time - start) * DAY + start
  return time < from + length ? [from, from + length] : undefined
}

/**
 * The sessions of the days on which there are bars, newest first, like the bars. The newest one ends with them: what comes
 * later isn't to be seen in a replay.
 */
export function sessionsOf(
  bars: readonly Pick<ProfileRangeItem, 't' | 'te'>[],
  hours: SessionHours,
  now: number,
): ProfileRangeItem[] {
  if (bars.length === 0) return []
  const { start, length } = clockOf(hours)
  const starts = new Set<number>()
  for (const { t, te } of bars) {
    starts.add(dayOf(t) * DAY + start).add(dayOf(te) * DAY + start)
    // It may have begun on the day before.
    const from = dayOf(t - start) * DAY + start
    if (t < from + length) starts.add(from)
  }
  const end = bars[0].te
  return [...starts]
    .filter((t) => t < end && t <= now)
    .sort((a, b) => b - a)
    .map((t) => ({ t, te: Math.min(t + length, end), isNeedRequest: true }))
}
