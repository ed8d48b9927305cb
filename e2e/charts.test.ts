/**
 * Tests what users do with whole charts: change the symbol, open a saved chart, apply a template, and share a chart.
 */
import { beforeEach, expect, test } from 'vitest'
import { call, signedInUser } from '../standin/testing'
import { users } from '../standin/users'
import { phoneOptions } from './browser'
import { activateTool, ChartPage, gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

/**
 * `saved` is missing until the test of the screenshot has received an image, which the type
 * doesn't show.
 */
declare const window: ChartWindow & { saved: string }

/**
 * Symbol id of EUR-USD.
 */
const euro = '5601'

let chart: ChartPage
let touch: TouchInput

// Stands before the hook below, which needs `browser` and `standin`.
setUpFixtures()
// Each test starts with gold in bars of one hour, with the first user signed in. `touch` belongs
// to this page, so a test that opens another page can't use it there.
beforeEach(async () => {
  const [user] = users
  chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], query: { fullType: '1' } })
  touch = await TouchInput.create(chart.page)
  await chart.waitForBars()
})

/**
 * Taps the first match. `hasText` finds a part of the text in any case, so a short text may match
 * more elements than intended.
 */
const tap = (selector: string, hasText?: string) => chart.page.locator(selector, { hasText }).first().tap()

async function openFeature(name: string): Promise<void> {
  await chart.page.getByLabel('More').tap()
  await tap('.sheet .key', name)
}

/** Draws a horizontal line with a tap. */
async function drawLine(y: number): Promise<void> {
  // Tool 6 draws a horizontal line, which needs a single tap. `y` decides on which panel the line
  // lies.
  await activateTool(chart.page, 6)
  await touch.tap({ x: 150, y })
}

/** Returns the symbol of the chart, and the number of its horizontal lines. */
const symbolAndLineCount = () =>
  chart.page.evaluate(() => {
    // The array also holds indicators, so the lines are picked by their type.
    const { _drawObjArray, webChartPanelArray } = window
    return [webChartPanelArray[0].stock?.symbolId, _drawObjArray.filter(({ type }) => type === 6).length]
  })

test('a symbol that is found by a part of its name opens on the current chart, which keeps its drawings', async () => {
  await drawLine(300)
  await tap('.full-toolbar .symbol')
  await tap('.sheet .tabs button', 'Forex')
  const searchField = chart.page.locator('.sheet input')
  const correctionSettings = ['autocapitalize', 'autocorrect', 'spellcheck'].map((name) =>
    searchField.getAttribute(name),
  )
  // The values are strings because they are read as attributes, not as properties.
  expect(await Promise.all(correctionSettings), 'phones don’t correct "xau"').toEqual(['off', 'off', 'false'])
  await searchField.fill('euro')
  await searchField.press('Enter')
  // Waits until the search has narrowed the list to one entry. Before that, the tap below could
  // hit another symbol.
  await expect.poll(() => chart.page.locator('.sheet .found').count()).toBe(1)
  await tap('.sheet .found b')
  // The count of 1 shows that the line stayed when the symbol changed.
  await expect.poll(symbolAndLineCount).toEqual([euro, 1])
  await chart.waitForBars()
  await chart.expectMarketBars(1, 1, euro)
})

test('the user can open a saved chart right after drawing on another chart, and can delete a saved chart', async () => {
  await drawLine(300)
  // Waits for the chart of gold to be saved, because it is opened from the list later.
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(1)
  await chart.openSymbol(euro)
  await chart.waitForBars()
  // Two lines here and one on gold make the charts distinguishable by their line count.
  await drawLine(250)
  await drawLine(450)
  // Follows the drawing without a wait for saving, so the page itself must keep the lines of the
  // euro before it switches.
  await tap('.full-toolbar .symbol')
  await chart.page.locator('.sheet .found', { hasText: 'XAU-USD' }).getByText('Open').tap()
  await expect.poll(symbolAndLineCount).toEqual([gold, 1])
  await chart.waitForBars()
  await chart.expectMarketBars(1, 1)

  await tap('.full-toolbar .symbol')
  // Entries for saved charts are recognised by their Open button. The exact match keeps out
  // entries that merely contain this word.
  const savedEntries = chart.page.locator('.sheet .found', { has: chart.page.getByText('Open', { exact: true }) })
  // The chart that was changed last comes first, so `last()` below is gold.
  expect(await savedEntries.locator('b').allTextContents()).toEqual(['EUR-USD, H1', 'XAU-USD, H1'])
  await savedEntries.last().getByLabel('Delete').tap()
  await tap('.van-dialog__confirm')
  await expect.poll(() => savedEntries.count()).toBe(1)
  await savedEntries.getByText('Open').tap()
  // Both lines drawn just before the switch are back.
  await expect.poll(symbolAndLineCount).toEqual([euro, 2])
})

test('a saved chart shows the date that the user chooses while the chart opens', async () => {
  await drawLine(300)
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(1)
  await chart.openSymbol(euro)
  await chart.waitUntilLoaded()
  // Holds back the details of the symbol, so that the chart is still opening when the date is
  // chosen. `calm` below releases them.
  standin.control.delay({ path: '/trade/symbol' })
  await tap('.full-toolbar .symbol')
  await chart.page.locator('.sheet .found', { hasText: 'XAU-USD' }).getByText('Open').tap()
  await expect.poll(symbolAndLineCount).toEqual([gold, 1])
  const date = standin.clock.now() - 30 * 86_400_000
  // The jump must survive the rest of the opening, which would otherwise end at the newest bars.
  await chart.emit('kLineJump', date)
  standin.control.calm()
  await chart.waitUntilLoaded()
  // The newest bars lie about 30 days after the date, so they can't pass with a tolerance of three
  // days.
  await expect.poll(async () => Math.abs((await chart.middleTime()) - date)).toBeLessThan(3 * 86_400_000)
})

test('the chart list shows the code of a symbol, such as USD-JPY, once the trading service has returned it', async () => {
  const [yen, bitcoin, unsupported] = ['5602', '5701', '5903']
  // `currentId` is the symbol that was open when the chart was saved, and `drawnIds` are the
  // symbols of its lines. The two may differ, as in the first chart, which was saved on the euro
  // with a line for the yen. `updateTime` falls from 10 to 7, which keeps the list in this order.
  const chartsWithoutCodes = [
    { currentId: euro, drawnIds: [yen] },
    { currentId: euro, drawnIds: [euro, bitcoin] },
    { currentId: euro, drawnIds: [unsupported] },
    { currentId: unsupported, drawnIds: [unsupported] },
  ].map(({ currentId, drawnIds }, i) => ({
    name: `older ${i}`,
    panelInfo: { period: 'H1', stock: { symbolId: currentId, symbolCode: currentId === euro ? 'EURUSD' : '' } },
    drawList: drawnIds.map((symbolId) => ({ name: `${i} ${symbolId}`, type: 6, symbolId, points: [] })),
    updateTime: 10 - i,
  }))
  const { page } = chart
  // Writes to the service directly, so the page learns of these charts when it reloads.
  await call(standin, signedInUser, 'POST /quotes/syncLine/v2/postUserSyncLine', {
    overwrite: 0,
    userSyncLineList: chartsWithoutCodes,
  })
  await page.reload()
  // After a reload, the page waits for the host to open a symbol again.
  await chart.openSymbol(gold)
  await chart.waitForBars()
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(chartsWithoutCodes.length)

  const requestedIds: (string | null)[] = []
  page.on('request', (request) => {
    const { pathname, searchParams } = new URL(request.url())
    if (pathname.endsWith('/trade/symbol')) requestedIds.push(searchParams.get('symbolId'))
  })
  const openList = () => tap('.full-toolbar .symbol')
  const chartTitles = () => page.locator('.sheet .found b').allTextContents()
  standin.control.delay({ path: '/trade/symbol' })
  await openList()
  // The first title is the open chart, and the others are the saved ones. While the codes are on
  // their way, a title uses the saved code, or `--` if there is none.
  const titlesBefore = ['XAU-USD, H1', 'EURUSD, H1', 'EURUSD, H1', 'EURUSD, H1', '--, H1']
  await expect.poll(chartTitles).toEqual(titlesBefore)
  // The dialog must name the chart by the title in the list, even without a code. The deletion is
  // cancelled, because the chart is needed below.
  await page.locator('.sheet').getByLabel('Delete').last().tap()
  expect(await page.locator('.van-dialog__message').textContent()).toContain('"--, H1"')
  await tap('.van-dialog__cancel')
  // Fails the first request for the yen, so that the page has to repeat it.
  await page.route(/trade\/symbol.*5602/, (route) => route.abort(), { times: 1 })
  // This call from the host also closes the open sheet, which the next line waits for.
  await chart.call('getHasDialog')
  await page.locator('.sheet').waitFor({ state: 'hidden' })
  standin.control.calm()
  // Empties the array in place, because the listener adds to this same array. From here, it
  // records the requests of the second opening.
  requestedIds.length = 0

  await openList()
  // A title now lists the symbols of the lines instead of the current symbol. The second chart has
  // lines for the euro and bitcoin, so it becomes `EURUSD, BTC-USD`. An id for which the service
  // has no code leaves the saved title, as in the last two.
  const titlesAfter = ['XAU-USD, H1', 'USD-JPY, H1', 'EURUSD, BTC-USD, H1', 'EURUSD, H1', '--, H1']
  await expect.poll(chartTitles).toEqual(titlesAfter)
  // The yen appears twice because its first request was aborted. The euro is missing because its
  // code was saved with the charts, and the unsupported id is asked for once although two charts
  // use it.
  expect(requestedIds.sort()).toEqual([yen, yen, bitcoin, unsupported])
  await page.locator('.sheet input').fill('jpy')
  await expect.poll(chartTitles).toEqual(['USD-JPY, H1'])
  await page.locator('.sheet .found').getByText('Open', { exact: true }).tap()
  // The chart opens with the yen, for which its line was drawn, and not with the euro, with which
  // it was saved.
  await expect.poll(symbolAndLineCount).toEqual([yen, 1])
  await chart.waitUntilLoaded()
  await chart.expectMarketBars(1, 1, yen)
})

test('a guest’s charts go to the user who signs in next, and no user sees the charts of another user', async () => {
  const [mira, jonas] = users
  // Collects the names of the uploaded charts for each user id. As sets, they count a chart once
  // even if it is uploaded repeatedly.
  const uploadedNames = new Map<string, Set<string>>()
  chart.page.on('request', async (request) => {
    if (!request.url().includes('postUserSyncLine')) return
    // The header tells for which user the page uploads. Reading it is asynchronous, so entries may
    // appear a moment after the request.
    const { uid } = await request.allHeaders()
    const names = request.postDataJSON().userSyncLineList.map(({ name }: { name: string }) => name)
    uploadedNames.set(uid, new Set([...(uploadedNames.get(uid) ?? []), ...names]))
  })
  const signIn = ({ uid, token }: (typeof users)[number]) => chart.call('login', JSON.stringify({ uid, token }))
  const savedCount = async () => (await chart.savedCharts()).length
  // Gives `undefined` for a user without uploads, so the polls below also work before the first
  // one.
  const uploadedCounts = () => [mira, jonas].map(({ uid }) => uploadedNames.get(uid)?.size)

  await drawLine(300)
  // Signs in before the chart has been saved.
  await signIn(jonas)
  // The line of Mira must leave the screen, and must not be saved for Jonas, whose list is still
  // empty below.
  await expect.poll(symbolAndLineCount).toEqual([gold, 0])
  await chart.waitForBars()
  expect(await savedCount()).toBe(0)
  // Jonas draws two lines, so his chart of gold can't be mistaken for Mira's, which has one.
  await drawLine(250)
  await drawLine(450)
  await expect.poll(savedCount).toBe(1)

  // The user signs out during a replay, which hides their live chart.
  await chart.callScreen('toReplay')
  await expect.poll(() => chart.storeState('replay')).toMatchObject({ replayState: 1 })
  await chart.call('logout')
  // The guest gets neither the replay nor the two lines of Jonas.
  await expect.poll(symbolAndLineCount).toEqual([gold, 0])
  await chart.waitForBars()
  await chart.openSymbol(euro)
  await chart.waitForBars()
  await drawLine(200)
  await signIn(mira)
  // Mira now has her own chart of gold, whose line was drawn just before Jonas signed in, and the
  // guest's chart of the euro.
  await expect.poll(savedCount).toBe(2)
  expect(await symbolAndLineCount()).toEqual([euro, 1])
  await chart.openSymbol(gold)
  await expect.poll(symbolAndLineCount).toEqual([gold, 1])
  // Waits for the upload of Mira's charts, which begins a moment after the sign-in. If Jonas signed in before that, the
  // charts would be uploaded only when Mira is back.
  await expect.poll(() => uploadedCounts()[0]).toBe(2)
  await signIn(jonas)
  // Jonas gets back the two lines that he drew before the replay, which hid them when he signed
  // out.
  await expect.poll(symbolAndLineCount).toEqual([gold, 2])
  expect(await savedCount()).toBe(1)
  // Two charts went to Mira and one to Jonas, so no chart was uploaded for the wrong user.
  await expect.poll(uploadedCounts).toEqual([2, 1])
})

test('the next user gets neither the deleted nor the unsaved drawings of the previous user', async () => {
  const [mira, jonas] = users
  await drawLine(300)
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(1)
  // A tap on the line selects it, which brings up its Delete button.
  await touch.tap({ x: 150, y: 300 })
  await chart.page.getByLabel('Delete').tap()
  await chart.call('logout')
  // Undo after the sign-out must not bring back the line that the previous user deleted.
  await chart.page.evaluate(() => {
    const { webchart_history_center, webChartPanelArray } = window
    webchart_history_center.cancel(webChartPanelArray[0].name)
  })
  expect(await symbolAndLineCount()).toEqual([gold, 0])

  // Fills the account of Jonas with 100 charts, all for gold, so none of them belongs to the euro,
  // which he draws on below.
  const userSyncLineList = Array.from({ length: 100 }, (_, i) => ({
    name: `${i}`,
    panelInfo: { stock: { symbolId: gold } },
    drawList: [],
  }))
  // Stores the charts before Jonas signs in, so that the page loads them with his account.
  await call(standin, { user: jonas }, 'POST /quotes/syncLine/v2/postUserSyncLine', { overwrite: 1, userSyncLineList })
  const signIn = ({ uid, token }: (typeof users)[number]) => chart.call('login', JSON.stringify({ uid, token }))
  await signIn(jonas)
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(100)
  // Leaves the full screen, in which the page was opened.
  await chart.call('chartFullScreen', '{"fullType":0}')
  await chart.openSymbol(euro)
  await chart.waitForBars()
  await drawLine(350)
  await expect.poll(symbolAndLineCount).toEqual([euro, 1])
  await signIn(mira)
  await expect.poll(symbolAndLineCount).toEqual([euro, 0])
  // `Object` widens the type, because the declared type of a saved chart has no `drawList`.
  const savedDrawings = async () =>
    (await chart.savedCharts()).map(({ symbolId, record }) => [symbolId, Object(record).drawList])
  // Mira's chart still exists with an empty list. Her deletion was thus kept although she signed
  // out at once, and the line of Jonas on the euro didn't reach her.
  await expect.poll(savedDrawings).toEqual([[gold, []]])
})

test('two pages of the app share a saved chart, and a period chosen on one page is applied on the other page', async () => {
  // Pages of one context share their storage. No user is given here, so the two pages act as a
  // guest's.
  const context = await browser.newContext(phoneOptions)
  const openPage = () => ChartPage.open(context, standin, { query: { fullType: '1' } })
  // The array awaits each page in turn, so the second opens after the first has finished.
  const [firstPage, secondPage] = [await openPage(), await openPage()]
  const periodOf = async (chartPage: ChartPage) =>
    (await chartPage.storeState<{ currentPeriod: object }>('chart')).currentPeriod
  // A chart that nobody has changed isn't in the list yet. This change gets it saved, and the
  // second page must notice.
  await firstPage.toggleGrid()
  await expect.poll(async () => (await secondPage.savedCharts()).length).toBe(1)
  await secondPage.openSymbol(gold)
  // Tries both directions, because each page has to send its own changes and apply those of the
  // other.
  for (const [page, otherPage, name] of [
    [secondPage, firstPage, 'M5'],
    [firstPage, secondPage, 'H4'],
  ] as const) {
    await page.choosePeriod(name)
    await expect.poll(() => periodOf(otherPage)).toMatchObject({ name })
  }
  // Still a single chart: the pages update the shared one instead of each saving its own.
  expect(await firstPage.savedCharts()).toMatchObject([{ period: 'H4' }])
})

test('charts that take too much of the local storage are moved to the database, and are restored after a reload', async () => {
  // Replaces the page from the hook by one in a context of its own, without a user.
  await chart.close()
  const context = await browser.newContext(phoneOptions)
  chart = await ChartPage.open(context, standin)
  // Three charts of 700,000 characters make more than 2.1 million in total.
  const largeCharts = ['a', 'b', 'c'].map((name) => ({
    name,
    panelInfo: {},
    updateTime: 1,
    source: 'x'.repeat(700_000),
  }))
  const reload = async () => {
    await chart.page.reload()
    await expect.poll(async () => (await chart.storeState<{ panelList: object[] }>('chart')).panelList.length).toBe(3)
  }
  const storedLength = () => chart.page.evaluate(() => localStorage.localChartList.length)
  await chart.page.evaluate((list) => localStorage.setItem('localChartList', list), JSON.stringify(largeCharts))
  await reload()
  // Two of the large charts take 1.4 million characters, so at least one must have left the local
  // storage.
  await expect.poll(storedLength).toBeLessThan(1_500_000)
  // This time, the list has to be put together from what the first reload left in both places.
  await reload()
})

/**
 * Returns the indicators and lines on the chart. Panels are numbered from the top. An indicator is listed with its
 * type, its panel, and the panel whose price axis it uses. A line is listed with its panel, and whether it was
 * drawn for the current symbol.
 */
const layout = () =>
  chart.page.evaluate(() => {
    const { _drawObjArray, isIndexType, webChartPanelArray } = window
    const [main] = webChartPanelArray
    // Names differ from chart to chart, but positions can be compared. A name without a panel
    // gives -1.
    const panelIndexOf = (name: string) => webChartPanelArray.findIndex((panel) => panel.name === name)
    return _drawObjArray
      .filter((obj) => obj.type === 6 || (isIndexType(obj) && obj.type !== 404))
      .map(({ type, belong, draw_where, y_control, symbolId }) =>
        Number(type) === 6
          ? `line ${panelIndexOf(String(belong))} ${symbolId === main.stock?.symbolId}`
          : `${type} ${panelIndexOf(String(draw_where))} ${panelIndexOf(String(y_control))}`,
      )
      .sort()
  })
/**
 * Type codes of two indicators: the first is placed on the main panel, and the second on a panel
 * of its own.
 */
const [average, macd] = [208, 307]

test('a template replaces the indicators and lines on the chart of another symbol, and can be undone in one step', async () => {
  await chart.addIndicators(average, macd)
  // The second panel exists because of the indicator 307, and its position depends on the layout,
  // so it is read from the page.
  const subPanelY = await chart.page.evaluate(() => window.webChartPanelArray[1].y)
  await drawLine(200)
  await drawLine(subPanelY + 40)
  const templateLayout = ['208 0 0', '307 1 1', 'line 0 true', 'line 1 true']
  expect(await layout()).toEqual(templateLayout)

  const openTemplates = () => openFeature('Templates')
  await openTemplates()
  await tap('.sheet-foot button', 'Save as Template')
  await chart.page.locator('.sheet textarea').fill(' <b>Swing</b> ')
  await chart.page.getByText('Done').tap()
  // The spaces around the name are gone, and the tags appear as text, so the name isn't inserted
  // as HTML.
  await expect.poll(() => chart.page.locator('.sheet .entry b').first().textContent()).toBe('<b>Swing</b>')
  const openSheetCount = () => chart.page.locator('.sheet').count()
  // The sheet for the name has closed, and the list of templates below it is still open.
  await expect.poll(openSheetCount).toBe(1)
  await chart.page.locator('.sheet').getByLabel('Close').tap()
  await expect.poll(openSheetCount).toBe(0)

  await chart.openSymbol(euro)
  await chart.waitForBars()
  await drawLine(400)
  const originalLayout = await layout()
  expect(originalLayout).toEqual(['line 0 true'])
  await openTemplates()
  await tap('.sheet .entry', 'Swing')
  // The line drawn at 400 is gone, and `true` shows that the lines of the template now belong to
  // the euro.
  await expect.poll(layout).toEqual(templateLayout)
  const callUndoLog = (action: 'cancel' | 'redo') =>
    chart.page.evaluate((functionName) => {
      const { webchart_history_center, webChartPanelArray } = window
      webchart_history_center[functionName](webChartPanelArray[0].name)
    }, action)
  // A single undo must revert the indicators and the lines together.
  await callUndoLog('cancel')
  expect(await layout()).toEqual(originalLayout)
  await callUndoLog('redo')
  expect(await layout()).toEqual(templateLayout)

  await openTemplates()
  await chart.page.locator('.sheet .entry', { hasText: 'Swing' }).getByLabel('Delete').tap()
  expect(await chart.page.locator('.van-dialog__message').textContent()).toContain('"<b>Swing</b>"')
  await tap('.van-dialog__confirm')
  await expect.poll(() => chart.page.locator('.sheet .entry', { hasText: 'Swing' }).count()).toBe(0)

  const barWidth = () => chart.page.evaluate(() => window.webChartPanelArray[0].wItem)
  const initialWidth = await barWidth()
  await tap('.sheet .entry button', 'Trend')
  // This template has no lines, so it also removes the two from the template before.
  await expect.poll(layout).toEqual(['203 0 0', '208 0 0', '307 1 1'])
  expect(await barWidth()).toBe(initialWidth)
})

test('a chart can be shared by a link with a preview image, and saved as an image', async () => {
  await chart.page.evaluate(() => {
    // Plays the host's part: it keeps the JSON that the page hands over for saving an image.
    Object.assign(window, { native: { saveImage: (json: string) => Object.assign(window, { saved: json }) } })
  })
  await openFeature('Share Chart')
  const copyButton = chart.page.getByRole('button', { name: 'Copy the Link' })
  expect(await copyButton.isDisabled()).toBe(true)
  await chart.page.getByRole('switch', { name: 'Share Chart' }).tap()
  await expect.poll(() => copyButton.isDisabled()).toBe(false)
  const link = (await chart.page.locator('.sheet .link').textContent())!
  const [{ shareId }] = (await chart.savedCharts()).map(({ record }) => record)
  expect(link).toContain(`/en/traders/chart/${users[0].uid}?sid=${shareId}`)
  // Starts to wait before the link is copied, so that the request can't be missed.
  const previewRequest = chart.page.waitForRequest((request) => request.url().includes('postImgUrlByShareId'))
  await chart.page.context().grantPermissions(['clipboard-read'])
  // If the system refuses to copy, the sheet stays open with the link.
  await chart.page.evaluate(() => Object.assign(document, { execCommand: () => false }))
  await copyButton.tap()
  // Removes the replacement, which uncovers the browser's own method again, so the second tap can
  // copy.
  await chart.page.evaluate(() => Reflect.deleteProperty(document, 'execCommand'))
  await copyButton.tap()
  expect(await chart.page.evaluate(() => navigator.clipboard.readText())).toBe(link)
  expect((await previewRequest).postDataJSON()).toMatchObject({ shareId, imgUrl: expect.stringContaining('.png') })

  await openFeature('Screenshot')
  await chart.page.waitForFunction(() => 'saved' in window)
  const imageSize = await chart.page.evaluate(async () => {
    const image = new Image()
    // The image arrives as a complete URL with its data, which can be used as a source directly.
    image.src = JSON.parse(window.saved).base64
    await image.decode()
    return [image.width, image.height]
  })
  const { width, height } = (await chart.page.locator('#chartDetail').boundingBox())!
  // The viewport is 390 pixels wide, with three device pixels for each.
  expect(imageSize[0]).toBe(390 * 3)
  // The chart is scaled to a width of 350, and the other parts add 180 to the height. For a chart
  // of 390 by 600, that is (538.5 + 180) * 3, or about 2155 pixels. The precision of -1 allows a
  // difference of less than 5.
  expect(imageSize[1]).toBeCloseTo((112 + 48 + (350 / width) * height + 20) * 3, -1)
})
