/**
 * Opens every screen against the stand-in and lays its pictures side by side: light, dark, in Arabic and in the language with
 * the longest texts, on three phones and turned. `npm run gallery -- -t periods` does it for one.
 */
import { mkdirSync } from 'node:fs'
import type { Browser } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../e2e/browser'
import { ChartPage } from '../e2e/chartPage'
import type { Visit } from '../standin/host/address'
import { type Standin, startStandin } from '../standin/standin'
import { users } from '../standin/users'
import { screens } from './screens'

const looks: readonly Visit[] = [{ lang: 'en' }, { lang: 'en', dark: true }, { lang: 'ar' }, { lang: 'ru' }]
const phones = [
  { width: 320, height: 640 },
  { width: 390, height: 844 },
  { width: 430, height: 932 },
  { width: 844, height: 390 },
]
const folder = 'dist/gallery/screens'

let browser: Browser
let standin: Standin
beforeAll(async () => {
  mkdirSync(folder, { recursive: true })
  browser = await launchBrowser()
  standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14, 20) })
})
afterAll(async () => {
  await browser.close()
  await standin.close()
})

test.each(screens)('$name', { timeout: 300_000 }, async ({ name, more = { fullType: '1' }, open }) => {
  const shots: string[] = []
  for (const look of looks) {
    const chart = await ChartPage.open(browser, standin, {
      ...look,
      more,
      user: users[0],
      account: users[0].accounts[0],
    })
    chart.page.setDefaultTimeout(10_000)
    for (const phone of phones) {
      await chart.page.setViewportSize(phone)
      await chart.page.reload()
      await chart.openSymbol('5625')
      await chart.hasBars()
      await open(chart)
      await chart.page.waitForTimeout(300)
      shots.push((await chart.page.screenshot({ scale: 'css' })).toString('base64'))
    }
    expect(chart.errors).toEqual([])
    await chart.close()
  }
  const board = await browser.newPage({ viewport: { width: 2080, height: 900 } })
  const images = shots.map((shot) => `<img src="data:image/png;base64,${shot}">`).join('')
  await board.setContent(
    `<body style="display:grid;grid-template-columns:repeat(4,max-content);gap:16px;background:#888">${images}`,
  )
  await board.screenshot({ path: `${folder}/${name.replaceAll(' ', '-')}.png`, fullPage: true })
  await board.close()
})
