/*
 * Drives a host page that shows the chart page in a frame, and checks the traffic between the two
 * in both directions: messages of the chart appear in the host's log, and the host's controls call
 * functions of the chart. Each test starts with openHost, which waits until the chart has loaded
 * and a symbol has been opened. Mouse input goes through the host page in its coordinates, while
 * results are mostly read inside the frame. Some controls reload the chart page, so after using
 * them a test has to wait for the new page before it reads or drags anything.
 */
import type { Frame, Page } from 'playwright'
import { expect, test } from 'vitest'
import { users } from '../standin/users'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'

/**
 * The property calls exists only in the test that replaces the hooks of the page by recorders.
 */
declare const window: ChartWindow & { calls: unknown }

setUpFixtures()

/** Opens the page of the stand-in host. Returns it with the frame of the chart page, once that page has loaded. */
async function openHost(): Promise<{ host: Page; chart: Frame }> {
  const host = await browser.newPage({ viewport: { width: 1500, height: 950 } })
  await host.goto(standin.address)
  // Looks the frame up again on every attempt, since it may not exist yet. If the frame navigates
  // during the call, evaluate rejects, which counts as not loaded and not as a failure.
  const isChartLoaded = async () => {
    const frame = host.frames().find((candidate) => candidate.url().includes('/chart/'))
    return frame?.evaluate(() => document.readyState === 'complete' && 'env' in window).catch(() => false)
  }
  await expect.poll(isChartLoaded).toBe(true)
  // The host opens the first symbol without user input.
  await host.locator('#talk li.app').filter({ hasText: 'openChart' }).first().waitFor()
  return { host, chart: host.frames().find((candidate) => candidate.url().includes('/chart/'))! }
}

test('the stand-in host receives messages of the chart page as an Android and an iPhone host, and sets the page’s clock', async () => {
  const { host, chart } = await openHost()
  // The log marks messages of the chart page with the class page, and calls by the host with the
  // class app.
  const pageMessages = host.locator('#talk li.page')
  expect(await chart.evaluate(() => window.env)).toMatchObject({
    tlApi: standin.address,
    quoteWs: `ws://127.0.0.1:${standin.port}/quov_push`,
    tickWs: `ws://127.0.0.1:${standin.port}`,
  })
  // The first 13 characters end with the hour, so the minutes and seconds that pass while the page
  // loads don't matter.
  expect(await chart.evaluate(() => new Date().toISOString().slice(0, 13))).toBe('2026-03-18T14')

  await chart.evaluate(() => window.native.addAlarm!('{"from":"android"}'))
  await pageMessages.filter({ hasText: 'addAlarm' }).filter({ hasText: 'android' }).waitFor()
  await chart.evaluate(() => window.native.chartFullScreen!('{"fullType":2}'))
  await host.locator('#phone.turned').waitFor()

  // Changing the device reloads the chart page. The checks below therefore catch errors of
  // evaluate and poll until the new page answers.
  await host.getByText('iPhone', { exact: true }).click()
  // The page also recognises iOS by the message handlers of the web view, because an iPad identifies itself as a Mac.
  await expect.poll(() => chart.evaluate(() => window.isIOS).catch(() => false)).toBe(true)
  // The reloaded page is in full screen like the previous one.
  await expect.poll(() => chart.evaluate(() => document.body.className)).toContain('full-h')
  await chart.evaluate(() => window.getHasDialog())
  await pageMessages.filter({ hasText: 'hasDialog' }).waitFor()
})

test('the controls of the stand-in host call the functions of the chart page with the right data', async () => {
  const { host, chart } = await openHost()
  // Puts recorders in place of the functions that the host calls, so the test sees the exact data
  // and the chart itself doesn't react. getHasDialog reports that no dialog is open, so that Back
  // leaves the chart.
  await chart.evaluate(() => {
    const calls: [string, unknown][] = []
    const hooks = ['openChart', 'login', 'changeAccount', 'updateData', 'exitChart']
    // A hook called without an argument is recorded with undefined, because JSON.parse would throw
    // on it. That is the case for exitChart.
    const entries = hooks.map((name) => [name, (json?: string) => calls.push([name, json && JSON.parse(json)])])
    Object.assign(window, Object.fromEntries(entries), { calls, getHasDialog: () => false })
  })
  // Nobody has signed in yet, so an order makes the host ask for a user first.
  await chart.evaluate(() => window.native.createOrder!())
  await host.locator('#person.asked').waitFor()
  await host.getByText('Mira', { exact: true }).click()
  // The current symbol, silver, is on the watchlist of Mira, the user who has just signed in.
  await host.locator('#talk li.app').filter({ hasText: 'modifyOptional' }).filter({ hasText: '"selected":1' }).waitFor()
  await host.getByText('Demo', { exact: true }).click()
  await host.getByText('EURUSD').click()
  await host.getByText('Red up', { exact: true }).click()
  await host.getByRole('button', { name: 'Back', exact: true }).click()
  const [{ token, accounts }] = users
  // The calls must match in number and order, so an additional call of a recorded hook fails the
  // test too. The entries follow the clicks above, from signing in to Back.
  await expect
    .poll(() => chart.evaluate(() => window.calls))
    .toMatchObject([
      ['login', { uid: '10001', token }],
      ['changeAccount', { acctId: '880002', bindId: accounts[1].bindId, orvToken: accounts[1].token }],
      ['openChart', { symbolId: '5601', selected: true, kline: { t: expect.any(Array) } }],
      ['updateData', { riseColor: '#e63c51', fallColor: '#00a480' }],
      ['exitChart', undefined],
    ])
})

test('the stand-in host shows the news after the chart has been closed', async () => {
  const { host } = await openHost()
  const closedMessage = host.getByText('The chart is closed.')
  await host.getByRole('button', { name: 'Back', exact: true }).click()
  // The message must be seen first. Otherwise, waiting for it to be hidden would succeed even if
  // it had never appeared.
  await closedMessage.waitFor()
  await host.getByText('News', { exact: true }).click()
  await closedMessage.waitFor({ state: 'hidden', timeout: 10_000 })
})

test('in the stand-in host, the mouse works like a finger, and its wheel like a pinch', async () => {
  const { host, chart } = await openHost()
  for (const name of ['Mira', 'Demo']) await host.getByText(name, { exact: true }).click()
  let orderCount = 0
  // Requests of frames are also reported on the page that contains them, so this counts the orders
  // sent by the chart page.
  host.on('request', (request) => {
    if (request.method() === 'POST' && request.url().endsWith('/trade/order')) orderCount++
  })
  const chartState = () =>
    chart.evaluate(() => {
      const { webChartPanelArray, _drawObjArray } = window
      const [{ xOffset, rateLevel }] = webChartPanelArray
      const lines = _drawObjArray.filter(({ points }) => points.length === 2)
      return { xOffset: Math.round(xOffset), rateLevel, lines: lines.length }
    })
  // The box is measured from the corner of the host page, even though the element is in a frame.
  // Its x and y can therefore be added to positions for the host's mouse.
  const chartBox = (await chart.locator('#web-chart-container').boundingBox())!
  // Presses the button at the first point and releases it at the last. With a single point, it is
  // a plain click.
  const drag = async (...points: readonly (readonly [x: number, y: number])[]) => {
    for (const [i, [x, y]] of points.entries()) {
      await host.mouse.move(chartBox.x + x, chartBox.y + y, { steps: 5 })
      if (i === 0) await host.mouse.down()
    }
    // Pauses before the release. Otherwise, the chart would coast.
    await host.waitForTimeout(100)
    await host.mouse.up()
  }

  const countBars = () => chart.evaluate(() => Object.values(window.panelPointsMap).flat().length)
  await expect.poll(countBars).toBeGreaterThan(100)
  const initialState = await chartState()
  await drag([100, 300], [220, 300])
  const stateAfterDrag = await chartState()
  // The mouse moves 120 pixels. The limit of 100 leaves room for a part of the way that may not
  // move the chart.
  expect(stateAfterDrag.xOffset - initialState.xOffset).toBeGreaterThan(100)
  await host.mouse.wheel(0, -100)
  await expect.poll(async () => (await chartState()).rateLevel).toBe(initialState.rateLevel + 5)
  // Browsers report a pinch on a trackpad as a turn of the wheel with the Control key.
  await host.keyboard.down('Control')
  await host.mouse.wheel(0, 15)
  await host.keyboard.up('Control')
  await host.mouse.wheel(-60, 0)
  // The wheel raised the level by 5, and the pinch has to take exactly that back. Apart from the
  // 60 pixels of the sideways turn, the chart must be as it was after the drag, so zooming in and
  // out may not shift it.
  await expect.poll(chartState).toEqual({ ...stateAfterDrag, xOffset: stateAfterDrag.xOffset + 60 })

  await chart.getByLabel('Drawing', { exact: true }).click()
  await chart.getByText('Trendline').click()
  // The sheet must be gone before the first point is set, or the click could land on the sheet
  // instead of the chart.
  await chart.locator('.sheet').first().waitFor({ state: 'detached' })
  await drag([80, 300])
  await chart.getByText('1 /2').waitFor()
  await drag([200, 250])
  await expect.poll(async () => (await chartState()).lines).toBe(1)
  await drag([60, 500])

  await chart.getByLabel('Lots +').click()
  expect(await chart.getByLabel('Lots', { exact: true }).inputValue()).toBe('0.02')
  // Order buttons ignore taps until the user has had time to see them.
  await host.waitForTimeout(700)
  await chart.locator('button[aria-disabled]').first().waitFor({ state: 'detached' })
  await chart.getByRole('button', { name: 'BUY' }).click()
  await chart.getByText('View or manage trade orders').waitFor()
  // One click must send one order. If the page got the click both as a touch and as a mouse event,
  // the count could be 2.
  expect(orderCount).toBe(1)
  // The host shows the result of an order, because the page doesn't.
  await host.getByText('Bought 0.02 at').waitFor()
  // Makes the next order fail, to check that the host reports refusals as well as successes.
  standin.control.fail({ path: '/trade/order', subCode: '1006804' })
  await chart.getByRole('button', { name: 'SELL' }).click()
  await host.getByText('Refused:').waitFor()

  await chart.getByLabel('Indicators', { exact: true }).click()
  const rows = chart.locator('.sheet .list').last()
  await rows.waitFor()
  // Dragging a scrolled list down scrolls it back, and doesn't close its sheet.
  await drag([250, 550], [250, 250])
  await drag([250, 300], [250, 500])
  // Dragging up by 300 pixels and down by 200 leaves the list at about 100. Dividing by 10 before
  // rounding accepts positions from 95 to just under 105.
  await expect.poll(() => rows.evaluate(({ scrollTop }) => Math.round(scrollTop / 10))).toBe(10)
  await chart.getByText('My Favorites').click()
  const [first, second] = (await rows.innerText()).split(/\n+/)
  const firstBox = (await rows.getByText(first, { exact: true }).boundingBox())!
  const secondBox = (await rows.getByText(second, { exact: true }).boundingBox())!
  await host.mouse.move(firstBox.x + 9, firstBox.y + 9)
  await host.mouse.down()
  // A row can be dragged after a long press.
  await host.waitForTimeout(600)
  // The target lies 20 pixels below the top of the second name, so that the dragged row passes it.
  // The intermediate steps let the list follow the movement.
  await host.mouse.move(secondBox.x + 9, secondBox.y + 20, { steps: 10 })
  await host.mouse.up()
  await expect.poll(async () => (await rows.innerText()).split(/\n+/).slice(0, 2)).toEqual([second, first])
})

test('in the stand-in host, dragging with the mouse scrolls a news page and adds nothing to the browser’s history', async () => {
  const { host } = await openHost()
  // The length includes navigations inside frames, so loading the news in the phone could change
  // it as well.
  const historyLength = () => host.evaluate(() => history.length)
  const initialLength = await historyLength()
  await host.getByText('News', { exact: true }).click()
  const title = host.frameLocator('iframe').frameLocator('iframe').getByText('Gold holds its ground')
  const { x, y } = (await title.boundingBox())!
  await host.mouse.move(x + 50, y + 300)
  await host.mouse.down()
  await host.mouse.move(x + 50, y + 100, { steps: 5 })
  await host.mouse.up()
  // The mouse moves up by 200 pixels, and the title has to follow by more than 150.
  await expect.poll(async () => (await title.boundingBox())!.y).toBeLessThan(y - 150)
  // With a new history entry, the browser's Back button would open an old page in the phone.
  expect(await historyLength()).toBe(initialLength)
})

test('in the stand-in host, dragging the chart works as usual while the market runs 20 times as fast', async () => {
  const { host } = await openHost()
  await host.getByText('× 20', { exact: true }).click()
  // Waits until the chart page has reloaded.
  await host.locator('#talk li.app').filter({ hasText: 'openChart' }).nth(1).waitFor()
  // A frame locator finds the frame anew for each action, so it reaches the reloaded page.
  const chart = host.frameLocator('iframe').locator('#web-chart-container')
  const offset = () => chart.evaluate(() => window.webChartPanelArray[0]?.xOffset)
  // Right after the reload, the map of points may not exist yet. The empty object then gives a
  // count of 0, and the poll goes on.
  await expect
    .poll(() => chart.evaluate(() => Object.values(window.panelPointsMap ?? {}).flat().length))
    .toBeGreaterThan(100)
  const initialOffset = await offset()
  const chartBox = (await chart.boundingBox())!
  await host.mouse.move(chartBox.x + 80, chartBox.y + 60)
  await host.mouse.down()
  await host.waitForTimeout(100)
  await host.mouse.move(chartBox.x + 180, chartBox.y + 60, { steps: 5 })
  await host.mouse.up()
  await expect.poll(offset).toBeGreaterThan(initialOffset + 90)
})

test('typing a date sets the market time with a single request, and the host page shows the current speed of the market', async () => {
  const { host } = await openHost()
  const clockRequests: (string | null)[] = []
  host.on('request', (request) => request.url().endsWith('/control/clock') && clockRequests.push(request.postData()))
  // Clicks near the left edge to start in the first part of the field, from where typing moves on
  // from part to part.
  await host.getByLabel('Market time').click({ position: { x: 18, y: 15 } })
  // Day and month are equal, so their order, which depends on the language, doesn't matter.
  await host.keyboard.type('030320250330a', { delay: 100 })
  // The list must hold exactly one request. Sending every valid date in between, such as one with
  // an unfinished year, would add entries and fail the test.
  await expect.poll(() => clockRequests).toEqual([JSON.stringify({ now: Date.UTC(2025, 2, 3, 3, 30) })])

  await host.getByText('× 20', { exact: true }).click()
  await expect.poll(() => standin.clock.speed).toBe(20)
  // Simulates a restart of the stand-in while its page is open.
  await host.route('**/control/stocks', (route) => route.abort())
  // Waits until a request has really failed, so that the host page has noticed the interruption
  // before the speed changes.
  await host.waitForEvent('requestfailed', (request) => request.url().endsWith('/control/stocks'))
  standin.clock.set(undefined, 1)
  await host.unrouteAll()
  await expect.poll(() => host.getByLabel('× 1', { exact: true }).isChecked()).toBe(true)
})
