/**
 * Syncs the saved charts with the server and the user's other devices. Incoming charts are merged with those on this
 * device, and the server gets what it doesn't have. Before each upload, the server's list of charts is loaded, so that
 * a chart that was deleted on another device isn't uploaded again. The list isn't loaded again if a push connection has
 * reported all later changes.
 */
import { ref } from 'vue'
import { isRefusal } from '../../net/client'
import { requestUntilAnswered } from '../../net/persistentRequest'
import type { QuoteSocket } from '../../net/QuoteSocket'
import type { quotesApi } from '../../net/quotesApi'
import type { PushedChart, SyncRecord } from '../../records'
import { SocketCmd } from '../../tables/sockets'
import { itemTimeOf, sharingKey } from './changeTimes'
import { type ChartsOnPage, useIncomingCharts } from './incomingCharts'
import { mergeAllProvisionalCharts } from './provisionalCharts'
import { validCharts } from './storage'
import { type SyncStates, unsyncedState } from './syncStates'

/**
 * Maximum time to wait for the push connection before the server's list is requested, ms. Without the connection, later
 * changes would be missed, and the list would have to be requested twice.
 */
const maxOpeningMs = 1500
/**
 * If an upload takes longer than this, ms, the chart is broadcast again afterwards. Another device may have missed the
 * first broadcast, and then have loaded the server's list before the upload had finished.
 */
const usualUploadMs = 500
/** Maximum time, ms, for which a broken push connection may stay unnoticed. */
const maxUnnoticedMs = 60_000

type Service = typeof quotesApi

interface SyncContext extends ChartsOnPage {
  readonly service: Pick<Service, 'getUserSyncChart' | 'syncUserChart' | 'closeUserChart' | 'switchChartSync'>
  readonly socket: () => Pick<QuoteSocket, 'connectionNumber' | 'waitUntilOpen' | 'send'>
  readonly userSyncStates: () => SyncStates
  /** False for a guest, whose charts stay on the device. */
  readonly isSignedIn: () => boolean
  /** Returns the saved chart that full screen opens for a symbol, if any. */
  fullScreenChartFor(symbolId: string, charts: readonly SyncRecord[]): SyncRecord | undefined
}

/**
 * The state of the sync for one user. Each sign-in or sign-out starts a new session, and responses that belong to an
 * earlier one are ignored.
 */
interface Session {
  readonly syncStates: SyncStates
  readonly isSignedIn: boolean
  /**
   * The number of the push connection that was open when the server's list was requested, or 0 if none was open.
   * Undefined if the list must be requested.
   */
  listConnectionNumber?: number
  /** The response to the last request in the queue. Only one request is sent at a time. */
  lastResponse?: Promise<unknown>
  /** Whether a call of `uploadChanges` retries until everything is uploaded. */
  isRetrying?: boolean
}

const withoutLocalFields = ({ begunFor, ...record }: SyncRecord): SyncRecord => record
const isComplete = ({ sync, drawList }: PushedChart) => Boolean(sync && drawList)

export function useChartSyncer(context: SyncContext) {
  const { service, socket, charts, setCharts } = context
  /** Whether the user's charts are synced with their other devices. Undefined until the server has responded. */
  const chartSync = ref<boolean>()
  const createSession = (): Session => ({ syncStates: context.userSyncStates(), isSignedIn: context.isSignedIn() })
  let currentSession = createSession()
  /**
   * Maps each version of a chart that this device has broadcast to the time of the broadcast, ms. The time is Infinity
   * if there was no push connection, so that no device has received the broadcast.
   */
  const broadcastTimes = new WeakMap<SyncRecord, number>()
  /**
   * Names of charts that the user has just deleted. Until the server responds, they are neither uploaded nor
   * merged into other charts.
   */
  const namesBeingDeleted = new Set<string>()
  const incoming = useIncomingCharts(context, () => currentSession.syncStates, repeatDeletion)

  const findChart = (name: string) => charts().find((record) => record.name === name)

  /** Call when another user or a guest uses the page. */
  function startSession(): void {
    currentSession = createSession()
    chartSync.value = currentSession.isSignedIn ? undefined : false
  }

  /** Applies a chart that another device has changed or deleted. An older release may send all its charts. */
  function applyPushedCharts(data: PushedChart | readonly SyncRecord[]): void {
    const pushedCharts = [data].flat() as PushedChart[]
    // An incomplete record doesn't mean that the chart was deleted.
    const hasLocalChanges = incoming.applyBroadcast(validCharts(pushedCharts.filter(isComplete)))
    const deletedCharts = pushedCharts.filter(({ sync }) => !sync)
    for (const { name, updateTime } of deletedCharts) incoming.applyDeletion(name, updateTime)
    // The server may have received the deletion before the latest upload of this device. Then it still has the chart.
    if (deletedCharts.length > 0) refreshCharts()
    else if (hasLocalChanges) uploadChanges()
  }

  async function loadServerCharts(): Promise<void> {
    const session = currentSession
    await socket().waitUntilOpen(maxOpeningMs)
    if (currentSession !== session) return
    const statesAtRequest = session.syncStates.readAll()
    // Sets the number before the request, so that a reset during the request isn't overwritten. After a reset, the
    // list is requested again.
    session.listConnectionNumber = socket().connectionNumber
    const response = await service.getUserSyncChart()
    if (currentSession !== session) return
    if (response?.enabled) incoming.applyServerList(validCharts(response.userSyncLineList), statesAtRequest)
    // Set last: as soon as Sync is known to be on, the user's charts must be known, too.
    chartSync.value = Boolean(response?.enabled)
  }

  const mayBeOnServer = ({ name }: SyncRecord) => currentSession.syncStates.syncedTime(name) !== undefined
  const isBeingDeleted = ({ name }: SyncRecord) => namesBeingDeleted.has(name)

  /**
   * Merges provisional charts into the user's own charts. Call right before an upload: once a provisional chart has
   * been uploaded, it stays separate.
   */
  function mergeProvisionalCharts(): void {
    const previousCharts = charts()
    const mergedCharts = mergeAllProvisionalCharts(previousCharts, {
      mayBeOnServer,
      isBeingDeleted,
      fullScreenChartFor: context.fullScreenChartFor,
    })
    if (mergedCharts === previousCharts) return
    // Marks the removed charts as deleted, because other pages of the app may still have them.
    const removedCharts = previousCharts.filter(({ name }) => !mergedCharts.some((record) => record.name === name))
    for (const record of removedCharts) currentSession.syncStates.markVersionDeleted(record)
    setCharts([...mergedCharts])
  }

  /**
   * Returns the charts that have changed since the server received them. If the user has switched Sync off, these are
   * only charts that are shared, or whose sharing has ended since. If a shared chart has no link yet, returns only that
   * chart, because the response contains the link of a single chart.
   */
  function chartsToUpload(uploadedCharts: ReadonlySet<SyncRecord>): readonly SyncRecord[] {
    const changedCharts = charts().filter((record) => {
      const { name, updateTime, share } = record
      const syncedTime = currentSession.syncStates.syncedTime(name)
      if (syncedTime === updateTime || uploadedCharts.has(record) || isBeingDeleted(record)) return false
      // The server must also know when the sharing of a chart ends. `syncedTime` has no fraction, but change times do.
      const [sharingTime] = itemTimeOf(record, sharingKey)
      const hasSharingChanged = syncedTime !== undefined && sharingTime >= syncedTime + 1
      return chartSync.value || share || hasSharingChanged
    })
    const unlinkedChart = changedCharts.find(({ share, shareId }) => share && !shareId)
    return unlinkedChart ? [unlinkedChart] : changedCharts
  }

  async function uploadCharts(records: readonly SyncRecord[]): Promise<void> {
    const session = currentSession
    const sync = Boolean(chartSync.value)
    const userSyncLineList = records.map((record) => ({ ...withoutLocalFields(record), sync }))
    // From now on, the server and other devices may have the new charts, so `mayBeOnServer` must return true for them.
    session.syncStates.update(
      records.filter((record) => !mayBeOnServer(record)).map(({ name }) => [name, unsyncedState]),
    )
    if (sync) for (const record of records) broadcast(record)
    const sentAt = performance.now()
    const shareId = await service.syncUserChart({ overwrite: 0, userSyncLineList })
    // The server has the uploaded versions now. Charts that have changed since then are uploaded next, and charts that
    // were deleted during the upload stay deleted.
    const remainingCharts = records.filter(({ name }) => session.syncStates.syncedTime(name) !== undefined)
    session.syncStates.update(remainingCharts.map(({ name, updateTime }) => [name, { updateTime }]))
    if (currentSession !== session) return
    const wasSlow = sync && performance.now() - sentAt > usualUploadMs
    if (wasSlow)
      for (const record of records) if (findChart(record.name)?.updateTime === record.updateTime) broadcast(record)
    if (shareId && records.length === 1) setShareId(records[0].name, shareId)
  }

  function setShareId(name: string, shareId: string): void {
    const record = findChart(name)
    if (!record?.share || record.shareId === shareId) return
    const linkedChart = { ...record, shareId }
    setCharts(charts().map((chart) => (chart === record ? linkedChart : chart)))
    if (chartSync.value) broadcast(linkedChart)
  }

  function sendToDevices(data: PushedChart): void {
    socket().send({ cmd: SocketCmd.CHARTSYNC, data: JSON.stringify({ type: 'chartData', data }) })
  }

  function broadcast(record: SyncRecord): void {
    sendToDevices({ ...withoutLocalFields(record), sync: true })
    broadcastTimes.set(record, socket().connectionNumber ? performance.now() : Number.POSITIVE_INFINITY)
  }

  /** Whether a push connection has reported all changes since the server's list was requested. */
  const isServerListCurrent = () =>
    Boolean(currentSession.listConnectionNumber) && currentSession.listConnectionNumber === socket().connectionNumber

  /** Runs a request after all earlier ones, so that they reach the server in this order. */
  function enqueue<Result>(request: () => Promise<Result>): Promise<Result> {
    const session = currentSession
    const response = session.lastResponse ? session.lastResponse.then(request, request) : request()
    session.lastResponse = response
    const clearLastResponse = () => {
      if (session.lastResponse === response) session.lastResponse = undefined
    }
    response.then(clearLastResponse, clearLastResponse)
    return response
  }

  /**
   * Loads the server's list if it isn't current, then uploads what the server doesn't have. Throws if a request fails.
   * If the list is current and no other request is pending, the upload is sent at once, because the last save before a
   * sign-out must be sent while its user is still signed in.
   */
  function attemptUpload(): Promise<void> {
    const session = currentSession
    // Prevents endless uploads of a chart that seems to be missing on the server right after its upload.
    const uploadedCharts = new Set<SyncRecord>()
    return enqueue(async () => {
      try {
        for (;;) {
          if (!isServerListCurrent() && chartsToUpload(uploadedCharts).length > 0)
            session.listConnectionNumber = undefined
          // Loads the server's list, and loads it again if `refreshCharts` was called during the request.
          while (currentSession === session && session.listConnectionNumber === undefined) await loadServerCharts()
          if (currentSession !== session) return
          // Without Sync, there are no charts from other devices into which provisional charts could be merged.
          if (chartSync.value) mergeProvisionalCharts()
          const changedCharts = chartsToUpload(uploadedCharts)
          if (changedCharts.length === 0) return
          await uploadCharts(changedCharts)
          for (const record of changedCharts) uploadedCharts.add(record)
        }
      } catch (error) {
        // The push connection may be broken, too, so the server's list of charts must be loaded again.
        session.listConnectionNumber = undefined
        throw error
      }
    })
  }

  /**
   * Uploads all changes, and retries until the server has accepted or refused them. Resolves after the first attempt.
   */
  async function uploadChanges(): Promise<void> {
    if (!currentSession.isSignedIn) return
    const session = currentSession
    // Ignores a failure of this attempt, because an earlier call is already retrying.
    if (session.isRetrying) return attemptUpload().catch(() => {})
    session.isRetrying = true
    await new Promise<void>((resolve) => {
      const uploadAndResolve = () => attemptUpload().finally(resolve)
      // Charts that the service refuses are uploaded with the next change.
      requestUntilAnswered({
        request: uploadAndResolve,
        isStillNeeded: () => currentSession === session,
        isRefusal,
      })
        .catch((error) => console.warn('The server takes no charts', error))
        .finally(() => {
          session.isRetrying = false
        })
    })
  }

  /**
   * Call when the push connection is open again. Loads the changes that were missed. Repeats this page's broadcasts to
   * the user's other devices if they may have been lost.
   */
  async function syncAfterReconnect(): Promise<void> {
    if (!currentSession.isSignedIn) return
    const brokenSince = performance.now() - maxUnnoticedMs
    const maybeMissedCharts = charts().filter(
      (record) => (broadcastTimes.get(record) ?? Number.NEGATIVE_INFINITY) > brokenSince,
    )
    await refreshCharts()
    const isUploaded = (record: SyncRecord) => currentSession.syncStates.syncedTime(record.name) === record.updateTime
    if (chartSync.value)
      for (const record of charts()) if (maybeMissedCharts.includes(record) && isUploaded(record)) broadcast(record)
  }

  /** Loads the user's charts from the server, and uploads changes. Resolves after the first attempt. */
  async function refreshCharts(): Promise<void> {
    // Makes `uploadChanges` load the server's list again.
    currentSession.listConnectionNumber = undefined
    await uploadChanges()
  }

  /** Call when the user has switched Sync on or off, on this or another device. */
  async function applySync(isOn: boolean): Promise<void> {
    chartSync.value = isOn
    if (isOn) await refreshCharts()
  }

  async function switchSync(): Promise<void> {
    const session = currentSession
    const enabled = chartSync.value ? 0 : 1
    try {
      await service.switchChartSync({ enabled })
    } catch {
      return
    }
    if (currentSession !== session) return
    await applySync(enabled === 1)
    // Notifies the other devices last. The server has this device's charts now, so the other devices can merge their
    // provisional charts into these.
    if (currentSession !== session) return
    socket().send({ cmd: SocketCmd.CHARTSYNC, data: JSON.stringify({ type: 'syncSwitch', data: { enabled } }) })
  }

  async function deleteChart(name: string, record?: SyncRecord): Promise<void> {
    const session = currentSession
    namesBeingDeleted.add(name)
    try {
      // After a sign-out, the request would be sent for the next user. So the chart is only deleted on the server once
      // its own user has signed in again.
      if (session.isSignedIn) await enqueue(async () => currentSession === session && service.closeUserChart(name))
      if (record) session.syncStates.markVersionDeleted(record)
    } finally {
      namesBeingDeleted.delete(name)
    }
    if (currentSession !== session) return
    if (incoming.applyDeletion(name, record?.updateTime)) uploadChanges()
    if (session.isSignedIn && !findChart(name)) sendToDevices({ name, sync: false, updateTime: record?.updateTime })
  }

  /** Deletes a chart everywhere. Throws if the server doesn't delete it. */
  async function deleteEverywhere(name: string): Promise<void> {
    try {
      await deleteChart(name, findChart(name))
    } catch (error) {
      // The deletion has failed, so the chart stays, and the user's latest changes must still be uploaded.
      uploadChanges()
      throw error
    }
  }

  /** Deletes a chart again that has arrived after its deletion. */
  function repeatDeletion({ name }: SyncRecord): void {
    deleteChart(name).catch(() => {})
  }

  return {
    chartSync,
    startSession,
    applyPushedCharts,
    applyStoredCharts(storedCharts: readonly SyncRecord[]) {
      if (incoming.applyStoredCharts(storedCharts)) uploadChanges()
    },
    syncAfterReconnect,
    uploadChanges,
    attemptUpload,
    refreshCharts,
    applySync,
    switchSync,
    deleteEverywhere,
    shouldFollowSymbol: incoming.shouldFollowSymbol,
  }
}
