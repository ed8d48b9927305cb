import { fileURLToPath } from 'node:url'
import type { Browser } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser, phone } from './browser'

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

test.each(['h5_chart', 'h5_chart_flat'])('the built page in %s starts from a local file', async (folder) => {
  const page = await browser.newPage(phone)
  const failures: string[] = []
  page.on('pageerror', (error) => failures.push(error.message))
  // No service answers here; only the page's own files must be there.
  page.on('requestfailed', (request) => request.url().startsWith('file:') && failures.push(request.url()))
  await page.goto(`file://${fileURLToPath(new URL(`../dist/${folder}/index.html`, import.meta.url))}?mode=test`)
  await page.waitForSelector('#web-chart-container', { state: 'attached' })
  expect(await page.evaluate(() => window.env.mode)).toBe('test')
  expect(failures).toEqual([])
  await page.close()
})
