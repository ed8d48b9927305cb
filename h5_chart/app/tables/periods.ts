/** Chart periods: the built-in ones, their units, and the reading of a period's name. */

/** In the order of their length; the engine uses the same numbers. */
export const PeriodUnit = { tick: -2, second: -1, min: 0, hour: 1, day: 2, week: 3, month: 4 } as const

/** One period of the user's list. Field names are those of the services, `peiod` included. */
export interface Period {
  /** "M15", "H4", "MN3"; "Tick" has no count. */
  name: string
  peiod: number
  periodNum: number
  /** The user may remove it. */
  delete: boolean
  /** A favourite, shown in the period bar. */
  selected?: boolean
  millisecond: number
  /** The date library's unit; a week is stepped as 7 days. */
  dateUnit?: string
  periodType?: string
  /** The count is larger than the unit allows. */
  disabled?: boolean
  id?: string | number
}

interface PeriodUnitRow {
  readonly value: number
  /** Text key for a count of the unit, and for the unit's name. */
  readonly label: string
  readonly unitLabel: string
  readonly shortLabel: string
  readonly dateUnit: string
  readonly max: number
}

export const periodUnits: readonly PeriodUnitRow[] = [
  {
    value: PeriodUnit.tick,
    label: 'chart.tickUnit',
    unitLabel: 'chart.tickUnit',
    shortLabel: 'Tick',
    dateUnit: 'Tick',
    max: 1,
  },
  {
    value: PeriodUnit.second,
    label: 'chart.shortsecond',
    unitLabel: 'chart.secondUnit',
    shortLabel: 'S',
    dateUnit: 'second',
    max: 60,
  },
  {
    value: PeriodUnit.min,
    label: 'chart.mouch_minu',
    unitLabel: 'chart.minutesUnit',
    shortLabel: 'M',
    dateUnit: 'minute',
    max: 1440,
  },
  {
    value: PeriodUnit.hour,
    label: 'chart.mouch_hour',
    unitLabel: 'chart.hourUnit',
    shortLabel: 'H',
    dateUnit: 'hour',
    max: 24,
  },
  {
    value: PeriodUnit.day,
    label: 'chart.mouch_day',
    unitLabel: 'chart.dayUnit',
    shortLabel: 'D',
    dateUnit: 'day',
    max: 31,
  },
  {
    value: PeriodUnit.week,
    label: 'chart.mouch_week',
    unitLabel: 'chart.weekUnit',
    shortLabel: 'W',
    dateUnit: 'day',
    max: 52,
  },
  {
    value: PeriodUnit.month,
    label: 'chart.mouch_month',
    unitLabel: 'chart.monthUnit',
    shortLabel: 'MN',
    dateUnit: 'month',
    max: 12,
  },
]

/** Bounds of the editor that says on which periods a drawing shows. */
export const customPeriodLimits = periodUnits.map(({ value, label, unitLabel, max }) => ({
  name: value === PeriodUnit.second ? unitLabel : label,
  label: unitLabel,
  min: 1,
  max,
  select: true,
  unit: value,
  step: 1,
}))

const minute = 60_000
const unitMillis: Readonly<Record<number, number>> = {
  [PeriodUnit.min]: minute,
  [PeriodUnit.hour]: 60 * minute,
  [PeriodUnit.day]: 1440 * minute,
  [PeriodUnit.week]: 7 * 1440 * minute,
  [PeriodUnit.month]: 30 * 1440 * minute,
}

/** The nominal length of a period; 0 for ticks and seconds. */
export function periodMillis(unit: number, count: number | string): number {
  return (unitMillis[unit] ?? 0) * Number.parseInt(String(count), 10)
}

/** The periods that nobody can delete. */
const keptPeriods = ['M1', 'M5', 'M15', 'M30', 'H1', 'H4', 'D1', 'W1', 'MN1']

/** The period of a name such as "M15", "Tick" or a user-made "M7". Unknown letters count as minutes. */
export function parsePeriodName(name: string): Period | undefined {
  if (!name) return undefined
  const periodType = /[a-z]+/i.exec(name)?.[0] ?? ''
  const periodNum = Number.parseInt(/\d+/.exec(name)?.[0] ?? '1', 10)
  const unit = periodUnits.find(({ shortLabel }) => shortLabel === periodType)
  const peiod = unit?.value ?? PeriodUnit.min
  return {
    peiod,
    dateUnit: unit?.dateUnit,
    periodNum,
    periodType,
    name,
    millisecond: periodMillis(peiod, periodNum),
    delete: !keptPeriods.includes(name),
  }
}

/** 1 when the first period is the longer one, -1 when it is the shorter one. */
export function comparePeriodNames(nameA: string, nameB: string): number {
  const [a, b] = [parsePeriodName(nameA), parsePeriodName(nameB)]
  if (!a || !b) return 0
  return Math.sign(a.peiod - b.peiod || a.periodNum - b.periodNum)
}

/** A period of a known unit as the page shows it: its name has a count, but for the ticks. */
export function namedPeriod(period: Omit<Period, 'name' | 'millisecond'>): Period {
  const { peiod, periodNum } = period
  const { shortLabel, dateUnit, max } = periodUnits.find(({ value }) => value === peiod)!
  return {
    ...period,
    name: peiod === PeriodUnit.tick ? shortLabel : shortLabel + periodNum,
    millisecond: periodMillis(peiod, periodNum),
    dateUnit,
    periodType: shortLabel,
    disabled: periodNum > max,
  }
}

const { tick, second, min, hour, day, week, month } = PeriodUnit
const fixed = false
const removable = true

/** Unit, count, whether it can be removed, whether it is a favourite. */
const builtIn: readonly (readonly [number, number, boolean, boolean?])[] = [
  [tick, 1, fixed],
  [second, 1, fixed],
  [second, 3, fixed],
  [second, 5, fixed],
  [second, 10, fixed],
  [second, 15, fixed],
  [second, 30, fixed],
  [second, 45, fixed],
  [min, 1, fixed, true],
  [min, 2, removable],
  [min, 3, removable],
  [min, 5, fixed],
  [min, 10, removable],
  [min, 15, fixed, true],
  [min, 30, fixed],
  [min, 45, removable],
  [hour, 1, fixed, true],
  [hour, 2, removable],
  [hour, 3, removable],
  [hour, 4, fixed],
  [day, 1, fixed, true],
  [week, 1, fixed, true],
  [month, 1, fixed, true],
  [month, 3, removable],
  [month, 6, removable],
  [month, 12, removable],
]

/** What a new user starts with. */
export const defaultPeriods: readonly Readonly<Period>[] = builtIn.map(
  ([peiod, periodNum, canDelete, selected = false]) => namedPeriod({ peiod, periodNum, delete: canDelete, selected }),
)
