/** Puts panels on the page: each main panel gets a box in the chart container, which also holds the panels below it. */
import { webChart_ChangePanelSize } from '../axes/viewport'
import { webchartSetCanvasPixelRatio } from '../state/canvas'
import { engine, parentBoxInfoMap, webChartPanelArray } from '../state/engine'
import { getwebchartCurrentStockMainPanel, stackOf } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { noDataType, webChartPanelType } from '../vocabulary/enumerations'
import { webchart_getkLineWidth_by_rateLevel } from '../vocabulary/zoomLevels'
import { addResetButton, createChartOperateEle } from './boxControls'
import { makeElement } from './elements'
import { webChart_initPanelParamConfig } from './panelParam'
import { set_webchartBackground_logoColor_textColor } from './theme'

/**
 * Creates and registers a panel. A new main panel becomes the current chart. A panel with `belong` goes into that main
 * panel's box; the caller puts it into the main panel's `child` list and lays the chart out again.
 */
export function webChart_CreatePanelParam(name: string, data: Partial<_PanelParam> = {}): _PanelParam {
  const panel = webChart_initPanelParamConfig(name, data)
  const { wItem, wItemRect } = webchart_getkLineWidth_by_rateLevel(panel.rateLevel)
  const canvas = makeElement('canvas', 'web-chart-canvas')
  const wrap = makeElement('div', 'web-chart-canvas-item-wrap')
  for (const element of [canvas, wrap]) element.dataset.key = name
  wrap.append(canvas)
  Object.assign(panel, { wItem, wItemRect, canvasWrap: wrap, offscreenCanvas: canvas })
  webChartPanelArray.push(panel)
  addResetButton(panel)

  if (panel.panel_type === webChartPanelType.main) {
    addBox(name, panel, (data as { order?: number }).order)
  } else {
    parentBoxInfoMap[panel.belong].el.append(wrap)
    webchartSetCanvasPixelRatio(canvas)
  }
  set_webchartBackground_logoColor_textColor(panel)
  return panel
}

/** Whether the first candles are on the screen. */
let isShown = false

/**
 * The canvas over the charts needs as much memory as they do: it gets a size after the first candles. It covers the
 * container, which the front chart fills, so its size needs no measuring.
 */
export function sizeDisplayCanvas(): void {
  const chart = getwebchartCurrentStockMainPanel()
  if (!isShown || !engine._displayCanvas || !chart) return
  const height = stackOf(chart).reduce((sum, panel) => sum + panel.height, 0)
  webchartSetCanvasPixelRatio(engine._displayCanvas, { width: chart.width, height })
}

async function awaitCandles(): Promise<void> {
  const nextFrame = () => new Promise(requestAnimationFrame)
  await nextFrame()
  await nextFrame()
  isShown = true
  sizeDisplayCanvas()
}

function addBox(name: string, panel: _PanelParam, order?: number): void {
  const others = Object.values(parentBoxInfoMap)
  for (const other of others) other.el.classList.remove('active')

  const box = makeElement('div', 'web-chart-box active')
  const cover = makeElement('canvas', 'web-chart-box-cover')
  box.dataset.name = name
  panel.canvasWrap.classList.add('is-main-panel')
  panel.parentBoxCoverCanvas = cover
  box.append(cover, panel.canvasWrap)
  engine._parentDiv?.append(box)

  const zIndex = Math.max(0, ...others.map((other) => other.zIndex)) + 1
  parentBoxInfoMap[name] = { el: box, order, zIndex, panelName: name, noDataType: noDataType.none }
  createChartOperateEle(box, panel)
  if (!isShown) awaitCandles()
  webChart_ChangePanelSize(
    panel,
    0,
    0,
    engine._displayCanvas?.offsetWidth ?? 0,
    engine._displayCanvas?.offsetHeight ?? 0,
  )
}

/** Numbers the boxes of these main panels 1, 2, … */
export function webChart_UpdatePanelOrder(names: readonly string[]): void {
  names.forEach((name, i) => {
    if (parentBoxInfoMap[name]) parentBoxInfoMap[name].order = i + 1
  })
}

/** Where the last tiled box was put. */
const initialPosition = { left: 0, top: 0 }

/** Places a box for several charts side by side: one fills the container, more are staggered. */
export function calcInitialRect(box: HTMLElement): void {
  const { offsetWidth: fullWidth = 0, offsetHeight: fullHeight = 0 } = engine._parentDiv ?? {}
  let [width, height] = [fullWidth, fullHeight]
  if (webChartPanelArray.length === 1) {
    Object.assign(initialPosition, { left: 0, top: 0 })
  } else {
    height = 0.7 * fullHeight
    width = fullWidth - 0.3 * fullHeight
    initialPosition.left += 30
    initialPosition.top += 30
    const fits = initialPosition.left + width <= fullWidth && initialPosition.top + height <= fullHeight
    if (!fits) Object.assign(initialPosition, { left: 0, top: 0 })
  }
  const { left, top } = initialPosition
  Object.assign(box.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` })
}
