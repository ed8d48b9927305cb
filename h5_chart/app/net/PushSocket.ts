/**
 * A push connection that stays up: it reconnects after a close, an error or a silence, and then sends every subscription
 * again. Frames sent while it is down are dropped. What was missed is loaded with the new connection. While a service in trouble has
 * it flap (one after the other is taken, and ended at once), that is done with one that lasts, or every ten seconds.
 */
import { logWithTime } from '../../env'

/** With this code the server says that it doesn't want us back. */
const staysClosed = 4444

export class PushSocket {
  protected url: string
  readonly path: string
  protected socket: WebSocket | null = null
  /** Expected spacing of the server's frames; four of them missing is a silence. */
  protected heartPingInterval = 3000
  protected readonly checkPingInterval = 8000
  private readonly wakeTime = 500
  protected readonly reconnectInterval = 1000
  private checkPingTimer: ReturnType<typeof setInterval> | undefined
  /** An attempt that has neither opened nor failed by then was lost on the way. */
  private readonly connectTimeout = 10_000
  private connectTimer: ReturnType<typeof setTimeout> | undefined
  private reconnectTimer: ReturnType<typeof setTimeout> | undefined
  /** Time of the last open or frame, ms. */
  protected currentPingTimestamp = 0
  private openings = 0
  /** When what was missed was last loaded, ms; 0 once the user waits for it. */
  protected loadedAt = 0
  /** A connection that comes so soon after the last loading, ms, may be flapping. */
  private readonly soon = 10_000
  /** ms that it has to last then before anything is loaded. */
  private readonly trial = 2000
  /** Subscriptions by key, sent on every open in the order of their first registration. */
  private readonly subscirbeMap = new Map<string, () => void>()

  constructor(url: string) {
    this.url = url
    this.path = new URL(url).pathname.slice(1)
    this.connect()
    // Connections rarely outlive a phone's sleep; frames that waited for the page to wake come first.
    document.addEventListener('visibilitychange', () => {
      this.loadedAt = 0
      if (!document.hidden) setTimeout(() => this.endSilence(), this.wakeTime)
    })
  }

  get isOpen(): boolean {
    return this.socket?.readyState === WebSocket.OPEN
  }

  /** A number of its own for each connection, 0 while there is none: nothing is pushed then. */
  get connection(): number {
    return this.isOpen ? this.openings : 0
  }

  connect(): void {
    if (this.isOpen) return
    this.discard()
    logWithTime('socket: 准备连接', this.path)
    const socket = new WebSocket(this.url)
    socket.binaryType = 'arraybuffer'
    // A frame or a late close of a connection that was given up must not touch its successor.
    const ifMine =
      <Event>(handler: (event: Event) => void) =>
      (event: Event) => {
        if (this.socket === socket) handler(event)
      }
    socket.onopen = ifMine(() => this.onopen())
    socket.onmessage = ifMine((event: MessageEvent) => {
      this.currentPingTimestamp = Date.now()
      this.onmessage(event)
    })
    socket.onclose = ifMine((event: CloseEvent) => this.onclose(event))
    socket.onerror = ifMine(() => this.onerror())
    this.socket = socket
    this.connectTimer = setTimeout(() => this.reconnect(), this.connectTimeout)
  }

  /** Gives the connection up and opens a new one, usually a second later; one attempt is pending at a time. */
  reconnect(wait = this.reconnectInterval): void {
    if (this.reconnectTimer) return
    logWithTime('socket: 尝试重连', this.path)
    this.discard()
    this.reconnectTimer = setTimeout(() => {
      this.reconnectTimer = undefined
      this.connect()
    }, wait)
  }

  /** Sends now when the socket is open, and again on every later open. */
  ready(key: string, subscribe: () => void): void {
    this.subscirbeMap.set(key, subscribe)
    if (this.isOpen) subscribe()
  }

  /** Forgets a subscription: a reconnect no longer makes it. */
  forget(key: string): void {
    this.subscirbeMap.delete(key)
  }

  send(frame: unknown): void {
    if (!this.isOpen) return
    this.logSent(frame)
    this.socket?.send(JSON.stringify(frame))
  }

  protected logSent(frame: unknown): void {
    logWithTime('socket: 发送数据', this.path, frame)
  }

  protected onopen(): void {
    logWithTime('socket: 连接成功', this.path)
    clearTimeout(this.connectTimer)
    this.currentPingTimestamp = Date.now()
    this.checkPing()
    for (const subscribe of this.subscirbeMap.values()) subscribe()
    const own = ++this.openings
    const load = () => {
      if (this.connection !== own) return
      this.loadedAt = Date.now()
      this.loadMissed()
    }
    // The first break may come right after the start, and a phone's clock may be set back.
    const isOnTrial = own > 2 && Math.abs(Date.now() - this.loadedAt) < this.soon
    if (isOnTrial) setTimeout(load, this.trial)
    else load()
  }

  /** Nobody has told the page of changes while there was no connection. */
  protected loadMissed(): void {}

  protected onmessage(_event: MessageEvent): void {}

  private onclose(event: CloseEvent): void {
    logWithTime('socket: 断开连接', this.path)
    clearInterval(this.checkPingTimer)
    if (event.code !== staysClosed) this.reconnect()
  }

  private onerror(): void {
    logWithTime('socket: 发生错误', this.path)
    clearInterval(this.checkPingTimer)
    this.reconnect()
  }

  /** The watchdog: a server that has gone silent is a broken connection. */
  private checkPing(): void {
    clearInterval(this.checkPingTimer)
    this.checkPingTimer = setInterval(() => this.endSilence(), this.checkPingInterval)
  }

  private endSilence(): void {
    const isSilent = Date.now() - this.currentPingTimestamp > 4 * this.heartPingInterval + 1000
    const hasBegun = this.isOpen || this.socket?.readyState === WebSocket.CLOSING
    if (hasBegun && isSilent) this.reconnect()
  }

  private discard(): void {
    clearInterval(this.checkPingTimer)
    clearTimeout(this.connectTimer)
    const socket = this.socket
    this.socket = null
    socket?.close()
  }
}
