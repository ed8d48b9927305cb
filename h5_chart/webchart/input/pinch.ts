/**
 * Zooms the chart with two fingers, one level at a time. The bar that was between the fingers at first stays in place.
 */
import { getXaxisIdx, webChart_ChangePanelRateLevel } from '../axes/viewport'
import { webChart_TryNeedMoreData } from '../objects/historyRequests'
import { webChart_refresh_now } from '../render/frameLoop'
import type { ChartTouch, Gesture } from './gesture'

/** The distance between the fingers must change by this many px for the next zoom level. Smaller changes add up. */
const minDistanceChange = 2

function distanceBetween(fingers: ArrayLike<Touch>): number {
  const dx = fingers[0].clientX - fingers[1].clientX
  const dy = fingers[0].clientY - fingers[1].clientY
  return Math.hypot(dx, dy)
}

export class Pinch implements Gesture {
  private distance: number
  /**
   * The middle between the fingers when the pinch began, as an x position on the display canvas. The bar at this
   * position stays in place.
   */
  private readonly anchorX: number

  constructor({ fingers, clientX, offsetX }: ChartTouch) {
    this.distance = distanceBetween(fingers)
    const middleX = (fingers[0].clientX + fingers[1].clientX) / 2
    const canvasLeft = clientX - offsetX
    this.anchorX = middleX - canvasLeft
  }

  move({ fingers, panel }: ChartTouch): boolean {
    const distance = distanceBetween(fingers)
    const change = distance - this.distance
    if (Math.abs(change) < minDistanceChange || !panel) return true
    this.distance = distance
    // Future slots have negative indices. They have no bar to keep in place, so the right edge (-1) of the chart stays
    // in place.
    const isOverBars = getXaxisIdx(this.anchorX - panel.x, panel).idx >= 0
    webChart_ChangePanelRateLevel(panel, change > 0, isOverBars ? this.anchorX : -1)
    webChart_refresh_now(panel)
    webChart_TryNeedMoreData(panel)
    return true
  }
}
