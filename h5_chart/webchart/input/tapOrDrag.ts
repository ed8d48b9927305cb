/** A finger that takes nothing: it moves the chart and leaves the selection as it is. Lifted where it came down, it is a tap. */
import { stopCoasting } from './coasting'
import { type ChartTouch, type Gesture, isBeyondTap } from './gesture'

export class ChartFinger implements Gesture {
  /** It has gone farther than a finger strays that taps or rests. */
  hasMoved = false
  last: ChartTouch

  constructor(
    private readonly start: ChartTouch,
    private readonly drag: Gesture,
    private readonly tap: () => void,
  ) {
    this.last = start
  }

  move(touch: ChartTouch): boolean {
    const { start } = this
    this.last = touch
    this.hasMoved ||= isBeyondTap(touch.clientX - start.clientX, touch.clientY - start.clientY)
    return this.drag.move(touch)
  }

  end(touch: ChartTouch): void {
    this.drag.end?.(touch)
    if (this.hasMoved) return
    // So short a way is no flick, however quick it was.
    stopCoasting()
    // A second finger makes it a pinch, and the page may have taken the touch for itself.
    if (touch.panel && touch.fingers.length === 0) this.tap()
  }
}
