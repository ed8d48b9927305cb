/** What drawing tools remember of a drawing between its paint and its hit test, by the drawing's name. */
import { recordHits } from '../paint/hit'
import { indexDataMap } from '../state/engine'
import type { DrawObj } from '../state/records'
import { dropProfile } from '../state/volumeProfiles'

/** Each tool replaces its entry with every paint and knows what it holds. */
export const _tool_drawData_cache: Record<string, unknown> = {}

export function webchart_clearToolDrawData(drawObj: DrawObj): void {
  dropProfile(drawObj)
  indexDataMap[drawObj.name]?.destroyed?.(drawObj)
  delete indexDataMap[drawObj.name]
  delete _tool_drawData_cache[drawObj.name]
}

/** For a drawing that isn't painted: nothing on the screen may be hit. */
export function forgetHits(drawObj: DrawObj): void {
  recordHits(drawObj, [])
  drawObj.assistEraser = []
  delete _tool_drawData_cache[drawObj.name]
}
