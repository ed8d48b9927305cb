/** Tests of the sheets, menus and dialogs of the chart page: how they load, fail, fit on the screen and close. */
import type { Locator, Page, Route } from 'playwright'
import { expect, test } from 'vitest'
import { users } from '../standin/users'
import { activateTool, ChartPage, gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'

declare const window: ChartWindow

const bitcoin = '5701'

/**
 * Delays the loading of scripts whose file names begin with `names`. Returns a function that lets
 * the delayed scripts load.
 */
async function delayScripts(page: Page, ...names: readonly string[]): Promise<() => Promise<unknown>> {
  const delayedRoutes: Route[] = []
  // The names become alternatives of a pattern: `drawingPop` and `moreFeatures` match
  // `/drawingPop-1a.js` as well as `/moreFeatures-2b.js`. The handler only stores the route, so
  // the request stays pending until the returned function continues it.
  await page.route(new RegExp(`/(${names.join('|')})-.*js$`), (route) => delayedRoutes.push(route))
  // `splice(0)` empties the list, so a later call continues only the requests that have arrived
  // since. The interception itself stays active, and scripts requested after a release are held
  // again.
  return () => Promise.all(delayedRoutes.splice(0).map((route) => route.continue()))
}

let chart: ChartPage
setUpFixtures()

const signedIn = { user: users[0], account: users[0].accounts[0], query: { fullType: '1' } }

test.each(['en', 'ar', 'ru'])('nothing on the page is wider than the phone in language %s', async (lang) => {
  chart = await ChartPage.open(browser, standin, { lang, ...signedIn })
  const { page } = chart
  await chart.waitForBars()
  // Closes the tips that appear on the first visit.
  await page.touchscreen.tap(200, 300)
  for (const symbolId of [gold, bitcoin]) {
    await chart.openSymbol(symbolId)
    for (const period of ['Tick', 'H1']) {
      await chart.choosePeriod(period)
      // It is enough that the element exists. The default state of `waitFor` would also require it
      // to be visible.
      await page.locator('.bar-values').waitFor({ state: 'attached' })
      await chart.waitUntilLoaded()
      for (const width of [320, 360, 390]) {
        await page.setViewportSize({ width, height: 700 })
        // `scrollWidth` includes content that sticks out of the viewport. An element that reaches
        // to 340 on a phone 320 wide gives -20, and the message names the combination that failed.
        const spareWidth = () => page.evaluate(() => innerWidth - document.documentElement.scrollWidth)
        await expect.poll(spareWidth, { message: `${symbolId} ${period} ${width}` }).toBe(0)
      }
    }
  }
})

test('the page fits on a small phone at a font size of 130 % in every tested language', async () => {
  chart = await ChartPage.open(browser, standin)
  const { page } = chart
  await page.setViewportSize({ width: 320, height: 640 })
  await page.evaluate(() => document.documentElement.style.setProperty('-webkit-text-size-adjust', '130%'))
  await page.locator('.trade').waitFor()
  // All languages are tried on the same page. Each width is measured only after a translated word
  // has appeared, as the texts of the previous language could fit where the new ones don't.
  for (const [lang, translatedText] of Object.entries({ es: 'Órdenes', ms: 'Pesanan', ru: 'Ордера', pt: 'Ordens' })) {
    await chart.call('updateData', JSON.stringify({ lang }))
    await page.getByText(translatedText, { exact: true }).waitFor()
    const spareWidth = () => page.evaluate(() => innerWidth - document.documentElement.scrollWidth)
    await expect.poll(spareWidth, { message: lang }).toBe(0)
  }
})

test('the symbol search finds symbols, reports an empty result, and loads its tabs again after a failure', async () => {
  // The failure is set before the page opens, so that the first request for the tabs already meets
  // it. Two tabs are there even without the response.
  standin.control.fail({ path: 'getPlate' })
  chart = await ChartPage.open(browser, standin, signedIn)
  const { page } = chart
  const sheet = page.locator('.sheet')
  const openSearch = () => page.locator('.legend .symbol').tap()
  const tabs = sheet.locator('.tabs > button')
  await openSearch()
  expect(await tabs.count()).toBe(2)
  await sheet.getByRole('button', { name: 'Close' }).first().tap()
  standin.control.calm()
  await openSearch()
  await expect.poll(() => tabs.count()).toBeGreaterThan(2)

  // If no saved chart has the name that the user searches for, the first tab suggests to search in the other tabs.
  await sheet.getByPlaceholder('Search').fill('euro')
  await sheet.getByText('Look for symbols in the other tabs.').waitFor()
  // Index 2 is the third tab, the first one that exists only because the second request succeeded.
  await tabs.nth(2).tap()
  await sheet.getByText('EUR-USD').waitFor()
  // When the host changes the language, the page requests the translated names.
  const newRequests = ['getPlate', 'marketListByKey'].map((path) =>
    page.waitForRequest((request) => request.url().includes(path)),
  )
  await chart.call('updateData', JSON.stringify({ lang: 'es' }))
  await Promise.all(newRequests)
  await sheet.getByRole('button', { name: 'Gráficos' }).waitFor()
  await chart.call('updateData', JSON.stringify({ lang: 'en' }))
  await sheet.getByRole('button', { name: 'Charts' }).waitFor()

  // A failure with this code has to look like an empty result, not like an error. The tab tapped
  // next hasn't been opened before in this test.
  standin.control.fail({ path: 'marketListByKey', subCode: 'BA00D05' })
  await tabs.nth(3).tap()
  await sheet.getByText('No data').waitFor()
  expect(await sheet.getByText('Unable to load').count()).toBe(0)
})

test('a new template replaces one of the same name only after confirmation, even if the list of templates couldn’t be loaded', async () => {
  standin.control.fail({ path: 'getUserChartTemplate' })
  chart = await ChartPage.open(browser, standin, signedIn)
  const { page } = chart
  await chart.waitForBars()
  await page.locator('.full-toolbar .bar > button').last().tap()
  await page.getByText('Templates', { exact: true }).tap()
  await page.getByText('Please try again.').waitFor()
  const save = async (name: string) => {
    await page.getByRole('button', { name: 'Save as Template' }).tap()
    // The field has the focus, so that the keyboard opens at once.
    await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe('TEXTAREA')
    // The keys go to whatever element has the focus, so typing before the field has it would lose
    // the name.
    await page.keyboard.type(name)
    await page.getByRole('button', { name: 'Done' }).tap()
  }
  // Only the request for the list was told to fail, yet saving has to stop with an error: without
  // the list, the page can't tell whether the name is taken.
  await save('Mine')
  await page.getByText('Network Error').waitFor()
  standin.control.calm()
  // The dialog is still open and has kept the name, so a second tap on the button is enough to
  // save it.
  await page.getByRole('button', { name: 'Done' }).tap()
  await page.getByText('Mine').waitFor()
  await save('Mine')
  await page.getByText(/already have a template/).waitFor()
})

test('the settings of an indicator leave half of the screen visible and undimmed, and lead back to the indicator list', async () => {
  chart = await ChartPage.open(browser, standin, signedIn)
  const { page } = chart
  await chart.waitForBars()
  await page.waitForFunction(() => window.index_trend_ma)
  // Adds the indicator to the first panel through the page's own functions, so the test needs no
  // taps in the list of indicators before it opens the settings.
  await page.evaluate(() => {
    const { webChartPanelArray, createIndicator, webChart_NewIndexType, webChart_ToolType } = window
    webChart_NewIndexType(createIndicator(webChart_ToolType.INDEX_TREND_MA), webChartPanelArray[0])
  })
  await page.getByRole('button', { name: 'Indicators' }).tap()
  await page.getByRole('button', { name: 'Added' }).tap()
  await page.getByRole('button', { name: 'Edit' }).tap()
  const settings = page.locator('.sheet', { hasText: 'Moving Average' })
  for (const tab of ['Parameters', 'Style', 'Visibility']) {
    await settings.getByRole('button', { name: tab }).tap()
    // 422 is half of a screen height of 844, so the upper half stays free. Every tab must keep the
    // sheet at this height.
    await expect.poll(async () => (await settings.boundingBox())?.y).toBe(422)
  }
  // Overlays can stay in the document while hidden, so only the visible ones count. The settings
  // must have none, and the list that returns after them has one.
  const countOverlays = () =>
    page
      .locator('.van-overlay')
      .evaluateAll((overlays) => overlays.filter((overlay) => overlay.checkVisibility()).length)
  await expect.poll(countOverlays).toBe(0)
  await settings.getByRole('button', { name: 'Close' }).tap()
  await page.getByPlaceholder('Search').waitFor()
  await expect.poll(countOverlays).toBe(1)
})

test('on a slow connection, only the sheet of the last tap opens, and none after the user has gone back or opened another symbol', async () => {
  chart = await ChartPage.open(browser, standin, signedIn)
  const { page } = chart
  await chart.waitForBars()
  const loadScripts = await delayScripts(page, 'drawingPop', 'indicatorsPop', 'moreFeatures', 'drawingSetting')
  const sheets = page.locator('.sheet')
  const loadingNotice = page.getByText('Loading...', { exact: true })
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).tap()
  // Both scripts are held back during these taps, so two sheets are waiting to open. Only the last
  // choice may win, which the search field of the indicator list shows.
  for (const name of ['Indicators', 'Drawing', 'Indicators']) await tap(name)
  await loadingNotice.waitFor()
  await loadScripts()
  await page.getByPlaceholder('Search').waitFor()
  expect([await sheets.count(), await loadingNotice.count()]).toEqual([1, 0])
  const goBack = () => page.evaluate(() => window.getHasDialog())
  expect(await goBack()).toBe(true)

  await tap('More')
  // The first call cancels the sheet that is still loading and returns true. The second finds
  // nothing left to close and returns false. The array evaluates them in this order.
  expect([await goBack(), await goBack()]).toEqual([true, false])
  await loadScripts()

  await activateTool(page, 9)
  for (const x of [80, 200]) await page.touchscreen.tap(x, 300)
  await page.locator('.edit-tools').getByRole('button', { name: 'Settings' }).tap()
  await loadingNotice.waitFor()
  // The notice has to disappear while the script is still held back, which shows that the change
  // of symbol has cancelled the waiting sheet.
  await chart.openSymbol(bitcoin)
  await loadingNotice.waitFor({ state: 'detached' })
  await loadScripts()
  await chart.waitForBars()
  // The absence of a sheet can't be awaited, because a count of 0 would pass at once. The pause
  // gives a sheet that wrongly opens late the time to appear.
  await page.waitForTimeout(300)
  expect(await sheets.count()).toBe(0)
})

test('a double tap on a button that opens a sheet counts as one tap, opening another symbol closes a dialog, and going back closes a menu before it ends a replay', async () => {
  chart = await ChartPage.open(browser, standin, signedIn)
  const { page } = chart
  await chart.waitForBars()
  // Finds the centre of the control once and taps that position twice. The second tap thus hits
  // whatever lies there after 120 ms, such as a sheet that has just opened, as a finger would.
  const tapTwice = async (control: Locator) => {
    const { x, y, width, height } = (await control.boundingBox())!
    const point = [x + width / 2, y + height / 2] as const
    await page.touchscreen.tap(...point)
    await page.waitForTimeout(120)
    await page.touchscreen.tap(...point)
  }
  const goBack = () => page.evaluate(() => window.getHasDialog())
  const sheets = page.locator('.sheet')
  // Opens each sheet once, so that its code has loaded. After that, the sheet opens so fast that it could receive the
  // second tap of a double tap.
  for (const opener of ['H1', 'Indicators']) {
    const button = page.locator('.full-toolbar').getByRole('button', { name: opener, exact: true })
    await button.tap()
    await sheets.waitFor()
    await goBack()
    await sheets.waitFor({ state: 'detached' })
    await tapTwice(button)
    await page.waitForTimeout(300)
    // A count of 0 would mean that the second tap has closed the sheet again, and 2 that it has
    // opened another one.
    expect(await sheets.count(), opener).toBe(1)
    await goBack()
    await sheets.waitFor({ state: 'detached' })
  }
  await page.getByRole('button', { name: 'Drawing', exact: true }).tap()
  await tapTwice(page.getByRole('button', { name: 'Trendline', exact: true }))
  await sheets.waitFor({ state: 'detached' })
  // The second tap hasn't placed a point on the chart.
  await page.getByRole('status').getByText('0 /2').waitFor()
  // Ends the drawing tool, so that it can't take the taps that follow.
  await page.getByRole('status').getByRole('button', { name: 'Cancel' }).tap()

  const star = page.locator('.legend').getByRole('button', { name: 'Watchlist' })
  const question = page.getByText('Are you sure you want to delete this symbol?')
  await star.tap()
  // The second tap asks for confirmation only if the symbol is already in the watchlist, so the
  // test waits for the store to show the first one's effect.
  await expect.poll(() => chart.storeState('variety')).toMatchObject({ stock: { selected: true } })
  await star.tap()
  await question.waitFor()
  await chart.openSymbol(bitcoin)
  await question.waitFor({ state: 'hidden' })

  await chart.waitForBars()
  await chart.callScreen('toReplay')
  await page.locator('.replay-tool .now:enabled').tap()
  await page.getByRole('button', { name: 'Replay Speed' }).tap()
  const menu = page.getByText('0.5x')
  await menu.waitFor()
  // Going back closes just the innermost layer. The menu disappears and the replay goes on, so its
  // toolbar is still there.
  expect(await goBack()).toBe(true)
  await menu.waitFor({ state: 'detached' })
  expect(await page.locator('.replay-tool').count()).toBe(1)
})

test('on a small phone, the buttons of the palette and the controls of a drawing’s settings are on the screen in every tested language', async () => {
  chart = await ChartPage.open(browser, standin, signedIn)
  const { page } = chart
  await chart.waitForBars()
  await page.setViewportSize({ width: 320, height: 640 })
  /** Changes the language and waits for its texts. Until they have loaded, the page shows the English ones. */
  const changeLanguage = async (lang: string, element: Locator) => {
    await chart.call('updateData', JSON.stringify({ lang: 'en' }))
    const english = await element.textContent()
    await chart.call('updateData', JSON.stringify({ lang }))
    // For English there is nothing to wait for: the text would equal the reference, and the poll
    // could never succeed.
    if (lang !== 'en') await expect.poll(() => element.textContent()).not.toBe(english)
  }
  // Measures each element in the rows, which also finds those that are cut off or stick out on the
  // left. On a width of 320, an element from 300 to 330 counts.
  const countOutside = () =>
    page.locator('.sheet .row *').evaluateAll(
      (elements) =>
        elements.filter((element) => {
          const { left, right } = element.getBoundingClientRect()
          return left < 0 || right > innerWidth
        }).length,
    )
  for (const tool of [17, 23]) {
    await activateTool(page, tool)
    // Tool 17 gets all three points and tool 23 only the first two.
    for (const [x, y] of [
      [60, 250],
      [200, 300],
      [120, 200],
    ].slice(0, tool === 17 ? 3 : 2))
      await page.touchscreen.tap(x, y)
    await page.locator('.edit-tools [aria-label="Settings"]').tap()
    await page.locator('.sheet-foot').waitFor()
    // English comes last because the steps after the loop find their buttons by English names. The
    // same holds for the loop over the palette's languages.
    for (const lang of ['es', 'fr', 'pt', 'id', 'en']) {
      await changeLanguage(lang, page.locator('.sheet-foot'))
      expect(await countOutside(), `${tool} ${lang}`).toBe(0)
    }
    await chart.call('getHasDialog')
    await page.locator('.sheet').first().waitFor({ state: 'detached' })
  }

  await page.getByRole('button', { name: 'Drawing', exact: true }).tap()
  const buttonRow = page.locator('.sheet .keys')
  for (const lang of ['es', 'fr', 'id', 'pt', 'en']) {
    await changeLanguage(lang, buttonRow)
    // Compares the row with its own visible width, because a row that clips or scrolls its content
    // wouldn't make the page wider.
    expect(await buttonRow.evaluate((row) => row.scrollWidth - row.clientWidth), lang).toBe(0)
    await buttonRow.locator('.title').last().tap()
    const menu = await page.locator('.menu').boundingBox()
    expect([menu!.x >= 0, menu!.x + menu!.width <= 320], lang).toEqual([true, true])
    // A tap near the lower edge, at 630 of 640, closes the menu, so that the next language starts
    // without one.
    await page.touchscreen.tap(160, 630)
    await page.locator('.menu').waitFor({ state: 'detached' })
  }
})
