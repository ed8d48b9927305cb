/**
 * The directive `v-fit-text` reduces the font size of a number that is too wide for its element. Otherwise the number
 * would be cut off and look like another one, or move the elements beside it.
 *
 * The directive measures the width, because it depends on the font size that the user has set for the phone. It does so
 * when its value changes, and when the parent element gets another size or becomes visible. The value must contain
 * everything that changes the width, also the font size if that depends on the prices.
 */
import type { Directive } from 'vue'

const elements = new Set<HTMLElement>()

function fitText(element: HTMLElement): void {
  element.style.fontSize = ''
  const { clientWidth, scrollWidth } = element
  // Leaves one px for the caret.
  if (scrollWidth > clientWidth + 1) element.style.fontSize = `${(clientWidth - 2) / scrollWidth}em`
}
const parentObserver = new ResizeObserver(() => elements.forEach(fitText))

export const vFitText: Directive<HTMLElement> = {
  mounted(element) {
    // A text field keeps its font size, because its text can scroll.
    if (element.matches('input:not(.num)')) return
    elements.add(element)
    if (element.parentElement) parentObserver.observe(element.parentElement)
  },
  updated(element, { value, oldValue }) {
    if (value !== oldValue && elements.has(element)) fitText(element)
  },
  beforeUnmount(element) {
    elements.delete(element)
    if (element.parentElement) parentObserver.unobserve(element.parentElement)
  },
}
