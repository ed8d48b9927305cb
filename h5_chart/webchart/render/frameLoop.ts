/**
 * Redraws charts. Most of the engine only sets `engine.need_refresh`: the frame loop then redraws the current chart, at
 * most every 25 ms. While nothing changes, the loop requests no frames, to save battery. Code that can't wait calls
 * `webChart_refresh_now`.
 */
import { engine, webChartPanelArray } from '../state/engine'
import { getwebchartCurrentStockMainPanel, webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { services } from '../state/services'
import { refreshCrosshair } from './crosshair'
import { paintDrawingInProgress } from './displayCanvas'
import { webChart_RedrawPanel } from './panelRedraw'

const minRedrawIntervalMs = 25
let lastTimestamp = 0
let isFrameRequested = false

function requestFrame(): void {
  if (isFrameRequested) return
  isFrameRequested = true
  requestAnimationFrame(drawAnimation)
}

/**
 * Redraws the current chart if necessary. Called with each requested frame. An error during a redraw is reported like
 * any other error, and doesn't stop the loop.
 */
export function drawAnimation(timestamp: number): void {
  isFrameRequested = false
  try {
    if (timestamp - lastTimestamp < minRedrawIntervalMs) return
    lastTimestamp = timestamp
    const isScrolling = engine.is_mouse_draging && !engine._curEditDrawObj
    if (!isScrolling && !engine.need_refresh) return
    // Cleared before the redraw, so that a request during the redraw causes another one.
    engine.need_refresh = false
    webChartRefreshPanelAndChild(getwebchartCurrentStockMainPanel())
  } finally {
    if (engine.need_refresh || engine.is_mouse_draging) requestFrame()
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

/** Makes `engine.need_refresh` request a frame when it is set. */
function startLoopOnRefreshRequest(): void {
  let isRefreshNeeded = engine.need_refresh
  Object.defineProperty(engine, 'need_refresh', {
    get: () => isRefreshNeeded,
    set: (isNeeded: boolean) => {
      isRefreshNeeded = isNeeded
      if (isNeeded) requestFrame()
    },
  })
}

services.redrawPanel = webChart_RedrawPanel
services.refreshNow = webChart_refresh_now
startLoopOnRefreshRequest()
// A redraw may have been requested before this file has loaded.
requestFrame()
