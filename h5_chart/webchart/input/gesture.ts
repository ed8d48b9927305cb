/** The interface between the touch handler (`touch.ts`) and the gestures that it runs. */
import type { _PanelParam, PointerPosition } from '../state/records'
import type { WorkAreaType } from '../vocabulary/enumerations'

/** The position of the first finger, and what lies under it. */
export interface ChartTouch extends PointerPosition {
  /** The event's `timeStamp`, ms. */
  readonly time: number
  /**
   * The panel under the finger. Undefined outside the panels, on a panel without bars, and if the touch was cancelled.
   */
  readonly panel?: _PanelParam
  /** The part of the panel under the finger: the plot area or an axis. */
  readonly area: WorkAreaType
  /** The fingers that are on the chart after the event. A finger that has just been lifted isn't among them. */
  readonly fingers: ArrayLike<Touch>
}

/** Handles a touch of one or two fingers from its beginning to its end. */
export interface Gesture {
  /** Handles a movement. Returns true if the chart uses the movement, so that the page must not scroll. */
  move(touch: ChartTouch): boolean
  /** Whether a second finger is ignored. Otherwise, the second finger ends this gesture and starts a pinch. */
  ignoresNewFinger?(): boolean
  /** Called instead of `move` while an ignored finger is on the chart. The next `move` continues from this position. */
  resumeFrom?(touch: ChartTouch): void
  /**
   * Ends the gesture when a finger is lifted or added. `panel` is undefined if the finger has left the panels or the
   * system has cancelled the touch.
   */
  end?(touch: ChartTouch): void
}

/**
 * The movement in px that ends a tap or a long press. Smaller ones don't, because no finger is quite still, and
 * iPhones report every pixel.
 */
export const tapTolerance = 8

/** Whether a finger has moved too far for a tap or a long press. */
export const exceedsTapTolerance = (dx: number, dy: number): boolean => Math.hypot(dx, dy) >= tapTolerance

/** Does nothing, and keeps the page from scrolling. */
export const idleGesture: Gesture = { move: () => true }
