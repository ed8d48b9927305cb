/** A small window in a corner of the chart that shows what the finger hides while it holds a drawing. */
import { webchartSetCanvasPixelRatio } from '../state/canvas'
import { engine } from '../state/engine'
import type { _PanelParam, PointerPlace } from '../state/records'

/** A tap is over before the window opens. */
const opensAfter = 50
/** px of the chart that it shows each way; the style sheet gives the window this room. */
const size = 76

let timer: ReturnType<typeof setTimeout> | undefined
let canvas: HTMLCanvasElement | null = null
let finger: PointerPlace

export function createMiniWindow(touch: PointerPlace, panel: _PanelParam): void {
  closeMiniWindow()
  finger = touch
  timer = setTimeout(() => {
    const element = document.createElement('div')
    element.className = 'mini-window'
    canvas = document.createElement('canvas')
    webchartSetCanvasPixelRatio(canvas, { width: size, height: size })
    element.append(canvas)
    engine._parentDiv?.append(element)
    updateMiniWindow(finger, panel)
  }, opensAfter)
}

/** Moves the window out of the finger's way and shows what lies under it: the chart, and the held drawing over it. */
export function updateMiniWindow(touch: PointerPlace, panel: _PanelParam): void {
  finger = touch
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
  const ratio = ctx.canvas.width / size
  const copy = (from: HTMLCanvasElement, left: number, top: number) =>
    ctx.drawImage(from, left * ratio, top * ratio, size * ratio, size * ratio, 0, 0, size, size)
  ctx.clearRect(0, 0, size, size)
  copy(panel.offscreenCanvas, x - panel.x, y - panel.y)
  copy(_displayCanvas, x, y)
}

export function closeMiniWindow(): void {
  clearTimeout(timer)
  canvas?.parentElement?.remove()
  // iPhones would count its memory on.
  if (canvas) canvas.width = 0
  canvas = null
}
