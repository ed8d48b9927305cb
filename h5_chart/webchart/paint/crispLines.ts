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

/** Adds a vertical line to the current path, from the top edge of the canvas to `bottom`. */
export function traceVertical(ctx: CanvasRenderingContext2D, pen: CrispPen, x: number, bottom: number): void {
  const centre = pen.lineCentre(x)
  ctx.moveTo(centre, 0)
  ctx.lineTo(centre, bottom)
}

/** Adds a horizontal line to the current path, from the left edge of the canvas to `right`. */
export function traceHorizontal(ctx: CanvasRenderingContext2D, pen: CrispPen, y: number, right: number): void {
  const centre = pen.lineCentre(y)
  ctx.moveTo(0, centre)
  ctx.lineTo(right, centre)
}

export function crispPen(ctx: CanvasRenderingContext2D, lineWidth: number): CrispPen {
  const pixelRatio = Math.max(webchartGetPixelRatio(ctx), 1)
  // How many rows of device pixels the line covers.
  const lineDevicePixels = Math.max(Math.round(lineWidth * pixelRatio), 1)
  return {
    // Lines that are thinner than a device pixel keep their width, and look lighter.
    lineWidth: lineWidth * pixelRatio < 1 ? lineWidth : lineDevicePixels / pixelRatio,
    lineCentre: (coordinate) => {
      // In device pixels. The edge of the line is between two pixels.
      const edge = Math.round(coordinate * pixelRatio - lineDevicePixels / 2)
      return (edge + lineDevicePixels / 2) / pixelRatio
    },
    snapToPixel: (coordinate) => Math.round(coordinate * pixelRatio) / pixelRatio,
  }
}
