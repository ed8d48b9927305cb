/**
 * Divides bars into the periods of the periodic volume profile. All periods have the same number of bars, but the first
 * bar of a calendar year always begins a new one.
 */
import type { KLinePoint } from '../state/records'
import type { ProfileRangeItem } from '../state/volumeProfiles'

/**
 * Returns the periods of `bars`, newest first. `barsBefore` is the number of bars between the start of the year and the
 * oldest one in `bars`. `yearEnd` returns the end of the year that contains a time.
 */
export function splitIntoPeriods(
  bars: readonly KLinePoint[],
  barsPerPeriod: number,
  barsBefore: number,
  yearEnd: (time: number) => number,
): ProfileRangeItem[] {
  const periods: ProfileRangeItem[] = []
  let positionInYear = barsBefore
  let nextYear = bars.length > 0 ? yearEnd(bars[bars.length - 1].t) : 0
  for (let i = bars.length - 1; i >= 0; i--) {
    const { t, te } = bars[i]
    if (t >= nextYear) {
      positionInYear = 0
      nextYear = yearEnd(t)
    }
    if (periods.length === 0 || positionInYear % barsPerPeriod === 0) periods.push({ t, te, isNeedRequest: true })
    else periods[periods.length - 1].te = te
    positionInYear++
  }
  return periods.reverse()
}
