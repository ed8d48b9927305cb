/**
 * Keeps the saved charts of the current user. They come from this device (`storage.ts`), the server and the user's
 * other devices (`syncCharts.ts`). The current chart is added when the user changes it (`currentChart.ts`).
 */
import { type Ref, ref, shallowRef } from 'vue'
import { isFirstStart } from '../../../chartRows'
import { eventBus } from '../../eventBus'
import { showToast } from '../../host/uiKit'
import { t } from '../../locales/translator'
import { QuoteSocket } from '../../net/QuoteSocket'
import { quotesApi } from '../../net/quotesApi'
import type { SyncRecord } from '../../records'
import type { FullType } from '../../tables/chartSettings'
import { useMainStore } from '../main'
import { nextVersion } from './changeTimes'
import { findSymbolChart } from './chartSymbols'
import { loadAllCharts, loadLocallyStoredCharts, mergeChartLists, readStoredCharts, storeCharts } from './storage'
import { useChartSyncer } from './syncCharts'
import { syncStatesOf } from './syncStates'

const maxSavedCharts = 100
/**
 * Maximum time that `loadUserCharts` waits for the database, ms. In some web views, the
 * database responds late or never.
 */
const maxDatabaseWaitMs = 1500

export function useUserCharts(fullStatus: Readonly<Ref<FullType>>) {
  /** The id of the user whose charts are loaded, or an empty text for a guest. Undefined before the first load. */
  const chartsOwner = ref<string>()
  /** The user's saved charts, newest first. Shallow, because the records contain hundreds of drawings. */
  const panelList = shallowRef<SyncRecord[]>([])
  /**
   * Resolves when all charts on this device are loaded or can't be read. Resolves at once on a new
   * device, which has no charts.
   */
  let allChartsPromise = Promise.resolve()
  let hasWarned = false

  /** Tells the user that a chart couldn't be saved. The message is only repeated after there was space again. */
  function warnIfFull(hasSpace: boolean): void {
    if (!hasSpace && !hasWarned) showToast(t('chart.noRoomForChart'))
    // While the list of charts is full, a successful save doesn't reset `hasWarned`: it only means that there is space
    // for changes of existing charts.
    hasWarned = !hasSpace || (hasWarned && panelList.value.length >= maxSavedCharts)
  }

  /**
   * Whether there is no space for a new chart. In full screen, the list only counts as full once the server's list is
   * known, because the new chart may be merged into a chart from there and then needs no space.
   */
  const isListFull = (charts: readonly SyncRecord[] = panelList.value) =>
    charts.length >= maxSavedCharts && (syncer.chartSync.value !== undefined || !fullStatus.value)

  /**
   * Returns the saved chart that full screen opens for a symbol. If the list is full, the oldest chart
   * is reused for the symbol.
   */
  const fullScreenChartFor = (symbolId?: string, charts: readonly SyncRecord[] = panelList.value) =>
    findSymbolChart(symbolId, charts) ?? (isListFull(charts) ? charts.at(-1) : undefined)

  function setCharts(charts: SyncRecord[]): void {
    panelList.value = charts
    storeCharts(charts).then((isStored) =>
      warnIfFull(isStored || Boolean(useMainStore().isLogin && syncer.chartSync.value)),
    )
  }

  const syncer = useChartSyncer({
    service: quotesApi,
    socket: () => QuoteSocket.getInstance(useMainStore().orvToken),
    userSyncStates: () => syncStatesOf(chartsOwner.value ?? ''),
    isSignedIn: () => useMainStore().isLogin,
    charts: () => panelList.value,
    setCharts,
    fullScreenChartFor,
  })
  eventBus.on('quote_socket_opened', syncer.syncAfterReconnect)

  /**
   * Loads the charts of the current user. Usually resolves when all of them are loaded, because full screen opens a
   * symbol with its saved chart. If the database is slow, it resolves earlier, and the remaining charts follow.
   */
  async function loadUserCharts(): Promise<void> {
    const { isLogin, uid } = useMainStore()
    const owner = isLogin ? String(uid) : ''
    if (chartsOwner.value !== owner) {
      const isNewDevice = isFirstStart && chartsOwner.value === undefined
      chartsOwner.value = owner
      syncer.startSession()
      panelList.value = loadLocallyStoredCharts(owner)
      const loadPromise = addStoredCharts(owner)
      allChartsPromise = isNewDevice ? Promise.resolve() : loadPromise
    }
    await Promise.race([allChartsPromise, new Promise((resolve) => setTimeout(resolve, maxDatabaseWaitMs))])
    // Another user may have signed in meanwhile.
    if (chartsOwner.value !== owner) await loadUserCharts()
  }

  async function addStoredCharts(owner: string): Promise<void> {
    const storedCharts = await loadAllCharts()
    if (!storedCharts || chartsOwner.value !== owner) return
    setCharts(mergeChartLists(panelList.value, storedCharts))
    // If the server's list has already been applied, loads it again, because these charts were missing then.
    if (syncer.chartSync.value !== undefined) syncer.refreshCharts()
  }

  /**
   * Changes any saved chart on this device and, if Sync is on, on the user's other devices. `changedKeys` has the
   * keys of all changed items.
   */
  function changeChart(record: SyncRecord, changes: Partial<SyncRecord>, changedKeys: readonly string[]): SyncRecord {
    const changedChart = nextVersion(record, changes, changedKeys)
    setCharts(panelList.value.map((chart) => (chart === record ? changedChart : chart)))
    syncer.uploadChanges()
    return changedChart
  }

  return {
    chartsOwner,
    panelList,
    setCharts,
    warnIfFull,
    loadUserCharts,
    isListFull,
    fullScreenChartFor,
    changeChart,
    syncer,
    /** Call when another page of the app has stored this user's charts. */
    reloadStoredCharts: () => syncer.applyStoredCharts(readStoredCharts()),
  }
}
