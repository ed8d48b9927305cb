/** The tick socket: live ticks and market status of the symbols that a page asks for, as binary frames of JSON. */
import type { WebSocket } from 'ws'
import type { Clock } from '../clock'
import { anything, read, text } from '../fields'
import { statusOf, ticksBetween } from '../market/market'
import { type MarketSymbol, symbolById } from '../market/symbols'
import { tickFields } from '../services/quotes'
import { cutSocket } from './pushes'

const category = { tick: 1, marketStatus: 3, alive: 0 } as const

/** A page that hears nothing for longer asks for the price itself. Its seconds pass as fast as the market's. */
const longestSilence = 3000

interface Listener {
  readonly socket: WebSocket
  symbols: MarketSymbol[]
  statuses: Map<string, number>
  /** Everything up to this market time has been sent. */
  sentUntil: number
  clockJumps: number
  lastFrame: number
}

export class TickFeed {
  private readonly listeners = new Set<Listener>()
  private heldUntil = 0

  constructor(
    private readonly clock: Clock,
    private readonly refused: (what: string, why: string) => void,
  ) {}

  accept(socket: WebSocket) {
    const listener: Listener = {
      socket,
      symbols: [],
      statuses: new Map(),
      sentUntil: this.clock.now(),
      clockJumps: this.clock.jumps,
      lastFrame: Date.now(),
    }
    this.listeners.add(listener)
    socket.on('close', () => this.listeners.delete(listener))
    socket.on('message', (frame) => {
      try {
        const ids = read(JSON.parse(String(frame)), { accountId: anything, t: text }).t.split('|')
        const unknown = ids.find((id) => !symbolById(id))
        if (unknown !== undefined) throw new Error(`No symbol has the id "${unknown}".`)
        listener.symbols = ids.map((id) => symbolById(id)!)
        listener.statuses = new Map()
      } catch (error) {
        this.refused('tick socket', `${frame}: ${error instanceof Error ? error.message : error}`)
      }
    })
  }

  /** Sends what has happened since the last call. */
  flow() {
    if (Date.now() < this.heldUntil) return
    const now = this.clock.now()
    for (const listener of this.listeners) {
      // A clock that was set is a new day, not a long wait.
      const since = listener.clockJumps === this.clock.jumps ? listener.sentUntil : now
      listener.clockJumps = this.clock.jumps
      listener.sentUntil = now
      this.tellStatuses(listener, now)
      const ticks = listener.symbols.flatMap((symbol) =>
        ticksBetween(symbol, since, now).map((tick) => ({ symbol, tick })),
      )
      for (const { symbol, tick } of ticks.sort((a, b) => a.tick.time - b.tick.time)) {
        send(listener, { category: category.tick, data: tickFields(symbol, tick).join(',') })
      }
      if ((Date.now() - listener.lastFrame) * this.clock.speed > longestSilence)
        send(listener, { category: category.alive })
    }
  }

  private tellStatuses(listener: Listener, now: number) {
    for (const symbol of listener.symbols) {
      const status = statusOf(symbol, now)
      if (listener.statuses.get(symbol.id) === status) continue
      listener.statuses.set(symbol.id, status)
      send(listener, { category: category.marketStatus, id: `MARKET_${status}`, data: { stockIds: [symbol.id] } })
    }
  }

  /** Nothing is sent for a while; what was held back then comes all at once. */
  hold(ms: number) {
    this.heldUntil = Date.now() + ms
  }

  broadcast(frame: string) {
    for (const { socket } of this.listeners) socket.send(Buffer.from(frame))
  }

  cut(code?: number) {
    for (const { socket } of this.listeners) cutSocket(socket, code)
  }

  get connections() {
    return this.listeners.size
  }
}

function send(listener: Listener, frame: unknown) {
  listener.lastFrame = Date.now()
  listener.socket.send(Buffer.from(JSON.stringify(frame)))
}
