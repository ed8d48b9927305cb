/** Starts the engine in the page's chart container. The page calls `webChart_init` once the container exists. */
import { deactivateDrawingTool } from '../panels/currentTool'
import { webChart_clearCrossLine } from '../render/crosshair'
import { engine, webChartPanelArray } from '../state/engine'
import { webChartPanelType } from '../vocabulary/enumerations'
import './shiftKey'
import { MouseEventHandler } from './touch'

export const webChart_init = (): void => webChartInit()

export function webChartInit(): void {
  const container = document.getElementById('web-chart-container')
  if (!container) throw new Error('The page has no element "web-chart-container" for the chart.')
  container.style.height = `${engine.webChart_mainPanelH}px`

  const canvas = document.createElement('canvas')
  canvas.id = 'display_c'
  canvas.className = 'web-chart-canvas display'
  canvas.style.zIndex = '10'
  // The canvas gets a size after the first candles, because allocating memory for a whole screen would delay them.
  canvas.width = 0
  canvas.height = 0
  container.append(canvas)
  Object.assign(engine, { _parentDiv: container, _displayCanvas: canvas, _displayCtx: canvas.getContext('2d') })

  window.addEventListener('click', (event) => {
    // `composedPath` includes the container even if the tapped chart button was removed by its own click handler.
    if (!event.composedPath().includes(container)) hideCrosshairAndTool()
  })
  new MouseEventHandler(canvas)
}

function hideCrosshairAndTool(): void {
  const mainPanel = webChartPanelArray.find((panel) => panel.panel_type === webChartPanelType.main)
  if (mainPanel) webChart_clearCrossLine(mainPanel)
  deactivateDrawingTool()
}

export function getCookieValue(name: string): string | null {
  const prefix = `${name}=`
  const pair = document.cookie.split('; ').find((text) => text.startsWith(prefix) && text.length > prefix.length)
  return pair ? pair.slice(prefix.length) : null
}
