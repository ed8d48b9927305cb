/** Paints a part of the page, with the pictures on it that have come. */
import html2canvas, { type Options } from 'html2canvas-pro'
import { inTime, patience } from './remotePictures'

/** ms. The copy that the painter works on fetches the page's styles anew: on a dead line they never come. */
const longestPaint = 10_000

export async function paintPart(part: HTMLElement, options: Partial<Options> = {}): Promise<HTMLCanvasElement> {
  // The copy is of the whole page, and every picture in it would be waited for.
  const isLeftOut = (element: Element) =>
    element instanceof HTMLImageElement && !(part.contains(element) && element.complete)
  const painted = html2canvas(part, {
    useCORS: true,
    logging: false,
    imageTimeout: patience,
    ...options,
    ignoreElements: (element) => isLeftOut(element) || Boolean(options.ignoreElements?.(element)),
  })
  const canvas = await inTime(painted, longestPaint)
  if (!canvas) throw new Error('The copy of the page has not loaded.')
  return canvas
}
