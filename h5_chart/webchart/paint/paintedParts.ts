/**
 * What has to be seen of a selected drawing: its handles, and the boxes with its words. Only its paint knows where they stand;
 * it tells them here while somebody asks. In the pixels of the panel.
 */
import type { HitRect } from './hit'

let asked: HitRect[] | undefined

export function noteShown(part: HitRect): void {
  asked?.push(part)
}

/** What `paint` shows, the small parts first. */
export function partsShownBy(paint: () => void): HitRect[] {
  const parts: HitRect[] = []
  asked = parts
  paint()
  asked = undefined
  return parts.sort((a, b) => a.width * a.height - b.width * b.height)
}
