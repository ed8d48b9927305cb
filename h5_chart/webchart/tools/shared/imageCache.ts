/**
 * Pictures from files, for drawings: each address is loaded once, and the chart draws again when it has come. After a failure it
 * is asked for again, but not with every frame.
 */
import { engine } from '../../state/engine'

interface Entry {
  readonly image: HTMLImageElement
  isReady: boolean
  /** After a failure, ms. */
  retryAt?: number
}

const retryDelay = 5000
const entries = new Map<string, Entry>()

/** The picture, once it is there. One of another site is asked for in a way that leaves the chart readable. */
export function pictureAt(address: string, isForeign = false): HTMLImageElement | undefined {
  const known = entries.get(address)
  const isDue = known?.retryAt !== undefined && performance.now() >= known.retryAt
  if (known && !isDue) return known.isReady ? known.image : undefined

  const entry: Entry = { image: new Image(), isReady: false }
  entries.set(address, entry)
  void load(entry, address, isForeign)
  return undefined
}

async function load(entry: Entry, address: string, isForeign: boolean): Promise<void> {
  const { image } = entry
  try {
    const source = isForeign ? address : await sourceOf(address)
    await new Promise((done, fail) => {
      image.onload = done
      image.onerror = fail
      if (isForeign) image.crossOrigin = 'anonymous'
      image.src = source
    })
    entry.isReady = true
    engine.need_refresh = true
  } catch {
    entry.retryAt = performance.now() + retryDelay
  }
}

/** A page that runs from local files can't read its chart back, to share it, once a picture from a file is on it. */
async function sourceOf(address: string): Promise<string> {
  if (location.protocol !== 'file:') return address
  const { pictureTexts } = await import('./svgSources')
  const text = pictureTexts[`../../chartEmoji/${address.split('/').pop()}`]
  return `data:image/svg+xml,${encodeURIComponent(text)}`
}
