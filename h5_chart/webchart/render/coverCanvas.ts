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

/** Sets the resolution of a canvas to match its size on the page. */
export function setCanvasWidthAndHeight(canvas: HTMLCanvasElement): void {
  webchartSetCanvasPixelRatio(canvas)
}

/**
 * Clears the cover canvas of a main panel, and returns it. Its size is copied from the display canvas, which covers the
 * same area: reading the size from the page would slow down every touch move.
 */
export function clearCoverCanvas(mainPanel: _PanelParam): CoverCanvas | undefined {
  const canvas = mainPanel.parentBoxCoverCanvas
  const ctx = canvas?.getContext('2d')
  if (!canvas || !ctx) return undefined
  const pixelRatio = Math.max(webchartGetPixelRatio(ctx), 1)
  const displayCanvas = engine._displayCanvas
  const displayWidth = (displayCanvas?.width ?? 0) / pixelRatio
  const displayHeight = (displayCanvas?.height ?? 0) / pixelRatio
  webchartSetCanvasPixelRatio(canvas, { width: displayWidth, height: displayHeight })
  const width = canvas.width / pixelRatio
  const height = canvas.height / pixelRatio
  ctx.clearRect(0, 0, width, height)
  return { ctx, width, height }
}
