/**
 * Keeps the saved charts with the server and the user's other devices. All that comes is merged with what is here, and what the
 * server has otherwise goes up. Nothing goes up before the server's list is known, unless a push connection has told everything
 * since: else a chart that was deleted elsewhere would be back.
 */
import { ref } from 'vue'
import { leavesOpen } from '../../net/client'
import { askUntilAnswered } from '../../net/persistentRequest'
import type { QuoteSocket } from '../../net/QuoteSocket'
import type { quotesApi } from '../../net/quotesApi'
import type { PushedChart, SyncRecord } from '../../records'
import { SocketCmd } from '../../tables/sockets'
import { sharing, timeOf } from './changeTimes'
import { type ChartsOnPage, useArrivals } from './incomingCharts'
import { withBegunInPlace } from './provisionalCharts'
import { readableCharts } from './storage'
import { nothingAlike, type ServedCharts } from './syncStates'

/** ms that a list waits for the push connection: what is pushed before that would be missed, and the list asked for twice. */
const longestOpening = 1500
/**
 * ms. Of a chart that takes longer to the server, the other devices are told once more when it is there: one that has missed the
 * first word may have asked for the server's list too early.
 */
const usualWay = 500
/** ms. A push connection may have been dead for that long before anybody noticed. */
const longestDeafness = 60_000

type Service = typeof quotesApi

interface Surroundings extends ChartsOnPage {
  readonly service: Pick<Service, 'getUserSyncChart' | 'syncUserChart' | 'closeUserChart' | 'switchChartSync'>
  readonly line: () => Pick<QuoteSocket, 'connection' | 'opening' | 'send'>
  readonly servedOfUser: () => ServedCharts
  /** A guest's charts stay on the device. */
  readonly hasServer: () => boolean
  /** The chart with which full screen goes on for a symbol, if any. */
  ownFor(symbolId: string, list: readonly SyncRecord[]): SyncRecord | undefined
}

/** How far the page is with the server. Each user has a talk of their own: an answer that belongs to another one comes too late. */
interface Talk {
  readonly served: ServedCharts
  readonly hasServer: boolean
  /** The push connection that stood when the server's list was asked for, 0 for none. Without a number the list is wanted. */
  listedOn?: number
  /** The request that is on its way. There is one at a time. */
  underWay?: Promise<unknown>
  /** Somebody tries until all has arrived. */
  isTrying?: boolean
}

const asSent = ({ begunFor, ...record }: SyncRecord): SyncRecord => record
const isWhole = ({ sync, drawList }: PushedChart) => Boolean(sync && drawList)

export function useExchange(around: Surroundings) {
  const { service, line, charts, setCharts } = around
  /** Whether the user's charts are kept on the server and on all devices. Unknown until the server has told it. */
  const chartSync = ref<boolean>()
  const newTalk = (): Talk => ({ served: around.servedOfUser(), hasServer: around.hasServer() })
  let talk = newTalk()
  /** When this device told the others of a version. Without a push connection, nobody has heard it yet. */
  const toldAt = new WeakMap<SyncRecord, number>()
  /** Charts that their user has just deleted. Until the server has answered, none goes up, nor to another one. */
  const leaving = new Set<string>()
  const arrivals = useArrivals(around, () => talk.served, dropChart)

  const find = (name: string) => charts().find((record) => record.name === name)

  /** Another user, or a guest, has the page. */
  function changeUser(): void {
    talk = newTalk()
    chartSync.value = talk.hasServer ? undefined : false
  }

  /** Another device has changed a chart, or deleted it; an older page may send them all. */
  function takePushed(data: PushedChart | readonly SyncRecord[]): void {
    const pushed = [data].flat() as PushedChart[]
    // A damaged record doesn't say that the chart is gone.
    const isMore = arrivals.takeChanged(readableCharts(pushed.filter(isWhole)))
    const deleted = pushed.filter(({ sync }) => !sync)
    for (const { name, updateTime } of deleted) arrivals.takeDeletion(name, updateTime)
    // A deletion may have come to the server before what this device has just sent: then the chart is there.
    if (deleted.length > 0) learnCharts()
    else if (isMore) sendChanges()
  }

  async function askForList(): Promise<void> {
    const own = talk
    await line().opening(longestOpening)
    if (talk !== own) return
    const known = own.served.all()
    // Who wants a list while this one is on its way wants a newer one.
    own.listedOn = line().connection
    const answer = await service.getUserSyncChart()
    if (talk !== own) return
    if (answer?.enabled) arrivals.takeList(readableCharts(answer.userSyncLineList), known)
    // The user's charts are known by then.
    chartSync.value = Boolean(answer?.enabled)
  }

  const isServed = ({ name }: SyncRecord) => talk.served.get(name) !== undefined
  const isLeaving = ({ name }: SyncRecord) => leaving.has(name)

  /** The last moment in which nobody else has heard of what was begun here. */
  function putBegunInPlace(): void {
    const before = charts()
    const next = withBegunInPlace(before, { isServed, isLeaving, ownFor: around.ownFor })
    if (next === before) return
    // Other pages of the app may still have them.
    const gone = before.filter(({ name }) => !next.some((record) => record.name === name))
    for (const record of gone) talk.served.noteDeleted(record)
    setCharts([...next])
  }

  /** What the server has otherwise; of a user without Sync the shared charts alone. The answer for one tells its address. */
  function nextToSend(sent: ReadonlySet<SyncRecord>): readonly SyncRecord[] {
    const all = charts().filter((record) => {
      const { name, updateTime, share } = record
      const known = talk.served.get(name)
      if (known === updateTime || sent.has(record) || isLeaving(record)) return false
      // Whoever has ended the sharing of a chart counts on it.
      return chartSync.value || share || (known !== undefined && timeOf(record, sharing)[0] > known)
    })
    const withoutAddress = all.find(({ share, shareId }) => share && !shareId)
    return withoutAddress ? [withoutAddress] : all
  }

  async function upload(records: readonly SyncRecord[]): Promise<void> {
    const own = talk
    const sync = Boolean(chartSync.value)
    const userSyncLineList = records.map((record) => ({ ...asSent(record), sync }))
    // From now on others may have heard of it.
    own.served.note(records.filter((record) => !isServed(record)).map(({ name }) => [name, nothingAlike]))
    if (sync) for (const record of records) tell(record)
    const sentAt = performance.now()
    const shareId = await service.syncUserChart({ overwrite: 0, userSyncLineList })
    // Whatever was heard meanwhile: what is more than that goes up next. What is gone by now stays so.
    const left = records.filter(({ name }) => own.served.get(name) !== undefined)
    own.served.note(left.map(({ name, updateTime }) => [name, { updateTime }]))
    if (talk !== own) return
    const isLate = sync && performance.now() - sentAt > usualWay
    if (isLate) for (const record of records) if (find(record.name)?.updateTime === record.updateTime) tell(record)
    if (shareId && records.length === 1) noteAddress(records[0].name, shareId)
  }

  function noteAddress(name: string, shareId: string): void {
    const record = find(name)
    if (!record?.share || record.shareId === shareId) return
    const addressed = { ...record, shareId }
    setCharts(charts().map((other) => (other === record ? addressed : other)))
    if (chartSync.value) tell(addressed)
  }

  function push(data: PushedChart): void {
    line().send({ cmd: SocketCmd.CHARTSYNC, data: JSON.stringify({ type: 'chartData', data }) })
  }

  function tell(record: SyncRecord): void {
    push({ ...asSent(record), sync: true })
    toldAt.set(record, line().connection ? performance.now() : Number.POSITIVE_INFINITY)
  }

  /** A push connection has told everything since the list was asked for. */
  const isListKnown = () => Boolean(talk.listedOn) && talk.listedOn === line().connection

  /** One request at a time: so they reach the server in this order. */
  function inTurn<Answer>(request: () => Promise<Answer>): Promise<Answer> {
    const own = talk
    const turn = own.underWay ? own.underWay.then(request, request) : request()
    own.underWay = turn
    const end = () => {
      if (own.underWay === turn) own.underWay = undefined
    }
    turn.then(end, end)
    return turn
  }

  /**
   * First the server's list, unless all that came after it is known; then what it lacks. The first one starts at once: the last
   * save before a sign-out still belongs to the user.
   */
  function trySending(): Promise<void> {
    const own = talk
    // What counts as missing there right after it has arrived would go up without end.
    const sent = new Set<SyncRecord>()
    return inTurn(async () => {
      try {
        for (;;) {
          if (!isListKnown() && nextToSend(sent).length > 0) own.listedOn = undefined
          // Somebody may want a newer one by the time it comes.
          while (talk === own && own.listedOn === undefined) await askForList()
          if (talk !== own) return
          // Without Sync, no chart comes from elsewhere.
          if (chartSync.value) putBegunInPlace()
          const next = nextToSend(sent)
          if (next.length === 0) return
          await upload(next)
          for (const record of next) sent.add(record)
        }
      } catch (error) {
        // The push connection may be as dead.
        own.listedOn = undefined
        throw error
      }
    })
  }

  /** Sends what has changed, and tries until it has arrived. Settles after the first try. */
  async function sendChanges(): Promise<void> {
    if (!talk.hasServer) return
    const own = talk
    // After a failure, whoever tries already goes on.
    if (own.isTrying) return trySending().catch(() => {})
    own.isTrying = true
    await new Promise<void>((resolve) => {
      const ask = () => trySending().finally(resolve)
      // What the service refuses waits for the next change.
      askUntilAnswered({ ask, isWanted: () => talk === own, isRefusal: (error) => !leavesOpen(error) })
        .catch((error) => console.warn('The server takes no charts', error))
        .finally(() => {
          own.isTrying = false
        })
    })
  }

  /** The push connection stands again. What was told meanwhile was missed, and what went up before may have been told to nobody. */
  async function catchUp(): Promise<void> {
    if (!talk.hasServer) return
    const deafSince = performance.now() - longestDeafness
    const unheard = charts().filter((record) => (toldAt.get(record) ?? Number.NEGATIVE_INFINITY) > deafSince)
    await learnCharts()
    const isServed = (record: SyncRecord) => talk.served.get(record.name) === record.updateTime
    if (chartSync.value) for (const record of charts()) if (unheard.includes(record) && isServed(record)) tell(record)
  }

  /** Asks what the user has elsewhere. Settles after the first try. */
  async function learnCharts(): Promise<void> {
    talk.listedOn = undefined
    await sendChanges()
  }

  /** The user has switched Sync, here or on another device. */
  async function takeSync(isOn: boolean): Promise<void> {
    chartSync.value = isOn
    if (isOn) await learnCharts()
  }

  async function switchSync(): Promise<void> {
    const own = talk
    const enabled = chartSync.value ? 0 : 1
    try {
      await service.switchChartSync({ enabled })
    } catch {
      return
    }
    if (talk !== own) return
    await takeSync(enabled === 1)
    // The others find this device's charts at the server by then, and put what they have begun to them.
    if (talk !== own) return
    line().send({ cmd: SocketCmd.CHARTSYNC, data: JSON.stringify({ type: 'syncSwitch', data: { enabled } }) })
  }

  async function deleteEverywhere(name: string, record?: SyncRecord): Promise<void> {
    const own = talk
    leaving.add(name)
    try {
      // After a sign-out, the request would be the next user's. The chart is deleted once its own user is back.
      if (own.hasServer) await inTurn(async () => talk === own && service.closeUserChart(name))
      if (record) own.served.noteDeleted(record)
    } finally {
      leaving.delete(name)
    }
    if (talk !== own) return
    if (arrivals.takeDeletion(name, record?.updateTime)) sendChanges()
    if (own.hasServer && !find(name)) push({ name, sync: false, updateTime: record?.updateTime })
  }

  /** Fails as the server does. */
  async function deleteForUser(name: string): Promise<void> {
    try {
      await deleteEverywhere(name, find(name))
    } catch (error) {
      // It stays, with what its user has changed right before.
      sendChanges()
      throw error
    }
  }

  /** The server still has a chart that its user has deleted before. */
  function dropChart({ name }: SyncRecord): void {
    deleteEverywhere(name).catch(() => {})
  }

  return {
    chartSync,
    changeUser,
    takePushed,
    takeStored(stored: readonly SyncRecord[]) {
      if (arrivals.takeFromPage(stored)) sendChanges()
    },
    catchUp,
    sendChanges,
    trySending,
    learnCharts,
    takeSync,
    switchSync,
    deleteEverywhere: deleteForUser,
    bringsSymbol: arrivals.bringsSymbol,
  }
}
