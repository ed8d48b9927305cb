/**
 * The saved charts between this device, the server and the user's other devices. Nothing of a chart goes out before it is known
 * what became of it elsewhere: the server's list is asked for first, unless a push connection has told everything since.
 */
import { type Ref, ref, type ShallowRef } from 'vue'
import { eventBus } from '../eventBus'
import { isUnanswered, leavesOpen } from '../net/client'
import { QuoteSocket } from '../net/QuoteSocket'
import { askUntilAnswered } from '../net/questions'
import { quotesApi } from '../net/quotesApi'
import type { PushedChart, SyncRecord } from '../records'
import { SocketCmd } from '../tables/sockets'
import { LatestUploads } from './latestUploads'
import { useMainStore } from './main'
import { changesBetween, isSameVersion, laterThan, mergeChart, shareField, symbolFields } from './mergedChart'
import type { usePanelData } from './panelData'
import { newestFirst, readableCharts, readStoredCharts } from './storedCharts'
import {
  allChanges,
  type Changes,
  changesOfOtherPages,
  isOnServer,
  noteArrived,
  noteChanges,
  noteOnServer,
  noteSync,
  noteWholeCharts,
  unsentChanges,
  wasSyncOff,
} from './unsentCharts'

interface SavedCharts {
  readonly panelData: ReturnType<typeof usePanelData>['panelData']
  readonly panelList: ShallowRef<SyncRecord[]>
  setPanelList(list: SyncRecord[]): void
  replaceChart(before: SyncRecord, after: SyncRecord): void
  /** Waits for the page to show it: until then the page may hold something newer. */
  readonly arrivedChart: Readonly<Ref<SyncRecord | undefined>>
}

const isEmpty = (changes: Changes) => Object.keys(changes).length === 0
const isWhole = (record: PushedChart): record is SyncRecord => Boolean(record.panelInfo && record.drawList)

const quoteSocket = () => QuoteSocket.getInstance(useMainStore().orvToken)
/** ms that a list waits for the push connection: what is pushed before that would be missed, and the list asked for twice. */
const longestOpening = 1500
const opening = () =>
  new Promise<void>((resolve) => {
    const end = () => {
      clearTimeout(timer)
      eventBus.off('quote_socket_opened', end)
      resolve()
    }
    const timer = setTimeout(end, longestOpening)
    eventBus.on('quote_socket_opened', end)
  })

export function useChartExchange({ panelData, panelList, setPanelList, replaceChart, arrivedChart }: SavedCharts) {
  /** Whether the user's charts are kept on the server and on all devices. Unknown until the server has told it. */
  const chartSync = ref<boolean>()
  /** The push connection that stood when the server's list was asked for. */
  let listedOn: number | undefined
  /** The list is wanted, whether there is something to send or not. */
  let isListWanted = false
  /** When a push or the user has last told of a chart: older answers don't count for it. */
  let toldAt = new Map<string, number>()
  /** Charts that the user has deleted, until they are saved anew. */
  let deleted = new Set<string>()
  let uploads = new LatestUploads()
  /** The request that is on its way. There is one at a time. */
  let underWay: Promise<unknown> | undefined
  /** Somebody tries until all has arrived. */
  let isTrying = false
  /** Charts whose symbol the page takes over: pushed ones. */
  const withSymbol = new WeakSet<SyncRecord>()

  /** Another user, or a guest, has the page. */
  function begin(): void {
    chartSync.value = useMainStore().isLogin ? undefined : false
    listedOn = undefined
    isListWanted = false
    toldAt = new Map()
    deleted = new Set()
    uploads = new LatestUploads()
    underWay = undefined
    isTrying = false
  }

  function ifSameUser(): () => boolean {
    const { uid } = useMainStore()
    return () => useMainStore().isLogin && useMainStore().uid === uid
  }

  /** Joins what has come from elsewhere with what this device has. */
  function merge(own: SyncRecord, other: SyncRecord, changes: Changes | undefined, bringsSymbol: boolean): SyncRecord {
    if (!changes) return isSameVersion(own, other) ? own : other
    const isShown = own.name === panelData.panelName
    const ownSymbol = isShown && !bringsSymbol ? Object.fromEntries(symbolFields.map((field) => [field, 0])) : {}
    return mergeChart(own, other, { ...ownSymbol, ...changes })
  }

  /** `askedAt` is the time of a question to which this is the answer; only the server's own list tells what was deleted. */
  function takeList(list: readonly SyncRecord[], askedAt = Number.POSITIVE_INFINITY, tellsDeletions = false): void {
    const { uid } = useMainStore()
    const unsent = allChanges(uid)
    const isOutdated = (name: string) => (toldAt.get(name) ?? 0) > askedAt
    const others = new Map(list.filter(({ name }) => !isOutdated(name)).map((record) => [record.name, record]))
    const lacking: string[] = []
    const own = panelList.value.flatMap((record) => {
      const { name } = record
      const other = others.get(name)
      others.delete(name)
      if (other) return merge(record, other, unsent.get(name), false)
      if (isOutdated(name) || unsent.has(name)) return record
      if (tellsDeletions) return []
      lacking.push(name)
      return record
    })
    noteWholeCharts(uid, lacking)
    setPanelList(newestFirst([...own, ...others.values()]))
  }

  /** Another device has changed a chart, or deleted it; an older version of the page may send them all. */
  function takePushed(data: PushedChart | SyncRecord[]): void {
    if (Array.isArray(data)) {
      const list = readableCharts(data)
      takeList(list)
      for (const { name } of list) toldAt.set(name, performance.now())
      send()
      return
    }
    // A damaged record doesn't say that the chart is gone.
    if (data.sync && !isWhole(data)) return
    const { name } = data
    const { uid } = useMainStore()
    const own = panelList.value.find((record) => record.name === name)
    const others = panelList.value.filter((record) => record !== own)
    const known = allChanges(uid).get(name)
    toldAt.set(name, performance.now())
    // Whether the server has it is for the server to say.
    if (deleted.delete(name) || (!data.sync && uploads.has(name))) isListWanted = true
    if (data.sync && isWhole(data)) {
      const unknown = uploads.unknownTo(data)
      const changes = known || !isEmpty(unknown) ? { ...unknown, ...known } : undefined
      const record = own ? merge(own, data, changes, true) : data
      withSymbol.add(record)
      // A third device may know neither of the two: what one has changed is remembered for it, too.
      if (own && uploads.mayReplace(record, data)) sendAgain(record, { ...changesBetween(own, record), ...unknown })
      setPanelList(newestFirst([record, ...others]))
    } else if (!known) {
      setPanelList(others)
    } else if (own) {
      const record = { ...own, updateTime: laterThan(own) }
      sendAgain(record)
      replaceChart(own, record)
    }
    if (isListWanted || unsentChanges(uid).has(name)) send()
  }

  /** The upload that is on its way settles nothing of this version. */
  function sendAgain({ name, updateTime }: SyncRecord, changes: Changes = {}): void {
    const { uid } = useMainStore()
    const all = Object.entries({ ...changes, ...unsentChanges(uid).get(name) })
    const again = all.map(([changed, version]) => [changed, version < 0 ? -updateTime : updateTime])
    noteChanges(uid, name, Object.fromEntries(again))
  }

  /**
   * Another page of the app on this device has stored its charts. Of those it may know less than this one: what it has to tell
   * counts, and the server tells the rest.
   */
  function takeStored(): void {
    const theirs = changesOfOtherPages(useMainStore().uid)
    const others = new Map(
      readStoredCharts().flatMap((record) => (theirs.has(record.name) ? [[record.name, record] as const] : [])),
    )
    const own = panelList.value.map((record) => {
      const other = others.get(record.name)
      others.delete(record.name)
      if (!other) return record
      const joined = mergeChart(other, record, theirs.get(record.name) ?? {})
      withSymbol.add(joined)
      return joined
    })
    if (theirs.size > 0) panelList.value = newestFirst([...own, ...others.values()])
  }

  async function askForList(): Promise<void> {
    const { uid } = useMainStore()
    const isWanted = ifSameUser()
    if (!quoteSocket().isOpen) await opening()
    if (!isWanted()) return
    const { connection } = quoteSocket()
    const askedAt = performance.now()
    const answer = await quotesApi.getUserSyncChart()
    if (!isWanted()) return
    listedOn = connection
    isListWanted = false
    chartSync.value = Boolean(answer?.enabled)
    const list = readableCharts(answer?.userSyncLineList)
    if (chartSync.value) takeList(list, askedAt, list.length > 0 && !wasSyncOff(uid))
    noteSync(uid, chartSync.value)
  }

  /** Everything that the server lacks, of a user without sync the shared charts alone. The answer for one tells its address. */
  function nextToSend(): SyncRecord[] {
    const unsent = unsentChanges(useMainStore().uid)
    const canTell = chartSync.value && quoteSocket().isOpen
    const all = panelList.value.filter(({ name, share }) => {
      const changes = unsent.get(name)
      if (!changes || deleted.has(name) || name === arrivedChart.value?.name) return false
      const isWanted = chartSync.value || share || shareField in changes
      return isWanted && (canTell || !isOnServer(changes))
    })
    const withoutAddress = all.find(({ share, shareId }) => share && !shareId)
    return withoutAddress ? [withoutAddress] : all
  }

  async function upload(charts: readonly SyncRecord[]): Promise<void> {
    const { uid } = useMainStore()
    const isWanted = ifSameUser()
    const sync = Boolean(chartSync.value)
    const userSyncLineList = charts.map((record) => ({ ...record, sync }))
    if (sync) for (const record of userSyncLineList) push(record)
    const isTold = sync && quoteSocket().isOpen
    const changes = unsentChanges(uid)
    const end = uploads.begin(charts, (name) => changes.get(name))
    try {
      const shareId = await quotesApi.syncUserChart({ overwrite: 0, userSyncLineList })
      for (const { name, updateTime } of charts) {
        if (isTold) noteArrived(uid, name, updateTime)
        else noteOnServer(uid, name, updateTime)
      }
      if (shareId && isWanted() && charts.length === 1) noteAddress(charts[0].name, shareId)
    } finally {
      end()
      // It may have brought back what was deleted meanwhile.
      if (isWanted()) for (const { name } of charts) if (deleted.has(name)) sayDeleted(name)
    }
  }

  function noteAddress(name: string, shareId: string): void {
    if (panelData.panelName === name) panelData.shareId = shareId
    const record = panelList.value.find((known) => known.name === name)
    // Every save is answered, and the phone takes long to store many drawings.
    if (record && record.shareId !== shareId) replaceChart(record, { ...record, shareId })
  }

  function push(data: PushedChart): void {
    const frame = { cmd: SocketCmd.CHARTSYNC, data: JSON.stringify({ type: 'chartData', data }) }
    quoteSocket().send(frame)
  }

  /** A push connection has told everything since the list was asked for. */
  const isListKnown = () => listedOn !== undefined && listedOn === quoteSocket().connection

  /** First the server's list, unless all that came after it is known; then what it lacks. */
  async function talk(): Promise<void> {
    const isWanted = ifSameUser()
    const isAsked = isListWanted || chartSync.value === undefined || (!isListKnown() && nextToSend().length > 0)
    if (isAsked) await askForList()
    for (let charts = nextToSend(); isWanted() && charts.length > 0; charts = nextToSend()) await upload(charts)
  }

  /** The first one starts at once: the last save before a sign-out still belongs to the user. */
  function trySending(): Promise<void> {
    const turn = underWay ? underWay.then(talk, talk) : talk()
    underWay = turn
    const end = () => {
      if (underWay === turn) underWay = undefined
    }
    turn.then(end, end)
    return turn
  }

  /** Sends what has changed, and tries until it has arrived. Settles after the first try. */
  async function send(): Promise<void> {
    if (!useMainStore().isLogin) return
    if (isTrying) {
      await trySending().catch(() => {
        // Whoever tries already goes on.
      })
      return
    }
    isTrying = true
    const isWanted = ifSameUser()
    await new Promise<void>((resolve) => {
      const ask = () => trySending().finally(resolve)
      // A service in trouble is asked for its list until it has one. What it doesn't take waits for the next change.
      const isRefusal = (error: unknown) => !(isListWanted || !isListKnown() ? leavesOpen : isUnanswered)(error)
      askUntilAnswered({ ask, isWanted, isRefusal })
        .catch((error) => console.warn('The server takes no charts', error))
        .finally(() => {
          if (isWanted()) isTrying = false
        })
    })
  }

  // Without it, what went up was told to nobody, and the next save of another device would undo it.
  eventBus.on('quote_socket_opened', () => {
    if (chartSync.value && nextToSend().length > 0) send()
  })

  /** Asks what the user has elsewhere, at the start and when Sync is switched on. Settles after the first try. */
  async function learnCharts(): Promise<void> {
    isListWanted = true
    await send()
  }

  /** The user has switched Sync, here or on another device. */
  function takeSync(isOn: boolean): void {
    chartSync.value = isOn
    if (isOn) learnCharts()
    else noteSync(useMainStore().uid, false)
  }

  async function switchSync(): Promise<void> {
    const isWanted = ifSameUser()
    const enabled = chartSync.value ? 0 : 1
    try {
      await quotesApi.switchChartSync({ enabled })
    } catch {
      return
    }
    if (!isWanted()) return
    const data = JSON.stringify({ type: 'syncSwitch', data: { enabled } })
    quoteSocket().send({ cmd: SocketCmd.CHARTSYNC, data })
    takeSync(enabled === 1)
  }

  /** Once more, and until it is heard: the user has been told. */
  function sayDeleted(name: string): void {
    const isWanted = ifSameUser()
    push({ name, sync: false })
    askUntilAnswered({
      ask: () => quotesApi.closeUserChart(name),
      isWanted: () => isWanted() && deleted.has(name),
      isRefusal: (error) => !isUnanswered(error),
    }).catch((error) => console.warn('A deleted chart is still on the server', error))
  }

  /** Fails as the server does. */
  async function deleteChart(name: string): Promise<void> {
    const { uid, isLogin } = useMainStore()
    const isWanted = ifSameUser()
    deleted.add(name)
    if (isLogin) {
      try {
        await quotesApi.closeUserChart(name)
      } catch (error) {
        if (isWanted()) deleted.delete(name)
        throw error
      }
      noteArrived(uid, name)
      if (!isWanted()) return
      push({ name, sync: false })
    }
    toldAt.set(name, performance.now())
    setPanelList(panelList.value.filter((record) => record.name !== name))
  }

  return {
    chartSync,
    begin,
    takePushed,
    takeStored,
    bringsSymbol: (record: SyncRecord) => withSymbol.has(record),
    send,
    trySending,
    learnCharts,
    takeSync,
    switchSync,
    deleteChart,
    isDeleted: (name: string) => deleted.has(name),
    forgetDeletion: (name: string) => deleted.delete(name),
  }
}
