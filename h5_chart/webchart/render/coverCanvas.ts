/**
 * Sizes and clears the cover canvas of a chart. This canvas lies over all panels, so that the crosshair and other marks
 * can be painted without a redraw of the panels.
 */
import { webchartGetPixelRatio, webchartSetCanvasPixelRatio } from '../state/canvas'
import { engine } from '../state/engine'
import type { _PanelParam } from '../state/records'

export interface CoverCanvas {
  readonly ctx: CanvasRenderingContext2D
  /** Size in layout pixels. */
  readonly width: number
  readonly height: number
}

export { webchartSetCanvasPixelRatio as setCanvasWidthAndHeight }

/** Clears the cover canvas of a main panel, and returns it. */
export function clearCoverCanvas(mainPanel: _PanelParam): CoverCanvas | undefined {
  const canvas = mainPanel.parentBoxCoverCanvas
  const ctx = canvas?.getContext('2d')
  if (!canvas || !ctx) return undefined
  const pixelRatio = Math.max(webchartGetPixelRatio(ctx), 1)
  // The display canvas covers the same area. Its size is copied, because to read a size from the page would slow down
  // every touch move.
  const source = engine._displayCanvas
  const size = source ? { width: source.width / pixelRatio, height: source.height / pixelRatio } : undefined
  webchartSetCanvasPixelRatio(canvas, size)
  const coverCanvas = { ctx, width: canvas.width / pixelRatio, height: canvas.height / pixelRatio }
  ctx.clearRect(0, 0, coverCanvas.width, coverCanvas.height)
  return coverCanvas
}
