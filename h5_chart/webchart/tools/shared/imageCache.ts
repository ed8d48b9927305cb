/**
 * Loads images for drawings. Each URL is loaded once, and the chart is painted again when the image has arrived. A
 * failed image is requested again, but not with every frame.
 */
import { engine } from '../../state/engine'

interface CachedImage {
  readonly image: HTMLImageElement
  isReady: boolean
  /** The time after which a failed image may be requested again, in ms of `performance.now()`. */
  retryAt?: number
}

const retryDelayMs = 5000
const cachedImages = new Map<string, CachedImage>()

/**
 * Returns an image, or undefined until it has loaded. Images from other sites need `isCrossOrigin`: otherwise, the page
 * couldn't read the canvas of the chart any more after painting the image.
 */
export function getOrLoadImage(url: string, isCrossOrigin = false): HTMLImageElement | undefined {
  const cachedEntry = cachedImages.get(url)
  if (!cachedEntry || isRetryDue(cachedEntry)) {
    const newEntry: CachedImage = { image: new Image(), isReady: false }
    cachedImages.set(url, newEntry)
    void loadImage(newEntry, url, isCrossOrigin)
    return undefined
  }
  return cachedEntry.isReady ? cachedEntry.image : undefined
}

const isRetryDue = ({ retryAt }: CachedImage): boolean => retryAt !== undefined && performance.now() >= retryAt

async function loadImage(entry: CachedImage, url: string, isCrossOrigin: boolean): Promise<void> {
  const { image } = entry
  try {
    const sourceUrl = isCrossOrigin ? url : await imageSourceUrl(url)
    await new Promise((done, fail) => {
      image.onload = done
      image.onerror = fail
      if (isCrossOrigin) image.crossOrigin = 'anonymous'
      image.src = sourceUrl
    })
    entry.isReady = true
    engine.need_refresh = true
  } catch {
    entry.retryAt = performance.now() + retryDelayMs
  }
}

/**
 * Returns the `src` for an image. On a page that runs from local files, this is a data URL with the whole image. After
 * painting an image from a file, such a page couldn't read the canvas to share the chart.
 */
async function imageSourceUrl(url: string): Promise<string> {
  if (location.protocol !== 'file:') return url
  const { svgSources } = await import('./svgSources')
  const svg = svgSources[`../../chartEmoji/${url.split('/').pop()}`]
  return `data:image/svg+xml,${encodeURIComponent(svg)}`
}
