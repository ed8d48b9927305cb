/**
 * The quote socket: market status, orders, and the saved charts that travel between a user's devices. Text frames of
 * `{cmd, data}`.
 */
import type { WebSocket } from 'ws'
import type { Clock } from '../clock'
import { listOf, number, oneOf, read, text } from '../fields'
import { statusOf } from '../market/market'
import { symbolById } from '../market/symbols'
import type { OrderRecord } from '../records'
import { type Account, findAccount, type User } from '../users'

const cmd = { order: 11, ping: 100, account: 200, symbols: 220, status: 221, chartSync: 301 } as const

/** What a user's device is told about saved charts. */
export type ChartNews = { type: 'chartData'; data: unknown } | { type: 'syncSwitch'; data: { enabled: 0 | 1 } }

interface Device {
  readonly socket: WebSocket
  readonly user?: User
  readonly account?: Account
  symbolIds: string[]
}

/** The page stops trying to come back after this close code. */
const stayAway = 4444

export class Pushes {
  private readonly devices = new Set<Device>()
  private readonly statuses = new Map<string, number>()

  constructor(
    private readonly clock: Clock,
    /** Token of a device without a trading account. */
    private readonly guestToken: string,
    private readonly refused: (what: string, why: string) => void,
  ) {}

  accept(socket: WebSocket, query: Readonly<Record<string, string | string[]>>) {
    const owner = findAccount(({ token }) => token === query.orvToken)
    if ((!owner && query.orvToken !== this.guestToken) || !/^\d{13}_\d{1,8}$/.test(String(query.deviceId))) {
      this.refused('quote socket', 'The address carries no known token, or no device id.')
      socket.close(stayAway, 'Unknown token')
      return
    }
    const device: Device = { socket, ...owner, symbolIds: [] }
    this.devices.add(device)
    socket.on('close', () => this.devices.delete(device))
    socket.on('message', (frame) => {
      try {
        this.receive(device, JSON.parse(String(frame)))
      } catch (error) {
        this.refused('quote socket', `${frame}: ${error instanceof Error ? error.message : error}`)
      }
    })
  }

  private receive(device: Device, frame: unknown) {
    const code = oneOf(...Object.values(cmd))((frame as { cmd?: unknown } | null)?.cmd)
    if (code === cmd.ping) {
      read(frame, { cmd: number, data: oneOf('ping') })
      send(device, cmd.ping, 'pong')
    } else if (code === cmd.account) {
      const [accountId] = read(frame, { cmd: number, data: listOf(number) }).data
      if (accountId !== device.account?.id) throw new Error('The token belongs to another account.')
    } else if (code === cmd.symbols) {
      device.symbolIds = read(frame, { cmd: number, data: listOf(text) }).data
      for (const id of device.symbolIds) this.tellStatus(device, id)
    } else if (code === cmd.chartSync) {
      const news: ChartNews = JSON.parse(read(frame, { cmd: number, data: text }).data)
      if (device.user) this.charts(device.user.uid, news, device)
    } else {
      throw new Error('The command is unknown.')
    }
  }

  private tellStatus(device: Device, symbolId: string) {
    const symbol = symbolById(symbolId)
    if (symbol) send(device, cmd.status, { symbolId, marketStatus: statusOf(symbol, this.clock.now()) })
  }

  /** Tells every device whose market has opened or closed since the last look. */
  followMarkets() {
    const wanted = new Set([...this.devices].flatMap(({ symbolIds }) => symbolIds))
    for (const id of wanted) {
      const symbol = symbolById(id)
      if (!symbol) continue
      const status = statusOf(symbol, this.clock.now())
      const before = this.statuses.get(id)
      this.statuses.set(id, status)
      if (before === undefined || before === status) continue
      for (const device of this.devices) if (device.symbolIds.includes(id)) this.tellStatus(device, id)
    }
  }

  order(order: OrderRecord) {
    for (const device of this.devices) if (device.account?.id === order.accountId) send(device, cmd.order, order)
  }

  /** Saved charts go to all devices of the user but the one that they come from. */
  charts(uid: string, news: ChartNews, from?: Device) {
    for (const device of this.devices) {
      if (device.user?.uid === uid && device !== from) send(device, cmd.chartSync, JSON.stringify(news))
    }
  }

  broadcast(frame: string) {
    for (const { socket } of this.devices) socket.send(frame)
  }

  cut(code?: number) {
    for (const { socket } of this.devices) cutSocket(socket, code)
  }

  get connections() {
    return this.devices.size
  }
}

const send = ({ socket }: Device, code: number, data: unknown) => socket.send(JSON.stringify({ cmd: code, data }))

/** With a code the socket says goodbye; without one the line is dead, as in a tunnel. */
export const cutSocket = (socket: WebSocket, code?: number) => (code ? socket.close(code) : socket.terminate())
