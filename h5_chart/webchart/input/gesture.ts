/** What the touch pipeline and its gestures tell each other. */
import type { _PanelParam, PointerPlace } from '../state/records'
import type { WorkAreaType } from '../vocabulary/enumerations'

/** Where the first finger is. */
export interface ChartTouch extends PointerPlace {
  /** ms, on the clock of the page's events. */
  readonly time: number
  /** The panel under it, and the part of the panel. Absent beside the panels, and where a panel has no bars. */
  readonly panel?: _PanelParam
  readonly area: WorkAreaType
  /** All fingers on the chart. */
  readonly fingers: ArrayLike<Touch>
}

/** What one touch does from its beginning to its end. */
export interface Gesture {
  /** True: the chart takes this step of the touch, and the page must not scroll. */
  move(touch: ChartTouch): boolean
  /** True while a second finger can't make the touch a pinch. It is ignored, and so is what the first one does beside it. */
  isFirm?(): boolean
  /** A step beside a finger that is ignored: the gesture goes on from there once that has gone. */
  wait?(touch: ChartTouch): void
  /** Also comes when the finger has left the panels, or the system has taken the touch away; `panel` is absent then. */
  end?(touch: ChartTouch): void
}

/** px that a finger may stray while it taps or rests: none lies quite still, and iPhones report every pixel. */
export const tapReach = 8

/** Whether a finger that has gone so far does more than that. */
export const isBeyondTap = (x: number, y: number): boolean => Math.hypot(x, y) >= tapReach

/** Nothing on the chart follows the finger, and neither does the page. */
export const idle: Gesture = { move: () => true }
