/**
 * A panel's view as two plain formulas, for whoever paints many points: `getXValueByIdx` and `getYaxisValue` work the same
 * out anew for every point.
 */
import type { _PanelParam } from '../state/records'
import { getYaxisValue } from './priceScale'
import { getXValueByIdx } from './viewport'

export interface PanelScale {
  /** The centre of a bar's slot. */
  x(index: number): number
  y(price: number): number
}

export function panelScale(panel: _PanelParam): PanelScale {
  const { wItem, hItemFixed, vItemFixed, _yCurBottomValue: bottomPrice = 0 } = panel
  const newestX = getXValueByIdx(0, panel)
  const bottomY = getYaxisValue(bottomPrice, panel)
  const pixelsForPrice = hItemFixed / vItemFixed
  return {
    x: (index) => newestX - index * wItem,
    y: (price) => bottomY - (price - bottomPrice) * pixelsForPrice,
  }
}
