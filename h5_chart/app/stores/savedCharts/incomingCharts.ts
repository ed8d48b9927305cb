/**
 * Merges incoming charts with those on this device, and updates their sync states. `syncCharts.ts` receives the charts,
 * and uploads what the server doesn't have.
 */
import type { SyncRecord } from '../../records'
import { isSymbolChosenByUser, nextVersion, sharingKey } from './changeTimes'
import { mergeCharts } from './mergeCharts'
import { newestFirst } from './storage'
import { type SyncStates, type SyncStatesByName, unsyncedState } from './syncStates'

export interface ChartsOnPage {
  readonly charts: () => readonly SyncRecord[]
  setCharts(list: SyncRecord[]): void
}

/** Makes a chart private. Call when the server no longer has the chart, as its public link is gone, too. */
const withoutSharing = (record: SyncRecord) =>
  record.share ? nextVersion(record, { share: false, shareId: '' }, [sharingKey]) : record

/**
 * Where incoming charts come from: the server's list, a broadcast of another device, or another page
 * of the app on this device.
 */
type Source = 'server' | 'device' | 'page'

type RepeatDeletion = (record: SyncRecord) => void

export function useIncomingCharts(
  { charts, setCharts }: ChartsOnPage,
  syncStates: () => SyncStates,
  repeatDeletion: RepeatDeletion,
) {
  /**
   * Charts that another device or page has just sent, and whose symbol the user has chosen there: this page should
   * show that symbol, too. Charts that were loaded with the server's list aren't added, because their symbols may
   * have been chosen long ago.
   */
  const followedCharts = new WeakSet<SyncRecord>()

  /**
   * Merges incoming charts with those on this device. Returns true if this device has changes that must be uploaded.
   */
  function mergeIncoming(source: Source, incomingCharts: readonly SyncRecord[]): boolean {
    const { isVersionDeletedHere } = syncStates()
    const acceptedCharts = incomingCharts.filter((record) => !isVersionDeletedHere(record))
    const localCharts = new Map(charts().map((record) => [record.name, record]))
    const mergeResults = acceptedCharts.map((incomingChart) => {
      const { name, updateTime } = incomingChart
      const localChart = localCharts.get(name)
      const mergedChart = localChart ? mergeCharts(localChart, incomingChart) : incomingChart
      const hasLocalChanges = mergedChart.updateTime !== updateTime
      // If this device has changes that the incoming version lacks, the last synced version stays the same.
      const syncedTime = hasLocalChanges ? (syncStates().syncedTime(name) ?? unsyncedState.updateTime) : updateTime
      return { mergedChart, hasLocalChanges, state: { updateTime: Math.min(syncedTime, updateTime) } }
    })
    const changedResults = mergeResults.filter(({ mergedChart }) => localCharts.get(mergedChart.name) !== mergedChart)
    const awaitsUpload = (name: string) => syncStates().syncedTime(name) === unsyncedState.updateTime
    // A device uploads its charts right after the broadcast, so broadcast charts count as uploaded here. There are two
    // exceptions:
    // 1. A chart that is already the same here may come from another page on this device, which may end before its
    // upload.
    // 2. A chart that this device is uploading keeps its state. Otherwise, two devices would wait for each other's
    // upload, and then treat the missing chart as deleted.
    const uploadedBySender = mergeResults.filter(
      (result) => (changedResults.includes(result) || result.hasLocalChanges) && !awaitsUpload(result.mergedChart.name),
    )
    const chartsOnServer = { server: mergeResults, device: uploadedBySender, page: [] }[source]
    syncStates().update(chartsOnServer.map((result) => [result.mergedChart.name, result.state]))
    if (changedResults.length > 0) {
      for (const { mergedChart } of changedResults) {
        localCharts.set(mergedChart.name, mergedChart)
        if (source !== 'server' && isSymbolChosenByUser(mergedChart)) followedCharts.add(mergedChart)
      }
      setCharts(newestFirst([...localCharts.values()]))
    }
    // If exactly the deleted version arrives again, for example from a device that has missed the deletion,
    // the chart is deleted again.
    for (const record of incomingCharts.filter((chart) => !acceptedCharts.includes(chart))) repeatDeletion(record)
    return mergeResults.some(({ hasLocalChanges }) => hasLocalChanges)
  }

  /**
   * Applies the server's list. `statesAtRequest` has the sync states at the time of the request. If the state of a
   * chart has changed since, the list is outdated for that chart.
   */
  function applyServerList(serverCharts: readonly SyncRecord[], statesAtRequest: SyncStatesByName): void {
    const currentStates = syncStates().readAll()
    const hasStateChanged = (name: string) =>
      JSON.stringify(statesAtRequest[name]) !== JSON.stringify(currentStates[name])
    const listedNames = new Set(serverCharts.map(({ name }) => name))
    // Charts without a `syncedTime` are new to the server, so they aren't missing there. This includes charts that were
    // created again after their deletion.
    const isMissingOnServer = (name: string) =>
      !listedNames.has(name) && !hasStateChanged(name) && syncStates().syncedTime(name) !== undefined
    const missingCharts = charts().filter(({ name }) => isMissingOnServer(name))
    // Another page of the app may have received charts that this page doesn't have yet.
    const isMissingOnPage = (name: string) =>
      syncStates().syncedTime(name) !== undefined && !charts().some((chart) => chart.name === name)
    const upToDateCharts = serverCharts.filter(({ name }) => !hasStateChanged(name) || isMissingOnPage(name))
    mergeIncoming('server', upToDateCharts)
    if (serverCharts.length > 0) for (const { name } of missingCharts) applyDeletion(name)
    else if (missingCharts.length > 0) {
      // An empty list may come from a service that has lost its data. So the charts stay, and are uploaded again.
      syncStates().update(missingCharts.map(({ name }) => [name, unsyncedState]))
      setCharts(charts().map((record) => (missingCharts.includes(record) ? withoutSharing(record) : record)))
    }
  }

  /**
   * Removes a chart that was deleted on this or another device. The chart stays if it has changes that the deleted
   * version didn't contain. The time of the deleted version may be unknown, or 0 for a damaged version. Returns true if
   * the chart stays and must be uploaded.
   */
  function applyDeletion(name: string, deletedVersionTime?: number): boolean {
    // Marks the chart as deleted even if the page doesn't have it: a list of charts that is
    // still loading may contain it.
    syncStates().markDeletedUpTo(name, deletedVersionTime || Number.POSITIVE_INFINITY)
    const remainingCharts = charts().filter((record) => record.name !== name || !syncStates().isDeleted(name, record))
    const index = remainingCharts.findIndex((record) => record.name === name)
    if (index >= 0) {
      remainingCharts[index] = withoutSharing(remainingCharts[index])
      // Marks the whole chart for another upload. It doesn't count as a new chart, because the server and
      // other devices knew it before.
      syncStates().update([[name, unsyncedState]])
    }
    setCharts(remainingCharts)
    return index >= 0
  }

  /**
   * Merges the charts that another page of the app on this device has stored and uploads. Returns true if this page
   * has more changes to upload.
   */
  function applyStoredCharts(storedCharts: readonly SyncRecord[]): boolean {
    const hasLocalChanges = mergeIncoming('page', storedCharts)
    // Also removes charts that were deleted on another page of the app.
    const remainingCharts = charts().filter((record) => !syncStates().isDeleted(record.name, record))
    if (remainingCharts.length < charts().length) setCharts(remainingCharts)
    return hasLocalChanges
  }

  return {
    applyServerList,
    applyBroadcast: (incoming: readonly SyncRecord[]) => mergeIncoming('device', incoming),
    applyDeletion,
    applyStoredCharts,
    shouldFollowSymbol: (record: SyncRecord) => followedCharts.has(record),
  }
}
