/** What a host calls after it has changed a chart by itself. The engine names its own changes (`userChanges.ts`). */
import { getwebchartCurrentStockMainPanel } from '../state/lookups'
import { isNamed, noteChanged, unknownChange } from './userChanges'

export const webChart_RecordOperationType = {
  NEW_ONE: 0,
  MODIFY: 1,
  REMOVE_ONE: 2,
  REMOVE_ALL: 3,
  CREATE_ALL: 4,
} as const
type RecordOperationType = (typeof webChart_RecordOperationType)[keyof typeof webChart_RecordOperationType]

/** Which kind of change it was makes no difference. What the host has had the engine do is named already. */
export function webChartRecordNewOperation(_type?: RecordOperationType): void {
  if (!isNamed()) noteChanged(getwebchartCurrentStockMainPanel()?.name, [unknownChange])
}
