import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { chartAddress } from '../standin/host/address'
import { users } from '../standin/users'
import { phoneOptions } from './browser'
import { activateTool } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'

declare const window: ChartWindow

setUpFixtures()

const folders = ['h5_chart', 'h5_chart_flat']
const spanish: object = JSON.parse(readFileSync(new URL('../h5_chart/app/locales/es.json', import.meta.url), 'utf8'))

/**
 * Opens the page from a local file. Services can't be reached from there, so `failures` has only script errors and
 * missing files of the page.
 */
async function openFile(folder: string, initScript = () => {}) {
  const page = await browser.newPage(phoneOptions)
  const failures: string[] = []
  // The listeners must be attached before `goto`, or errors during the start of the page would be
  // lost.
  page.on('pageerror', (error) => failures.push(error.message))
  page.on('requestfailed', (request) => request.url().startsWith('file:') && failures.push(request.url()))
  // An init script runs before the page's own scripts, so it has to be registered before the
  // navigation.
  await page.addInitScript(initScript)
  await page.goto(`file://${fileURLToPath(new URL(`../dist/${folder}/index.html`, import.meta.url))}?mode=test&lang=es`)
  await page.waitForSelector('#web-chart-container', { state: 'attached' })
  return { page, failures }
}

/** Returns the names that a module of the engine exports, but that are missing on the page's `window`. */
async function missingNames(page: Page, module: 'pageNames' | 'lazyModules'): Promise<string[]> {
  const file = readFileSync(new URL(`../h5_chart/webchart/${module}.ts`, import.meta.url), 'utf8')
  // Takes the words between the braces of each export block, so `export { a, b }` gives `a` and
  // `b`.
  const names = [...file.matchAll(/export \{([^}]+)\}/g)].flatMap(([, exports]) => exports.match(/\w+/g) ?? [])
  // Guards the search above: if the pattern matched nothing, the list of names not found would be
  // empty too, and the tests would pass without checking anything.
  expect(names.length).toBeGreaterThan(100)
  // The function runs inside the page and can't see variables of the test, so the names are passed
  // as an argument.
  return page.evaluate((exportedNames) => exportedNames.filter((name) => !(name in window)), names)
}

test.each(folders)(
  'the built page in %s starts from a local file, and loads its lazy modules and translations',
  async (folder) => {
    const { page, failures } = await openFile(folder)
    expect(await missingNames(page, 'pageNames')).toEqual([])
    // Polls, unlike the check before it, because the lazy modules may arrive after the page has
    // started.
    await expect.poll(() => missingNames(page, 'lazyModules')).toEqual([])
    expect(await page.evaluate(() => window.env.mode)).toBe('test')
    expect(await page.evaluate(() => window.t('chart.save'))).toBe('Guardar')
    // Returns the pairs of key and text that differ, so a failed test shows them. A group `chart`
    // with a key `save` is looked up as `chart.save`. Texts with a brace are skipped, because
    // their result depends on the values filled in.
    const differingTexts = (groups: object) =>
      Object.entries(groups).flatMap(([group, texts]) =>
        Object.entries<string>(texts).filter(([key, text]) => !/{/.test(text) && window.t(`${group}.${key}`) !== text),
      )
    await expect.poll(() => page.evaluate(differingTexts, spanish)).toEqual([])
    await activateTool(page, 6)
    expect(failures).toEqual([])
  },
)

test.each(folders)(
  'the built page in %s starts in an old web view that lacks newer JavaScript functions',
  async (folder) => {
    const { page, failures } = await openFile(folder, () => {
      const missingFunctions: [object, string[]][] = [
        [window, ['structuredClone', 'queueMicrotask']],
        [Object, ['fromEntries', 'hasOwn']],
        [Promise, ['allSettled']],
        [Array.prototype, ['at', 'findLast', 'findLastIndex']],
        [String.prototype, ['at', 'matchAll', 'replaceAll']],
        [Element.prototype, ['replaceChildren']],
      ]
      // `Reflect.deleteProperty` returns false if a property can't be deleted, where `delete`
      // would throw in strict code and end the script early.
      for (const [owner, names] of missingFunctions) for (const name of names) Reflect.deleteProperty(owner, name)
    })
    // Both `structuredClone` and `at` were deleted above, so this works only if the page has
    // brought its own versions.
    expect(await page.evaluate(() => structuredClone([1, 2]).at(-1))).toBe(2)
    expect(failures).toEqual([])
  },
)

test.each(folders)('the built page in %s can export a chart with an emoji as a picture', async (folder) => {
  const { page, failures } = await openFile(folder)
  await page.waitForFunction(() => window.webchart_drawlTools_icon_model)
  const emojiColour = () =>
    page.evaluate(() => {
      // Each poll paints on a new canvas, so a picture that wasn't ready at the first attempt can
      // still appear at a later one. The pixel that is read lies at the icon's own point.
      const canvas = document.createElement('canvas')
      const icon = { points: [{ x: 50, y: 50 }], draw_icon_size: 40, rotate: 0, draw_icon_key: 'emotes_flag_qideguo' }
      const { webchart_drawlTools_icon_model: iconTool } = window
      // `Reflect.apply` doesn't check the types, so the drawing needs only the fields that are painted.
      Reflect.apply(iconTool.draw, iconTool, [canvas.getContext('2d'), icon, {}])
      return Array.from(canvas.getContext('2d')!.getImageData(50, 50, 1, 1).data)
    })
  // An unpainted canvas would give four zeros. `getImageData` also throws if the picture has
  // tainted the canvas, so a result proves that the canvas can be exported.
  await expect.poll(emojiColour).toEqual([237, 31, 36, 255])
  expect(failures).toEqual([])
})

test('the pages don’t send their address, which contains the account’s token, to other websites', async () => {
  const [user] = users
  const addresses = [
    chartAddress(standin.address, { user, account: user.accounts[0] }),
    ...['newsdetail.html', 'analystNewsDetail.html'].map((file) => `${standin.address}/news/${file}?orvToken=secret`),
  ]
  const otherWebsite = 'https://elsewhere.example/'
  for (const address of addresses) {
    const page = await browser.newPage(phoneOptions)
    // Sends the full address as the referrer, as old web views do by default.
    await page.route(address, async (route) => {
      const response = await route.fetch()
      await route.fulfill({ response, headers: { ...response.headers(), 'referrer-policy': 'unsafe-url' } })
    })
    const referrers: (string | undefined)[] = []
    // Answers requests to the other website within the test, so nothing depends on a real server.
    await page.route(`${otherWebsite}**`, async (route) => {
      referrers.push((await route.request().allHeaders()).referer)
      await route.fulfill({ contentType: 'text/html', body: '' })
    })
    await page.goto(address, { waitUntil: 'domcontentloaded' })
    await page.evaluate(async (website) => {
      // The answer is an HTML page and not a picture, so `onerror` fires once it has arrived.
      // Waiting for it keeps the navigation below from cancelling the request.
      await new Promise((done) => Object.assign(new Image(), { src: `${website}picture.png`, onerror: done }))
      const link = document.body.appendChild(document.createElement('a'))
      link.href = website
      link.click()
    }, otherWebsite)
    await page.waitForURL(otherWebsite)
    // One entry is for the picture and one for the link. `undefined` means that the request had no
    // referrer header at all.
    expect(referrers).toEqual([undefined, undefined])
    await page.close()
  }
})
