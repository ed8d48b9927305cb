/**
 * The directive `v-fit-text` reduces the font size of a number that is too wide for its element. Otherwise the
 * number would be cut off and look like another one, or move the elements beside it.
 *
 * The directive measures the number, because its width depends on the font size that the user has set for the phone.
 * It measures again when the value of the directive changes, and when the parent element gets another size or
 * becomes visible. So the value must contain everything that can change the width: the text or its length, and the
 * font size if that varies.
 */
import type { Directive } from 'vue'

const elements = new Set<HTMLElement>()

function fitText(element: HTMLElement): void {
  element.style.fontSize = ''
  const { clientWidth, scrollWidth } = element
  // The caret may cause an overflow of one px.
  if (scrollWidth <= clientWidth + 1) return
  // Leaves two px free.
  element.style.fontSize = `${(clientWidth - 2) / scrollWidth}em`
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
