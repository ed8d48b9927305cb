/**
 * The user's saved charts, and how the one on show gets among them after a change. `exchange.ts` takes them to the server and
 * to the user's other devices.
 */
import { computed, type Ref, ref, shallowRef } from 'vue'
import {
  asKept,
  atRest,
  isSameObject,
  webChart_GetAllDrawIndexFromPanel,
  webChart_GetPanelSyncInfo,
  webChart_ToolType,
} from '../../../webchart/engine'
import { eventBus } from '../../eventBus'
import { showToast } from '../../host/kit'
import { t } from '../../locales/translator'
import { QuoteSocket } from '../../net/QuoteSocket'
import { quotesApi } from '../../net/quotesApi'
import type { SyncRecord } from '../../records'
import { isStorageWhole } from '../../storage'
import type { FullType } from '../../tables/chartSettings'
import type { useChartPeriods } from '../chartPeriods'
import { useMainStore } from '../main'
import type { usePanelData } from '../panelData'
import { useReplayStore } from '../replay'
import { useBegunCharts } from './beginning'
import { changedThings, type Look } from './changedThings'
import { changedChart, laterThan, objectsOf, panelField, sharing, symbolFields, symbolIn } from './changeTimes'
import { useExchange } from './exchange'
import { isSameVersion, joinCharts } from './joinedChart'
import { serverVersionsOf } from './serverVersions'
import { newestOfEach, openCharts, readGuestCharts, readOlderCharts, readStoredCharts, storeCharts } from './storage'

export const maxSavedCharts = 100
const saveDelay = 1000
/** ms. No change waits longer, also when a finger never leaves the chart. */
const longestWait = 10_000
/** ms. Some web views answer a request for their database late or never, and the chart waits for the older ones when it starts. */
const patience = 1500

/** What was only looked at: a chart isn't kept for its symbol or its period alone. */
const places: readonly string[] = ['stock', 'period'].map(panelField)

export function useChartSaving(
  { panelData, startLoadingAnew, notePanel }: ReturnType<typeof usePanelData>,
  currentPeriod: ReturnType<typeof useChartPeriods>['currentPeriod'],
  fullStatus: Readonly<Ref<FullType>>,
) {
  const touchChart = ref(false)
  /** The user whose saved charts these are; a guest is an empty text. */
  const chartsOf = ref<string>()
  /** Some of them are still to come from this device. */
  const awaitsOlderCharts = ref(false)
  /** Saved charts, newest first. Raw records: they hold hundreds of drawings. */
  const panelList = shallowRef<SyncRecord[]>([])
  /** The version of a saved chart that the page shows. */
  const shownChart = shallowRef<SyncRecord>()
  /** How the chart on show looked when it came or was last saved. What differs since, its user has changed. */
  let look: Look | undefined
  const savedChart = computed(() => panelList.value.find(({ name }) => name === panelData.panelName))
  /** What another device or page has made of the chart on show, until the page shows it. */
  const arrivedChart = computed(() => {
    const isOpen = panelData.init && !useReplayStore().isReplay
    return isOpen && savedChart.value !== shownChart.value ? savedChart.value : undefined
  })
  /** The chart on show, when another device has deleted it before anybody has changed it here. */
  const goneChart = shallowRef<SyncRecord>()
  const { begunCharts, noteBegun, forgetBegun, ownInsteadOf } = useBegunCharts(panelList)
  /** Settles once the older charts of whoever has the page have come, or can't be read. */
  let olderCharts = Promise.resolve()
  /** The last saved chart found room on the device; the user is told once when it doesn't. */
  let hasRoom = true
  /** The save that waits for the user to pause. */
  let waiting: { readonly since: number; timer?: ReturnType<typeof setTimeout> } | undefined

  function setPanelList(list: SyncRecord[]): void {
    panelList.value = list
    storeCharts(list).then((isStored) => {
      const isOnServer = useMainStore().isLogin && exchange.chartSync.value
      if (hasRoom && !isStored && !isOnServer) showToast(t('chart.noRoomForChart'))
      hasRoom = isStored
    })
  }

  const exchange = useExchange({
    service: quotesApi,
    line: () => QuoteSocket.getInstance(useMainStore().orvToken),
    versionsOfUser() {
      const { isLogin, uid } = useMainStore()
      return isLogin ? serverVersionsOf(uid) : undefined
    },
    charts: () => panelList.value,
    setCharts: setPanelList,
    replaceSilently(before, after) {
      if (shownChart.value === before) shownChart.value = after
    },
    isHeldBack: (name) =>
      begunCharts.value.some((begun) => begun.name === name) &&
      (!areChartsKnown.value || supersededChart.value?.begun.name === name),
    haveArrived: forgetBegun,
    chartIsGone(name) {
      if (shownChart.value?.name === name) goneChart.value = shownChart.value
    },
  })
  eventBus.on('quote_socket_opened', exchange.lineIsOpen)
  /** Whether all of the user's charts are known: the server's, the older ones on this device, and what it had lost. */
  const areChartsKnown = computed(
    () => exchange.chartSync.value !== undefined && !awaitsOlderCharts.value && isStorageWhole.value,
  )
  /** A chart that was begun in full screen, and the one that its user has for the symbol. */
  const supersededChart = computed(() => {
    if (!areChartsKnown.value || !fullStatus.value || useReplayStore().isReplay) return undefined
    for (const begun of begunCharts.value) {
      const own = ownInsteadOf(begun)
      if (own) return { begun, own }
    }
    return undefined
  })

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
      if (chartsOf.value !== user) exchange.begin()
      chartsOf.value = user
      const ofGuest = user ? readGuestCharts() : []
      panelList.value = asKnown(openCharts(user)).filter(({ name }) => !exchange.isDeleted(name))
      // They join what the user has for the same symbols.
      for (const { name, panelInfo } of ofGuest) noteBegun({ name, symbolId: panelInfo.stock?.symbolId })
      olderCharts = addOlderCharts(user)
    }
    await Promise.race([olderCharts, new Promise((resolve) => setTimeout(resolve, patience))])
    // Whoever has signed in meanwhile has charts of their own.
    if (chartsOf.value !== user) await openUserCharts()
  }

  async function addOlderCharts(user: string): Promise<void> {
    awaitsOlderCharts.value = true
    const stored = await readOlderCharts()
    if (chartsOf.value !== user) return
    // Of a chart that has changed since, the database has an older version.
    const older = newestOfEach(panelList.value, stored).filter((record) => stored.includes(record))
    awaitsOlderCharts.value = false
    // What the local storage has too much of moves on.
    setPanelList(
      newestOfEach(
        panelList.value,
        older.filter(({ name }) => !exchange.isDeleted(name)),
      ),
    )
  }

  /** What is as it was in the look before keeps its record: most of a thousand drawings are. */
  function currentLook(): Look | undefined {
    const { panelName: name } = panelData
    const panelInfo = name && webChart_GetPanelSyncInfo(name)
    if (!panelInfo) return undefined
    const known = look ? objectsOf(look) : new Map()
    const drawList = webChart_GetAllDrawIndexFromPanel(name)
      .filter(({ type }) => type !== webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM)
      .map((obj) => {
        const old = known.get(obj.name)
        return old && isSameObject(old, asKept(obj)) ? old : atRest(obj)
      })
    return { panelInfo, drawList }
  }

  /** The page shows a saved chart, or a new one. */
  function noteShown(record?: SyncRecord): void {
    shownChart.value = record
    look = undefined
    look = currentLook()
  }

  /** The chart on show is one of another symbol, and not because of its user. */
  function noteSymbol(): void {
    const now = currentLook()
    if (look && now) Object.assign(look.panelInfo, symbolIn(now))
  }

  /** The chart on show as a record. */
  function currentRecord(): SyncRecord | undefined {
    const { panelName: name } = panelData
    const now = currentLook()
    if (!name || !now) return undefined
    const { share = false, shareId = '' } = savedChart.value ?? {}
    return {
      name,
      // The bars of the period chosen last may still be on their way.
      panelInfo: { ...now.panelInfo, period: currentPeriod.value.name },
      drawList: now.drawList,
      sync: Boolean(exchange.chartSync.value),
      share,
      shareId,
      updateTime: laterThan(savedChart.value, shownChart.value),
      source: 'APP',
    }
  }

  /** The names of what the user has changed on the chart on show since it was saved. */
  function unsavedChanges(now = currentRecord()): string[] {
    return look && now ? changedThings(look, now) : []
  }

  /** The user has changed the chart on show: the screens read it anew, and it is saved once its user pauses. */
  function keepChange(): void {
    notePanel()
    if (useReplayStore().isReplay) return
    waiting ??= { since: performance.now() }
    waitToSave()
  }

  /** Writing many drawings takes longer than a frame: not while a finger moves the chart, nor while it coasts. */
  function waitToSave(): void {
    if (!waiting) return
    clearTimeout(waiting.timer)
    const left = waiting.since + longestWait - performance.now()
    waiting.timer = setTimeout(saveNow, touchChart.value ? left : Math.min(left, saveDelay))
  }

  function noteTouch(isMoving: boolean): void {
    if (isMoving === touchChart.value) return
    touchChart.value = isMoving
    waitToSave()
  }

  /** Saves what the user has changed, if anything. */
  function saveNow(): void {
    clearTimeout(waiting?.timer)
    waiting = undefined
    if (storeShownChart()) exchange.send()
  }

  /** The chart on show goes, and nothing of it is saved any more. */
  function letGoOfChart(): void {
    clearTimeout(waiting?.timer)
    waiting = undefined
    shownChart.value = undefined
    look = undefined
  }

  /** A change that waits to be saved is saved first: its chart is about to go away. */
  function resetPanelData(): void {
    saveNow()
    startLoadingAnew()
  }

  /**
   * Puts what the user has changed on the chart on show into a new version of it, together with what has arrived for it and
   * isn't shown yet. With `share`, its sharing is switched. False when there is nothing to save.
   */
  function storeShownChart(share?: boolean): boolean {
    const now = useReplayStore().isReplay ? undefined : currentRecord()
    if (!now) return false
    const { name } = now
    const [before, saved] = [shownChart.value?.name === name ? shownChart.value : undefined, savedChart.value]
    const things = new Set(unsavedChanges(now))
    if (share !== undefined) {
      Object.assign(now, { share, shareId: share ? now.shareId : '' })
      things.add(sharing)
    } else if (!saved) {
      if (panelList.value.length >= maxSavedCharts || [...things].every((thing) => places.includes(thing))) return false
      // Deleted elsewhere, and begun anew here: it isn't shared any more.
      if (before?.share) things.add(sharing)
    }
    if (things.size === 0) return false
    look = { ...now }
    // The page may show another symbol on a chart than the one that it was left with.
    if (before && !symbolFields.some((field) => things.has(field)))
      now.panelInfo = { ...now.panelInfo, ...symbolIn(before) }
    const shown = changedChart(before, now, [...things])
    const record = saved && saved !== before ? joinCharts(shown, saved).record : shown
    shownChart.value = shown
    exchange.forgetDeletion(name)
    setPanelList([record, ...panelList.value.filter((other) => other !== saved)])
    return true
  }

  /** The user has switched whether the chart on show can be seen by everybody. */
  async function shareChart(isOn: boolean): Promise<void> {
    const shareId = savedChart.value?.shareId ?? ''
    if (!storeShownChart(isOn)) return
    const { uid } = useMainStore()
    const { panelName } = panelData
    try {
      await exchange.trySending()
    } catch {
      // It would be told as shared, and nobody could open its link.
      const record = panelList.value.find(({ name }) => name === panelName)
      if (useMainStore().uid !== uid || !record || record.share !== isOn) return
      const back = changedChart(record, { ...record, share: !isOn, shareId, updateTime: laterThan(record) }, [sharing])
      if (shownChart.value === record) shownChart.value = back
      setPanelList(panelList.value.map((other) => (other === record ? back : other)))
      // Other devices have been told, and the server may have it, though its answer was lost.
      exchange.send()
    }
  }

  return {
    touchChart,
    chartsOf,
    awaitsOlderCharts,
    panelList,
    shownChart,
    savedChart,
    arrivedChart,
    goneChart,
    noteShown,
    noteSymbol,
    unsavedChanges,
    noteBegun,
    forgetBegun,
    supersededChart,
    setPanelList,
    openUserCharts,
    olderCharts: () => olderCharts,
    currentRecord,
    keepChange,
    noteTouch,
    saveNow,
    letGoOfChart,
    resetPanelData,
    storeShownChart,
    shareChart,
    chartSync: exchange.chartSync,
    switchSync: exchange.switchSync,
    takeSync: exchange.takeSync,
    learnCharts: exchange.learnCharts,
    sendChanges: exchange.send,
    takePushed: exchange.takePushed,
    takeStored: () => exchange.takeStored(readStoredCharts()),
    bringsSymbol: exchange.bringsSymbol,
    deleteChart: exchange.deleteChart,
  }
}
