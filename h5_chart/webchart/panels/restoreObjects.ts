/** Restores saved drawings and indicators on a chart, with their sub-panels. */
import { reportChangeSoon } from '../history/changeHook'
import { _webchart_obj_copy, anchorBrushStroke } from '../objects/drawObj'
import { runGuarded } from '../objects/guard'
import { webChart_CalcIndexData } from '../objects/indicatorResults'
import {
  compatiblePeriodListWithSyncDrawing,
  getPeriodListByCreateDrawObj,
  visiblePeriod,
} from '../objects/periodVisibility'
import { resetTransientState } from '../objects/transientState'
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray } from '../state/engine'
import { webChart_CreatePanelNameByPrefix, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj, PeriodVisibility } from '../state/records'
import { webChart_DrawToolOptionsDefault } from '../vocabulary/drawToolOptions'
import { webChart_IndexOptionsDefault } from '../vocabulary/indexOptions'
import { isBrushStroke } from '../vocabulary/toolFacts'
import { drawInMainIndexList, isDrawType, isIndexType, isPlacedAsIndicator } from '../vocabulary/toolTypes'
import { createMissingPanels } from './addIndicator'
import { webchart_show_mainPanel_volumn } from './footVolume'
import { type FieldChecks, isRecord, isWithin, repairFields } from './storedFields'

/** Adds saved objects to a chart. With `noSync`, doesn't report the change to the page. */
export function webChart_InitDraw(
  objects: readonly DrawObj[] | null | undefined,
  mainPanelName: string,
  noSync = false,
): void {
  const mainPanel = webChart_GetPanelParamByName(mainPanelName)
  if (!mainPanel) return
  webchart_show_mainPanel_volumn(mainPanel)
  if (!Array.isArray(objects) || objects.length === 0) return
  // A damaged list may have empty entries.
  const copies = objects.filter(Boolean).map((saved) => _webchart_obj_copy(saved, true))
  for (const obj of copies) runGuarded(obj, () => restoreObject(obj, mainPanel))
  webChart_refresh_now(mainPanel)
  if (!noSync) reportChangeSoon()
}

const checks: FieldChecks = {
  lineWidth: isWithin(0, 100),
  fontSize: isWithin(1, 500),
  symbolId: (stored) => typeof stored === 'string',
  // An empty text, the default, means that no time zone has been chosen yet. All other valid values are numbers.
  utc: isWithin(-24, 24),
  // Needed for types without level lines: their default is null, which doesn't tell the type of valid values.
  horizontals: (stored) => Array.isArray(stored),
}

/** Fields that are null if a drawing has no line of its own. */
const lineFields = ['lineWidth', 'lineColor', 'lineStyle'] as const

let defaultSettings: ReturnType<typeof webChart_IndexOptionsDefault> | undefined

/**
 * Returns the default values for missing and invalid fields of a saved object. Indicators get the built-in settings,
 * because the user's latest settings would change how a saved indicator looks.
 */
function createDefaultFields(obj: DrawObj, { name: belong, stock }: _PanelParam): Record<string, unknown> {
  const { type } = obj
  defaultSettings ??= webChart_IndexOptionsDefault()
  const fields: Record<string, unknown> = {
    name: webChart_CreatePanelNameByPrefix('tool'),
    belong,
    ...defaultPlacement(obj, belong),
    points: [],
    lock: false,
    allPeriod: true,
    periodList: defaultPeriods(obj),
  }
  // An object that was created without a symbol stays without one.
  if ('symbolId' in obj) fields.symbolId = stock?.symbolId
  if (isDrawType(obj)) Object.assign(fields, webChart_DrawToolOptionsDefault[type])
  Object.assign(fields, missingLineFields(obj))
  fields.strandOption = isIndexType(obj) ? defaultSettings[type] : {}
  return _webchart_obj_copy(fields, true)
}

/** Returns null for each field of a line that an object doesn't have. Other defaults would give it such a line. */
function missingLineFields(obj: DrawObj): Record<string, null> {
  const missingFields = lineFields.filter((field) => obj[field] === null)
  return Object.fromEntries(missingFields.map((field) => [field, null]))
}

/**
 * Returns the default panel of an object, and that of its price axis. Both are empty for drawings. If they are empty
 * for an indicator, `createMissingPanels` creates a sub-panel or an additional price axis.
 */
function defaultPlacement({ type, draw_where: savedPanelName }: DrawObj, mainPanelName: string) {
  const panelName = drawInMainIndexList.includes(type) ? mainPanelName : ''
  // An indicator that was saved with a panel, but without an axis, gets an additional axis.
  const axisName = savedPanelName ? '' : panelName
  return { draw_where: panelName, y_control: axisName }
}

function defaultPeriods({ type, periodList }: DrawObj): readonly PeriodVisibility[] {
  // The defaults of a saved list have no `disabled`, which would be added to its rows.
  return Array.isArray(periodList) ? visiblePeriod : getPeriodListByCreateDrawObj(type)
}

/**
 * Restores one object. If its sub-panel is missing, creates the sub-panel with the same name, because
 * other objects refer to it.
 */
export function restoreObject(obj: DrawObj, mainPanel: _PanelParam): void {
  // Paints and hit tests rely on these fields. An object from an older release, or a damaged one, may lack some of
  // them.
  Object.assign(obj, repairFields(obj, createDefaultFields(obj, mainPanel), checks))
  obj.points = obj.points.filter(isRecord)
  resetTransientState(obj)
  compatiblePeriodListWithSyncDrawing(obj)
  runGuarded(obj, () => {
    if (isPlacedAsIndicator(obj)) {
      webChart_CalcIndexData(obj, mainPanel)
      createMissingPanels(obj, mainPanel)
    } else if (isBrushStroke(obj)) {
      anchorBrushStroke(obj, mainPanel)
    }
  })
  _drawObjArray.push(obj)
}
