/** Small helpers around Node's own web server: bodies, answers, files. */

import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join } from 'node:path'
import { Refusal } from './refusal'

/** Handles a request or passes it on. Vite's own server has the same form. */
export type Middleware = (request: IncomingMessage, response: ServerResponse, next: () => void) => unknown

export type Parameters = Record<string, string | string[]>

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

export function answerJson(response: ServerResponse, status: number, answer: unknown) {
  response.writeHead(status, { 'Content-Type': 'application/json; charset=utf-8', 'Cache-Control': 'no-store' })
  response.end(JSON.stringify(answer))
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
