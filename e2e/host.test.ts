import { expect, test } from 'vitest'
import { chartAddress } from '../standin/host/address'
import { readSettings } from '../standin/settings'
import { users } from '../standin/users'
import { launchBrowser, phone } from './browser'
import { ChartPage, gold } from './chartPage'
import { browser, setStage, standin } from './fixtures'

setStage()

interface Session {
  uid: string | number
  acctId: string | number
  dark: number
  riseColor: string
  accountInfo: { id?: number }
}

test('a user signs in, changes accounts and leaves, and only whole and matching words count', async () => {
  const chart = await ChartPage.open(browser, standin)
  await chart.hasBars(500)
  const ticksFor: string[] = []
  chart.page.on('console', (line) => {
    const [, account] = /tick \{accountId: '?(\d*)/.exec(line.text()) ?? []
    if (account !== undefined) ticksFor.push(account)
  })
  const session = () => chart.store<Session>('main')
  const tell = (hook: string, argument?: object) => chart.call(hook, ...(argument ? [JSON.stringify(argument)] : []))
  const [{ uid, token, accounts }] = users
  const [live, demo] = accounts.map(({ id, bindId, token: orvToken }) => ({ acctId: String(id), bindId, orvToken }))
  /** The accounts whose orders are on the chart. */
  const traded = () =>
    chart.page.evaluate(() => [
      ...new Set(Object(window).chart_order_list.map(({ accountId }: { accountId: number }) => String(accountId))),
    ])

  await tell('login', { uid, token, ...live })
  await expect.poll(session).toMatchObject({ uid, acctId: live.acctId })
  await expect.poll(traded).toEqual([live.acctId])
  await tell('changeAccount', { acctId: demo.acctId, bindId: demo.bindId })
  await tell('unbindAccount', { acctId: Number(demo.acctId) })
  expect(await session()).toMatchObject({ acctId: live.acctId })
  await tell('changeAccount', demo)
  await expect.poll(session).toMatchObject({ acctId: demo.acctId })
  await expect.poll(traded).toEqual([demo.acctId])
  await tell('unbindAccount', { acctId: Number(demo.acctId) })
  expect(await session()).toMatchObject({ uid, acctId: '' })
  expect(await traded()).toEqual([])
  await tell('logout')
  expect(await session()).toMatchObject({ uid: '' })
  expect(ticksFor, 'prices are the account’s').toEqual([live.acctId, demo.acctId, '', ''])
  expect((await chart.bars()).length, 'the chart stays').toBeGreaterThanOrEqual(500)
})

test('who signs in after another user without an account has none, and sees no order of the other', async () => {
  const [user, { uid, token }] = users
  const [account] = user.accounts
  const chart = await ChartPage.open(browser, standin, { user, account })
  await standin.control.order({ accountId: account.id, symbolId: gold, orderType: 0, ticket: 0.1 })
  const orders = () => chart.page.evaluate(() => Object(window).chart_order_list.length as number)
  await expect.poll(orders).toBeGreaterThan(0)

  await chart.call('login', JSON.stringify({ uid, token }))
  expect(await chart.store('main')).toMatchObject({ uid, token, acctId: '', bindId: '', orvToken: '', accountInfo: {} })
  expect(await orders()).toBe(0)
})

test('a symbol opens though the account changes meanwhile, and stays away once the host has left it', async () => {
  const [{ uid, token, accounts }] = users
  const [{ id, bindId, token: orvToken }] = accounts
  standin.control.delay({ path: 'trade/symbol' })
  const chart = await ChartPage.open(browser, standin)
  await chart.call('login', JSON.stringify({ uid, token, acctId: String(id), bindId, orvToken }))
  standin.control.calm()
  await chart.hasBars(500)

  standin.control.delay({ path: 'trade/symbol' })
  const asked = chart.page.waitForRequest(/trade\/symbol/)
  await chart.openSymbol('562512062912135168')
  const request = await asked
  await chart.call('exitChart')
  standin.control.calm()
  await request.response()
  // Long enough for a symbol to open.
  await chart.page.waitForTimeout(200)
  expect(await chart.store('variety')).toMatchObject({ stock: {} })
  expect(Object.keys((await chart.store<{ stock: object }>('variety')).stock)).toEqual([])
  expect(await chart.bars()).toEqual([])
})

test('what a host gets wrong is refused with a word in the log, and the chart stays', async () => {
  const chart = await ChartPage.open(browser, standin, { more: { fullType: '7' } })
  await chart.hasBars(500)
  const refused: string[] = []
  chart.page.on('console', (line) => {
    const [, hook] = /^(\w+) was refused/.exec(line.text()) ?? []
    if (hook) refused.push(hook)
  })
  const mistakes = [
    ['openChart', 'null'],
    ['openChart', '{"symbolId":{}}'],
    ['login', 'null'],
    ['login', '{"uid":[1],"token":"x"}'],
    ['changeAccount', '7'],
    ['unbindAccount', '[]'],
    ['updateData', '{'],
    ['modifyOptional', 'null'],
  ]
  for (const [hook, words] of mistakes) await chart.call(hook, words)
  expect(refused).toEqual(mistakes.map(([hook]) => hook))
  await chart.call('chartFullScreen', '{}')
  const height = () => chart.page.evaluate(() => document.querySelector('#web-chart-container')?.clientHeight)
  expect(await height()).toBeGreaterThan(200)
  expect((await chart.bars()).length).toBeGreaterThanOrEqual(500)

  const numbers = { symbolId: Number(gold), symbolCode: 600519 }
  await chart.call('openChart', JSON.stringify({ ...standin.control.stock({ symbolId: gold }), ...numbers }))
  await chart.hasBars(500)
  await chart.call('modifyOptional', JSON.stringify({ symbolId: Number(gold), selected: 1 }))
  expect(await chart.store('variety')).toMatchObject({ stock: { selected: 1 } })
  const [, , , , price] = (await chart.bars())[0]
  await expect.poll(async () => (await chart.bars())[0][4]).not.toBe(price)
})

test('the look follows the host, whichever part of it changes', async () => {
  const chart = await ChartPage.open(browser, standin, { dark: true })
  const look = () =>
    chart.page.evaluate(() => {
      const { classList, dir, lang, style } = document.documentElement
      const colours = ['--rise-color', '--fall-color'].map((name) => style.getPropertyValue(name))
      return [classList.contains('dark'), lang, dir, ...colours]
    })
  expect(await look()).toEqual([true, 'en', 'ltr', '#00a480', '#e63c51'])
  await chart.call('updateData', JSON.stringify({ dark: 0, riseColor: '#e63c51' }))
  expect(await look()).toEqual([false, 'en', 'ltr', '#e63c51', '#e63c51'])
  await chart.call('updateData', JSON.stringify({ lang: 'ar', fallColor: '#00a480' }))
  expect(await look()).toEqual([false, 'ar', 'rtl', '#e63c51', '#00a480'])
  await expect.poll(() => chart.page.evaluate(() => Object(window).webchart_current_lang)).toBe('ar')
  await expect.poll(() => chart.page.locator('.variety-state').innerText()).toMatch(/أثناء التداول .*مارس/)
})

test('a phone that paints light pages dark leaves the chart as it is', async ({ onTestFinished }) => {
  const darkening = await launchBrowser('--enable-features=WebContentsForceDark', '--force-dark-mode')
  onTestFinished(() => darkening.close())
  const { page } = await ChartPage.open(await darkening.newContext({ ...phone, colorScheme: null }), standin)
  const shot = (await page.screenshot({ clip: { x: 0, y: 0, width: 1, height: 1 } })).toString('base64')
  const colour = await page.evaluate(async (data) => {
    const picture = new Image()
    picture.src = `data:image/png;base64,${data}`
    await picture.decode()
    const ctx = new OffscreenCanvas(1, 1).getContext('2d')!
    ctx.drawImage(picture, 0, 0)
    return [...ctx.getImageData(0, 0, 1, 1).data]
  }, shot)
  expect(colour).toEqual([255, 255, 255, 255])
})

test('a trader’s colours outlive what a host tells, opens and starts anew, until it switches between light and dark', async () => {
  const look = { more: { fullType: '1' } }
  const chart = await ChartPage.open(browser, standin, look)
  await chart.hasBars(500)
  const colours = () =>
    chart.page.evaluate(() => {
      const [{ _themeOption: theme, _buyPrice_line: ask }] = Object(window).webChartPanelArray
      return [theme.type, ask.lineColor]
    })
  const tell = (update: object) => chart.call('updateData', JSON.stringify(update))
  await chart.page.evaluate(() => {
    const engine = Object(window)
    const [panel] = engine.webChartPanelArray
    panel._themeOption = engine.webchart_kLine_theme_options(2)
    panel._buyPrice_line.lineColor = '#123456'
    engine.webChartRecordNewOperation()
  })
  const own = [2, '#123456']
  await tell({ lang: 'en', dark: 0, riseColor: '#00a480' })
  expect(await colours()).toEqual(own)
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(1)
  await chart.openSymbol(gold)
  expect(await colours()).toEqual(own)
  await chart.page.goto(chartAddress(standin.address, { ...look, dark: true }))
  await chart.openSymbol(gold)
  expect(await colours()).toEqual(own)

  await tell({ dark: 0 })
  expect(await colours()).toEqual([1, '#123456'])
})

test('the chart is left and opened again, and three changes in a row are saved once', async () => {
  const [user] = users
  const visit = { user, account: user.accounts[0], more: { fullType: '1' } }
  const chart = await ChartPage.open(browser, standin, visit)
  await chart.hasBars(500)
  await chart.call('exitChart')
  expect(await chart.bars()).toEqual([])
  await chart.openSymbol('562512062912135168')
  await chart.openSymbol(gold)
  await chart.hasBars(500)
  await chart.expectMarketBars(1, 1)

  const saves: string[] = []
  chart.page.on('request', (request) => request.url().includes('postUserSyncLine') && saves.push(request.method()))
  // Each within the second that a save waits for further changes.
  for (let i = 0; i < 3; i++) {
    await chart.switchGrid()
    await chart.page.waitForTimeout(400)
  }
  await expect.poll(() => saves).toEqual(['POST'])
  // A second save would come within that time.
  await chart.page.waitForTimeout(1200)
  expect(saves).toEqual(['POST'])
})

test('a change right before the sign-out is saved as the user’s, and a slow answer brings no older chart back', async () => {
  const [user] = users
  const chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], more: { fullType: '1' } })
  await chart.hasBars(500)
  standin.control.delay({ path: 'postUserSyncLine' })
  const older = chart.page.waitForRequest(/postUserSyncLine/)
  await chart.switchGrid()
  await older
  const newer = chart.page.waitForRequest(/postUserSyncLine/)
  await chart.choosePeriod('H4')
  await expect.poll(async () => (await chart.savedCharts())[0]).toMatchObject({ period: 'H4' })
  standin.control.calm()
  for (const request of [await newer, await older]) await request.response()
  // Long enough for an answer to change the charts.
  await chart.page.waitForTimeout(200)
  expect((await chart.savedCharts())[0]).toMatchObject({ period: 'H4' })

  await chart.choosePeriod('M15')
  const lastSave = chart.page.waitForRequest(/postUserSyncLine/)
  await chart.call('logout')
  expect(await (await lastSave).allHeaders()).toMatchObject({ uid: user.uid })
})

test.each([
  ['a change', gold],
  ['a new chart', '5602'],
])('%s that never arrived at the server outlives a reload', async (what, symbolId) => {
  const [user] = users
  const look = { user, account: user.accounts[0], more: { fullType: '1' } }
  const chart = await ChartPage.open(browser, standin, { ...look, symbolId })
  await chart.hasBars(500)
  const saved = () => chart.page.waitForResponse(/postUserSyncLine/)
  const arrived = what === 'a change' && saved()
  await chart.switchGrid()
  await arrived
  standin.control.fail({ status: 500, path: 'postUserSyncLine', times: 1 })
  const lost = saved()
  await chart.choosePeriod('M5')
  expect((await lost).status()).toBe(500)
  const [newest] = await chart.savedCharts()

  const answered = chart.page.waitForResponse(/getUserSyncInfo/)
  await chart.page.reload()
  await answered
  await chart.openSymbol(symbolId)
  await chart.hasBars(500)
  const name = Object(newest.record).name
  expect((await chart.savedCharts()).filter(({ record }) => Object(record).name === name)).toMatchObject([
    { period: 'M5' },
  ])
})

test('testers see the console on the phone when they ask for it, and reach the field that hides it', async () => {
  const { page } = await ChartPage.open(browser, standin)
  const shown = page.locator('#debug-console')
  expect(await shown.isVisible()).toBe(false)
  const type = async (code: string) => {
    await page.locator('.quick-bar .more').tap()
    await page.locator('.sheet-foot button').tap()
    const field = page.locator('.sheet .field input')
    await field.tap()
    await field.fill(code)
    await expect.poll(() => field.inputValue()).toBe('')
    await page.evaluate(() => Object(window).eventBus.emit('closePopup'))
    await page.locator('.sheet').first().waitFor({ state: 'detached' })
  }
  const { consoleShowCode, consoleHideCode } = readSettings()
  for (const size of [
    { width: 320, height: 568 },
    { width: 390, height: 844 },
  ]) {
    await page.setViewportSize(size)
    await type(consoleShowCode)
    await page.evaluate(() => console.warn('<b>late</b>', { line: 2 }))
    const text = await shown.innerText()
    expect(text).toMatch(/^version:/)
    expect(text).toContain('<b>late</b> {"line":2}')
    await type(consoleHideCode)
    expect(await shown.isVisible()).toBe(false)
  }
})

test('what a host says as soon as the page has loaded is done in its order, also when the database is silent', async () => {
  const [{ uid, token }] = users
  const stock = JSON.stringify(standin.control.stock({ symbolId: gold, kline: 1 }))
  const calls: [hook: string, argument?: string][] = [
    ['openChart', JSON.stringify(standin.control.stock({ symbolId: '5601' }))],
    ['exitChart'],
    ['login', JSON.stringify({ uid, token })],
    ['logout'],
    ['openChart', stock],
    ['updateData', JSON.stringify({ dark: 1 })],
  ]
  const page = await browser.newPage(phone)
  await page.addInitScript((said) => {
    IDBFactory.prototype.open = () => Object({})
    localStorage.setItem('lastChange', '1')
    window.addEventListener('load', () => {
      for (const [hook, argument] of said) Object(window)[hook](argument)
    })
  }, calls)
  await page.goto(chartAddress(standin.address))
  const shown = () =>
    page.evaluate(() => {
      const { webChartPanelArray, panelPointsMap } = Object(window)
      const charts = webChartPanelArray.map(({ name }: { name: string }) => [
        name.split('_')[1],
        panelPointsMap[name]?.length > 400,
      ])
      return [document.documentElement.className, charts]
    })
  await expect.poll(shown).toEqual([expect.stringContaining('dark'), [['XAUUSD', true]]])
})
