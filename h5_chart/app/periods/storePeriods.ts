/** The user's periods as this device keeps them: in the order of their length, and there again after a reload. */
import { writeStorage } from '../storage'
import { useChartStore } from '../stores/chart'
import type { Period } from '../tables/periods'

export function storePeriods(periods: readonly Period[]): void {
  const sorted = [...periods].sort((a, b) => a.peiod - b.peiod || a.periodNum - b.periodNum)
  useChartStore().periodList = sorted
  writeStorage('userPeriodList', sorted)
}
