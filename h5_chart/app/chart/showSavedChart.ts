/**
 * Shows saved charts on the page: charts that are opened, incoming changes of the current chart, and the
 * charts of the next user.
 */
import { nextTick, watch } from 'vue'
import {
  type _PanelParam,
  applyCurrentTheme,
  applyIncomingObjects,
  type ChartStock,
  isSameValue,
  isUserEditing,
  loadType,
  page as pageHooks,
  panelPointsMap,
  repairPanelFields,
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
import { objectsByName, readObjects, settingKey, symbolIdOf } from '../stores/savedCharts/changeTimes'
import { findSymbolChart } from '../stores/savedCharts/chartSymbols'
import { findMergeTarget } from '../stores/savedCharts/provisionalCharts'
import { useVarietyStore, withoutTradingData } from '../stores/variety'
import { KLineStyle } from '../tables/chartSettings'
import { ignoreFailure } from './historyLoader'

interface ChartChanges {
  clearDataLoadNew(firstLoad: boolean): Promise<unknown> | undefined
  changeStock(stock: Partial<Stock>, noSync: boolean, withHistory: boolean): void
}

/**
 * If the page was hidden for longer than this, ms, the charts are refreshed once it is visible again. The user may have
 * changed them on another device.
 */
const longAbsenceMs = 5 * 60_000
/** Interval for checking whether the user is still editing the chart, ms. */
const editingCheckMs = 300
const periodField = settingKey('period')

/**
 * Returns the fields of a saved chart that its panel takes over, and repairs damaged ones. The saved record itself
 * stays as it is until the user changes the chart.
 */
function panelFieldsOf({ name, panelInfo }: SyncRecord): Partial<_PanelParam> {
  const { changeTimes, ...settings } = panelInfo
  // Only footprint charts have these options, but an older release keeps them when the footprint is removed.
  if (settings.k_line_type !== KLineStyle.VOLUMEFOOT) delete settings._volume_foot_option
  const { stock, ...fields } = repairPanelFields(name, { ...webChart_GetPanelSyncInfo(name, settings as _PanelParam) })
  return typeof stock?.symbolId === 'string' ? { ...fields, stock } : fields
}

/** Creates the panel of a saved chart with all its drawings and indicators. */
export function createSavedPanel(record: SyncRecord): _PanelParam {
  const { name } = record
  const chart = useChartStore()
  const { panelData, curUtc } = chart
  panelData.panelName = name
  const panel = webChart_CreatePanelParam(name, { ...panelFieldsOf(record), cur_utc: curUtc?.value })
  webChart_CreateKLineDrawObj(panel)
  webChart_InitDraw(structuredClone(readObjects(record)), name, true)
  return panel
}

/**
 * Switches an opened chart to a symbol. This isn't a change by the user, so the user's other devices keep their symbol.
 */
export function setPanelSymbol(panel: _PanelParam, stock: Partial<Stock>): void {
  if (panel.stock?.symbolId === stock.symbolId) return
  webChart_PanelChangeStock(panel.name, { ...stock } as ChartStock)
  useChartStore().updateBaselineSymbol()
}

/**
 * Updates the page's controls after a panel was opened or changed. A panel without colours of its
 * own gets those of the page.
 */
export function applyPanelToPage(panel: _PanelParam): void {
  const chart = useChartStore()
  chart.setPeriod(panel.period)
  chart.panelData.init = true
  chart.notifyPanelChange()
  applyCurrentTheme(panel)
}

/** Replaces the current chart with a saved one. */
export function replaceCurrentChart(record: SyncRecord, symbol: Partial<Stock>): void {
  const chart = useChartStore()
  const symbolStore = useVarietyStore()
  const { name } = record
  chart.resetPanelData()
  webchart_history_center.changePanel(name)
  eventBus.emit('clearIndexData')
  if (chart.panelName) webChart_DeletePanel(chart.panelName)
  const panel = createSavedPanel(record)
  chart.setShownVersion(record)
  setPanelSymbol(panel, symbol)
  applyPanelToPage(panel)
  pageHooks.webChart_create_boundaryLine?.()
  webChart_ShowLoading(name, true, loadType.first)

  const stock = withoutTradingData(panel.stock as Partial<Stock>)
  callNative('changeStock', stock)
  symbolStore.updateStock(stock, { isChange: true })
  // Loads the contract terms, and then the bars.
  symbolStore.getVarietyData()
}

/** Shows incoming changes on the current chart. Returns a function to call after each sign-in and sign-out. */
export function useSavedCharts({ clearDataLoadNew, changeStock }: ChartChanges) {
  const main = useMainStore()
  const chart = useChartStore()
  const symbolStore = useVarietyStore()

  /** Shows a version of the current chart that was made on another device or page. */
  function showIncomingVersion(record: SyncRecord): void {
    const oldVersion = chart.shownVersion
    // The user may have chosen the symbol of the incoming version on another device long ago. The page only switches to
    // that symbol if the user has just chosen it.
    updatePanel(
      record,
      oldVersion,
      symbolIdOf(record) !== (oldVersion && symbolIdOf(oldVersion)) && chart.shouldFollowSymbol(record),
    )
  }

  /**
   * Applies a saved chart to its panel. The loaded bars stay, unless the symbol, the period or the price adjustment
   * changes. The symbol changes only if `shouldSwitchSymbol` is true.
   */
  function updatePanel(record: SyncRecord, oldVersion?: SyncRecord, shouldSwitchSymbol = false): void {
    const { name } = record
    const panel = webChart_GetPanelParamByName(name)
    if (!panel) return
    const { adjustment, stock } = panel
    // The chosen period, even if its bars are still loading.
    const { name: period } = chart.currentPeriod
    const keptFields = shouldSwitchSymbol || symbolIdOf(record) === stock?.symbolId ? [] : ['stock', 'adjustment']
    const newFields = panelFieldsOf(record)
    const { replacedTheme } = panel._themeOption
    // The light or dark theme that the page has switched to stays until the user's theme changes.
    if (replacedTheme && isSameValue(replacedTheme, newFields._themeOption)) keptFields.push('_themeOption')
    const defaults: object = webChart_initPanelParamConfig(name, { stock })
    const previousFields = (oldVersion ? panelFieldsOf(oldVersion) : webChart_GetPanelSyncInfo(name)) ?? {}
    const defaultEntries = Object.keys(previousFields).map((field) => [field, Reflect.get(defaults, field)])
    // Fields that the record doesn't have are reset to their defaults. A price scale that was set manually stays, and
    // so does the price step of its grid cells.
    Object.assign(
      panel,
      omitKeys({ ...Object.fromEntries(defaultEntries), ...newFields }, [...viewFields, ...keptFields]),
    )
    webchart_show_mainPanel_volumn(panel)
    applyPanelToPage(panel)
    const hasNewObjects = applyIncomingObjects(name, objectsByName(record), oldVersion && objectsByName(oldVersion))
    chart.setShownVersion(record)
    if (panel.stock && panel.stock.symbolId !== stock?.symbolId) {
      changeStock(panel.stock as Partial<Stock>, true, false)
      callNative('changeStock', panel.stock)
      // Loaded lazily, because only pages with order buttons need this code.
      ignoreFailure(import('../widgets/orderTap').then(({ markUnexpectedSymbol }) => markUnexpectedSymbol()))
    } else if (chart.currentPeriod.name !== period || panel.adjustment !== adjustment) {
      ignoreFailure(clearDataLoadNew(true))
    }
    if (hasNewObjects) pageHooks.webChart_create_boundaryLine?.()
  }

  /**
   * Calls `applyChange` with the result of `getPendingChange` as soon as there is one and the user isn't editing the
   * chart. During an edit, a text field would close while the user types, or a dragged drawing would disappear. The
   * user's latest edits are saved first, which may replace or remove the pending change.
   */
  function runWhenNotEditing<Change>(
    getPendingChange: () => Change | undefined | false,
    applyChange: (change: Change) => void,
  ): void {
    function applyOrWait(): void {
      if (!getPendingChange()) return
      if (isUserEditing()) {
        setTimeout(applyOrWait, editingCheckMs)
        return
      }
      chart.saveNow()
      const change = getPendingChange()
      if (change) applyChange(change)
    }
    watch(getPendingChange, applyOrWait)
  }

  runWhenNotEditing(() => chart.incomingChart, showIncomingVersion)
  runWhenNotEditing(() => chart.mustReplaceChart, reopenChart)

  let hiddenAt = Number.POSITIVE_INFINITY
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) hiddenAt = Date.now()
    else if (Date.now() - hiddenAt > longAbsenceMs) chart.refreshCharts()
  })

  /**
   * Replaces the content of the current chart with that of a saved chart for the same symbol. Keeps the view. Also
   * keeps the loaded bars and pending requests for bars, unless the period or the price adjustment changes.
   */
  function adoptSavedChart(record: SyncRecord): void {
    const panel = currentPanel()
    if (!panel) return
    const bars = webChart_GetPanelPoints(panel.name)
    webChart_PanelChangeName(panel, record.name)
    panelPointsMap[record.name] = bars
    chart.panelData.panelName = record.name
    updatePanel(record)
    // Recalculates the width of the price axis, which depended on the previous chart.
    webChart_PanelChangePrecision(record.name, panel.y_axis.precision)
    webChart_refresh_now(panel)
  }

  /** Replaces the current chart with the current user's chart for the symbol, or with a new one. */
  async function reopenChart(): Promise<void> {
    const { panelName, shownVersion } = chart
    const hasUnsavedPeriod = chart.unsavedChanges().includes(periodField)
    const { name: period } = chart.currentPeriod
    chart.clearBaseline()
    // An open sheet must revert its unsaved changes while its chart still exists.
    eventBus.emit('closePopup', true)
    await nextTick()
    if (chart.panelName !== panelName) return
    webchart_history_center.cleanAll()
    // If the current chart was merged into another one, its drawings are in that chart.
    const savedChart =
      (shownVersion && findMergeTarget(shownVersion, chart.panelList)) ??
      (chart.fullStatus ? findSymbolChart(symbolStore.stock.symbolId, chart.panelList) : undefined)
    if (savedChart) {
      const keepsPeriod = hasUnsavedPeriod && savedChart.panelInfo.period !== period
      adoptSavedChart(
        keepsPeriod
          ? chart.changeChart(savedChart, { panelInfo: { ...savedChart.panelInfo, period } }, [periodField])
          : savedChart,
      )
      return
    }
    chart.resetPanelData()
    eventBus.emit('clearIndexData')
    // The new chart keeps the period.
    eventBus.emit('createChart', period)
  }

  /**
   * Shows the charts of the user after a sign-in or sign-out. A user's chart is removed at the sign-out, but a guest's
   * drawings stay for the user who signs in.
   */
  async function showUserCharts(): Promise<void> {
    const { chartsOwner: previousOwner } = chart
    const pendingLoad = chart.loadUserCharts()
    if (!main.isLogin && chart.chartsOwner !== previousOwner && symbolStore.stock.symbolId) {
      webchart_history_center.cleanAll()
      const currentRecord = chart.currentRecord()
      // Makes the current record the baseline, so that unsaved changes of the previous user aren't saved for the next
      // one. The record also contains a newly chosen period whose bars are still loading.
      if (currentRecord) chart.setBaseline(currentRecord)
      if (chart.mustReplaceChart || currentRecord?.drawList.length) reopenChart()
    }
    // The guest's chart belongs to the user now, but a slow database may not have returned it yet. Clears
    // `shownVersion`, because otherwise the missing chart would count as deleted.
    if (main.isLogin && !chart.savedChart) chart.shownVersion = undefined
    await pendingLoad
    await chart.refreshCharts()
  }

  return showUserCharts
}
