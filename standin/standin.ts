/**
 * The stand-in: a local server with mocks of all services that the chart page uses (REST, picture upload and both
 * WebSockets), and of the host app that shows the page. `npm start` runs one, and tests start their own.
 */
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import type { Duplex } from 'node:stream'
import { WebSocketServer } from 'ws'
import { Clock } from './clock'
import { type Control, controlMiddleware, createControl } from './control'
import { builtChart, hostPages } from './host/pages'
import { type Middleware, parseParameters } from './http'
import { NetworkConditions } from './networkConditions'
import { newsMiddleware } from './news'
import { createUserData } from './services/newUser'
import { restServices } from './services/rest'
import { OrderTriggers } from './services/triggers'
import { PictureStore } from './services/upload'
import { readSettings } from './settings'
import { PushServer } from './sockets/pushes'
import { TickServer } from './sockets/ticks'
import { UserStore } from './userData'

export interface StandinOptions {
  /** Port of the server. Default: 0, which picks a free port. */
  readonly port?: number
  /** File in which the users' data is stored. Without it, the data is lost when the stand-in is closed. */
  readonly dataFile?: string
  /** Market time at the start, in ms. Default: the current time. */
  readonly now?: number
  /** How much faster than real time the market's clock runs. Default: 1. */
  readonly speed?: number
  /** Creates the handler that serves the chart page at "/chart/". Default: the built page is served. */
  readonly chart?: (server: Server) => Promise<Middleware>
  /** Called for each request or WebSocket frame that is refused because of a mistake in the page. */
  readonly onRefusal?: (refusal: string) => void
}

export interface Standin {
  readonly address: string
  readonly port: number
  readonly control: Control
  readonly clock: Clock
  /** Requests and WebSocket frames that were refused because of a mistake in the page, with the reasons. */
  readonly refusals: readonly string[]
  close(): Promise<void>
}

/** Interval in which new ticks, order changes and market statuses are sent. */
const updateIntervalMs = 50

export async function startStandin(options: StandinOptions = {}): Promise<Standin> {
  const refusals: string[] = []
  const reportRefusal = (source: string, reason: string) => {
    refusals.push(`${source}: ${reason}`)
    options.onRefusal?.(`${source}: ${reason}`)
  }
  const settings = readSettings()
  const clock = new Clock(options.now, options.speed)
  const store = new UserStore(options.dataFile, (uid) => createUserData(uid, clock))
  const pictures = new PictureStore(options.dataFile && join(dirname(options.dataFile), 'pictures'))
  const network = new NetworkConditions()
  const pushServer = new PushServer(clock, settings.socketToken, reportRefusal)
  const tickServer = new TickServer(clock, reportRefusal)
  const context = { clock, store, pushServer }
  const triggers = new OrderTriggers(context)
  const control = createControl({ ...context, tickServer, network, refusals })

  let middlewares: Promise<readonly Middleware[]>
  const server = createServer(async (request, response) => {
    try {
      // Pages that are still open may send requests while the middlewares are being prepared.
      const readyMiddlewares = await middlewares
      const runMiddleware = (i: number): unknown => readyMiddlewares[i]?.(request, response, () => runMiddleware(i + 1))
      await runMiddleware(0)
    } catch (error) {
      console.error(error)
      response.writeHead(500).end()
    }
  })
  const sockets = new WebSocketServer({ noServer: true })
  server.on('upgrade', (request: IncomingMessage, connection: Duplex, head: Buffer) => {
    const [path, query = ''] = request.url!.split('?')
    // Vite's dev server for the chart page has its own WebSocket.
    if (path.startsWith('/chart/')) return
    const isTicks = path === '/tick'
    if (network.isOffline || !(isTicks || path === '/quov_push')) return connection.destroy()
    sockets.handleUpgrade(request, connection, head, (socket) => {
      if (isTicks) tickServer.accept(socket)
      // The page doesn't encode a "+" in the token, so it is a plus sign here, and not a space.
      else pushServer.accept(socket, parseParameters(query.replaceAll('+', '%2B')))
    })
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(options.port ?? 0, '127.0.0.1', resolve)
  })
  middlewares = Promise.all([
    hostPages(),
    newsMiddleware(),
    options.chart?.(server) ?? builtChart,
    controlMiddleware(control),
    restServices({ ...context, settings, network, pictures, reportRefusal }),
  ])
  await middlewares
  const updateTimer = setInterval(() => {
    tickServer.sendUpdates()
    triggers.processOrders()
    pushServer.sendStatusChanges()
  }, updateIntervalMs)

  const { port } = server.address() as AddressInfo
  return {
    address: `http://127.0.0.1:${port}`,
    port,
    control,
    clock,
    refusals,
    async close() {
      clearInterval(updateTimer)
      for (const socket of sockets.clients) socket.terminate()
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
      await store.save()
    },
  }
}
