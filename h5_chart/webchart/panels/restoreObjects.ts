/** Brings saved drawings and indicators back onto a chart, with the panels that they had. */
import { webChartRecordNewOperation } from '../history/changeHook'
import { _webchart_obj_copy, anchorBrushStroke } from '../objects/drawObj'
import { guarded } from '../objects/guard'
import { webChart_CalcIndexData } from '../objects/indicatorResults'
import { settle } from '../objects/passing'
import { compatiblePeriodListWithSyncDrawing } from '../objects/periodVisibility'
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { isBrushStroke } from '../state/toolFacts'
import { webChart_DrawToolOptionsDefault } from '../vocabulary/drawToolOptions'
import { isDrawType, isIndexType, isPlacedAsIndicator } from '../vocabulary/toolTypes'
import { completeSettings, openPanelsOfIndicator } from './addIndicator'
import { webchart_show_mainPanel_volumn } from './footVolume'

export function webChart_InitDraw(
  objects: readonly DrawObj[] | null | undefined,
  mainPanelName: string,
  noSync = false,
): void {
  const mainPanel = webChart_GetPanelParamByName(mainPanelName)
  if (!mainPanel) return
  webchart_show_mainPanel_volumn(mainPanel)
  if (!objects?.length) return
  // A damaged list may have holes.
  for (const saved of objects.filter(Boolean)) {
    guarded(saved, () => restoreObject(_webchart_obj_copy(saved, true), mainPanel))
  }
  webChart_refresh_now(mainPanel)
  if (!noSync) webChartRecordNewOperation()
}

/** Puts one object back. What a sub-panel held finds it again under its old name. */
export function restoreObject(obj: DrawObj, mainPanel: _PanelParam): void {
  // Whoever paints or hits an object counts on these. An older one never had some, a damaged one may have lost them.
  obj.points = (obj.points ?? []).filter(Boolean)
  obj.strandOption ??= {}
  const options = isDrawType(obj) ? _webchart_obj_copy(webChart_DrawToolOptionsDefault[obj.type], true) : {}
  for (const [option, value] of Object.entries(options ?? {})) if (obj[option] === undefined) obj[option] = value
  settle(obj)
  compatiblePeriodListWithSyncDrawing(obj)
  guarded(obj, () => {
    if (isIndexType(obj)) completeSettings(obj)
    if (isPlacedAsIndicator(obj)) {
      webChart_CalcIndexData(obj, mainPanel)
      openPanelsOfIndicator(obj, mainPanel)
    } else if (isBrushStroke(obj)) {
      anchorBrushStroke(obj, mainPanel)
    }
  })
  _drawObjArray.push(obj)
}
