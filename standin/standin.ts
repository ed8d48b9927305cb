/**
 * The services that the chart page talks to, on this machine: both REST services, the picture upload and both push
 * sockets at one address. `npm start` runs it behind the stand-in host; a test starts its own.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import type { Duplex } from 'node:stream'
import { WebSocketServer } from 'ws'
import { Clock } from './clock'
import { type Control, controlOf } from './control'
import { builtChart, hostPages } from './host/pages'
import { answerJson, bodyOf, type Middleware, parametersOf } from './http'
import { newsMiddleware } from './news'
import { Refusal } from './refusal'
import { accountCalls } from './services/account'
import type { Call, Calls, World } from './services/calls'
import { contractCalls } from './services/contracts'
import { orderCalls, ordersOfNewUser } from './services/orders'
import { periodCalls, periodsOfNewUser } from './services/periods'
import { quoteCalls } from './services/quotes'
import { replayCalls } from './services/replays'
import { savedChartCalls } from './services/savedCharts'
import { Pictures } from './services/upload'
import { checkSession } from './session'
import { readSettings } from './settings'
import { Pushes } from './sockets/pushes'
import { TickFeed } from './sockets/ticks'
import { type UserData, UserStore } from './userData'
import { users } from './users'
import { Weather } from './weather'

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
  /** Hears of every request that was turned down. */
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

const flowInterval = 50
/** Answers that a service refuses on a normal day. They are no fault of the page. */
const businessCodes = ['1006804', '1006805', 'B221021', 'BA00D01']

export async function startStandin(options: StandinOptions = {}): Promise<Standin> {
  const settings = readSettings()
  const refusals: string[] = []
  const refused = (what: string, why: string) => {
    refusals.push(`${what}: ${why}`)
    options.onRefusal?.(`${what}: ${why}`)
  }
  const clock = new Clock(options.now, options.speed)
  const store = new UserStore(options.dataFile, (uid) => newUser(uid, clock))
  const pushes = new Pushes(clock, settings.socketToken, refused)
  const ticks = new TickFeed(clock, refused)
  const weather = new Weather()
  const pictures = new Pictures(options.dataFile && join(dirname(options.dataFile), 'pictures'))
  const world: World = { clock, store, pushes }
  const control = controlOf({ ...world, ticks, weather, refusals })
  const calls: Calls = {
    ...accountCalls,
    ...quoteCalls,
    ...periodCalls,
    ...savedChartCalls,
    ...replayCalls,
    ...contractCalls,
    ...orderCalls(settings),
  }
  const lastRandoms = new Set<string>()

  async function answerCall(request: IncomingMessage, path: string, query: string): Promise<unknown> {
    const call = calls[`${request.method} ${path}`]
    if (!call) throw new Refusal(`The stand-in has no ${request.method} ${path} yet.`, '404', 404)
    const session = checkSession(request.headers, settings)
    const { r, ...parameters } = parametersOf(query)
    if (request.method === 'GET') checkRandom(String(r), lastRandoms)
    return call({ ...world, session, query: parameters, body: await parametersIn(request) } satisfies Call)
  }

  async function answerUpload(request: IncomingMessage): Promise<unknown> {
    if (request.headers.sign !== undefined) throw new Refusal('An upload carries no session headers.')
    return pictures.take(request.headers['content-type'] ?? '', await bodyOf(request))
  }

  async function answerControl(request: IncomingMessage, action: string, query: string): Promise<unknown> {
    if (!Object.hasOwn(control, action)) {
      throw new Refusal(`The control has ${Object.keys(control).join(', ')}.`, '404', 404)
    }
    const body = request.method === 'GET' ? parametersOf(query) : ((await parametersIn(request)) ?? {})
    return control[action as keyof Control](body as Record<string, unknown>)
  }

  async function serve(request: IncomingMessage, response: ServerResponse) {
    const [path, query = ''] = request.url!.split(/\?(.*)/s)
    const what = `${request.method} ${path}`
    try {
      if (path.startsWith('/control/')) {
        return answerJson(response, 200, success(await answerControl(request, path.slice(9), query)))
      }
      if (weather.isOffline) return request.socket.destroy()
      allowPages(request, response)
      if (request.method === 'OPTIONS') return response.writeHead(204).end()
      if (path.startsWith('/img/')) {
        const found = await pictures.find(path.slice(5))
        if (!found) throw new Refusal('There is no such picture.', '404', 404)
        return response.writeHead(200, { 'Content-Type': found.type }).end(found.picture)
      }
      await weather.meet(path)
      if (weather.isOffline) return request.socket.destroy()
      const answer = what === 'POST /upload/file' ? await answerUpload(request) : await answerCall(request, path, query)
      answerJson(response, 200, success(answer))
    } catch (error) {
      const refusal = error instanceof Refusal ? error : new Refusal('The stand-in failed.', '500', 500)
      if (refusal !== error) console.error(error)
      if (!businessCodes.includes(refusal.subCode)) refused(what, refusal.message)
      answerJson(response, refusal.status, failure(refusal))
    }
  }

  let pages: readonly Middleware[] = []
  const server = createServer(async (request, response) => {
    const pass = (i: number): unknown =>
      i < pages.length ? pages[i](request, response, () => pass(i + 1)) : serve(request, response)
    try {
      await pass(0)
    } catch (error) {
      console.error(error)
      response.writeHead(500).end()
    }
  })
  const sockets = new WebSocketServer({ noServer: true })
  server.on('upgrade', (request: IncomingMessage, line: Duplex, head: Buffer) => {
    const [path, query = ''] = request.url!.split('?')
    if (path !== '/quov_push' && path !== '/tick') {
      // The page's dev server has a socket of its own.
      if (server.listenerCount('upgrade') === 1) line.destroy()
      return
    }
    if (weather.isOffline) return line.destroy()
    sockets.handleUpgrade(request, line, head, (socket) => {
      if (path === '/tick') ticks.accept(socket)
      // A token stands in the address as it is, with a "+" that means itself.
      else pushes.accept(socket, parametersOf(query.replaceAll('+', '%2B')))
    })
  })
  await new Promise<void>((listening, failed) => {
    server.once('error', failed).listen(options.port ?? 0, '127.0.0.1', listening)
  })
  const flow = setInterval(() => {
    ticks.flow()
    pushes.followMarkets()
  }, flowInterval)

  pages = [hostPages(), newsMiddleware(), await (options.chart?.(server) ?? builtChart)]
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

const success = (data: unknown) => ({ code: '0', data: data ?? null })
const failure = ({ subCode, message }: Refusal) => ({ code: '1', subCode, message })

/** Pages from this machine and from files may ask, the latter with the origin "null"; web sites may not. */
function allowPages(request: IncomingMessage, response: ServerResponse) {
  const { origin } = request.headers
  if (!origin || !/^(null|https?:\/\/(localhost|127\.0\.0\.1)(:\d+)?)$/.test(origin)) return
  response.setHeader('Access-Control-Allow-Origin', origin)
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT, DELETE')
  response.setHeader(
    'Access-Control-Allow-Headers',
    'Content-Type, dataPlatform, Device-Id, Client-Version, Client-Type, Product-Id, Timestamp, Nonce, Token, Lang, Sign, Review, Gray, Uid, Acct-Id, Bind-Id, ORV-Token',
  )
  response.setHeader('Access-Control-Max-Age', '600')
}

/** Every GET carries a new random number, so that no cache answers it. */
function checkRandom(random: string, last: Set<string>) {
  if (!(random !== '' && Number(random) >= 0 && Number(random) < 1)) {
    throw new Refusal('A GET needs the random number "r".')
  }
  if (last.has(random)) throw new Refusal('The random number "r" was used before.')
  last.add(random)
  if (last.size > 1000) last.delete(last.values().next().value!)
}

/** A POST carries JSON, a PUT a form. */
async function parametersIn(request: IncomingMessage): Promise<unknown> {
  const body = (await bodyOf(request)).toString()
  if (body === '') return undefined
  const type = request.headers['content-type'] ?? ''
  const wanted = request.method === 'PUT' ? 'application/x-www-form-urlencoded' : 'application/json'
  if (!type.startsWith(wanted)) throw new Refusal(`A ${request.method} needs the content type ${wanted}.`)
  if (request.method === 'PUT') return parametersOf(body)
  try {
    return JSON.parse(body)
  } catch {
    throw new Refusal('The body is no JSON.')
  }
}

function newUser(uid: string, clock: Clock) {
  const accounts = users.find((user) => user.uid === uid)?.accounts ?? []
  let id = 100
  const nextId = () => ++id
  const data: Omit<UserData, 'nextId'> = {
    periods: periodsOfNewUser(nextId),
    settings: {},
    chartTemplates: [],
    drawTemplates: [],
    chartSync: true,
    charts: [],
    favourites: ['562512062912135168', '5601', '5701'],
    orders: accounts.flatMap((account) => ordersOfNewUser(account.id, nextId, clock)),
    replays: [],
  }
  return { ...data, nextId: nextId() }
}
