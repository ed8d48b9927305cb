/** Changes the time zone in which the chart shows times. */
import { writeStorage } from '../storage'
import { useChartStore } from '../stores/chart'
import { findUtcOffset } from '../tables/utcOffsets'

export function changeTimeZone(offset: number): void {
  const utcOption = findUtcOffset(offset)
  if (!utcOption) return
  useChartStore().curUtc = utcOption
  writeStorage('curUtc', offset)
}
