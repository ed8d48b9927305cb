import { expect, test } from 'vitest'
import type { HostFunctionName } from '../h5_chart/hostCalls'
import { chartAddress } from '../standin/host/address'
import { readSettings } from '../standin/settings'
import { users } from '../standin/users'
import { launchBrowser, phoneOptions } from './browser'
import { ChartPage, gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'

/**
 * Gives a type to the page's globals for callbacks that run in the browser through
 * `page.evaluate`. It creates no value, so `window` is of use only inside such callbacks.
 */
declare const window: ChartWindow

setUpFixtures()

/**
 * The fields of the store `main`. An empty string in `uid` or `acctId` means that nobody is signed
 * in or that no account is chosen.
 */
interface Session {
  uid: string | number
  acctId: string | number
  dark: number
  riseColor: string
  accountInfo: { id?: number }
}

test('a host can sign a user in and change accounts, and the page ignores calls with incomplete or unrelated data', async () => {
  const chart = await ChartPage.open(browser, standin)
  await chart.waitForBars(500)
  const tickAccounts: string[] = []
  chart.page.on('console', (message) => {
    // Other console messages don't match and leave `account` undefined, whereas a tick request
    // without an account matches with an empty string. The check below must therefore compare with
    // undefined, or the requests after the unbinding and the sign-out would be dropped.
    const [, account] = /tick \{accountId: '?(\d*)/.exec(message.text()) ?? []
    if (account !== undefined) tickAccounts.push(account)
  })
  const session = () => chart.storeState<Session>('main')
  // Without an argument, `argument && …` stays undefined, so `logout` is called without a JSON
  // string.
  const callPage = (functionName: HostFunctionName, argument?: object) =>
    chart.call(functionName, argument && JSON.stringify(argument))
  const [{ uid, token, accounts }] = users
  // Renames the fields of the account to those that the host functions take. The id becomes a
  // string because the checks of the store and of the orders don't treat 1 and '1' as equal.
  const [live, demo] = accounts.map(({ id, bindId, token: orvToken }) => ({ acctId: String(id), bindId, orvToken }))
  /** Returns the accounts whose orders are on the chart. */
  const accountsWithOrders = () =>
    chart.page.evaluate(() => [...new Set(window.chart_order_list.map(({ accountId }) => String(accountId)))])

  await callPage('login', { uid, token, ...live })
  await expect.poll(session).toMatchObject({ uid, acctId: live.acctId })
  await expect.poll(accountsWithOrders).toEqual([live.acctId])
  // This call lacks `orvToken`, and the next one names an account that isn't the current one. The
  // page must ignore both, so the live account stays.
  await callPage('changeAccount', { acctId: demo.acctId, bindId: demo.bindId })
  await callPage('unbindAccount', { acctId: Number(demo.acctId) })
  expect(await session()).toMatchObject({ acctId: live.acctId })
  await callPage('changeAccount', demo)
  await expect.poll(session).toMatchObject({ acctId: demo.acctId })
  await expect.poll(accountsWithOrders).toEqual([demo.acctId])
  // The id is a number here although the account was chosen with a string, so the page has to
  // match both forms. Unbinding the current account clears the account but keeps the user signed
  // in.
  await callPage('unbindAccount', { acctId: Number(demo.acctId) })
  expect(await session()).toMatchObject({ uid, acctId: '' })
  expect(await accountsWithOrders()).toEqual([])
  await callPage('logout')
  expect(await session()).toMatchObject({ uid: '' })
  // One entry each for the login, the change of the account, the unbinding and the sign-out. The
  // two ignored calls must not add any, which is why the whole list is compared.
  expect(tickAccounts, 'ticks are requested for the current account').toEqual([live.acctId, demo.acctId, '', ''])
  expect((await chart.bars()).length, 'the chart keeps its bars').toBeGreaterThanOrEqual(500)
})

test('a user who signs in without an account sees neither the account nor the orders of the previous user', async () => {
  const [user, { uid, token }] = users
  const [account] = user.accounts
  const chart = await ChartPage.open(browser, standin, { user, account })
  await standin.control.order({ accountId: account.id, symbolId: gold, orderType: 0, ticket: 0.1 })
  const orderCount = () => chart.page.evaluate(() => window.chart_order_list.length)
  // The order must have reached the chart before the other user signs in. Otherwise the count of 0
  // at the end would prove nothing.
  await expect.poll(orderCount).toBeGreaterThan(0)

  await chart.call('login', JSON.stringify({ uid, token }))
  expect(await chart.storeState('main')).toMatchObject({
    uid,
    token,
    acctId: '',
    bindId: '',
    orvToken: '',
    accountInfo: {},
  })
  expect(await orderCount()).toBe(0)
})

test('a symbol that is loading still opens if the user signs in meanwhile, but not if the host closes the chart', async () => {
  const [{ uid, token, accounts }] = users
  const [{ id, bindId, token: orvToken }] = accounts
  // Holds back the symbol's response so that the sign-in happens while the symbol is still
  // loading. `calm` then lets it through, and the bars must appear.
  standin.control.delay({ path: 'trade/symbol' })
  const chart = await ChartPage.open(browser, standin)
  await chart.call('login', JSON.stringify({ uid, token, acctId: String(id), bindId, orvToken }))
  standin.control.calm()
  await chart.waitForBars(500)

  standin.control.delay({ path: 'trade/symbol' })
  // Starts to wait before the symbol is opened, because a request that is sent before the wait
  // begins would be missed.
  const termsRequest = chart.page.waitForRequest(/trade\/symbol/)
  await chart.openSymbol('562512062912135168')
  const request = await termsRequest
  await chart.call('exitChart')
  standin.control.calm()
  // The chart was closed while this response was pending. Only after it has arrived can the checks
  // show that it's ignored.
  await request.response()
  // The symbol must not open. Waits long enough to notice if it does.
  await chart.page.waitForTimeout(200)
  expect(await chart.storeState('variety')).toMatchObject({ stock: {} })
  // `toMatchObject` accepts additional properties, so an expected `{}` also matches a stock with
  // data. The empty list of keys rules that out.
  expect(Object.keys((await chart.storeState<{ stock: object }>('variety')).stock)).toEqual([])
  expect(await chart.bars()).toEqual([])
})

test('invalid calls from a host are refused with a log message, and don’t affect the chart', async () => {
  const chart = await ChartPage.open(browser, standin, { query: { fullType: '7' } })
  await chart.waitForBars(500)
  const refusedFunctions: string[] = []
  chart.page.on('console', (message) => {
    const [, functionName] = /^(\w+) was refused/.exec(message.text()) ?? []
    if (functionName) refusedFunctions.push(functionName)
  })
  // Covers JSON that isn't an object, fields of a wrong type, an array in place of an object, and
  // text that can't be parsed. The calls run one after another, so the log must name the functions
  // in this same order, with repeated names.
  const invalidCalls: [HostFunctionName, string][] = [
    ['openChart', 'null'],
    ['openChart', '{"symbolId":{}}'],
    ['login', 'null'],
    ['login', '{"uid":[1],"token":"x"}'],
    ['changeAccount', '7'],
    ['unbindAccount', '[]'],
    ['updateData', '{'],
    ['modifyOptional', 'null'],
  ]
  for (const [functionName, argument] of invalidCalls) await chart.call(functionName, argument)
  expect(refusedFunctions).toEqual(invalidCalls.map(([functionName]) => functionName))
  // An object without any fields must not collapse the chart, so its container has to stay higher
  // than 200 pixels.
  await chart.call('chartFullScreen', '{}')
  const chartHeight = () => chart.page.evaluate(() => document.querySelector('#web-chart-container')?.clientHeight)
  expect(await chartHeight()).toBeGreaterThan(200)
  expect((await chart.bars()).length).toBeGreaterThanOrEqual(500)

  const numericFields = { symbolId: Number(gold), symbolCode: 600519 }
  await chart.call('openChart', JSON.stringify({ ...standin.control.stock({ symbolId: gold }), ...numericFields }))
  await chart.waitForBars(500)
  await chart.call('modifyOptional', JSON.stringify({ symbolId: Number(gold), selected: 1 }))
  expect(await chart.storeState('variety')).toMatchObject({ stock: { selected: 1 } })
  // Takes the element at index 4 of the newest bar, since bars are listed from the newest to the
  // oldest. Its later change shows that quotes still reach a symbol that was opened with a numeric
  // id.
  const [, , , , price] = (await chart.bars())[0]
  await expect.poll(async () => (await chart.bars())[0][4]).not.toBe(price)
})

test('a host can change the theme, the language and each price colour separately', async () => {
  const chart = await ChartPage.open(browser, standin, { dark: true })
  const appearance = () =>
    chart.page.evaluate(() => {
      const { classList, dir, lang, style } = document.documentElement
      // Reads the properties set on the root element itself, so the colours come back as they were
      // written there.
      const colours = ['--rise-color', '--fall-color'].map((name) => style.getPropertyValue(name))
      return [classList.contains('dark'), lang, dir, ...colours]
    })
  expect(await appearance()).toEqual([true, 'en', 'ltr', '#00a480', '#e63c51'])
  // Sets the rise colour to the value that the fall colour already has. Both are then equal, which
  // shows that the page neither swaps them nor derives one from the other.
  await chart.call('updateData', JSON.stringify({ dark: 0, riseColor: '#e63c51' }))
  expect(await appearance()).toEqual([false, 'en', 'ltr', '#e63c51', '#e63c51'])
  await chart.call('updateData', JSON.stringify({ lang: 'ar', fallColor: '#00a480' }))
  expect(await appearance()).toEqual([false, 'ar', 'rtl', '#e63c51', '#00a480'])
  await expect.poll(() => chart.page.evaluate(() => window.webchart_current_lang)).toBe('ar')
  // Requires the translated market state and the translated month in the same line, so a text that
  // is translated only in part fails.
  await expect.poll(() => chart.page.locator('.variety-state').innerText()).toMatch(/أثناء التداول .*مارس/)
})

test('a browser that darkens light pages doesn’t darken the chart', async ({ onTestFinished }) => {
  // The darkening is switched on by launch flags, so this test needs a browser of its own instead
  // of the shared one.
  const darkeningBrowser = await launchBrowser('--enable-features=WebContentsForceDark', '--force-dark-mode')
  // Registered right after the launch so that the browser is closed even if a later step fails.
  onTestFinished(() => darkeningBrowser.close())
  const { page } = await ChartPage.open(
    await darkeningBrowser.newContext({ ...phoneOptions, colorScheme: null }),
    standin,
  )
  // Checks a painted pixel, because the browser darkens a page while painting it, which the
  // computed styles don't reveal.
  const screenshot = (await page.screenshot({ clip: { x: 0, y: 0, width: 1, height: 1 } })).toString('base64')
  // Lets the page decode the PNG, which spares the test an image library. The result is the red,
  // green, blue and alpha of the pixel, so opaque white gives four times 255.
  const colour = await page.evaluate(async (data) => {
    const image = new Image()
    image.src = `data:image/png;base64,${data}`
    await image.decode()
    const ctx = new OffscreenCanvas(1, 1).getContext('2d')!
    ctx.drawImage(image, 0, 0)
    return [...ctx.getImageData(0, 0, 1, 1).data]
  }, screenshot)
  expect(colour).toEqual([255, 255, 255, 255])
})

test('the user’s chart theme stays when a host updates settings, opens a symbol or reloads the page, until the dark mode changes', async () => {
  const urlOptions = { query: { fullType: '1' } }
  const chart = await ChartPage.open(browser, standin, urlOptions)
  await chart.waitForBars(500)
  const colours = () =>
    chart.page.evaluate(() => {
      const [{ _themeOption: theme, _buyPrice_line: ask }] = window.webChartPanelArray
      return [theme.type, ask.lineColor]
    })
  const updateData = (update: object) => chart.call('updateData', JSON.stringify(update))
  // Changes the panel directly, without the settings screen, so the operation has to be recorded
  // by hand before the test waits for a saved chart.
  await chart.page.evaluate(() => {
    const [panel] = window.webChartPanelArray
    panel._themeOption = window.webchart_kLine_theme_options(2)!
    panel._buyPrice_line.lineColor = '#123456'
    window.webChartRecordNewOperation()
  })
  const userColours = [2, '#123456']
  // The page is already in light mode, so `dark: 0` is no change of the mode, and the user's theme
  // must survive it.
  await updateData({ lang: 'en', dark: 0, riseColor: '#00a480' })
  expect(await colours()).toEqual(userColours)
  // The chart must be saved before the page is left, since the new page can restore only what was
  // saved.
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(1)
  await chart.openSymbol(gold)
  expect(await colours()).toEqual(userColours)
  await chart.page.goto(chartAddress(standin.address, { ...urlOptions, dark: true }))
  await chart.openSymbol(gold)
  expect(await colours()).toEqual(userColours)

  // The page was loaded in dark mode, so the same `dark: 0` now is a real change. It resets the
  // theme to type 1 but leaves the user's colour of the ask line.
  await updateData({ dark: 0 })
  expect(await colours()).toEqual([1, '#123456'])
})

test('a host can open a closed chart again, and three quick changes of a chart are saved with one request', async () => {
  const [user] = users
  const urlOptions = { user, account: user.accounts[0], query: { fullType: '1' } }
  const chart = await ChartPage.open(browser, standin, urlOptions)
  await chart.waitForBars(500)
  await chart.call('exitChart')
  expect(await chart.bars()).toEqual([])
  // The first symbol gets no time to show its bars before the second is opened, and the chart must
  // end up with the second.
  await chart.openSymbol('562512062912135168')
  await chart.openSymbol(gold)
  await chart.waitForBars(500)
  await chart.expectMarketBars(1, 1)

  const saveMethods: string[] = []
  chart.page.on(
    'request',
    (request) => request.url().includes('postUserSyncLine') && saveMethods.push(request.method()),
  )
  // Makes each change within a second of the previous one, because a save waits that long for further changes.
  for (let i = 0; i < 3; i++) {
    // The changes come at about 0, 400 and 800 ms, and each restarts the wait of a second. One
    // save is therefore due at about 1800 ms.
    await chart.toggleGrid()
    await chart.page.waitForTimeout(400)
  }
  await expect.poll(() => saveMethods).toEqual(['POST'])
  // The page must not save the chart again. Waits long enough to notice if it does.
  await chart.page.waitForTimeout(1200)
  expect(saveMethods).toEqual(['POST'])
})

test('a change right before the sign-out is saved for the user, and a stale response doesn’t restore an older version of the chart', async () => {
  const [user] = users
  const chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], query: { fullType: '1' } })
  await chart.waitForBars(500)
  standin.control.delay({ path: 'postUserSyncLine' })
  const olderSave = chart.page.waitForRequest(/postUserSyncLine/)
  await chart.toggleGrid()
  // The first save must be on its way before the next change. Otherwise both changes would be
  // combined into one request, and there would be no older response.
  await olderSave
  const newerSave = chart.page.waitForRequest(/postUserSyncLine/)
  await chart.choosePeriod('H4')
  // Both responses are still held back, so this shows that the page keeps the newer version by
  // itself.
  await expect.poll(async () => (await chart.savedCharts())[0]).toMatchObject({ period: 'H4' })
  standin.control.calm()
  for (const request of [await newerSave, await olderSave]) await request.response()
  // The stale response must not change the charts. Waits long enough to notice if it does.
  await chart.page.waitForTimeout(200)
  expect((await chart.savedCharts())[0]).toMatchObject({ period: 'H4' })

  await chart.choosePeriod('M15')
  // Waits for a save that the sign-out must not lose. The request has to carry the id of the user
  // although `logout` clears it from the store.
  const lastSave = chart.page.waitForRequest(/postUserSyncLine/)
  await chart.call('logout')
  expect(await (await lastSave).allHeaders()).toMatchObject({ uid: user.uid })
})

// In the first case the server already has the chart when an upload fails, so its older version
// could replace the change. In the second case no upload has succeeded yet, so the chart could
// vanish altogether.
test.each([
  ['a change', gold],
  ['a new chart', '5602'],
])('a reload after a failed upload doesn’t lose %s', async (changeType, symbolId) => {
  const [user] = users
  const urlOptions = { user, account: user.accounts[0], query: { fullType: '1' } }
  const chart = await ChartPage.open(browser, standin, { ...urlOptions, symbolId })
  await chart.waitForBars(500)
  const waitForSave = () => chart.page.waitForResponse(/postUserSyncLine/)
  // Is `false` for a new chart, and awaiting that waits for no response. The failure is then set
  // up before the first save of the chart has been confirmed.
  const firstSave = changeType === 'a change' && waitForSave()
  await chart.toggleGrid()
  await firstSave
  standin.control.fail({ status: 500, path: 'postUserSyncLine', times: 1 })
  const failedSave = waitForSave()
  await chart.choosePeriod('M5')
  expect((await failedSave).status()).toBe(500)
  const [newestChart] = await chart.savedCharts()

  // The list of the server has to arrive after the reload, because it's what could overwrite the
  // local version.
  const chartsResponse = chart.page.waitForResponse(/getUserSyncInfo/)
  await chart.page.reload()
  await chartsResponse
  await chart.openSymbol(symbolId)
  await chart.waitForBars(500)
  const name = Object(newestChart.record).name
  // Arrays must have equal lengths here, so this also fails if the reload leaves a second copy of
  // the chart under the same name.
  expect((await chart.savedCharts()).filter(({ record }) => Object(record).name === name)).toMatchObject([
    { period: 'M5' },
  ])
})

test('testers can show and hide a console in the page by entering codes, also on a small screen', async () => {
  const { page } = await ChartPage.open(browser, standin)
  const debugConsole = page.locator('#debug-console')
  expect(await debugConsole.isVisible()).toBe(false)
  // Enters a code in the sheet behind the quick bar. The page empties the field once it has
  // handled the code, so the helper waits for that, then closes the sheets and waits until they're
  // gone. Otherwise the next call would tap on a page that they still cover.
  const enterCode = async (code: string) => {
    await page.locator('.quick-bar .more').tap()
    await page.locator('.sheet-foot button').tap()
    const field = page.locator('.sheet .field input')
    await field.tap()
    await field.fill(code)
    await expect.poll(() => field.inputValue()).toBe('')
    await page.evaluate(() => window.eventBus.emit('closePopup'))
    await page.locator('.sheet').first().waitFor({ state: 'detached' })
  }
  const { consoleShowCode, consoleHideCode } = readSettings()
  for (const size of [
    { width: 320, height: 568 },
    { width: 390, height: 844 },
  ]) {
    await page.setViewportSize(size)
    await enterCode(consoleShowCode)
    await page.evaluate(() => console.warn('<b>late</b>', { line: 2 }))
    const text = await debugConsole.innerText()
    expect(text).toMatch(/^version:/)
    // The tags must appear as text. If the console inserted messages as HTML, `innerText` would
    // return only the word between them.
    expect(text).toContain('<b>late</b> {"line":2}')
    await enterCode(consoleHideCode)
    expect(await debugConsole.isVisible()).toBe(false)
  }
})

test('calls from a host right after the page has loaded are handled in order, even if the database doesn’t respond', async () => {
  const [{ uid, token }] = users
  const stock = JSON.stringify(standin.control.stock({ symbolId: gold, kline: 1 }))
  // The first chart is closed and the user signed out again, so only the last two calls shape the
  // result: a chart of gold in dark mode.
  const calls: [functionName: HostFunctionName, argument?: string][] = [
    ['openChart', JSON.stringify(standin.control.stock({ symbolId: '5601' }))],
    ['exitChart'],
    ['login', JSON.stringify({ uid, token })],
    ['logout'],
    ['openChart', stock],
    ['updateData', JSON.stringify({ dark: 1 })],
  ]
  const page = await browser.newPage(phoneOptions)
  // Runs before the page's own scripts, so the page never sees the real database.
  await page.addInitScript((hostCalls) => {
    // Returns a request that never fires an event, so code that waits for the database would wait
    // forever.
    IDBFactory.prototype.open = () => Object({})
    localStorage.setItem('lastChange', '1')
    // Makes all calls in one go when the page has loaded, before any response to the first of them
    // can be handled.
    window.addEventListener('load', () => {
      for (const [functionName, argument] of hostCalls) window[functionName](argument)
    })
  }, calls)
  await page.goto(chartAddress(standin.address))
  const chartState = () =>
    page.evaluate(() => {
      const { webChartPanelArray, panelPointsMap } = window
      // Takes the symbol's code from the second part of the panel's name. A panel without points
      // yields false instead of an error, so the poll goes on.
      const charts = webChartPanelArray.map(({ name }) => [name.split('_')[1], panelPointsMap[name]?.length > 400])
      return [document.documentElement.className, charts]
    })
  await expect.poll(chartState).toEqual([expect.stringContaining('dark'), [['XAUUSD', true]]])
})
