/**
 * The user's saved charts, and how the one on show gets among them after a change: onto this device, to the server and to the
 * user's other devices.
 */
import { ref, shallowRef } from 'vue'
import {
  atRest,
  webChart_GetAllDrawIndexFromPanel,
  webChart_GetPanelSyncInfo,
  webChart_ToolType,
} from '../../webchart/engine'
import { showToast } from '../host/kit'
import { t } from '../locales/translator'
import { QuoteSocket } from '../net/QuoteSocket'
import { quotesApi } from '../net/quotesApi'
import type { PushedChart, SyncRecord } from '../records'
import { SocketCmd } from '../tables/sockets'
import type { useChartPeriods } from './chartPeriods'
import { useMainStore } from './main'
import type { usePanelData } from './panelData'
import { useReplayStore } from './replay'
import { joinCharts, openCharts, readOlderCharts, storeCharts } from './storedCharts'
import { noteUnsent } from './unsentCharts'

export const maxSavedCharts = 100
const saveDelay = 1000
/** A finger that stays on the chart for longer holds up no save. */
const longestTouch = 10_000
/** ms. Some web views answer a request for their database late or never, and the chart waits for the older ones when it starts. */
const patience = 1500

export function useChartSaving(
  { panelData, startLoadingAnew, notePanel }: ReturnType<typeof usePanelData>,
  currentPeriod: ReturnType<typeof useChartPeriods>['currentPeriod'],
) {
  const touchChart = ref(false)
  /** The user's charts are kept on the server and on all devices. */
  const chartSync = ref(false)
  /** The user whose saved charts these are; a guest is an empty text. */
  const chartsOf = ref<string>()
  /** Some of them are still to come from this device. */
  const awaitsOlderCharts = ref(false)
  /** Saved charts, newest first. Raw records: they hold hundreds of drawings. */
  const panelList = shallowRef<SyncRecord[]>([])
  /** Settles once the older charts of whoever has the page have come, or can't be read. */
  let olderCharts = Promise.resolve()
  /** The last saved chart found room on the device; the user is told once when it doesn't. */
  let hasRoom = true
  /** The save that waits for the user to pause. */
  let pendingSave: { run: () => Promise<void>; timer?: ReturnType<typeof setTimeout> } | undefined

  function setPanelList(list: SyncRecord[]): void {
    panelList.value = list
    storeCharts(list).then((isStored) => {
      const isOnServer = useMainStore().isLogin && chartSync.value
      if (hasRoom && !isStored && !isOnServer) showToast(t('chart.noRoomForChart'))
      hasRoom = isStored
    })
  }

  /**
   * Brings the charts of whoever has the page now, the newest at once. Most users have no older ones; the others must have
   * them before full screen opens a symbol with the chart saved for it. From a slow phone they come later.
   */
  async function openUserCharts(isAnew = false): Promise<void> {
    const { isLogin, uid } = useMainStore()
    const user = isLogin ? String(uid) : ''
    if (isAnew || chartsOf.value !== user) {
      chartsOf.value = user
      panelList.value = openCharts(user)
      olderCharts = addOlderCharts(user)
    }
    await Promise.race([olderCharts, new Promise((resolve) => setTimeout(resolve, patience))])
    // Whoever has signed in meanwhile has charts of their own.
    if (chartsOf.value !== user) await openUserCharts()
  }

  async function addOlderCharts(user: string): Promise<void> {
    awaitsOlderCharts.value = true
    const older = await readOlderCharts()
    if (chartsOf.value !== user) return
    awaitsOlderCharts.value = false
    if (older.length > 0) panelList.value = joinCharts(panelList.value, older)
  }

  /** The current chart as a saved chart. */
  function currentRecord(): SyncRecord | undefined {
    const { panelName: name, share = false, shareId } = panelData
    const panelInfo = name && webChart_GetPanelSyncInfo(name)
    if (!name || !panelInfo) return undefined
    const drawList = webChart_GetAllDrawIndexFromPanel(name)
      .filter(({ type }) => type !== webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM)
      .map(atRest)
    return {
      name,
      // The bars of the period chosen last may still be on their way.
      panelInfo: { ...panelInfo, period: currentPeriod.value.name },
      drawList,
      sync: chartSync.value,
      share,
      shareId,
      updateTime: Date.now(),
      source: 'APP',
    }
  }

  /** The user has changed the chart on show. From now on it is kept, also one on which nothing was drawn yet. */
  function keepChange(): void {
    notePanel()
    panelData.needSync = true
    syncUserChart()
  }

  /** Saves the chart once the user pauses, at once when its sharing is switched; with `overwrite` sends all charts up. */
  function syncUserChart({ switchShare = false, overwrite = 0 as 0 | 1 } = {}): void {
    if (useReplayStore().isReplay) return
    if (overwrite) {
      sendAllCharts()
      return
    }
    const { panelName, needSync } = panelData
    const isListed = panelList.value.some(({ name }) => name === panelName)
    if (!switchShare && (!needSync || (!isListed && panelList.value.length >= maxSavedCharts))) return
    clearTimeout(pendingSave?.timer)
    pendingSave = { run: () => saveChart(switchShare) }
    waitToSave(switchShare)
  }

  /** Writing many drawings takes longer than a frame: not while a finger moves the chart, nor while it coasts. */
  function waitToSave(isUrgent = false): void {
    if (!pendingSave) return
    clearTimeout(pendingSave.timer)
    const pause = touchChart.value ? longestTouch : saveDelay
    pendingSave.timer = setTimeout(saveNow, isUrgent ? 0 : pause)
  }

  function noteTouch(isMoving: boolean): void {
    if (isMoving === touchChart.value) return
    touchChart.value = isMoving
    waitToSave()
  }

  /** Runs the save that waits, if any. */
  function saveNow(): void {
    const save = pendingSave
    if (!save) return
    pendingSave = undefined
    clearTimeout(save.timer)
    save.run()
  }

  /** A change that waits to be saved is saved first: its chart is about to go away. */
  function resetPanelData(): void {
    saveNow()
    startLoadingAnew()
  }

  function sendAllCharts(): void {
    if (panelList.value.length === 0 || !useMainStore().isLogin || !chartSync.value) return
    const all = panelList.value.map((record) => ({ ...record, sync: true }))
    panelList.value = all
    sendCharts(all, 1).catch(() => {
      // They go out with the next start.
    })
    pushCharts(all)
  }

  /** Gives the id under which a shared chart can be found. */
  async function sendCharts(userSyncLineList: SyncRecord[], overwrite: 0 | 1 = 0): Promise<string> {
    const { uid } = useMainStore()
    const names = userSyncLineList.map(({ name }) => name)
    noteUnsent(uid, names, true)
    const shareId = await quotesApi.syncUserChart({ overwrite, userSyncLineList })
    noteUnsent(uid, names, false)
    return shareId
  }

  function pushCharts(data: PushedChart | SyncRecord[]): void {
    const frame = { cmd: SocketCmd.CHARTSYNC, data: JSON.stringify({ type: 'chartData', data }) }
    QuoteSocket.getInstance(useMainStore().orvToken).send(frame)
  }

  async function saveChart(switchShare: boolean): Promise<void> {
    // The panel of a replay is none of the user's charts.
    const record = useReplayStore().isReplay ? undefined : currentRecord()
    if (!record) return
    panelData.updateTime = record.updateTime
    keepRecord(record)
    const { isLogin, uid } = useMainStore()
    if (!isLogin) return
    // Whether the user keeps charts on the server may not be known yet.
    noteUnsent(uid, [record.name], true)
    if (!(chartSync.value || panelData.share)) return
    if (record.sync) pushCharts(record)
    const isShown = () => panelData.panelName === record.name
    // When the answer comes, these may be another user's charts.
    const isSameUser = () => useMainStore().uid === uid
    try {
      const shareId = await sendCharts([record])
      if (!shareId || !isSameUser()) return
      if (isShown()) panelData.shareId = shareId
      noteShare(record.name, { shareId })
    } catch {
      if (!switchShare || !isSameUser()) return
      const share = !record.share
      if (isShown()) panelData.share = share
      noteShare(record.name, { share })
    }
  }

  /** Notes how a saved chart is shared. The chart itself may have been saved anew, or deleted, in the meantime. */
  function noteShare(name: string, change: Partial<Pick<SyncRecord, 'share' | 'shareId'>>): void {
    const isKnown = (record: SyncRecord) =>
      (Object.keys(change) as (keyof typeof change)[]).every((key) => record[key] === change[key])
    // Every save is answered, and the phone takes long to store many drawings.
    if (panelList.value.every((record) => record.name !== name || isKnown(record))) return
    setPanelList(panelList.value.map((record) => (record.name === name ? { ...record, ...change } : record)))
  }

  /** Puts a saved chart at the front of the list, in place of its older self. */
  function keepRecord(record: SyncRecord): void {
    setPanelList([record, ...panelList.value.filter(({ name }) => name !== record.name)])
  }

  return {
    touchChart,
    chartSync,
    chartsOf,
    awaitsOlderCharts,
    panelList,
    setPanelList,
    openUserCharts,
    olderCharts: () => olderCharts,
    currentRecord,
    keepChange,
    syncUserChart,
    noteTouch,
    saveNow,
    resetPanelData,
    sendCharts,
    pushCharts,
    saveChart,
    keepRecord,
  }
}
