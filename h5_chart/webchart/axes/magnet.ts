/** The magnet of the drawing tools: a point snaps to a price of the bar under it. */
import type { _PanelParam, DrawObj } from '../state/records'
import { magnetType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { getYaxisValue } from './priceScale'
import { commom_getElementByX } from './viewport'

/** How near a price must be to attract with the weak magnet. */
const weakReach = 50

/** The y to draw at, given the finger's y; both in the frame of the display canvas, like x. */
export function getActualYByMagnet(panel: _PanelParam, x: number, y: number, drawing?: DrawObj): number {
  const bar = commom_getElementByX(x - panel.x, panel).e
  if (!bar || !panel.magnet_type || drawing?.type === webChart_ToolType.ZOOMIN) return y
  const prices = [bar.h, bar.o, bar.l, bar.c].map((price) => getYaxisValue(price, panel) + panel.y)
  const nearest = prices.reduce((best, at) => (Math.abs(at - y) <= Math.abs(best - y) ? at : best))
  return panel.magnet_type === magnetType.STRONG || Math.abs(nearest - y) <= weakReach ? nearest : y
}
