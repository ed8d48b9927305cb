/** `v-lazy="address"` on an image: it loads when it comes near the screen. Until then, and when it can't be had, a grey field stands in. */
import type { Directive } from 'vue'

const placeholder =
  "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 1 1'%3E%3Crect width='1' height='1' fill='%238a8f99' fill-opacity='.2'/%3E%3C/svg%3E"

const wanted = new WeakMap<Element, string>()

const watcher = new IntersectionObserver(
  (changes) => {
    for (const { isIntersecting, target } of changes) {
      if (isIntersecting && target instanceof HTMLImageElement) load(target)
    }
  },
  { rootMargin: '30%' },
)

function load(image: HTMLImageElement): void {
  watcher.unobserve(image)
  const address = wanted.get(image)
  if (!address) return
  const picture = new Image()
  picture.onload = () => {
    // A row of a list may show something else by now.
    if (wanted.get(image) === address) image.src = address
  }
  picture.src = address
}

function show(image: HTMLImageElement, address: string | undefined): void {
  image.src = placeholder
  wanted.set(image, address ?? '')
  watcher.observe(image)
}

export const lazy: Directive<HTMLImageElement, string | undefined> = {
  mounted: (image, { value }) => show(image, value),
  updated(image, { value, oldValue }) {
    if (value !== oldValue) show(image, value)
  },
  unmounted: (image) => watcher.unobserve(image),
}
