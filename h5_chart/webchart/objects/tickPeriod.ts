/** Tick charts, and what may be shown on them. */
import type { _PanelParam } from '../state/records'
import { getPeriodDate } from '../time/periodCodes'
import { peiodUnitType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { isIndexType } from '../vocabulary/toolTypes'

export function checkPanelIsTick(panel: _PanelParam): boolean {
  return getPeriodDate(panel.period).type === peiodUnitType.tick
}

/** True when objects of this type are barred from tick charts. Without the app's lists nothing is. */
export function checkPeriodDrawInPanel(type: number): boolean {
  if (isIndexType({ type })) return page.abledIndexInTick?.includes(type) === false
  return type < 200 && page.disabledDrawInTick?.includes(type) === true
}
