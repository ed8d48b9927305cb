/**
 * Converts bar indices and prices of a panel to pixels. For many points, this is faster than `getXValueByIdx` and
 * `getYaxisValue`, which read the state of the panel again for each point.
 */
import type { _PanelParam } from '../state/records'
import { getYaxisValue } from './priceScale'
import { getXValueByIdx } from './viewport'

export interface PanelScale {
  /** Returns the centre of a bar's slot. */
  x(index: number): number
  y(price: number): number
}

export function panelScale(panel: _PanelParam): PanelScale {
  const { wItem, hItemFixed, vItemFixed, _yCurBottomValue: bottomPrice = 0 } = panel
  const newestX = getXValueByIdx(0, panel)
  const bottomY = getYaxisValue(bottomPrice, panel)
  // A grid cell is `hItemFixed` px high, and covers a price range of `vItemFixed`.
  const pixelsPerPriceUnit = hItemFixed / vItemFixed
  return {
    x: (index) => newestX - index * wItem,
    y: (price) => bottomY - (price - bottomPrice) * pixelsPerPriceUnit,
  }
}
