/**
 * The live prices. Until the first frame arrives it polls for snapshots, so that a chart is alive from the start.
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

/** The fields of a tick in the order of the wire, which is also the engine's. */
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

function tickRecordOf(values: readonly string[]): TickRecord {
  const record = Object.fromEntries(tickFields.map((field, i) => [field, values[i]]))
  return { ...record, time: Number.parseInt(values[20], 10) } as TickRecord
}

export const tickValuesOf = (record: Partial<TickRecord>) =>
  tickFields.map((field) => record[field]) as unknown as TickArray

/** One without any price makes none live. */
export const tellsPrice = (quote?: Pick<Stock, 'close' | 'askPrice' | 'bidPrice'> | null): boolean =>
  [quote?.close, quote?.askPrice, quote?.bidPrice].some(Number)

/** What trading makes. */
const tradedFields =
  'time _time openPrice high low close askPrice bidPrice change changeRate vol turnOver tickVol tickTurnOver'.split(' ')

/** A snapshot in the form of a tick. Before the first trade of a day, it tells how the last one ended, and the market's time zone. */
export function tickOfSnapshot({ spread, marketDispStatus: _state, ...snapshot }: SnapshotRecord): Tick {
  const { symbolId, prePrice } = snapshot
  if (!tellsPrice(snapshot)) {
    return { ...omitKeys(snapshot, tradedFields), symbolId, prePrice: Number(prePrice) ? prePrice : undefined }
  }
  return { ...snapshot, spreads: spread, time: snapshot.time * 1000 }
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
  private readonly decoder = new TextDecoder()
  private lastTime = 0
  /** ms without a frame after which ticks may be missing. On a quiet market the server sends one in three seconds. */
  private readonly patience = 4000
  private silenceTimer: ReturnType<typeof setTimeout> | undefined

  static getInstance(): TickSocket {
    TickSocket.instance ??= new TickSocket(`${env.tickWs}/tick`)
    return TickSocket.instance
  }

  /** What has waited in the connection for a phone that slept is old, and may be its last word. */
  static connectAnew(): void {
    const { instance } = TickSocket
    // One that stays closed does so by the server's wish.
    if (instance?.socket?.readyState !== WebSocket.CLOSED) instance?.reconnect(0)
  }

  constructor(url: string) {
    super(url)
    this.awaitFrame()
    this.simulatePostSnapshots()
    // A phone that sleeps hears nothing: that time doesn't count.
    document.addEventListener('visibilitychange', () => this.awaitFrame())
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

  protected override loadMissed(): void {
    eventBus.emit('tick_socket_opened')
  }

  /** Some networks let a connection through, but nothing that it says. */
  private awaitFrame(): void {
    clearInterval(this.postsnapTimer)
    this.postsnapTimer = undefined
    clearTimeout(this.silenceTimer)
    this.silenceTimer = setTimeout(() => {
      if (!document.hidden) eventBus.emit('tick_socket_missed')
    }, this.patience)
  }

  protected override onmessage(event: MessageEvent): void {
    this.awaitFrame()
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
    const tick = tickRecordOf(String(message.data).split(','))
    const type = Number(tick.tickType)
    if (type === TickType.preTick || type === TickType.afterTick) return
    if (Date.now() - this.lastTime >= 10_000) {
      this.lastTime = Date.now()
      logWithTime('收到tick推送', tick)
    }
    eventBus.emit('quote_tick_socket', tick)
  }

  private simulatePostSnapshots(): void {
    let requests = 0
    this.postsnapTimer = setInterval(async () => {
      requests += 1
      if (requests === this.postsnapRequestTotalCounts) clearInterval(this.postsnapTimer)
      try {
        const snapshots = await quotesApi.getSnapshotByIds({ symbolIdList: this.symbolIds })
        // A late snapshot is older than the ticks that have come since.
        if (!this.postsnapTimer) return
        for (const snapshot of snapshots) eventBus.emit('quote_tick_socket', tickOfSnapshot(snapshot))
      } catch {
        // The next poll, or the first tick, brings the price.
      }
    }, this.postsnapInterval)
  }
}
