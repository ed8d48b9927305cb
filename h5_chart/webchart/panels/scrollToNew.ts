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
  // Offsets are counted from the price axis, and negative to the left. The right edge of the newest slot gets the
  // default offset, so the centre of this slot is half a slot further left.
  const slotCentre = webchart_default_offsetX - panel.wItem / 2
  webChart_SetMainPanelXOffset(panel, slotCentre)
  services.refreshNow(panel)
  webChart_CalcAllIndexData(panelName)
  engine.need_refresh = true
}
