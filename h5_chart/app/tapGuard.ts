/**
 * Ignores taps on the wrong control, which happen when the page changes just before the tap:
 * - A tap is only accepted if the control on which the finger came down is still visible in the same place.
 * - The second tap of a double tap is only accepted if the control of the first tap is still visible there.
 * - A touch on a disabled control doesn't press the control beside it.
 *
 * An ignored touch can still become a drag. Controls that look the same count as the same one, so a user can quickly
 * delete one row after another. Clicks without a touch, from keyboards, screen readers and scripts, are always
 * accepted. Buttons that place orders have a stricter guard (`widgets/orderTap.ts`).
 */

/** The maximum time between the taps of a double tap, ms. */
const maxDoubleTapMs = 400
/** The maximum distance between the taps of a double tap, px. */
export const tapGap = 24
/** How far a finger may move during a tap, px. */
const tapTolerance = 10

/** The maximum delay with which a busy page receives events, ms. */
const maxEventDelayMs = 10_000
/** When a touch or click happened, on the clock of `performance.now()`. A busy page receives the event later. */
export function eventTime({ timeStamp }: Event): number {
  const now = performance.now()
  // Some web views use another clock for events.
  return timeStamp <= now && now - timeStamp < maxEventDelayMs ? timeStamp : now
}

interface Point {
  readonly x: number
  readonly y: number
}
const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)
const touchPoint = ({ touches: [{ clientX: x, clientY: y }] }: TouchEvent): Point => ({ x, y })

/** Selects all controls. The wheel of a picker is one control, whatever value is under the finger. */
const controlSelector = 'button, a, input, textarea, select, label, .van-picker-column'
const controlOf = (element: Element) => element.closest(controlSelector) ?? element
/** Returns the control that is visible at a point. Ignores the transparent cover behind a menu. */
const visibleControlAt = ({ x, y }: Point) =>
  controlOf(document.elementsFromPoint(x, y).find((element) => !element.matches('.cover')) ?? document.body)
const looksSame = (a: Element, b: Element) =>
  a.tagName === b.tagName && a.classList[0] === b.classList[0] && a.innerHTML === b.innerHTML

interface Press {
  readonly point: Point
  /** The control on which the finger came down, and its parent element at that time. */
  readonly control: Element
  readonly parent: Element | null
  readonly time: number
  /** The touchstart event, if the press is ignored. Other listeners haven't received this event. */
  ignoredStartEvent?: TouchEvent
  mayBeTap: boolean
}

interface Tap {
  readonly press: Press
  /** When the page received the end of the touch. */
  readonly endedAt: number
}

/** The press whose finger is on the screen, as long as it may be a tap. */
let currentPress: Press | undefined
/**
 * The presses whose click event may still come, the newest last. A busy page may receive the next
 * touches before the click.
 */
let recentPresses: Press[] = []
/** The last tap: it may be the first half of a double tap. */
let lastTap: Tap | undefined

/** The maximum time between two scroll events of a list that is still moving, ms. Long enough for a slow phone. */
const maxScrollPauseMs = 100
let lastScrollAt = Number.NEGATIVE_INFINITY
const markScroll = () => {
  lastScrollAt = performance.now()
}

function isSimilarControlVisible({ point, control, parent }: Press): boolean {
  const visibleControl = visibleControlAt(point)
  // If a tap has removed an entry from its list, the next entry is in its place.
  const isNextEntry = !control.isConnected && visibleControl.parentElement === parent
  return visibleControl === control || isNextEntry || looksSame(visibleControl, control)
}

/** Whether a touch is the second half of a double tap, and the control of the first half is no longer visible there. */
function isSecondTapOnOtherControl(point: Point, time: number): boolean {
  if (!lastTap) return false
  const { press: firstPress, endedAt } = lastTap
  const isSecondTap = time - endedAt < maxDoubleTapMs && distance(point, firstPress.point) <= tapGap
  return isSecondTap && !isSimilarControlVisible(firstPress)
}

/** Whether the browser has redirected a touch on a disabled control to `control`, the nearest one that is enabled. */
function wasDisabledNeighbourTouched(control: Element, { x, y }: Point): boolean {
  const touchedElement = document.elementFromPoint(x, y)
  if (!touchedElement || controlOf(touchedElement) === control) return false
  return Array.from(touchedElement.querySelectorAll(':disabled, .off')).some((disabledControl) => {
    const { left, top, right, bottom } = disabledControl.getBoundingClientRect()
    return x >= left && x <= right && y >= top && y <= bottom
  })
}

function startPress(event: TouchEvent): void {
  // Ignores the event that `trackMove` dispatches for a drag.
  if (!event.isTrusted) return
  if (event.touches.length > 1) {
    // A second finger joins an ignored press, or begins a pinch.
    if (currentPress?.ignoredStartEvent) currentPress.ignoredStartEvent = event
    else cancelTap()
    blockIfPressIgnored(event)
    return
  }
  const point = touchPoint(event)
  const time = eventTime(event)
  const control = visibleControlAt(point)
  const isIgnored =
    isSecondTapOnOtherControl(point, time) || wasDisabledNeighbourTouched(controlOf(event.target as Element), point)
  const { parentElement: parent } = control
  currentPress = { point, control, parent, time, ignoredStartEvent: isIgnored ? event : undefined, mayBeTap: true }
  recentPresses = [...recentPresses, currentPress].slice(-10)
  blockIfPressIgnored(event)
}

/** Hides an event from all other listeners if it belongs to an ignored press. */
function blockIfPressIgnored(event: TouchEvent): void {
  if (currentPress?.ignoredStartEvent) event.stopImmediatePropagation()
}

/**
 * Ends the tap if the finger has moved too far. The press is then a drag. If the press was ignored, its touchstart
 * event is dispatched again: a drag can't be the second half of a double tap, so it is meant for what is visible now.
 */
function trackMove(event: TouchEvent): void {
  if (!currentPress) return
  if (distance(touchPoint(event), currentPress.point) <= tapTolerance) {
    blockIfPressIgnored(event)
    return
  }
  const { ignoredStartEvent: ignoredStart } = currentPress
  cancelTap()
  ignoredStart?.target?.dispatchEvent(ignoredStart)
}

function cancelTap(): void {
  if (currentPress) currentPress.mayBeTap = false
  currentPress = undefined
  lastTap = undefined
}

function endPress(event: TouchEvent): void {
  blockIfPressIgnored(event)
  // A tap that only stops a moving list isn't the first half of a double tap: the next tap chooses an entry.
  const mayBeFirstTap =
    currentPress && !currentPress.ignoredStartEvent && currentPress.time - lastScrollAt > maxScrollPauseMs
  if (currentPress && mayBeFirstTap) lastTap = { press: currentPress, endedAt: performance.now() }
  currentPress = undefined
}

function blockInvalidClick(event: MouseEvent): void {
  if (event.detail === 0) return
  const clickTime = eventTime(event)
  const clickPress = recentPresses.filter((candidate) => candidate.time <= clickTime).pop()
  if (!clickPress?.mayBeTap) return
  // The user may have pressed again before the page received this click. Such a press can only be blocked if it
  // is at the same point, because it may repeat the tap by accident. A press elsewhere is intended, although the
  // page hadn't responded yet.
  const mayRepeatTap = ({ point, time }: Press) => time > clickPress.time && distance(point, clickPress.point) <= tapGap
  if (event.type === 'click') recentPresses = recentPresses.filter(mayRepeatTap)
  if (isValidClick(controlOf(event.target as Element), clickPress)) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** Whether the press that caused a click on `control` was meant for this control. */
function isValidClick(control: Element, press: Press): boolean {
  if (press.ignoredStartEvent) return false
  // A press on a field is also valid if the field has moved away from the finger, as some do when they get the focus.
  const isSameControl = control === press.control || isSimilarControlVisible(press)
  return isSameControl && !wasDisabledNeighbourTouched(control, press.point)
}

export function guardTaps(): void {
  const options = { capture: true, passive: true }
  addEventListener('touchstart', startPress, options)
  addEventListener('touchmove', trackMove, options)
  addEventListener('touchend', endPress, options)
  addEventListener('touchcancel', cancelTap, options)
  addEventListener('scroll', markScroll, options)
  // The browser sends these events after the touch. The first one would open the keyboard.
  for (const type of ['mousedown', 'mouseup', 'click'] as const) addEventListener(type, blockInvalidClick, true)
}
