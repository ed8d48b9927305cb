/** Tells the app that a chart has changed, so that it saves it. */
import { getwebchartCurrentStockMainPanel } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import { webChart_msgType } from '../vocabulary/enumerations'
import { isChanged, noteChanged, unknownChange } from './userChanges'

export const webChart_RecordOperationType = {
  NEW_ONE: 0,
  MODIFY: 1,
  REMOVE_ONE: 2,
  REMOVE_ALL: 3,
  CREATE_ALL: 4,
} as const
type RecordOperationType = (typeof webChart_RecordOperationType)[keyof typeof webChart_RecordOperationType]

/**
 * The message goes out once the user's whole action is done, unless another chart has come by then. Which kind of change it was
 * makes no difference to it.
 */
export function webChartRecordNewOperation(_type?: RecordOperationType): void {
  const chart = getwebchartCurrentStockMainPanel()
  setTimeout(() => {
    if (getwebchartCurrentStockMainPanel() !== chart) return
    // A host may have changed the chart by itself.
    if (chart && !isChanged(chart.name)) noteChanged(chart.name, [unknownChange])
    webChart_sendMsg(webChart_msgType.TOOL_DRAW_CUD, {})
  })
}
