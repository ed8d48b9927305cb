/**
 * Divides bars into the periods of the periodic volume profile. All periods have the same number of bars, but the first
 * bar of a calendar year always begins a new one.
 */
import type { KLinePoint } from '../state/records'
import type { ProfileRangeItem } from '../state/volumeProfiles'

/**
 * Returns the periods of `bars`, newest first. `olderBarsInYear` is the number of bars between the start of the year
 * and the oldest one in `bars`. `nextYearStart` returns the start of the year after a given time.
 */
export function splitIntoPeriods(
  bars: readonly KLinePoint[],
  barsPerPeriod: number,
  olderBarsInYear: number,
  nextYearStart: (time: number) => number,
): ProfileRangeItem[] {
  const periods: ProfileRangeItem[] = []
  // Bars are newest first, so the loop runs backwards, from the oldest one.
  let positionInYear = olderBarsInYear
  let nextYear = bars.length > 0 ? nextYearStart(bars[bars.length - 1].t) : 0
  for (let i = bars.length - 1; i >= 0; i--) {
    const { t, te } = bars[i]
    if (t >= nextYear) {
      positionInYear = 0
      nextYear = nextYearStart(t)
    }
    const startsPeriod = periods.length === 0 || positionInYear % barsPerPeriod === 0
    if (startsPeriod) periods.push({ t, te, isNeedRequest: true })
    else periods[periods.length - 1].te = te
    positionInYear++
  }
  return periods.reverse()
}
