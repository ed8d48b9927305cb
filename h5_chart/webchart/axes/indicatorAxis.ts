/** Fits the price scale of an indicator to its visible values. Indicators call this just before they are painted. */
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { webChartPanelType } from '../vocabulary/enumerations'
import { _reCalcCurDisplayParam } from './priceScale'

/**
 * Fits the price scale that an indicator uses to the range of its values, and returns the panel of this scale. An
 * indicator in the main panel never changes the scale of the bars. With `isVolumes`, the range begins at 0.
 */
export function initYAxis(obj: DrawObj, panel: _PanelParam, max: number, min: number, isVolumes = false) {
  const axisPanel = webChart_GetPanelParamByName(obj.y_control)
  const usesBarScale = obj.y_control === panel.name && panel.panel_type === webChartPanelType.main
  if (axisPanel && !usesBarScale) _reCalcCurDisplayParam(axisPanel, { max, min }, isVolumes)
  return axisPanel
}
