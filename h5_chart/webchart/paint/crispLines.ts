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
  const pixelRatio = Math.max(webchartGetPixelRatio(ctx), 1)
  const lineDevicePixels = Math.max(Math.round(lineWidth * pixelRatio), 1)
  return {
    // Lines that are thinner than a device pixel keep their width. They look lighter, and still cover only one row of
    // pixels.
    lineWidth: lineWidth * pixelRatio < 1 ? lineWidth : lineDevicePixels / pixelRatio,
    // Rounds the position of the line's edge to a whole device pixel, and returns from there to the centre.
    lineCentre: (coordinate) =>
      (Math.round(coordinate * pixelRatio - lineDevicePixels / 2) + lineDevicePixels / 2) / pixelRatio,
    snapToPixel: (coordinate) => Math.round(coordinate * pixelRatio) / pixelRatio,
  }
}
