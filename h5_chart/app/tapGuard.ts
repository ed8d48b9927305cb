/**
 * What a tap means, for the whole page. A finger's click never presses what has come under this finger since it touched the
 * page. Who taps the same place again, and finds another control there that came less than `doubleTapTime` ago, means what was
 * there before: the whole touch does nothing, unless it becomes a drag. Nor does a finger on what is shut press what stands
 * beside it.
 *
 * Keyboards, screen readers and scripts click without a finger: they mean what they press.
 */

/** ms */
const doubleTapTime = 400
/** How far apart two taps on the same thing come down, px. */
const spread = 24
/** px that a finger may stray in a tap. */
const reach = 10
/** px that a control may move or grow without giving its place to another one. */
const unseenWay = 2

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

/** What a finger has moved itself hasn't come: a wheel stays the same one, whatever date is under the finger. */
const controls = 'button, a, input, textarea, label, .van-picker-column'
const controlOf = (element: Element) => element.closest(controls) ?? element

interface Press {
  readonly place: Place
  readonly control: Element
  /** Where the control stood. */
  readonly box: DOMRect
  readonly time: number
}
/** The newest finger, until it drags or has clicked. While it does nothing, it has the event that nobody has heard. */
let finger: (Press & { unheard?: TouchEvent }) | undefined
/** The last tap that counted. */
let tap: Press | undefined

/** When something came to the page or left it, was shown or hidden. */
const changes = new WeakMap<Node, number>()
const isHidden = (style: string | null) => style?.includes('display: none') === true
const observer = new MutationObserver((records) => {
  const now = performance.now()
  for (const { addedNodes, removedNodes, oldValue, target, type } of records) {
    for (const node of [...addedNodes, ...removedNodes]) changes.set(node, now)
    if (type === 'attributes' && isHidden(oldValue) !== isHidden((target as Element).getAttribute('style')))
      changes.set(target, now)
  }
})
const observed = { attributeFilter: ['style'], attributeOldValue: true, childList: true, subtree: true }
function hasChanged(control: Element, since: number): boolean {
  for (let node: Node | null = control; node; node = node.parentNode) {
    if ((changes.get(node) ?? Number.NEGATIVE_INFINITY) >= since) return true
  }
  return false
}

function hasMoved({ control, box }: Press): boolean {
  const now = control.getBoundingClientRect()
  return (['left', 'top', 'right', 'bottom'] as const).some((side) => Math.abs(now[side] - box[side]) > unseenWay)
}

/** Whether a control has come to where another one was pressed. */
const hasCome = (control: Element, before: Press, since: number) =>
  control !== before.control &&
  (hasChanged(control, since) || hasChanged(before.control, since) || (before.time >= since && hasMoved(before)))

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
    return
  }
  const place = placeOf(event)
  // Browsers move a tap to the nearest control, and not always the touch and the click to the same one.
  const control = controlOf(document.elementFromPoint(place.x, place.y) ?? (event.target as Element))
  const time = touchTime(event)
  if (tap && distance(place, tap.place) > spread) tap = undefined
  const isVoid =
    hasChanged(control, time) ||
    (tap !== undefined && hasCome(control, tap, time - doubleTapTime)) ||
    isTakenFromShut(controlOf(event.target as Element), place)
  finger = { place, control, box: control.getBoundingClientRect(), time, unheard: isVoid ? event : undefined }
  // A control that shuts itself for a moment, such as BUY, takes the next tap as well. Until then its holder is touched.
  const isShut = tap?.control.matches(':disabled') && tap.control.parentElement?.contains(control)
  if (!isVoid && !isShut) tap = finger
  observer.observe(document.body, observed)
}

function stopVoid(event: TouchEvent): void {
  if (finger?.unheard) event.stopImmediatePropagation()
}

/** Whoever drags means what is there by now: only a tap can be the second half of a double tap. */
function move(event: TouchEvent): void {
  if (!finger || distance(placeOf(event), finger.place) <= reach) return
  const { unheard } = finger
  forget()
  unheard?.target?.dispatchEvent(unheard)
}

/** A drag is no tap, and needs the page's time for itself. */
function forget(): void {
  finger = undefined
  tap = undefined
  observer.disconnect()
}

/** From here on the page answers the tap. */
function lift(): void {
  if (tap === finger && tap) tap = { ...tap, time: performance.now() }
}

function click(event: MouseEvent): void {
  if (!finger || event.detail === 0) return
  const control = controlOf(event.target as Element)
  // The tap itself may open a field, and then sets the caret in it.
  const isOpenField = control === document.activeElement && control.matches('input, textarea')
  const counts =
    !finger.unheard &&
    (isOpenField || !(hasCome(control, finger, finger.time) || isTakenFromShut(control, finger.place)))
  if (event.type === 'click') finger = undefined
  if (counts) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

export function guardTaps(): void {
  const hearing = { capture: true, passive: true }
  addEventListener('touchstart', comeDown, hearing)
  addEventListener('touchmove', move, hearing)
  // What a finger does that does nothing reaches no listener after this one.
  for (const type of ['touchstart', 'touchmove', 'touchend', 'touchcancel'] as const) {
    addEventListener(type, stopVoid, hearing)
  }
  addEventListener('touchend', lift, hearing)
  addEventListener('touchcancel', forget, hearing)
  // The browser sends these after the touch. The first one would open the keyboard.
  for (const type of ['mousedown', 'mouseup', 'click'] as const) addEventListener(type, click, true)
}
