/**
 * A WebSocket connection that reconnects after it was closed, after an error, and after silence. Each new connection
 * sends all subscriptions again. Messages that are sent while the connection is closed are lost.
 *
 * A new connection also loads the data that was missed in between. If a failing service closes each connection soon
 * after it has opened, the data is loaded by the first connection that lasts, or every ten seconds.
 */
import { logWithTime } from '../../env'

/** The close code of a server that doesn't want this page to reconnect. */
const noReconnectCode = 4444

export class PushSocket {
  protected url: string
  readonly path: string
  protected socket: WebSocket | null = null
  /**
   * Expected time between two messages of the server, ms. After more than four times this interval without a
   * message, the page reconnects.
   */
  protected heartPingInterval = 3000
  protected readonly checkPingInterval = 8000
  /**
   * How long the page waits, after it has become visible, before it checks whether the connection is silent, ms.
   * Messages that have arrived by then are handled first.
   */
  private readonly wakeDelay = 500
  protected readonly reconnectInterval = 1000
  private checkPingTimer: ReturnType<typeof setInterval> | undefined
  /** Maximum time for a connection to open, ms. Otherwise the page tries again. */
  private readonly connectTimeout = 10_000
  private connectTimer: ReturnType<typeof setTimeout> | undefined
  private reconnectTimer: ReturnType<typeof setTimeout> | undefined
  /** Time when the connection has opened or received its latest message, ms. */
  protected currentPingTimestamp = 0
  private openCount = 0
  /**
   * Time when missed data was last loaded, ms. Set to 0 when the user waits for the data, so that the next
   * connection loads it at once.
   */
  protected missedDataLoadedAt = 0
  /** A connection counts as unstable if it opens within this time after missed data was loaded, ms. */
  private readonly unstableMs = 10_000
  /** How long an unstable connection must stay open before missed data is loaded, ms. */
  private readonly stabilityDelay = 2000
  /**
   * Maps keys to functions that send a subscription. Each new connection calls them in the order in
   * which the keys were added.
   */
  private readonly subscirbeMap = new Map<string, () => void>()

  constructor(url: string) {
    this.url = url
    this.path = new URL(url).pathname.slice(1)
    this.connect()
    document.addEventListener('visibilitychange', () => {
      // After each change, the next connection loads missed data at once, because the user may wait for it.
      this.missedDataLoadedAt = 0
      // While a phone sleeps, connections often break without notice.
      if (!document.hidden) setTimeout(() => this.reconnectIfSilent(), this.wakeDelay)
    })
  }

  get isOpen(): boolean {
    return this.socket?.readyState === WebSocket.OPEN
  }

  /** A different number for each connection, or 0 while the connection is closed. */
  get connectionNumber(): number {
    return this.isOpen ? this.openCount : 0
  }

  connect(): void {
    if (this.isOpen) return
    this.closeSocket()
    logWithTime('socket: 准备连接', this.path)
    const socket = new WebSocket(this.url)
    socket.binaryType = 'arraybuffer'
    socket.onopen = () => this.onopen()
    socket.onmessage = (event) => {
      this.currentPingTimestamp = Date.now()
      this.onmessage(event)
    }
    socket.onclose = (event) => this.onclose(event)
    socket.onerror = () => this.onerror()
    this.socket = socket
    this.connectTimer = setTimeout(() => this.reconnect(), this.connectTimeout)
  }

  /** Closes the connection, and opens a new one after `delay` ms. Does nothing if a new one is already scheduled. */
  reconnect(delay = this.reconnectInterval): void {
    if (this.reconnectTimer) return
    logWithTime('socket: 尝试重连', this.path)
    this.closeSocket()
    this.reconnectTimer = setTimeout(() => {
      this.reconnectTimer = undefined
      this.connect()
    }, delay)
  }

  /** Adds a subscription: runs `subscribe` now if the connection is open, and for every new connection. */
  ready(key: string, subscribe: () => void): void {
    this.subscirbeMap.set(key, subscribe)
    if (this.isOpen) subscribe()
  }

  /** Removes a subscription, so that new connections don't send it. Sends nothing to the server. */
  removeSubscription(key: string): void {
    this.subscirbeMap.delete(key)
  }

  send(message: unknown): void {
    if (!this.isOpen) return
    this.logSent(message)
    this.socket?.send(JSON.stringify(message))
  }

  protected logSent(message: unknown): void {
    logWithTime('socket: 发送数据', this.path, message)
  }

  protected onopen(): void {
    logWithTime('socket: 连接成功', this.path)
    clearTimeout(this.connectTimer)
    this.currentPingTimestamp = Date.now()
    this.checkPing()
    for (const subscribe of this.subscirbeMap.values()) subscribe()
    this.openCount += 1
    this.loadMissedDataWhenStable()
  }

  /** Loads missed data: at once, or after a delay if connections break again and again. */
  private loadMissedDataWhenStable(): void {
    const { socket } = this
    const loadIfStillOpen = () => {
      if (this.socket !== socket || !this.isOpen) return
      this.missedDataLoadedAt = Date.now()
      this.loadMissedData()
    }
    // The difference is negative if the phone's clock has been set back.
    const msSinceLastLoad = Math.abs(Date.now() - this.missedDataLoadedAt)
    // The second connection always loads the data at once, because the first one may break right after the start.
    const mayBeUnstable = this.openCount > 2 && msSinceLastLoad < this.unstableMs
    if (mayBeUnstable) setTimeout(loadIfStillOpen, this.stabilityDelay)
    else loadIfStillOpen()
  }

  /** Loads the data that the server has pushed while there was no connection. */
  protected loadMissedData(): void {}

  protected onmessage(_event: MessageEvent): void {}

  private onclose(event: CloseEvent): void {
    logWithTime('socket: 断开连接', this.path)
    clearInterval(this.checkPingTimer)
    if (event.code !== noReconnectCode) this.reconnect()
  }

  private onerror(): void {
    logWithTime('socket: 发生错误', this.path)
    clearInterval(this.checkPingTimer)
    this.reconnect()
  }

  /** Checks regularly for silence, because a connection without messages is broken. */
  private checkPing(): void {
    clearInterval(this.checkPingTimer)
    this.checkPingTimer = setInterval(() => this.reconnectIfSilent(), this.checkPingInterval)
  }

  private reconnectIfSilent(): void {
    const isSilent = Date.now() - this.currentPingTimestamp > 4 * this.heartPingInterval + 1000
    const isOpenOrClosing = this.isOpen || this.socket?.readyState === WebSocket.CLOSING
    if (isOpenOrClosing && isSilent) this.reconnect()
  }

  private closeSocket(): void {
    clearInterval(this.checkPingTimer)
    clearTimeout(this.connectTimer)
    if (!this.socket) return
    // Ignores late events of this connection.
    Object.assign(this.socket, { onopen: null, onmessage: null, onclose: null, onerror: null })
    this.socket.close()
    this.socket = null
  }
}
