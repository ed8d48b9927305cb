/**
 * Runs `npm start`: the mock host app with the chart page inside. Vite's dev server serves the page, so that edits of
 * its code are visible at once. A port can be given: `npm start -- 9000`.
 */
import type { Server } from 'node:http'
import { fileURLToPath } from 'node:url'
import { bridgeTag } from './host/pages'
import type { Middleware } from './http'
import { startStandin } from './standin'

/** The port in the page's settings for development, see `h5_chart/.env`. */
const defaultPort = 8790

const cleanups: (() => Promise<unknown>)[] = []

async function startDevServer(server: Server): Promise<Middleware> {
  const { createServer } = await import('vite')
  const vite = await createServer({
    configFile: fileURLToPath(new URL('../vite.config.ts', import.meta.url)),
    base: '/chart/',
    appType: 'mpa',
    clearScreen: false,
    // Prepare the imports of all screens at the start. If Vite found a new one later, it would
    // reload the page during use.
    optimizeDeps: { entries: ['index.html', '**/*.vue'] },
    server: { middlewareMode: true, hmr: { server }, watch: { ignored: ['**/*.test.ts', '**/testing/**'] } },
    plugins: [{ name: 'host-bridge', transformIndexHtml: () => [bridgeTag] }],
  })
  cleanups.push(() => vite.close())
  return (request, response, next) =>
    request.url!.startsWith('/chart/') ? vite.middlewares(request, response, next) : next()
}

async function startAtPort(port: number) {
  try {
    return await startStandin({
      port,
      chart: startDevServer,
      dataFile: fileURLToPath(new URL('../.data/users.json', import.meta.url)),
      onRefusal: (refusal) => console.log(`Refused: ${refusal}`),
    })
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === 'ERR_SOCKET_BAD_PORT') {
      console.error('The port must be a number up to 65535.')
      process.exit(1)
    }
    if (code !== 'EADDRINUSE') throw error
    console.log(`Port ${port} is in use, trying ${port + 1}.`)
    return startAtPort(port + 1)
  }
}

const standin = await startAtPort(Number(process.argv[2] ?? defaultPort))
cleanups.push(standin.close)
console.log(`\n  The mock host app runs at ${standin.address}\n`)

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, async () => {
    await Promise.all(cleanups.map((cleanup) => cleanup()))
    process.exit(0)
  })
}
