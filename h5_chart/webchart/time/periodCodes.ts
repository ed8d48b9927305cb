/** Parses period codes such as "M15", "H1", "MN1" or "Tick" into unit, count and duration of a bar. */
import { type PeriodUnit, peiodUnitType } from '../vocabulary/enumerations'
import { DAY, HOUR, MINUTE, SECOND } from './lengths'

/** The unit in which a period advances on the calendar. Weeks advance by seven days. */
type CalendarUnit = 'milliseconds' | 'second' | 'minute' | 'hour' | 'day' | 'month'

export interface PeriodDate {
  /** The letters of the unit in a period code, such as "M" in "M15". */
  u: string
  /** Number of units in a bar, such as 15 in "M15". */
  n: number
  /** Duration of a bar in ms. A month counts as 30 days, an unknown unit as 0. */
  v: number
  type: PeriodUnit
  luxonType: CalendarUnit
}

type Unit = Pick<PeriodDate, 'type' | 'luxonType'> & { readonly length: number }

const units = new Map<string, Unit>([
  ['Tick', { length: 1, type: peiodUnitType.tick, luxonType: 'milliseconds' }],
  ['S', { length: SECOND, type: peiodUnitType.second, luxonType: 'second' }],
  ['M', { length: MINUTE, type: peiodUnitType.min, luxonType: 'minute' }],
  ['H', { length: HOUR, type: peiodUnitType.hour, luxonType: 'hour' }],
  ['D', { length: DAY, type: peiodUnitType.day, luxonType: 'day' }],
  ['W', { length: 7 * DAY, type: peiodUnitType.week, luxonType: 'day' }],
  ['MN', { length: 30 * DAY, type: peiodUnitType.month, luxonType: 'month' }],
])
const unknownUnit: Unit = { length: 0, type: peiodUnitType.min, luxonType: 'minute' }

/** The letters of the units from minutes to months in a period code, by unit type. */
export const periodTypeList: Readonly<Record<number, string>> = {
  [peiodUnitType.min]: 'M',
  [peiodUnitType.hour]: 'H',
  [peiodUnitType.day]: 'D',
  [peiodUnitType.week]: 'W',
  [peiodUnitType.month]: 'MN',
}

/** Parsed periods by code. Cached because visibility tests parse the same codes for every object and frame. */
const cachedPeriods = new Map<string, Readonly<PeriodDate>>()

/** Parses a period code. Returns a new record, which the caller may change. */
export function getPeriodDate(code: string): PeriodDate {
  let period = cachedPeriods.get(code)
  if (!period) {
    period = parsePeriodCode(code)
    cachedPeriods.set(code, period)
  }
  return { ...period }
}

function parsePeriodCode(code: string): PeriodDate {
  // A code without letters is a number of seconds.
  const letters = code.match(/[A-Za-z]+/)?.[0] ?? 'S'
  const count = Number(code.match(/\d+/)?.[0] ?? 1)
  const { length, type, luxonType } = units.get(letters) ?? unknownUnit
  return { u: letters, n: count, v: count * length, type, luxonType }
}

/**
 * Splits a code into its letters and its count, such as "h" and 4. Returns [] for codes of another form, such as
 * "Tick", and for capital letters without `ignoresCase`.
 */
export function parseTimeString(periodCode: string, ignoresCase = false): [letters: string, count: number] | [] {
  const pattern = ignoresCase ? /^([smhdwn]+)(\d+)$/i : /^([smhdwn]+)(\d+)$/
  const match = periodCode.match(pattern)
  if (!match) return []
  const [, letters, count] = match
  return [letters, Number(count)]
}

const standardCodes = new Set('s1 s3 s5 s10 s15 s30 s45 m1 m5 m15 m30 h1 h4 d1 w1 mn1'.split(' '))

/**
 * Returns whether a period isn't one of the standard periods. Bars of such custom periods continue over the breaks
 * between the sessions of a day.
 */
export function getCustomPeriodStatus(code: string): boolean {
  return !standardCodes.has(code.toLowerCase())
}
