/** Period codes such as "M15", "H1", "MN1" or "Tick": the unit, the count and the nominal length of a chart's bars. */
import { type PeriodUnit, peiodUnitType } from '../vocabulary/enumerations'
import { DAY, HOUR, MINUTE, SECOND } from './lengths'

/** The calendar unit in which a period steps. Weeks step by seven days. */
type CalendarUnit = 'milliseconds' | 'second' | 'minute' | 'hour' | 'day' | 'month'

export interface PeriodDate {
  /** The unit's letters, as found in the code. */
  u: string
  n: number
  /** Length of one bar in ms: of a month 30 days, of an unknown unit 0. */
  v: number
  type: PeriodUnit
  luxonType: CalendarUnit
}

interface Unit {
  readonly length: number
  readonly type: PeriodUnit
  readonly luxonType: CalendarUnit
}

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

/** The letters of a unit in a code, by its rank. */
export const periodTypeList: Readonly<Record<number, string>> = {
  [peiodUnitType.min]: 'M',
  [peiodUnitType.hour]: 'H',
  [peiodUnitType.day]: 'D',
  [peiodUnitType.week]: 'W',
  [peiodUnitType.month]: 'MN',
}

/** Visibility tests ask for the same few codes, object by object, in every frame. */
const parsed = new Map<string, Readonly<PeriodDate>>()

/** The parts of a code, as a record of the caller's own. */
export function getPeriodDate(code: string): PeriodDate {
  let period = parsed.get(code)
  if (!period) {
    period = parse(code)
    parsed.set(code, period)
  }
  return { ...period }
}

function parse(code: string): PeriodDate {
  const u = code.match(/[A-Za-z]+/)?.[0] ?? 'S'
  const n = Number(code.match(/\d+/)?.[0] ?? 1)
  const { length, type, luxonType } = units.get(u) ?? unknownUnit
  return { u, n, v: n * length, type, luxonType }
}

/** The letters of a code and its count, such as "H" and 4. Empty for a code of another form, such as "Tick". */
export function parseTimeString(code: string, ignoresCase = false): [letters: string, count: number] | [] {
  const [, letters, count] = code.match(ignoresCase ? /^([smhdwn]+)(\d+)$/i : /^([smhdwn]+)(\d+)$/) ?? []
  return count ? [letters, Number(count)] : []
}

const standardCodes: ReadonlySet<string> = new Set([
  's1',
  's3',
  's5',
  's10',
  's15',
  's30',
  's45',
  'm1',
  'm5',
  'm15',
  'm30',
  'h1',
  'h4',
  'd1',
  'w1',
  'mn1',
])

/** Whether a period is none of those that every user has. Its bars run on over the breaks of a day. */
export function getCustomPeriodStatus(code: string): boolean {
  return !standardCodes.has(code.toLowerCase())
}
