/**
 * Offsets of zones from UTC, and wall times to instants and back. Asking the zone data takes microseconds, and a walk over
 * time slots asks thousands of times, so the changes of each year are looked up once and kept.
 */
import { Info, type Zone } from 'luxon'
import { startOfYear } from './dates'
import { DAY, MINUTE } from './lengths'

interface OffsetChange {
  /** The instant from which the offset holds. */
  readonly from: number
  readonly offset: number
}

interface KnownZone {
  readonly zone: Zone
  /** The changes of each year in UTC, latest first; a year's last entry holds from its start. */
  readonly years: Map<number, readonly OffsetChange[]>
}

/** The last year whose changes zone data list one by one (Ramadan in Morocco). Later years follow a yearly rule. */
const lastListedYear = 2087
/** No zone changes twice within this time. */
const probeDistance = 14 * DAY

const knownZones = new Map<string, KnownZone>()

/**
 * The offset of a zone at an instant, in ms. A zone is an IANA name or a text such as "UTC+05:30"; without one the
 * device's own counts. NaN for an unknown zone.
 */
export function zoneOffset(zone: string | undefined, time: number): number {
  if (zone === undefined) return -new Date(time).getTimezoneOffset() * MINUTE
  let known = knownZones.get(zone)
  if (!known) {
    known = { zone: Info.normalizeZone(zone), years: new Map() }
    knownZones.set(zone, known)
  }
  if (known.zone.isUniversal || !known.zone.isValid) return offsetOf(known.zone, time)
  const changes = changesOf(known, new Date(time).getUTCFullYear())
  return changes.find(({ from }) => from <= time)?.offset ?? Number.NaN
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

const offsetOf = (zone: Zone, time: number) => zone.offset(time) * MINUTE

function changesOf(known: KnownZone, year: number): readonly OffsetChange[] {
  let changes = known.years.get(year)
  if (!changes) {
    changes = year > lastListedYear ? changesByRule(known, year) : changesByLookup(known.zone, year)
    known.years.set(year, changes)
  }
  return changes
}

function changesByLookup(zone: Zone, year: number): readonly OffsetChange[] {
  const end = startOfYear(year + 1)
  let from = startOfYear(year)
  let offset = offsetOf(zone, from)
  const changes = [{ from, offset }]
  while (from < end) {
    const to = Math.min(from + probeDistance, end)
    const next = offsetOf(zone, to)
    if (next !== offset) changes.unshift({ from: firstMinuteWith(zone, next, from, to), offset: next })
    from = to
    offset = next
  }
  return changes
}

/** Zones change on whole minutes. */
function firstMinuteWith(zone: Zone, offset: number, before: number, after: number): number {
  let from = before / MINUTE
  let to = after / MINUTE
  while (to - from > 1) {
    const middle = Math.floor((from + to) / 2)
    if (offsetOf(zone, middle * MINUTE) === offset) to = middle
    else from = middle
  }
  return to * MINUTE
}

/** Under a yearly rule, two years with the same calendar change on the same dates. */
function changesByRule(known: KnownZone, year: number): readonly OffsetChange[] {
  const calendar = (of: number) => `${new Date(startOfYear(of)).getUTCDay()} ${startOfYear(of + 1) - startOfYear(of)}`
  let twin = lastListedYear + 1
  while (calendar(twin) !== calendar(year)) twin++
  if (twin === year) return changesByLookup(known.zone, year)
  const distance = startOfYear(year) - startOfYear(twin)
  return changesOf(known, twin).map(({ from, offset }) => ({ from: from + distance, offset }))
}
