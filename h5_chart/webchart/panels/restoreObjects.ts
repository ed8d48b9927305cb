/** Brings saved drawings and indicators back onto a chart, with the panels that they had. */
import { noteChanged } from '../history/changeHook'
import { _webchart_obj_copy, anchorBrushStroke } from '../objects/drawObj'
import { guarded } from '../objects/guard'
import { webChart_CalcIndexData } from '../objects/indicatorResults'
import {
  compatiblePeriodListWithSyncDrawing,
  getPeriodListByCreateDrawObj,
  visiblePeriod,
} from '../objects/periodVisibility'
import { bringToRest } from '../objects/transientState'
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray } from '../state/engine'
import { webChart_CreatePanelNameByPrefix, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { webChart_DrawToolOptionsDefault } from '../vocabulary/drawToolOptions'
import { webChart_IndexOptionsDefault } from '../vocabulary/indexOptions'
import { isBrushStroke } from '../vocabulary/toolFacts'
import { drawInMainIndexList, isDrawType, isIndexType, isPlacedAsIndicator } from '../vocabulary/toolTypes'
import { openPanelsOfIndicator } from './addIndicator'
import { webchart_show_mainPanel_volumn } from './footVolume'
import { type Checks, isRecord, isWithin, readFields } from './storedFields'

export function webChart_InitDraw(
  objects: readonly DrawObj[] | null | undefined,
  mainPanelName: string,
  noSync = false,
): void {
  const mainPanel = webChart_GetPanelParamByName(mainPanelName)
  if (!mainPanel) return
  webchart_show_mainPanel_volumn(mainPanel)
  if (!Array.isArray(objects) || objects.length === 0) return
  // A damaged list may have holes, and lack names.
  const restored = objects.filter(Boolean).map((saved) => _webchart_obj_copy(saved, true))
  for (const obj of restored) guarded(obj, () => restoreObject(obj, mainPanel))
  webChart_refresh_now(mainPanel)
  if (!noSync) noteChanged()
}

const checks: Checks = {
  lineWidth: isWithin(0, 100),
  fontSize: isWithin(1, 500),
  symbolId: (stored) => typeof stored === 'string',
  // An empty text as long as the hours of a session are those of the exchange.
  utc: isWithin(-24, 24),
  // Kinds without levels have null.
  horizontals: (stored) => Array.isArray(stored),
}

/** With null, a drawing says that it has no line of its own. */
const lineFields = ['lineWidth', 'lineColor', 'lineStyle'] as const

let firstSettings: ReturnType<typeof webChart_IndexOptionsDefault> | undefined

/** What a new object of this kind would have. Settings get their first values: those saved last would change what it shows. */
function usualFields(obj: DrawObj, { name: belong, stock }: _PanelParam): Record<string, unknown> {
  const { type } = obj
  firstSettings ??= webChart_IndexOptionsDefault()
  const settings = { strandOption: isIndexType(obj) ? firstSettings[type] : {} }
  const options = isDrawType(obj) ? webChart_DrawToolOptionsDefault[type] : undefined
  const place = drawInMainIndexList.includes(type) ? belong : ''
  const fields = {
    name: webChart_CreatePanelNameByPrefix('tool'),
    belong,
    // One that was made without a symbol has none.
    ...('symbolId' in obj && { symbolId: stock?.symbolId }),
    draw_where: place,
    // One that knows its panel, but no price axis, gets an axis of its own.
    y_control: obj.draw_where ? '' : place,
    points: [],
    lock: false,
    allPeriod: true,
    periodList: Array.isArray(obj.periodList) ? visiblePeriod : getPeriodListByCreateDrawObj(type),
    ...options,
    ...Object.fromEntries(lineFields.filter((field) => obj[field] === null).map((field) => [field, null])),
    ...settings,
  }
  return _webchart_obj_copy(fields, true)
}

/** Puts one object back. What a sub-panel held finds it again under its old name. */
export function restoreObject(obj: DrawObj, mainPanel: _PanelParam): void {
  // Whoever paints or hits an object counts on these. An older one never had some, a damaged one may have lost them.
  Object.assign(obj, readFields(obj, usualFields(obj, mainPanel), checks))
  obj.points = obj.points.filter(isRecord)
  bringToRest(obj)
  compatiblePeriodListWithSyncDrawing(obj)
  guarded(obj, () => {
    if (isPlacedAsIndicator(obj)) {
      webChart_CalcIndexData(obj, mainPanel)
      openPanelsOfIndicator(obj, mainPanel)
    } else if (isBrushStroke(obj)) {
      anchorBrushStroke(obj, mainPanel)
    }
  })
  _drawObjArray.push(obj)
}
