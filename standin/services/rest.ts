/** The gate of the REST services: checks who asks and how, finds the call, and puts its answer into the envelope. */
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Settings } from '../../h5_chart/settings'
import { answerFailure, answerSuccess, bodyOf, type Middleware, parametersIn, parametersOf } from '../http'
import { ToldToFail, type Weather } from '../networkConditions'
import { Refusal } from '../refusal'
import { checkSession } from '../session'
import { accountCalls } from './account'
import { barCalls } from './bars'
import type { Calls, World } from './calls'
import { contractCalls } from './contracts'
import { eventCalls } from './events'
import { orderCalls } from './orders'
import { periodCalls } from './periods'
import { profileCalls } from './profiles'
import { quoteCalls } from './quotes'
import { replayCalls } from './replays'
import { reviewCalls } from './reviews'
import { savedChartCalls } from './savedCharts'
import { trainingCalls } from './trainings'
import type { Pictures } from './upload'

interface Gate extends World {
  readonly settings: Settings
  readonly weather: Weather
  readonly pictures: Pictures
  /** Hears of requests that show a mistake of the page. */
  readonly refused: (what: string, why: string) => void
}

/** Answers that a service refuses on a normal day. They are no mistake of the page. */
const businessCodes = ['1006804', '1006805', '1017801', 'B221021', 'BA00D01']

export function restServices({ settings, weather, pictures, refused, ...world }: Gate): Middleware {
  const calls: Calls = {
    ...accountCalls,
    ...barCalls,
    ...quoteCalls,
    ...periodCalls,
    ...profileCalls,
    ...savedChartCalls,
    ...replayCalls,
    ...reviewCalls,
    ...trainingCalls,
    ...contractCalls,
    ...eventCalls,
    ...orderCalls(settings),
  }
  const checkRandom = randomCheck()

  async function answer(request: IncomingMessage, what: string, query: string): Promise<unknown> {
    if (what === 'POST /upload/file') {
      if (request.headers.sign !== undefined) throw new Refusal('An upload carries no session headers.')
      return pictures.take(request.headers['content-type'] ?? '', await bodyOf(request))
    }
    // One call ends its path with an id.
    const [, path, id] = /^(DELETE .*\/)(\d+)$/.exec(what) ?? [what, what]
    const call = calls[path]
    if (!call) throw new Refusal(`The stand-in has no ${what} yet.`, '404', 404)
    const session = checkSession(request.headers, settings)
    const { r, ...parameters } = parametersOf(query)
    if (request.method === 'GET') checkRandom(r, session.sign)
    return call({
      ...world,
      session,
      query: id ? { ...parameters, id } : parameters,
      body: await parametersIn(request),
    })
  }

  return async (request, response) => {
    if (weather.isOffline) return request.socket.destroy()
    allowPages(request, response)
    if (request.method === 'OPTIONS') return response.writeHead(204).end()
    const [path, query = ''] = request.url!.split(/\?(.*)/s)
    const what = `${request.method} ${path}`
    try {
      const picture = await pictures.find(path)
      if (picture) return response.writeHead(200, { 'Content-Type': picture.type }).end(picture.content)
      await weather.meet(what)
      if (weather.isOffline) return request.socket.destroy()
      const payload = await answer(request, what, query)
      if (await weather.loses(what)) return request.socket.destroy()
      answerSuccess(response, payload)
    } catch (error) {
      // The page went away or changed its mind; nobody waits for an answer.
      if (request.socket.destroyed) return
      const refusal = answerFailure(response, error)
      if (!businessCodes.includes(refusal.subCode) && !(refusal instanceof ToldToFail)) refused(what, refusal.message)
    }
  }
}

/** Pages from this machine and from files may ask, the latter with the origin "null"; web sites may not. */
function allowPages({ headers: { origin } }: IncomingMessage, response: ServerResponse) {
  if (!origin || !/^(null|https?:\/\/(localhost|127\.0\.0\.1)(:\d+)?)$/.test(origin)) return
  response.setHeader('Access-Control-Allow-Origin', origin)
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT, DELETE')
  response.setHeader(
    'Access-Control-Allow-Headers',
    'Content-Type, dataPlatform, Device-Id, Client-Version, Client-Type, Product-Id, Timestamp, Nonce, Token, Lang, Sign, Review, Gray, Uid, Acct-Id, Bind-Id, ORV-Token',
  )
  response.setHeader('Access-Control-Max-Age', '600')
}

/** Every GET carries a new random number, so that no cache answers it. One that the browser itself sends again has both as before. */
function randomCheck() {
  const last = new Map<unknown, string>()
  return (random: unknown, sign: string) => {
    const value = Number(random || 'none')
    if (!(value >= 0 && value < 1)) throw new Refusal('A GET needs the random number "r".')
    if ((last.get(random) ?? sign) !== sign) throw new Refusal('The random number "r" was used before.')
    last.set(random, sign)
    if (last.size > 1000) last.delete(last.keys().next().value)
  }
}
