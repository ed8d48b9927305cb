/**
 * Saves the user's changes of the current chart as new versions among the user's charts. Keeps incoming versions of the
 * current chart until the page can show them.
 */
import { computed, type Ref, ref, shallowRef } from 'vue'
import type { SyncRecord } from '../../records'
import type { FullType } from '../../tables/chartSettings'
import type { useChartPeriods } from '../chartPeriods'
import { useMainStore } from '../main'
import type { usePanelData } from '../panelData'
import { useReplayStore } from '../replay'
import { useBaseline } from './baseline'
import {
  createVersion,
  isNavigationChange,
  nextUpdateTime,
  objectsByName,
  sharingKey,
  symbolIdOf,
  versionId,
} from './changeTimes'
import { findSymbolChart } from './chartSymbols'
import { mergeCharts } from './mergeCharts'
import { findMergeTarget, mergeProvisional, replaceChart } from './provisionalCharts'
import type { useUserCharts } from './userCharts'

const saveDelayMs = 1000
/** Maximum delay of a save, ms, even if a finger never leaves the chart. */
const maxSaveDelayMs = 10_000
/**
 * Maximum age of the first unsaved change, ms. After that, the next change is saved at once, because a user who draws
 * line after line never pauses.
 */
const maxUnsavedMs = 2000

export function useCurrentChart(
  { panelData, currentPanel, resetLoading, notifyPanelChange }: ReturnType<typeof usePanelData>,
  currentPeriod: ReturnType<typeof useChartPeriods>['currentPeriod'],
  fullStatus: Readonly<Ref<FullType>>,
  userCharts: ReturnType<typeof useUserCharts>,
) {
  const { panelList, syncer } = userCharts
  /** The saved version that the page shows. Undefined if the current chart was never saved. */
  const shownVersion = shallowRef<SyncRecord>()
  const baseline = useBaseline(() => panelData.panelName)
  /**
   * The current chart, with its symbol, if the user has deleted it on this device. It stays on the page until the user
   * switches to another symbol.
   */
  const deletedChart = shallowRef<{ readonly version: SyncRecord; readonly symbolId?: string }>()
  /** Whether a finger is moving the chart. */
  const isMoving = ref(false)
  /**
   * The save that waits for the user to pause. `wasFullScreen` is true if a change was made in full screen, even if
   * the user has left it since.
   */
  let pendingSave:
    | { readonly firstChangeAt: number; wasFullScreen?: boolean; timer?: ReturnType<typeof setTimeout> }
    | undefined

  const savedChart = computed(() => panelList.value.find(({ name }) => name === panelData.panelName))
  const isShownVersion = (record: SyncRecord) =>
    shownVersion.value?.name === record.name && versionId(shownVersion.value) === versionId(record)
  /**
   * The version of the current chart that has arrived from another device or another page of the app. Undefined if
   * this page already shows it.
   */
  const incomingChart = computed(() => {
    if (!panelData.init || useReplayStore().isReplay) return undefined
    return savedChart.value && !isShownVersion(savedChart.value) ? savedChart.value : undefined
  })

  /**
   * Whether the page must replace the current chart. This is the case if the chart was deleted on another device or
   * merged into another chart, or if it was deleted here and the user has switched to another symbol since. A chart
   * that was never saved is replaced if full screen has a saved chart for its symbol.
   */
  const mustReplaceChart = computed(() => {
    if (!panelData.init || savedChart.value || useReplayStore().isReplay) return false
    const symbolId = currentPanel()?.stock?.symbolId
    if (shownVersion.value)
      return shownVersion.value !== deletedChart.value?.version || symbolId !== deletedChart.value.symbolId
    return fullStatus.value > 0 && Boolean(userCharts.fullScreenChartFor(symbolId))
  })

  /**
   * Sets the version that the page shows. Call when the page has opened a saved chart, or, without `record`, a new one.
   */
  function setShownVersion(record?: SyncRecord): void {
    shownVersion.value = record
    baseline.reset()
  }

  /** Returns the current chart as a record that can be saved. */
  function currentRecord(): SyncRecord | undefined {
    const { panelName: name } = panelData
    const content = baseline.readCurrentContent()
    if (!name || !content) return undefined
    const { share = false, shareId = '' } = savedChart.value ?? {}
    return {
      name,
      // The panel may still have the previous period, while the bars of the chosen one are loading.
      panelInfo: { ...content.panelInfo, period: currentPeriod.value.name },
      drawList: content.drawList,
      // False only if the user's charts stay on this device.
      sync: syncer.chartSync.value !== false,
      share,
      shareId,
      updateTime: nextUpdateTime(savedChart.value, shownVersion.value),
      source: 'APP',
    }
  }

  /**
   * Returns the keys of all drawings, indicators and settings of the current chart that the user has
   * changed since the last save.
   */
  function unsavedChanges(record = currentRecord()): string[] {
    return record ? baseline.changedKeys(record) : []
  }

  /**
   * Call when the user has changed the current chart. Updates the screens, and saves the chart once the user pauses.
   */
  function saveSoon(): void {
    notifyPanelChange()
    if (useReplayStore().isReplay) return
    pendingSave ??= { firstChangeAt: performance.now() }
    pendingSave.wasFullScreen ||= fullStatus.value > 0
    if (!isMoving.value && performance.now() - pendingSave.firstChangeAt > maxUnsavedMs) saveNow()
    else scheduleSave()
  }

  /**
   * Schedules the pending save. While the chart moves, the save waits for the maximum delay, because writing many
   * drawings takes longer than a frame.
   */
  function scheduleSave(): void {
    if (!pendingSave) return
    clearTimeout(pendingSave.timer)
    const remainingMs = pendingSave.firstChangeAt + maxSaveDelayMs - performance.now()
    pendingSave.timer = setTimeout(saveNow, isMoving.value ? remainingMs : Math.min(remainingMs, saveDelayMs))
  }

  function setMoving(isChartMoving: boolean): void {
    if (isChartMoving === isMoving.value) return
    isMoving.value = isChartMoving
    scheduleSave()
  }

  /**
   * Saves the user's changes, if any. Before a new chart is uploaded, the server's list of charts is loaded again,
   * because another device may have created a chart for the symbol, too. A save at a sign-out doesn't wait for that.
   */
  function saveNow(isSigningOut?: boolean): void {
    clearTimeout(pendingSave?.timer)
    const syncCharts = savedChart.value || isSigningOut ? syncer.uploadChanges : syncer.refreshCharts
    const isStored = storeCurrentChart()
    pendingSave = undefined
    if (isStored) syncCharts()
  }

  /** Call before the current chart is replaced. Saves pending changes first. */
  function resetPanelData(): void {
    saveNow()
    resetLoading({ init: false })
  }

  /**
   * Saves the user's changes of the current chart as a new version, merged with an incoming version that the page
   * doesn't show yet. `share` starts or ends the sharing. Returns false if nothing was saved.
   */
  function storeCurrentChart(share?: boolean): boolean {
    const current = useReplayStore().isReplay ? undefined : currentRecord()
    if (!current) return false
    const { name } = current
    const savedVersion = savedChart.value
    const baseVersion = shownVersion.value?.name === name ? shownVersion.value : undefined
    const changedKeys = new Set(unsavedChanges(current))
    if (share !== undefined) {
      Object.assign(current, { share, shareId: share ? current.shareId : '' })
      changedKeys.add(sharingKey)
    } else if (!savedVersion) {
      // A chart isn't saved if the user has only switched to another symbol or period.
      if ([...changedKeys].every((key) => isNavigationChange(key, current))) return false
      if (userCharts.isListFull() && !mustReplaceChart.value) {
        userCharts.warnIfFull(false)
        return false
      }
      // If the user draws on a shared chart that was deleted, the chart is saved again, but isn't shared any more.
      if (baseVersion?.share) changedKeys.add(sharingKey)
    }
    if (changedKeys.size === 0) return false
    baseline.set({ ...current })
    const wasRemovedElsewhere = !savedVersion && baseVersion && baseVersion !== deletedChart.value?.version
    const mergeTarget = wasRemovedElsewhere && findMergeTarget(baseVersion, panelList.value)
    // If the chart was merged into another one, new changes are saved there, unless that chart is public.
    if (mergeTarget && !mergeTarget.share && share === undefined) {
      userCharts.setCharts(
        replaceChart(panelList.value, mergeTarget, mergeProvisional(mergeTarget, current, changedKeys)),
      )
      return true
    }
    // If the chart was deleted on another device, the user's change restores it. It isn't merged into another chart.
    const isRestored = wasRemovedElsewhere && !mergeTarget
    // In full screen, a new chart is provisional: once the user's own chart for the symbol is known, the new one is
    // merged into it. Elsewhere, a symbol may have several charts, so the new one stays separate.
    const isFullScreen = fullStatus.value > 0 || pendingSave?.wasFullScreen
    const provisionalFor = baseVersion ? baseVersion.begunFor : symbolIdOf(current)
    const begunFor = savedVersion ? savedVersion.begunFor : isRestored || !isFullScreen ? undefined : provisionalFor
    const version = createVersion(baseVersion, { ...current, begunFor }, [...changedKeys])
    const mergedVersion = savedVersion && !isShownVersion(savedVersion) ? mergeCharts(version, savedVersion) : version
    shownVersion.value = version
    userCharts.setCharts(replaceChart(panelList.value, savedVersion, mergedVersion))
    return true
  }

  /** Starts or ends the public sharing of the current chart. */
  async function shareChart(shouldShare: boolean): Promise<void> {
    const shareId = savedChart.value?.shareId ?? ''
    if (!storeCurrentChart(shouldShare)) return
    const { uid } = useMainStore()
    const { panelName } = panelData
    try {
      await syncer.attemptUpload()
    } catch {
      // Reverts the sharing. Otherwise the chart would be displayed as shared, but nobody could open its link.
      const record = panelList.value.find(({ name }) => name === panelName)
      if (useMainStore().uid !== uid || !record || record.share !== shouldShare) return
      // Creates a new version instead of restoring the previous one: other devices have already received the version
      // with the changed sharing. The server may have it, too, if only its response was lost.
      userCharts.changeChart(record, { share: !shouldShare, shareId }, [sharingKey])
    }
  }

  /**
   * Deletes a saved chart. `confirmedChart` is the version that the user has agreed to delete. Items that were added
   * since are kept, even if the chart was merged into another one meanwhile.
   */
  async function deleteChart(
    name: string,
    confirmedChart = panelList.value.find((record) => record.name === name),
  ): Promise<void> {
    const record =
      panelList.value.find((chart) => chart.name === name) ??
      (confirmedChart && findMergeTarget(confirmedChart, panelList.value))
    const confirmedObjects = confirmedChart && objectsByName(confirmedChart)
    const addedObjects =
      record && confirmedObjects
        ? [...objectsByName(record).values()].filter((obj) => !confirmedObjects.has(obj.name))
        : []
    if (record && confirmedObjects && addedObjects.length > 0) {
      userCharts.changeChart(record, { drawList: addedObjects }, [...confirmedObjects.keys()])
      return
    }
    const deletedName = record?.name ?? name
    if (shownVersion.value?.name === deletedName) {
      // The deleted chart stays visible, and is saved again if the user draws on it. In full screen, it is then
      // provisional (it may be merged into a chart from another device), unless its symbol already has another chart.
      const symbolId = currentPanel()?.stock?.symbolId
      const otherCharts = panelList.value.filter((chart) => chart.name !== deletedName)
      shownVersion.value = {
        ...shownVersion.value,
        begunFor: findSymbolChart(symbolId, otherCharts) ? undefined : symbolId,
      }
      deletedChart.value = { version: shownVersion.value, symbolId }
    }
    await syncer.deleteEverywhere(deletedName)
  }

  return {
    deleteChart,
    isMoving,
    shownVersion,
    savedChart,
    incomingChart,
    mustReplaceChart,
    setShownVersion,
    /**
     * Makes the current content the baseline. Call when the same chart is back on the page, for example after a replay.
     */
    resetBaseline: baseline.reset,
    /** Makes the given content the baseline, so that it doesn't count as changed by the user. */
    setBaseline: baseline.set,
    updateBaselineSymbol: baseline.updateSymbol,
    currentRecord,
    unsavedChanges,
    saveSoon,
    setMoving,
    saveNow,
    /** Removes the baseline, so that no more changes are saved. Call before the current chart is removed. */
    clearBaseline: baseline.clear,
    resetPanelData,
    shareChart,
  }
}
