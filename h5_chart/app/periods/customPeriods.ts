/** The rules by which a trader makes a period of their own. */
import { wholeFigure } from '../format/parseNumberInput'
import { namedPeriod, type Period, PeriodUnit, periodMillis, periodUnits } from '../tables/periods'

/** Ticks and seconds are the market's own. */
export const ownPeriodUnits = periodUnits.filter(({ value }) => value >= PeriodUnit.min)

const unitRow = (unit: number) => ownPeriodUnits.find(({ value }) => value === unit)

/** What was typed, as a count that the unit allows; "" for nothing. */
export function countText(typed: string, unit: number): string {
  const digits = wholeFigure(typed)
  if (digits === '') return ''
  return String(Math.min(Number(digits), unitRow(unit)?.max ?? 1))
}

/** 60 minutes are the hour that is there; 7 days are a week of their own. */
export const isKnownPeriod = (periods: readonly Period[], unit: number, count: number): boolean =>
  periods.some(
    ({ peiod, millisecond }) =>
      millisecond === periodMillis(unit, count) &&
      (peiod === unit || (unit === PeriodUnit.min && peiod === PeriodUnit.hour)),
  )

/** Whole hours go by their hours, but a day of minutes stays as typed. */
export function newPeriod(unit: number, count: number): Period | undefined {
  const isHours = unit === PeriodUnit.min && count % 60 === 0 && count !== 1440
  const [peiod, periodNum] = isHours ? [PeriodUnit.hour, count / 60] : [unit, count]
  return unitRow(peiod) && namedPeriod({ peiod, periodNum, delete: true, selected: false })
}
