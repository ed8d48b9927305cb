/**
 * All redraws go through here. Most of the engine only sets `engine.need_refresh`, and the loop draws the chart in front;
 * who needs the picture at once calls `webChart_refresh_now`.
 */
import { engine, webChartPanelArray } from '../state/engine'
import { getwebchartCurrentStockMainPanel, webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { services } from '../state/services'
import { page } from '../vocabulary/page'
import { correctCrosshair } from './crosshair'
import { paintDrawingInProgress } from './displayCanvas'
import { webChart_RedrawPanel } from './panelRedraw'

/** The least time in ms between two frames on which the loop draws. */
const interval = 25
let lastTimestamp = 0

/** The frame callback. A redraw that fails is reported like any other error, and the loop goes on. */
export function drawAnimation(timestamp: number): void {
  try {
    if (timestamp - lastTimestamp >= interval) {
      lastTimestamp = timestamp
      const followsFinger = engine.is_mouse_draging && !engine._curEditDrawObj
      if (followsFinger || engine.need_refresh) {
        // Cleared first: what is asked for during the redraw gets a frame of its own.
        engine.need_refresh = false
        webChartRefreshPanelAndChild(getwebchartCurrentStockMainPanel())
      }
    }
  } finally {
    requestAnimationFrame(drawAnimation)
    page.webchartEmojiGifRender?.()
  }
}

/** Draws the chart that a panel belongs to at once; without a panel, every chart. */
export function webChart_refresh_now(panel?: _PanelParam): void {
  if (panel) webChartRefreshPanelAndChild(panel)
  else webChartRefreshAll()
}

export const webChartRefreshAll = (): void => redraw(webChartPanelArray)

export function webChartRefreshPanelAndChild(panel: _PanelParam | null | undefined): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (mainPanel) redraw([mainPanel, ...mainPanel.child])
}

/** Draws panels, and brings what lies over them in line. */
function redraw(panels: readonly _PanelParam[]): void {
  for (const panel of panels) webChart_RedrawPanel(panel)
  correctCrosshair()
  paintDrawingInProgress()
}

services.redrawPanel = webChart_RedrawPanel
services.refreshNow = webChart_refresh_now
requestAnimationFrame(drawAnimation)
