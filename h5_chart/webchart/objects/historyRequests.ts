/**
 * Asking the app for more history: when the view nears an end of what is stored, and while an average in view misses the
 * bars with which it began. It asks on every step of a drag, and after every page, as long as that holds: whether a
 * page is on its way, or none is left, the app knows.
 */
import { webChart_GetDataAtBothEnds, webChart_GetPanelPoints, webChart_GetSuperpositionPoints } from '../bars/barStore'
import { _drawObjArray, indexDataMap, panelSuperpositionPointsMap } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, DrawObj } from '../state/records'
import { webChart_msgType } from '../vocabulary/enumerations'
import { isIndexNeedDraw } from './indicatorResults'

/** A day on 5 seconds has as many. An average that began longer ago, such as that of a year on minutes, has no values. */
const mostBarsBeyondView = 18_000

export function webChart_TryNeedMoreData(panel: _PanelParam): void {
  // Some call a moment late, when the chart may be gone.
  const main = webChart_GetPanelParamByName(webChart_GetMainPanelByPanel(panel)?.name)
  if (!main) return
  const panelName = main.name
  const count = webChart_GetPanelPoints(panelName).length
  // One page loads at a time, and an average may want many older ones: what the view lacks comes first.
  if (main.first_element_idx <= 5 && !main.isReplay) webChart_sendMsg(webChart_msgType.NEW_DATA, { panelName })
  if (main.last_element_idx > count - main.num_per_page / 2 || hasUnknownStart(main, count)) {
    webChart_sendMsg(webChart_msgType.HISTORY_DATA, { panelName })
  }
  webChart_TryNeedMoreSuperpositionData(main)
}

/** Whether more bars could tell an average in view when it began. */
function hasUnknownStart(main: _PanelParam, count: number): boolean {
  const last = Math.min(main.last_element_idx, count - 1)
  if (count - last > mostBarsBeyondView) return false
  return _drawObjArray.some((obj) => {
    const { end = 0, withoutStart = 0 } = indexDataMap[obj.name] ?? {}
    return withoutStart > 0 && end - withoutStart <= last && isShownOn(obj, main)
  })
}

const isShownOn = (obj: DrawObj, main: _PanelParam) => obj.belong === main.name && isIndexNeedDraw(obj, main)

/** The same for one symbol laid over the chart, or for all of them. */
export function webChart_TryNeedMoreSuperpositionData(panel: _PanelParam, symbolId?: string): void {
  const main = webChart_GetMainPanelByPanel(panel)
  const ends = main && webChart_GetDataAtBothEnds(main.name)
  if (!main || !ends) return
  const panelName = main.name
  for (const id of symbolId ? [symbolId] : Object.keys(panelSuperpositionPointsMap[panelName] ?? {})) {
    const bars = webChart_GetSuperpositionPoints(panelName, id)
    const [newest, oldest] = [bars[0], bars.at(-1)]
    // Of a series without bars the page of history brings the newest ones as well.
    if (!oldest || (ends.left && oldest.t > ends.left.t)) {
      webChart_sendMsg(webChart_msgType.HISTORY_DATA, { panelName, symbolId: id })
    }
    if (newest && ends.right && newest.te < ends.right.te && !panel.isReplay) {
      webChart_sendMsg(webChart_msgType.NEW_DATA, { panelName, symbolId: id })
    }
  }
}
