/**
 * The magnet of the drawing tools. It snaps a point to the open, high, low or close of the bar at the same x position.
 */
import type { _PanelParam, DrawObj } from '../state/records'
import { magnetType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { getYaxisValue } from './priceScale'
import { commom_getElementByX } from './viewport'

/** Maximum distance in px between a point and a price to which the weak magnet snaps. */
const maxWeakDistance = 50

/**
 * Returns the y position for a point after snapping, or `y` unchanged. `x`, `y` and the result are relative to the
 * display canvas.
 */
export function getActualYByMagnet(panel: _PanelParam, x: number, y: number, drawing?: DrawObj): number {
  const bar = commom_getElementByX(x - panel.x, panel).e
  if (!bar || !panel.magnet_type || drawing?.type === webChart_ToolType.ZOOMIN) return y

  const priceYs = [bar.h, bar.o, bar.l, bar.c].map((price) => getYaxisValue(price, panel) + panel.y)
  const distanceTo = (priceY: number) => Math.abs(priceY - y)
  // Of two prices at the same distance, the later one in this list is used.
  const nearestY = priceYs.reduce((nearest, priceY) => (distanceTo(priceY) <= distanceTo(nearest) ? priceY : nearest))
  const snaps = panel.magnet_type === magnetType.STRONG || distanceTo(nearestY) <= maxWeakDistance
  return snaps ? nearestY : y
}
