/**
 * The live chart while a replay runs: it is put aside whole, comes back as it was, and catches up with the market. The replay
 * has a panel of its own, so that nothing of a training gets into the user's saved charts.
 */
import {
  type _PanelParam,
  _webchart_obj_copy,
  type KLinePoint,
  loadType,
  putScaleBack,
  scaleOf,
  webChart_addPoints,
  webChart_CalcAllDrawObj,
  webChart_CalcAllIndexData,
  webChart_DeletePanel,
  webChart_GetPanelPoints,
  webChart_LayoutPanel,
  webChart_SetMainPanelXOffset,
  webChart_ShowLoading,
  webchart_history_center,
} from '../../webchart/engine'
import { Direction } from '../chart/historyLoader'
import { createSavedPanel, followPanel } from '../chart/showSavedChart'
import { eventBus } from '../eventBus'
import type { SyncRecord } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { type Loading, Terms } from '../stores/panelData'
import { useVarietyStore } from '../stores/variety'

/** What a saved chart leaves out, but its user would miss, and the period of its bars: those of the one chosen last may not be there. */
const ownFields = [
  'period',
  'draw_edit_lock',
  'hide_type',
  'magnet_type',
  'continuousDraw',
  'trading_session',
  'zoomInList',
] as const satisfies readonly (keyof _PanelParam)[]

const sizesOf = ({ height, rateLevel, wItem, wItemRect }: Partial<_PanelParam>) => ({
  height,
  rateLevel,
  wItem,
  wItemRect,
})

export interface LiveChart {
  readonly record: SyncRecord
  readonly panelData: Loading
  readonly bars: readonly KLinePoint[]
  readonly precision: number
  readonly xOffset: number
  readonly own: Partial<_PanelParam>
  /** How high each panel is, its zoom and its price scale. */
  readonly scales: ReadonlyMap<string, Partial<_PanelParam>>
}

/** Takes the live chart off the page. A change of it that waits to be saved is saved first, while it can still be told. */
export function putLiveChartAside(): LiveChart | undefined {
  const chart = useChartStore()
  chart.saveNow()
  const record = chart.currentRecord()
  const panel = currentPanel()
  if (!record || !panel) return undefined
  const live: LiveChart = {
    record,
    panelData: chart.loadingNow(),
    // The panel's own list is emptied with it.
    bars: [...webChart_GetPanelPoints(record.name)],
    precision: panel.y_axis.precision,
    xOffset: panel.xOffset,
    // The panel's own records change with its end.
    own: _webchart_obj_copy(Object.fromEntries(ownFields.map((field) => [field, panel[field]])), true),
    scales: new Map([panel, ...panel.child].map((each) => [each.name, { ...sizesOf(each), ...scaleOf(each) }])),
  }
  webChart_DeletePanel(record.name)
  chart.leadTo({ terms: Terms.none, nextAdjustment: undefined })
  return live
}

/** Puts the live chart back on the page, with the bars and the view that it had. */
export function bringLiveChartBack({ record, panelData, bars, xOffset, own, scales }: LiveChart): void {
  const chart = useChartStore()
  const { name } = record
  const panel = createSavedPanel(record)
  // Another device may have gone on with it: that follows now.
  chart.noteBack()
  const { period } = panel
  Object.assign(panel, own)
  for (const each of [panel, ...panel.child]) {
    const kept = scales.get(each.name)
    if (kept) putScaleBack(Object.assign(each, sizesOf(kept)), kept)
  }
  webChart_LayoutPanel(panel, true)
  chart.leadTo(panelData)
  followPanel(panel)
  chart.setPeriod(period)
  webChart_addPoints(panel, [...bars], Direction.older)
  webChart_SetMainPanelXOffset(panel, xOffset)
  webChart_CalcAllIndexData(name, true)
  webChart_CalcAllDrawObj(name)
  webchart_history_center.changePanel(name)
}

/** Once it is back: the terms of its symbol, and the bars that it lacks. */
export function catchUp({ record, panelData }: LiveChart): void {
  useVarietyStore().getVarietyData()
  // Nothing is missing from a chart that shows an older time.
  if (panelData.newFinish) webChart_ShowLoading(record.name, true, loadType.first)
  // The replay may have begun while the chart waited for another symbol or period.
  eventBus.emit(panelData.dataCount > 0 ? 'barsMissed' : 'reloadChart')
}
