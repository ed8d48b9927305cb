/** Hands a live tick and a paint to the kinds of things that are on a chart. */
import { _drawObjArray, indexDataMap, panelPointsMap } from '../state/engine'
import { webChart_GetAllDrawIndexFromPanel } from '../state/lookups'
import type { _PanelParam, DrawObj, NewDataDetail } from '../state/records'
import type { IndexNewDataType } from '../vocabulary/enumerations'
import { isDrawType, isIndexType, isKLineEvent } from '../vocabulary/toolTypes'
import { guarded, guardedPaint } from './guard'
import { getValueFromIndexObj } from './indicatorOptions'
import { webChart_CalcIndexData } from './indicatorResults'
import { drawToolModules, indexModules, kLineRenderers } from './kinds'

/** After the newest bar changed or a new one opened: every indicator folds it into its results. */
export function calcIndexNewData(panel: _PanelParam, kind: IndexNewDataType, detail: NewDataDetail): void {
  for (const obj of webChart_GetAllDrawIndexFromPanel(panel.name)) {
    if (isIndexType(obj)) guarded(obj, () => updateIndicator(obj, panel, kind, detail))
  }
  const events = _drawObjArray.find((obj) => isKLineEvent(obj) && obj.belong === panel.name)
  if (events) guarded(events, () => updateIndicator(events, panel, kind, detail))
  const display = kLineRenderers.find(panel.k_line_type)?.results?.(panel)
  if (display && indexDataMap[display.name]) guarded(panel, () => display.calcNewData(kind, detail))
}

function updateIndicator(obj: DrawObj, panel: _PanelParam, kind: IndexNewDataType, detail: NewDataDetail): void {
  const data = indexDataMap[obj.name]
  if (!data) return
  const { period = Number.NaN } = getValueFromIndexObj(obj)
  const hadTooFewBars = Number.isFinite(period) && !data[obj.dataKey ?? 'array']?.length
  if (!hadTooFewBars) indexModules.find(obj.type)?.calcNewData?.(obj, kind, detail)
  else if ((panelPointsMap[obj.belong ?? '']?.length ?? 0) >= period) webChart_CalcIndexData(obj, panel, true)
}

/** The same for drawings that compute data from the bars. */
export function calcDrawNewData(panel: _PanelParam, kind: IndexNewDataType, detail: NewDataDetail): void {
  for (const obj of webChart_GetAllDrawIndexFromPanel(panel.name)) {
    if (isDrawType(obj)) guarded(obj, () => drawToolModules.find(obj.type)?.calcNewData?.(obj, panel, kind, detail))
  }
}

/** Paints one indicator. Without results there is nothing to paint, unless its kind makes them while painting. */
export function drawIndexs(
  ctx: CanvasRenderingContext2D,
  panel: _PanelParam,
  obj: DrawObj,
  firstIndex: number,
  lastIndex: number,
): void {
  const module = indexModules.find(obj.type)
  if (!module || (module.calc && !indexDataMap[obj.name])) return
  guardedPaint(ctx, obj, () => module.draw(ctx, panel, obj, firstIndex, lastIndex))
}
