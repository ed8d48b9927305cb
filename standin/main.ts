/**
 * `npm start`: a phone with the chart page inside, at one address. The page comes from its dev server, so an edit shows
 * at once. A port may be given: `npm start -- 9000`.
 */
import type { Server } from 'node:http'
import { fileURLToPath } from 'node:url'
import { bridgeTag } from './host/pages'
import type { Middleware } from './http'
import { startStandin } from './standin'

/** The address that the page's own settings name. */
const usualPort = 8790

const closers: (() => Promise<unknown>)[] = []

async function liveChart(server: Server): Promise<Middleware> {
  const { createServer } = await import('vite')
  const vite = await createServer({
    configFile: fileURLToPath(new URL('../vite.config.ts', import.meta.url)),
    base: '/chart/',
    appType: 'mpa',
    clearScreen: false,
    // All that any screen imports is prepared at once: what is found later starts the page anew under its user's hands.
    optimizeDeps: { entries: ['index.html', '**/*.vue'] },
    server: { middlewareMode: true, hmr: { server }, watch: { ignored: ['**/*.test.ts', '**/testing/**'] } },
    plugins: [{ name: 'host-bridge', transformIndexHtml: () => [bridgeTag] }],
  })
  closers.push(() => vite.close())
  return (request, response, next) =>
    request.url!.startsWith('/chart/') ? vite.middlewares(request, response, next) : next()
}

async function startAt(port: number) {
  try {
    return await startStandin({
      port,
      chart: liveChart,
      dataFile: fileURLToPath(new URL('../.data/users.json', import.meta.url)),
      onRefusal: (refusal) => console.log(`Refused: ${refusal}`),
    })
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === 'ERR_SOCKET_BAD_PORT') {
      console.error('A port is a number up to 65535.')
      process.exit(1)
    }
    if (code !== 'EADDRINUSE') throw error
    console.log(`Port ${port} is in use, trying ${port + 1}.`)
    return startAt(port + 1)
  }
}

const standin = await startAt(Number(process.argv[2] ?? usualPort))
closers.push(standin.close)
console.log(`\n  The phone is at ${standin.address}\n`)

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, async () => {
    await Promise.all(closers.map((close) => close()))
    process.exit(0)
  })
}
