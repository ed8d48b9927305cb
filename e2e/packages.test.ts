import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { chartAddress } from '../standin/host/address'
import { users } from '../standin/users'
import { phone } from './browser'
import { takeTool } from './chartPage'
import { browser, setStage, standin } from './fixtures'

setStage()

const folders = ['h5_chart', 'h5_chart_flat']
const spanish: object = JSON.parse(readFileSync(new URL('../h5_chart/app/locales/es.json', import.meta.url), 'utf8'))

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

/** What of a list of the engine's names isn't on the page. */
async function missingNames(page: Page, list: 'pageNames' | 'lazyModules'): Promise<string[]> {
  const file = readFileSync(new URL(`../h5_chart/webchart/${list}.ts`, import.meta.url), 'utf8')
  const names = [...file.matchAll(/export \{([^}]+)\}/g)].flatMap(([, each]) => each.match(/\w+/g) ?? [])
  expect(names.length).toBeGreaterThan(100)
  return page.evaluate((all) => all.filter((name) => Object(window)[name] === undefined), names)
}

test.each(folders)('the built page in %s starts from a local file, and what comes later loads too', async (folder) => {
  const { page, failures } = await openFile(folder)
  expect(await missingNames(page, 'pageNames')).toEqual([])
  await expect.poll(() => missingNames(page, 'lazyModules')).toEqual([])
  expect(await page.evaluate(() => window.env.mode)).toBe('test')
  expect(await page.evaluate(() => Object(window).t('chart.save'))).toBe('Guardar')
  const differingTexts = (groups: object) =>
    Object.entries(groups).flatMap(([group, texts]) =>
      Object.entries<string>(texts).filter(
        ([key, text]) => !/{/.test(text) && Object(window).t(`${group}.${key}`) !== text,
      ),
    )
  await expect.poll(() => page.evaluate(differingTexts, spanish)).toEqual([])
  await takeTool(page, 6)
  expect(failures).toEqual([])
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
})

test.each(folders)('a chart in %s can still be shared with an emoji on it', async (folder) => {
  const { page, failures } = await openFile(folder)
  await page.waitForFunction(() => 'webchart_drawlTools_icon_model' in window)
  const shared = () =>
    page.evaluate(() => {
      const canvas = document.createElement('canvas')
      const icon = { points: [{ x: 50, y: 50 }], draw_icon_size: 40, rotate: 0, draw_icon_key: 'emotes_flag_qideguo' }
      Object(window).webchart_drawlTools_icon_model.draw(canvas.getContext('2d'), icon, {})
      return Array.from(canvas.getContext('2d')!.getImageData(50, 50, 1, 1).data)
    })
  await expect.poll(shared).toEqual([237, 31, 36, 255])
  expect(failures).toEqual([])
})

test('the pages tell no other host their address, in which the account’s token stands', async () => {
  const [user] = users
  const addresses = [
    chartAddress(standin.address, { user, account: user.accounts[0] }),
    ...['newsdetail.html', 'analystNewsDetail.html'].map((file) => `${standin.address}/news/${file}?orvToken=secret`),
  ]
  const elsewhere = 'https://elsewhere.example/'
  for (const address of addresses) {
    const page = await browser.newPage(phone)
    // The rule of web views of old, for pages that have none.
    await page.route(address, async (route) => {
      const response = await route.fetch()
      await route.fulfill({ response, headers: { ...response.headers(), 'referrer-policy': 'unsafe-url' } })
    })
    const told: (string | undefined)[] = []
    await page.route(`${elsewhere}**`, async (route) => {
      told.push((await route.request().allHeaders()).referer)
      await route.fulfill({ contentType: 'text/html', body: '' })
    })
    await page.goto(address, { waitUntil: 'domcontentloaded' })
    await page.evaluate(async (host) => {
      await new Promise((done) => Object.assign(new Image(), { src: `${host}picture.png`, onerror: done }))
      const link = document.body.appendChild(document.createElement('a'))
      link.href = host
      link.click()
    }, elsewhere)
    await page.waitForURL(elsewhere)
    expect(told).toEqual([undefined, undefined])
    await page.close()
  }
})
