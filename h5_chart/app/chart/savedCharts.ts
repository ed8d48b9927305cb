/** The user's saved charts: where they come from at the start, how one is shown, and what another device changes in them. */
import { nextTick, watch } from 'vue'
import {
  type _PanelParam,
  isChanged,
  isHandAtWork,
  page as pageHooks,
  readPanelFields,
  showSavedTheme,
  takeArrivedObjects,
  webChart_CreateKLineDrawObj,
  webChart_CreatePanelParam,
  webChart_GetPanelParamByName,
  webChart_GetPanelSyncInfo,
  webChart_InitDraw,
  webchart_history_center,
} from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { callNative } from '../host/bridge'
import type { Stock, SyncRecord } from '../records'
import { omitKeys } from '../storage'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { viewFields } from '../stores/mergedChart'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { unlessFailed } from './historyLoader'

interface ChartChanges {
  clearDataLoadNew(firstLoad: boolean): Promise<unknown> | undefined
  changeStock(stock: Partial<Stock>, noSync: boolean, withHistory: boolean): void
}

/** ms between two looks whether the hand is still at work. */
const handPause = 300

/** What a panel takes over from a saved chart. The record stays as it is: only a change of the user's saves the chart anew. */
function lookOf({ name, panelInfo }: SyncRecord): Partial<_PanelParam> {
  const { stock, ...look } = readPanelFields(name, { ...webChart_GetPanelSyncInfo(name, panelInfo as _PanelParam) })
  return typeof stock?.symbolId === 'string' ? { ...look, stock } : look
}

/** Makes the panel of a saved chart, with all that was on it. */
export function createSavedPanel(record: SyncRecord): _PanelParam {
  const { name, drawList, updateTime, share, shareId } = record
  const chart = useChartStore()
  const { panelData, curUtc } = chart
  chart.shownChart = record
  Object.assign(panelData, {
    panelName: name,
    needSync: true,
    updateTime,
    share: Boolean(share),
    shareId: shareId ?? '',
  })
  const panel = webChart_CreatePanelParam(name, { ...lookOf(record), cur_utc: curUtc?.value })
  webChart_CreateKLineDrawObj(panel)
  webChart_InitDraw(structuredClone(drawList), name, true)
  return panel
}

/** The page's own controls follow the chart that has come, and a chart without colours of its own the page. */
export function followPanel(panel: _PanelParam): void {
  const chart = useChartStore()
  chart.setPeriod(panel.period)
  chart.panelData.init = true
  chart.notePanel()
  showSavedTheme(panel)
}

export function useSavedCharts({ clearDataLoadNew, changeStock }: ChartChanges) {
  const main = useMainStore()
  const chart = useChartStore()
  const variety = useVarietyStore()
  const { panelData } = chart

  /** Shows on the open chart what another device made of it. */
  function applyRecord(record: SyncRecord): void {
    const { name, drawList, share, shareId, updateTime } = record
    const panel = webChart_GetPanelParamByName(name)
    if (!panel) return
    const before = chart.shownChart
    chart.shownChart = record
    const { adjustment, stock } = panel
    // Its bars may still be on their way.
    const { name: period } = chart.currentPeriod
    // A price scale that is set by hand stays, and with it the price step of its cells.
    Object.assign(panel, omitKeys(lookOf(record), viewFields))
    Object.assign(panelData, { share, shareId, updateTime })
    followPanel(panel)
    const hasNewObjects = takeArrivedObjects(name, drawList, before?.drawList)
    if (panel.stock && panel.stock.symbolId !== stock?.symbolId) {
      changeStock(panel.stock as Partial<Stock>, true, false)
      callNative('changeStock', panel.stock)
    } else if (chart.currentPeriod.name !== period || panel.adjustment !== adjustment) {
      unlessFailed(clearDataLoadNew(true))
    }
    if (hasNewObjects) pageHooks.webChart_create_boundaryLine?.()
  }

  /**
   * Shows what another device, or another page of the app, has made of the open chart. It waits for a hand that is at work on
   * the chart: a text would close under the keyboard, a drawing go with the finger.
   */
  function showArrived(): void {
    if (!chart.arrivedChart) return
    if (isHandAtWork()) {
      setTimeout(showArrived, handPause)
      return
    }
    // What the user has just done isn't saved yet.
    if (isChanged(chart.arrivedChart.name)) chart.storeShownChart()
    const record = chart.arrivedChart
    if (!record) return
    const { symbolId } = record.panelInfo.stock ?? {}
    // A list says where this chart has gone, not what its user wants to see here.
    if (symbolId && symbolId !== variety.stock.symbolId && !chart.bringsSymbol(record)) openAnew()
    else applyRecord(record)
    chart.sendChanges()
  }
  watch(() => chart.arrivedChart, showArrived)

  /** Another page of the app, with the same user, has stored its charts. */
  const readAnew = () => (chart.chartSync ? chart.takeStored() : chart.openUserCharts(true))

  /** From the server for a signed-in user who keeps charts there, else from this device. Settles after the first try. */
  async function getSyncChartList(): Promise<void> {
    const { uid } = main
    await chart.learnCharts()
    if (!chart.awaitsOlderCharts) return
    await chart.olderCharts()
    if (main.uid !== uid) return
    if (hasSavedInstead()) openAnew()
    // The list has said nothing of those.
    await chart.learnCharts()
  }

  /** A chart that nobody has changed gives way to the saved one with which full screen goes on. */
  const hasSavedInstead = () =>
    Boolean(chart.fullStatus) &&
    !panelData.needSync &&
    !useReplayStore().isReplay &&
    chart.panelList.some(({ panelInfo }) => panelInfo.stock?.symbolId === variety.stock.symbolId)

  /** Opens the symbol once more, with what the user who has the page now has made of it. */
  async function openAnew(): Promise<void> {
    const { panelName } = chart
    // Nothing of this chart is saved from here on.
    panelData.needSync = false
    // An open sheet takes back what it hasn't saved, while its chart is still there.
    eventBus.emit('closePopup')
    await nextTick()
    if (chart.panelName !== panelName) return
    eventBus.emit('cancelGetKLineData')
    chart.resetPanelData()
    webchart_history_center.cleanAll()
    eventBus.emit('clearIndexData')
    eventBus.emit('createChart')
  }

  /**
   * Another user has the page, or a guest. A chart that its user has changed leaves with the user; what a guest has drawn goes
   * along.
   */
  async function changeUser(): Promise<void> {
    const { chartsOf } = chart
    const older = chart.openUserCharts()
    const mustGo = main.isLogin ? hasSavedInstead() : panelData.needSync && !useReplayStore().isReplay
    if (chart.chartsOf !== chartsOf && variety.stock.symbolId && mustGo) openAnew()
    await older
    await getSyncChartList()
  }

  return { getSyncChartList, changeUser, readAnew }
}
