/** Small helpers around Node's own web server: bodies, answers, files. */

import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join } from 'node:path'
import { Refusal } from './refusal'

/** Handles a request or passes it on. Vite's own server has the same form. */
export type Middleware = (request: IncomingMessage, response: ServerResponse, next: () => void) => unknown

type Parameters = Record<string, string | string[]>

/** Saved charts with hundreds of drawings are the largest bodies. */
const largestBody = 32 * 1024 * 1024

export async function bodyOf(request: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = []
  let size = 0
  for await (const part of request) {
    size += part.length
    if (size > largestBody) throw new Refusal('The body is too large.', '413', 413)
    parts.push(part)
  }
  return Buffer.concat(parts)
}

export function parametersOf(text: string): Parameters {
  const parameters: Parameters = {}
  for (const [name, value] of new URLSearchParams(text)) {
    const known = parameters[name]
    parameters[name] = known === undefined ? value : [known, value].flat()
  }
  return parameters
}

/** What a request carries: a PUT a form, all others JSON. */
export async function parametersIn(request: IncomingMessage): Promise<unknown> {
  const body = (await bodyOf(request)).toString()
  if (body === '') return undefined
  const isForm = request.method === 'PUT'
  const type = isForm ? 'application/x-www-form-urlencoded' : 'application/json'
  if (!request.headers['content-type']?.startsWith(type)) throw new Refusal(`The body needs the content type ${type}.`)
  if (isForm) return parametersOf(body)
  try {
    return JSON.parse(body)
  } catch {
    throw new Refusal('The body is no JSON.')
  }
}

function answer(response: ServerResponse, status: number, envelope: object) {
  response.writeHead(status, { 'Content-Type': 'application/json; charset=utf-8', 'Cache-Control': 'no-store' })
  response.end(JSON.stringify(envelope))
}

export const answerSuccess = (response: ServerResponse, data: unknown) =>
  answer(response, 200, { code: '0', data: data ?? null })

/** Answers with the reason of a refusal. What else goes wrong stays on this side. */
export function answerFailure(response: ServerResponse, error: unknown): Refusal {
  const refusal = error instanceof Refusal ? error : new Refusal('The stand-in failed.', '500', 500)
  if (refusal !== error) console.error(error)
  answer(response, refusal.status, { code: '1', subCode: refusal.subCode, message: refusal.message })
  return refusal
}

const mediaTypes: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
}

/** Serves the files of a folder under a path that ends with "/"; `change` may alter an HTML page on its way. */
export const filesOf =
  (base: string, folder: string, change = (html: string) => html): Middleware =>
  async (request, response, next) => {
    const { pathname } = new URL(request.url!, 'http://localhost')
    if (!pathname.startsWith(base)) return next()
    // A URL has no ".." left after parsing, so the file lies in the folder.
    const file = join(folder, pathname.slice(base.length) || 'index.html')
    const content = await readFile(file).catch(() => undefined)
    if (!content) return next()
    const type = mediaTypes[extname(file)] ?? 'application/octet-stream'
    response.writeHead(200, { 'Content-Type': type, 'Cache-Control': 'no-store' })
    response.end(extname(file) === '.html' ? change(content.toString()) : content)
  }
