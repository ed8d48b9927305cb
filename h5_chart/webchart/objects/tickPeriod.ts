/** Recognises tick charts, and decides which objects they may show. */
import type { _PanelParam } from '../state/records'
import { getPeriodDate } from '../time/periodCodes'
import { peiodUnitType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { isIndexType } from '../vocabulary/toolTypes'

export function checkPanelIsTick(panel: _PanelParam): boolean {
  return getPeriodDate(panel.period).type === peiodUnitType.tick
}

/** Whether objects of this type are forbidden on tick charts. Everything is allowed if the page has set no lists. */
export function checkPeriodDrawInPanel(type: number): boolean {
  if (isIndexType({ type })) return page.abledIndexInTick?.includes(type) === false
  // Types below 200 are drawings.
  return type < 200 && page.disabledDrawInTick?.includes(type) === true
}
