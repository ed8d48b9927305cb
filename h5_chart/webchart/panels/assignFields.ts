/**
 * Writes fields onto a chart or onto an object of it, and brings in line what hangs on them: for its user (`userEdits.ts`), and
 * when undo or redo does it again.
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

type Fields = Difference['from']

/** They are copied: what the log keeps must not change with the chart. */
const copy = <Value>(value: Value): Value => _webchart_obj_copy(value, true)

export function putPanelFields(panel: _PanelParam, values: Fields): void {
  Object.assign(panel, copy(values))
  if ('volume_visibility' in values) webchart_show_mainPanel_volumn(panel)
  if ('_themeOption' in values) set_webchartBackground_logoColor_textColor(panel)
  if ('k_line_type' in values) webChart_CalcAllIndexData(panel.name)
  // The footprint asks for rows of another height.
  if ('_volume_foot_option' in values) kLineRenderers.find(panel.k_line_type)?.results?.(panel)?.calc(0, 0)
}

/** An indicator keeps its settings in a record of their own. */
export const settingsOf = (obj: DrawObj): Fields => (isIndexType(obj) ? obj.strandOption : obj)

export function putObjectFields(obj: DrawObj, values: Fields = {}, periodList?: PeriodListChange['from']): void {
  const { points, ...others }: Partial<DrawObj> = copy(values)
  Object.assign(settingsOf(obj), others)
  Object.assign(obj.periodList, copy(periodList))
  const panel = webChart_GetPanelParamByName(obj.draw_where || obj.belong)
  // What an indicator computes depends on its parameters, not on its look.
  const inputs = indexModules.find(obj.type)?.inputs ?? ['option']
  if (panel && isIndexType(obj) && inputs.some((name) => name in values)) webChart_CalcIndexData(obj, panel, true)
  if (points) putPoints(obj, points, panel)
}

/** Their pixels and handles are no part of what is written. */
function putPoints(drawing: DrawObj, points: readonly DrawPoint[], panel: _PanelParam | undefined): void {
  const ing = drawing.status === webChart_DrawObjStatus.be_selected ? 1 : 0
  // A finger may hold one of them.
  drawing.points = points.map((point, i) => Object.assign(drawing.points[i] ?? {}, point, { ing }))
  if (!panel) return
  if (isBrushStroke(drawing)) anchorBrushStroke(drawing, webChart_GetMainPanelByPanel(panel) ?? panel)
  convertPanelIdxPrice2PanelXy(drawing, panel)
}
