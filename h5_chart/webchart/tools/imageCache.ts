/**
 * Pictures from files, for drawings: each address is loaded once, and the chart draws again when it has come. After a failure it
 * is asked for again, but not with every frame.
 */
import { engine } from '../state/engine'

interface Entry {
  readonly image: HTMLImageElement
  isReady: boolean
  /** After a failure, ms. */
  retryAt?: number
}

const retryDelay = 5000
const entries = new Map<string, Entry>()

/** The picture, once it is there. Pictures of other sites are asked for in a way that leaves the chart readable. */
export function pictureAt(address: string, isForeign = false): HTMLImageElement | undefined {
  const known = entries.get(address)
  const isDue = known?.retryAt !== undefined && performance.now() >= known.retryAt
  if (known && !isDue) return known.isReady ? known.image : undefined

  const image = new Image()
  const entry: Entry = { image, isReady: false }
  entries.set(address, entry)
  if (isForeign) image.crossOrigin = 'anonymous'
  image.onload = () => {
    entry.isReady = true
    engine.need_refresh = true
  }
  image.onerror = () => {
    entry.retryAt = performance.now() + retryDelay
  }
  void sourceOf(address).then((source) => {
    image.src = source
  })
  return undefined
}

/** A page that runs from local files can't read its chart back, to share it, once a picture from a file is on it. */
async function sourceOf(address: string): Promise<string> {
  if (location.protocol !== 'file:') return address
  const { pictureTexts } = await import('./pictureTexts')
  const text = pictureTexts[`../chartEmoji/${address.split('/').pop()}`]
  return text ? `data:image/svg+xml,${encodeURIComponent(text)}` : address
}
