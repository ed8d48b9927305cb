/**
 * Saves and restores the price scale of a panel that is removed and created again, because the user may have set it by
 * hand.
 */
import { _webchart_obj_copy } from '../objects/drawObj'
import { showResetButton } from '../render/boxButtons'
import type { _PanelParam } from '../state/records'

const scaleFields = ['vItemFixed', 'y_axis', 'yOffset', 'yOffset_prev', '_y_scale_ratio'] as const

/** Returns a copy of a panel's price scale, because the original records change when the panel is removed. */
export const copyPriceScale = (panel: Partial<_PanelParam>): Partial<_PanelParam> =>
  _webchart_obj_copy(Object.fromEntries(scaleFields.map((field) => [field, panel[field]])), true)

export function restorePriceScale(panel: _PanelParam, savedPanel: Partial<_PanelParam>): void {
  // Ignores the saved width, because the price axis has to fit the current labels.
  const { width: currentAxisWidth } = panel.y_axis
  Object.assign(panel, copyPriceScale(savedPanel))
  panel.y_axis.width = currentAxisWidth
  // Despite its name, `fixed` means that the scale is automatic.
  if (!panel.y_axis.fixed) showResetButton(panel)
}
