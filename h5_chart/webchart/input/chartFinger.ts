/** A finger that takes nothing: it moves the chart and leaves the selection as it is. Lifted where it came down, it is a tap. */
import type { ChartTouch, Gesture } from './gesture'

/** px that a finger may stray in a tap, in each direction. */
const tapReach = 3

export class ChartFinger implements Gesture {
  private hasMoved = false

  constructor(
    private readonly start: ChartTouch,
    private readonly drag: Gesture,
    private readonly tap: () => void,
  ) {}

  move(touch: ChartTouch): boolean {
    const { start } = this
    const way = Math.max(Math.abs(touch.clientX - start.clientX), Math.abs(touch.clientY - start.clientY))
    this.hasMoved ||= way > tapReach
    return this.drag.move(touch)
  }

  end(touch: ChartTouch): void {
    this.drag.end?.(touch)
    // A second finger makes it a pinch, and the page may have taken the touch for itself.
    if (!this.hasMoved && touch.panel && touch.fingers.length === 0) this.tap()
  }
}
