/** Full-screen preview: a tap on a marked image opens all images of its group, side by side under the finger. */
import { div, el, onTap } from '../page/dom'

let started = false

export function startPreview(): void {
  if (started) return
  started = true
  onTap(document.body, 'img[data-preview-src]', (image) => open(image))
}

function open(tapped: HTMLElement): void {
  const group = tapped.getAttribute('data-preview-group')
  const marked = [...document.querySelectorAll<HTMLImageElement>('img[data-preview-src]')]
  const images = marked.filter((image) => image.getAttribute('data-preview-group') === group)
  const pages = images.map((image) =>
    div('comments-preview-page', el('img', '', { src: image.dataset.previewSrc || image.src, alt: '' })),
  )
  const viewer = div('comments-preview', ...pages)
  viewer.addEventListener('click', () => viewer.remove())
  document.body.append(viewer)
  viewer.scrollLeft = viewer.clientWidth * images.indexOf(tapped as HTMLImageElement)
}
