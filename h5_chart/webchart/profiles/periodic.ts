/**
 * The periods of the periodic volume profile: runs of so many bars, counted from the first bar of each calendar year. The
 * indicator splits its bars here, and opens a period when a live bar begins one.
 */
import type { KLinePoint } from '../state/records'
import type { ProfileRangeItem } from '../state/volumeProfiles'

/**
 * Newest first, like the bars. `before` is the number of bars that the oldest one's year had before it; `yearEnd` tells
 * when the year of a time is over.
 */
export function splitIntoPeriods(
  bars: readonly KLinePoint[],
  length: number,
  before: number,
  yearEnd: (time: number) => number,
): ProfileRangeItem[] {
  const periods: ProfileRangeItem[] = []
  let position = before
  let end = bars.length > 0 ? yearEnd(bars[bars.length - 1].t) : 0
  for (let i = bars.length - 1; i >= 0; i--) {
    const { t, te } = bars[i]
    if (t >= end) {
      position = 0
      end = yearEnd(t)
    }
    if (periods.length === 0 || position % length === 0) periods.push({ t, te, isNeedRequest: true })
    else periods[periods.length - 1].te = te
    position++
  }
  return periods.reverse()
}
