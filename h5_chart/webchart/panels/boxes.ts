/** Adds panels to the page. Each main panel gets a box in the chart container, which also contains its sub-panels. */
import { webChart_ChangePanelSize } from '../axes/viewport'
import { webchartSetCanvasPixelRatio } from '../state/canvas'
import { engine, parentBoxInfoMap, webChartPanelArray } from '../state/engine'
import { getwebchartCurrentStockMainPanel, stackedPanelsOf } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { noDataType, webChartPanelType } from '../vocabulary/enumerations'
import { webchart_getkLineWidth_by_rateLevel } from '../vocabulary/zoomLevels'
import { addResetButton, createChartOperateEle } from './boxControls'
import { makeElement } from './elements'
import { webChart_initPanelParamConfig } from './panelParam'
import { set_webchartBackground_logoColor_textColor } from './theme'

/**
 * Creates and registers a panel. A new main panel becomes the current chart. A panel with `belong` is added to the box
 * of that main panel. The caller then has to add it to the main panel's `child` list, and to lay out the chart again.
 */
export function webChart_CreatePanelParam(name: string, data: Partial<_PanelParam> = {}): _PanelParam {
  const panel = webChart_initPanelParamConfig(name, data)
  const { wItem, wItemRect } = webchart_getkLineWidth_by_rateLevel(panel.rateLevel)
  const canvas = makeElement('canvas', 'web-chart-canvas')
  const canvasWrap = makeElement('div', 'web-chart-canvas-item-wrap')
  for (const element of [canvas, canvasWrap]) element.dataset.key = name
  canvasWrap.append(canvas)
  Object.assign(panel, { wItem, wItemRect, canvasWrap, offscreenCanvas: canvas })
  webChartPanelArray.push(panel)
  addResetButton(panel)

  if (panel.panel_type === webChartPanelType.main) {
    addChartBox(name, panel, (data as { order?: number }).order)
  } else {
    parentBoxInfoMap[panel.belong].el.append(canvasWrap)
    webchartSetCanvasPixelRatio(canvas)
  }
  set_webchartBackground_logoColor_textColor(panel)
  return panel
}

let hasPaintedCandles = false

/**
 * Fits the display canvas, which covers the charts, to the size of the front chart. Does nothing before the first
 * candles are painted, because allocating memory for the canvas would delay them.
 */
export function resizeDisplayCanvas(): void {
  const mainPanel = getwebchartCurrentStockMainPanel()
  if (!hasPaintedCandles || !engine._displayCanvas || !mainPanel) return
  const height = stackedPanelsOf(mainPanel).reduce((sum, panel) => sum + panel.height, 0)
  webchartSetCanvasPixelRatio(engine._displayCanvas, { width: mainPanel.width, height })
}

async function resizeAfterFirstPaint(): Promise<void> {
  // What is painted for one frame is on the screen when the next one begins.
  const waitForNextFrame = () => new Promise(requestAnimationFrame)
  await waitForNextFrame()
  await waitForNextFrame()
  hasPaintedCandles = true
  resizeDisplayCanvas()
}

function addChartBox(name: string, panel: _PanelParam, boxOrder?: number): void {
  const otherBoxes = Object.values(parentBoxInfoMap)
  for (const otherBox of otherBoxes) otherBox.el.classList.remove('active')

  const box = makeElement('div', 'web-chart-box active')
  const coverCanvas = makeElement('canvas', 'web-chart-box-cover')
  box.dataset.name = name
  panel.canvasWrap.classList.add('is-main-panel')
  panel.parentBoxCoverCanvas = coverCanvas
  box.append(coverCanvas, panel.canvasWrap)
  engine._parentDiv?.append(box)

  const zIndex = Math.max(0, ...otherBoxes.map((otherBox) => otherBox.zIndex)) + 1
  parentBoxInfoMap[name] = { el: box, order: boxOrder, zIndex, panelName: name, noDataType: noDataType.none }
  createChartOperateEle(box, panel)
  if (!hasPaintedCandles) resizeAfterFirstPaint()
  const { offsetWidth = 0, offsetHeight = 0 } = engine._displayCanvas ?? {}
  webChart_ChangePanelSize(panel, 0, 0, offsetWidth, offsetHeight)
}

/** Sets the `order` of these main panels' boxes to 1, 2, … */
export function webChart_UpdatePanelOrder(names: readonly string[]): void {
  names.forEach((name, i) => {
    if (parentBoxInfoMap[name]) parentBoxInfoMap[name].order = i + 1
  })
}

/** Position of the last box that `calcInitialRect` has placed. */
const initialPosition = { left: 0, top: 0 }

/**
 * Sets the initial position and size of a box. A single box fills the container, further boxes are smaller and
 * staggered.
 */
export function calcInitialRect(box: HTMLElement): void {
  const { offsetWidth: fullWidth = 0, offsetHeight: fullHeight = 0 } = engine._parentDiv ?? {}
  const isOnlyBox = webChartPanelArray.length === 1
  // The space around a box is the same in both directions.
  const freeSpace = isOnlyBox ? 0 : 0.3 * fullHeight
  const height = fullHeight - freeSpace
  const width = fullWidth - freeSpace
  initialPosition.left += 30
  initialPosition.top += 30
  const fitsInContainer = initialPosition.left + width <= fullWidth && initialPosition.top + height <= fullHeight
  if (isOnlyBox || !fitsInContainer) Object.assign(initialPosition, { left: 0, top: 0 })
  const { left, top } = initialPosition
  Object.assign(box.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` })
}
