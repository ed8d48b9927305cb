/** Caches what drawing tools need between the paint of a drawing and its hit test. */
import { setHitShapes } from '../paint/hit'
import { indexDataMap } from '../state/engine'
import type { DrawObj } from '../state/records'
import { deleteProfile } from '../state/volumeProfiles'

/**
 * Cached data by the name of the drawing. Each tool replaces its entry with every paint. Only that tool knows the type
 * of the entry.
 */
export const _tool_drawData_cache: Record<string, unknown> = {}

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
