/**
 * Aligns straight lines with the pixels of the screen. The lines are sharp at every pixel ratio, and move with the
 * chart by whole device pixels. Used for the grid, crosshair, price lines, bars and drawings.
 */
import { webchartGetPixelRatio } from '../state/canvas'

interface CrispPen {
  readonly lineWidth: number
  /** Returns where to paint the centre of a line near `coordinate`, so that the line covers whole device pixels. */
  lineCentre(coordinate: number): number
  /** Returns the nearest border between two device pixels. */
  snapToPixel(coordinate: number): number
}

export function crispPen(ctx: CanvasRenderingContext2D, lineWidth: number): CrispPen {
  const ratio = Math.max(webchartGetPixelRatio(ctx), 1)
  const linePixels = Math.max(Math.round(lineWidth * ratio), 1)
  return {
    // Lines that are thinner than a device pixel keep their width. They look lighter, and still cover only one row of
    // pixels.
    lineWidth: lineWidth * ratio < 1 ? lineWidth : linePixels / ratio,
    lineCentre: (coordinate) => (Math.round(coordinate * ratio - linePixels / 2) + linePixels / 2) / ratio,
    snapToPixel: (coordinate) => Math.round(coordinate * ratio) / ratio,
  }
}
