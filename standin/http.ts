/** Helpers for Node's HTTP server: they read the parameters of requests, and send responses and files. */

import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join } from 'node:path'
import { Refusal } from './refusal'

/** Handles a request, or calls `next`. Vite's dev server has the same type. */
export type Middleware = (request: IncomingMessage, response: ServerResponse, next: () => void) => unknown

type Parameters = Record<string, string | string[]>

/** In bytes. Saved charts with hundreds of drawings are large. */
const maxBodySize = 32 * 1024 * 1024

export async function readBody(request: IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request) {
    size += chunk.length
    if (size > maxBodySize) throw new Refusal('The body is too large.', '413', 413)
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

export function parseParameters(query: string): Parameters {
  const parameters: Parameters = {}
  for (const [name, value] of new URLSearchParams(query)) {
    const previousValue = parameters[name]
    parameters[name] = previousValue === undefined ? value : [previousValue, value].flat()
  }
  return parameters
}

/** Reads the parameters from the body of a request. A PUT has a form, all other methods have JSON. */
export async function readParameters(request: IncomingMessage): Promise<unknown> {
  const body = (await readBody(request)).toString()
  if (body === '') return undefined
  const isForm = request.method === 'PUT'
  const mediaType = isForm ? 'application/x-www-form-urlencoded' : 'application/json'
  if (!request.headers['content-type']?.startsWith(mediaType)) throw new Refusal(`The body must be ${mediaType}.`)
  if (isForm) return parseParameters(body)
  try {
    return JSON.parse(body)
  } catch {
    throw new Refusal('The body is not valid JSON.')
  }
}

function sendJson(response: ServerResponse, status: number, envelope: object) {
  response.writeHead(status, { 'Content-Type': 'application/json; charset=utf-8', 'Cache-Control': 'no-store' })
  response.end(JSON.stringify(envelope))
}

export const sendResult = (response: ServerResponse, data: unknown) =>
  sendJson(response, 200, { code: '0', data: data ?? null })

/**
 * Sends an error to the client and returns it as a refusal. Unexpected errors are logged, and the client
 * doesn't see their reason.
 */
export function sendError(response: ServerResponse, error: unknown): Refusal {
  const refusal = error instanceof Refusal ? error : new Refusal('The stand-in failed.', '500', 500)
  if (refusal !== error) console.error(error)
  sendJson(response, refusal.status, { code: '1', subCode: refusal.subCode, message: refusal.message })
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

/**
 * Creates a handler that serves the files of a folder. `basePath` is the URL path of the folder, with a slash at its
 * end. `editHtml` can change HTML files before they are sent.
 */
export const serveFiles =
  (basePath: string, folder: string, editHtml = (html: string) => html): Middleware =>
  async (request, response, next) => {
    const { pathname } = new URL(request.url!, 'http://localhost')
    if (!pathname.startsWith(basePath)) return next()
    // URL paths have no ".." after parsing, so the file can't be outside the folder.
    const file = join(folder, pathname.slice(basePath.length) || 'index.html')
    const content = await readFile(file).catch(() => undefined)
    if (!content) return next()
    const contentType = mediaTypes[extname(file)] ?? 'application/octet-stream'
    response.writeHead(200, { 'Content-Type': contentType, 'Cache-Control': 'no-store' })
    response.end(extname(file) === '.html' ? editHtml(content.toString()) : content)
  }
