/** Two touch behaviours of the sheets' rows. */
import type { Directive } from 'vue'

interface TouchPoint {
  readonly clientX: number
  readonly clientY: number
}

/**
 * A row that scrolls sideways inside something that scrolls down: a sideways swipe stays with the row. With `isCanvas` the
 * page does nothing of its own with it either.
 */
export const hScroll: Directive<HTMLElement, void, 'isCanvas'> = {
  mounted(element, { modifiers }) {
    let start: TouchPoint | undefined
    let isSideways: boolean | undefined
    element.addEventListener('touchstart', (event) => {
      start = event.touches[0]
    })
    element.addEventListener(
      'touchmove',
      (event) => {
        const { clientX, clientY } = event.touches[0]
        isSideways ??= !!start && Math.abs(clientX - start.clientX) >= Math.abs(clientY - start.clientY)
        if (!isSideways) return
        event.stopPropagation()
        if (modifiers.isCanvas) event.preventDefault()
      },
      { passive: false },
    )
    element.addEventListener('touchend', () => {
      isSideways = undefined
    })
  },
}

const holdTime = 500
const wobble = 5

/** Gives its element the events "longPress" and "customClick"; a template listens to them in this spelling, `@longPress`. */
export const longPress: Directive<HTMLElement, void> = {
  mounted(element) {
    let start: TouchPoint | undefined
    let timer: ReturnType<typeof setTimeout> | undefined
    let isHeld = false
    let hasMoved = false
    element.addEventListener('touchstart', (event) => {
      clearTimeout(timer)
      isHeld = false
      hasMoved = false
      start = event.touches[0]
      timer = setTimeout(() => {
        isHeld = true
        element.dispatchEvent(new CustomEvent('longPress'))
      }, holdTime)
    })
    element.addEventListener('touchmove', (event) => {
      clearTimeout(timer)
      const { clientX, clientY } = event.touches[0]
      hasMoved = !!start && Math.hypot(clientX - start.clientX, clientY - start.clientY) > wobble
    })
    element.addEventListener('touchend', () => {
      clearTimeout(timer)
      if (!isHeld && !hasMoved) element.dispatchEvent(new CustomEvent('customClick'))
    })
    // The browser has taken the finger, for a scroll or a menu of its own.
    element.addEventListener('touchcancel', () => clearTimeout(timer))
  },
}
