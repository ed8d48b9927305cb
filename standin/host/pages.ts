/** The stand-in host's own page at "/", and the chart page that it shows under "/chart/". */
import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { filesOf, type Middleware } from '../http'

const here = fileURLToPath(new URL('.', import.meta.url))
const built = fileURLToPath(new URL('../../dist/h5_chart', import.meta.url))

/** A host injects its bridge before the page's own scripts run. Outside the host page this does nothing. Old web views read it, too. */
const bridge = 'parent.phone && parent.phone.enter(window)'
export const bridgeTag = { tag: 'script', children: bridge, injectTo: 'head-prepend' } as const

export const builtChart = filesOf('/chart/', built, (html) =>
  html.replace('<head>', `<head><script>${bridge}</script>`),
)

/** The host page's scripts are few and small: they are translated when they are asked for. */
export function hostPages(): Middleware {
  const files = filesOf('/host/', here)
  return async (request, response, next) => {
    const path = request.url!.split('?')[0]
    if (path === '/') request.url = '/host/index.html'
    const [, script] = /^\/host\/(\w+)$/.exec(path) ?? []
    const source = script && (await readFile(`${here}${script}.ts`, 'utf8').catch(() => undefined))
    if (!source) return files(request, response, next)
    const { default: typescript } = await import('typescript')
    const { ModuleKind, ScriptTarget } = typescript
    const compilerOptions = { target: ScriptTarget.ES2022, module: ModuleKind.ESNext, verbatimModuleSyntax: true }
    response.writeHead(200, { 'Content-Type': 'text/javascript; charset=utf-8', 'Cache-Control': 'no-store' })
    response.end(typescript.transpileModule(source, { compilerOptions }).outputText)
  }
}
