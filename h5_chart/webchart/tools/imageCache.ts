/**
 * Pictures from files, for drawings: each address is loaded once, and the chart draws again when it has come. What nobody
 * paints any more is let go.
 */
import { engine } from '../state/engine'

interface Entry {
  readonly image: HTMLImageElement
  isReady: boolean
  /** When it may be asked for again after a failure, and when it was last painted; ms. */
  retryAt?: number
  usedAt: number
}

const retryDelay = 5000
const entries = new Map<string, Entry>()

/** The picture, once it is there. Pictures of other sites are asked for in a way that leaves the chart readable. */
export function pictureAt(address: string, isForeign = false): HTMLImageElement | undefined {
  const now = performance.now()
  const known = entries.get(address)
  if (known && !(known.retryAt && now >= known.retryAt)) {
    known.usedAt = now
    return known.isReady ? known.image : undefined
  }
  const image = new Image()
  const entry: Entry = { image, isReady: false, usedAt: now }
  entries.set(address, entry)
  if (isForeign) image.crossOrigin = 'anonymous'
  image.onload = () => {
    entry.isReady = true
    engine.need_refresh = true
  }
  image.onerror = () => {
    entry.retryAt = performance.now() + retryDelay
  }
  image.src = address
  return undefined
}
