/** What a new bar in front of a chart's series moves on, live or in a replay. */
import { webChart_SetMainPanelXOffset } from '../axes/viewport'
import { webChart_GetAllDrawIndexFromPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { isBrushStroke } from '../vocabulary/toolFacts'

/** Brush strokes stay on their bars, and whoever looks at older bars keeps them in view. */
export function keepPlacesAtNewBar(panel: _PanelParam): void {
  for (const drawing of webChart_GetAllDrawIndexFromPanel(panel.name)) {
    if (!isBrushStroke(drawing)) continue
    for (const anchor of drawing.points) anchor.xIdx = (anchor.xIdx ?? 0) + 1
  }
  if (panel.first_element_idx > 0) webChart_SetMainPanelXOffset(panel, panel.xOffset + panel.wItem)
}
