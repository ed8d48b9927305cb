/** What a trader does with whole charts: finds a symbol, goes on with a saved chart, lays a template over it, passes it on. */
import { beforeEach, expect, test } from 'vitest'
import { call, trader } from '../standin/testing'
import { users } from '../standin/users'
import { phone } from './browser'
import { ChartPage, gold, takeTool } from './chartPage'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

const euro = '5601'

let chart: ChartPage
let hand: Hand

setStage()
beforeEach(async () => {
  const [user] = users
  chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], more: { fullType: '1' } })
  hand = await Hand.on(chart.page)
  await chart.hasBars()
})

const tap = (selector: string, hasText?: string) => chart.page.locator(selector, { hasText }).first().tap()

async function openFeature(name: string): Promise<void> {
  await chart.page.getByLabel('More').tap()
  await tap('.sheet .key', name)
}

/** A horizontal line, for which one tap is enough. */
async function drawLine(y: number): Promise<void> {
  await takeTool(chart.page, 6)
  await hand.tap({ x: 150, y })
}

/** The symbol on the chart, and how many lines lie on it. */
const shown = () =>
  chart.page.evaluate(() => {
    const { _drawObjArray, webChartPanelArray } = Object(window)
    return [
      webChartPanelArray[0].stock.symbolId,
      _drawObjArray.filter(({ type }: { type: number }) => type === 6).length,
    ]
  })

test('another symbol is found by a part of its name, and takes over the chart with its line', async () => {
  await drawLine(300)
  await tap('.full-toolbar .symbol')
  await tap('.sheet .tabs button', 'Forex')
  const field = chart.page.locator('.sheet input')
  const corrections = ['autocapitalize', 'autocorrect', 'spellcheck'].map((name) => field.getAttribute(name))
  expect(await Promise.all(corrections), 'no phone makes a word of "xau"').toEqual(['off', 'off', 'false'])
  await field.fill('euro')
  await field.press('Enter')
  await expect.poll(() => chart.page.locator('.sheet .found').count()).toBe(1)
  await tap('.sheet .found b')
  await expect.poll(shown).toEqual([euro, 1])
  await chart.hasBars()
  await chart.expectMarketBars(1, 1, euro)
})

test('a saved chart opens as it was, also right after a change of the chart before, and can be deleted', async () => {
  await drawLine(300)
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(1)
  await chart.openSymbol(euro)
  await chart.hasBars()
  await drawLine(250)
  await drawLine(450)
  await tap('.full-toolbar .symbol')
  await chart.page.locator('.sheet .found', { hasText: 'XAU-USD' }).getByText('Open').tap()
  await expect.poll(shown).toEqual([gold, 1])
  await chart.hasBars()
  await chart.expectMarketBars(1, 1)

  await tap('.full-toolbar .symbol')
  const saved = chart.page.locator('.sheet .found', { has: chart.page.getByText('Open', { exact: true }) })
  expect(await saved.locator('b').allTextContents()).toEqual(['EUR-USD, H1', 'XAU-USD, H1'])
  await saved.last().getByLabel('Delete').tap()
  await tap('.van-dialog__confirm')
  await expect.poll(() => saved.count()).toBe(1)
  await saved.getByText('Open').tap()
  await expect.poll(shown).toEqual([euro, 2])
})

test('a saved chart shows the time that is chosen while it opens', async () => {
  await drawLine(300)
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(1)
  await chart.openSymbol(euro)
  await chart.isLoaded()
  standin.control.delay({ path: '/trade/symbol' })
  await tap('.full-toolbar .symbol')
  await chart.page.locator('.sheet .found', { hasText: 'XAU-USD' }).getByText('Open').tap()
  await expect.poll(shown).toEqual([gold, 1])
  const time = standin.clock.now() - 30 * 86_400_000
  await chart.emit('kLineJump', time)
  standin.control.calm()
  await chart.isLoaded()
  await expect.poll(async () => Math.abs((await chart.middleTime()) - time)).toBeLessThan(3 * 86_400_000)
})

test('a chart whose lines know only the number of their symbol is called by its code once the service tells it', async () => {
  const [yen, bitcoin, unsupported] = ['5602', '5701', '5903']
  const older = [
    { left: euro, drawn: [yen] },
    { left: euro, drawn: [euro, bitcoin] },
    { left: euro, drawn: [unsupported] },
    { left: unsupported, drawn: [unsupported] },
  ].map(({ left, drawn }, i) => ({
    name: `older ${i}`,
    panelInfo: { period: 'H1', stock: { symbolId: left, symbolCode: left === euro ? 'EURUSD' : '' } },
    drawList: drawn.map((symbolId) => ({ name: `${i} ${symbolId}`, type: 6, symbolId, points: [] })),
    updateTime: 10 - i,
  }))
  const { page } = chart
  await call(standin, trader, 'POST /quotes/syncLine/v2/postUserSyncLine', { overwrite: 0, userSyncLineList: older })
  await page.reload()
  await chart.openSymbol(gold)
  await chart.hasBars()
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(older.length)

  const asked: (string | null)[] = []
  page.on('request', (request) => {
    const { pathname, searchParams } = new URL(request.url())
    if (pathname.endsWith('/trade/symbol')) asked.push(searchParams.get('symbolId'))
  })
  const openList = () => tap('.full-toolbar .symbol')
  const names = () => page.locator('.sheet .found b').allTextContents()
  standin.control.delay({ path: '/trade/symbol' })
  await openList()
  const before = ['XAU-USD, H1', 'EURUSD, H1', 'EURUSD, H1', 'EURUSD, H1', '--, H1']
  await expect.poll(names).toEqual(before)
  await page.locator('.sheet').getByLabel('Delete').last().tap()
  expect(await page.locator('.van-dialog__message').textContent()).toContain('"--, H1"')
  await tap('.van-dialog__cancel')
  // An answer that is lost comes with the next question.
  await page.route(/trade\/symbol.*5602/, (route) => route.abort(), { times: 1 })
  await chart.call('getHasDialog')
  await page.locator('.sheet').waitFor({ state: 'hidden' })
  standin.control.calm()
  asked.length = 0

  await openList()
  const after = ['XAU-USD, H1', 'USD-JPY, H1', 'EURUSD, BTC-USD, H1', 'EURUSD, H1', '--, H1']
  await expect.poll(names).toEqual(after)
  expect(asked.sort()).toEqual([yen, yen, bitcoin, unsupported])
  await page.locator('.sheet input').fill('jpy')
  await expect.poll(names).toEqual(['USD-JPY, H1'])
  await page.locator('.sheet .found').getByText('Open', { exact: true }).tap()
  await expect.poll(shown).toEqual([yen, 1])
  await chart.isLoaded()
  await chart.expectMarketBars(1, 1, yen)
})

test('each user has charts of their own, and what a guest draws goes along with who signs in next', async () => {
  const [mira, jonas] = users
  const sent = new Map<string, Set<string>>()
  chart.page.on('request', async (request) => {
    if (!request.url().includes('postUserSyncLine')) return
    const { uid } = await request.allHeaders()
    const names = request.postDataJSON().userSyncLineList.map(({ name }: { name: string }) => name)
    sent.set(uid, new Set([...(sent.get(uid) ?? []), ...names]))
  })
  const signIn = ({ uid, token }: (typeof users)[number]) => chart.call('login', JSON.stringify({ uid, token }))
  const saved = async () => (await chart.savedCharts()).length
  const chartsSent = () => [mira, jonas].map(({ uid }) => sent.get(uid)?.size)

  await drawLine(300)
  // The save still waits.
  await signIn(jonas)
  await expect.poll(shown).toEqual([gold, 0])
  await chart.hasBars()
  expect(await saved()).toBe(0)
  await drawLine(250)
  await drawLine(450)
  await expect.poll(saved).toBe(1)

  // Behind a replay waits the user's chart.
  await chart.askScreen('toReplay')
  await expect.poll(() => chart.store('replay')).toMatchObject({ replayState: 1 })
  await chart.call('logout')
  await expect.poll(shown).toEqual([gold, 0])
  await chart.hasBars()
  await chart.openSymbol(euro)
  await chart.hasBars()
  await drawLine(200)
  await signIn(mira)
  await expect.poll(saved).toBe(2)
  expect(await shown()).toEqual([euro, 1])
  await chart.openSymbol(gold)
  await expect.poll(shown).toEqual([gold, 1])
  // Hers go up a moment after the sign-in; once somebody else has the page, only when she is back.
  await expect.poll(() => chartsSent()[0]).toBe(2)
  await signIn(jonas)
  await expect.poll(shown).toEqual([gold, 2])
  expect(await saved()).toBe(1)
  await expect.poll(chartsSent).toEqual([2, 1])
})

test('nobody gets back what the user before has deleted, nor keeps what that one had no room for', async () => {
  const [mira, jonas] = users
  await drawLine(300)
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(1)
  await hand.tap({ x: 150, y: 300 })
  await chart.page.getByLabel('Delete').tap()
  await chart.call('logout')
  await chart.page.evaluate(() => {
    const { webchart_history_center, webChartPanelArray } = Object(window)
    webchart_history_center.cancel(webChartPanelArray[0].name)
  })
  expect(await shown()).toEqual([gold, 0])

  const userSyncLineList = Array.from({ length: 100 }, (_, i) => ({
    name: `${i}`,
    panelInfo: { stock: { symbolId: gold } },
    drawList: [],
  }))
  await call(standin, { user: jonas }, 'POST /quotes/syncLine/v2/postUserSyncLine', { overwrite: 1, userSyncLineList })
  const signIn = ({ uid, token }: (typeof users)[number]) => chart.call('login', JSON.stringify({ uid, token }))
  await signIn(jonas)
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(100)
  await chart.call('chartFullScreen', '{"fullType":0}')
  await chart.openSymbol(euro)
  await chart.hasBars()
  await drawLine(350)
  await expect.poll(shown).toEqual([euro, 1])
  await signIn(mira)
  await expect.poll(shown).toEqual([euro, 0])
  const left = async () =>
    (await chart.savedCharts()).map(({ symbolId, record }) => [symbolId, Object(record).drawList])
  await expect.poll(left).toEqual([[gold, []]])
})

test('two pages of the app share a user’s charts, and each follows what is done on the other', async () => {
  const app = await browser.newContext(phone)
  const openPage = () => ChartPage.open(app, standin, { more: { fullType: '1' } })
  const [first, second] = [await openPage(), await openPage()]
  const periodOf = async (page: ChartPage) => (await page.store<{ currentPeriod: object }>('chart')).currentPeriod
  await first.switchGrid()
  await expect.poll(async () => (await second.savedCharts()).length).toBe(1)
  await second.openSymbol(gold)
  for (const [page, other, name] of [
    [second, first, 'M5'],
    [first, second, 'H4'],
  ] as const) {
    await page.choosePeriod(name)
    await expect.poll(() => periodOf(other)).toMatchObject({ name })
  }
  expect(await first.savedCharts()).toMatchObject([{ period: 'H4' }])
})

test('charts that the local storage has no room for move on, and are there after a reload', async () => {
  await chart.close()
  const app = await browser.newContext(phone)
  chart = await ChartPage.open(app, standin)
  const many = ['a', 'b', 'c'].map((name) => ({ name, panelInfo: {}, updateTime: 1, source: 'x'.repeat(700_000) }))
  const reload = async () => {
    await chart.page.reload()
    await expect.poll(async () => (await chart.store<{ panelList: object[] }>('chart')).panelList.length).toBe(3)
  }
  const near = () => chart.page.evaluate(() => localStorage.localChartList.length)
  await chart.page.evaluate((list) => localStorage.setItem('localChartList', list), JSON.stringify(many))
  await reload()
  await expect.poll(near).toBeLessThan(1_500_000)
  await reload()
})

/**
 * The indicators and lines on the chart: where each lies, counted from the top. Of an indicator also, whose prices scale it; of a
 * line, whether it shows on this symbol.
 */
const layout = () =>
  chart.page.evaluate(() => {
    const { _drawObjArray, isIndexType, webChartPanelArray } = Object(window)
    const [main] = webChartPanelArray
    const placeOf = (name: string) => webChartPanelArray.findIndex((panel: { name: string }) => panel.name === name)
    return _drawObjArray
      .filter((obj: { type: number }) => obj.type === 6 || (isIndexType(obj) && obj.type !== 404))
      .map(({ type, belong, draw_where, y_control, symbolId }: Record<string, string | number>) =>
        Number(type) === 6
          ? `line ${placeOf(String(belong))} ${symbolId === main.stock.symbolId}`
          : `${type} ${placeOf(String(draw_where))} ${placeOf(String(y_control))}`,
      )
      .sort()
  })
const [average, macd] = [208, 307]

test('a template brings indicators and lines to another symbol, in one step that can be undone', async () => {
  await chart.addIndicators(average, macd)
  const below = await chart.page.evaluate(() => Object(window).webChartPanelArray[1].y)
  await drawLine(200)
  await drawLine(below + 40)
  const drawn = ['208 0 0', '307 1 1', 'line 0 true', 'line 1 true']
  expect(await layout()).toEqual(drawn)

  const openTemplates = () => openFeature('Templates')
  await openTemplates()
  await tap('.sheet-foot button', 'Save as Template')
  await chart.page.locator('.sheet textarea').fill(' <b>Swing</b> ')
  await chart.page.getByText('Done').tap()
  await expect.poll(() => chart.page.locator('.sheet .entry b').first().textContent()).toBe('<b>Swing</b>')
  const openSheets = () => chart.page.locator('.sheet').count()
  await expect.poll(openSheets).toBe(1)
  await chart.page.locator('.sheet').getByLabel('Close').tap()
  await expect.poll(openSheets).toBe(0)

  await chart.openSymbol(euro)
  await chart.hasBars()
  await drawLine(400)
  const before = await layout()
  expect(before).toEqual(['line 0 true'])
  await openTemplates()
  await tap('.sheet .entry', 'Swing')
  await expect.poll(layout).toEqual(drawn)
  const step = (name: string) =>
    chart.page.evaluate((call) => {
      const { webchart_history_center, webChartPanelArray } = Object(window)
      webchart_history_center[call](webChartPanelArray[0].name)
    }, name)
  await step('cancel')
  expect(await layout()).toEqual(before)
  await step('redo')
  expect(await layout()).toEqual(drawn)

  await openTemplates()
  await chart.page.locator('.sheet .entry', { hasText: 'Swing' }).getByLabel('Delete').tap()
  expect(await chart.page.locator('.van-dialog__message').textContent()).toContain('"<b>Swing</b>"')
  await tap('.van-dialog__confirm')
  await expect.poll(() => chart.page.locator('.sheet .entry', { hasText: 'Swing' }).count()).toBe(0)

  const barWidth = () => chart.page.evaluate(() => Object(window).webChartPanelArray[0].wItem)
  const width = await barWidth()
  await tap('.sheet .entry button', 'Trend')
  await expect.poll(layout).toEqual(['203 0 0', '208 0 0', '307 1 1'])
  expect(await barWidth()).toBe(width)
})

test('a chart is shared under a link of its own, with a preview, and saved as a picture', async () => {
  await chart.page.evaluate(() => {
    Object.assign(window, { native: { saveImage: (json: string) => Object.assign(window, { saved: json }) } })
  })
  await openFeature('Share Chart')
  const copy = chart.page.getByRole('button', { name: 'Copy the Link' })
  expect(await copy.isDisabled()).toBe(true)
  await chart.page.getByRole('switch', { name: 'Share Chart' }).tap()
  await expect.poll(() => copy.isDisabled()).toBe(false)
  const link = (await chart.page.locator('.sheet .link').textContent())!
  const [{ shareId }] = (await chart.savedCharts()).map(({ record }) => record)
  expect(link).toContain(`/en/traders/chart/${users[0].uid}?sid=${shareId}`)
  const preview = chart.page.waitForRequest((request) => request.url().includes('postImgUrlByShareId'))
  await chart.page.context().grantPermissions(['clipboard-read'])
  // Where the system refuses, the sheet stays with the link.
  await chart.page.evaluate(() => Object.assign(document, { execCommand: () => false }))
  await copy.tap()
  await chart.page.evaluate(() => Reflect.deleteProperty(document, 'execCommand'))
  await copy.tap()
  expect(await chart.page.evaluate(() => navigator.clipboard.readText())).toBe(link)
  expect((await preview).postDataJSON()).toMatchObject({ shareId, imgUrl: expect.stringContaining('.png') })

  await openFeature('Screenshot')
  await chart.page.waitForFunction(() => 'saved' in window)
  const size = await chart.page.evaluate(async () => {
    const picture = new Image()
    picture.src = JSON.parse(Object(window).saved).base64
    await picture.decode()
    return [picture.width, picture.height]
  })
  const { width, height } = (await chart.page.locator('#chartDetail').boundingBox())!
  expect(size[0]).toBe(390 * 3)
  expect(size[1]).toBeCloseTo((112 + 48 + (350 / width) * height + 20) * 3, -1)
})
