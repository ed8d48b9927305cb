/**
 * Offsets of zones from UTC, and wall times to instants and back. The platform tells a zone's offset only by writing a
 * date, which takes a microsecond or more, and a walk over time slots asks thousands of times. So the changes of each year
 * are looked up once and kept.
 */
import { startOfYear } from './dates'
import { DAY, HOUR, MINUTE, WEEK } from './lengths'

interface OffsetChange {
  /** The instant from which the offset holds. */
  readonly from: number
  readonly offset: number
}

interface ZoneRules {
  readonly format: Intl.DateTimeFormat
  /** The changes of each year in UTC, latest first; a year's last entry holds from its start. */
  readonly years: Map<number, readonly OffsetChange[]>
}

/** The last year whose changes zone data list one by one (Ramadan in Morocco). Later years follow a yearly rule. */
const lastListedYear = 2087
/** No zone changes twice within this time; Gaza does so within a week when Ramadan begins in March. */
const probeDistance = 6 * DAY

/** By zone text; a fixed zone is its offset, an unknown one NaN. */
const knownZones = new Map<string, number | ZoneRules>()

/**
 * The offset of a zone at an instant, in ms. A zone is an IANA name or a text such as "UTC+05:30"; without one the
 * device's own counts. NaN for an unknown zone.
 */
export function zoneOffset(zone: string | undefined, time: number): number {
  if (zone === undefined) return -new Date(time).getTimezoneOffset() * MINUTE
  let known = knownZones.get(zone)
  if (known === undefined) {
    known = fixedOffset(zone) ?? rulesOf(zone)
    knownZones.set(zone, known)
  }
  if (typeof known === 'number') return known
  if (!Number.isFinite(time)) return Number.NaN
  for (const { from, offset } of changesOf(known, new Date(time).getUTCFullYear())) if (from <= time) return offset
  return Number.NaN
}

export const wallTime = (zone: string | undefined, time: number): number => time + zoneOffset(zone, time)

/** The instant of a wall time: the first one where clocks show it twice; where they skip it, as much later as they leap. */
export function instantOf(zone: string | undefined, wall: number): number {
  // Offsets are shorter than a day, so these two hold before and after any change that matters here.
  const before = zoneOffset(zone, wall - DAY)
  const after = zoneOffset(zone, wall + DAY)
  const earlier = wall - before
  if (before === after || zoneOffset(zone, earlier) === before) return earlier
  const later = wall - after
  return zoneOffset(zone, later) === after ? later : earlier
}

function fixedOffset(zone: string): number | undefined {
  const parts = zone.match(/^UTC(?:([+-])(\d\d?)(?::(\d\d))?)?$/)
  if (!parts) return undefined
  const [, sign, hours = 0, minutes = 0] = parts
  return (sign === '-' ? -1 : 1) * (Number(hours) * HOUR + Number(minutes) * MINUTE)
}

function rulesOf(timeZone: string): number | ZoneRules {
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
    // The platform throws for a name that it doesn't know.
    return Number.NaN
  }
}

/** Asks the platform for an offset, at a whole second. Some platforms write the midnight that begins a day as 24:00. */
function lookUp({ format }: ZoneRules, time: number): number {
  const [month, day, year, hour, minute, second] = (format.format(time).match(/\d+/g) ?? []).map(Number)
  return Date.UTC(year, month - 1, day, hour % 24, minute, second) - time
}

function changesOf(rules: ZoneRules, year: number): readonly OffsetChange[] {
  let changes = rules.years.get(year)
  if (!changes) {
    changes = year > lastListedYear ? changesByRule(rules, year) : changesByLookup(rules, year)
    rules.years.set(year, changes)
  }
  return changes
}

function changesByLookup(rules: ZoneRules, year: number): readonly OffsetChange[] {
  const end = startOfYear(year + 1)
  let from = startOfYear(year)
  let offset = lookUp(rules, from)
  const changes = [{ from, offset }]
  while (from < end) {
    const to = Math.min(from + probeDistance, end)
    const next = lookUp(rules, to)
    if (next !== offset) changes.unshift({ from: firstMinuteWith(rules, next, from, to), offset: next })
    from = to
    offset = next
  }
  return changes
}

/** Zones change on whole minutes. */
function firstMinuteWith(rules: ZoneRules, offset: number, before: number, after: number): number {
  let from = before / MINUTE
  let to = after / MINUTE
  while (to - from > 1) {
    const middle = Math.floor((from + to) / 2)
    if (lookUp(rules, middle * MINUTE) === offset) to = middle
    else from = middle
  }
  return to * MINUTE
}

/** Under a yearly rule, two years with the same calendar change on the same dates. */
function changesByRule(rules: ZoneRules, year: number): readonly OffsetChange[] {
  let twin = lastListedYear + 1
  while (!haveSameCalendar(twin, year)) twin++
  if (twin === year) return changesByLookup(rules, year)
  const distance = startOfYear(year) - startOfYear(twin)
  return changesOf(rules, twin).map(({ from, offset }) => ({ from: from + distance, offset }))
}

function haveSameCalendar(a: number, b: number): boolean {
  const isWholeWeeks = (time: number) => time % WEEK === 0
  return isWholeWeeks(startOfYear(a) - startOfYear(b)) && isWholeWeeks(startOfYear(a + 1) - startOfYear(b + 1))
}
