/** Sizes canvases in device pixels, so that lines are sharp. Painting code still works in CSS pixels. */
import { engine } from './engine'

export function webchartGetPixelRatio(context: CanvasRenderingContext2D & { backingStorePixelRatio?: number }): number {
  return (window.devicePixelRatio || 1) / (context.backingStorePixelRatio || 1)
}

/** Resizes a canvas. Does nothing if the size is the same, because resizing clears the canvas. */
export function webchartSetCanvasPixelRatio(
  canvas: HTMLCanvasElement,
  size: { width?: number; height?: number } = {},
): void {
  const context = canvas.getContext('2d')
  if (!context) return
  const ratio = Math.max(webchartGetPixelRatio(context), 1)
  const width = Math.round((size.width || canvas.offsetWidth) * ratio)
  const height = Math.round((size.height || canvas.offsetHeight) * ratio)
  if (canvas.width === width && canvas.height === height) return
  canvas.width = width
  canvas.height = height
  // A new size resets the scale of the context.
  context.scale(ratio, ratio)
}

/** Clears the display canvas, which covers all panels and shows drawings in progress. */
export function clearDisplayCanvas(): void {
  const { _displayCanvas, _displayCtx } = engine
  if (_displayCanvas) _displayCtx?.clearRect(0, 0, _displayCanvas.width, _displayCanvas.height)
}
