/** The chart in a new size: after the container has changed, and in full screen. */
import { webChartUnselectedAll } from '../objects/selection'
import { buttonGap } from '../render/boxButtons'
import { webChart_clearCrossLine } from '../render/crosshair'
import { webChart_refresh_now } from '../render/frameLoop'
import { engine, parentBoxInfoMap } from '../state/engine'
import { getwebchartCurrentStockMainPanel, webChart_GetPanelParamByName } from '../state/lookups'
import { services } from '../state/services'
import { drawOverType, type FullScreenMode, fullScreenMode } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { sizeDisplayCanvas } from './boxes'
import { putToolAway } from './currentTool'
import { webChart_LayoutPanel } from './layout'

/** Lays out and redraws every chart for the container's new size. */
export function BecauseCanvasElementSizeChange(): void {
  const boxes = Object.values(parentBoxInfoMap)
  for (const { panelName } of boxes) {
    const mainPanel = webChart_GetPanelParamByName(panelName)
    if (mainPanel) webChart_LayoutPanel(mainPanel, true)
  }
  sizeDisplayCanvas()
  webChart_refresh_now()
  if (boxes.length > 0) page.webchart_resize_setPannelListLine?.(true)
}

/** Under the finger that holds it, a drawing would jump to another price and time when the chart gets another size. */
export function letDrawingGo(): void {
  services.letDrawingGo()
  webChartUnselectedAll()
}

/** Shows the chart in full screen or in the page. The change of the container's size then brings the new layout. */
export function webChart_ToggleFullScreen(mode: FullScreenMode): void {
  engine._chartFullScreen = mode
  const container = engine._parentDiv
  container?.classList.remove('chart-full', 'chart-full-v', 'chart-full-h')
  const mainPanel = getwebchartCurrentStockMainPanel()
  webChart_clearCrossLine(mainPanel)
  // In the small view nothing tells of a tool in hand, and a thumb that scrolls the page would draw.
  if (mode === fullScreenMode.NONE) putToolAway(drawOverType.OTHER)
  else letDrawingGo()
  services.hideIntroduce()
  if (mode === fullScreenMode.NONE || !container) return

  container.classList.add('chart-full')
  container.style.height = '100%'
  const isLandscape = mode === fullScreenMode.HORIZONTAL
  container.classList.add(isLandscape ? 'chart-full-h' : 'chart-full-v')
  // A page that starts in full screen has no chart yet; its button finds its own place.
  if (!mainPanel) return
  const turnButton = parentBoxInfoMap[mainPanel.name].el.querySelector<HTMLElement>('.toggle-full')
  if (turnButton) turnButton.style.right = isLandscape ? `${mainPanel.y_axis.width + buttonGap}px` : '16px'
}
