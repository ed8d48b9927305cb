/**
 * `v-fitting` writes a figure smaller where its place would cut it: half a price is a wrong one, and nothing beside it may move.
 * How wide it is depends on the size of letters that the user has set for the phone, so it is measured: when the value given to
 * the directive changes, and when what holds the figure gets another size, or is seen for the first time. The figure has the
 * letters of its holder: where these change with the prices, the value tells of them, too.
 */
import type { Directive } from 'vue'

const figures = new Set<HTMLElement>()

function shrink(figure: HTMLElement): void {
  figure.style.fontSize = ''
  const { clientWidth, scrollWidth } = figure
  // A px is the caret's.
  if (scrollWidth > clientWidth + 1) figure.style.fontSize = `${(clientWidth - 2) / scrollWidth}em`
}
const holders = new ResizeObserver(() => figures.forEach(shrink))

export const vFitting: Directive<HTMLElement> = {
  mounted(figure) {
    // Words scroll in their fields.
    if (figure.matches('input:not(.num)')) return
    figures.add(figure)
    if (figure.parentElement) holders.observe(figure.parentElement)
  },
  updated(figure, { value, oldValue }) {
    if (value !== oldValue && figures.has(figure)) shrink(figure)
  },
  beforeUnmount(figure) {
    figures.delete(figure)
    if (figure.parentElement) holders.unobserve(figure.parentElement)
  },
}
