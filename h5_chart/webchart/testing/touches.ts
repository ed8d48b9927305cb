/** Fingers for tests: each touches what lies under it, moves and lifts as on a phone, with real touch events. */
import { tapReach } from '../input/gesture'

interface Finger {
  /** False when the chart has taken the step, so that the page can't scroll. `ms`: the time since the last step. */
  moveTo(x: number, y: number, ms?: number): boolean
  lift(ms?: number): void
  /** The system takes the touch away. */
  cancel(): void
}

const onScreen: Touch[] = []
let time = 0

function send(type: string, changed: Touch, ms: number): boolean {
  time += ms
  const event = new TouchEvent(type, {
    bubbles: true,
    cancelable: true,
    composed: true,
    touches: onScreen,
    targetTouches: onScreen.filter(({ target }) => target === changed.target),
    changedTouches: [changed],
  })
  Object.defineProperty(event, 'timeStamp', { value: time })
  return changed.target.dispatchEvent(event)
}

/** In px of the window. */
export function touchAt(x: number, y: number): Finger {
  const target = document.elementFromPoint(x, y)
  if (!target) throw new Error(`Nothing lies at ${x}, ${y}`)
  const identifier = Math.max(-1, ...onScreen.map((touch) => touch.identifier)) + 1
  const placed = (clientX: number, clientY: number) => new Touch({ identifier, target, clientX, clientY })
  let touch = placed(x, y)
  const put = (...next: Touch[]) => {
    const index = onScreen.indexOf(touch)
    onScreen.splice(index < 0 ? onScreen.length : index, 1, ...next)
    touch = next[0] ?? touch
  }
  const leave = (type: string, ms: number) => {
    put()
    send(type, touch, ms)
  }
  put(touch)
  send('touchstart', touch, 100)
  return {
    moveTo(toX, toY, ms = 16) {
      put(placed(toX, toY))
      return send('touchmove', touch, ms)
    },
    lift: (ms = 16) => leave('touchend', ms),
    cancel: () => leave('touchcancel', 16),
  }
}

/** A finger that has gone far enough to take a drawing along. Its further places are those to which it brings that. */
export function holdAt(x: number, y: number): Finger {
  const finger = touchAt(x, y)
  finger.moveTo(x + tapReach + 1, y)
  return { ...finger, moveTo: (toX, toY, ms) => finger.moveTo(toX + tapReach, toY, ms) }
}

export const tapAt = (x: number, y: number): void => touchAt(x, y).lift()
