/** The zone in which the chart writes its times. */
import { webChart_refresh_now, webChartPanelArray } from '../../webchart/engine'
import { writeStorage } from '../storage'
import { useChartStore } from '../stores/chart'
import { findUtcOffset } from '../tables/utcOffsets'

export function changeTimeZone(offset: number): void {
  const row = findUtcOffset(offset)
  if (!row) return
  useChartStore().curUtc = row
  for (const panel of webChartPanelArray) panel.cur_utc = offset
  writeStorage('curUtc', offset)
  webChart_refresh_now()
}
