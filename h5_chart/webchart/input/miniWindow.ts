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
  const ctx = canvas?.getContext('2d')
  const element = canvas?.parentElement
  if (!ctx || !element || !engine._displayCanvas) return
  placeOppositeFinger(element, touch, panel)

  // Positions on the display canvas. The canvas of the panel begins at the corner of the panel.
  const left = touch.offsetX - size / 2
  // Only the top is limited. At the left edge, the window shows empty space, and the finger stays in its middle.
  const top = Math.max(touch.offsetY - size / 2, 0)
  ctx.clearRect(0, 0, size, size)
  copyPart(ctx, panel.offscreenCanvas, left - panel.x, top - panel.y)
  copyPart(ctx, engine._displayCanvas, left, top)
}

function placeOppositeFinger({ style }: HTMLElement, { offsetX }: PointerPosition, panel: _PanelParam): void {
  const axisWidth = panel.y_axis.width
  const isFingerLeft = offsetX < (panel.width - axisWidth) / 2
  style.left = isFingerLeft ? 'auto' : '4px'
  style.right = isFingerLeft ? `${axisWidth + 4}px` : 'auto'
}

/** Paints a part of a canvas into the mini window. `left` and `top` are in CSS pixels. */
function copyPart(ctx: CanvasRenderingContext2D, source: HTMLCanvasElement, left: number, top: number): void {
  const pixelRatio = ctx.canvas.width / size
  const sourceSize = size * pixelRatio
  // The source is measured in device pixels. The target is in CSS pixels, because its context is scaled.
  ctx.drawImage(source, left * pixelRatio, top * pixelRatio, sourceSize, sourceSize, 0, 0, size, size)
}

export function closeMiniWindow(): void {
  clearTimeout(openTimer)
  canvas?.parentElement?.remove()
  // Frees the memory of the canvas. iPhones would otherwise still count it after the removal.
  if (canvas) canvas.width = 0
  canvas = null
}
