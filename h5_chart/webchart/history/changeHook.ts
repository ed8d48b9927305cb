/**
 * Reports changes of a chart to the page, which then saves what differs from the last saved version. Call
 * `reportChangeSoon` after each change by the user. Hosts call `webChartRecordNewOperation`.
 */
import { webChart_sendMsg } from '../state/messages'
import { webChart_msgType } from '../vocabulary/enumerations'

export const webChart_RecordOperationType = {
  NEW_ONE: 0,
  MODIFY: 1,
  REMOVE_ONE: 2,
  REMOVE_ALL: 3,
  CREATE_ALL: 4,
} as const
type RecordOperationType = (typeof webChart_RecordOperationType)[keyof typeof webChart_RecordOperationType]

let reportTimer: ReturnType<typeof setTimeout> | undefined

/** Reports a change at once, so that the page updates its screens and saves the chart. */
export function reportChange(): void {
  clearTimeout(reportTimer)
  webChart_sendMsg(webChart_msgType.TOOL_DRAW_CUD, {})
}

/**
 * Reports a change after the current event has been handled, so that an action with several changes causes one report.
 */
export function reportChangeSoon(): void {
  clearTimeout(reportTimer)
  reportTimer = setTimeout(reportChange)
}

/** Does the same as `reportChangeSoon`, whatever the type of the change. For hosts. */
export function webChartRecordNewOperation(_type?: RecordOperationType): void {
  reportChangeSoon()
}
