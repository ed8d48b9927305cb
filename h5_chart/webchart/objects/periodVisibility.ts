/**
 * Decides on which periods of the chart an object is visible. Each object stores one row of settings for each period
 * unit (ticks, seconds, minutes …).
 */
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, DrawObj, PeriodVisibility } from '../state/records'
import { getPeriodDate } from '../time/periodCodes'
import { peiodUnitType } from '../vocabulary/enumerations'
import { checkPeriodDrawInPanel } from './tickPeriod'

/**
 * The default period settings of an object: it is visible on all periods. There is one row per period unit. The
 * settings screens find a row by its index.
 */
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
  const { type: periodUnit, n: periodLength } = getPeriodDate(mainPanel.period)
  return obj.periodList.some(
    ({ unit, select, min, max }) =>
      unit === periodUnit && select && Number(min) <= periodLength && periodLength <= Number(max),
  )
}

/**
 * Returns the visibility settings of a new object. If its type isn't allowed on tick charts,
 * the object is hidden there.
 */
export function getPeriodListByCreateDrawObj(type: number): PeriodVisibility[] {
  const isHiddenOnTicks = checkPeriodDrawInPanel(type)
  return visiblePeriod.map((row) => {
    const isHidden = isHiddenOnTicks && row.unit === peiodUnitType.tick
    return isHidden ? { ...row, select: false, disabled: true } : { ...row }
  })
}

/**
 * Adds the missing period units to the visibility settings of an object that was stored when there were fewer units.
 */
export function compatiblePeriodListWithSyncDrawing(obj: Pick<DrawObj, 'type' | 'periodList'>): void {
  const storedRows = obj.periodList ?? []
  if (storedRows.length === visiblePeriod.length) return
  obj.periodList = getPeriodListByCreateDrawObj(obj.type).map(
    (row) => storedRows.find(({ unit }) => unit === row.unit) ?? row,
  )
}
