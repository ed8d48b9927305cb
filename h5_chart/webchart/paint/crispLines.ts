/**
 * Straight lines that cover whole device pixels: sharp at every pixel ratio, and moving with the chart by the smallest step
 * that the screen can show.
 */
import { webchartGetPixelRatio } from '../state/canvas'

interface CrispPen {
  readonly lineWidth: number
  /** The centre of a line that stands at a coordinate. */
  at(coordinate: number): number
  /** The nearest border between two device pixels. */
  snap(coordinate: number): number
}

export function crispPen(ctx: CanvasRenderingContext2D, lineWidth: number): CrispPen {
  const ratio = Math.max(webchartGetPixelRatio(ctx), 1)
  const pixels = Math.max(Math.round(lineWidth * ratio), 1)
  return {
    // A line thinner than a pixel keeps its width: it looks lighter, and still touches one row of pixels only.
    lineWidth: lineWidth * ratio < 1 ? lineWidth : pixels / ratio,
    at: (coordinate) => (Math.round(coordinate * ratio - pixels / 2) + pixels / 2) / ratio,
    snap: (coordinate) => Math.round(coordinate * ratio) / ratio,
  }
}
