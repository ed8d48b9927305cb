/**
 * Creates points that belong to a time and a price. Used by tools that add points to those that the user has
 * tapped, and by the text editor.
 */
import { getValueByY } from '../../axes/priceScale'
import { getXaxisIdx, getXValueByIdx, webChart_getTimeStampByXInPanel } from '../../axes/viewport'
import { barsOfPanel } from '../../bars/barStore'
import type { _PanelParam, DrawPoint, Point } from '../../state/records'

/** Returns a point of a drawing at the centre of the slot that contains `x`, with its time and price. */
export function anchorAt({ x, y }: Point, panel: _PanelParam): DrawPoint {
  const { idx } = getXaxisIdx(x, panel)
  // On a tick chart, the time axis ends at the newest tick. Points to the right of it get the time of this tick.
  const t = webChart_getTimeStampByXInPanel(x, panel).s || barsOfPanel(panel)[0]?.t
  return { x: getXValueByIdx(idx, panel), y, t, xIdx: idx, yPrice: getValueByY(y, panel) }
}
