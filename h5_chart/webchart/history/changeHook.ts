/**
 * Whoever changes a chart for its user says so here, and so does a host that has changed one by itself. The app then finds out
 * what differs from the chart that it last saved.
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

let word: ReturnType<typeof setTimeout> | undefined

/** On this word the screens read the chart anew, and the app saves it. */
export function tellApp(): void {
  clearTimeout(word)
  webChart_sendMsg(webChart_msgType.TOOL_DRAW_CUD, {})
}

/** Something on the chart has changed. The app hears of it once the user's whole action is done. */
export function noteChanged(): void {
  clearTimeout(word)
  word = setTimeout(tellApp)
}

/** Which kind of change it was makes no difference. */
export function webChartRecordNewOperation(_type?: RecordOperationType): void {
  noteChanged()
}
