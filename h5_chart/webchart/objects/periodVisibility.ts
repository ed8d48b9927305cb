/** On which periods of the chart an object shows: one row for each period unit, kept in the object. */
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, DrawObj, PeriodVisibility } from '../state/records'
import { getPeriodDate } from '../time/periodCodes'
import { peiodUnitType } from '../vocabulary/enumerations'
import { checkPeriodDrawInPanel } from './tickPeriod'

/** Everything shows everywhere. The settings screens address the rows by their place. */
export const visiblePeriod: readonly Readonly<PeriodVisibility>[] = [
  { min: 1, max: 1, select: true, unit: peiodUnitType.tick },
  { min: 1, max: 60, select: true, unit: peiodUnitType.second },
  { min: 1, max: 1440, select: true, unit: peiodUnitType.min },
  { min: 1, max: 24, select: true, unit: peiodUnitType.hour },
  { min: 1, max: 365, select: true, unit: peiodUnitType.day },
  { min: 1, max: 52, select: true, unit: peiodUnitType.week },
  { min: 1, max: 12, select: true, unit: peiodUnitType.month },
]

export function checkPeriodVisible(obj: Pick<DrawObj, 'periodList'>, panel: _PanelParam): boolean {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel) return false
  const { type, n } = getPeriodDate(mainPanel.period)
  return obj.periodList.some(
    ({ unit, select, min, max }) => unit === type && select && Number(min) <= n && n <= Number(max),
  )
}

/** The rows of a new object. Some kinds may never show on tick charts. */
export function getPeriodListByCreateDrawObj(type: number): PeriodVisibility[] {
  const isBarred = checkPeriodDrawInPanel(type)
  return visiblePeriod.map((row) =>
    isBarred && row.unit === peiodUnitType.tick ? { ...row, select: false, disabled: true } : { ...row },
  )
}

/** Completes the list of an object that was stored when there were fewer units. */
export function compatiblePeriodListWithSyncDrawing(obj: Pick<DrawObj, 'type' | 'periodList'>): void {
  const stored = obj.periodList ?? []
  if (stored.length === visiblePeriod.length) return
  obj.periodList = getPeriodListByCreateDrawObj(obj.type).map(
    (row) => stored.find(({ unit }) => unit === row.unit) ?? row,
  )
}
