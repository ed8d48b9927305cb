/**
 * Writes fields of charts and chart objects, and updates the data that depends on them. Used for changes by the user
 * (`userEdits.ts`), and for undo and redo.
 */
import type { Difference, PeriodListChange } from '../history/entries'
import { _webchart_obj_copy, anchorBrushStroke, convertPanelIdxPrice2PanelXy } from '../objects/drawObj'
import { webChart_CalcAllIndexData, webChart_CalcIndexData } from '../objects/indicatorResults'
import { indexModules, kLineRenderers } from '../objects/kinds'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj, DrawPoint } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { isBrushStroke } from '../vocabulary/toolFacts'
import { isIndexType } from '../vocabulary/toolTypes'
import { webchart_show_mainPanel_volumn } from './footVolume'
import { set_webchartBackground_logoColor_textColor } from './theme'

export type Fields = Difference['from']

/** Copies values, because values in the undo log must not change with the chart. */
const copy = <Value>(value: Value): Value => _webchart_obj_copy(value, true)

export function assignPanelFields(panel: _PanelParam, values: Fields): void {
  Object.assign(panel, copy(values))
  if ('volume_visibility' in values) webchart_show_mainPanel_volumn(panel)
  if ('_themeOption' in values) set_webchartBackground_logoColor_textColor(panel)
  if ('k_line_type' in values) webChart_CalcAllIndexData(panel.name)
  // Computes the footprint again, because its settings may change the height of the rows. Its `calc` ignores the
  // arguments.
  if ('_volume_foot_option' in values) kLineRenderers.find(panel.k_line_type)?.calculator?.(panel)?.calc(0, 0)
}

/**
 * Returns the record in which an object has its settings, not a copy, so that it can be changed. For a drawing, this is
 * the object itself.
 */
export const settingsOf = (obj: DrawObj): Fields => (isIndexType(obj) ? obj.strandOption : obj)

export function assignObjectFields(obj: DrawObj, values: Fields = {}, periodList?: PeriodListChange['from']): void {
  const { points, ...otherFields }: Partial<DrawObj> = copy(values)
  Object.assign(settingsOf(obj), otherFields)
  Object.assign(obj.periodList, copy(periodList))
  const panel = webChart_GetPanelParamByName(obj.draw_where || obj.belong)
  if (panel && containsInputs(obj, values)) webChart_CalcIndexData(obj, panel, true)
  if (points) assignPoints(obj, points, panel)
}

/** Whether these settings include some from which an indicator computes its results, and not only its style. */
function containsInputs(obj: DrawObj, settings: Fields): boolean {
  if (!isIndexType(obj)) return false
  // Most indicators have all numbers and switches for their results in `option`.
  const inputs = indexModules.find(obj.type)?.inputs ?? ['option']
  return inputs.some((name) => name in settings)
}

/**
 * Writes the points of a drawing, and updates what `points` doesn't contain: their positions in px, and the handles.
 */
function assignPoints(drawing: DrawObj, points: readonly DrawPoint[], panel: _PanelParam | undefined): void {
  // 1 shows the handles of the points.
  const ing = drawing.status === webChart_DrawObjStatus.be_selected ? 1 : 0
  drawing.points = points.map((point, i) => {
    // Keeps the existing record, because the user may be dragging the point.
    const record = drawing.points[i] ?? {}
    return Object.assign(record, point, { ing })
  })
  if (!panel) return
  if (isBrushStroke(drawing)) anchorBrushStroke(drawing, webChart_GetMainPanelByPanel(panel) ?? panel)
  convertPanelIdxPrice2PanelXy(drawing, panel)
}
