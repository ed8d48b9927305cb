/** Points that a tool adds to those the user has placed: they stand at times and prices, too. */
import { getValueByY } from '../../axes/priceScale'
import { getXaxisIdx, getXValueByIdx, webChart_getTimeStampByXInPanel } from '../../axes/viewport'
import { barsOfPanel } from '../../bars/barStore'
import type { _PanelParam, DrawPoint, Point } from '../../state/records'

/** At the centre of its slot, where every later paint will find it. */
export function anchorAt({ x, y }: Point, panel: _PanelParam): DrawPoint {
  const { idx } = getXaxisIdx(x, panel)
  // A tick chart has no time after its newest tick.
  const t = webChart_getTimeStampByXInPanel(x, panel).s || barsOfPanel(panel)[0]?.t
  return { x: getXValueByIdx(idx, panel), y, t, xIdx: idx, yPrice: getValueByY(y, panel) }
}
