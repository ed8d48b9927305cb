/**
 * Removes the live chart from the page while a replay is open. Restores it afterwards, with the bars that it has
 * missed. The replay has a panel of its own, so that nothing from the replay gets into the user's saved charts.
 */
import {
  type _PanelParam,
  _webchart_obj_copy,
  copyPriceScale,
  type KLinePoint,
  loadType,
  restorePriceScale,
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
import { applyPanelToPage, createSavedPanel } from '../chart/showSavedChart'
import { eventBus } from '../eventBus'
import type { SyncRecord } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { type LoadingState, TermsState } from '../stores/panelData'
import { useVarietyStore } from '../stores/variety'

/**
 * Panel fields whose current values a saved chart doesn't contain, but that must survive a replay. A saved chart also
 * has a `period`, but this is the one that was chosen last, whose bars may still be loading. And it has the theme that
 * the user has chosen, but the panel may have that of the page's light or dark mode.
 */
const unsavedFields = [
  'period',
  'draw_edit_lock',
  'hide_type',
  'magnet_type',
  'continuousDraw',
  'trading_session',
  'zoomInList',
  '_themeOption',
] as const satisfies readonly (keyof _PanelParam)[]

const sizeFields = ['height', 'rateLevel', 'wItem', 'wItemRect'] as const

const pickFields = (panel: Partial<_PanelParam>, fields: readonly (keyof _PanelParam)[]): Partial<_PanelParam> =>
  Object.fromEntries(fields.map((field) => [field, panel[field]]))

export interface LiveChart {
  readonly record: SyncRecord
  readonly panelData: LoadingState
  readonly bars: readonly KLinePoint[]
  readonly precision: number
  readonly xOffset: number
  readonly unsavedValues: Partial<_PanelParam>
  /** The height, zoom and price scale of each panel, by its name. */
  readonly scales: ReadonlyMap<string, Partial<_PanelParam>>
}

/**
 * Removes the live chart from the page, and returns what is needed to restore it. Saves the user's pending changes
 * first, because they can't be detected without the panel.
 */
export function suspendLiveChart(): LiveChart | undefined {
  const chart = useChartStore()
  chart.saveNow()
  const liveChart = copyLiveChart()
  if (!liveChart) return undefined
  webChart_DeletePanel(liveChart.record.name)
  // The bars of the replay must not wait for the contract terms of the live symbol.
  chart.resetLoading({ contractTerms: TermsState.optional, pendingAdjustment: undefined })
  return liveChart
}

/**
 * Copies the state of the live chart, because deleting the panel empties the list of bars and changes nested records.
 */
function copyLiveChart(): LiveChart | undefined {
  const chart = useChartStore()
  const record = chart.currentRecord()
  const panel = currentPanel()
  if (!record || !panel) return undefined

  const scales = new Map<string, Partial<_PanelParam>>()
  for (const scaledPanel of [panel, ...panel.child])
    scales.set(scaledPanel.name, { ...pickFields(scaledPanel, sizeFields), ...copyPriceScale(scaledPanel) })
  return {
    record,
    panelData: chart.copyLoadingState(),
    bars: [...webChart_GetPanelPoints(record.name)],
    precision: panel.y_axis.precision,
    xOffset: panel.xOffset,
    unsavedValues: _webchart_obj_copy(pickFields(panel, unsavedFields), true),
    scales,
  }
}

function restoreScales(mainPanel: _PanelParam, scales: LiveChart['scales']): void {
  for (const panel of [mainPanel, ...mainPanel.child]) {
    const scale = scales.get(panel.name)
    if (!scale) continue
    Object.assign(panel, pickFields(scale, sizeFields))
    restorePriceScale(panel, scale)
  }
  webChart_LayoutPanel(mainPanel, true)
}

/** Restores the live chart on the page, with its previous bars and view. */
export function restoreLiveChart({ record, panelData, bars, xOffset, unsavedValues, scales }: LiveChart): void {
  const chart = useChartStore()
  const panel = createSavedPanel(record)
  // Makes the restored content the baseline to detect the user's next changes. Changes from other
  // devices are applied later.
  chart.resetBaseline()

  // The period that the user has chosen last. The bars may still have the previous one, which is in `unsavedValues`.
  const chosenPeriod = panel.period
  Object.assign(panel, unsavedValues)
  restoreScales(panel, scales)
  chart.resetLoading(panelData)
  applyPanelToPage(panel)
  chart.setPeriod(chosenPeriod)

  webChart_addPoints(panel, [...bars], Direction.older)
  webChart_SetMainPanelXOffset(panel, xOffset)
  webChart_CalcAllIndexData(panel.name, true)
  webChart_CalcAllDrawObj(panel.name)
  webchart_history_center.changePanel(panel.name)
}

/** Loads what the restored chart lacks: the contract terms of its symbol, and the newest bars. */
export function loadMissingData({ record, panelData }: LiveChart): void {
  useVarietyStore().getVarietyData()
  const { newFinish: hadNewestBars, dataCount } = panelData
  if (hadNewestBars) webChart_ShowLoading(record.name, true, loadType.first)
  // `barsMissed` loads nothing if the chart only had older bars. If the first bars were still loading when the replay
  // opened, reloads the whole chart, which may have the bars of another symbol or period.
  eventBus.emit(dataCount > 0 ? 'barsMissed' : 'reloadChart')
}
