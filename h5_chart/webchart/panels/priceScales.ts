/** The price scale of a panel that goes and comes back, since its user may have set it by hand. */
import { _webchart_obj_copy } from '../objects/drawObj'
import { showResetButton } from '../render/boxButtons'
import type { _PanelParam } from '../state/records'

const fields = ['vItemFixed', 'y_axis', 'yOffset', 'yOffset_prev', '_y_scale_ratio'] as const

/** As a copy: the panel's own records change with its end. */
export const scaleOf = (panel: Partial<_PanelParam>): Partial<_PanelParam> =>
  _webchart_obj_copy(Object.fromEntries(fields.map((field) => [field, panel[field]])), true)

export function putScaleBack(panel: _PanelParam, kept: Partial<_PanelParam>): void {
  // The axis is as wide as the labels that stand beside the chart now.
  const { width } = panel.y_axis
  Object.assign(panel, scaleOf(kept))
  panel.y_axis.width = width
  if (!panel.y_axis.fixed) showResetButton(panel)
}
