/** Starts the engine on the page's chart container, once the app has put that on the page. */
import { leaveTool } from '../panels/currentTool'
import { webChart_clearCrossLine } from '../render/crosshair'
import { engine, webChartPanelArray } from '../state/engine'
import { webChartPanelType } from '../vocabulary/enumerations'
import './shiftKey'
import { MouseEventHandler } from './touch'

export function webChart_init(): void {
  webChartInit()
}

export function webChartInit(): void {
  const container = document.getElementById('web-chart-container')
  if (!container) throw new Error('The page has no element "web-chart-container" for the chart.')
  container.style.height = `${engine.webChart_mainPanelH}px`

  const canvas = document.createElement('canvas')
  canvas.id = 'display_c'
  canvas.className = 'web-chart-canvas display'
  canvas.style.zIndex = '10'
  // It gets a size after the first candles: memory for a whole screen would hold them up.
  canvas.width = 0
  canvas.height = 0
  container.append(canvas)
  Object.assign(engine, { _parentDiv: container, _displayCanvas: canvas, _displayCtx: canvas.getContext('2d') })

  window.addEventListener('click', (event) => {
    // The path is that of the tap: a button may have left the page since.
    if (!event.composedPath().includes(container)) leaveChart()
  })
  new MouseEventHandler(canvas)
}

function leaveChart(): void {
  const mainPanel = webChartPanelArray.find((panel) => panel.panel_type === webChartPanelType.main)
  if (mainPanel) webChart_clearCrossLine(mainPanel)
  leaveTool()
}

export function getCookieValue(name: string): string | null {
  const start = `${name}=`
  const pair = document.cookie.split('; ').find((text) => text.startsWith(start) && text.length > start.length)
  return pair ? pair.slice(start.length) : null
}
