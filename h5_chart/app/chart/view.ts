/** Where the view of the chart stands on its bars. */
import { type _PanelParam, webChart_refresh_now, webChart_SetMainPanelXOffset } from '../../webchart/engine'
import { currentPanel } from '../stores/chart'

/** Width of the place for bars. They leave that of the price axis free also while it is hidden, and the plot is wider. */
export const barsWidth = ({ width, y_axis }: _PanelParam): number => width - y_axis.width

/** Keeps the visible bars where they are after newer ones have been put in front. */
export const keepPlace = (panel: _PanelParam, growth: number): void =>
  webChart_SetMainPanelXOffset(panel, panel.xOffset + growth * panel.wItem)

/** Sets the view by what the page holds. The price axis gets its width from a redraw, so that comes first. */
export function placeView(place: (panel: _PanelParam) => number): void {
  const panel = currentPanel()
  if (!panel) return
  webChart_refresh_now(panel)
  webChart_SetMainPanelXOffset(panel, place(panel))
  // A price scale that was set by hand has been fitted to the bars before the view moved.
  for (const { y_axis } of [panel, ...panel.child]) y_axis.calc_value_finish = false
  webChart_refresh_now(panel)
}
