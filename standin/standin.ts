/**
 * The services that the chart page talks to, on this machine: both REST services, the picture upload and both push
 * sockets at one address, with a host page that frames the chart. `npm start` runs it; a test starts its own.
 */
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import type { Duplex } from 'node:stream'
import { WebSocketServer } from 'ws'
import { Clock } from './clock'
import { type Control, controlAddress, controlOf } from './control'
import { builtChart, hostPages } from './host/pages'
import { type Middleware, parametersOf } from './http'
import { Weather } from './networkConditions'
import { newsMiddleware } from './news'
import { newUser } from './services/newUser'
import { restServices } from './services/rest'
import { Triggers } from './services/triggers'
import { Pictures } from './services/upload'
import { readSettings } from './settings'
import { Pushes } from './sockets/pushes'
import { TickFeed } from './sockets/ticks'
import { UserStore } from './userData'

export interface StandinOptions {
  /** 0, the usual value, takes a free one. */
  readonly port?: number
  /** Where user data is kept. Without it, it is gone with the stand-in. */
  readonly dataFile?: string
  /** Market time at the start, in ms, and how much faster than real time it runs. */
  readonly now?: number
  readonly speed?: number
  /** Shows the chart page under "/chart/". Usually that is the built one. */
  readonly chart?: (server: Server) => Promise<Middleware>
  /** Hears of every refusal. */
  readonly onRefusal?: (refusal: string) => void
}

export interface Standin {
  readonly address: string
  readonly port: number
  readonly control: Control
  readonly clock: Clock
  /** Requests and frames that were turned down, with the reason. A page that makes no mistake leaves it empty. */
  readonly refusals: readonly string[]
  close(): Promise<void>
}

/** How often live ticks are sent, in ms. */
const flowInterval = 50

export async function startStandin(options: StandinOptions = {}): Promise<Standin> {
  const refusals: string[] = []
  const refused = (what: string, why: string) => {
    refusals.push(`${what}: ${why}`)
    options.onRefusal?.(`${what}: ${why}`)
  }
  const settings = readSettings()
  const clock = new Clock(options.now, options.speed)
  const store = new UserStore(options.dataFile, (uid) => newUser(uid, clock))
  const pictures = new Pictures(options.dataFile && join(dirname(options.dataFile), 'pictures'))
  const weather = new Weather()
  const pushes = new Pushes(clock, settings.socketToken, refused)
  const ticks = new TickFeed(clock, refused)
  const world = { clock, store, pushes }
  const triggers = new Triggers(world)
  const control = controlOf({ ...world, ticks, weather, refusals })

  let pages: Promise<readonly Middleware[]>
  const server = createServer(async (request, response) => {
    try {
      // An open page may ask while they are being prepared.
      const known = await pages
      const pass = (i: number): unknown => known[i]?.(request, response, () => pass(i + 1))
      await pass(0)
    } catch (error) {
      console.error(error)
      response.writeHead(500).end()
    }
  })
  const sockets = new WebSocketServer({ noServer: true })
  server.on('upgrade', (request: IncomingMessage, line: Duplex, head: Buffer) => {
    const [path, query = ''] = request.url!.split('?')
    // The page's dev server has a socket of its own.
    if (path.startsWith('/chart/')) return
    const isTicks = path === '/tick'
    if (weather.isOffline || !(isTicks || path === '/quov_push')) return line.destroy()
    sockets.handleUpgrade(request, line, head, (socket) => {
      if (isTicks) ticks.accept(socket)
      // A token stands in the address as it is, with a "+" that means itself.
      else pushes.accept(socket, parametersOf(query.replaceAll('+', '%2B')))
    })
  })
  await new Promise<void>((listening, failed) => {
    server.once('error', failed).listen(options.port ?? 0, '127.0.0.1', listening)
  })
  pages = Promise.all([
    hostPages(),
    newsMiddleware(),
    options.chart?.(server) ?? builtChart,
    controlAddress(control),
    restServices({ ...world, settings, weather, pictures, refused }),
  ])
  await pages
  const flow = setInterval(() => {
    ticks.flow()
    triggers.flow()
    pushes.followMarkets()
  }, flowInterval)

  const { port } = server.address() as AddressInfo
  return {
    address: `http://127.0.0.1:${port}`,
    port,
    control,
    clock,
    refusals,
    async close() {
      clearInterval(flow)
      for (const socket of sockets.clients) socket.terminate()
      server.closeAllConnections()
      await new Promise((closed) => server.close(closed))
      await store.save()
    },
  }
}
