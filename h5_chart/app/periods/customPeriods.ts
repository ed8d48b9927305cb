/** The rules for custom periods: their units, their counts and their names. */
import { wholeNumberDigits } from '../format/parseNumberInput'
import { completePeriod, type Period, PeriodUnit, periodMillis, periodUnits } from '../tables/periods'

/** The units of custom periods. Users can't create periods of ticks or seconds. */
export const customPeriodUnits = periodUnits.filter(({ value }) => value >= PeriodUnit.min)

const customUnitOf = (unit: number) => customPeriodUnits.find(({ value }) => value === unit)

/**
 * Converts a typed text to a count that the unit allows. Returns an empty text if it has no digits
 * or isn't a whole number. `unit` must be one of `customPeriodUnits`.
 */
export function normalizeCount(text: string, unit: number): string {
  const digits = wholeNumberDigits(text)
  if (digits === '') return ''
  const { max } = customUnitOf(unit)!
  return String(Math.min(Number(digits), max))
}

/** Whether the list has a period of this unit and length. 7 days don't count as a week. */
export function hasPeriod(periods: readonly Period[], unit: number, count: number): boolean {
  const length = periodMillis(unit, count)
  return periods.some(({ peiod, millisecond }) => {
    // The list contains 60 minutes as one hour (see `createPeriod`).
    const hasSameUnit = peiod === unit || (unit === PeriodUnit.min && peiod === PeriodUnit.hour)
    return hasSameUnit && millisecond === length
  })
}

/**
 * Creates a custom period. Minutes that make whole hours become a period in hours: 120 minutes become H2. Only 1440
 * minutes, a whole day, stay a period in minutes.
 */
export function createPeriod(unit: number, count: number): Period | undefined {
  const isWholeHours = unit === PeriodUnit.min && count % 60 === 0 && count !== 1440
  const peiod = isWholeHours ? PeriodUnit.hour : unit
  const periodNum = isWholeHours ? count / 60 : count
  if (!customUnitOf(peiod)) return undefined
  return completePeriod({ peiod, periodNum, delete: true, selected: false })
}
