/** Tests of the replay mode: training with past bars, saved replays, results, and the return to the live chart. */
import { beforeEach, expect, test } from 'vitest'
import { call, signedInUser } from '../standin/testing'
import { users } from '../standin/users'
import { activateTool, ChartPage, gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

/**
 * `saved` is absent until the fake native bridge, installed in the test that saves the result as
 * an image, stores the JSON it receives.
 */
declare const window: ChartWindow & { saved?: string }

/**
 * The length of an M5 bar in ms. Longer periods are derived from it, for example M15 as 3 *
 * 300,000 = 900,000.
 */
const fiveMinutes = 300_000

/**
 * The helpers below read this variable on each call. A test that opens another page must therefore
 * assign it here, or the helpers would go on asking the old page.
 */
let chart: ChartPage

setUpFixtures()
// Each test gets a page of its own with a signed-in user and a trading account, and starts only
// when bars are there, because a replay takes its bars and start time from the chart.
beforeEach(async () => {
  const [user] = users
  chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], query: { fullType: '1' } })
  await chart.waitForBars()
})

/**
 * The values of `replayState` that the tests rely on: 1 when a replay is ready but hasn't been
 * started, 3 while it is paused, and 4 after it has been stopped.
 */
interface ReplayState {
  replayUserSetting: { reviewId: number }
  replayState: number
  startTime: number
}
/**
 * Fetches a new snapshot from the page on each call. To wait for a change, poll this function and
 * not a result that was kept.
 */
const replay = () => chart.storeState<ReplayState>('replay')

/**
 * Returns the median time from one bar to the next, in ms. Some steps are longer, around closing hours and weekends.
 */
async function barLength(): Promise<number> {
  const starts = (await chart.bars()).map(([start]) => start)
  // Bars are ordered newest first, and `i` counts within the slice, so `starts[i]` is the next
  // newer bar. Starts of 900, 600 and 300 give the lengths 300 and 300.
  const lengths = starts.slice(1).map((start, i) => starts[i] - start)
  // The comparator is needed because `sort` compares numbers as text by default. With fewer than
  // two bars the result is undefined, so a poll for a length just goes on waiting.
  return lengths.sort((a, b) => a - b)[lengths.length >> 1]
}

/**
 * Returns what a replay must not change on the live chart: its name, share link and period, and
 * the number of its lines.
 */
async function liveChartState() {
  const { panelData, currentPeriod } = await chart.storeState<{
    panelData: { panelName: string }
    currentPeriod: { name: string }
  }>('chart')
  // Type 6 is the same number that the test below passes to `activateTool`, so exactly the objects
  // drawn with that tool are counted.
  const lines = await chart.page.evaluate(() => window._drawObjArray.filter(({ type }) => type === 6).length)
  // While nothing has been saved, `saved` is undefined and so is the share ID. The test polls
  // until it has a value.
  const [saved] = await chart.savedCharts()
  return { name: panelData.panelName, shareId: saved?.record.shareId, period: currentPeriod.name, lines }
}

// Takes a snapshot of the live chart, changes period and view in a replay, and expects the same
// snapshot after the return. Whatever the snapshot contains has to exist before the replay starts,
// otherwise the comparison would prove nothing.
test('a replay shows no future bars, and the live chart keeps its lines, share link, period and view', async () => {
  const { page } = chart
  const touch = await TouchInput.create(page)
  await chart.choosePeriod('M5')
  await expect.poll(barLength).toBe(fiveMinutes)
  // The tool is activated anew for each line, and a single tap places it. The two calls use
  // different heights, so the lines lie apart.
  const drawLine = async (y: number) => {
    await activateTool(page, 6)
    await touch.tap({ x: 150, y })
  }
  await drawLine(300)
  await page.getByLabel('More').tap()
  await page.locator('.sheet .key', { hasText: 'Share Chart' }).tap()
  await page.getByRole('switch', { name: 'Share Chart' }).tap()
  // The share link is created asynchronously. Without this wait, the snapshot could contain an
  // undefined ID, and the comparison at the end would fail or say nothing about the link.
  await expect.poll(async () => (await liveChartState()).shareId).toBeTruthy()
  await chart.emit('closePopup')
  // The sheet has to be gone before the next tap, which is meant for the chart beneath it.
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  // The second line isn't saved yet when the replay starts.
  await drawLine(400)
  // Moves the view away from the newest bars, so that a chart that merely jumps to its end after
  // the replay has a different middle time and fails the comparison.
  await chart.scrollBack(60)
  const initialState = { ...(await liveChartState()), middle: await chart.middleTime() }
  expect(initialState).toMatchObject({ period: 'M5', lines: 2 })
  await chart.callScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  const { startTime } = await replay()
  // The newest visible bar is the one that ends when the replay starts. With a start at 12:00, it
  // is the M5 bar of 11:55, and the bar of 12:00 would already belong to the future.
  expect((await chart.bars())[0][0]).toBe(startTime - fiveMinutes)
  // The replay takes over the period of the live chart but not its lines.
  expect(await liveChartState()).toMatchObject({ period: 'M5', lines: 0 })

  await chart.choosePeriod('M15')
  await chart.tapWhenReady(page.getByText('Got it'))
  await expect.poll(barLength).toBe(3 * fiveMinutes)
  // Only an upper limit is checked here, since `startTime` was set on M5 and needn't fall on the
  // boundary of an M15 bar.
  expect((await chart.bars())[0][0]).toBeLessThan(startTime)

  // This call of the host ends the replay. The live chart has to come back with M5, although M15
  // was chosen in the meantime.
  await chart.call('getHasDialog')
  await expect
    .poll(async () => ({ ...(await liveChartState()), middle: await chart.middleTime() }))
    .toEqual(initialState)
  await chart.expectMarketBars(0, 5)
  // A single record with two lines shows both that the line drawn just before the replay was saved
  // after all, and that the replay didn't store a chart of its own or overwrite the name and
  // period.
  const saved = await chart.savedCharts()
  expect(saved.map(({ record, period }) => [Object(record).name, Object(record).drawList.length, period])).toEqual([
    [initialState.name, 2, 'M5'],
  ])
})

// Moves the scales by hand, makes sure that they really differ from the automatic ones, and then
// compares them across a replay. The comparison covers heights as well as values, so resized
// panels would be noticed too.
test('a replay restores manually set price scales, also those of indicator panels', async () => {
  const { page } = chart
  const touch = await TouchInput.create(page)
  const macd = 307
  await chart.addIndicators(macd)
  /** Returns the height of each panel, and the values at its top and bottom. */
  const scales = () =>
    page.evaluate(() => {
      // `getValueByY` gets a y that counts from the top of the panel, so 0 and the height of the
      // panel give the values at its two edges.
      const { webChartPanelArray, getValueByY } = window
      return webChartPanelArray.map((panel) => [
        Math.round(panel.height),
        ...[0, panel.height].map((y) => Number(getValueByY(y, panel))),
      ])
    })
  const swipe = (x: number, from: number, to: number) =>
    touch.swipe(
      [from, to].map((y) => ({ x, y })),
      200,
      200,
    )
  // The second call is only for the height of the first panel, from which the starting points of
  // the swipes are derived.
  const [automaticScales, [height]] = [await scales(), (await scales())[0]]
  // One swipe starts halfway down the first panel, the other 40 px below its end and so in the
  // next one. With a height of 400, they start at 200 and 440, and both go 60 px down.
  for (const y of [height / 2, height + 40]) await swipe(370, y, y + 60)
  await swipe(150, 300, 220)
  const manualScales = await scales()
  // Leaves out the height and compares only the values. If a swipe had no effect on a panel, the
  // final check would also pass for a scale that was simply reset, so this has to fail first.
  for (const [i, [, top, bottom]] of manualScales.entries())
    expect([top, bottom]).not.toEqual(automaticScales[i].slice(1))

  await chart.callScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  // Waits until the replay has been painted, because no user leaves it sooner.
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))))
  await chart.call('getHasDialog')
  await expect.poll(scales).toEqual(manualScales)
})

// The route makes adjusted and unadjusted bars distinguishable by price alone: adjusted ones are
// below 2000, unadjusted ones aren't. The start of the replay is compared with the bar in the
// middle of the chart.
test('a replay of a chart with adjusted prices starts in the middle of the chart, with unadjusted prices', async () => {
  // Halves the prices of adjusted bars.
  await chart.page.route(/postOrvKline/, async (route) => {
    // Fetches the service's own answer first and changes nothing but the prices, so times and
    // volumes remain consistent with other requests.
    const response = await route.fetch()
    const body = await response.json()
    const halve = (prices: number[]) => prices.map((price) => price / 2)
    // Only requests with a truthy `exType` ask for adjusted prices. The loop runs over the letters
    // o, h, l and c, each of which names an array of prices in the answer.
    if (route.request().postDataJSON().exType) for (const name of 'ohlc') body.data[name] = halve(body.data[name])
    await route.fulfill({ response, json: body })
  })
  await chart.emit('changeAdjustment', 1)
  // A bar is an array of time, open, high, low and close, so index 4 is the close. The poll waits
  // until the adjusted bars have replaced the first ones.
  await expect.poll(async () => (await chart.bars())[9][4]).toBeLessThan(2000)
  // Index 250 is the middle of 500 loaded bars. It has to be read before the replay, which cuts
  // off everything newer.
  const middle = (await chart.bars())[250]
  await chart.callScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  const [newest, ...older] = await chart.bars()
  expect(newest[0]).toBe(middle[0])
  // A single low below 2000 would mean that halved prices got into the replay. Listing the
  // offending bars makes a failure easier to read than a boolean would.
  expect(older.filter(([, , , low]) => low < 2000)).toEqual([])
})

test('a symbol that the host opens during a replay shows its live chart', async () => {
  const euro = '5601'
  await chart.callScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  await chart.openSymbol(euro)
  // Waits for the end of the replay first. Until then, the bars on the chart could still be those
  // of the replay, and the check of the market bars would look at the wrong symbol's data.
  await expect.poll(async () => (await chart.storeState<{ replayMode: number }>('replay')).replayMode).toBe(0)
  await chart.waitForBars(500)
  await chart.expectMarketBars(1, 1, euro)
})

// Holds back the request for the contract terms, starts the replay meanwhile, and lets the request
// fail only then. The chart must still change to the new symbol once the replay ends.
test('a symbol whose contract terms were still loading when a replay started shows its live chart afterwards', async () => {
  const yen = '5602'
  const { page } = chart
  await chart.waitForBars(500)
  // The empty function only satisfies the compiler. The callback of a promise runs at once, so
  // `abortRequest` already resolves `aborted` when the next statement is reached.
  let abortRequest = () => {}
  const aborted = new Promise<void>((resolve) => {
    abortRequest = resolve
  })
  // The request stays open until `abortRequest` is called. With `times: 1`, a later request for
  // the terms passes through, which the live chart needs in order to load.
  await page.route(/trade\/symbol/, (route) => aborted.then(() => route.abort()), { times: 1 })
  await chart.emit('changeStock', standin.control.stock({ symbolId: yen }))
  await chart.callScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  abortRequest()
  await chart.call('getHasDialog')
  // The optional chaining lets the poll continue while the chart has no panel or its panel has no
  // symbol yet.
  await expect.poll(() => page.evaluate(() => window.webChartPanelArray[0]?.stock?.symbolId)).toBe(yen)
  await chart.waitUntilLoaded()
  await chart.expectMarketBars(1, 1, yen)
})

// Follows one replay from the menu to the return: training settings, an order, another period, the
// result, its image and the history. The steps depend on each other, since the single order placed
// here is what the result must show.
test('the user can start a replay, place an order, change the period, see the result and return to the live chart', async () => {
  const { page } = chart
  const initialState = await liveChartState()
  // Without `exact`, Playwright also accepts names that merely contain the text, so a short name
  // could match several buttons.
  const toolbarButton = (name: string) => page.locator('.replay-tool').getByRole('button', { name, exact: true })
  await page.getByLabel('More').tap()
  await page.locator('.sheet .key', { hasText: 'Replay' }).tap()
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  expect(await toolbarButton('Stop Replay').isDisabled()).toBe(true)

  await toolbarButton('Training').tap()
  await page.getByText('Past 6M').tap()
  // Holds back the contract terms, so that the loading indicator stays long enough to be seen.
  // `calm` then lets the training load.
  standin.control.delay({ path: 'symbol/rate' })
  await page.getByText('Confirm', { exact: true }).tap()
  await page.locator('.first-load').waitFor()
  standin.control.calm()
  // Months count from zero, so 8 is September, six months before March.
  await expect.poll(async () => new Date((await replay()).startTime).getUTCMonth()).toBe(8)
  await expect.poll(async () => (await replay()).replayState).toBe(1)

  await page.getByLabel('Replay Speed').tap()
  await page.getByText('10x').tap()
  const [[start]] = await chart.bars()
  await toolbarButton('Start Replay').tap()
  // The newest bar has to be later than the one noted before the start, which proves that the
  // replay moves and not just that its button has changed.
  await expect.poll(async () => (await chart.bars())[0][0]).toBeGreaterThan(start)
  expect(await toolbarButton('Training').isDisabled()).toBe(true)
  await page.locator('.trading-btn .trade').tap()
  await chart.tapWhenReady(page.locator('.sheet .submit'))
  await page.locator('.sheet .done').waitFor()
  expect(await page.locator('.sheet header', { has: page.locator('.done') }).textContent()).toMatch(/XAU\/USD\s*Gold$/)
  const tip = page.getByText('View or manage trade orders')
  // The tip must not appear while the sheet of the order is still open, but only after it has been
  // closed.
  expect(await tip.count()).toBe(0)
  await chart.emit('closePopup')
  await tip.waitFor()
  // A tap elsewhere dismisses the tip. Its count is checked below together with the state, which
  // is 3 because placing the order has paused the replay.
  await page.touchscreen.tap(100, 300)
  await page.locator('.trading-btn').getByLabel('Close').tap()
  expect([await tip.count(), (await replay()).replayState]).toEqual([0, 3])

  await chart.choosePeriod('H4')
  await chart.tapWhenReady(page.getByText('Got it'))
  await expect.poll(barLength).toBe(4 * 3_600_000)
  // The replay is resumed and seen running before it is stopped, so the stop also has to cope with
  // the changed period.
  await toolbarButton('Start Replay').tap()
  await toolbarButton('Pause Replay').waitFor()
  await chart.tapWhenReady(toolbarButton('Stop Replay'))
  await expect.poll(async () => (await replay()).replayState).toBe(4)
  // Stopping closes the order that was still open. The result must then count it as one trade of
  // 0.01 lots.
  expect(await chart.storeState('order')).toMatchObject({ userHoldOrderList: [] })
  await expect.poll(() => page.locator('.sheet .row', { hasText: 'Trades' }).textContent()).toContain('1 / 0.01 lots')
  await page.evaluate(() => {
    // Imitates the host's native bridge. It stores the JSON it receives in `window.saved`, where
    // the wait below can read it.
    Object.assign(window, { native: { saveImage: (json: string) => Object.assign(window, { saved: json }) } })
  })
  // The wait begins before the tap, since the notice may be gone again by the time the image has
  // been checked.
  const savedNotice = page.getByText('Saved', { exact: true }).waitFor()
  await page.getByText('Save as Image').tap()
  // Before the host is called, the parsed value is an empty object, and comparing undefined with a
  // number gives false, so the wait continues. The minimum length rules out an empty image.
  await page.waitForFunction(() => JSON.parse(window.saved ?? '{}').base64?.length > 10_000)
  await savedNotice
  await page.locator('.sheet-head').getByLabel('Close').tap()
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await page.locator('.replay-tool').getByLabel('More').tap()
  await page.getByText('Replay History').tap()
  await page.locator('.sheet .row', { hasText: 'USD' }).first().waitFor()
  await chart.emit('closePopup')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })

  await toolbarButton('Exit Replay Mode').tap()
  await expect.poll(liveChartState).toEqual(initialState)
})

test('on a small phone in landscape, neither a long symbol name nor another speed shrinks the replay buttons', async () => {
  const [user] = users
  const urlOptions = { lang: 'fr', user, account: user.accounts[0], query: { fullType: '2' } }
  // Opens a second page and puts it into `chart`, so that the shared helpers work with this one.
  // French and this symbol provide the long name that the test needs.
  chart = await ChartPage.open(browser, standin, { ...urlOptions, symbolId: '5802' })
  const { page } = chart
  await page.setViewportSize({ width: 568, height: 320 })
  await chart.waitForBars()
  await chart.callScreen('toReplay')
  await page.locator('.replay-tool .now:enabled').waitFor()
  const buttonBoxes = () =>
    page.locator('.replay-tool > :not(.symbol, .wide)').evaluateAll((elements) =>
      elements.map((element) => {
        // The left edge is recorded besides the width, so that buttons which keep their size but
        // are pushed aside are noticed too.
        const { left, width } = element.getBoundingClientRect()
        return { left, width }
      }),
    )
  const initialBoxes = await buttonBoxes()
  expect(initialBoxes).toHaveLength(9)
  for (const { width } of initialBoxes) expect(width).toBeGreaterThanOrEqual(36)
  // A document exactly as wide as the viewport of 568 px has nothing that sticks out sideways.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(568)

  const speed = page.locator('.replay-tool .speed')
  await speed.tap()
  await page.locator('.option', { hasText: '0.5x' }).tap()
  await expect.poll(() => speed.innerText()).toBe('0.5x')
  expect(await buttonBoxes()).toEqual(initialBoxes)

  // Other long names are cut off. A currency pair is always shown completely, because one currency alone
  // doesn't identify the pair.
  const name = page.locator('.replay-tool .symbol .cut')
  // Negative when the text is cut off: 60 px of room for 90 px of text gives -30. It never gets
  // above 0, because `scrollWidth` is at least `clientWidth`.
  const spareWidth = () => name.evaluate(({ clientWidth, scrollWidth }) => clientWidth - scrollWidth)
  expect(await spareWidth()).toBeLessThan(0)
  await page.evaluate(
    (pair) => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      // Writes the pair straight into the store of the running replay. Opening the symbol through
      // the host would end the replay, and the toolbar would be gone.
      Object.assign($pinia.state.value.variety.replayStock, pair)
    },
    standin.control.stock({ symbolId: gold }),
  )
  await expect.poll(() => name.innerText()).toBe('XAU/USD,')
  expect(await spareWidth()).toBe(0)
  for (const { width } of await buttonBoxes()) expect(width).toBeGreaterThanOrEqual(36)

  // While the phone is turned back, the page is wider than the screen for a moment. It must not scroll sideways then.
  await page.setViewportSize({ width: 320, height: 568 })
  // Read once and without polling, because the excess width exists only for a moment. It proves
  // that the swipe below takes place while there is something to scroll.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBeGreaterThan(320)
  const touch = await TouchInput.create(page)
  await touch.swipe(
    [
      { x: 250, y: 540 },
      { x: 50, y: 540 },
    ],
    200,
  )
  expect(await page.evaluate(() => scrollX)).toBe(0)
})

test('the button that collapses the toolbar covers neither the replay buttons nor the chart', async () => {
  const { page } = chart
  await page.evaluate(() => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    $pinia.state.value.chart.setting.quickTradePos = 0
  })
  await chart.callScreen('toReplay')
  await page.locator('.replay-tool .now:enabled').waitFor()
  const collapseButton = page.locator('.full-toolbar .fold')
  // Returns the HTML of each enabled button that can't be hit everywhere it should be. An empty
  // list means that nothing is covered, and otherwise the failure names the buttons.
  const coveredButtons = () =>
    page.locator('.replay-tool button:enabled').evaluateAll((buttons) =>
      buttons.flatMap((button) => {
        const { left, top, width, height } = button.getBoundingClientRect()
        // Tests three points on the vertical centre line. For a button at 500 with a height of 40,
        // they are at 504, 520 and 536, so an overlap at the upper or lower edge is noticed as
        // well.
        const hitElements = [0.1, 0.5, 0.9].map((fraction) =>
          document.elementFromPoint(left + width / 2, top + height * fraction),
        )
        // A hit on an icon inside the button counts as a hit. Outside the viewport
        // `elementFromPoint` returns null, which no button contains, so a button off the screen is
        // reported too.
        return hitElements.every((element) => button.contains(element)) ? [] : [button.outerHTML]
      }),
    )
  for (const [width, height, fullType] of [
    [320, 568, 1],
    [568, 320, 2],
  ]) {
    await page.setViewportSize({ width, height })
    await chart.call('chartFullScreen', JSON.stringify({ fullType }))
    // The symbol is shown in the toolbar only in landscape: 1 - 1 = 0 in portrait, 2 - 1 = 1 in
    // landscape. The count therefore tells when the new layout is in place.
    await expect.poll(() => page.locator('.replay-tool .symbol').count()).toBe(fullType - 1)
    await expect.poll(coveredButtons).toEqual([])
    await collapseButton.tap()
    await page.locator('.full-toolbar .bar').waitFor({ state: 'detached' })
    await expect.poll(coveredButtons).toEqual([])
    const chartBox = (await page.locator('#web-chart-container').boundingBox())!
    // With the toolbar collapsed, the button has to begin at or below the lower edge of the chart.
    expect((await collapseButton.boundingBox())?.y).toBeGreaterThanOrEqual(chartBox.y + chartBox.height)
    // Expands the toolbar again, because the next round expects it to be open at first.
    await chart.tapWhenReady(collapseButton)
    await page.locator('.full-toolbar .bar').waitFor()
  }
})

// Goes through the ways to begin a replay besides the plain one: a test from the history, an event
// and a pattern. The result of the pattern training is kept, and must turn up again in the
// statistics.
test('the user can train with events and patterns that the service suggests, and finds the result in the statistics', async () => {
  const { page } = chart
  const toolbar = page.locator('.replay-tool')
  const openFromMenu = async (name: string) => {
    await toolbar.getByLabel('More').tap()
    await page.locator('.option', { hasText: name }).tap()
  }
  const waitUntilReady = () => expect.poll(async () => (await replay()).replayState).toBe(1)
  // The selector differs because events are listed as rows and patterns as articles. The exact
  // text avoids buttons that only contain the word "Replay".
  const startTraining = (rowSelector: string, name: string) =>
    page.locator(`.sheet ${rowSelector}`, { hasText: name }).first().getByText('Replay', { exact: true }).tap()
  const { currentPeriod: initialPeriod } = await chart.storeState<{ currentPeriod: { name: string } }>('chart')
  await chart.callScreen('toReplay')
  await waitUntilReady()
  const openTest = async () => {
    await page.locator('.sheet .row', { hasText: ', Test' }).first().getByText('Open Chart').tap()
    await toolbar.getByText('Test').waitFor()
    await chart.waitUntilLoaded()
  }
  await openFromMenu('Replay History')
  await openTest()

  await openFromMenu('Specialized Training')
  await startTraining('.row', 'End of the bond purchases')
  await chart.tapWhenReady(page.getByText('Got it'))
  await waitUntilReady()
  await toolbar.getByText('Training').waitFor()
  expect(await chart.storeState('chart')).toMatchObject({ currentPeriod: { name: 'MN1', delete: false } })
  // The suggestion determines the start, here 22 January 2026, 13:00 UTC, independently of what
  // the chart showed before.
  expect(new Date((await replay()).startTime)).toEqual(new Date(Date.UTC(2026, 0, 22, 13)))

  await openFromMenu('Specialized Training')
  await page.getByText('Classic Patterns').tap()
  // The event has left the chart on MN1, so the original period is chosen again for the pattern.
  await page.locator('.sheet .period').tap()
  await page.locator('.option', { hasText: initialPeriod.name }).tap()
  await startTraining('article', 'Double Top')
  await chart.tapWhenReady(page.getByText('Got it'))
  await waitUntilReady()
  await toolbar.getByLabel('Start Replay').tap()
  await toolbar.getByLabel('Pause Replay').waitFor()
  await page.locator('.trading-btn .trade').tap()
  await chart.tapWhenReady(page.locator('.sheet .submit'))
  await page.locator('.sheet .done').waitFor()
  await chart.emit('closePopup')
  await chart.tapWhenReady(toolbar.getByLabel('Stop Replay'))
  await expect.poll(() => page.locator('.sheet .row', { hasText: 'Trades' }).textContent()).toContain('1 / 0.01 lots')
  // The profit as the sheet shows it. It is compared as text with the details in the statistics,
  // so both places must format it alike.
  const result = await page.locator('.sheet header strong').textContent()
  await chart.call('setShareReplayContent', 'Can you do better?')
  await expect.poll(() => page.locator('.card').textContent()).toContain('Can you do better?')
  await chart.emit('closePopup')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })

  await openFromMenu('Replay History')
  const statistics = page.locator('.sheet canvas')
  const { width = 0 } = (await statistics.boundingBox()) ?? {}
  // The chart of the statistics is a canvas without elements to select, so the tap goes to a
  // position, at 80% of its width. The details that appear must contain the training just
  // finished.
  await statistics.tap({ position: { x: width * 0.8, y: 100 } })
  expect(await page.locator('.sheet figure dl').textContent()).toContain(result?.trim())

  await openTest()
  // The label of the mode is also a button. Here it turns a test opened from the history into a
  // training.
  await toolbar.getByText('Test').tap()
  await page.locator('.sheet').getByText('Training').tap()
  await page.getByText('Confirm', { exact: true }).tap()
  await waitUntilReady()
  await toolbar.getByText('Training').waitFor()
})

/** Changes the delay of the page's new timers from `fromMs` to `toMs`. Timers with other delays stay as they are. */
const changeTimeouts = (fromMs: number, toMs: number) =>
  chart.page.evaluate(
    ([from, to]) => {
      // The original is kept, because the replacement has to call it. Timers that are already
      // running aren't affected, so this must be called before the request whose time limit is to
      // change.
      const { setTimeout: originalSetTimeout } = window
      const patchedSetTimeout = (callback: () => void, ms?: number, ...args: []) =>
        originalSetTimeout(callback, ms === from ? to : ms, ...args)
      Object.assign(window, { setTimeout: patchedSetTimeout })
    },
    [fromMs, toMs],
  )

// Loses one response when the replay starts and one when the archive is opened. Each time the page
// has to report the failure, leave the current replay intact, and succeed at the second attempt.
test('a saved replay continues at the same bar, and can be opened again after a lost response', async () => {
  const { page } = chart
  await chart.callScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  // Shortens the time after which a missing response counts as lost.
  await changeTimeouts(15_000, 3000)
  // The answer is held back for one request only. The page gives up after the shortened 3 s, and
  // the next attempt is answered normally.
  const loseResponse = (path: string) => standin.control.delay({ path, times: 1 })
  const startButton = page.getByLabel('Start Replay')
  const ariaBusy = (name: string) => page.getByLabel(name).getAttribute('aria-busy')
  const initialBars = await chart.bars()
  loseResponse('addViewInfo')
  await startButton.tap()
  await expect.poll(() => ariaBusy('Start Replay')).toBe('true')
  await page.getByText('Unable to start the replay').waitFor()
  // After the failure the button is usable again, and the replay is still ready rather than half
  // started.
  expect([await ariaBusy('Start Replay'), (await replay()).replayState]).toEqual(['false', 1])
  expect(await chart.bars()).toEqual(initialBars)

  // The same menu entry is used for saving and for opening what was saved. Opening it also pauses
  // a running replay, as the state of 3 below shows.
  const openSavedReplay = async () => {
    await page.locator('.replay-tool').getByLabel('More').tap()
    await page.locator('.option', { hasText: 'Save' }).tap()
  }
  await startButton.tap()
  await page.getByLabel('Pause Replay').waitFor()
  await openSavedReplay()
  expect((await replay()).replayState).toBe(3)
  await page.getByText('Save Now').tap()
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  // Both values are noted after saving and before opening. The time must be the same afterwards,
  // whereas the ID must be higher, because the opened archive continues as a new replay.
  const [[savedTime]] = await chart.bars()
  const { reviewId } = (await replay()).replayUserSetting
  loseResponse('addReviewArchive')
  await openSavedReplay()
  await page.getByText('Open Chart').tap()
  await page.locator('.van-dialog__confirm').tap()
  await page.getByText('Unable to load the archive').waitFor()
  await openSavedReplay()
  await page.getByText('Open Chart').tap()
  await expect.poll(async () => (await replay()).replayState).toBe(3)
  expect((await replay()).replayUserSetting.reviewId).toBeGreaterThan(reviewId)
  expect((await chart.bars())[0][0]).toBe(savedTime)
})

test('a finished replay appears in the history with all of its orders, and can be opened there', async () => {
  const { page } = chart
  await chart.callScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  await page.getByLabel('Start Replay').tap()
  await page.getByLabel('Pause Replay').waitFor()
  await page.locator('.replay-tool').getByLabel('More').tap()
  await page.getByText('Replay History').tap()
  await page.getByText('Open Chart').first().tap()
  await page.getByText('will end the current one').waitFor()
  await page.locator('.van-dialog__cancel').tap()
  // Cancelling the dialog must leave the current replay as it was, paused by the menu but not
  // ended.
  expect((await replay()).replayState).toBe(3)

  await page.locator('.trading-btn .trade').tap()
  await chart.tapWhenReady(page.locator('.sheet .submit'))
  await page.locator('.sheet .done').waitFor()
  await chart.emit('closePopup')
  await expect.poll(() => page.locator('.sheet').count()).toBe(0)
  // Closes half of the order now. The rest closes with the replay.
  await page.evaluate(async () => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    // `_s` is Pinia's map of stores. The store itself is needed here rather than its state,
    // because the order is closed through its action.
    const orders = $pinia._s.get('order')
    const [{ orderId, ticketAmount }] = orders.holdList
    await orders.closeOrder({ orderId, ticketAmount: ticketAmount / 2 })
  })
  // Holds back the closing of the remaining half, so that the history can be opened while the
  // service still lacks it.
  standin.control.delay({ path: 'closeOrderBatch' })
  await chart.tapWhenReady(page.getByLabel('Stop Replay'))
  // The user closes the sheet before the result has loaded.
  await page.locator('.sheet-head').getByLabel('Close').tap()
  await expect.poll(() => page.locator('.sheet').count()).toBe(0)
  await page.locator('.replay-tool').getByLabel('More').tap()
  await page.getByText('Replay History').tap()
  // When the history opens, the service doesn't know all closed orders yet.
  await page.locator('.sheet .row').first().waitFor()
  // Released only when the history is already on the screen. Opening the replay from this list
  // must nevertheless give all of its orders.
  standin.control.calm()
  await page.locator('.sheet .row', { hasText: 'Just now' }).getByText('Open Chart').tap()
  // Lists the closed orders that came from the service. Two are expected from one purchase: the
  // half closed by hand and the half closed by the stop.
  const loadedTrades = async () => {
    type Order = Record<'orderType' | 'uniqueCode' | 'digits' | 'checkFlag', unknown>
    const { userHistoryOrderList: orders } = await chart.storeState<{ userHistoryOrderList: Order[] }>('order')
    // Only orders that were loaded from the service have a `checkFlag`.
    const loadedOrders = orders.filter(({ orderType, checkFlag }) => orderType === 0 && checkFlag)
    return loadedOrders.map(({ uniqueCode, digits }) => [uniqueCode, digits])
  }
  await expect.poll(loadedTrades).toEqual(Array(2).fill(['XAU-USD', 2]))
})

// Makes orders slow to arrive and the final closing fail, then checks that the sheet shows
// placeholders instead of a partial result. After the recovery, the figures must match the profit
// calculated by the page.
test('the result of a training appears only when the service knows all orders, and includes each of them', async () => {
  const { page } = chart
  await chart.callScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  await page.getByLabel('Start Replay').tap()
  await page.getByLabel('Pause Replay').waitFor()
  standin.control.delay({ ms: 700, path: 'addOrder' })
  standin.control.fail({ status: 503, path: 'closeOrderBatch' })
  // Pauses the replay, so that no further bar arrives before the user stops it.
  await chart.emit('replay_pause')
  let failureCount = 0
  // Counts from before the stop, so that the first failed request is included. More than one
  // failure before the user taps means that the page has repeated it by itself.
  page.on('response', (response) => {
    if (response.status() === 503) failureCount++
  })
  /**
   * The total profit of two orders that are opened here. One is closed at once, the other is still
   * open when the replay stops.
   */
  const profit = await page.evaluate(async () => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    const [orders, { currentPrice }] = [$pinia._s.get('order'), $pinia._s.get('replay')]
    // Buys at 3 above the current price, so each order of 100 units starts with a loss of about
    // 300. Such a loss can't be mistaken for a result in which an order is missing.
    const buy = { orderType: 0, price: currentPrice.buy + 3, ticketAmount: 100 }
    const { orderId } = await orders.createdOrder(buy)
    await orders.createdOrder(buy)
    await orders.closeOrder({ orderId, ticketAmount: 100 })
    return orders.holdList[0].totalProfit + orders.historyList[1].totalProfit
  })
  // Two orders lose 2 * 3 * 100 = 600, and the spread between buying and selling adds to that.
  expect(profit).toBeLessThan(-600)
  await chart.tapWhenReady(page.getByLabel('Stop Replay'))
  const retryButton = page.locator('.sheet').getByText('Please try again.')
  await retryButton.waitFor()
  const rowText = (name: string) => page.locator('.sheet .row', { hasText: name }).textContent()
  expect([await page.locator('.sheet header strong').textContent(), await rowText('Trades')]).toEqual([
    expect.stringMatching(/^\s*--\s*$/),
    expect.stringContaining('-- / -- lots'),
  ])

  // The page repeats the request, too.
  await expect.poll(() => failureCount).toBeGreaterThan(1)
  standin.control.calm()
  await retryButton.tap()
  // Two orders of 100 units each are shown as 2.00 lots, so both the one closed early and the one
  // closed by the stop are counted.
  await expect.poll(() => rowText('Trades')).toContain('2 / 2.00 lots')
  const result = `${profit.toFixed(2)} USD`
  expect(await page.locator('.sheet header strong').textContent()).toContain(result)
  await chart.emit('closePopup')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await page.locator('.replay-tool').getByLabel('More').tap()
  await page.getByText('Replay History').tap()
  await expect.poll(() => page.locator('.sheet .words').first().textContent()).toContain(result)
})

// The order never reaches the service while the training runs, and the training ends without a
// connection. The page therefore has to keep both over the reload and deliver them afterwards.
test('a training that ends offline shows that it has ended, and appears in the history after a reload', async () => {
  const { page } = chart
  await chart.callScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  await page.getByLabel('Start Replay').tap()
  await page.getByLabel('Pause Replay').waitFor()
  await page.locator('.trading-btn .trade').tap()
  standin.control.fail({ status: 503, path: 'addOrder' })
  await chart.tapWhenReady(page.locator('.sheet .submit'))
  await page.locator('.sheet .done').waitFor()
  await chart.emit('closePopup')
  await page.context().setOffline(true)
  await chart.tapWhenReady(page.getByLabel('Stop Replay'))
  await page.getByText('XAU-USD Training Ended').waitFor()
  // Read before the reload, which discards the state of the page.
  const { reviewId } = (await replay()).replayUserSetting
  await page.context().setOffline(false)
  await page.reload()
  // Orders are refused until the page has been reloaded, so the order can only arrive through what
  // the page has kept.
  standin.control.calm()
  // Asks the service directly instead of the page, which proves that the replay has arrived there.
  // One transaction means that the order came along with it.
  const newestReplay = async () => {
    const { data } = await call(standin, signedInUser, 'GET /review/getInfoList', { pageIndex: 1, pageSize: 1 })
    return data.pageDatas
  }
  await expect.poll(newestReplay).toMatchObject([{ reviewId, transactionsNum: 1 }])
})

test('a replay never shows current market prices, neither in full screen nor in the small view', async () => {
  const { page } = chart
  // Waits until the header is visible or hidden as intended, because its prices can be read only
  // in the small view.
  const setFullScreen = async (isFull: boolean) => {
    await chart.call('chartFullScreen', JSON.stringify({ fullType: Number(isFull) }))
    await expect.poll(() => page.locator('.variety-info').isVisible()).toBe(!isFull)
  }
  // Expects full screen and returns to it, so it can be called repeatedly and even polled. The
  // result has eight texts: the quick trade price, the main price of the header and its six
  // details.
  const visiblePrices = async () => {
    const quickTradePrice = await page.locator('.quick-trade .sell .num').textContent()
    await setFullScreen(false)
    const header = page.locator('.variety-info')
    const headerPrices = [
      await header.locator('.variety-price strong').textContent(),
      await header.locator('dd').allTextContents(),
    ]
    await setFullScreen(true)
    return [quickTradePrice, ...headerPrices].flat()
  }
  const noPrices = ['---', ...Array(7).fill('--')]
  standin.control.delay({ path: 'symbol/rate' })
  // The held request fails as soon as `calm` releases it. This gives two situations to check:
  // terms that are still loading, and terms that couldn't be loaded.
  standin.control.fail({ status: 500, path: 'symbol/rate', times: 1 })
  const termsRequested = page.waitForRequest(/symbol\/rate/)
  await chart.callScreen('toReplay')
  await termsRequested
  expect(await visiblePrices()).toEqual(noPrices)
  // The wait for the notice starts before the request is released, so that even a short notice is
  // seen.
  const failureNotice = page.getByText('Unable to load the specification').waitFor()
  standin.control.calm()
  await failureNotice
  expect(await visiblePrices()).toEqual(noPrices)

  // A change of the period requests the contract terms again.
  await chart.choosePeriod('M15')
  await chart.tapWhenReady(page.getByText('Got it'))
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  // With the terms loaded, the price shown is the close of the newest bar of the replay, and
  // details that can't be known from past bars remain empty.
  const close = (await chart.bars())[0][4].toFixed(2)
  expect(await visiblePrices()).toEqual([close, close, '--', '--', expect.any(String), '--', '--', close])
  await chart.call('getHasDialog')
  await chart.waitUntilLoaded()
  // The page doesn't show the price from before the replay either, but waits for a new one.
  await expect.poll(async () => (await visiblePrices()).some((text) => text?.startsWith('--'))).toBe(false)
})

// Collects the times in all volume requests that follow the change from M1 to D1. The newest daily
// bar is then incomplete, so a request up to its end would reveal volumes that the replay hasn't
// reached yet.
test('when the user chooses a longer period, a replay continues in the middle of the newest bar, and requests no volumes from the future', async () => {
  const { page } = chart
  await chart.choosePeriod('M1')
  await expect.poll(barLength).toBe(60_000)
  await chart.waitForBars(500)
  await chart.callScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  await page.getByLabel('Start Replay').tap()
  await page.getByLabel('Pause Replay').waitFor()
  await page.locator('.trading-btn .trade').tap()
  await chart.tapWhenReady(page.locator('.sheet .submit'))
  await page.locator('.sheet .done').waitFor()
  await chart.emit('closePopup')
  await page.evaluate(() => {
    const { webChartPanelArray, createIndicator, webChart_NewIndexType, webChart_ToolType: T } = window
    // Adds five kinds of volume profile to the main panel before the period changes, so that the
    // change makes them request their data again.
    for (const profileType of ['AAVP', 'PVP', 'VRVP', 'TPO', 'DELTA'] as const) {
      webChart_NewIndexType(createIndicator(T[`INDEX_PROFILES_${profileType}`]), webChartPanelArray[0])
    }
  })
  await chart.emit('changeKLineStyle', 5)

  /** Maps the name of each request to the latest time (ms) in its parameters. */
  const latestTimes = new Map<string, number>()
  // Registered after the indicators were added but before D1 is chosen, so that the requests
  // caused by the change can't be missed.
  page.on('request', (request) => {
    const { pathname, searchParams } = new URL(request.url())
    const requestName = /getVolDistInfo|batch\w+|volKLine\/\w+/.exec(pathname)?.[0]
    if (!requestName) return
    // Searches body and query alike for separate numbers of 10 or 13 digits, which are times in
    // seconds or milliseconds.
    const times = `${request.postData()} ${searchParams}`.match(/\b\d{10}(\d{3})?\b/g) ?? []
    // Brings both units to milliseconds: 1700000000 becomes 1700000000000, while a number of 13
    // digits stays as it is.
    const millis = times.map((time) => Number(time.padEnd(13, '0')))
    // Keeps the latest time over all requests of the same name. The 0 covers a first request
    // without any times, for which `Math.max` would otherwise return -Infinity.
    latestTimes.set(requestName, Math.max(latestTimes.get(requestName) ?? 0, ...millis))
  })
  await chart.choosePeriod('D1')
  await chart.tapWhenReady(page.getByText('Got it'))
  await expect.poll(barLength).toBe(24 * 3_600_000)
  const { replayTime } = await chart.storeState<{ replayTime: number }>('replay')
  // On a busy machine, some requests still have the times of M1 at first.
  await expect.poll(() => [...latestTimes.values()]).toEqual(Array(5).fill(replayTime))
  // The end of the newest bar lies after the replay time, which confirms that the replay stands
  // inside this bar and that the check of the requests wasn't trivial.
  const barEnd = await page.evaluate(() => window.panelPointsMap[window.webChartPanelArray[0].name][0].te)
  expect(barEnd).toBeGreaterThan(replayTime)
  // The order opened on M1 must still be open after the change of the period.
  expect(await chart.storeState('order')).toMatchObject({ userHoldOrderList: [{ orderStatus: 5 }] })
})
