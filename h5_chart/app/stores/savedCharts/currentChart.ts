/**
 * The chart on show, as a saved one: what its user changes on it becomes a new version among the user's charts, and what another
 * device has made of it waits until the page can show it.
 */
import { computed, type Ref, ref, shallowRef } from 'vue'
import type { SyncRecord } from '../../records'
import type { FullType } from '../../tables/chartSettings'
import type { useChartPeriods } from '../chartPeriods'
import { useMainStore } from '../main'
import type { usePanelData } from '../panelData'
import { useReplayStore } from '../replay'
import { useBaseline } from './baseline'
import { changedChart, isPlace, laterThan, objectsOf, sharing, symbolOf, versionId } from './changeTimes'
import { ownChartFor } from './chartSymbols'
import { mergeCharts } from './mergeCharts'
import { chartWithLinesOf, withBegun, withChanged } from './provisionalCharts'
import type { useUserCharts } from './userCharts'

const saveDelay = 1000
/** ms. No change waits longer, also when a finger never leaves the chart. */
const longestWait = 10_000
/** ms, after which the next change is saved at once: who draws line after line never pauses. */
const longestDrawing = 2000

export function useChartOnShow(
  { panelData, currentPanel, leadTo, notePanel }: ReturnType<typeof usePanelData>,
  currentPeriod: ReturnType<typeof useChartPeriods>['currentPeriod'],
  fullStatus: Readonly<Ref<FullType>>,
  userCharts: ReturnType<typeof useUserCharts>,
) {
  const { panelList, exchange } = userCharts
  /** The version of a saved chart that the page shows. */
  const shownVersion = shallowRef<SyncRecord>()
  const baseline = useBaseline(() => panelData.panelName)
  /** The version on show of a chart that its user has deleted here, and its symbol. It stays until he goes on to another one. */
  const kept = shallowRef<{ readonly version: SyncRecord; readonly symbolId?: string }>()
  /** A finger moves on the chart. */
  const isMoving = ref(false)
  /** The save that waits for the user to pause. What he has drawn in full screen belongs there, though he has left it by then. */
  let waiting: { readonly since: number; wasFull?: boolean; timer?: ReturnType<typeof setTimeout> } | undefined

  const savedChart = computed(() => panelList.value.find(({ name }) => name === panelData.panelName))
  const isShown = (record: SyncRecord) =>
    shownVersion.value?.name === record.name && versionId(shownVersion.value) === versionId(record)
  /** What another device or page has made of the chart on show, until the page shows it. */
  const arrivedChart = computed(() => {
    if (!panelData.init || useReplayStore().isReplay) return undefined
    return savedChart.value && !isShown(savedChart.value) ? savedChart.value : undefined
  })

  /**
   * The chart on show is no more its user's: it was deleted elsewhere, or here and he has gone on to another symbol, or full screen has
   * another one for its symbol.
   */
  const hasToGo = computed(() => {
    if (!panelData.init || savedChart.value || useReplayStore().isReplay) return false
    const symbolId = currentPanel()?.stock?.symbolId
    if (shownVersion.value) return shownVersion.value !== kept.value?.version || symbolId !== kept.value.symbolId
    return fullStatus.value > 0 && Boolean(userCharts.savedChartFor(symbolId))
  })

  /** The page shows a saved chart, or a new one. */
  function noteOpened(record?: SyncRecord): void {
    shownVersion.value = record
    baseline.reset()
  }

  /** The chart on show as a record. */
  function currentRecord(): SyncRecord | undefined {
    const { panelName: name } = panelData
    const now = baseline.lookNow()
    if (!name || !now) return undefined
    const { share = false, shareId = '' } = savedChart.value ?? {}
    return {
      name,
      // The bars of the period chosen last may still be on their way.
      panelInfo: { ...now.panelInfo, period: currentPeriod.value.name },
      drawList: now.drawList,
      // Unless its user keeps his charts to this device.
      sync: exchange.chartSync.value !== false,
      share,
      shareId,
      updateTime: laterThan(savedChart.value, shownVersion.value),
      source: 'APP',
    }
  }

  /** The names of what the user has changed on the chart on show since it was saved. */
  function unsavedChanges(now = currentRecord()): string[] {
    return now ? baseline.changes(now) : []
  }

  /** The user has changed the chart on show: the screens read it anew, and it is saved once its user pauses. */
  function keepChange(): void {
    notePanel()
    if (useReplayStore().isReplay) return
    waiting ??= { since: performance.now() }
    waiting.wasFull ||= fullStatus.value > 0
    if (!isMoving.value && performance.now() - waiting.since > longestDrawing) saveNow()
    else waitToSave()
  }

  /** Writing many drawings takes longer than a frame: not while a finger moves the chart, nor while it coasts. */
  function waitToSave(): void {
    if (!waiting) return
    clearTimeout(waiting.timer)
    const left = waiting.since + longestWait - performance.now()
    waiting.timer = setTimeout(saveNow, isMoving.value ? left : Math.min(left, saveDelay))
  }

  function noteMoving(moves: boolean): void {
    if (moves === isMoving.value) return
    isMoving.value = moves
    waitToSave()
  }

  /**
   * Saves what the user has changed, if anything. Another device may have begun a chart for the symbol, too: the server's list tells
   * before a new one goes up, unless this is the user's last save.
   */
  function saveNow(isLast?: boolean): void {
    clearTimeout(waiting?.timer)
    const send = savedChart.value || isLast ? exchange.sendChanges : exchange.learnCharts
    const isStored = storeShownChart()
    waiting = undefined
    if (isStored) send()
  }

  /** A change that waits to be saved is saved first: its chart is about to go away. */
  function resetPanelData(): void {
    saveNow()
    leadTo({ init: false })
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
      if ([...things].every((thing) => isPlace(thing, now))) return false
      if (userCharts.isFull() && !hasToGo.value) {
        userCharts.noteRoom(false)
        return false
      }
      // Deleted elsewhere, and drawn on again here: it isn't shared any more.
      if (before?.share) things.add(sharing)
    }
    if (things.size === 0) return false
    baseline.keep({ ...now })
    const isGone = !saved && before && before !== kept.value?.version
    const own = isGone && chartWithLinesOf(before, panelList.value)
    // Its lines have gone along to another chart: what is new follows them, unless everybody can see it there.
    if (own && !own.share && share === undefined) {
      userCharts.setPanelList(withChanged(panelList.value, own, withBegun(own, now, things)))
      return true
    }
    // Deleted elsewhere, it comes back as a chart of its own.
    const isBack = isGone && !own
    // In the small view, a symbol may have several.
    const isFull = fullStatus.value > 0 || waiting?.wasFull
    const begunHere = before ? before.begunFor : symbolOf(now)
    const begunFor = saved ? saved.begunFor : isBack || !isFull ? undefined : begunHere
    const shown = changedChart(before, { ...now, begunFor }, [...things])
    const record = saved && !isShown(saved) ? mergeCharts(shown, saved) : shown
    shownVersion.value = shown
    userCharts.setPanelList(withChanged(panelList.value, saved, record))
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
      // Other devices have been told, and the server may have it, though its answer was lost.
      userCharts.changeChart(record, { share: !isOn, shareId }, [sharing])
    }
  }

  /** `seen` is what its user was asked about. What has come since stays, on whatever chart it is by now. */
  async function deleteChart(
    name: string,
    seen = panelList.value.find((record) => record.name === name),
  ): Promise<void> {
    const record =
      panelList.value.find((other) => other.name === name) ?? (seen && chartWithLinesOf(seen, panelList.value))
    const known = seen && objectsOf(seen)
    const drawList = record && known ? [...objectsOf(record).values()].filter((obj) => !known.has(obj.name)) : []
    if (record && known && drawList.length > 0) {
      userCharts.changeChart(record, { drawList }, [...known.keys()])
      return
    }
    const left = record?.name ?? name
    if (shownVersion.value?.name === left) {
      // What is drawn there from now on begins it anew, unless its symbol has another one.
      const symbolId = currentPanel()?.stock?.symbolId
      const others = panelList.value.filter((other) => other.name !== left)
      shownVersion.value = { ...shownVersion.value, begunFor: ownChartFor(symbolId, others) ? undefined : symbolId }
      kept.value = { version: shownVersion.value, symbolId }
    }
    await exchange.deleteEverywhere(left)
  }

  return {
    deleteChart,
    isMoving,
    shownVersion,
    savedChart,
    arrivedChart,
    hasToGo,
    noteOpened,
    /** The same chart is back on the page. */
    noteBack: baseline.reset,
    /** What looks like this isn't a change of the user's. */
    noteLook: baseline.keep,
    noteSymbol: baseline.keepSymbol,
    currentRecord,
    unsavedChanges,
    keepChange,
    noteMoving,
    saveNow,
    /** The chart on show goes, and nothing of it is saved any more. */
    letGoOfChart: baseline.forget,
    resetPanelData,
    shareChart,
  }
}
