/**
 * Measures the time from the start of the navigation to the first visible candles, as a multiple of the time that a
 * reference script takes on the same machine. The test needs the built page, which `npm run bench` builds first.
 */
import { execFileSync } from 'node:child_process'
import type { Browser } from 'playwright'
import { expect, test } from 'vitest'
import { launchBrowser, phoneOptions } from '../e2e/browser'
import type { ChartWindow } from '../e2e/chartWindow'
import { chartAddress } from '../standin/host/address'
import { startStandin } from '../standin/standin'

declare const window: ChartWindow & { candlesShown(time: number): void }

const maxRatio = 7.5
const roundCount = 11
/** Symbol id of gold. */
const gold = '5625'

/** The reference script: compiles and runs 300 kB of small functions, and prints the duration in ms. */
const referenceScript = `
const source = Array.from({ length: 6000 }, (_, i) => \`function f\${i}(a){return a*\${i}+\${i}%7}s+=f\${i}(\${i});\`).join('\\n')
const start = performance.now()
new Function(\`let s=0;\${source};return s\`)()
console.log(performance.now() - start)`

/** Runs the reference script in a new process, where no cache can speed it up. Returns its duration in ms. */
const runReferenceScript = () => Number(execFileSync(process.execPath, ['-e', referenceScript], { encoding: 'utf8' }))

/**
 * Opens a symbol as soon as the page accepts one, as a host does, and reports when its first candles are visible. Runs
 * in the page before the page's own scripts.
 */
function openSymbolEarly(stockJson: string): void {
  const checkForCandles = (): void => {
    const isPainted = Object.values<unknown[]>(window.panelPointsMap ?? {}).some((bars) => bars.length > 1)
    // The painted candles are visible when the next frame begins.
    requestAnimationFrame(isPainted ? (time) => window.candlesShown(time) : checkForCandles)
  }
  // The page calls this setter when it defines `openChart`.
  Object.defineProperty(window, 'openChart', {
    configurable: true,
    set(openChart: (json: string) => void) {
      Object.defineProperty(window, 'openChart', { value: openChart, writable: true })
      setTimeout(() => openChart(stockJson))
    },
  })
  requestAnimationFrame(checkForCandles)
}

/** Returns the time in ms from the start of the navigation to the first visible candles. */
async function measureStart(browser: Browser, url: string, stockJson: string): Promise<number> {
  const page = await browser.newPage(phoneOptions)
  const firstCandles = new Promise<number>((resolve) => page.exposeFunction('candlesShown', resolve))
  await page.addInitScript(openSymbolEarly, stockJson)
  await page.goto(url, { waitUntil: 'commit' })
  const time = await firstCandles
  await page.close()
  return time
}

const median = (values: readonly number[]): number => [...values].sort((a, b) => a - b)[values.length >> 1]

test('the page shows its first candles within the time limit', async () => {
  const standin = await startStandin()
  const browser = await launchBrowser()
  const url = chartAddress(standin.address)
  const stockJson = JSON.stringify(standin.control.stock({ symbolId: gold, kline: 1 }))
  // Opens the page once without measuring it, because the browser must also start its own processes.
  await measureStart(browser, url, stockJson)
  const startDurations: number[] = []
  const referenceDurations: number[] = []
  for (let round = 0; round < roundCount; round++) {
    referenceDurations.push(runReferenceScript())
    startDurations.push(await measureStart(browser, url, stockJson))
  }
  await browser.close()
  await standin.close()

  const [startMs, referenceMs] = [median(startDurations), median(referenceDurations)]
  const ratio = startMs / referenceMs
  console.info(
    `First candles: ${ratio.toFixed(1)} times the duration of the reference script (limit: ${maxRatio}), ${startMs.toFixed()} ms compared with ${referenceMs.toFixed()} ms`,
  )
  expect(ratio).toBeLessThanOrEqual(maxRatio)
})
