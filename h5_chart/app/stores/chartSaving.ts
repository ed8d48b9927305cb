/**
 * The user's saved charts, and how the one on show gets among them after a change. `chartExchange.ts` takes them to the server
 * and to the user's other devices.
 */
import { computed, ref, shallowRef } from 'vue'
import {
  atRest,
  isChanged,
  isPanelField,
  takeChanged,
  webChart_GetAllDrawIndexFromPanel,
  webChart_GetPanelSyncInfo,
  webChart_ToolType,
} from '../../webchart/engine'
import { showToast } from '../host/kit'
import { t } from '../locales/translator'
import type { SyncRecord } from '../records'
import { useChartExchange } from './chartExchange'
import type { useChartPeriods } from './chartPeriods'
import { useMainStore } from './main'
import { isSameVersion, laterThan, mergeChart, shareField } from './mergedChart'
import type { usePanelData } from './panelData'
import { useReplayStore } from './replay'
import { joinCharts, openCharts, readOlderCharts, storeCharts } from './storedCharts'
import { noteChanges } from './unsentCharts'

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
  /** The user whose saved charts these are; a guest is an empty text. */
  const chartsOf = ref<string>()
  /** Some of them are still to come from this device. */
  const awaitsOlderCharts = ref(false)
  /** Saved charts, newest first. Raw records: they hold hundreds of drawings. */
  const panelList = shallowRef<SyncRecord[]>([])
  /** The saved chart that the page shows. */
  const shownChart = shallowRef<SyncRecord>()
  const savedChart = computed(() => panelList.value.find(({ name }) => name === panelData.panelName))
  /** What another device or page has made of the chart on show, until the page shows it. */
  const arrivedChart = computed(() => {
    const isOpen = panelData.init && !useReplayStore().isReplay
    return isOpen && savedChart.value !== shownChart.value ? savedChart.value : undefined
  })
  /** Settles once the older charts of whoever has the page have come, or can't be read. */
  let olderCharts = Promise.resolve()
  /** The last saved chart found room on the device; the user is told once when it doesn't. */
  let hasRoom = true
  /** The save that waits for the user to pause. */
  let pendingSave: { run: () => unknown; timer?: ReturnType<typeof setTimeout> } | undefined

  function setPanelList(list: SyncRecord[]): void {
    panelList.value = list
    storeCharts(list).then((isStored) => {
      const isOnServer = useMainStore().isLogin && exchange.chartSync.value
      if (hasRoom && !isStored && !isOnServer) showToast(t('chart.noRoomForChart'))
      hasRoom = isStored
    })
  }

  /** Puts saved charts in the place of others, without a change that the page would have to show. */
  function replaceChart(before: SyncRecord, after: SyncRecord): void {
    if (shownChart.value === before) shownChart.value = after
    setPanelList(panelList.value.map((record) => (record === before ? after : record)))
  }

  const exchange = useChartExchange({ panelData, panelList, setPanelList, replaceChart, arrivedChart })

  /** A chart that the page has already keeps its record, so that nothing is shown or written out anew. */
  function asKnown(list: readonly SyncRecord[]): SyncRecord[] {
    const known = new Map(panelList.value.map((record) => [record.name, record]))
    return list.map((record) => {
      const own = known.get(record.name)
      return own && isSameVersion(own, record) ? own : record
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
      if (chartsOf.value !== user) {
        exchange.begin()
        // The next user's drawings are none of the public's business.
        Object.assign(panelData, { share: false, shareId: '' })
      }
      chartsOf.value = user
      panelList.value = asKnown(openCharts(user))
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
    // What the local storage has too much of moves on.
    setPanelList(
      joinCharts(
        panelList.value,
        older.filter(({ name }) => !exchange.isDeleted(name)),
      ),
    )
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
      sync: Boolean(exchange.chartSync.value),
      share,
      shareId,
      updateTime: laterThan(savedChart.value, shownChart.value),
      source: 'APP',
    }
  }

  /** The user has changed the chart on show. From now on it is kept, also one on which nothing was drawn yet. */
  function keepChange(): void {
    notePanel()
    panelData.needSync = true
    syncUserChart()
  }

  const hasPlace = () => Boolean(savedChart.value) || panelList.value.length < maxSavedCharts

  /** Saves the chart once the user pauses, at once when its sharing is switched. */
  function syncUserChart({ switchShare = false } = {}): void {
    if (useReplayStore().isReplay || (!switchShare && !(panelData.needSync && hasPlace()))) return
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

  /** Runs the save that waits, if any. The word of what the user has just done may still be on its way. */
  function saveNow(): void {
    const save = pendingSave
    pendingSave = undefined
    clearTimeout(save?.timer)
    if (save) save.run()
    else if (isChanged(panelData.panelName ?? '') && hasPlace()) saveChart()
  }

  /** A change that waits to be saved is saved first: its chart is about to go away. */
  function resetPanelData(): void {
    saveNow()
    startLoadingAnew()
  }

  /**
   * Puts the chart on show at the front of the saved ones, together with what has arrived for it and isn't shown yet. False
   * for the panel of a replay, which is none of the user's charts.
   */
  function storeShownChart(isShareSwitched = false): boolean {
    const shown = useReplayStore().isReplay ? undefined : currentRecord()
    if (!shown) return false
    const { name, updateTime } = shown
    const isNew = !savedChart.value
    const objects = new Set(shown.drawList.map((obj) => obj.name))
    // Another device may begin the same chart anew, once it was deleted: all that is on it here is this user's.
    const touched = [...takeChanged(name), ...(isShareSwitched ? [shareField] : []), ...(isNew ? objects : [])]
    const isDeleted = (changed: string) => changed !== shareField && !isPanelField(changed) && !objects.has(changed)
    const changes = Object.fromEntries(
      touched.map((changed) => [changed, isDeleted(changed) ? -updateTime : updateTime]),
    )
    const record = arrivedChart.value ? mergeChart(shown, arrivedChart.value, changes) : shown
    if (record === shown) shownChart.value = record
    Object.assign(panelData, { needSync: true, updateTime: record.updateTime })
    const { isLogin, uid } = useMainStore()
    if (isLogin && (isNew || touched.length > 0)) noteChanges(uid, name, changes)
    exchange.forgetDeletion(name)
    setPanelList([record, ...panelList.value.filter((other) => other.name !== name)])
    return true
  }

  async function saveChart(isShareSwitched = false): Promise<void> {
    if (!storeShownChart(isShareSwitched)) return
    if (!isShareSwitched) {
      exchange.send()
      return
    }
    const { uid } = useMainStore()
    const { panelName, share } = panelData
    try {
      await exchange.trySending()
    } catch {
      // It would be told as shared, and nobody could open its link.
      const record = panelList.value.find(({ name }) => name === panelName)
      if (useMainStore().uid !== uid || !record || record.share !== share) return
      replaceChart(record, { ...record, share: !share })
      if (panelData.panelName === panelName) panelData.share = !share
    }
  }

  return {
    touchChart,
    chartsOf,
    awaitsOlderCharts,
    panelList,
    shownChart,
    arrivedChart,
    setPanelList,
    openUserCharts,
    olderCharts: () => olderCharts,
    currentRecord,
    keepChange,
    syncUserChart,
    noteTouch,
    saveNow,
    resetPanelData,
    storeShownChart,
    saveChart,
    chartSync: exchange.chartSync,
    switchSync: exchange.switchSync,
    takeSync: exchange.takeSync,
    learnCharts: exchange.learnCharts,
    sendChanges: exchange.send,
    takePushed: exchange.takePushed,
    takeStored: exchange.takeStored,
    bringsSymbol: exchange.bringsSymbol,
    deleteChart: exchange.deleteChart,
  }
}
