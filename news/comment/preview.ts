/**
 * Shows images full-screen. A tap on an image with `data-preview-src` opens all images of its group side by side, and
 * the user can scroll through them.
 */
import { div, el, onTap } from '../page/dom'

let isEnabled = false

export function enablePreview(): void {
  if (isEnabled) return
  isEnabled = true
  onTap(document.body, 'img[data-preview-src]', (image) => openPreview(image))
}

function openPreview(tappedImage: HTMLElement): void {
  const group = tappedImage.getAttribute('data-preview-group')
  const previewImages = [...document.querySelectorAll<HTMLImageElement>('img[data-preview-src]')]
  const images = previewImages.filter((image) => image.getAttribute('data-preview-group') === group)
  const pages = images.map((image) =>
    div('comments-preview-page', el('img', '', { src: image.dataset.previewSrc || image.src, alt: '' })),
  )
  const viewer = div('comments-preview', ...pages)
  viewer.addEventListener('click', () => viewer.remove())
  document.body.append(viewer)
  viewer.scrollLeft = viewer.clientWidth * images.indexOf(tappedImage as HTMLImageElement)
}
