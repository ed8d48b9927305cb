/** Serves the page of the mock host app at "/", and the built chart page at "/chart/". */
import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { type Middleware, serveFiles } from '../http'

const hostFolder = fileURLToPath(new URL('.', import.meta.url))
const builtFolder = fileURLToPath(new URL('../../dist/h5_chart', import.meta.url))

/**
 * A script that installs the host's bridge before the page's own scripts run. It does nothing outside the mock host
 * app. Old web views run it, too, so it must not use new syntax.
 */
const bridge = 'parent.phone && parent.phone.enter(window)'
export const bridgeTag = { tag: 'script', children: bridge, injectTo: 'head-prepend' } as const

export const builtChart = serveFiles('/chart/', builtFolder, (html) =>
  html.replace('<head>', `<head><script>${bridge}</script>`),
)

/** Serves the files of the mock host app. Its scripts are few and small, so they are compiled for each request. */
export function hostPages(): Middleware {
  const serveHostFile = serveFiles('/host/', hostFolder)
  return async (request, response, next) => {
    const path = request.url!.split('?')[0]
    if (path === '/') request.url = '/host/index.html'
    const [, scriptName] = /^\/host\/(\w+)$/.exec(path) ?? []
    const sourceCode = scriptName && (await readFile(`${hostFolder}${scriptName}.ts`, 'utf8').catch(() => undefined))
    if (!sourceCode) return serveHostFile(request, response, next)
    const { default: typescript } = await import('typescript')
    const { ModuleKind, ScriptTarget } = typescript
    const compilerOptions = { target: ScriptTarget.ES2022, module: ModuleKind.ESNext, verbatimModuleSyntax: true }
    response.writeHead(200, { 'Content-Type': 'text/javascript; charset=utf-8', 'Cache-Control': 'no-store' })
    response.end(typescript.transpileModule(sourceCode, { compilerOptions }).outputText)
  }
}
