/**
 * One way to every REST service: signed requests, one envelope for the answers, one shape for failures. A call resolves
 * with its payload or rejects with an `ApiError`.
 */
import axios, { type AxiosRequestConfig, type InternalAxiosRequestConfig } from 'axios'
import { t } from '../locales/translator'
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

/** Stamps a request with the session and, for a GET, with a value that no cache has seen. */
function signRequest(kind: ClientKind, request: InternalAxiosRequestConfig): InternalAxiosRequestConfig {
  if (kind !== ClientKind.CUSTOM) request.headers.set(sessionHeaders(currentSession()))
  if (request.method?.toUpperCase() === 'GET') request.params = { ...request.params, r: Math.random() }
  return request
}

function failureOf(error: unknown): ApiError {
  if (error instanceof ApiError) return error
  if (!axios.isAxiosError(error)) return new ApiError('Error', '', String(error))
  if (error.code === requestCancel) return new ApiError(requestCancel, '', error.message)
  const { data: body, status } = error.response ?? {}
  if (isEnvelope(body))
    return new ApiError(body.code, body.subCode ?? '', body.message ?? t('chart.loadFailed'), status)
  return noAnswer()
}

/** Nothing came, or something on the way answered in the service's place, such as a gateway or a hotel's sign-in page. */
export const noAnswer = () =>
  new ApiError(navigator.onLine ? 'Network Error' : 'Network', '', t('chart.networkAnomaly'))

type Params = Readonly<Record<string, unknown>>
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
  const transport = axios.create({ paramsSerializer: { indexes: null } })
  // At once, not a moment later: the last save before a sign-out still belongs to the user.
  transport.interceptors.request.use((request) => signRequest(kind, request), null, { synchronous: true })

  async function send<Payload>(config: AxiosRequestConfig): Promise<Payload> {
    try {
      const { data: body } = await transport.request<unknown>({ baseURL: baseURL(), ...config })
      if (!isEnvelope(body)) throw noAnswer()
      if (body.code !== '0') throw new ApiError(body.code, body.subCode ?? '', body.message ?? t('chart.loadFailed'))
      return body.data as Payload
    } catch (error) {
      throw failureOf(error)
    }
  }

  async function ask<Payload>(config: AxiosRequestConfig, signal: Signal, silence = longestSilence): Promise<Payload> {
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
      return await send<Payload>({ ...config, signal: request.signal, onDownloadProgress: waitOn })
    } catch (error) {
      throw isLost ? noAnswer() : error
    } finally {
      clearTimeout(timer)
      signal?.removeEventListener('abort', cancel)
    }
  }

  return {
    get: (url, params, signal) => ask({ method: 'GET', url, params }, signal),
    ask: (url, data, signal, headers, silence) => ask({ method: 'POST', url, data, headers }, signal, silence),
    post: (url, data, signal) => send({ method: 'POST', url, data, signal }),
    put: (url, form) =>
      send({ method: 'PUT', url, data: new URLSearchParams(Object.entries(form).map(([k, v]) => [k, String(v)])) }),
    delete: (url, params) => send({ method: 'DELETE', url, params }),
  }
}
