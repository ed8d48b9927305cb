/** Caches what drawing tools need between the paint of a drawing and its hit test. */
import { setHitShapes } from '../paint/hit'
import { createNameMap, indexDataMap } from '../state/engine'
import type { DrawObj } from '../state/records'
import { deleteProfile } from '../state/volumeProfiles'

/**
 * Data that tools have computed for their drawings, by the drawing's name. The drawing's tool replaces the data with
 * every paint. Only this tool knows the type of the data.
 */
export const _tool_drawData_cache = createNameMap<unknown>()

/** Deletes all data that was computed for a drawing. */
export function webchart_clearToolDrawData(drawObj: DrawObj): void {
  deleteProfile(drawObj)
  indexDataMap[drawObj.name]?.destroyed?.(drawObj)
  delete indexDataMap[drawObj.name]
  delete _tool_drawData_cache[drawObj.name]
}

/** Removes the hit areas of a drawing that isn't painted, so that no touch hits it. */
export function clearHitAreas(drawObj: DrawObj): void {
  setHitShapes(drawObj, [])
  drawObj.assistEraser = []
  delete _tool_drawData_cache[drawObj.name]
}
