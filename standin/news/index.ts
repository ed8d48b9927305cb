/**
 * The news part of the mock host app. "/news/" is a page on which developers choose an article or an opinion, a
 * language and a theme. The news pages are below it, filled with sample values.
 */
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { readdir, readFile, stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { createArticle, createOpinion, symbols } from './samples'
import { fillTemplate, pages } from './template'

/**
 * The trailing slash of `'.'` stays in `hostFolder`. The other two folders are two levels up,
 * beside the folder that contains `standin`'s code, and have no trailing slash.
 */
const hostFolder = fileURLToPath(new URL('.', import.meta.url))
const sourceFolder = fileURLToPath(new URL('../../news', import.meta.url))
const builtFolder = fileURLToPath(new URL('../../dist/news', import.meta.url))

/**
 * Also decides which files can be served: `findFile` treats an extension without an entry here as
 * not found, so a new kind of asset needs a line in this table.
 */
const contentTypes: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.webm': 'video/webm',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
}

/** A mock of the bridge that an Android host injects. It passes all messages to the page around the news page. */
const bridge = `<script>
  window.nativeMethod = new Proxy({}, { get: (_, type) => (text) => parent.postMessage({ type, text }, location.origin) })
  parent.parent.phone?.makeFinger(window)
</script>`

export function newsMiddleware() {
  return (req: IncomingMessage, res: ServerResponse, next: () => void): void => {
    const { pathname, searchParams } = new URL(req.url ?? '/', 'http://localhost')
    // The redirect adds the slash, so that relative addresses on the host page, such as
    // `symbols.json`, resolve below `/news/`.
    if (pathname === '/news') {
      res.writeHead(302, { location: '/news/' }).end()
    } else if (pathname.startsWith('/news/')) {
      // Nothing awaits `respond`, so this handler must catch its failures. A failed build or a
      // malformed escape in the path ends up here as a 500.
      respond(pathname.slice('/news/'.length), searchParams, res).catch((failure) => {
        console.error(failure)
        res.writeHead(500, { 'content-type': 'text/plain; charset=utf-8' }).end(String(failure))
      })
    } else {
      next()
    }
  }
}

async function respond(path: string, options: URLSearchParams, res: ServerResponse): Promise<void> {
  // `no-cache` makes the browser check with the server before it reuses a copy, so a rebuilt page
  // shows up on the next load.
  const send = (extension: string, body: string | Buffer) =>
    res.writeHead(200, { 'content-type': contentTypes[extension], 'cache-control': 'no-cache' }).end(body)

  if (path === 'symbols.json') {
    send('.json', JSON.stringify(symbols))
    return
  }
  // The host page and its samples come straight from the source folder. They are answered before
  // the build step, so they still load when the build fails.
  if (path === '' || path === 'host.js' || path.startsWith('samples/')) {
    const file = findFile(hostFolder, path || 'host.html')
    if (file) send(extname(file), await readFile(file))
    else res.writeHead(404).end()
    return
  }

  // Must come before `findFile`, which checks that the file exists: on the first request, only the
  // build creates it.
  await buildIfOutdated()
  const file = findFile(builtFolder, path)
  const page = Object.values(pages).find((candidate) => candidate.file === path)
  if (!file) res.writeHead(404).end()
  else if (page) send('.html', fillPage(await readFile(file, 'utf8'), page, options))
  else send(extname(file), await readFile(file))
}

function findFile(folder: string, path: string): string | undefined {
  // The path is still percent-encoded here: `my%20chart.png` becomes `my chart.png`. A folder such
  // as `samples/` has no extension and so gives `undefined`.
  const file = join(folder, decodeURIComponent(path))
  return file.startsWith(folder) && extname(file) in contentTypes && existsSync(file) ? file : undefined
}

function fillPage(template: string, page: (typeof pages)[keyof typeof pages], options: URLSearchParams): string {
  // The default applies only if the option is missing. An empty one, as in `?fontLevel=`, gives 0.
  const numberOption = (name: string, defaultValue: number) => Number(options.get(name) ?? defaultValue)
  const langId = numberOption('langId', 0)
  const values = page.values({
    news: page === pages.article ? createArticle(langId) : createOpinion(langId),
    phoneType: 2,
    langId,
    utc: new Date().getTimezoneOffset() / 60,
    fontLevel: numberOption('fontLevel', 2),
    pointPip: 2,
    dark: numberOption('dark', 0),
    colors:
      numberOption('colors', 2) === 2
        ? { type: 2, up: '#00a480', down: '#e63c51', mainColor: '#2a78fe' }
        : { type: 1, up: '#e63c51', down: '#00a480', mainColor: '#2a78fe' },
  })
  // The bridge goes first in the head, because scripts further down may use `nativeMethod` as soon
  // as they run. It is inserted after filling, so `fillTemplate` never processes it.
  return fillTemplate(template, values).replace('<head>', () => `<head>${bridge}`)
}

let currentBuild: Promise<void> | undefined

/**
 * Builds the news pages if their sources are newer than the last build. Requests during a build
 * wait for the same build.
 */
function buildIfOutdated(): Promise<void> {
  // The promise is stored before any other request can run, so later ones share it. `finally`
  // clears it after success and failure alike, so the next request checks the times again, or
  // retries a failed build.
  currentBuild ??= (async () => {
    // The article page stands for the whole build: its change time alone is compared with the
    // newest source.
    const page = join(builtFolder, pages.article.file)
    if (existsSync(page) && (await stat(page)).mtimeMs >= (await newestChangeTime(sourceFolder))) return
    await new Promise<void>((resolve, reject) => {
      const build = spawn(process.execPath, [join(sourceFolder, 'build.mjs')], { stdio: 'inherit' })
      // If the process can't be started, `exit` may never come, and without this line the requests
      // would wait forever.
      build.on('error', reject)
      build.on('exit', (code) => (code === 0 ? resolve() : reject(new Error('The news pages could not be built.'))))
    })
  })().finally(() => {
    currentBuild = undefined
  })
  return currentBuild
}

async function newestChangeTime(folder: string): Promise<number> {
  const files = (await readdir(folder, { recursive: true, withFileTypes: true })).filter((entry) => entry.isFile())
  const times = await Promise.all(files.map(async (file) => (await stat(join(file.parentPath, file.name))).mtimeMs))
  // For a folder without files this is -Infinity, so any existing build counts as current.
  return Math.max(...times)
}
