/**
 * Finds the positions of a selected drawing's handles and text boxes, so that these can be kept visible. Only the
 * functions that paint them know the positions, and report them here. Positions are in panel pixels.
 */
import type { HitRect } from './hit'

let reportedParts: HitRect[] | undefined

/** Call when a handle or a text box is painted, so that `collectPaintedParts` can return its position. */
export function reportPaintedPart(part: HitRect): void {
  reportedParts?.push(part)
}

/** Calls `paint` and returns the parts that are painted, the smallest first. */
export function collectPaintedParts(paint: () => void): HitRect[] {
  const parts: HitRect[] = []
  reportedParts = parts
  paint()
  reportedParts = undefined
  return parts.sort((a, b) => a.width * a.height - b.width * b.height)
}
