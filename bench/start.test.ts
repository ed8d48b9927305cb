/**
 * What a user waits for when the chart opens: the time from the page's address to its first candles, as a multiple of a
 * piece of script work on the same machine. It needs the built page; `npm run bench` builds it.
 */
import { execFileSync } from 'node:child_process'
import type { Browser } from 'playwright'
import { expect, test } from 'vitest'
import { launchBrowser, phone } from '../e2e/browser'
import { chartAddress } from '../standin/host/address'
import { startStandin } from '../standin/standin'

const most = 7.5
const rounds = 11
const gold = '5625'

/** Compiles and runs 300 kB of small functions. */
const scriptWork = `
const source = Array.from({ length: 6000 }, (_, i) => \`function f\${i}(a){return a*\${i}+\${i}%7}s+=f\${i}(\${i});\`).join('\\n')
const start = performance.now()
new Function(\`let s=0;\${source};return s\`)()
console.log(performance.now() - start)`

/** In a process of its own, where no cache helps. */
const timeOfWork = () => Number(execFileSync(process.execPath, ['-e', scriptWork], { encoding: 'utf8' }))

/** Runs in the page before its scripts, and does as a host does: opens a symbol as soon as the page can take one. */
function openAtOnce(stock: string): void {
  const page = Object(window)
  const look = (): void => {
    const isDrawn = Object.values<unknown[]>(page.panelPointsMap ?? {}).some((bars) => bars.length > 1)
    // The frame with the candles is on the screen when the next one begins.
    requestAnimationFrame(isDrawn ? (time) => page.candlesShown(time) : look)
  }
  Object.defineProperty(page, 'openChart', {
    configurable: true,
    set(openChart: (json: string) => void) {
      Object.defineProperty(page, 'openChart', { value: openChart, writable: true })
      setTimeout(() => openChart(stock))
    },
  })
  requestAnimationFrame(look)
}

async function timeOfStart(browser: Browser, address: string, stock: string): Promise<number> {
  const page = await browser.newPage(phone)
  const candles = new Promise<number>((shown) => page.exposeFunction('candlesShown', shown))
  await page.addInitScript(openAtOnce, stock)
  await page.goto(address, { waitUntil: 'commit' })
  const time = await candles
  await page.close()
  return time
}

const median = (values: readonly number[]): number => [...values].sort((a, b) => a - b)[values.length >> 1]

test('the first candles come soon', async () => {
  const standin = await startStandin()
  const browser = await launchBrowser()
  const address = chartAddress(standin.address)
  const stock = JSON.stringify(standin.control.stock({ symbolId: gold, kline: 1 }))
  // The first page also starts the browser's own processes.
  await timeOfStart(browser, address, stock)
  const starts: number[] = []
  const works: number[] = []
  for (let round = 0; round < rounds; round++) {
    works.push(timeOfWork())
    starts.push(await timeOfStart(browser, address, stock))
  }
  await browser.close()
  await standin.close()

  const [start, work] = [median(starts), median(works)]
  const ratio = start / work
  console.info(
    `First candles: ${ratio.toFixed(1)} times the script work (at most ${most}), ${start.toFixed()} ms to ${work.toFixed()} ms`,
  )
  expect(ratio).toBeLessThanOrEqual(most)
})
