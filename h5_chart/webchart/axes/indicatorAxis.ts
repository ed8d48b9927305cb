/** The price scale of an indicator: fitted to its visible values just before it is painted. */
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { webChartPanelType } from '../vocabulary/enumerations'
import { _reCalcCurDisplayParam } from './priceScale'

/**
 * Fits the panel whose price axis scales the indicator, and returns it. An indicator that lies on the bars' own scale
 * never widens it. `isVolumes` makes the scale begin at 0.
 */
export function initYAxis(
  obj: DrawObj,
  paintedPanel: _PanelParam,
  max: number,
  min: number,
  isVolumes = false,
): _PanelParam | undefined {
  const scalePanel = webChart_GetPanelParamByName(obj.y_control)
  const onTheBarsScale = obj.y_control === paintedPanel.name && paintedPanel.panel_type === webChartPanelType.main
  if (scalePanel && !onTheBarsScale) _reCalcCurDisplayParam(scalePanel, { max, min }, isVolumes)
  return scalePanel
}
