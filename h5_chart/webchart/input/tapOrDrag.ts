/** A touch that moves no drawing: it drags the chart or an axis, or is a tap if the finger hardly moves. */
import { stopCoasting } from './coasting'
import { type ChartTouch, exceedsTapTolerance, type Gesture } from './gesture'

export class TapOrDrag implements Gesture {
  /** Whether the finger has moved too far for a tap or a long press. */
  isDrag = false
  lastTouch: ChartTouch

  constructor(
    private readonly start: ChartTouch,
    private readonly drag: Gesture,
    private readonly onTap: () => void,
  ) {
    this.lastTouch = start
  }

  move(touch: ChartTouch): boolean {
    const { start } = this
    this.lastTouch = touch
    this.isDrag ||= exceedsTapTolerance(touch.clientX - start.clientX, touch.clientY - start.clientY)
    return this.drag.move(touch)
  }

  end(touch: ChartTouch): void {
    this.drag.end?.(touch)
    if (this.isDrag) return
    // `drag` may have made the chart coast, but such a short movement is no fling, however quick it was.
    stopCoasting()
    // The touch is no tap if a second finger has come down or the browser has cancelled the touch to scroll the page.
    if (touch.panel && touch.fingers.length === 0) this.onTap()
  }
}
