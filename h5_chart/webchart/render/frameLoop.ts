/**
 * Redraws charts. Most of the engine only sets `engine.need_refresh`: the frame loop then redraws the current chart, at
 * most every 25 ms. Code that can't wait calls `webChart_refresh_now`.
 */
import { engine, webChartPanelArray } from '../state/engine'
import { getwebchartCurrentStockMainPanel, webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { services } from '../state/services'
import { page } from '../vocabulary/page'
import { refreshCrosshair } from './crosshair'
import { paintDrawingInProgress } from './displayCanvas'
import { webChart_RedrawPanel } from './panelRedraw'

const minRedrawIntervalMs = 25
let lastTimestamp = 0

/**
 * Redraws the current chart if necessary. Called with each frame. An error during a redraw is reported like any other
 * error, and doesn't stop the loop.
 */
export function drawAnimation(timestamp: number): void {
  try {
    if (timestamp - lastTimestamp < minRedrawIntervalMs) return
    lastTimestamp = timestamp
    const isScrolling = engine.is_mouse_draging && !engine._curEditDrawObj
    if (!isScrolling && !engine.need_refresh) return
    // Cleared before the redraw, so that a request during the redraw causes another one.
    engine.need_refresh = false
    webChartRefreshPanelAndChild(getwebchartCurrentStockMainPanel())
  } finally {
    requestAnimationFrame(drawAnimation)
    page.webchartEmojiGifRender?.()
  }
}

/** Immediately redraws the chart that `panel` belongs to, or all charts if no panel is given. */
export function webChart_refresh_now(panel?: _PanelParam): void {
  if (panel) webChartRefreshPanelAndChild(panel)
  else webChartRefreshAll()
}

export const webChartRefreshAll = (): void => redraw(webChartPanelArray)

export function webChartRefreshPanelAndChild(panel: _PanelParam | null | undefined): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (mainPanel) redraw([mainPanel, ...mainPanel.child])
}

/** Redraws the panels, then updates the crosshair and the drawing in progress, which lie over them. */
function redraw(panels: readonly _PanelParam[]): void {
  for (const panel of panels) webChart_RedrawPanel(panel)
  refreshCrosshair()
  paintDrawingInProgress()
}

services.redrawPanel = webChart_RedrawPanel
services.refreshNow = webChart_refresh_now
requestAnimationFrame(drawAnimation)
