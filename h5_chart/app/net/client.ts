/**
 * One way to every REST service: signed requests, one envelope for the answers, one shape for failures. A call resolves
 * with its payload or rejects with an `ApiError`.
 */
import { t } from '../locales/translator'
import { exchange, type HttpRequest } from './sendRequest'
import { currentSession } from './session'
import { sessionHeaders } from './signature'

/** The code of a request that its caller cancelled: never shown, never reported. */
export const requestCancel = 'ERR_CANCELED'

export class ApiError extends Error {
  constructor(
    readonly code: string,
    readonly subCode: string,
    message: string,
    /** Of an answer with an HTTP error; a service's usual refusal has none. */
    readonly status?: number,
  ) {
    super(message)
  }
}

export const isCancelled = (error: unknown): boolean => error instanceof ApiError && error.code === requestCancel

/** No answer came, so nobody knows what the server made of the request. */
export const isUnanswered = (error: unknown): boolean =>
  error instanceof ApiError && (error.code === 'Network Error' || error.code === 'Network')

/** `CUSTOM` requests carry no session headers. */
export const ClientKind = { QUOTES: 'quotes', TRADE: 'trade', CUSTOM: 'custom' } as const
export type ClientKind = (typeof ClientKind)[keyof typeof ClientKind]

interface Envelope {
  readonly code: string
  readonly subCode?: string
  readonly message?: string
  readonly data?: unknown
}

const isEnvelope = (body: unknown): body is Envelope => typeof body === 'object' && body !== null && 'code' in body

/** What a service says to a signature that it doesn't take. */
export const unauthorised = 401
/** What it says to everybody while too many ask. */
export const overloaded = 429
/**
 * Whether an error says nothing of what was asked: no answer came, something failed on the way or in the service, it turns everybody
 * away, or it has seen the signature before. When a connection breaks, the browser itself sends the request again.
 */
export function leavesOpen(error: unknown): boolean {
  const status = error instanceof ApiError ? Number(error.status) : 0
  return isUnanswered(error) || status === unauthorised || status === overloaded || status >= 500
}

/** Nothing came, or something on the way answered in the service's place, such as a gateway or a hotel's sign-in page. */
export const noAnswer = () =>
  new ApiError(navigator.onLine ? 'Network Error' : 'Network', '', t('chart.networkAnomaly'))

type Params = NonNullable<HttpRequest['params']>
type Call = Omit<HttpRequest, 'url'> & { readonly path: string }
/** Ends the request with `requestCancel`. */
type Signal = AbortSignal | undefined

/** ms of silence after which an answer counts as lost. A slow one that keeps coming is waited for. */
const longestSilence = 15_000

interface Client {
  get<Payload>(path: string, params?: Params, signal?: Signal): Promise<Payload>
  /** A POST whose sender waits for the answer, and like a GET gives up when it is lost. */
  ask<Payload>(
    path: string,
    body: unknown,
    signal?: Signal,
    headers?: Record<string, string>,
    silence?: number,
  ): Promise<Payload>
  post<Payload>(path: string, body?: unknown, signal?: Signal): Promise<Payload>
  /** Form-encoded. */
  put<Payload>(path: string, form: Params): Promise<Payload>
  /** A list repeats its key in the query. */
  delete<Payload>(path: string, params?: Params): Promise<Payload>
}

export function createClient(kind: ClientKind, baseURL: () => string): Client {
  async function send<Payload>({ path, params, headers, ...request }: Call): Promise<Payload> {
    // At once, not a moment later: the last save before a sign-out still belongs to the user.
    const answer = await exchange({
      ...request,
      url: baseURL().replace(/\/+$/, '') + path,
      // No cache has seen the random value.
      params: request.method === 'GET' ? { ...params, r: Math.random() } : params,
      headers: { ...headers, ...(kind !== ClientKind.CUSTOM && sessionHeaders(currentSession())) },
    })
    if (!answer && request.signal?.aborted) throw new ApiError(requestCancel, '', 'canceled')
    const { status = 0, body } = answer ?? {}
    if (!isEnvelope(body)) throw noAnswer()
    const isRefused = status < 200 || status >= 300
    if (isRefused || body.code !== '0') {
      const message = body.message ?? t('chart.loadFailed')
      throw new ApiError(body.code, body.subCode ?? '', message, isRefused ? status : undefined)
    }
    return body.data as Payload
  }

  async function ask<Payload>(call: Call, signal: Signal, silence = longestSilence): Promise<Payload> {
    const request = new AbortController()
    const cancel = () => request.abort()
    let isLost = false
    let timer: ReturnType<typeof setTimeout> | undefined
    const waitOn = () => {
      clearTimeout(timer)
      timer = setTimeout(() => {
        isLost = true
        cancel()
      }, silence)
    }
    if (signal?.aborted) cancel()
    signal?.addEventListener('abort', cancel)
    waitOn()
    try {
      return await send<Payload>({ ...call, signal: request.signal, onProgress: waitOn })
    } catch (error) {
      throw isLost ? noAnswer() : error
    } finally {
      clearTimeout(timer)
      signal?.removeEventListener('abort', cancel)
    }
  }

  return {
    get: (path, params, signal) => ask({ method: 'GET', path, params }, signal),
    ask: (path, body, signal, headers, silence) => ask({ method: 'POST', path, body, headers }, signal, silence),
    post: (path, body, signal) => send({ method: 'POST', path, body, signal }),
    put: (path, form) =>
      send({ method: 'PUT', path, body: new URLSearchParams(Object.entries(form).map(([k, v]) => [k, String(v)])) }),
    delete: (path, params) => send({ method: 'DELETE', path, params }),
  }
}
