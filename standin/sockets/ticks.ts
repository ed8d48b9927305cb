/**
 * The tick socket: sends live ticks and market statuses of the symbols that a page has requested. Each
 * frame is JSON in binary form.
 */
import type { WebSocket } from 'ws'
import type { Clock } from '../clock'
import { anything, readFields, text } from '../fields'
import { marketStatusOf, ticksBetween } from '../market/market'
import { type MarketSymbol, symbolById } from '../market/symbols'
import { tickFields } from '../services/quotes'
import { closeSocket } from './pushes'

const category = { tick: 1, marketStatus: 3, alive: 0 } as const

/**
 * Maximum time without a frame. After four seconds of silence, the page requests the prices itself. In ms of the
 * market's time, because the page's timers run as fast as the market.
 */
const maxSilenceMs = 3000

interface Subscriber {
  readonly socket: WebSocket
  symbols: MarketSymbol[]
  sentStatuses: Map<string, number>
  /** Market time up to which everything was sent. */
  sentUntil: number
  seenJumpCount: number
  lastFrameAt: number
}

export class TickServer {
  private readonly subscribers = new Set<Subscriber>()
  private pausedUntil = 0

  constructor(
    private readonly clock: Clock,
    private readonly reportRefusal: (source: string, reason: string) => void,
  ) {}

  accept(socket: WebSocket) {
    const subscriber: Subscriber = {
      socket,
      symbols: [],
      sentStatuses: new Map(),
      sentUntil: this.clock.now(),
      seenJumpCount: this.clock.jumpCount,
      lastFrameAt: Date.now(),
    }
    this.subscribers.add(subscriber)
    socket.on('close', () => this.subscribers.delete(subscriber))
    socket.on('message', (frame) => {
      try {
        const ids = readFields(JSON.parse(String(frame)), { accountId: anything, t: text }).t.split('|')
        const unknownId = ids.find((id) => !symbolById(id))
        if (unknownId !== undefined) throw new Error(`No symbol has the id "${unknownId}".`)
        subscriber.symbols = ids.map((id) => symbolById(id)!)
        subscriber.sentStatuses = new Map()
      } catch (error) {
        this.reportRefusal('tick socket', `${frame}: ${error instanceof Error ? error.message : error}`)
      }
    })
  }

  /** Sends all ticks and status changes since the last call. */
  sendUpdates() {
    if (Date.now() < this.pausedUntil) return
    const now = this.clock.now()
    for (const subscriber of this.subscribers) {
      // If the clock was set, skip the ticks between its old and its new time.
      const since = subscriber.seenJumpCount === this.clock.jumpCount ? subscriber.sentUntil : now
      subscriber.seenJumpCount = this.clock.jumpCount
      subscriber.sentUntil = now
      this.sendStatusChanges(subscriber, now)
      const ticks = subscriber.symbols.flatMap((symbol) =>
        ticksBetween(symbol, since, now).map((tick) => ({ symbol, tick })),
      )
      for (const { symbol, tick } of ticks.sort((a, b) => a.tick.time - b.tick.time)) {
        send(subscriber, { category: category.tick, data: tickFields(symbol, tick).join(',') })
      }
      if ((Date.now() - subscriber.lastFrameAt) * this.clock.speed > maxSilenceMs)
        send(subscriber, { category: category.alive })
    }
  }

  private sendStatusChanges(subscriber: Subscriber, now: number) {
    for (const symbol of subscriber.symbols) {
      const status = marketStatusOf(symbol, now)
      if (subscriber.sentStatuses.get(symbol.id) === status) continue
      subscriber.sentStatuses.set(symbol.id, status)
      send(subscriber, { category: category.marketStatus, id: `MARKET_${status}`, data: { stockIds: [symbol.id] } })
    }
  }

  /** Sends nothing for `ms`. The ticks of this pause are sent after it, all at once. */
  pause(ms: number) {
    this.pausedUntil = Date.now() + ms
  }

  broadcast(frame: string) {
    for (const { socket } of this.subscribers) socket.send(Buffer.from(frame))
  }

  disconnect(code?: number) {
    for (const { socket } of this.subscribers) closeSocket(socket, code)
  }

  get connectionCount() {
    return this.subscribers.size
  }
}

function send(subscriber: Subscriber, frame: unknown) {
  subscriber.lastFrameAt = Date.now()
  subscriber.socket.send(Buffer.from(JSON.stringify(frame)))
}
