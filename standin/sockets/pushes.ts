/**
 * The quote socket: sends market statuses and orders, and passes messages about saved charts on to the user's other
 * devices. Each frame is a JSON text with `cmd` and `data`.
 */
import type { WebSocket } from 'ws'
import type { Clock } from '../clock'
import { listOf, number, oneOf, readFields, text } from '../fields'
import { marketStatusOf } from '../market/market'
import { symbolById } from '../market/symbols'
import type { OrderRecord } from '../records'
import { type Account, findUserAndAccount, type User } from '../users'

const cmd = { order: 11, ping: 100, account: 200, symbols: 220, status: 221, chartSync: 301 } as const

/** A message to a user's devices: another device has saved a chart, or has turned Sync on or off. */
export type ChartMessage = { type: 'chartData'; data: unknown } | { type: 'syncSwitch'; data: { enabled: 0 | 1 } }

interface Device {
  readonly socket: WebSocket
  readonly user?: User
  readonly account?: Account
  symbolIds: string[]
}

/** After this close code, the page doesn't connect again. */
const noReconnectCode = 4444

export class PushServer {
  private readonly devices = new Set<Device>()
  private readonly lastStatuses = new Map<string, number>()

  constructor(
    private readonly clock: Clock,
    /** Token of devices without a trading account. */
    private readonly guestToken: string,
    private readonly reportRefusal: (source: string, reason: string) => void,
  ) {}

  accept(socket: WebSocket, query: Readonly<Record<string, string | string[]>>) {
    const accountEntry = findUserAndAccount(({ token }) => token === query.orvToken)
    if ((!accountEntry && query.orvToken !== this.guestToken) || !/^\d{13}_\d{1,8}$/.test(String(query.deviceId))) {
      this.reportRefusal('quote socket', 'The URL has no valid token or device id.')
      socket.close(noReconnectCode, 'Unknown token')
      return
    }
    const device: Device = { socket, ...accountEntry, symbolIds: [] }
    this.devices.add(device)
    socket.on('close', () => this.devices.delete(device))
    socket.on('message', (frame) => {
      try {
        this.handleFrame(device, JSON.parse(String(frame)))
      } catch (error) {
        this.reportRefusal('quote socket', `${frame}: ${error instanceof Error ? error.message : error}`)
      }
    })
  }

  private handleFrame(device: Device, frame: unknown) {
    const command = oneOf(...Object.values(cmd))((frame as { cmd?: unknown } | null)?.cmd)
    if (command === cmd.ping) {
      readFields(frame, { cmd: number, data: oneOf('ping') })
      send(device, cmd.ping, 'pong')
    } else if (command === cmd.account) {
      const [accountId] = readFields(frame, { cmd: number, data: listOf(number) }).data
      if (accountId !== device.account?.id) throw new Error('The token belongs to another account.')
    } else if (command === cmd.symbols) {
      device.symbolIds = readFields(frame, { cmd: number, data: listOf(text) }).data
      for (const id of device.symbolIds) this.sendStatus(device, id)
    } else if (command === cmd.chartSync) {
      const message: ChartMessage = JSON.parse(readFields(frame, { cmd: number, data: text }).data)
      if (device.user) this.sendChartMessage(device.user.uid, message, device)
    } else {
      throw new Error('The command is unknown.')
    }
  }

  private sendStatus(device: Device, symbolId: string) {
    const symbol = symbolById(symbolId)
    if (symbol) send(device, cmd.status, { symbolId, marketStatus: marketStatusOf(symbol, this.clock.now()) })
  }

  /** Sends the status of each symbol whose market status has changed since the last call. */
  sendStatusChanges() {
    const requestedIds = new Set([...this.devices].flatMap(({ symbolIds }) => symbolIds))
    for (const id of requestedIds) {
      const symbol = symbolById(id)
      if (!symbol) continue
      const status = marketStatusOf(symbol, this.clock.now())
      const previousStatus = this.lastStatuses.get(id)
      this.lastStatuses.set(id, status)
      if (previousStatus === undefined || previousStatus === status) continue
      for (const device of this.devices) if (device.symbolIds.includes(id)) this.sendStatus(device, id)
    }
  }

  sendOrder(order: OrderRecord) {
    for (const device of this.devices) if (device.account?.id === order.accountId) send(device, cmd.order, order)
  }

  /** Sends a message about saved charts to all devices of the user except the `sender`. */
  sendChartMessage(uid: string, message: ChartMessage, sender?: Device) {
    for (const device of this.devices) {
      if (device.user?.uid === uid && device !== sender) send(device, cmd.chartSync, JSON.stringify(message))
    }
  }

  broadcast(frame: string) {
    for (const { socket } of this.devices) socket.send(frame)
  }

  disconnect(code?: number) {
    for (const { socket } of this.devices) closeSocket(socket, code)
  }

  get connectionCount() {
    return this.devices.size
  }
}

const send = ({ socket }: Device, code: number, data: unknown) => socket.send(JSON.stringify({ cmd: code, data }))

/** Closes a connection. Without a code, it breaks off without a close frame, as if the phone had lost its network. */
export const closeSocket = (socket: WebSocket, code?: number) => (code ? socket.close(code) : socket.terminate())
