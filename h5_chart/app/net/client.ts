/**
 * The client for all REST services. It signs requests (except uploads), unpacks responses, and turns every
 * failure into an `ApiError`.
 */
import { t } from '../locales/translator'
import { type HttpRequest, type HttpResponse, sendRequest } from './sendRequest'
import { currentSession } from './session'
import { sessionHeaders } from './signature'

/** The code of a request that its caller has cancelled. Don't show or report this error. */
export const requestCancel = 'ERR_CANCELED'

export class ApiError extends Error {
  constructor(
    readonly code: string,
    readonly subCode: string,
    message: string,
    /**
     * The HTTP status, if it is an error status. Usually undefined: services refuse most requests with a successful
     * status, and an error code in the body.
     */
    readonly status?: number,
  ) {
    super(message)
  }
}

export const isCancelled = (error: unknown): boolean => error instanceof ApiError && error.code === requestCancel

/** Whether the response is missing. The server may still have carried out the request. */
export const hasNoResponse = (error: unknown): boolean =>
  error instanceof ApiError && (error.code === 'Network Error' || error.code === 'Network')

/** Requests of the kind `CUSTOM` have no session headers. */
export const ClientKind = { QUOTES: 'quotes', TRADE: 'trade', CUSTOM: 'custom' } as const
export type ClientKind = (typeof ClientKind)[keyof typeof ClientKind]

/** The body of each response. `code` is "0" or 0 if the request was successful. */
interface Envelope {
  readonly code: string | number
  readonly subCode?: string | number | null
  readonly message?: string
  readonly data?: unknown
}

const isEnvelope = (body: unknown): body is Envelope => typeof body === 'object' && body !== null && 'code' in body

/** The HTTP status for a signature that the service doesn't accept. */
export const unauthorised = 401
/** The HTTP status for all requests while the service is overloaded. */
export const tooManyRequests = 429
/** Whether an error says nothing about the request itself. The server may have carried it out, or not. */
export function isOutcomeUnknown(error: unknown): boolean {
  const status = error instanceof ApiError ? Number(error.status) : 0
  const isServiceFailing = status === tooManyRequests || status >= 500
  // Browsers repeat a request when a connection breaks. The service then refuses its signature, which was used before.
  const isSignatureRefused = status === unauthorised
  return hasNoResponse(error) || isServiceFailing || isSignatureRefused
}
/** Whether the service has refused the request itself, so that it would refuse the same request again. */
export const isRefusal = (error: unknown): boolean => !isOutcomeUnknown(error)

/**
 * Creates the error for a missing response. Also use it if something else has responded instead of the service, such as
 * a gateway or a hotel's sign-in page.
 */
export const noResponseError = () =>
  new ApiError(navigator.onLine ? 'Network Error' : 'Network', '', t('chart.networkAnomaly'))

type Params = NonNullable<HttpRequest['params']>
type RequestOptions = Omit<HttpRequest, 'url'> & { readonly path: string }
/** Cancels the request. The call then rejects with the code `requestCancel`. */
type Signal = AbortSignal | undefined

/** Time without new data after which a response counts as missing, ms. A slow response may take longer in total. */
const responseTimeout = 15_000

interface Client {
  get<Payload>(path: string, params?: Params, signal?: Signal): Promise<Payload>
  /** A POST request for which the user waits. Like `get`, it fails if no data arrives for `timeout` ms. */
  postWithTimeout<Payload>(
    path: string,
    body: unknown,
    signal?: Signal,
    headers?: Record<string, string>,
    timeout?: number,
  ): Promise<Payload>
  /** A POST request without a timeout. */
  post<Payload>(path: string, body?: unknown, signal?: Signal): Promise<Payload>
  /** Sends the values as a form. */
  put<Payload>(path: string, form: Params): Promise<Payload>
  /** A list in `params` becomes several parameters with the same name. */
  delete<Payload>(path: string, params?: Params): Promise<Payload>
}

/** Returns the data of a successful response, and throws an `ApiError` for any other one. */
function unpackResponse(response: HttpResponse | undefined): unknown {
  if (!response || !isEnvelope(response.body)) throw noResponseError()
  const { status, body } = response
  const isHttpError = status < 200 || status >= 300
  const code = String(body.code)
  if (!isHttpError && code === '0') return body.data

  const message = body.message ?? t('chart.loadFailed')
  throw new ApiError(code, String(body.subCode ?? ''), message, isHttpError ? status : undefined)
}

export function createClient(kind: ClientKind, baseURL: () => string): Client {
  async function send<Payload>({ path, params, headers, ...request }: RequestOptions): Promise<Payload> {
    const url = baseURL().replace(/\/+$/, '') + path
    // The random value makes sure that no cached response is used.
    const allParams = request.method === 'GET' ? { ...params, r: Math.random() } : params
    const allHeaders = kind === ClientKind.CUSTOM ? headers : { ...headers, ...sessionHeaders(currentSession()) }
    // Don't await anything before this line: the last save before a sign-out must be sent as the signed-in user.
    const response = await sendRequest({ ...request, url, params: allParams, headers: allHeaders })
    if (!response && request.signal?.aborted) throw new ApiError(requestCancel, '', 'canceled')
    return unpackResponse(response) as Payload
  }

  async function sendWithTimeout<Payload>(
    options: RequestOptions,
    signal: Signal,
    timeout = responseTimeout,
  ): Promise<Payload> {
    const controller = new AbortController()
    const cancel = () => controller.abort()
    let timer = setTimeout(cancel, timeout)
    const restartTimer = () => {
      clearTimeout(timer)
      timer = setTimeout(cancel, timeout)
    }
    if (signal?.aborted) cancel()
    signal?.addEventListener('abort', cancel)
    try {
      return await send<Payload>({ ...options, signal: controller.signal, onProgress: restartTimer })
    } catch (error) {
      // Only the caller and the timer cancel a request.
      const isTimedOut = isCancelled(error) && !signal?.aborted
      throw isTimedOut ? noResponseError() : error
    } finally {
      clearTimeout(timer)
      signal?.removeEventListener('abort', cancel)
    }
  }

  return {
    get: (path, params, signal) => sendWithTimeout({ method: 'GET', path, params }, signal),
    postWithTimeout: (path, body, signal, headers, timeout) =>
      sendWithTimeout({ method: 'POST', path, body, headers }, signal, timeout),
    post: (path, body, signal) => send({ method: 'POST', path, body, signal }),
    put: (path, form) =>
      send({ method: 'PUT', path, body: new URLSearchParams(Object.entries(form).map(([k, v]) => [k, String(v)])) }),
    delete: (path, params) => send({ method: 'DELETE', path, params }),
  }
}
