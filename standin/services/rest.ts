/** Serves all REST services: checks the headers of a request, runs the call, and sends its result or error. */
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Settings } from '../../h5_chart/settings'
import { type Middleware, parseParameters, readBody, readParameters, sendError, sendResult } from '../http'
import { type NetworkConditions, SimulatedFailure } from '../networkConditions'
import { Refusal } from '../refusal'
import { checkSession } from '../session'
import { accountCalls } from './account'
import { barCalls } from './bars'
import type { Calls, ServiceContext } from './calls'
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
import type { PictureStore } from './upload'

interface RestContext extends ServiceContext {
  readonly settings: Settings
  readonly network: NetworkConditions
  readonly pictures: PictureStore
  /** Called for requests that are refused because of a mistake in the page. */
  readonly reportRefusal: (source: string, reason: string) => void
}

/** Error codes that also occur if the page makes no mistake, for example when a symbol has no bars. */
const businessCodes = ['1006804', '1006805', '1017801', 'B221021', 'BA00D01']

export function restServices({ settings, network, pictures, reportRefusal, ...context }: RestContext): Middleware {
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
  const checkRandom = createRandomCheck()

  async function handleRequest(request: IncomingMessage, endpoint: string, query: string): Promise<unknown> {
    if (endpoint === 'POST /upload/file') {
      if (request.headers.sign !== undefined) throw new Refusal('An upload must not have session headers.')
      return pictures.save(request.headers['content-type'] ?? '', await readBody(request))
    }
    // One of the DELETE calls has an id at the end of its path.
    const [, callName, id] = /^(DELETE .*\/)(\d+)$/.exec(endpoint) ?? [endpoint, endpoint]
    const call = calls[callName]
    if (!call) throw new Refusal(`The stand-in doesn’t support ${endpoint} yet.`, '404', 404)
    const session = checkSession(request.headers, settings)
    const { r, ...parameters } = parseParameters(query)
    if (request.method === 'GET') checkRandom(r, session.sign)
    return call({
      ...context,
      session,
      query: id ? { ...parameters, id } : parameters,
      body: await readParameters(request),
    })
  }

  return async (request, response) => {
    if (network.isOffline) return request.socket.destroy()
    allowLocalPages(request, response)
    if (request.method === 'OPTIONS') return response.writeHead(204).end()
    const [path, query = ''] = request.url!.split(/\?(.*)/s)
    const endpoint = `${request.method} ${path}`
    try {
      const picture = await pictures.find(path)
      if (picture) return response.writeHead(200, { 'Content-Type': picture.type }).end(picture.content)
      await network.delayOrFail(endpoint)
      if (network.isOffline) return request.socket.destroy()
      const payload = await handleRequest(request, endpoint, query)
      if (await network.simulateLostResponse(endpoint)) return request.socket.destroy()
      sendResult(response, payload)
    } catch (error) {
      // The page was closed or has aborted the request, so nobody waits for the response.
      if (request.socket.destroyed) return
      const refusal = sendError(response, error)
      if (!businessCodes.includes(refusal.subCode) && !(refusal instanceof SimulatedFailure))
        reportRefusal(endpoint, refusal.message)
    }
  }
}

/**
 * Adds CORS headers that allow requests from pages on this machine, but not from web sites. Pages from
 * files have the origin "null".
 */
function allowLocalPages({ headers: { origin } }: IncomingMessage, response: ServerResponse) {
  if (!origin || !/^(null|https?:\/\/(localhost|127\.0\.0\.1)(:\d+)?)$/.test(origin)) return
  response.setHeader('Access-Control-Allow-Origin', origin)
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT, DELETE')
  response.setHeader(
    'Access-Control-Allow-Headers',
    'Content-Type, dataPlatform, Device-Id, Client-Version, Client-Type, Product-Id, Timestamp, Nonce, Token, Lang, Sign, Review, Gray, Uid, Acct-Id, Bind-Id, ORV-Token',
  )
  response.setHeader('Access-Control-Max-Age', '600')
}

/**
 * Creates a function that checks the random number `r` of a GET request. The number must be new, so that no cache can
 * respond. A used number is accepted only with the same signature, because the browser may repeat a request.
 */
function createRandomCheck() {
  const signByRandom = new Map<unknown, string>()
  return (random: unknown, sign: string) => {
    const randomNumber = Number(random || 'none')
    if (!(randomNumber >= 0 && randomNumber < 1)) throw new Refusal('A GET needs the random number "r".')
    if ((signByRandom.get(random) ?? sign) !== sign) throw new Refusal('The random number "r" was used before.')
    signByRandom.set(random, sign)
    if (signByRandom.size > 1000) signByRandom.delete(signByRandom.keys().next().value)
  }
}
