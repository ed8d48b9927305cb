/** One HTTP request and its answer. Who signs it, and what the answer means, is the client's business. */
import { parseJson } from './json'

export interface HttpRequest {
  readonly method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  readonly url: string
  /** A list repeats its key; what has no value stays out. */
  readonly params?: Readonly<Record<string, unknown>>
  /** A form or a file as it is, everything else as JSON. */
  readonly body?: unknown
  readonly headers?: Readonly<Record<string, string>>
  readonly signal?: AbortSignal
  /** Called whenever a piece of the answer has come. */
  readonly onProgress?: () => void
}

interface HttpAnswer {
  readonly status: number
  /** Nothing when it isn't JSON. */
  readonly body: unknown
}

function addressOf({ url, params = {} }: HttpRequest): string {
  const query = new URLSearchParams()
  for (const [key, value] of Object.entries(params)) {
    for (const item of [value].flat()) if (item !== undefined && item !== null) query.append(key, String(item))
  }
  return `${url}?${query}`.replace(/\?$/, '')
}

/** Without what no header may hold: a host's token may come with the line breaks of its encoding. */
const headerText = (value: string): string => value.replace(/[^\t\x20-\x7e\x80-\xff]/g, '')

function parse(text: string): unknown {
  try {
    return parseJson(text)
  } catch {
    return undefined
  }
}

/** Gives nothing when no answer comes, or when the signal ends the request. */
export function exchange(request: HttpRequest): Promise<HttpAnswer | undefined> {
  const { method, body, headers = {}, signal, onProgress } = request
  return new Promise((resolve) => {
    if (signal?.aborted) {
      resolve(undefined)
      return
    }
    const call = new XMLHttpRequest()
    call.open(method, addressOf(request))
    const isForm = body instanceof FormData || body instanceof URLSearchParams
    const isJson = body !== undefined && !isForm
    if (isJson) call.setRequestHeader('Content-Type', 'application/json')
    for (const [name, value] of Object.entries(headers)) call.setRequestHeader(name, headerText(value))
    const cancel = () => call.abort()
    signal?.addEventListener('abort', cancel)
    if (onProgress) call.onprogress = onProgress
    call.onload = () => resolve({ status: call.status, body: parse(call.responseText) })
    call.onloadend = () => {
      signal?.removeEventListener('abort', cancel)
      resolve(undefined)
    }
    call.send(isJson ? JSON.stringify(body) : isForm ? body : null)
  })
}
