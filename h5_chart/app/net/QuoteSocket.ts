/** The account's push connection: orders, market states, and saved charts that travel between the user's devices. */
import { env, logWithTime } from '../../env'
import { eventBus, type PageEvents } from '../eventBus'
import type { OrderRecord } from '../records'
import { SocketCmd } from '../tables/sockets'
import { parseJson } from './json'
import { PushSocket } from './PushSocket'
import { randomDigits } from './signature'

interface Frame {
  readonly cmd: number
  readonly data: unknown
}

interface SyncFrame {
  readonly type: string
  readonly data: { readonly enabled?: boolean | number }
}

/** A token goes into the address as it is, but for the characters that would end it there. */
const escapeToken = (token: string) => token.replace(/[&#?\s]/g, (character) => encodeURIComponent(character))

export class QuoteSocket extends PushSocket {
  private static instance: QuoteSocket | undefined
  protected override heartPingInterval = 8000
  private readonly pingInterval = 10_000
  private pingTimer: ReturnType<typeof setInterval> | undefined
  /** ms by which the answer to a ping may come later than the first price on a new connection. */
  private readonly patience = 2000

  constructor(url: string) {
    super(url)
    eventBus.on('tick_socket_connected', () => this.endIfDead())
  }

  /** Settles once the connection stands, or after so many ms without one. */
  async opening(longest: number): Promise<void> {
    if (this.isOpen) return
    await new Promise<void>((resolve) => {
      const end = () => {
        clearTimeout(timer)
        eventBus.off('quote_socket_opened', end)
        resolve()
      }
      const timer = setTimeout(end, longest)
      eventBus.on('quote_socket_opened', end)
    })
  }

  /** The page's one quote socket; only the first call's token counts. */
  static getInstance(token?: string): QuoteSocket {
    QuoteSocket.instance ??= new QuoteSocket(QuoteSocket.getSocketUrl(token))
    return QuoteSocket.instance
  }

  static getSocketUrl(token?: string): string {
    const connection = `${Date.now()}_${randomDigits()}`
    return `${env.quoteWs}?orvToken=${escapeToken(token || env.socketToken)}&deviceId=${connection}`
  }

  /** Goes on with another account's token, or without one with the page's own. */
  updateOrvToken(token?: string): void {
    this.url = QuoteSocket.getSocketUrl(token)
    this.loadedAt = 0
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

  protected override loadMissed(): void {
    eventBus.emit('quote_socket_opened')
  }

  /**
   * Where the line has died without a word, the connection looks alive, but brings no order. A new one for prices shows it: on a
   * slow line, its first price takes as long as the answer to a ping.
   */
  private endIfDead(): void {
    const heardAt = this.currentPingTimestamp
    this.ping()
    const end = () => {
      if (this.isOpen && this.currentPingTimestamp === heardAt) this.reconnect(0)
    }
    eventBus.once('tick_socket_heard', () => setTimeout(end, this.patience))
  }

  private ping(): void {
    this.send({ cmd: SocketCmd.PING, data: 'ping' })
  }

  protected override logSent(frame: Frame): void {
    if (frame.cmd !== SocketCmd.PING) super.logSent(frame)
  }

  protected override onmessage(event: MessageEvent): void {
    try {
      this.receive(parseJson(event.data))
    } catch (error) {
      console.warn('A frame of the quote socket could not be read', error)
    }
  }

  private receive({ cmd, data }: Frame): void {
    if (cmd === SocketCmd.MARKETSTATUS) {
      logWithTime('收到市场状态推送', data)
      eventBus.emit('quote_status_socket', data as PageEvents['quote_status_socket'][0])
    } else if (cmd === SocketCmd.CHARTSYNC) {
      const sync: SyncFrame = parseJson(String(data))
      if (sync.type === 'chartData') eventBus.emit('updateChart', sync.data as PageEvents['updateChart'][0])
      if (sync.type === 'syncSwitch') eventBus.emit('setChartSync', Boolean(sync.data.enabled))
    } else if (cmd === SocketCmd.ORDERUPDATE) {
      logWithTime('收到订单更新推送', data)
      eventBus.emit('order_socket', data as OrderRecord)
    }
  }
}
