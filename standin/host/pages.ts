/** The stand-in host's own page at "/", and the chart page that it shows under "/chart/". */
import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { filesOf, type Middleware } from '../http'

const here = fileURLToPath(new URL('.', import.meta.url))
const built = fileURLToPath(new URL('../../dist/h5_chart', import.meta.url))

/** A host injects its bridge before the page's own scripts run. Outside the host page this does nothing. */
const bridge = 'parent.phone?.enter(window)'
export const bridgeTag = { tag: 'script', children: bridge, injectTo: 'head-prepend' } as const

export const builtChart = filesOf('/chart/', built, (html) =>
  html.replace('<head>', `<head><script>${bridge}</script>`),
)

export function hostPages(): Middleware {
  const files = filesOf('/', here)
  return async (request, response, next) => {
    const path = request.url!.split('?')[0]
    if (path === '/host.js') {
      const { default: typescript } = await import('typescript')
      const source = await readFile(new URL('host.ts', import.meta.url), 'utf8')
      const { outputText } = typescript.transpileModule(source, { compilerOptions: { target: 9, module: 99 } })
      response.writeHead(200, { 'Content-Type': 'text/javascript; charset=utf-8', 'Cache-Control': 'no-store' })
      response.end(outputText)
    } else if (['/', '/host.css'].includes(path)) {
      await files(request, response, next)
    } else {
      next()
    }
  }
}
