/**
 * Takes a picture of each screen of the chart page. The picture shows the screen on three phones and on a turned one:
 * in English, in Arabic, and in the dark theme with Russian texts, which are the longest. The page runs with the
 * stand-in. `npm run gallery screens -- -t periods` only takes the pictures of screens with "periods" in their name.
 */
import { mkdirSync } from 'node:fs'
import type { Browser } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../e2e/browser'
import { ChartPage } from '../e2e/chartPage'
import type { ChartUrlOptions } from '../standin/host/address'
import { startStandin } from '../standin/standin'
import { users } from '../standin/users'
import { type Screen, screens } from './screens'

const variants: readonly ChartUrlOptions[] = [{ lang: 'en' }, { lang: 'ru', dark: true }, { lang: 'ar' }]
const phoneSizes = [
  { width: 390, height: 844 },
  { width: 320, height: 640 },
  { width: 430, height: 932 },
  { width: 844, height: 390 },
]
const outputFolder = 'dist/gallery/screens'

let browser: Browser
beforeAll(async () => {
  mkdirSync(outputFolder, { recursive: true })
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/**
 * Opens a screen, and returns a screenshot for each size of a phone. Each call starts its own stand-in, so that no
 * other screen is affected by what this one saves.
 */
async function takeScreenshots(
  { query = { fullType: '1' }, open }: Screen,
  variant: ChartUrlOptions,
): Promise<string[]> {
  const standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14, 20) })
  const [user] = users
  const chart = await ChartPage.open(browser, standin, {
    ...variant,
    query,
    user,
    account: user.accounts[0],
  })
  chart.page.setDefaultTimeout(10_000)
  await chart.waitForBars()
  await open(chart)
  const screenshots: string[] = []
  for (const size of phoneSizes) {
    await chart.page.setViewportSize(size)
    await chart.page.waitForTimeout(300)
    screenshots.push((await chart.page.screenshot({ scale: 'css' })).toString('base64'))
  }
  expect(chart.errors).toEqual([])
  await chart.close()
  await standin.close()
  return screenshots
}

test.each(screens)('the screen $name opens without an error on every phone', { timeout: 300_000 }, async (screen) => {
  const screenshots = (await Promise.all(variants.map((variant) => takeScreenshots(screen, variant)))).flat()
  const overview = await browser.newPage({ viewport: { width: 2080, height: 900 } })
  const imageTags = screenshots.map((screenshot) => `<img src="data:image/png;base64,${screenshot}">`).join('')
  await overview.setContent(
    `<body style="display:grid;grid-template-columns:repeat(4,max-content);gap:16px;background:#888">${imageTags}`,
  )
  await overview.screenshot({ path: `${outputFolder}/${screen.name.replaceAll(' ', '-')}.png`, fullPage: true })
  await overview.close()
})
