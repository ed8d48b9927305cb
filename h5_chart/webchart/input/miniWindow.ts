/** The mini window shows the part of the chart that the finger hides while it drags a drawing. */
import { webchartSetCanvasPixelRatio } from '../state/canvas'
import { engine } from '../state/engine'
import type { _PanelParam, PointerPosition } from '../state/records'

/**
 * The mini window, which shows the chart under the finger, opens after this delay, so that a quick tap doesn't open it.
 */
const openDelayMs = 50
/** Width and height of the mini window's content, px. The style sheet must have the same size. */
const size = 76

let openTimer: ReturnType<typeof setTimeout> | undefined
let canvas: HTMLCanvasElement | null = null
let fingerPosition: PointerPosition

export function createMiniWindow(touch: PointerPosition, panel: _PanelParam): void {
  closeMiniWindow()
  fingerPosition = touch
  openTimer = setTimeout(() => {
    const element = document.createElement('div')
    element.className = 'mini-window'
    canvas = document.createElement('canvas')
    webchartSetCanvasPixelRatio(canvas, { width: size, height: size })
    element.append(canvas)
    engine._parentDiv?.append(element)
    updateMiniWindow(fingerPosition, panel)
  }, openDelayMs)
}

/**
 * Moves the mini window to the side of the chart opposite the finger, and paints the chart and the
 * dragged drawing into it.
 */
export function updateMiniWindow(touch: PointerPosition, panel: _PanelParam): void {
  fingerPosition = touch
  const { offsetX, offsetY } = touch
  const { _displayCanvas } = engine
  const ctx = canvas?.getContext('2d')
  const style = canvas?.parentElement?.style
  if (!ctx || !style || !_displayCanvas) return
  const axisWidth = panel.y_axis.width
  const isLeft = offsetX < (panel.width - axisWidth) / 2
  style.left = isLeft ? 'auto' : '4px'
  style.right = isLeft ? `${axisWidth + 4}px` : 'auto'

  const x = offsetX - size / 2
  const y = Math.max(offsetY - size / 2, 0)
  const pixelRatio = ctx.canvas.width / size
  const copyPart = (source: HTMLCanvasElement, left: number, top: number) =>
    ctx.drawImage(source, left * pixelRatio, top * pixelRatio, size * pixelRatio, size * pixelRatio, 0, 0, size, size)
  ctx.clearRect(0, 0, size, size)
  copyPart(panel.offscreenCanvas, x - panel.x, y - panel.y)
  copyPart(_displayCanvas, x, y)
}

export function closeMiniWindow(): void {
  clearTimeout(openTimer)
  canvas?.parentElement?.remove()
  // Frees the memory of the canvas. iPhones would otherwise still count it after the removal.
  if (canvas) canvas.width = 0
  canvas = null
}
