/**
 * The directive `v-lazy="url"` for images. It loads an image when it is close to the visible area. Until then, and if
 * loading fails, a grey placeholder is visible.
 */
import type { Directive } from 'vue'

const placeholder =
  "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 1 1'%3E%3Crect width='1' height='1' fill='%238a8f99' fill-opacity='.2'/%3E%3C/svg%3E"

const urls = new WeakMap<Element, string>()

const observer = new IntersectionObserver(
  (entries) => {
    for (const { isIntersecting, target } of entries) {
      if (isIntersecting && target instanceof HTMLImageElement) loadImage(target)
    }
  },
  { rootMargin: '30%' },
)

function loadImage(image: HTMLImageElement): void {
  observer.unobserve(image)
  const url = urls.get(image)
  if (!url) return
  const preloadedImage = new Image()
  preloadedImage.onload = () => {
    // In the meantime, the element may have got another image.
    if (urls.get(image) === url) image.src = url
  }
  preloadedImage.src = url
}

function observeImage(image: HTMLImageElement, url: string | undefined): void {
  image.src = placeholder
  urls.set(image, url ?? '')
  observer.observe(image)
}

export const lazy: Directive<HTMLImageElement, string | undefined> = {
  mounted: (image, { value }) => observeImage(image, value),
  updated(image, { value, oldValue }) {
    if (value !== oldValue) observeImage(image, value)
  },
  unmounted: (image) => observer.unobserve(image),
}
