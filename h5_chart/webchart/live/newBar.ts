/** Keeps brush strokes and the view in place when a bar is added to a chart. Used by live charts and replays. */
import { webChart_SetMainPanelXOffset } from '../axes/viewport'
import { webChart_GetAllDrawIndexFromPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { isBrushStroke } from '../vocabulary/toolFacts'

/**
 * Call after a new bar has been added. Keeps brush strokes on their bars. If the user has scrolled to older bars, keeps
 * these bars in place on the screen.
 */
export function keepPositionsAfterNewBar(panel: _PanelParam): void {
  for (const drawing of webChart_GetAllDrawIndexFromPanel(panel.name)) {
    if (!isBrushStroke(drawing)) continue
    // Indices count from the newest bar, so those of all older bars have grown by one.
    for (const anchor of drawing.points) anchor.xIdx = (anchor.xIdx ?? 0) + 1
  }
  if (panel.first_element_idx > 0) webChart_SetMainPanelXOffset(panel, panel.xOffset + panel.wItem)
}
