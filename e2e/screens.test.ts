/** Screens over the chart: each says what it has and what it lacks, and leaves the chart its room. */
import type { Locator, Page, Route } from 'playwright'
import { expect, test } from 'vitest'
import { users } from '../standin/users'
import { ChartPage, gold, takeTool } from './chartPage'
import { browser, setStage, standin } from './fixtures'

const bitcoin = '5701'

/** Keeps the code of these files on its way until it is let through. */
async function holdCode(page: Page, ...names: readonly string[]): Promise<() => Promise<unknown>> {
  const held: Route[] = []
  await page.route(new RegExp(`/(${names.join('|')})-.*js$`), (route) => held.push(route))
  return () => Promise.all(held.splice(0).map((route) => route.continue()))
}

let chart: ChartPage
setStage()

const user = { user: users[0], account: users[0].accounts[0], more: { fullType: '1' } }

test.each(['en', 'ar', 'ru'])('nothing on the page is wider than the phone: %s', async (lang) => {
  chart = await ChartPage.open(browser, standin, { lang, ...user })
  const { page } = chart
  await chart.hasBars()
  // The tips of a first visit are gone.
  await page.touchscreen.tap(200, 300)
  for (const symbolId of [gold, bitcoin]) {
    await chart.openSymbol(symbolId)
    for (const period of ['Tick', 'H1']) {
      await chart.choosePeriod(period)
      await page.locator('.bar-values').waitFor({ state: 'attached' })
      await chart.isLoaded()
      for (const width of [320, 360, 390]) {
        await page.setViewportSize({ width, height: 700 })
        const spare = () => page.evaluate(() => innerWidth - document.documentElement.scrollWidth)
        await expect.poll(spare, { message: `${symbolId} ${period} ${width}` }).toBe(0)
      }
    }
  }
})

test('letters of 130 % push nothing off a small phone, whatever the language', async () => {
  chart = await ChartPage.open(browser, standin)
  const { page } = chart
  await page.setViewportSize({ width: 320, height: 640 })
  await page.evaluate(() => document.documentElement.style.setProperty('-webkit-text-size-adjust', '130%'))
  await page.locator('.trade').waitFor()
  for (const [lang, word] of Object.entries({ es: 'Órdenes', ms: 'Pesanan', ru: 'Ордера', pt: 'Ordens' })) {
    await chart.call('updateData', JSON.stringify({ lang }))
    await page.getByText(word, { exact: true }).waitFor()
    const spare = () => page.evaluate(() => innerWidth - document.documentElement.scrollWidth)
    await expect.poll(spare, { message: lang }).toBe(0)
  }
})

test('a search finds, ends, finds nothing, and comes back after a lost answer', async () => {
  standin.control.fail({ path: 'getPlate' })
  chart = await ChartPage.open(browser, standin, user)
  const { page } = chart
  const sheet = page.locator('.sheet')
  const search = () => page.locator('.legend .symbol').tap()
  const tabs = sheet.locator('.tabs > button')
  await search()
  expect(await tabs.count()).toBe(2)
  await sheet.getByRole('button', { name: 'Close' }).first().tap()
  standin.control.calm()
  await search()
  await expect.poll(() => tabs.count()).toBeGreaterThan(2)

  // The first thing that a new trader does: it leads to the markets.
  await sheet.getByPlaceholder('Search').fill('euro')
  await sheet.getByText('Look for symbols in the other tabs.').waitFor()
  await tabs.nth(2).tap()
  await sheet.getByText('EUR-USD').waitFor()
  // The services name them anew when the host changes the language.
  const askedAnew = ['getPlate', 'marketListByKey'].map((path) =>
    page.waitForRequest((request) => request.url().includes(path)),
  )
  await chart.call('updateData', JSON.stringify({ lang: 'es' }))
  await Promise.all(askedAnew)
  await sheet.getByRole('button', { name: 'Gráficos' }).waitFor()
  await chart.call('updateData', JSON.stringify({ lang: 'en' }))
  await sheet.getByRole('button', { name: 'Charts' }).waitFor()

  standin.control.fail({ path: 'marketListByKey', subCode: 'BA00D05' })
  await tabs.nth(3).tap()
  await sheet.getByText('No data').waitFor()
  expect(await sheet.getByText('Unable to load').count()).toBe(0)
})

test('a template never replaces another one unasked, also when the list of them was lost', async () => {
  standin.control.fail({ path: 'getUserChartTemplate' })
  chart = await ChartPage.open(browser, standin, user)
  const { page } = chart
  await chart.hasBars()
  await page.locator('.full-toolbar .bar > button').last().tap()
  await page.getByText('Templates', { exact: true }).tap()
  await page.getByText('Please try again.').waitFor()
  const save = async (name: string) => {
    await page.getByRole('button', { name: 'Save as Template' }).tap()
    // The keyboard is there at once.
    await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe('TEXTAREA')
    await page.keyboard.type(name)
    await page.getByRole('button', { name: 'Done' }).tap()
  }
  await save('Mine')
  await page.getByText('Network Error').waitFor()
  standin.control.calm()
  await page.getByRole('button', { name: 'Done' }).tap()
  await page.getByText('Mine').waitFor()
  await save('Mine')
  await page.getByText(/already have a template/).waitFor()
})

test('the settings of an indicator leave half of the chart in view, without a shade, and lead back to the picker', async () => {
  chart = await ChartPage.open(browser, standin, user)
  const { page } = chart
  await chart.hasBars()
  await page.waitForFunction(() => 'index_trend_ma' in window)
  await page.evaluate(() => {
    const { webChartPanelArray, createIndicator, webChart_NewIndexType, webChart_ToolType } = Object(window)
    webChart_NewIndexType(createIndicator(webChart_ToolType.INDEX_TREND_MA), webChartPanelArray[0])
  })
  await page.getByRole('button', { name: 'Indicators' }).tap()
  await page.getByRole('button', { name: 'Added' }).tap()
  await page.getByRole('button', { name: 'Edit' }).tap()
  const settings = page.locator('.sheet', { hasText: 'Moving Average' })
  for (const tab of ['Parameters', 'Style', 'Visibility']) {
    await settings.getByRole('button', { name: tab }).tap()
    await expect.poll(async () => (await settings.boundingBox())?.y).toBe(422)
  }
  const shades = () =>
    page.locator('.van-overlay').evaluateAll((all) => all.filter((one) => one.checkVisibility()).length)
  await expect.poll(shades).toBe(0)
  await settings.getByRole('button', { name: 'Close' }).tap()
  await page.getByPlaceholder('Search').waitFor()
  await expect.poll(shades).toBe(1)
})

test('on a slow line the last tap counts, with a sign that it does, and nothing comes to a trader who has gone on', async () => {
  chart = await ChartPage.open(browser, standin, user)
  const { page } = chart
  await chart.hasBars()
  const letThrough = await holdCode(page, 'drawingPop', 'indicatorsPop', 'moreFeatures', 'drawingSetting')
  const sheets = page.locator('.sheet')
  const sign = page.getByText('Loading...', { exact: true })
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).tap()
  for (const name of ['Indicators', 'Drawing', 'Indicators']) await tap(name)
  await sign.waitFor()
  await letThrough()
  await page.getByPlaceholder('Search').waitFor()
  expect([await sheets.count(), await sign.count()]).toEqual([1, 0])
  const goBack = () => page.evaluate(() => Object(window).getHasDialog())
  expect(await goBack()).toBe(true)

  await tap('More')
  expect([await goBack(), await goBack()]).toEqual([true, false])
  await letThrough()

  await takeTool(page, 9)
  for (const x of [80, 200]) await page.touchscreen.tap(x, 300)
  await page.locator('.edit-tools').getByRole('button', { name: 'Settings' }).tap()
  await sign.waitFor()
  await chart.openSymbol(bitcoin)
  await sign.waitFor({ state: 'detached' })
  await letThrough()
  await chart.hasBars()
  await page.waitForTimeout(300)
  expect(await sheets.count()).toBe(0)
})

test('a second tap means what was there at the first, and a menu or a question goes before what lies under it', async () => {
  chart = await ChartPage.open(browser, standin, user)
  const { page } = chart
  await chart.hasBars()
  const tapTwice = async (control: Locator) => {
    const { x, y, width, height } = (await control.boundingBox())!
    const place = [x + width / 2, y + height / 2] as const
    await page.touchscreen.tap(...place)
    await page.waitForTimeout(120)
    await page.touchscreen.tap(...place)
  }
  const goBack = () => page.evaluate(() => Object(window).getHasDialog())
  const sheets = page.locator('.sheet')
  // The code of a sheet that has been open is there at once: it would take the second tap.
  for (const opener of ['H1', 'Indicators']) {
    const button = page.locator('.full-toolbar').getByRole('button', { name: opener, exact: true })
    await button.tap()
    await sheets.waitFor()
    await goBack()
    await sheets.waitFor({ state: 'detached' })
    await tapTwice(button)
    await page.waitForTimeout(300)
    expect(await sheets.count(), opener).toBe(1)
    await goBack()
    await sheets.waitFor({ state: 'detached' })
  }
  await page.getByRole('button', { name: 'Drawing', exact: true }).tap()
  await tapTwice(page.getByRole('button', { name: 'Trendline', exact: true }))
  await sheets.waitFor({ state: 'detached' })
  // It has put no point on the chart.
  await page.getByRole('status').getByText('0 /2').waitFor()
  await page.getByRole('status').getByRole('button', { name: 'Cancel' }).tap()

  const star = page.locator('.legend').getByRole('button', { name: 'Watchlist' })
  const question = page.getByText('Are you sure you want to delete this symbol?')
  await star.tap()
  await expect.poll(() => chart.store('variety')).toMatchObject({ stock: { selected: true } })
  await star.tap()
  await question.waitFor()
  await chart.openSymbol(bitcoin)
  await question.waitFor({ state: 'hidden' })

  await chart.hasBars()
  await chart.askScreen('toReplay')
  await page.locator('.replay-tool .now:enabled').tap()
  await page.getByRole('button', { name: 'Replay Speed' }).tap()
  const menu = page.getByText('0.5x')
  await menu.waitFor()
  expect(await goBack()).toBe(true)
  await menu.waitFor({ state: 'detached' })
  expect(await page.locator('.replay-tool').count()).toBe(1)
})

test('on a small phone the palette and the settings of a drawing keep their controls in the window, whatever the language', async () => {
  chart = await ChartPage.open(browser, standin, user)
  const { page } = chart
  await chart.hasBars()
  await page.setViewportSize({ width: 320, height: 640 })
  /** Until its texts have come, English ones stand in for another language. */
  const speak = async (lang: string, place: Locator) => {
    await chart.call('updateData', JSON.stringify({ lang: 'en' }))
    const english = await place.textContent()
    await chart.call('updateData', JSON.stringify({ lang }))
    if (lang !== 'en') await expect.poll(() => place.textContent()).not.toBe(english)
  }
  const beside = () =>
    page.locator('.sheet .row *').evaluateAll(
      (all) =>
        all.filter((one) => {
          const { left, right } = one.getBoundingClientRect()
          return left < 0 || right > innerWidth
        }).length,
    )
  for (const tool of [17, 23]) {
    await takeTool(page, tool)
    for (const [x, y] of [
      [60, 250],
      [200, 300],
      [120, 200],
    ].slice(0, tool === 17 ? 3 : 2))
      await page.touchscreen.tap(x, y)
    await page.locator('.edit-tools [aria-label="Settings"]').tap()
    await page.locator('.sheet-foot').waitFor()
    for (const lang of ['es', 'fr', 'pt', 'id', 'en']) {
      await speak(lang, page.locator('.sheet-foot'))
      expect(await beside(), `${tool} ${lang}`).toBe(0)
    }
    await chart.call('getHasDialog')
    await page.locator('.sheet').first().waitFor({ state: 'detached' })
  }

  await page.getByRole('button', { name: 'Drawing', exact: true }).tap()
  const keys = page.locator('.sheet .keys')
  for (const lang of ['es', 'fr', 'id', 'pt', 'en']) {
    await speak(lang, keys)
    expect(await keys.evaluate((row) => row.scrollWidth - row.clientWidth), lang).toBe(0)
    await keys.locator('.title').last().tap()
    const menu = await page.locator('.menu').boundingBox()
    expect([menu!.x >= 0, menu!.x + menu!.width <= 320], lang).toEqual([true, true])
    await page.touchscreen.tap(160, 630)
    await page.locator('.menu').waitFor({ state: 'detached' })
  }
})
