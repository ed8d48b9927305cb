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
  if (isIndexType({ type })) {
    const allowedIndicators = page.abledIndexInTick ?? [type]
    return !allowedIndicators.includes(type)
  }
  const isDrawing = type < 200
  const forbiddenDrawings = page.disabledDrawInTick ?? []
  return isDrawing && forbiddenDrawings.includes(type)
}
