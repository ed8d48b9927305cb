/** Touch directives for rows that scroll sideways, and for long presses. */
import type { Directive } from 'vue'

interface TouchPoint {
  readonly clientX: number
  readonly clientY: number
}

const isHorizontalMove = (from: TouchPoint, to: TouchPoint): boolean =>
  Math.abs(to.clientX - from.clientX) >= Math.abs(to.clientY - from.clientY)

/**
 * For a row that scrolls sideways inside an element that scrolls vertically: only the row receives a horizontal swipe.
 * With the modifier `isCanvas`, the browser doesn't react to such a swipe either.
 */
export const hScroll: Directive<HTMLElement, void, 'isCanvas'> = {
  mounted(element, { modifiers }) {
    let startPoint: TouchPoint | undefined
    let isHorizontal: boolean | undefined
    element.addEventListener('touchstart', (event) => {
      startPoint = event.touches[0]
    })
    element.addEventListener(
      'touchmove',
      (event) => {
        isHorizontal ??= !!startPoint && isHorizontalMove(startPoint, event.touches[0])
        if (!isHorizontal) return
        event.stopPropagation()
        if (modifiers.isCanvas) event.preventDefault()
      },
      { passive: false },
    )
    for (const type of ['touchend', 'touchcancel']) {
      element.addEventListener(type, () => {
        isHorizontal = undefined
      })
    }
  },
}

const longPressMs = 500
const tapTolerance = 5

/**
 * Dispatches the events "longPress" and "customClick" on its element. A template must listen with this
 * spelling, as in `@longPress`.
 */
export const longPress: Directive<HTMLElement, void> = {
  mounted(element) {
    let startPoint: TouchPoint | undefined
    let longPressTimer: ReturnType<typeof setTimeout> | undefined
    let isLongPress = false
    let hasMoved = false
    element.addEventListener('touchstart', (event) => {
      clearTimeout(longPressTimer)
      isLongPress = false
      hasMoved = false
      startPoint = event.touches[0]
      longPressTimer = setTimeout(() => {
        isLongPress = true
        element.dispatchEvent(new CustomEvent('longPress'))
      }, longPressMs)
    })
    element.addEventListener('touchmove', (event) => {
      clearTimeout(longPressTimer)
      const { clientX, clientY } = event.touches[0]
      hasMoved = !!startPoint && Math.hypot(clientX - startPoint.clientX, clientY - startPoint.clientY) > tapTolerance
    })
    element.addEventListener('touchend', () => {
      clearTimeout(longPressTimer)
      if (!isLongPress && !hasMoved) element.dispatchEvent(new CustomEvent('customClick'))
    })
    // The browser has taken over the touch, for scrolling or a menu of its own.
    element.addEventListener('touchcancel', () => clearTimeout(longPressTimer))
  },
}
