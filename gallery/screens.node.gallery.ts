/**
 * Opens every screen against the stand-in and lays its pictures side by side: light, dark in the language with the longest
 * texts, and in Arabic, on three phones and turned. `npm run gallery screens -- -t periods` does it for one.
 */
import { mkdirSync } from 'node:fs'
import type { Browser } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../e2e/browser'
import { ChartPage } from '../e2e/chartPage'
import type { Visit } from '../standin/host/address'
import { startStandin } from '../standin/standin'
import { users } from '../standin/users'
import { type Screen, screens } from './screens'

const looks: readonly Visit[] = [{ lang: 'en' }, { lang: 'ru', dark: true }, { lang: 'ar' }]
const phones = [
  { width: 390, height: 844 },
  { width: 320, height: 640 },
  { width: 430, height: 932 },
  { width: 844, height: 390 },
]
const folder = 'dist/gallery/screens'

let browser: Browser
beforeAll(async () => {
  mkdirSync(folder, { recursive: true })
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/** Opens a screen once, and turns and changes the phone under it. What it saves stays in a stand-in of its own. */
async function shoot({ more = { fullType: '1' }, open }: Screen, look: Visit): Promise<string[]> {
  const standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14, 20) })
  const [user] = users
  const chart = await ChartPage.open(browser, standin, { ...look, more, user, account: user.accounts[0] })
  chart.page.setDefaultTimeout(10_000)
  await chart.hasBars()
  await open(chart)
  const shots: string[] = []
  for (const phone of phones) {
    await chart.page.setViewportSize(phone)
    await chart.page.waitForTimeout(300)
    shots.push((await chart.page.screenshot({ scale: 'css' })).toString('base64'))
  }
  expect(chart.errors).toEqual([])
  await chart.close()
  await standin.close()
  return shots
}

test.each(screens)('$name', { timeout: 300_000 }, async (screen) => {
  const shots = (await Promise.all(looks.map((look) => shoot(screen, look)))).flat()
  const board = await browser.newPage({ viewport: { width: 2080, height: 900 } })
  const images = shots.map((shot) => `<img src="data:image/png;base64,${shot}">`).join('')
  await board.setContent(
    `<body style="display:grid;grid-template-columns:repeat(4,max-content);gap:16px;background:#888">${images}`,
  )
  await board.screenshot({ path: `${folder}/${screen.name.replaceAll(' ', '-')}.png`, fullPage: true })
  await board.close()
})
