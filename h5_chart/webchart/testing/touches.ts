/** Simulates fingers in tests, with real touch events on the element at their position. */
import { tapTolerance } from '../input/gesture'

interface SimulatedTouch {
  /**
   * Moves the finger. Returns false if the chart has handled the event, so that the page can't scroll. `elapsedMs` is
   * the time since the last step.
   */
  moveTo(x: number, y: number, elapsedMs?: number): boolean
  lift(elapsedMs?: number): void
  /** Ends the touch with a cancel event, like the system when it interrupts a touch. */
  cancel(): void
}

const activeTouches: Touch[] = []
let time = 0

function dispatchTouch(type: string, changedTouch: Touch, elapsedMs: number): boolean {
  time += elapsedMs
  const event = new TouchEvent(type, {
    bubbles: true,
    cancelable: true,
    composed: true,
    touches: activeTouches,
    targetTouches: activeTouches.filter(({ target }) => target === changedTouch.target),
    changedTouches: [changedTouch],
  })
  Object.defineProperty(event, 'timeStamp', { value: time })
  return changedTouch.target.dispatchEvent(event)
}

/** Puts a finger down. `x` and `y` are px in the window. */
export function touchAt(x: number, y: number): SimulatedTouch {
  const target = document.elementFromPoint(x, y)
  if (!target) throw new Error(`Nothing lies at ${x}, ${y}`)
  const identifier = Math.max(-1, ...activeTouches.map((touch) => touch.identifier)) + 1
  const createTouch = (clientX: number, clientY: number) => new Touch({ identifier, target, clientX, clientY })
  let touch = createTouch(x, y)
  const replaceTouch = (...replacement: Touch[]) => {
    const index = activeTouches.indexOf(touch)
    activeTouches.splice(index < 0 ? activeTouches.length : index, 1, ...replacement)
    touch = replacement[0] ?? touch
  }
  const endTouch = (type: string, elapsedMs: number) => {
    replaceTouch()
    dispatchTouch(type, touch, elapsedMs)
  }
  replaceTouch(touch)
  dispatchTouch('touchstart', touch, 100)
  return {
    moveTo(toX, toY, elapsedMs = 16) {
      replaceTouch(createTouch(toX, toY))
      return dispatchTouch('touchmove', touch, elapsedMs)
    },
    lift: (elapsedMs = 16) => endTouch('touchend', elapsedMs),
    cancel: () => endTouch('touchcancel', 16),
  }
}

/**
 * Puts a finger down and moves it just far enough to drag a drawing. The positions in later calls of `moveTo` are those
 * of the dragged point, not of the finger.
 */
export function startDragAt(x: number, y: number): SimulatedTouch {
  const finger = touchAt(x, y)
  finger.moveTo(x + tapTolerance + 1, y)
  return { ...finger, moveTo: (toX, toY, elapsedMs) => finger.moveTo(toX + tapTolerance, toY, elapsedMs) }
}

export const tapAt = (x: number, y: number): void => touchAt(x, y).lift()
