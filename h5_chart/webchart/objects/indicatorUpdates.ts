/** Passes live prices on to the indicators, the drawings and the bar display of a chart, and paints indicators. */
import { _drawObjArray, indexDataMap, panelPointsMap } from '../state/engine'
import { webChart_GetAllDrawIndexFromPanel } from '../state/lookups'
import type { _PanelParam, DrawObj, NewDataDetail } from '../state/records'
import type { IndexNewDataType } from '../vocabulary/enumerations'
import { isDrawType, isIndexType, isKLineEvent } from '../vocabulary/toolTypes'
import { paintGuarded, runGuarded } from './guard'
import { getValueFromIndexObj } from './indicatorOptions'
import { webChart_CalcIndexData } from './indicatorResults'
import { drawToolModules, indexModules, kLineRenderers } from './kinds'

type Context = CanvasRenderingContext2D

/** Updates the results of all indicators. Call after the newest bar has changed or a new bar has been added. */
export function calcIndexNewData(panel: _PanelParam, changeType: IndexNewDataType, detail: NewDataDetail): void {
  for (const obj of webChart_GetAllDrawIndexFromPanel(panel.name)) {
    if (isIndexType(obj)) runGuarded(obj, () => updateIndicator(obj, panel, changeType, detail))
  }
  const eventLayer = _drawObjArray.find((obj) => isKLineEvent(obj) && obj.belong === panel.name)
  if (eventLayer) runGuarded(eventLayer, () => updateIndicator(eventLayer, panel, changeType, detail))
  const calculator = kLineRenderers.find(panel.k_line_type)?.calculator?.(panel)
  if (calculator && indexDataMap[calculator.name]) runGuarded(panel, () => calculator.calcNewData(changeType, detail))
}

function updateIndicator(obj: DrawObj, panel: _PanelParam, changeType: IndexNewDataType, detail: NewDataDetail): void {
  const data = indexDataMap[obj.name]
  if (!data) return
  const { period } = getValueFromIndexObj(obj)
  const hasPeriod = Number.isFinite(period)
  const hasValues = data[obj.dataKey ?? 'array']?.length > 0
  if (hasValues || !hasPeriod) {
    indexModules.find(obj.type)?.calcNewData?.(obj, changeType, detail)
    return
  }
  // There were too few bars for the period. As soon as there are enough, computes all results.
  const barCount = panelPointsMap[obj.belong ?? '']?.length ?? 0
  const force = true
  if (barCount >= Number(period)) webChart_CalcIndexData(obj, panel, force)
}

/**
 * Updates the drawings that compute data from the bars. Call after the newest bar has changed or a new bar has been
 * added.
 */
export function calcDrawNewData(panel: _PanelParam, changeType: IndexNewDataType, detail: NewDataDetail): void {
  for (const obj of webChart_GetAllDrawIndexFromPanel(panel.name)) {
    const tool = isDrawType(obj) ? drawToolModules.find(obj.type) : undefined
    if (tool) runGuarded(obj, () => tool.calcNewData?.(obj, panel, changeType, detail))
  }
}

/** Paints an indicator. If the indicator needs computed results but has none, nothing is painted. */
export function drawIndexs(ctx: Context, panel: _PanelParam, obj: DrawObj, firstIndex: number, lastIndex: number) {
  const module = indexModules.find(obj.type)
  if (!module || (module.calc && !indexDataMap[obj.name])) return
  paintGuarded(ctx, obj, () => module.draw(ctx, panel, obj, firstIndex, lastIndex))
}
