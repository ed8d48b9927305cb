/** The chart's default periods, the units of periods, and functions that parse and compare the names of periods. */

/** The units of periods, in the order of their length. The engine uses the same numbers. */
export const PeriodUnit = { tick: -2, second: -1, min: 0, hour: 1, day: 2, week: 3, month: 4 } as const

/** A period in the user's list. The field names are those of the services, including `peiod`. */
export interface Period {
  /** The unit and its count, such as "M15", "H4" or "MN3". "Tick" has no count. The page ignores the service's name. */
  name: string
  /** The unit, a value of `PeriodUnit`. */
  peiod: number
  /** The count of the unit, such as 15 for "M15". */
  periodNum: number
  /**
   * Whether the user may delete the period. The bars of these periods come from another request
   * (`getCustomIntervalKline`), even if the period is one of `defaultPeriods`.
   */
  delete: boolean
  /** Whether the period is a favourite, and is shown in the period bar. */
  selected?: boolean
  /** The nominal length. The page computes this field and the next three itself. */
  millisecond: number
  /** The name of the unit for date calculations, or "day" for weeks. */
  dateUnit?: string
  periodType?: string
  /** Whether `periodNum` is larger than the unit allows. */
  disabled?: boolean
  /** Given by the service. Periods that the service doesn't return have none. */
  id?: string | number
}

interface PeriodUnitRow {
  readonly value: number
  /** Key of the text for a number of units, such as "15m". */
  readonly label: string
  /** Key of the text with the unit's name. */
  readonly unitLabel: string
  readonly shortLabel: string
  readonly dateUnit: string
  /** The largest number of units in a period. */
  readonly max: number
}

const { tick, second, min, hour, day, week, month } = PeriodUnit
const unitRow = (
  value: number,
  shortLabel: string,
  max: number,
  names: Pick<PeriodUnitRow, 'label' | 'unitLabel' | 'dateUnit'>,
): PeriodUnitRow => ({ value, shortLabel, max, ...names })

export const periodUnits: readonly PeriodUnitRow[] = [
  unitRow(tick, 'Tick', 1, { label: 'chart.tickUnit', unitLabel: 'chart.tickUnit', dateUnit: 'Tick' }),
  unitRow(second, 'S', 60, { label: 'chart.shortsecond', unitLabel: 'chart.secondUnit', dateUnit: 'second' }),
  unitRow(min, 'M', 1440, { label: 'chart.mouch_minu', unitLabel: 'chart.minutesUnit', dateUnit: 'minute' }),
  unitRow(hour, 'H', 24, { label: 'chart.mouch_hour', unitLabel: 'chart.hourUnit', dateUnit: 'hour' }),
  unitRow(day, 'D', 31, { label: 'chart.mouch_day', unitLabel: 'chart.dayUnit', dateUnit: 'day' }),
  unitRow(week, 'W', 52, { label: 'chart.mouch_week', unitLabel: 'chart.weekUnit', dateUnit: 'day' }),
  unitRow(month, 'MN', 12, { label: 'chart.mouch_month', unitLabel: 'chart.monthUnit', dateUnit: 'month' }),
]

/** The limits for the periods on which a drawing or an indicator is visible, one row per unit. */
export const customPeriodLimits = periodUnits.map(({ value, label, unitLabel, max }) => ({
  name: value === PeriodUnit.second ? unitLabel : label,
  label: unitLabel,
  min: 1,
  max,
  select: true,
  unit: value,
  step: 1,
}))

const minuteMs = 60_000
const unitLengthsMs: Readonly<Record<number, number>> = {
  [PeriodUnit.min]: minuteMs,
  [PeriodUnit.hour]: 60 * minuteMs,
  [PeriodUnit.day]: 1440 * minuteMs,
  [PeriodUnit.week]: 7 * 1440 * minuteMs,
  [PeriodUnit.month]: 30 * 1440 * minuteMs,
}

/** Returns the nominal length of a period in ms (months have 30 days), or 0 for ticks and seconds. */
export function periodMillis(unit: number, count: number | string): number {
  return (unitLengthsMs[unit] ?? 0) * Number.parseInt(String(count), 10)
}

/** The periods of a minute and longer that users can't delete. */
const permanentPeriods = ['M1', 'M5', 'M15', 'M30', 'H1', 'H4', 'D1', 'W1', 'MN1']

/** Parses the name of a period, such as "M15", "Tick" or a custom "M7". Unknown letters stand for minutes. */
export function parsePeriodName(name: string): Period | undefined {
  if (!name) return undefined
  const letters = /[a-z]+/i.exec(name)
  const digits = /\d+/.exec(name)
  const periodType = letters ? letters[0] : ''
  const periodNum = digits ? Number.parseInt(digits[0], 10) : 1
  const unitRow = periodUnits.find(({ shortLabel }) => shortLabel === periodType)
  const peiod = unitRow?.value ?? PeriodUnit.min
  return {
    peiod,
    dateUnit: unitRow?.dateUnit,
    periodNum,
    periodType,
    name,
    millisecond: periodMillis(peiod, periodNum),
    delete: !permanentPeriods.includes(name),
  }
}

/**
 * Returns 1 if the first period is longer, -1 if it is shorter. Compares the units before the counts,
 * so M90 is shorter than H1.
 */
export function comparePeriodNames(nameA: string, nameB: string): number {
  const a = parsePeriodName(nameA)
  const b = parsePeriodName(nameB)
  if (!a || !b) return 0
  return Math.sign(a.peiod - b.peiod || a.periodNum - b.periodNum)
}

/**
 * Adds the name of a period, and the other fields that follow from its unit and count. The unit must
 * be one of `periodUnits`.
 */
export function completePeriod(period: Omit<Period, 'name' | 'millisecond'>): Period {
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

const fixed = false
const removable = true

/** Each row has the unit, the count, whether users can delete the period, and whether it is a favourite. */
const defaultPeriodRows: readonly (readonly [number, number, boolean, boolean?])[] = [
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

/** The periods of a new user. */
export const defaultPeriods: readonly Readonly<Period>[] = defaultPeriodRows.map(
  ([peiod, periodNum, canDelete, selected = false]) =>
    completePeriod({ peiod, periodNum, delete: canDelete, selected }),
)
