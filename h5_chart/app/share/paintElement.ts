/** Paints an element of the page on a canvas. Leaves out images that haven't loaded yet. */
import html2canvas, { type Options } from 'html2canvas-pro'
import { imageTimeoutMs, withTimeout } from './remotePictures'

/**
 * The timeout for painting, ms. `html2canvas` paints a copy of the page, which loads its styles again. Without a
 * connection they never arrive.
 */
const paintTimeoutMs = 10_000

export async function paintElement(target: HTMLElement, options: Partial<Options> = {}): Promise<HTMLCanvasElement> {
  // `html2canvas` copies the whole page, and would wait for each image on it.
  const isIgnored = (element: Element) =>
    element instanceof HTMLImageElement && !(target.contains(element) && element.complete)
  const painting = html2canvas(target, {
    useCORS: true,
    logging: false,
    imageTimeout: imageTimeoutMs,
    ...options,
    ignoreElements: (element) => isIgnored(element) || Boolean(options.ignoreElements?.(element)),
  })
  const canvas = await withTimeout(painting, paintTimeoutMs)
  if (!canvas) throw new Error('The copy of the page has not loaded.')
  return canvas
}
