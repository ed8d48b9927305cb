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
  // The page returns whether the newest bar is loaded. If not, it begins to load it. A replay doesn't ask the page.
  const isNewestBarLoaded =
    panel.isReplay || webChart_sendMsg(webChart_msgType.SCROLL_TO_NEW, panelName).chartDetail === true
  if (!isNewestBarLoaded) return
  // The offset is the distance from the price axis to the centre of the newest bar, and negative to the left. So half
  // a slot is added to the usual space.
  webChart_SetMainPanelXOffset(panel, webchart_default_offsetX - panel.wItem / 2)
  services.refreshNow(panel)
  webChart_CalcAllIndexData(panelName)
  engine.need_refresh = true
}
