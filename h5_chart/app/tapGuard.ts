/**
 * What a tap means, for the whole page: it counts as long as its place still shows what the finger came down on. For a second
 * tap on the same place, sooner than `doubleTapTime` after the first, that is what the first one came down on. Else the finger
 * does nothing, unless it drags. Nor does a finger on what is shut press what stands beside it.
 *
 * What looks the same is the same: who deletes row after row taps the next row's key, too. Keyboards, screen readers and
 * scripts click without a finger: they mean what they press. What costs money is guarded more closely (`widgets/costlyTap.ts`).
 */

/** ms */
const doubleTapTime = 400
/** How far apart two taps on the same thing come down, px. */
export const spread = 24
/** px that a finger may stray in a tap. */
const reach = 10

/** ms */
const longestDelay = 10_000
/** When a finger came down, by the clock of `performance`: a busy page learns of it late. */
export function touchTime({ timeStamp }: Event): number {
  const now = performance.now()
  // Some web views time events by another clock.
  return timeStamp <= now && now - timeStamp < longestDelay ? timeStamp : now
}

interface Place {
  readonly x: number
  readonly y: number
}
const distance = (a: Place, b: Place) => Math.hypot(a.x - b.x, a.y - b.y)
const placeOf = ({ touches: [{ clientX: x, clientY: y }] }: TouchEvent): Place => ({ x, y })

/** A wheel stays the same one, whatever date is under the finger. */
const controls = 'button, a, input, textarea, select, label, .van-picker-column'
const controlOf = (element: Element) => element.closest(controls) ?? element
/** What a place shows. The cover of a menu can't be seen. */
const seenAt = ({ x, y }: Place) =>
  controlOf(document.elementsFromPoint(x, y).find((element) => !element.matches('.cover')) ?? document.body)
const looksLike = (a: Element, b: Element) =>
  a.tagName === b.tagName && a.classList[0] === b.classList[0] && a.innerHTML === b.innerHTML

interface Finger {
  readonly place: Place
  /** What it came down on, and where that stood. */
  readonly control: Element
  readonly list: Element | null
  readonly time: number
  /** While it does nothing: the event that nobody has heard. */
  unheard?: TouchEvent
  isTap: boolean
}

interface Tap {
  readonly finger: Finger
  /** When the page heard that it had lifted. */
  readonly heardAt: number
}

/** The one on the screen, while it may be a tap. */
let finger: Finger | undefined
/** Those whose click may still come, the newest last: a busy page may hear of the next fingers first. */
let fingers: Finger[] = []
/** The last tap that counted. */
let tap: Tap | undefined

/** ms between two steps of a list that runs on, also on a slow phone. */
const longestStep = 100
let scrolledAt = Number.NEGATIVE_INFINITY
const noteScroll = () => {
  scrolledAt = performance.now()
}

function showsStill({ place, control, list }: Finger): boolean {
  const seen = seenAt(place)
  // What a tap has taken out of its list gives way to the next one there.
  const hasMovedUp = !control.isConnected && seen.parentElement === list
  return seen === control || hasMovedUp || looksLike(seen, control)
}

/** What is shut lets a finger through, and the browser takes it on to the nearest control that is open. */
function isTakenFromShut(control: Element, { x, y }: Place): boolean {
  const holder = document.elementFromPoint(x, y)
  if (!holder || controlOf(holder) === control) return false
  return Array.from(holder.querySelectorAll(':disabled, .off')).some((shut) => {
    const { left, top, right, bottom } = shut.getBoundingClientRect()
    return x >= left && x <= right && y >= top && y <= bottom
  })
}

function comeDown(event: TouchEvent): void {
  // A drag that begins late.
  if (!event.isTrusted) return
  if (event.touches.length > 1) {
    // It joins a finger that does nothing, or makes a pinch.
    if (finger?.unheard) finger.unheard = event
    else forget()
    stopVoid(event)
    return
  }
  const [place, time] = [placeOf(event), touchTime(event)]
  const control = seenAt(place)
  const isSecond = (first: Tap) => time - first.heardAt < doubleTapTime && distance(place, first.finger.place) <= spread
  const isMeantForAnother = tap && isSecond(tap) && !showsStill(tap.finger)
  const isVoid = isMeantForAnother || isTakenFromShut(controlOf(event.target as Element), place)
  const { parentElement: list } = control
  finger = { place, control, list, time, unheard: isVoid ? event : undefined, isTap: true }
  fingers = [...fingers, finger].slice(-10)
  stopVoid(event)
}

/** What a finger does that does nothing reaches no other listener. */
function stopVoid(event: TouchEvent): void {
  if (finger?.unheard) event.stopImmediatePropagation()
}

/** Whoever drags means what is there by now: only a tap can be the second half of a double tap. */
function move(event: TouchEvent): void {
  if (!finger) return
  if (distance(placeOf(event), finger.place) <= reach) {
    stopVoid(event)
    return
  }
  const { unheard } = finger
  forget()
  unheard?.target?.dispatchEvent(unheard)
}

function forget(): void {
  if (finger) finger.isTap = false
  finger = undefined
  tap = undefined
}

function lift(event: TouchEvent): void {
  stopVoid(event)
  // Who has only stopped a list taps again to choose from it.
  const isTap = finger && !finger.unheard && finger.time - scrolledAt > longestStep
  if (finger && isTap) tap = { finger, heardAt: performance.now() }
  finger = undefined
}

function click(event: MouseEvent): void {
  if (event.detail === 0) return
  const time = touchTime(event)
  const own = fingers.filter((finger) => finger.time <= time).pop()
  if (!own?.isTap) return
  // Whoever taps elsewhere before the page has answered knows what will be there.
  const isAgain = ({ place, time }: Finger) => time > own.time && distance(place, own.place) <= spread
  if (event.type === 'click') fingers = fingers.filter(isAgain)
  const control = controlOf(event.target as Element)
  // A field that opens may move away from the finger.
  const counts = !own.unheard && (control === own.control || showsStill(own)) && !isTakenFromShut(control, own.place)
  if (counts) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

export function guardTaps(): void {
  const hearing = { capture: true, passive: true }
  addEventListener('touchstart', comeDown, hearing)
  addEventListener('touchmove', move, hearing)
  addEventListener('touchend', lift, hearing)
  addEventListener('touchcancel', forget, hearing)
  addEventListener('scroll', noteScroll, hearing)
  // The browser sends these after the touch. The first one would open the keyboard.
  for (const type of ['mousedown', 'mouseup', 'click'] as const) addEventListener(type, click, true)
}
