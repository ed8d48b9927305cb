/**
 * Requests more bars when the view comes near the oldest or newest loaded bar, and when a visible average price (TWAP
 * or VWAP) needs even older bars.
 *
 * The requests are messages to the page. They are repeated on each step of a drag and after each batch of bars. The
 * page ignores them while bars are loading, or if there are no more bars.
 */
import { webChart_GetDataAtBothEnds, webChart_GetPanelPoints, webChart_GetSuperpositionPoints } from '../bars/barStore'
import { _drawObjArray, indexDataMap, panelSuperpositionPointsMap } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam } from '../state/records'
import { webChart_msgType } from '../vocabulary/enumerations'
import { isIndexNeedDraw } from './indicatorResults'

/**
 * Older bars for an average are requested only until this many bars older than the visible ones are loaded.
 * That covers a day of 5-second bars. An average that needs even older bars, such as a yearly one on a chart
 * of minutes, has no values.
 */
const maxOlderBars = 18_000

/** Requests the bars that the view of a chart needs, for its own symbol and for overlaid ones. */
export function webChart_TryNeedMoreData(panel: _PanelParam): void {
  const panelName = webChart_GetMainPanelByPanel(panel)?.name ?? ''
  // Undefined if the chart has been closed. Timers may still call this function then.
  const mainPanel = webChart_GetPanelParamByName(panelName)
  if (!mainPanel) return
  const barCount = webChart_GetPanelPoints(panelName).length
  // Indices count from the newest bar (0) to older ones.
  const isNearNewestBar = mainPanel.first_element_idx <= 5
  // Requests newer bars first. Otherwise, they might have to wait for many requests for the older bars that an average
  // price needs.
  if (isNearNewestBar && !mainPanel.isReplay) webChart_sendMsg(webChart_msgType.NEW_DATA, { panelName })
  const isNearOldestBar = mainPanel.last_element_idx > barCount - mainPanel.num_per_page / 2
  if (isNearOldestBar || needsBarsForAverage(mainPanel, barCount)) {
    webChart_sendMsg(webChart_msgType.HISTORY_DATA, { panelName })
  }
  webChart_TryNeedMoreSuperpositionData(mainPanel)
}

/** Whether more bars must be loaded, because an average has no values for the oldest visible bars. */
function needsBarsForAverage(mainPanel: _PanelParam, barCount: number): boolean {
  const oldestVisibleIndex = Math.min(mainPanel.last_element_idx, barCount - 1)
  const olderBarCount = barCount - oldestVisibleIndex
  // An average that lacks values despite so many older bars stays incomplete.
  if (olderBarCount > maxOlderBars) return false
  return _drawObjArray.some((obj) => {
    // Indices count from new to old. Results end before index `end`, and the last `missingCount` have no value.
    const { end = 0, missingCount = 0 } = indexDataMap[obj.name] ?? {}
    const firstMissingIndex = end - missingCount
    const lacksVisibleValues = missingCount > 0 && firstMissingIndex <= oldestVisibleIndex
    return lacksVisibleValues && obj.belong === mainPanel.name && isIndexNeedDraw(obj, mainPanel)
  })
}

/**
 * Requests the bars that an overlaid symbol needs to cover the visible bars of the chart. Without `symbolId`, does so
 * for all overlaid symbols.
 */
export function webChart_TryNeedMoreSuperpositionData(panel: _PanelParam, symbolId?: string): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  const endBars = mainPanel && webChart_GetDataAtBothEnds(mainPanel.name)
  if (!mainPanel || !endBars) return
  const { left: leftBar, right: rightBar } = endBars
  const panelName = mainPanel.name
  const symbolIds = symbolId ? [symbolId] : Object.keys(panelSuperpositionPointsMap[panelName] ?? {})
  for (const id of symbolIds) {
    const bars = webChart_GetSuperpositionPoints(panelName, id)
    const newestBar = bars.at(0)
    const oldestBar = bars.at(-1)
    // For a series without bars, the request for older bars brings the newest ones, too.
    const needsOlderBars = !oldestBar || (leftBar && oldestBar.t > leftBar.t)
    const needsNewerBars = newestBar && rightBar && newestBar.te < rightBar.te
    if (needsOlderBars) webChart_sendMsg(webChart_msgType.HISTORY_DATA, { panelName, symbolId: id })
    if (needsNewerBars && !panel.isReplay) webChart_sendMsg(webChart_msgType.NEW_DATA, { panelName, symbolId: id })
  }
}
