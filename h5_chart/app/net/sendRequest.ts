/** Sends an HTTP request, and returns its response. `client.ts` signs requests and interprets responses. */
import { parseJson } from './json'

export interface HttpRequest {
  readonly method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  readonly url: string
  /**
   * The query parameters. A list becomes several parameters with the same name. Values that are null
   * or undefined are omitted.
   */
  readonly params?: object
  /** A form is sent as it is, any other value as JSON. */
  readonly body?: unknown
  readonly headers?: Readonly<Record<string, string>>
  readonly signal?: AbortSignal
  /** Called whenever a part of the response has arrived. */
  readonly onProgress?: () => void
}

export interface HttpResponse {
  readonly status: number
  /** Undefined if the response isn't JSON. */
  readonly body: unknown
}

function fullUrl({ url, params = {} }: HttpRequest): string {
  const query = new URLSearchParams()
  for (const [key, value] of Object.entries(params)) {
    const items = Array.isArray(value) ? value : [value]
    for (const item of items) {
      if (item !== undefined && item !== null) query.append(key, String(item))
    }
  }
  const queryText = query.toString()
  return queryText ? `${url}?${queryText}` : url
}

/** Returns a form as it is, and any other body as JSON text. */
function encodeBody(body: unknown): FormData | URLSearchParams | string | null {
  if (body === undefined) return null
  const isForm = body instanceof FormData || body instanceof URLSearchParams
  return isForm ? body : JSON.stringify(body)
}

/** Removes characters that headers can't contain, such as the line breaks in some tokens of hosts. */
const removeInvalidCharacters = (value: string): string => value.replace(/[^\t\x20-\x7e\x80-\xff]/g, '')

function tryParseJson(text: string): unknown {
  try {
    return parseJson(text)
  } catch {
    return undefined
  }
}

/** Returns undefined if no response arrives, or if the signal aborts the request. */
export function sendRequest(request: HttpRequest): Promise<HttpResponse | undefined> {
  const { method, body, headers = {}, signal, onProgress } = request
  if (signal?.aborted) return Promise.resolve(undefined)

  return new Promise((resolve) => {
    const xhr = new XMLHttpRequest()
    xhr.open(method, fullUrl(request))
    const encodedBody = encodeBody(body)
    if (typeof encodedBody === 'string') xhr.setRequestHeader('Content-Type', 'application/json')
    for (const [name, value] of Object.entries(headers)) xhr.setRequestHeader(name, removeInvalidCharacters(value))

    const abort = () => xhr.abort()
    signal?.addEventListener('abort', abort)
    if (onProgress) xhr.onprogress = onProgress
    let response: HttpResponse | undefined
    xhr.onload = () => {
      response = { status: xhr.status, body: tryParseJson(xhr.responseText) }
    }
    // Runs after `onload`, and also after an error or an abort.
    xhr.onloadend = () => {
      signal?.removeEventListener('abort', abort)
      resolve(response)
    }
    xhr.send(encodedBody)
  })
}
