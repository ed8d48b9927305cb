/** The canvas over a whole chart, for what must not redraw it: crosshair, tips and the jump flash. */
import { webchartGetPixelRatio, webchartSetCanvasPixelRatio } from '../state/canvas'
import { engine } from '../state/engine'
import type { _PanelParam } from '../state/records'

export interface Cover {
  readonly ctx: CanvasRenderingContext2D
  /** In layout pixels. */
  readonly width: number
  readonly height: number
}

/** Sizes a canvas to the room that the page gives it. */
export function setCanvasWidthAndHeight(canvas: HTMLCanvasElement): void {
  webchartSetCanvasPixelRatio(canvas)
}

/**
 * The cover of a main panel, empty and sized. It covers the chart container as the display canvas does, and takes its size
 * from there: a finger's move must not make the page measure anything.
 */
export function clearedCover(mainPanel: _PanelParam): Cover | undefined {
  const canvas = mainPanel.parentBoxCoverCanvas
  const ctx = canvas?.getContext('2d')
  if (!canvas || !ctx) return undefined
  const ratio = Math.max(webchartGetPixelRatio(ctx), 1)
  const model = engine._displayCanvas
  webchartSetCanvasPixelRatio(canvas, model ? { width: model.width / ratio, height: model.height / ratio } : {})
  const [width, height] = [canvas.width / ratio, canvas.height / ratio]
  ctx.clearRect(0, 0, width, height)
  return { ctx, width, height }
}
