/** The zone in which the chart writes its times. */
import { writeStorage } from '../storage'
import { useChartStore } from '../stores/chart'
import { findUtcOffset } from '../tables/utcOffsets'

export function changeTimeZone(offset: number): void {
  const row = findUtcOffset(offset)
  if (!row) return
  useChartStore().curUtc = row
  writeStorage('curUtc', offset)
}
