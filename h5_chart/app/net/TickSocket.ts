/**
 * The push connection for live prices. For the first seconds, until a message arrives, it also requests the prices from
 * the quotes service, so that the chart is live from the start.
 */
import { env, logWithTime } from '../../env'
import type { TickArray } from '../../webchart/engine'
import { eventBus, type PageEvents, type Tick } from '../eventBus'
import type { SnapshotRecord, Stock, TickRecord } from '../records'
import { omitKeys } from '../storage'
import { TickCategory, TickType } from '../tables/sockets'
import { parseJson } from './json'
import { PushSocket } from './PushSocket'
import { quotesApi } from './quotesApi'

/** The fields of a tick, in their order in the messages of the server and in the engine. */
const tickFields = [
  'symbolId',
  'prePrice',
  'askPrice',
  'bidPrice',
  'openPrice',
  'close',
  'high',
  'low',
  'spreads',
  '_time',
  'change',
  'changeRate',
  'utc',
  'precision',
  'vol',
  'turnOver',
  'tickType',
  'appVersion',
  'tickVol',
  'tickTurnOver',
  'time',
] as const satisfies readonly (keyof TickRecord)[]

function parseTick(values: readonly string[]): TickRecord {
  const record = Object.fromEntries(tickFields.map((field, i) => [field, values[i]]))
  return { ...record, time: Number.parseInt(record.time, 10) } as TickRecord
}

export const toTickArray = (record: Partial<TickRecord>) =>
  tickFields.map((field) => record[field]) as unknown as TickArray

/** Whether a quote has a last, bid or ask price. A quote without any of them doesn't count as a live price. */
export const hasPrice = (quote?: Pick<Stock, 'close' | 'askPrice' | 'bidPrice'> | null): boolean =>
  [quote?.close, quote?.askPrice, quote?.bidPrice].some(Number)

/** Fields that have no meaning before the first trade of the day. */
const tradedFields =
  'time _time openPrice high low close askPrice bidPrice change changeRate vol turnOver tickVol tickTurnOver'.split(' ')

/**
 * Converts a snapshot to a tick. Before the first trade of the day, a snapshot only contains the last price of the
 * previous day and general fields, such as the time zone of the market.
 */
export function snapshotToTick(snapshot: SnapshotRecord): Tick {
  // Ticks have no market status.
  const { spread, marketDispStatus: _, ...fields } = snapshot
  if (hasPrice(fields)) return { ...fields, spreads: spread, time: fields.time * 1000 }

  const prePrice = Number(fields.prePrice) ? fields.prePrice : undefined
  return { ...omitKeys(fields, tradedFields), prePrice } as Tick
}

interface Message {
  readonly category: number
  readonly data: unknown
}

export class TickSocket extends PushSocket {
  private static instance: TickSocket | undefined
  private symbolIds: string[] = []
  private readonly postsnapInterval = 500
  private readonly postsnapRequestTotalCounts = 10
  private postsnapTimer: ReturnType<typeof setInterval> | undefined
  /**
   * Whether the page still uses the prices that this class requests. False as soon as a message arrives, `maxSilenceMs`
   * have passed without one, or the visibility of the page changes.
   */
  private needsSnapshots = false
  private readonly decoder = new TextDecoder()
  /** Time when a tick was last logged, ms. */
  private lastTime = 0
  /**
   * Time without a message after which ticks may be missing, ms. On a quiet market, the server sends a
   * message every three seconds.
   */
  private readonly maxSilenceMs = 4000
  private silenceTimer: ReturnType<typeof setTimeout> | undefined

  static getInstance(): TickSocket {
    TickSocket.instance ??= new TickSocket(`${env.tickWs}/tick`)
    return TickSocket.instance
  }

  /**
   * Replaces the connection. Call this method after the phone was asleep: the ticks that wait in the connection are
   * outdated, and newer ones may never arrive.
   */
  static renewConnection(): void {
    const { instance } = TickSocket
    if (!instance) return
    // The server closes a connection for good if it doesn't want this page to reconnect.
    const isClosedForGood = instance.socket?.readyState === WebSocket.CLOSED
    if (!isClosedForGood) instance.reconnect(0)
  }

  constructor(url: string) {
    super(url)
    this.startSilenceTimer()
    this.simulatePostSnapshots()
    // Restarts the timer, because no messages arrive while a phone sleeps.
    document.addEventListener('visibilitychange', () => this.startSilenceTimer())
  }

  sendSymbolIds(accountId: number | string, ids: readonly string[] | undefined): void {
    if (!ids?.length) return
    this.symbolIds = [...ids]
    this.ready('tick', () => this.send({ accountId, t: ids.join('|') }))
  }

  protected override onopen(): void {
    eventBus.emit('tick_socket_connected')
    super.onopen()
  }

  protected override loadMissedData(): void {
    eventBus.emit('tick_socket_opened')
  }

  /**
   * Reports missing ticks if no message arrives in time, even while the connection is open: some networks let the page
   * connect, but block the messages. Also stops the requests for snapshots.
   */
  private startSilenceTimer(): void {
    clearInterval(this.postsnapTimer)
    this.needsSnapshots = false
    clearTimeout(this.silenceTimer)
    this.silenceTimer = setTimeout(() => {
      this.needsSnapshots = false
      if (!document.hidden) eventBus.emit('tick_socket_missed')
    }, this.maxSilenceMs)
  }

  protected override onmessage(event: MessageEvent): void {
    this.startSilenceTimer()
    eventBus.emit('tick_socket_heard')
    try {
      this.receive(parseJson(this.decoder.decode(event.data)))
    } catch (error) {
      console.warn('A frame of the tick socket could not be read', error)
    }
  }

  private receive(message: Message): void {
    if (message.category === TickCategory.marketStatus) {
      eventBus.emit('trade_initialize_socket', message as Message & PageEvents['trade_initialize_socket'][0])
      return
    }
    if (message.category !== TickCategory.tick && message.category !== TickCategory.sameTick) return
    const tick = parseTick(String(message.data).split(','))
    const type = Number(tick.tickType)
    if (type === TickType.preTick || type === TickType.afterTick) return
    if (Date.now() - this.lastTime >= 10_000) {
      this.lastTime = Date.now()
      logWithTime('收到tick推送', tick)
    }
    eventBus.emit('quote_tick_socket', tick)
  }

  /**
   * Requests the prices every half second, until the first message arrives, the visibility of the page changes, or the
   * maximum number of requests is reached.
   */
  private simulatePostSnapshots(): void {
    this.needsSnapshots = true
    let requestCount = 0
    this.postsnapTimer = setInterval(() => {
      requestCount += 1
      if (requestCount === this.postsnapRequestTotalCounts) clearInterval(this.postsnapTimer)
      this.requestSnapshots()
    }, this.postsnapInterval)
  }

  /** Requests the current prices once. Ignores the response if a message arrives first, because its price is newer. */
  private async requestSnapshots(): Promise<void> {
    try {
      const snapshots = await quotesApi.getSnapshotByIds({ symbolIdList: this.symbolIds })
      if (!this.needsSnapshots) return
      for (const snapshot of snapshots) eventBus.emit('quote_tick_socket', snapshotToTick(snapshot))
    } catch {
      // The next request or the first tick will bring the price.
    }
  }
}
