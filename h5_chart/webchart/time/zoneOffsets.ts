/**
 * Converts between instants and wall times, the local times of a zone. Browsers have no function for the offset of a
 * zone: it has to be measured by formatting a date, which takes over a microsecond. Computing time slots needs
 * thousands of offsets, so all changes of a year are determined once and cached.
 */
import { dayOf, startOfYear, weekdayOf, yearOf } from './dates'
import { DAY, HOUR, MINUTE } from './lengths'

interface OffsetChange {
  /** The instant at which the offset begins to apply. */
  readonly from: number
  readonly offset: number
}

interface ZoneRules {
  readonly format: Intl.DateTimeFormat
  /**
   * Offset changes by year (in UTC), latest first. The last entry of each list is the offset at the start of the year.
   */
  readonly years: Map<number, readonly OffsetChange[]>
}

/**
 * The last year for which time zone data list individual changes (for Ramadan in Morocco). Later years follow a yearly
 * rule.
 */
const lastListedYear = 2087
/**
 * Interval between two checks of the offset. It must be shorter than the time between any two changes of a zone. The
 * shortest such time is a week, in Gaza shortly before or after Ramadan.
 */
const probeInterval = 6 * DAY

/**
 * Cached time zones by name. A number is the offset of a fixed zone such as "UTC+05:30", or NaN for an unknown zone.
 */
const cachedZones = new Map<string, number | ZoneRules>()

/**
 * Returns the offset of a zone from UTC at an instant, in ms, or NaN for an unknown zone. `zone` is an IANA name or a
 * text such as "UTC+05:30". Without `zone`, uses the device's time zone.
 */
export function zoneOffset(zone: string | undefined, time: number): number {
  if (zone === undefined) return -new Date(time).getTimezoneOffset() * MINUTE
  const offsetOrRules = lookUpZone(zone)
  if (typeof offsetOrRules === 'number') return offsetOrRules
  if (!Number.isFinite(time)) return Number.NaN
  const latestFirst = changesOf(offsetOrRules, yearOf(time))
  for (const { from, offset } of latestFirst) {
    if (from <= time) return offset
  }
  return Number.NaN
}

/** Returns the offset of a fixed zone, the rules of any other zone, or NaN for an unknown zone. */
function lookUpZone(zone: string): number | ZoneRules {
  let offsetOrRules = cachedZones.get(zone)
  if (offsetOrRules === undefined) {
    offsetOrRules = fixedOffset(zone) ?? rulesOrNaN(zone)
    cachedZones.set(zone, offsetOrRules)
  }
  return offsetOrRules
}

export const wallTime = (zone: string | undefined, time: number): number => time + zoneOffset(zone, time)

/**
 * Converts a wall time to an instant. If clocks show the wall time twice, returns the first instant. If they skip it,
 * moves it forward by the skipped time, for example from 02:30 to 03:30.
 */
export function instantOf(zone: string | undefined, wallMs: number): number {
  // A zone never changes its offset twice within two days, so these are the offsets before and after
  // any change near `wallMs`.
  const offsetBefore = zoneOffset(zone, wallMs - DAY)
  const offsetAfter = zoneOffset(zone, wallMs + DAY)
  const instantBefore = wallMs - offsetBefore
  if (offsetBefore === offsetAfter) return instantBefore
  const isShownBeforeChange = zoneOffset(zone, instantBefore) === offsetBefore
  if (isShownBeforeChange) return instantBefore
  const instantAfter = wallMs - offsetAfter
  const isShownAfterChange = zoneOffset(zone, instantAfter) === offsetAfter
  if (isShownAfterChange) return instantAfter
  // Clocks skip `wallMs`. The old offset moves it forward by the skipped time.
  return instantBefore
}

/** Parses a zone such as "UTC", "UTC-3" or "UTC+05:30". Returns undefined for any other text. */
function fixedOffset(zone: string): number | undefined {
  const parts = zone.match(/^UTC(?:([+-])(\d\d?)(?::(\d\d))?)?$/)
  if (!parts) return undefined
  const [, sign, hours = 0, minutes = 0] = parts
  const duration = Number(hours) * HOUR + Number(minutes) * MINUTE
  return sign === '-' ? -duration : duration
}

function rulesOrNaN(timeZone: string): number | ZoneRules {
  try {
    const format = new Intl.DateTimeFormat('en-US', {
      timeZone,
      // Old web views don't know `hourCycle`, and would write "7:00 PM".
      hour12: false,
      year: 'numeric',
      month: 'numeric',
      day: 'numeric',
      hour: 'numeric',
      minute: 'numeric',
      second: 'numeric',
    })
    return { format, years: new Map() }
  } catch {
    // The zone name is unknown. NaN is then cached as its offset.
    return Number.NaN
  }
}

/** Determines an offset by formatting a date. `time` must be a whole second. Some browsers write midnight as 24:00. */
function measureOffset({ format }: ZoneRules, time: number): number {
  // The text is like "7/15/2024, 14:30:00".
  const [month, day, year, hour, minute, second] = (format.format(time).match(/\d+/g) ?? []).map(Number)
  return Date.UTC(year, month - 1, day, hour % 24, minute, second) - time
}

function changesOf(rules: ZoneRules, year: number): readonly OffsetChange[] {
  let changes = rules.years.get(year)
  if (!changes) {
    changes = year > lastListedYear ? changesByRule(rules, year) : changesByProbing(rules, year)
    rules.years.set(year, changes)
  }
  return changes
}

function changesByProbing(rules: ZoneRules, year: number): readonly OffsetChange[] {
  const end = startOfYear(year + 1)
  let from = startOfYear(year)
  let offset = measureOffset(rules, from)
  const changes = [{ from, offset }]
  while (from < end) {
    const to = Math.min(from + probeInterval, end)
    const nextOffset = measureOffset(rules, to)
    if (nextOffset !== offset) {
      const changeTime = findChange(rules, nextOffset, from, to)
      // The latest change comes first.
      changes.unshift({ from: changeTime, offset: nextOffset })
    }
    from = to
    offset = nextOffset
  }
  return changes
}

/**
 * Finds the time between `start` and `end` at which the zone changes to `newOffset`. Searches in whole minutes, because
 * zones only change at the start of a minute.
 */
function findChange(rules: ZoneRules, newOffset: number, start: number, end: number): number {
  // The zone still has the old offset at `fromMinute`, and has the new one at `toMinute`.
  let fromMinute = start / MINUTE
  let toMinute = end / MINUTE
  while (toMinute - fromMinute > 1) {
    const middle = Math.floor((fromMinute + toMinute) / 2)
    if (measureOffset(rules, middle * MINUTE) === newOffset) toMinute = middle
    else fromMinute = middle
  }
  return toMinute * MINUTE
}

/**
 * Returns the offset changes of a year after `lastListedYear`. Copies them from another year with the same calendar,
 * because a yearly rule has the same dates in both years.
 */
function changesByRule(rules: ZoneRules, year: number): readonly OffsetChange[] {
  let sourceYear = lastListedYear + 1
  while (!haveSameCalendar(sourceYear, year)) sourceYear++
  // No earlier year has the same calendar.
  if (sourceYear === year) return changesByProbing(rules, year)
  const yearShift = startOfYear(year) - startOfYear(sourceYear)
  return changesOf(rules, sourceYear).map(({ from, offset }) => ({ from: from + yearShift, offset }))
}

/** Whether two years begin on the same weekday and have the same length. */
function haveSameCalendar(a: number, b: number): boolean {
  const firstWeekday = (year: number) => weekdayOf(dayOf(startOfYear(year)))
  return firstWeekday(a) === firstWeekday(b) && firstWeekday(a + 1) === firstWeekday(b + 1)
}
