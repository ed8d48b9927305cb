/** The push connection for orders, market states, and the saved charts of the user's other devices. */
import { env, logWithTime } from '../../env'
import { eventBus, type PageEvents } from '../eventBus'
import type { OrderRecord } from '../records'
import { SocketCmd } from '../tables/sockets'
import { parseJson } from './json'
import { PushSocket } from './PushSocket'
import { randomDigits } from './signature'

interface Message {
  readonly cmd: number
  readonly data: unknown
}

interface SyncMessage {
  readonly type: string
  readonly data: { readonly enabled?: boolean | number }
}

/** Encodes only the characters that would end the token in the URL. */
const escapeToken = (token: string) => token.replace(/[&#?\s]/g, (character) => encodeURIComponent(character))

export class QuoteSocket extends PushSocket {
  private static instance: QuoteSocket | undefined
  protected override heartPingInterval = 8000
  private readonly pingInterval = 10_000
  private pingTimer: ReturnType<typeof setInterval> | undefined
  /** The response to a ping must arrive within this time after the first message on a new price connection, ms. */
  private readonly pingTolerance = 2000

  constructor(url: string) {
    super(url)
    eventBus.on('tick_socket_connected', () => this.reconnectIfDead())
  }

  /** Waits until the connection is open, but at most for `maxMs`. */
  async waitUntilOpen(maxMs: number): Promise<void> {
    if (this.isOpen) return
    await new Promise<void>((resolve) => {
      const stopWaiting = () => {
        clearTimeout(timer)
        eventBus.off('quote_socket_opened', stopWaiting)
        resolve()
      }
      const timer = setTimeout(stopWaiting, maxMs)
      eventBus.on('quote_socket_opened', stopWaiting)
    })
  }

  /** Returns the only quote socket of the page. The first call creates it, so later tokens are ignored. */
  static getInstance(token?: string): QuoteSocket {
    QuoteSocket.instance ??= new QuoteSocket(QuoteSocket.getSocketUrl(token))
    return QuoteSocket.instance
  }

  static getSocketUrl(token?: string): string {
    const connectionId = `${Date.now()}_${randomDigits()}`
    return `${env.quoteWs}?orvToken=${escapeToken(token || env.socketToken)}&deviceId=${connectionId}`
  }

  /**
   * Reconnects with the token of another account. By default, uses the page's own token, for users without an account.
   */
  updateOrvToken(token?: string): void {
    this.url = QuoteSocket.getSocketUrl(token)
    this.missedDataLoadedAt = 0
    this.reconnect()
  }

  sendSymbolIds(ids: readonly string[] | undefined): void {
    if (!ids?.length) return
    this.ready('quote', () => this.send({ cmd: SocketCmd.VARIETY, data: ids }))
  }

  subscribeAccount(accountId: number | string): void {
    this.ready('account', () => this.send({ cmd: SocketCmd.ACCOUNT, data: [Number(accountId)] }))
  }

  protected override onopen(): void {
    super.onopen()
    clearInterval(this.pingTimer)
    this.pingTimer = setInterval(() => this.ping(), this.pingInterval)
  }

  protected override loadMissedData(): void {
    eventBus.emit('quote_socket_opened')
  }

  /**
   * Reconnects if this connection is dead: it looks open, but no orders arrive. Called when a new price connection has
   * opened. Sends a ping on this connection. If the first message then arrives on the price connection, but none on
   * this one, the network works and this connection is dead.
   */
  private reconnectIfDead(): void {
    // Each message on this connection changes the timestamp.
    const lastMessageTimestamp = this.currentPingTimestamp
    this.ping()
    const reconnectIfUnanswered = () => {
      const hasNewMessage = this.currentPingTimestamp !== lastMessageTimestamp
      if (this.isOpen && !hasNewMessage) this.reconnect(0)
    }
    eventBus.once('tick_socket_heard', () => setTimeout(reconnectIfUnanswered, this.pingTolerance))
  }

  private ping(): void {
    this.send({ cmd: SocketCmd.PING, data: 'ping' })
  }

  protected override logSent(message: Message): void {
    if (message.cmd !== SocketCmd.PING) super.logSent(message)
  }

  protected override onmessage(event: MessageEvent): void {
    try {
      this.receive(parseJson(event.data))
    } catch (error) {
      console.warn('A frame of the quote socket could not be read', error)
    }
  }

  private receive({ cmd, data }: Message): void {
    if (cmd === SocketCmd.MARKETSTATUS) {
      logWithTime('收到市场状态推送', data)
      eventBus.emit('quote_status_socket', data as PageEvents['quote_status_socket'][0])
    } else if (cmd === SocketCmd.CHARTSYNC) {
      const sync: SyncMessage = parseJson(String(data))
      if (sync.type === 'chartData') eventBus.emit('updateChart', sync.data as PageEvents['updateChart'][0])
      if (sync.type === 'syncSwitch') eventBus.emit('setChartSync', Boolean(sync.data.enabled))
    } else if (cmd === SocketCmd.ORDERUPDATE) {
      logWithTime('收到订单更新推送', data)
      eventBus.emit('order_socket', data as OrderRecord)
    }
  }
}
