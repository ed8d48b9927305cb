/** Moves the view of the chart after bars have been loaded. */
import { type _PanelParam, webChart_refresh_now, webChart_SetMainPanelXOffset } from '../../webchart/engine'
import { currentPanel } from '../stores/chart'

/** Returns the width of the area for bars. Leaves space for the price axis even if the axis is hidden. */
export const barAreaWidth = ({ width, y_axis }: _PanelParam): number => width - y_axis.width

/** Keeps the same bars visible after `addedCount` newer bars have been added. */
export const keepVisibleBars = (panel: _PanelParam, addedCount: number): void =>
  webChart_SetMainPanelXOffset(panel, panel.xOffset + addedCount * panel.wItem)

/**
 * Moves the view to the offset that `computeXOffset` returns. Redraws the panel first, because the redraw sets the
 * width of the price axis.
 */
export function moveView(computeXOffset: (panel: _PanelParam) => number): void {
  const panel = currentPanel()
  if (!panel) return
  webChart_refresh_now(panel)
  webChart_SetMainPanelXOffset(panel, computeXOffset(panel))
  // Price scales that the user has set are still fitted to the bars that were visible before. Fits them again.
  for (const { y_axis } of [panel, ...panel.child]) y_axis.calc_value_finish = false
  webChart_refresh_now(panel)
}
