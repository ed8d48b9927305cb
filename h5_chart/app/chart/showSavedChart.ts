/** Shows saved charts: one that is opened, what another device has made of the one on show, and those of the next user. */
import { nextTick, watch } from 'vue'
import {
  type _PanelParam,
  type ChartStock,
  isHandAtWork,
  loadType,
  page as pageHooks,
  panelPointsMap,
  readPanelFields,
  showSavedTheme,
  takeArrivedObjects,
  viewFields,
  webChart_CreateKLineDrawObj,
  webChart_CreatePanelParam,
  webChart_DeletePanel,
  webChart_GetPanelParamByName,
  webChart_GetPanelPoints,
  webChart_GetPanelSyncInfo,
  webChart_InitDraw,
  webChart_initPanelParamConfig,
  webChart_PanelChangeName,
  webChart_PanelChangePrecision,
  webChart_PanelChangeStock,
  webChart_refresh_now,
  webChart_ShowLoading,
  webchart_history_center,
  webchart_show_mainPanel_volumn,
} from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { callNative } from '../host/bridge'
import type { Stock, SyncRecord } from '../records'
import { omitKeys } from '../storage'
import { currentPanel, useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { objectsOf, panelField, readObjects, symbolOf } from '../stores/savedCharts/changeTimes'
import { ownChartFor } from '../stores/savedCharts/chartSymbols'
import { chartWithLinesOf } from '../stores/savedCharts/provisionalCharts'
import { asRemembered, useVarietyStore } from '../stores/variety'
import { KLineStyle } from '../tables/chartSettings'
import { unlessFailed } from './historyLoader'

interface ChartChanges {
  clearDataLoadNew(firstLoad: boolean): Promise<unknown> | undefined
  changeStock(stock: Partial<Stock>, noSync: boolean, withHistory: boolean): void
}

/** ms. Who takes up a device again after more than that may have gone on with the charts on another one. */
const longAbsence = 5 * 60_000
/** ms between two looks whether the hand is still at work. */
const handPause = 300
const periodField = panelField('period')

/** What a panel takes over from a saved chart. The record stays as it is: only a change of the user's saves the chart anew. */
function fieldsOf({ name, panelInfo }: SyncRecord): Partial<_PanelParam> {
  const { changeTimes, ...settings } = panelInfo
  // They go with the footprint, though an older page doesn't say so.
  if (settings.k_line_type !== KLineStyle.VOLUMEFOOT) delete settings._volume_foot_option
  const { stock, ...look } = readPanelFields(name, { ...webChart_GetPanelSyncInfo(name, settings as _PanelParam) })
  return typeof stock?.symbolId === 'string' ? { ...look, stock } : look
}

/** Makes the panel of a saved chart, with all that was on it. */
export function createSavedPanel(record: SyncRecord): _PanelParam {
  const { name } = record
  const chart = useChartStore()
  const { panelData, curUtc } = chart
  panelData.panelName = name
  const panel = webChart_CreatePanelParam(name, { ...fieldsOf(record), cur_utc: curUtc?.value })
  webChart_CreateKLineDrawObj(panel)
  webChart_InitDraw(structuredClone(readObjects(record)), name, true)
  return panel
}

/** Shows a chart for this symbol, though it may have been left with another one. The user's other devices go on with theirs. */
export function showForSymbol(panel: _PanelParam, stock: Partial<Stock>): void {
  if (panel.stock?.symbolId === stock.symbolId) return
  webChart_PanelChangeStock(panel.name, { ...stock } as ChartStock)
  useChartStore().noteSymbol()
}

/** The page's own controls follow the chart that has come, and a chart without colours of its own the page. */
export function followPanel(panel: _PanelParam): void {
  const chart = useChartStore()
  chart.setPeriod(panel.period)
  chart.panelData.init = true
  chart.notePanel()
  showSavedTheme(panel)
}

/** Puts a saved chart in the place of the one on show. */
export function showInstead(record: SyncRecord, symbol: Partial<Stock>): void {
  const chart = useChartStore()
  const variety = useVarietyStore()
  const { name } = record
  chart.resetPanelData()
  webchart_history_center.changePanel(name)
  eventBus.emit('clearIndexData')
  if (chart.panelName) webChart_DeletePanel(chart.panelName)
  const panel = createSavedPanel(record)
  chart.noteOpened(record)
  showForSymbol(panel, symbol)
  followPanel(panel)
  pageHooks.webChart_create_boundaryLine?.()
  webChart_ShowLoading(name, true, loadType.first)

  const stock = asRemembered(panel.stock as Partial<Stock>)
  callNative('changeStock', stock)
  variety.updateStock(stock, { isChange: true })
  // The bars come with its terms.
  variety.getVarietyData()
}

export function useSavedCharts({ clearDataLoadNew, changeStock }: ChartChanges) {
  const main = useMainStore()
  const chart = useChartStore()
  const variety = useVarietyStore()

  /** Shows what another device made of the chart on show. */
  function applyRecord(record: SyncRecord): void {
    const before = chart.shownVersion
    // A list says where this chart has gone, not what its user wants to see here.
    putOnPanel(record, before, symbolOf(record) !== (before && symbolOf(before)) && chart.bringsSymbol(record))
  }

  /** Puts a saved chart under the bars that are there. Others are loaded only for another period, or another symbol that it brings. */
  function putOnPanel(record: SyncRecord, before?: SyncRecord, isMoved = false): void {
    const { name } = record
    const panel = webChart_GetPanelParamByName(name)
    if (!panel) return
    const { adjustment, stock } = panel
    // Its bars may still be on their way.
    const { name: period } = chart.currentPeriod
    const ownFields = isMoved || symbolOf(record) === stock?.symbolId ? [] : ['stock', 'adjustment']
    const usual: object = webChart_initPanelParamConfig(name, { stock })
    const onShow = (before ? fieldsOf(before) : webChart_GetPanelSyncInfo(name)) ?? {}
    const known = Object.keys(onShow).map((field) => [field, Reflect.get(usual, field)])
    // What the record doesn't have is as on a new chart. A price scale that is set by hand stays, and with it the price step
    // of its cells.
    Object.assign(panel, omitKeys({ ...Object.fromEntries(known), ...fieldsOf(record) }, [...viewFields, ...ownFields]))
    webchart_show_mainPanel_volumn(panel)
    followPanel(panel)
    const hasNewObjects = takeArrivedObjects(name, objectsOf(record), before && objectsOf(before))
    chart.noteOpened(record)
    if (panel.stock && panel.stock.symbolId !== stock?.symbolId) {
      changeStock(panel.stock as Partial<Stock>, true, false)
      callNative('changeStock', panel.stock)
    } else if (chart.currentPeriod.name !== period || panel.adjustment !== adjustment) {
      unlessFailed(clearDataLoadNew(true))
    }
    if (hasNewObjects) pageHooks.webChart_create_boundaryLine?.()
  }

  /**
   * Acts on a reason as soon as there is one and no hand is at work on the chart: a text would close under the keyboard, a drawing
   * go with the finger. What the user has just done is saved first, which may change the reason or end it.
   */
  function onceAtRest<Reason>(findReason: () => Reason | undefined | false, act: (reason: Reason) => void): void {
    function tryNow(): void {
      if (!findReason()) return
      if (isHandAtWork()) {
        setTimeout(tryNow, handPause)
        return
      }
      chart.saveNow()
      const reason = findReason()
      if (reason) act(reason)
    }
    watch(findReason, tryNow)
  }

  // What another device, or another page of the app, has made of the chart on show.
  onceAtRest(() => chart.arrivedChart, applyRecord)
  onceAtRest(() => chart.hasToGo, openAnew)

  let hiddenAt = Number.POSITIVE_INFINITY
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) hiddenAt = Date.now()
    else if (Date.now() - hiddenAt > longAbsence) chart.learnCharts()
  })

  /** The chart on show becomes a saved one of its symbol, and keeps its bars, with what is on its way for them, and its view. */
  function goOnWith(record: SyncRecord): void {
    const panel = currentPanel()
    if (!panel) return
    const bars = webChart_GetPanelPoints(panel.name)
    webChart_PanelChangeName(panel, record.name)
    panelPointsMap[record.name] = bars
    chart.panelData.panelName = record.name
    putOnPanel(record)
    // The price axis is as wide as this chart needs it, whatever stood beside the bars before.
    webChart_PanelChangePrecision(record.name, panel.y_axis.precision)
    webChart_refresh_now(panel)
  }

  /** Shows what the user who has the page now has made of the symbol. */
  async function openAnew(): Promise<void> {
    const { panelName, shownVersion } = chart
    const hasChosenPeriod = chart.unsavedChanges().includes(periodField)
    const { name: period } = chart.currentPeriod
    chart.letGoOfChart()
    // An open sheet takes back what it hasn't saved, while its chart is still there.
    eventBus.emit('closePopup', true)
    await nextTick()
    if (chart.panelName !== panelName) return
    webchart_history_center.cleanAll()
    // The one to which it has gone along has its lines.
    const next =
      (shownVersion && chartWithLinesOf(shownVersion, chart.panelList)) ??
      (chart.fullStatus ? ownChartFor(variety.stock.symbolId, chart.panelList) : undefined)
    if (next) {
      const isOther = hasChosenPeriod && next.panelInfo.period !== period
      goOnWith(isOther ? chart.changeChart(next, { panelInfo: { ...next.panelInfo, period } }, [periodField]) : next)
      return
    }
    chart.resetPanelData()
    eventBus.emit('clearIndexData')
    // Whoever looks at the bars goes on in the same period.
    eventBus.emit('createChart', period)
  }

  /** Another user has the page, or a guest. A chart leaves with its user; what a guest has drawn goes along. */
  async function changeUser(): Promise<void> {
    const { chartsOf } = chart
    const older = chart.loadUserCharts()
    if (!main.isLogin && chart.chartsOf !== chartsOf && variety.stock.symbolId) {
      webchart_history_center.cleanAll()
      const left = chart.currentRecord()
      // The next user has chosen none of it, nor the period whose bars are on their way.
      if (left) chart.noteLook(left)
      if (chart.hasToGo || left?.drawList.length) openAnew()
    }
    // A silent database hasn't told yet that it is the user's by now.
    if (main.isLogin && !chart.savedChart) chart.shownVersion = undefined
    await older
    await chart.learnCharts()
  }

  return changeUser
}
