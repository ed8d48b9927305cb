/**
 * Prevents accidental orders. `v-order-tap` is on every button that places, changes or closes orders. A tap counts only
 * if the button was visible for long enough before the finger came down: in the same place, with nothing above it, and
 * for the same order. Otherwise the second half of a double tap could place an order where the first half has closed a
 * sheet. If the tap itself moves the button, for example because the keyboard closes, this happens after the touch and
 * doesn't block the tap. While a button ignores taps, it has `aria-disabled`, so that CSS can show this.
 *
 * After an accepted tap, further quick taps mean the same order: the button ignores all of them, even if the response
 * to the order arrives in between. This ends when the order is refused, because nothing was placed, and a user who goes
 * on tapping still wants the order.
 *
 * Some sheets have no overlay, so order buttons beside them can be tapped. Such a tap only closes the sheet.
 */
import type { Directive } from 'vue'
import { openDialogCount } from '../host/dialogs'
import { eventTime, tapGap } from '../tapGuard'

/** The time in ms that the user needs to read what a button does. Longer than a double tap takes. */
export const minReadingMs = 500
/** The time in ms for which order buttons ignore taps after another device has changed the symbol. */
const symbolPauseMs = 1500

/**
 * Calls `callback` with the current time after the page has been painted again. This takes longer on a busy page, and
 * on a hidden page until it is visible again. Returns a function that cancels the call.
 */
function afterNextPaint(callback: (time: number) => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const frame = requestAnimationFrame(() => {
    // The frame is painted after this callback, and before the timer runs.
    timer = setTimeout(() => callback(performance.now()))
  })
  return () => {
    cancelAnimationFrame(frame)
    clearTimeout(timer)
  }
}

const longAgo = Number.NEGATIVE_INFINITY
/** When the newest touch or click began. */
let pressTime = longAgo
/**
 * Whether the user had time to read something that became visible at `visibleSince`, before the newest touch began.
 * `visibleSince` is undefined if it isn't visible yet.
 */
const hadTimeToRead = (visibleSince: number | undefined) =>
  visibleSince !== undefined && pressTime - visibleSince >= minReadingMs

/** When the order buttons accept taps again after another device has changed the symbol. */
let symbolPauseEnd = longAgo

interface Sheet {
  contains(element: HTMLElement): boolean
  close(): void
}
/** The open sheets, the topmost one last. A sheet that is closing isn't included. */
export const sheetStack: Sheet[] = []
const sheetContaining = (element: HTMLElement) => sheetStack.find((sheet) => sheet.contains(element))
/** Returns the topmost sheet, unless the element is in it. */
function topSheetOver(element: HTMLElement): Sheet | undefined {
  const topSheet = sheetStack.at(-1)
  return topSheet === sheetContaining(element) ? undefined : topSheet
}

type Box = Pick<DOMRectReadOnly, 'left' | 'top' | 'width' | 'height'>
const emptyBox: Box = { left: 0, top: 0, width: 0, height: 0 }
const maxBoxDifference = (a: Box, b: Box) =>
  Math.max(...(['left', 'top', 'width', 'height'] as const).map((side) => Math.abs(a[side] - b[side])))

/**
 * Returns the CSS margin with which an `IntersectionObserver` observes only the box instead of the whole window. For
 * the empty box of an invisible button, it observes the whole window.
 */
function observedAreaMargin({ left, top, width, height }: Box): string {
  if (width <= 0) return '0px'
  const { clientWidth, clientHeight } = document.documentElement
  const right = clientWidth - left - width
  const bottom = clientHeight - top - height
  return [top, right, bottom, left].map((gap) => `${-Math.floor(gap)}px`).join(' ')
}

/**
 * A point of a button at which `detectCover` looks for a cover: an element in front of the button, such as a sheet or a
 * menu.
 */
interface CheckedPoint {
  /** Position as a fraction of the button's width. */
  readonly x: number
  /** Position as a fraction of the button's height. */
  readonly y: number
  /** Whether a cover was found at the last check. */
  isCovered: boolean
  /** Undefined from the check that finds a cover until the next paint, `longAgo` if there never was a cover. */
  visibleSince: number | undefined
}
const createPoint = (x: number, y: number): CheckedPoint => ({ x, y, isCovered: false, visibleSince: longAgo })

/**
 * Whether an element is fading or sliding away. It covers the page until its animation ends. Vue gives
 * such elements this class.
 */
const isLeaveAnimationRunning = () => document.querySelector('[class*="-leave-active"]') !== null

/**
 * An order button, and since when the user can see it. Checks the button at events on the page, and in each frame only
 * while an element is fading or sliding away.
 */
class OrderButton {
  private box = emptyBox
  private movedAt = performance.now()
  /**
   * When the user could first see the order that the button now places. After the order changes, this is undefined
   * until the page is painted again.
   */
  private orderShownAt: number | undefined = longAgo
  private readonly points = [
    createPoint(0.5, 0.5),
    createPoint(0.1, 0.1),
    createPoint(0.1, 0.9),
    createPoint(0.9, 0.1),
    createPoint(0.9, 0.9),
  ]
  private cancelCoverPaint = () => {}
  private moveObserver?: IntersectionObserver
  /** Cancels the timers of `showPause`. Undefined if no pause is shown. */
  private cancelPause?: () => void
  /** Whether the newest touch began on the button after the user had time to see it. */
  isPressValid = false
  /** When the last accepted tap began. If ignored taps quickly followed it, when the last of them began. */
  lastTapAt = longAgo

  constructor(private readonly element: HTMLElement) {
    this.observeMoves()
    this.showPause()
  }

  /**
   * Shows by `aria-disabled` that the button ignores taps, until the user has had time to read it. Call it again if the
   * user needs more time.
   */
  private showPause(): void {
    this.cancelPause?.()
    this.element.setAttribute('aria-disabled', 'true')
    let endTimer: ReturnType<typeof setTimeout> | undefined
    const endPause = () => {
      this.cancelPause = undefined
      this.element.removeAttribute('aria-disabled')
    }
    const cancelWait = afterNextPaint((paintTime) => {
      // If the order has changed, this is the first paint that shows the new one.
      this.orderShownAt ??= paintTime
      endTimer = setTimeout(endPause, Math.max(minReadingMs, symbolPauseEnd - paintTime))
    })
    this.cancelPause = () => {
      cancelWait()
      clearTimeout(endTimer)
    }
  }

  /** Call when the next tap would place another order than before. `hadTimeToReadOrder` is then false for a moment. */
  markOrderChanged(): void {
    this.orderShownAt = undefined
    this.showPause()
  }

  hadTimeToReadOrder(): boolean {
    return hadTimeToRead(this.orderShownAt) && pressTime >= symbolPauseEnd
  }

  /**
   * Call after an accepted tap, and after each quick tap that repeats it. Another tap would place the same order a
   * second time, so the user needs time to read the button again.
   */
  ignoreRepetitions(): void {
    this.lastTapAt = pressTime
    this.markOrderChanged()
  }

  /** Whether a touch is so close to the button that it can be the second half of a double tap on it. */
  isNear({ clientX, clientY }: Pick<Touch, 'clientX' | 'clientY'>): boolean {
    const { left, top, width, height } = this.box
    const distanceToCentreX = Math.abs(clientX - left - width / 2)
    const distanceToCentreY = Math.abs(clientY - top - height / 2)
    return distanceToCentreX < width / 2 + tapGap && distanceToCentreY < height / 2 + tapGap
  }

  /**
   * Makes the browser report when the button appears or next moves. The observed area of the page is the current box of
   * the button, so the button leaves this area when it moves. Then `updateBox` calls this function with the new box.
   */
  private observeMoves(): void {
    this.moveObserver?.disconnect()
    const updateFromEntries = (entries: readonly IntersectionObserverEntry[]) => {
      const { boundingClientRect, time } = entries[entries.length - 1]
      this.updateBox(boundingClientRect, time)
    }
    const options = { rootMargin: observedAreaMargin(this.box), threshold: [0, 1] }
    this.moveObserver = new IntersectionObserver(updateFromEntries, options)
    this.moveObserver.observe(this.element)
  }

  private updateBox(newBox: Box, time: number): void {
    const difference = maxBoxDifference(newBox, this.box)
    if (difference === 0) return
    // Users don't notice one or two pixels.
    if (difference > 2) {
      this.movedAt = time
      this.showPause()
    }
    this.box = newBox
    this.observeMoves()
  }

  /** Checks which points of the button are covered at this moment. */
  detectCover(): void {
    // A finger may be faster than the observer that reports a new position.
    this.updateBox(this.element.getBoundingClientRect(), performance.now())
    for (const point of this.points) point.isCovered = this.isCoveredAt(point)
    const coveredPoints = this.points.filter(({ isCovered }) => isCovered)
    if (coveredPoints.length === 0) return

    for (const point of coveredPoints) point.visibleSince = undefined
    this.waitForCoverPaint()

    // If something covers the whole button, but no sheet or dialog is open, the cover is disappearing,
    // and the button will appear.
    const isFullyCovered = coveredPoints.length === this.points.length
    const isAppearing = isFullyCovered && !topSheetOver(this.element) && openDialogCount.value === 0
    // A pause starts again, because the user can't read a covered button.
    const isPaused = this.cancelPause !== undefined
    if (isAppearing || isPaused) this.showPause()
  }

  private isCoveredAt({ x, y }: CheckedPoint): boolean {
    const { left, top, width, height } = this.box
    const topElement = document.elementFromPoint(left + x * width, top + y * height)
    // While a button is disabled, touches fall through to its parent element.
    return !this.element.parentElement?.contains(topElement)
  }

  /**
   * The user sees the cover until the next paint. If it is still fading or sliding away then, checks the button again.
   */
  private waitForCoverPaint(): void {
    this.cancelCoverPaint()
    this.cancelCoverPaint = afterNextPaint((paintTime) => {
      for (const point of this.points) point.visibleSince ??= paintTime
      if (isLeaveAnimationRunning()) this.detectCover()
    })
  }

  /** Whether the user had time to see the button in its current position, except the points that are still covered. */
  hadTimeToSee(): boolean {
    const visiblePoints = this.points.filter(({ isCovered }) => !isCovered)
    return hadTimeToRead(this.movedAt) && visiblePoints.every(({ visibleSince }) => hadTimeToRead(visibleSince))
  }

  dispose(): void {
    this.moveObserver?.disconnect()
    this.cancelPause?.()
    this.cancelCoverPaint()
  }
}

const orderButtons = new Map<HTMLElement, OrderButton>()

/**
 * Call when a tap would place another order than the one that the user has seen: other lots, another symbol, or the
 * same order a second time.
 */
export function markOrderChanged(): void {
  for (const button of orderButtons.values()) button.markOrderChanged()
}
/**
 * Call when another device has changed the symbol. The user's finger may already be on its way to an order button, so
 * the buttons ignore taps for longer than after other changes.
 */
export function markUnexpectedSymbol(): void {
  afterNextPaint((paintTime) => {
    symbolPauseEnd = paintTime + symbolPauseMs
    markOrderChanged()
  })
}
/**
 * Call when the page has corrected the number in a field. The order buttons in the same sheet then ignore taps
 * until the user has had time to read the number. For a field outside all sheets, this applies to the order
 * buttons outside all sheets.
 */
export function markSheetOrdersChanged(field: HTMLElement): void {
  for (const [element, button] of orderButtons)
    if (sheetContaining(element) === sheetContaining(field)) button.markOrderChanged()
}
/**
 * Call when an order was refused. Quick taps then no longer count as repetitions of the first tap, so the user
 * can place the order again.
 */
export function forgetLastTaps(): void {
  for (const button of orderButtons.values()) button.lastTapAt = longAgo
}
/** Whether the user had time to read the orders of all order buttons before the newest touch began. */
export const hadTimeToReadOrders = (): boolean =>
  [...orderButtons.values()].every((button) => button.hadTimeToReadOrder())

/**
 * Checks which order buttons are covered at this moment. Call it just before a cover disappears without an
 * animation, as menus do, because no event reports that. The buttons below the cover then ignore taps until the user
 * has had time to see them.
 */
export const detectCoveredButtons = () => {
  for (const button of orderButtons.values()) button.detectCover()
}

function checkPress(event: MouseEvent | TouchEvent): void {
  pressTime = eventTime(event)
  const touchPoint = 'changedTouches' in event ? event.changedTouches[0] : event
  const target = event.target as Node
  for (const [element, button] of orderButtons) {
    const isOnButton = element.contains(target)
    // While an order is pending, its button is disabled, and the browser may redirect a touch to an element beside it.
    const isOnOrNearButton = isOnButton || button.isNear(touchPoint)
    const isRepetition = isOnOrNearButton && !hadTimeToRead(button.lastTapAt)
    if (isRepetition) button.ignoreRepetitions()

    button.detectCover()
    button.isPressValid = isOnButton && !topSheetOver(element) && button.hadTimeToSee()
  }
}

addEventListener('onpointerdown' in window ? 'pointerdown' : 'touchstart', checkPress, { capture: true, passive: true })
// Keyboards and screen readers click without a touch, so their clicks are checked like touches. Any other click may
// close a cover, such as a menu, so this is the last moment to detect the buttons below it.
document.addEventListener('click', (event) => (event.detail === 0 ? checkPress(event) : detectCoveredButtons()), true)
// A cover may also close when a finger lifts, or start to fade or slide away by itself.
addEventListener('touchend', detectCoveredButtons, { capture: true, passive: true })
addEventListener('animationstart', detectCoveredButtons, true)
addEventListener('transitionrun', detectCoveredButtons, true)
// The areas that the observers watch depend on the size of the window, and so does the position of
// buttons at its bottom edge.
addEventListener('resize', detectCoveredButtons)
// After the page was hidden, the user needs time to read the buttons again: a screen of the host
// app may have covered them.
document.addEventListener('visibilitychange', markOrderChanged)

/** Runs before the other click listeners of an order button. They don't get the click if the tap doesn't count. */
function blockAccidentalTap(event: Event, element: HTMLElement): void {
  // Ends the editing of a field, because some phones don't do so at a tap. If the field then corrects its number, it
  // calls `markSheetOrdersChanged`, and the tap doesn't count: the order must have the number that the user saw.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()

  const topSheet = topSheetOver(element)
  if (topSheet) {
    event.stopImmediatePropagation()
    markOrderChanged()
    // A dialog is above all sheets, so the sheet below it stays open.
    if (openDialogCount.value === 0) topSheet.close()
    return
  }

  const button = orderButtons.get(element)
  const isAccepted = button?.isPressValid && button.hadTimeToReadOrder()
  if (isAccepted) button.ignoreRepetitions()
  else event.stopImmediatePropagation()
}

export const vOrderTap: Directive<HTMLElement, void> = {
  // In older browsers, listeners run in the order in which they were added. This one must run
  // before those of the component.
  created(element) {
    element.addEventListener('click', (event) => blockAccidentalTap(event, element), true)
  },
  mounted(element) {
    orderButtons.set(element, new OrderButton(element))
  },
  // When a button is enabled or disabled, its label may change, too, for example to a price. The button then ignores
  // taps until the user has had time to read the label.
  updated(element, _, { props }, { props: previousProps }) {
    if (props?.disabled !== previousProps?.disabled) orderButtons.get(element)?.markOrderChanged()
  },
  beforeUnmount(element) {
    orderButtons.get(element)?.dispose()
    orderButtons.delete(element)
  },
}
