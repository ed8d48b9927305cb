/**
 * The chart on show, as a saved one: what its user changes on it becomes a new version among the user's charts, and what another
 * device has made of it waits until the page can show it.
 */
import { computed, type Ref, ref, shallowRef } from 'vue'
import type { Beginning, SyncRecord } from '../../records'
import type { FullType } from '../../tables/chartSettings'
import type { useChartPeriods } from '../chartPeriods'
import { useMainStore } from '../main'
import type { usePanelData } from '../panelData'
import { useReplayStore } from '../replay'
import { useBeginnings, withDrawingsOf } from './beginning'
import { changedChart, laterThan, places, sharing, symbolFields, symbolIn } from './changeTimes'
import { joinCharts, versionOf } from './joinedChart'
import { useLook } from './look'
import { maxSavedCharts, useUserCharts } from './userCharts'

const saveDelay = 1000
/** ms. No change waits longer, also when a finger never leaves the chart. */
const longestWait = 10_000

export function useOpenChart(
  { panelData, startLoadingAnew, notePanel }: ReturnType<typeof usePanelData>,
  currentPeriod: ReturnType<typeof useChartPeriods>['currentPeriod'],
  fullStatus: Readonly<Ref<FullType>>,
) {
  /** The version of a saved chart that the page shows. */
  const shownVersion = shallowRef<SyncRecord>()
  const look = useLook(() => panelData.panelName)
  /** The version on show of a chart that somebody else has deleted. */
  const deletedVersion = shallowRef<SyncRecord>()
  const touchChart = ref(false)
  /** The save that waits for the user to pause. */
  let waiting: { readonly since: number; timer?: ReturnType<typeof setTimeout> } | undefined

  const { areChartsKnown, noteRoom, trySending, dropBegun, ...userCharts } = useUserCharts({
    chartIsGone(name) {
      if (shownVersion.value?.name === name) deletedVersion.value = shownVersion.value
    },
    isHeldBack(name) {
      const begun = begunCharts.value.find((other) => other.name === name)
      return begun !== undefined && (!areChartsKnown.value || (fullStatus.value > 0 && Boolean(ownInsteadOf(begun))))
    },
  })
  const { panelList, setPanelList, chartSync, sendChanges } = userCharts
  const { unsavedBeginning, begunCharts, ownInsteadOf } = useBeginnings(panelList)
  const savedChart = computed(() => panelList.value.find(({ name }) => name === panelData.panelName))
  const isShown = (record: SyncRecord) =>
    shownVersion.value?.name === record.name && versionOf(shownVersion.value) === versionOf(record)
  /** What another device or page has made of the chart on show, until the page shows it. */
  const arrivedChart = computed(() => {
    const isOpen = panelData.init && !useReplayStore().isReplay
    return isOpen && savedChart.value && !isShown(savedChart.value) ? savedChart.value : undefined
  })

  /** The chart on show, as long as it is deleted: another page of the app may have brought it back for a moment. */
  const goneChart = computed(() =>
    deletedVersion.value === shownVersion.value && !savedChart.value ? deletedVersion.value : undefined,
  )

  /** A chart that was begun, when its user turns out to have another one for the symbol: full screen goes on with that. */
  const supersededChart = computed(() => {
    if (!areChartsKnown.value || !fullStatus.value || useReplayStore().isReplay) return undefined
    return begunCharts.value.find(ownInsteadOf)
  })

  /** The page shows a saved chart, or a new one. */
  function noteShown(record?: SyncRecord): void {
    shownVersion.value = record
    if (unsavedBeginning.value?.name !== panelData.panelName) unsavedBeginning.value = undefined
    look.begin(true)
  }

  /** Nobody knows yet whether the user has another chart for the symbol of the one on show. */
  function noteBeginning(begun: Beginning): void {
    unsavedBeginning.value = { name: panelData.panelName ?? '', ...begun }
  }

  /** The chart on show as a record. */
  function currentRecord(): SyncRecord | undefined {
    const { panelName: name } = panelData
    const now = look.now()
    if (!name || !now) return undefined
    const { share = false, shareId = '' } = savedChart.value ?? {}
    return {
      name,
      // The bars of the period chosen last may still be on their way.
      panelInfo: { ...now.panelInfo, period: currentPeriod.value.name },
      drawList: now.drawList,
      sync: Boolean(chartSync.value),
      share,
      shareId,
      updateTime: laterThan(savedChart.value, shownVersion.value),
      source: 'APP',
    }
  }

  /** The names of what the user has changed on the chart on show since it was saved. */
  function unsavedChanges(now = currentRecord()): string[] {
    return now ? look.changes(now) : []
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
    if (storeShownChart()) sendChanges()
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
    const saved = savedChart.value
    const before = shownVersion.value?.name === name ? shownVersion.value : undefined
    const things = new Set(unsavedChanges(now))
    if (share !== undefined) {
      Object.assign(now, { share, shareId: share ? now.shareId : '' })
      things.add(sharing)
    } else if (!saved) {
      // A chart isn't kept for its symbol or its period alone.
      if ([...things].every((thing) => places.includes(thing))) return false
      if (panelList.value.length >= maxSavedCharts) {
        noteRoom(false)
        return false
      }
      // Deleted elsewhere, and begun anew here: it isn't shared any more.
      if (before?.share) things.add(sharing)
    }
    if (things.size === 0) return false
    look.keep({ ...now })
    // The page may show another symbol on a chart than the one that it was left with.
    const hasOwnSymbol = !before || symbolFields.some((field) => things.has(field))
    if (!hasOwnSymbol) now.panelInfo = { ...now.panelInfo, ...symbolIn(before) }
    const begun = unsavedBeginning.value ?? saved?.begun
    unsavedBeginning.value = undefined
    const shown = changedChart(before, { ...now, ...(begun && { begun }) }, [...things])
    const record = saved && !isShown(saved) ? joinCharts(shown, saved).record : shown
    shownVersion.value = shown
    setPanelList([record, ...panelList.value.filter((other) => other !== saved)])
    return true
  }

  /** What was drawn on a chart that was begun goes along to its user's own one. Gives the name of the one that gives way. */
  function joinBegun(): string | undefined {
    storeShownChart()
    const begun = supersededChart.value
    const own = begun && ownInsteadOf(begun)
    if (!own) return undefined
    unsavedBeginning.value = undefined
    const record = panelList.value.find(({ name }) => name === begun.name)
    if (record) {
      if (!begun.before) dropBegun(record)
      setPanelList(withDrawingsOf(record, own, panelList.value))
    }
    return begun.name
  }

  /** The user has switched whether the chart on show can be seen by everybody. */
  async function shareChart(isOn: boolean): Promise<void> {
    const shareId = savedChart.value?.shareId ?? ''
    if (!storeShownChart(isOn)) return
    const { uid } = useMainStore()
    const { panelName } = panelData
    try {
      await trySending()
    } catch {
      // It would be told as shared, and nobody could open its link.
      const record = panelList.value.find(({ name }) => name === panelName)
      if (useMainStore().uid !== uid || !record || record.share !== isOn) return
      const back = changedChart(record, { ...record, share: !isOn, shareId, updateTime: laterThan(record) }, [sharing])
      if (isShown(record)) shownVersion.value = back
      setPanelList(panelList.value.map((other) => (other === record ? back : other)))
      // Other devices have been told, and the server may have it, though its answer was lost.
      sendChanges()
    }
  }

  return {
    ...userCharts,
    touchChart,
    shownVersion,
    savedChart,
    arrivedChart,
    goneChart,
    supersededChart,
    noteShown,
    noteBeginning,
    noteSymbol: look.keepSymbol,
    currentRecord,
    unsavedChanges,
    keepChange,
    noteTouch,
    saveNow,
    /** The chart on show goes, and nothing of it is saved any more. */
    letGoOfChart: () => look.begin(false),
    resetPanelData,
    joinBegun,
    shareChart,
  }
}
