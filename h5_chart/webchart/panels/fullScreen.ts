/** Switches full screen on and off, and lays out the charts when the size of their container changes. */
import { webChartUnselectedAll } from '../objects/selection'
import { buttonGap } from '../render/boxButtons'
import { webChart_clearCrossLine } from '../render/crosshair'
import { webChart_refresh_now } from '../render/frameLoop'
import { engine, parentBoxInfoMap } from '../state/engine'
import { getwebchartCurrentStockMainPanel, webChart_GetPanelParamByName } from '../state/lookups'
import { services } from '../state/services'
import { drawOverType, type FullScreenMode, fullScreenMode } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { resizeDisplayCanvas } from './boxes'
import { deactivateTool } from './currentTool'
import { webChart_LayoutPanel } from './layout'

/** Lays out and repaints all charts after the size of the container has changed. */
export function BecauseCanvasElementSizeChange(): void {
  const boxes = Object.values(parentBoxInfoMap)
  for (const { panelName } of boxes) {
    const mainPanel = webChart_GetPanelParamByName(panelName)
    if (mainPanel) webChart_LayoutPanel(mainPanel, true)
  }
  resizeDisplayCanvas()
  webChart_refresh_now()
  if (boxes.length > 0) page.webchart_resize_setPannelListLine?.(true)
}

/**
 * Cancels the drag of a drawing, and clears the selection. Call before a chart changes its size: the dragged drawing
 * would otherwise jump to another price and time.
 */
export function cancelDragAndUnselect(): void {
  services.cancelDrawingDrag()
  webChartUnselectedAll()
}

/** Switches full screen on or off. The chart is laid out when the container has its new size. */
export function webChart_ToggleFullScreen(mode: FullScreenMode): void {
  engine._chartFullScreen = mode
  const container = engine._parentDiv
  container?.classList.remove('chart-full', 'chart-full-v', 'chart-full-h')
  const mainPanel = getwebchartCurrentStockMainPanel()
  webChart_clearCrossLine(mainPanel)
  services.hideIntroduce()
  if (mode === fullScreenMode.NONE) {
    // Outside full screen, nothing shows that a drawing tool is active, and a thumb that scrolls the page would draw.
    deactivateTool(drawOverType.OTHER)
    return
  }
  cancelDragAndUnselect()
  if (!container) return

  // `webChart_LayoutPanel` sets another height outside full screen.
  container.classList.add('chart-full')
  container.style.height = '100%'
  const isLandscape = mode === fullScreenMode.HORIZONTAL
  container.classList.add(isLandscape ? 'chart-full-h' : 'chart-full-v')
  // A page that starts in full screen has no chart yet. The position of its button is set when the chart is created.
  if (!mainPanel) return
  const rotateButton = parentBoxInfoMap[mainPanel.name].el.querySelector<HTMLElement>('.toggle-full')
  if (rotateButton) rotateButton.style.right = isLandscape ? `${mainPanel.y_axis.width + buttonGap}px` : '16px'
}
