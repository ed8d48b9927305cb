/** A trader goes into the past with the symbol on the chart, and comes back to the chart as it was. */
import { beforeEach, expect, test } from 'vitest'
import { call, trader } from '../standin/testing'
import { users } from '../standin/users'
import { ChartPage, gold, takeTool } from './chartPage'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

const fiveMinutes = 300_000

let chart: ChartPage

setStage()
beforeEach(async () => {
  const [user] = users
  chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], more: { fullType: '1' } })
  await chart.hasBars()
})

interface ReplayFacts {
  replayUserSetting: { reviewId: number }
  replayState: number
  startTime: number
}
const replay = () => chart.store<ReplayFacts>('replay')

/** ms from one bar to the next. Around a market's closing hour, and over a weekend, it is another. */
async function barLength(): Promise<number> {
  const starts = (await chart.bars()).map(([start]) => start)
  const lengths = starts.slice(1).map((start, i) => starts[i] - start)
  return lengths.sort((a, b) => a - b)[lengths.length >> 1]
}

/** What the user would miss: the chart's name and share link, its period, and the lines on it. */
async function liveChart() {
  const { panelData, currentPeriod } = await chart.store<{
    panelData: { panelName: string }
    currentPeriod: { name: string }
  }>('chart')
  const lines = await chart.page.evaluate(
    () => Object(window)._drawObjArray.filter(({ type }: { type: number }) => type === 6).length,
  )
  const [saved] = await chart.savedCharts()
  return { name: panelData.panelName, shareId: saved?.record.shareId, period: currentPeriod.name, lines }
}

test('a replay shows nothing of the future, and leaves the live chart with its lines, link, period, view and saved self', async () => {
  const { page } = chart
  const hand = await Hand.on(page)
  await chart.choosePeriod('M5')
  await expect.poll(barLength).toBe(fiveMinutes)
  const drawLine = async (y: number) => {
    await takeTool(page, 6)
    await hand.tap({ x: 150, y })
  }
  await drawLine(300)
  await page.getByLabel('More').tap()
  await page.locator('.sheet .key', { hasText: 'Share Chart' }).tap()
  await page.getByRole('switch', { name: 'Share Chart' }).tap()
  await expect.poll(async () => (await liveChart()).shareId).toBeTruthy()
  await chart.emit('closePopup')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  // The save of the second line still waits when the replay begins.
  await drawLine(400)
  await chart.scrollBack(60)
  const before = { ...(await liveChart()), middle: await chart.middleTime() }
  expect(before).toMatchObject({ period: 'M5', lines: 2 })
  await chart.askScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  const { startTime } = await replay()
  expect((await chart.bars())[0][0]).toBe(startTime - fiveMinutes)
  expect(await liveChart()).toMatchObject({ period: 'M5', lines: 0 })

  await chart.choosePeriod('M15')
  await chart.tapSeen(page.getByText('Got it'))
  await expect.poll(barLength).toBe(3 * fiveMinutes)
  expect((await chart.bars())[0][0]).toBeLessThan(startTime)

  await chart.call('getHasDialog')
  await expect.poll(async () => ({ ...(await liveChart()), middle: await chart.middleTime() })).toEqual(before)
  await chart.expectMarketBars(0, 5)
  const saved = await chart.savedCharts()
  expect(saved.map(({ record, period }) => [Object(record).name, Object(record).drawList.length, period])).toEqual([
    [before.name, 2, 'M5'],
  ])
})

test('price scales that were set by hand, also below the chart, are after a replay as they were', async () => {
  const { page } = chart
  const hand = await Hand.on(page)
  const macd = 307
  await chart.addIndicators(macd)
  /** For each panel: its height, and the values at its top and its foot. */
  const scales = () =>
    page.evaluate(() => {
      const { webChartPanelArray, getValueByY } = Object(window)
      return webChartPanelArray.map((panel: { height: number }) => [
        Math.round(panel.height),
        ...[0, panel.height].map((y) => Number(getValueByY(y, panel))),
      ])
    })
  const swipe = (x: number, from: number, to: number) =>
    hand.swipe(
      [from, to].map((y) => ({ x, y })),
      200,
      200,
    )
  const [untouched, [height]] = [await scales(), (await scales())[0]]
  for (const y of [height / 2, height + 40]) await swipe(370, y, y + 60)
  await swipe(150, 300, 220)
  const before = await scales()
  for (const [i, [, top, foot]] of before.entries()) expect([top, foot]).not.toEqual(untouched[i].slice(1))

  await chart.askScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  // Nobody leaves it before it has been painted.
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))))
  await chart.call('getHasDialog')
  await expect.poll(scales).toEqual(before)
})

test('a replay from an adjusted chart begins in its middle, with the prices at which was traded', async () => {
  // Adjusted ones are half of them.
  await chart.page.route(/postOrvKline/, async (route) => {
    const answer = await route.fetch()
    const body = await answer.json()
    const halve = (prices: number[]) => prices.map((price) => price / 2)
    if (route.request().postDataJSON().exType) for (const name of 'ohlc') body.data[name] = halve(body.data[name])
    await route.fulfill({ response: answer, json: body })
  })
  await chart.emit('changeAdjustment', 1)
  await expect.poll(async () => (await chart.bars())[9][4]).toBeLessThan(2000)
  const middle = (await chart.bars())[250]
  await chart.askScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  const [newest, ...older] = await chart.bars()
  expect(newest[0]).toBe(middle[0])
  expect(older.filter(([, , , low]) => low < 2000)).toEqual([])
})

test('a symbol that the host opens during a replay comes with its live chart', async () => {
  const euro = '5601'
  await chart.askScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  await chart.openSymbol(euro)
  await expect.poll(async () => (await chart.store<{ replayMode: number }>('replay')).replayMode).toBe(0)
  await chart.hasBars(500)
  await chart.expectMarketBars(1, 1, euro)
})

test('a symbol whose terms were awaited when the replay began has its own live chart afterwards', async () => {
  const yen = '5602'
  const { page } = chart
  await chart.hasBars(500)
  let lose = () => {}
  const lost = new Promise<void>((resolve) => {
    lose = resolve
  })
  await page.route(/trade\/symbol/, (route) => lost.then(() => route.abort()), { times: 1 })
  await chart.emit('changeStock', standin.control.stock({ symbolId: yen }))
  await chart.askScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  lose()
  await chart.call('getHasDialog')
  await expect.poll(() => page.evaluate(() => Object(window).webChartPanelArray[0]?.stock.symbolId)).toBe(yen)
  await chart.isLoaded()
  await chart.expectMarketBars(1, 1, yen)
})

test('a finger plays a replay: from the menu to its start, an order, a pause, another period, its end, and back', async () => {
  const { page } = chart
  const before = await liveChart()
  const tool = (name: string) => page.locator('.replay-tool').getByRole('button', { name, exact: true })
  await page.getByLabel('More').tap()
  await page.locator('.sheet .key', { hasText: 'Replay' }).tap()
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  expect(await tool('Stop Replay').isDisabled()).toBe(true)

  await tool('Training').tap()
  await page.getByText('Past 6M').tap()
  standin.control.delay({ path: 'symbol/rate' })
  await page.getByText('Confirm', { exact: true }).tap()
  await page.locator('.first-load').waitFor()
  standin.control.calm()
  await expect.poll(async () => new Date((await replay()).startTime).getUTCMonth()).toBe(8)
  await expect.poll(async () => (await replay()).replayState).toBe(1)

  await page.getByLabel('Replay Speed').tap()
  await page.getByText('10x').tap()
  const [[start]] = await chart.bars()
  await tool('Start Replay').tap()
  await expect.poll(async () => (await chart.bars())[0][0]).toBeGreaterThan(start)
  expect(await tool('Training').isDisabled()).toBe(true)
  await page.locator('.trading-btn .trade').tap()
  await chart.tapSeen(page.locator('.sheet .submit'))
  await page.locator('.sheet .done').waitFor()
  expect(await page.locator('.sheet header', { has: page.locator('.done') }).textContent()).toMatch(/XAU\/USD\s*Gold$/)
  const tip = page.getByText('View or manage trade orders')
  expect(await tip.count()).toBe(0)
  await chart.emit('closePopup')
  await tip.waitFor()
  await page.touchscreen.tap(100, 300)
  await page.locator('.trading-btn').getByLabel('Close').tap()
  expect([await tip.count(), (await replay()).replayState]).toEqual([0, 3])

  await chart.choosePeriod('H4')
  await chart.tapSeen(page.getByText('Got it'))
  await expect.poll(barLength).toBe(4 * 3_600_000)
  await tool('Start Replay').tap()
  await tool('Pause Replay').waitFor()
  await chart.tapSeen(tool('Stop Replay'))
  await expect.poll(async () => (await replay()).replayState).toBe(4)
  expect(await chart.store('order')).toMatchObject({ userHoldOrderList: [] })
  await expect.poll(() => page.locator('.sheet .row', { hasText: 'Trades' }).textContent()).toContain('1 / 0.01 lots')
  await page.evaluate(() => {
    Object.assign(window, { native: { saveImage: (json: string) => Object.assign(window, { saved: json }) } })
  })
  const isTold = page.getByText('Saved', { exact: true }).waitFor()
  await page.getByText('Save as Image').tap()
  await page.waitForFunction(() => JSON.parse(Object(window).saved ?? '{}').base64?.length > 10_000)
  await isTold
  await page.locator('.sheet-head').getByLabel('Close').tap()
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await page.locator('.replay-tool').getByLabel('More').tap()
  await page.getByText('Replay History').tap()
  await page.locator('.sheet .row', { hasText: 'USD' }).first().waitFor()
  await chart.emit('closePopup')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })

  await tool('Exit Replay Mode').tap()
  await expect.poll(liveChart).toEqual(before)
})

test('on a small turned phone a long name leaves each key of a replay its width, and another speed moves none', async () => {
  const [user] = users
  const visit = { lang: 'fr', user, account: user.accounts[0], more: { fullType: '2' } }
  chart = await ChartPage.open(browser, standin, { ...visit, symbolId: '5802' })
  const { page } = chart
  await page.setViewportSize({ width: 568, height: 320 })
  await chart.hasBars()
  await chart.askScreen('toReplay')
  await page.locator('.replay-tool .now:enabled').waitFor()
  const keys = () =>
    page.locator('.replay-tool > :not(.symbol, .wide)').evaluateAll((elements) =>
      elements.map((element) => {
        const { left, width } = element.getBoundingClientRect()
        return { left, width }
      }),
    )
  const before = await keys()
  expect(before).toHaveLength(9)
  for (const { width } of before) expect(width).toBeGreaterThanOrEqual(36)
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(568)

  const speed = page.locator('.replay-tool .speed')
  await speed.tap()
  await page.locator('.option', { hasText: '0.5x' }).tap()
  await expect.poll(() => speed.innerText()).toBe('0.5x')
  expect(await keys()).toEqual(before)

  // Two currencies are no long name: of one alone nobody knows the pair.
  const name = page.locator('.replay-tool .symbol .cut')
  const room = () => name.evaluate(({ clientWidth, scrollWidth }) => clientWidth - scrollWidth)
  expect(await room()).toBeLessThan(0)
  await page.evaluate(
    (pair) => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      Object.assign($pinia.state.value.variety.replayStock, pair)
    },
    standin.control.stock({ symbolId: gold }),
  )
  await expect.poll(() => name.innerText()).toBe('XAU/USD,')
  expect(await room()).toBe(0)
  for (const { width } of await keys()) expect(width).toBeGreaterThanOrEqual(36)

  // When it turns back, the page is wider than the phone for a moment, and yet doesn't slide.
  await page.setViewportSize({ width: 320, height: 568 })
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBeGreaterThan(320)
  const hand = await Hand.on(page)
  await hand.swipe(
    [
      { x: 250, y: 540 },
      { x: 50, y: 540 },
    ],
    200,
  )
  expect(await page.evaluate(() => scrollX)).toBe(0)
})

test('the tab that folds the toolbar leaves every key of a replay to the finger, and every date of the chart in sight', async () => {
  const { page } = chart
  await page.evaluate(() => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    $pinia.state.value.chart.setting.quickTradePos = 0
  })
  await chart.askScreen('toReplay')
  await page.locator('.replay-tool .now:enabled').waitFor()
  const fold = page.locator('.full-toolbar .fold')
  const covered = () =>
    page.locator('.replay-tool button:enabled').evaluateAll((keys) =>
      keys.flatMap((key) => {
        const { left, top, width, height } = key.getBoundingClientRect()
        const seen = [0.1, 0.5, 0.9].map((share) => document.elementFromPoint(left + width / 2, top + height * share))
        return seen.every((element) => key.contains(element)) ? [] : [key.outerHTML]
      }),
    )
  for (const [width, height, fullType] of [
    [320, 568, 1],
    [568, 320, 2],
  ]) {
    await page.setViewportSize({ width, height })
    await chart.call('chartFullScreen', JSON.stringify({ fullType }))
    await expect.poll(() => page.locator('.replay-tool .symbol').count()).toBe(fullType - 1)
    await expect.poll(covered).toEqual([])
    await fold.tap()
    await page.locator('.full-toolbar .bar').waitFor({ state: 'detached' })
    await expect.poll(covered).toEqual([])
    const plot = (await page.locator('#web-chart-container').boundingBox())!
    expect((await fold.boundingBox())?.y).toBeGreaterThanOrEqual(plot.y + plot.height)
    await chart.tapSeen(fold)
    await page.locator('.full-toolbar .bar').waitFor()
  }
})

test('a finger trains on what the service picks, after a look at a test, too, and finds the result in the statistics', async () => {
  const { page } = chart
  const tool = page.locator('.replay-tool')
  const fromMenu = async (name: string) => {
    await tool.getByLabel('More').tap()
    await page.locator('.option', { hasText: name }).tap()
  }
  const begins = () => expect.poll(async () => (await replay()).replayState).toBe(1)
  const train = (place: string, name: string) =>
    page.locator(`.sheet ${place}`, { hasText: name }).first().getByText('Replay', { exact: true }).tap()
  const { currentPeriod: before } = await chart.store<{ currentPeriod: { name: string } }>('chart')
  await chart.askScreen('toReplay')
  await begins()
  const lookAtTest = async () => {
    await page.locator('.sheet .row', { hasText: ', Test' }).first().getByText('Open Chart').tap()
    await tool.getByText('Test').waitFor()
    await chart.isLoaded()
  }
  await fromMenu('Replay History')
  await lookAtTest()

  await fromMenu('Specialized Training')
  await train('.row', 'End of the bond purchases')
  await chart.tapSeen(page.getByText('Got it'))
  await begins()
  await tool.getByText('Training').waitFor()
  expect(await chart.store('chart')).toMatchObject({ currentPeriod: { name: 'MN1', delete: false } })
  expect(new Date((await replay()).startTime)).toEqual(new Date(Date.UTC(2026, 0, 22, 13)))

  await fromMenu('Specialized Training')
  await page.getByText('Classic Patterns').tap()
  await page.locator('.sheet .period').tap()
  await page.locator('.option', { hasText: before.name }).tap()
  await train('article', 'Double Top')
  await chart.tapSeen(page.getByText('Got it'))
  await begins()
  await tool.getByLabel('Start Replay').tap()
  await tool.getByLabel('Pause Replay').waitFor()
  await page.locator('.trading-btn .trade').tap()
  await chart.tapSeen(page.locator('.sheet .submit'))
  await page.locator('.sheet .done').waitFor()
  await chart.emit('closePopup')
  await chart.tapSeen(tool.getByLabel('Stop Replay'))
  await expect.poll(() => page.locator('.sheet .row', { hasText: 'Trades' }).textContent()).toContain('1 / 0.01 lots')
  const result = await page.locator('.sheet header strong').textContent()
  await chart.call('setShareReplayContent', 'Can you do better?')
  await expect.poll(() => page.locator('.card').textContent()).toContain('Can you do better?')
  await chart.emit('closePopup')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })

  await fromMenu('Replay History')
  const statistics = page.locator('.sheet canvas')
  const { width = 0 } = (await statistics.boundingBox()) ?? {}
  await statistics.tap({ position: { x: width * 0.8, y: 100 } })
  expect(await page.locator('.sheet figure dl').textContent()).toContain(result?.trim())

  await lookAtTest()
  await tool.getByText('Test').tap()
  await page.locator('.sheet').getByText('Training').tap()
  await page.getByText('Confirm', { exact: true }).tap()
  await begins()
  await tool.getByText('Training').waitFor()
})

/** Where the page would wait for so many ms, it waits for others. */
const changeWaits = (usual: number, others: number) =>
  chart.page.evaluate(
    ([from, to]) => {
      const { setTimeout: wait } = window
      const changed = (run: () => void, ms?: number, ...given: []) => wait(run, ms === from ? to : ms, ...given)
      Object.assign(window, { setTimeout: changed })
    },
    [usual, others],
  )

test('a replay is saved, and taken up again where it was; what a lost answer costs works the next time', async () => {
  const { page } = chart
  await chart.askScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  // Silence is taken for a lost answer sooner than usual.
  await changeWaits(15_000, 3000)
  const lose = (path: string) => standin.control.delay({ path, times: 1 })
  const start = page.getByLabel('Start Replay')
  const isBusy = (name: string) => page.getByLabel(name).getAttribute('aria-busy')
  const before = await chart.bars()
  lose('addViewInfo')
  await start.tap()
  await expect.poll(() => isBusy('Start Replay')).toBe('true')
  await page.getByText('Unable to start the replay').waitFor()
  expect([await isBusy('Start Replay'), (await replay()).replayState]).toEqual(['false', 1])
  expect(await chart.bars()).toEqual(before)

  const openArchive = async () => {
    await page.locator('.replay-tool').getByLabel('More').tap()
    await page.locator('.option', { hasText: 'Save' }).tap()
  }
  await start.tap()
  await page.getByLabel('Pause Replay').waitFor()
  await openArchive()
  expect((await replay()).replayState).toBe(3)
  await page.getByText('Save Now').tap()
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  const [[saved]] = await chart.bars()
  const { reviewId } = (await replay()).replayUserSetting
  lose('addReviewArchive')
  await openArchive()
  await page.getByText('Open Chart').tap()
  await page.locator('.van-dialog__confirm').tap()
  await page.getByText('Unable to load the archive').waitFor()
  await openArchive()
  await page.getByText('Open Chart').tap()
  await expect.poll(async () => (await replay()).replayState).toBe(3)
  expect((await replay()).replayUserSetting.reviewId).toBeGreaterThan(reviewId)
  expect((await chart.bars())[0][0]).toBe(saved)
})

test('the finished replay comes into the history with all of its orders, and opens again after a question', async () => {
  const { page } = chart
  await chart.askScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  await page.getByLabel('Start Replay').tap()
  await page.getByLabel('Pause Replay').waitFor()
  await page.locator('.replay-tool').getByLabel('More').tap()
  await page.getByText('Replay History').tap()
  await page.getByText('Open Chart').first().tap()
  await page.getByText('will end the current one').waitFor()
  await page.locator('.van-dialog__cancel').tap()
  expect((await replay()).replayState).toBe(3)

  await page.locator('.trading-btn .trade').tap()
  await chart.tapSeen(page.locator('.sheet .submit'))
  await page.locator('.sheet .done').waitFor()
  await chart.emit('closePopup')
  await expect.poll(() => page.locator('.sheet').count()).toBe(0)
  // Half of the order closes now, the rest with the replay.
  await page.evaluate(async () => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    const orders = $pinia._s.get('order')
    const [{ orderId, ticketAmount }] = orders.holdList
    await orders.closeOrder({ orderId, ticketAmount: ticketAmount / 2 })
  })
  standin.control.delay({ path: 'closeOrderBatch' })
  await chart.tapSeen(page.getByLabel('Stop Replay'))
  // The trader doesn't wait for the result.
  await page.locator('.sheet-head').getByLabel('Close').tap()
  await expect.poll(() => page.locator('.sheet').count()).toBe(0)
  await page.locator('.replay-tool').getByLabel('More').tap()
  await page.getByText('Replay History').tap()
  // The service doesn't know all of it yet when the list opens.
  await page.locator('.sheet .row').first().waitFor()
  standin.control.calm()
  await page.locator('.sheet .row', { hasText: 'Just now' }).getByText('Open Chart').tap()
  const trades = async () => {
    type Order = Record<'orderType' | 'uniqueCode' | 'digits' | 'checkFlag', unknown>
    const { userHistoryOrderList: orders } = await chart.store<{ userHistoryOrderList: Order[] }>('order')
    // As the service gives them.
    const reopened = orders.filter(({ orderType, checkFlag }) => orderType === 0 && checkFlag)
    return reopened.map(({ uniqueCode, digits }) => [uniqueCode, digits])
  }
  await expect.poll(trades).toEqual(Array(2).fill(['XAU-USD', 2]))
})

test('a training’s result counts every order, however late or lost what the service is told of them, and is unknown before', async () => {
  const { page } = chart
  await chart.askScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  await page.getByLabel('Start Replay').tap()
  await page.getByLabel('Pause Replay').waitFor()
  standin.control.delay({ ms: 700, path: 'addOrder' })
  standin.control.fail({ status: 503, path: 'closeOrderBatch' })
  // No other bar comes before the stop, and after a second failure nothing but a tap has the page try again.
  await chart.emit('replay_pause')
  await changeWaits(2000, 600_000)
  let failures = 0
  page.on('response', (answer) => {
    if (answer.status() === 503) failures++
  })
  /** Two orders open, one closes, and the replay is stopped in the same moment. */
  const profit = await page.evaluate(async () => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    const [orders, { currentPrice }] = [$pinia._s.get('order'), $pinia._s.get('replay')]
    const buy = { orderType: 0, price: currentPrice.buy + 3, ticketAmount: 100 }
    const { orderId } = await orders.createdOrder(buy)
    await orders.createdOrder(buy)
    await orders.closeOrder({ orderId, ticketAmount: 100 })
    return orders.holdList[0].totalProfit + orders.historyList[1].totalProfit
  })
  expect(profit).toBeLessThan(-600)
  await chart.tapSeen(page.getByLabel('Stop Replay'))
  const again = page.locator('.sheet').getByText('Please try again.')
  await again.waitFor()
  const row = (name: string) => page.locator('.sheet .row', { hasText: name }).textContent()
  expect([await page.locator('.sheet header strong').textContent(), await row('Trades')]).toEqual([
    expect.stringMatching(/^\s*--\s*$/),
    expect.stringContaining('-- / -- lots'),
  ])

  await expect.poll(() => failures).toBe(2)
  standin.control.calm()
  await again.tap()
  await expect.poll(() => row('Trades')).toContain('2 / 2.00 lots')
  const result = `${profit.toFixed(2)} USD`
  expect(await page.locator('.sheet header strong').textContent()).toContain(result)
  await chart.emit('closePopup')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await page.locator('.replay-tool').getByLabel('More').tap()
  await page.getByText('Replay History').tap()
  await expect.poll(() => page.locator('.sheet .words').first().textContent()).toContain(result)
})

test('a training that ends without a line shows its end, and is in the history though the page was closed at once', async () => {
  const { page } = chart
  await chart.askScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  await page.getByLabel('Start Replay').tap()
  await page.getByLabel('Pause Replay').waitFor()
  await page.locator('.trading-btn .trade').tap()
  standin.control.fail({ status: 503, path: 'addOrder' })
  await chart.tapSeen(page.locator('.sheet .submit'))
  await page.locator('.sheet .done').waitFor()
  await chart.emit('closePopup')
  await page.context().setOffline(true)
  await chart.tapSeen(page.getByLabel('Stop Replay'))
  await page.getByText('XAU-USD Training Ended').waitFor()
  const { reviewId } = (await replay()).replayUserSetting
  await page.context().setOffline(false)
  await page.reload()
  standin.control.calm()
  const newest = async () => {
    const { data } = await call(standin, trader, 'GET /review/getInfoList', { pageIndex: 1, pageSize: 1 })
    return data.pageDatas
  }
  await expect.poll(newest).toMatchObject([{ reviewId, transactionsNum: 1 }])
})

test('a replay tells no price of today, in full screen or outside, whether it knows its own or not', async () => {
  const { page } = chart
  const showPage = async (isFull: boolean) => {
    await chart.call('chartFullScreen', JSON.stringify({ fullType: Number(isFull) }))
    await expect.poll(() => page.locator('.variety-info').isVisible()).toBe(!isFull)
  }
  const shown = async () => {
    const quick = await page.locator('.quick-trade .sell .num').textContent()
    await showPage(false)
    const header = page.locator('.variety-info')
    const prices = [
      await header.locator('.variety-price strong').textContent(),
      await header.locator('dd').allTextContents(),
    ]
    await showPage(true)
    return [quick, ...prices].flat()
  }
  const unknown = ['---', ...Array(7).fill('--')]
  standin.control.delay({ path: 'symbol/rate' })
  standin.control.fail({ status: 500, path: 'symbol/rate', times: 1 })
  const asked = page.waitForRequest(/symbol\/rate/)
  await chart.askScreen('toReplay')
  await asked
  expect(await shown()).toEqual(unknown)
  const isTold = page.getByText('Unable to load the specification').waitFor()
  standin.control.calm()
  await isTold
  expect(await shown()).toEqual(unknown)

  // Another period is another try.
  await chart.choosePeriod('M15')
  await chart.tapSeen(page.getByText('Got it'))
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  const close = (await chart.bars())[0][4].toFixed(2)
  expect(await shown()).toEqual([close, close, '--', '--', expect.any(String), '--', '--', close])
  await chart.call('getHasDialog')
  await chart.isLoaded()
  // What the symbol cost before the replay is no price either: a new one is on its way.
  await expect.poll(async () => (await shown()).some((text) => text?.startsWith('--'))).toBe(false)
})

test('within the newest bar of a longer period a replay goes on, and asks for no volumes of its future', async () => {
  const { page } = chart
  await chart.choosePeriod('M1')
  await expect.poll(barLength).toBe(60_000)
  await chart.hasBars(500)
  await chart.askScreen('toReplay')
  await expect.poll(async () => (await replay()).replayState).toBe(1)
  await page.getByLabel('Start Replay').tap()
  await page.getByLabel('Pause Replay').waitFor()
  await page.locator('.trading-btn .trade').tap()
  await chart.tapSeen(page.locator('.sheet .submit'))
  await page.locator('.sheet .done').waitFor()
  await chart.emit('closePopup')
  await page.evaluate(() => {
    const { webChartPanelArray, createIndicator, webChart_NewIndexType, webChart_ToolType: T } = Object(window)
    for (const kind of ['AAVP', 'PVP', 'VRVP', 'TPO', 'DELTA']) {
      webChart_NewIndexType(createIndicator(T[`INDEX_PROFILES_${kind}`]), webChartPanelArray[0])
    }
  })
  await chart.emit('changeKLineStyle', 5)

  /** The latest time, ms, that each call asks for. */
  const latest = new Map<string, number>()
  page.on('request', (request) => {
    const { pathname, searchParams } = new URL(request.url())
    const call = /getVolDistInfo|batch\w+|volKLine\/\w+/.exec(pathname)?.[0]
    if (!call) return
    const times = `${request.postData()} ${searchParams}`.match(/\b\d{10}(\d{3})?\b/g) ?? []
    const millis = times.map((time) => Number(time.padEnd(13, '0')))
    latest.set(call, Math.max(latest.get(call) ?? 0, ...millis))
  })
  await chart.choosePeriod('D1')
  await chart.tapSeen(page.getByText('Got it'))
  await expect.poll(barLength).toBe(24 * 3_600_000)
  const { replayTime } = await chart.store<{ replayTime: number }>('replay')
  // On a busy machine some still ask for M1.
  await expect.poll(() => [...latest.values()]).toEqual(Array(5).fill(replayTime))
  const end = await page.evaluate(() => Object(window).panelPointsMap[Object(window).webChartPanelArray[0].name][0].te)
  expect(end).toBeGreaterThan(replayTime)
  expect(await chart.store('order')).toMatchObject({ userHoldOrderList: [{ orderStatus: 5 }] })
})
