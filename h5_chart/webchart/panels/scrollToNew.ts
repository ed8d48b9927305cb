/** Scrolls a chart to its newest bar, for the to-newest button. */
import { webChart_SetMainPanelXOffset } from '../axes/viewport'
import { webChart_CalcAllIndexData } from '../objects/indicatorResults'
import { engine } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import { services } from '../state/services'
import { webChart_msgType, webchart_default_offsetX } from '../vocabulary/enumerations'

/**
 * Scrolls to the newest bar. If the newest bars aren't loaded, the page loads them instead, which also resets the view.
 */
export function webChart_ScrollToNewKLine(panelName: string): void {
  const panel = webChart_GetPanelParamByName(panelName)
  if (!panel || engine.is_mouse_draging) return
  if (!panel.isReplay) {
    // If the newest bar isn't loaded, the page loads it now, and returns false.
    const { chartDetail: isNewestBarLoaded } = webChart_sendMsg(webChart_msgType.SCROLL_TO_NEW, panelName)
    if (isNewestBarLoaded !== true) return
  }
  // An offset of -40 px shows the centre of the newest bar 40 px to the left of the price axis. Here, the bar's right
  // edge has this distance, so its centre is half a bar further left.
  const barCentre = webchart_default_offsetX - panel.wItem / 2
  webChart_SetMainPanelXOffset(panel, barCentre)
  services.refreshNow(panel)
  webChart_CalcAllIndexData(panelName)
  engine.need_refresh = true
}
