/** Two fingers zoom the chart, a level for each step, about the point between them where they began. */
import { getXaxisIdx, webChart_ChangePanelRateLevel } from '../axes/viewport'
import { webChart_TryNeedMoreData } from '../objects/historyRequests'
import { webChart_refresh_now } from '../render/frameLoop'
import type { ChartTouch, Gesture } from './gesture'

/** px by which the fingers' distance must change. Smaller changes add up. */
const smallestStep = 2

const distanceOf = ({ 0: a, 1: b }: ArrayLike<Touch>): number =>
  Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY)

export class Pinch implements Gesture {
  private distance: number
  /** On the display canvas. */
  private readonly middle: number

  constructor({ fingers, clientX, offsetX }: ChartTouch) {
    this.distance = distanceOf(fingers)
    this.middle = (fingers[0].clientX + fingers[1].clientX) / 2 - (clientX - offsetX)
  }

  move({ fingers, panel }: ChartTouch): boolean {
    const distance = distanceOf(fingers)
    const change = distance - this.distance
    if (Math.abs(change) < smallestStep || !panel) return true
    this.distance = distance
    // Right of the newest bar there is nothing to hold on to: the right edge stays.
    const isOverBars = getXaxisIdx(this.middle - panel.x, panel).idx >= 0
    webChart_ChangePanelRateLevel(panel, change > 0, isOverBars ? this.middle : -1)
    webChart_refresh_now(panel)
    webChart_TryNeedMoreData(panel)
    return true
  }
}
