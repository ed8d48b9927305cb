/**
 * Keeps the saved charts with the server and the user's other devices. Nothing of a chart goes out before it is known what
 * became of it elsewhere: the server's list is asked for first, unless a push connection has told everything since.
 */
import { ref } from 'vue'
import { eventBus } from '../eventBus'
import { isUnanswered, leavesOpen } from '../net/client'
import { QuoteSocket } from '../net/QuoteSocket'
import { askUntilAnswered } from '../net/questions'
import { quotesApi } from '../net/quotesApi'
import type { PushedChart, SyncRecord } from '../records'
import { SocketCmd } from '../tables/sockets'
import { type SavedCharts, useArrivingCharts } from './arrivingCharts'
import { LatestUploads } from './latestUploads'
import { useMainStore } from './main'
import { shareField } from './mergedChart'
import { readableCharts } from './storedCharts'
import { isOnServer, noteArrived, noteOnServer, noteSync, unsentChanges, wasSyncOff } from './unsentCharts'

const quoteSocket = () => QuoteSocket.getInstance(useMainStore().orvToken)
/** ms that a list waits for the push connection: what is pushed before that would be missed, and the list asked for twice. */
const longestOpening = 1500

/** How far the page is with the server. Each user begins anew. */
interface Talk {
  /** The push connection that stood when the server's list was asked for, 0 for none. Without a number the list is wanted. */
  listedOn?: number
  /** The request that is on its way. There is one at a time. */
  underWay?: Promise<unknown>
  /** Somebody tries until all has arrived. */
  isTrying?: boolean
}

export function useChartExchange(charts: SavedCharts) {
  const { panelData, panelList, replaceChart, arrivedChart } = charts
  /** Whether the user's charts are kept on the server and on all devices. Unknown until the server has told it. */
  const chartSync = ref<boolean>()
  let talk: Talk = {}
  /** Charts that the user has deleted, until they are saved anew. */
  const deleted = new Set<string>()
  const uploads = new LatestUploads()
  const arriving = useArrivingCharts(charts, uploads)

  /** Another user, or a guest, has the page. */
  function begin(): void {
    chartSync.value = useMainStore().isLogin ? undefined : false
    talk = {}
  }

  function ifSameUser(): () => boolean {
    const own = talk
    return () => talk === own
  }

  function takePushed(data: PushedChart | SyncRecord[]): void {
    // Whether the server has it is for the server to say.
    if (!Array.isArray(data) && (deleted.delete(data.name) || (!data.sync && uploads.has(data.name)))) {
      talk.listedOn = undefined
    }
    arriving.takePushed(data)
    send()
  }

  async function askForList(): Promise<void> {
    const { uid } = useMainStore()
    const own = talk
    await quoteSocket().opening(longestOpening)
    if (talk !== own) return
    const askedAt = performance.now()
    // Who wants a list while this one is on its way wants a newer one.
    own.listedOn = quoteSocket().connection
    try {
      const answer = await quotesApi.getUserSyncChart()
      if (talk !== own) return
      chartSync.value = Boolean(answer?.enabled)
      const list = readableCharts(answer?.userSyncLineList)
      if (chartSync.value) arriving.takeList(list, askedAt, list.length > 0 && !wasSyncOff(uid))
      noteSync(uid, chartSync.value)
    } catch (error) {
      own.listedOn = undefined
      throw error
    }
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

  async function upload(records: readonly SyncRecord[]): Promise<void> {
    const { uid } = useMainStore()
    const isWanted = ifSameUser()
    const sync = Boolean(chartSync.value)
    const userSyncLineList = records.map((record) => ({ ...record, sync }))
    if (sync) for (const record of userSyncLineList) push(record)
    const isTold = sync && quoteSocket().isOpen
    const changes = unsentChanges(uid)
    const end = uploads.begin(records, (name) => changes.get(name))
    try {
      const shareId = await quotesApi.syncUserChart({ overwrite: 0, userSyncLineList })
      for (const { name, updateTime } of records) {
        if (isTold) noteArrived(uid, name, updateTime)
        else noteOnServer(uid, name, updateTime)
      }
      if (shareId && isWanted() && records.length === 1) noteAddress(records[0].name, shareId)
    } finally {
      end()
      // It may have brought back what was deleted meanwhile.
      if (isWanted()) for (const { name } of records) if (deleted.has(name)) sayDeleted(name)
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
  const isListKnown = () => Boolean(talk.listedOn) && talk.listedOn === quoteSocket().connection

  /** First the server's list, unless all that came after it is known; then what it lacks. */
  async function askAndSend(): Promise<void> {
    const isWanted = ifSameUser()
    if (talk.listedOn === undefined || (!isListKnown() && nextToSend().length > 0)) await askForList()
    for (let next = nextToSend(); isWanted() && next.length > 0; next = nextToSend()) await upload(next)
  }

  /** The first one starts at once: the last save before a sign-out still belongs to the user. */
  function trySending(): Promise<void> {
    const own = talk
    const next = async () => {
      if (talk === own) await askAndSend()
    }
    const turn = own.underWay ? own.underWay.then(next, next) : next()
    own.underWay = turn
    const end = () => {
      if (own.underWay === turn) own.underWay = undefined
    }
    turn.then(end, end)
    return turn
  }

  /** Sends what has changed, and tries until it has arrived. Settles after the first try. */
  async function send(): Promise<void> {
    if (!useMainStore().isLogin) return
    const own = talk
    if (own.isTrying) {
      await trySending().catch(() => {
        // Whoever tries already goes on.
      })
      return
    }
    own.isTrying = true
    await new Promise<void>((resolve) => {
      const ask = () => trySending().finally(resolve)
      // A service in trouble is asked for its list until it has one. What it doesn't take waits for the next change.
      const isRefusal = (error: unknown) => !(isListKnown() ? isUnanswered : leavesOpen)(error)
      askUntilAnswered({ ask, isWanted: ifSameUser(), isRefusal })
        .catch((error) => console.warn('The server takes no charts', error))
        .finally(() => {
          own.isTrying = false
        })
    })
  }

  // Without it, what went up was told to nobody, and the next save of another device would undo it.
  eventBus.on('quote_socket_opened', () => {
    if (chartSync.value && nextToSend().length > 0) send()
  })

  /** Asks what the user has elsewhere, at the start and when Sync is switched on. Settles after the first try. */
  async function learnCharts(): Promise<void> {
    talk.listedOn = undefined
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
        deleted.delete(name)
        throw error
      }
      noteArrived(uid, name)
      if (!isWanted()) return
      push({ name, sync: false })
    }
    arriving.removeChart(name)
  }

  return {
    chartSync,
    begin,
    takePushed,
    takeStored: arriving.takeStored,
    bringsSymbol: arriving.bringsSymbol,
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
