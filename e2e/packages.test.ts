import { fileURLToPath } from 'node:url'
import type { Browser } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser, phone } from './browser'

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

const folders = ['h5_chart', 'h5_chart_flat']

/** Opens the page as a file. No service answers there; only the page's own files must come. */
async function openFile(folder: string, before = () => {}) {
  const page = await browser.newPage(phone)
  const failures: string[] = []
  page.on('pageerror', (error) => failures.push(error.message))
  page.on('requestfailed', (request) => request.url().startsWith('file:') && failures.push(request.url()))
  await page.addInitScript(before)
  await page.goto(`file://${fileURLToPath(new URL(`../dist/${folder}/index.html`, import.meta.url))}?mode=test&lang=es`)
  await page.waitForSelector('#web-chart-container', { state: 'attached' })
  return { page, failures }
}

test.each(folders)('the built page in %s starts from a local file, and what comes later loads too', async (folder) => {
  const { page, failures } = await openFile(folder)
  expect(await page.evaluate(() => window.env.mode)).toBe('test')
  expect(await page.evaluate(() => Object(window).t('chart.save'))).toBe('Guardar')
  await page.evaluate(() => Object(window).webChart_SetCurrentToolType(6))
  // A tool is chosen once the tools have come.
  await expect.poll(() => page.evaluate(() => Object(window)._curDrawingToolType)).toBe(6)
  expect(failures).toEqual([])
  await page.close()
})

test.each(folders)('the built page in %s starts in a web view of old', async (folder) => {
  const { page, failures } = await openFile(folder, () => {
    const lacking: [object, string[]][] = [
      [window, ['structuredClone', 'queueMicrotask']],
      [Object, ['fromEntries', 'hasOwn']],
      [Promise, ['allSettled']],
      [Array.prototype, ['at', 'findLast', 'findLastIndex']],
      [String.prototype, ['at', 'matchAll', 'replaceAll']],
      [Element.prototype, ['replaceChildren']],
    ]
    for (const [owner, names] of lacking) for (const name of names) Reflect.deleteProperty(owner, name)
  })
  expect(await page.evaluate(() => structuredClone([1, 2]).at(-1))).toBe(2)
  expect(failures).toEqual([])
  await page.close()
})
