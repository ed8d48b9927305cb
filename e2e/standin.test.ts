import type { Frame, Page } from 'playwright'
import { expect, test } from 'vitest'
import { users } from '../standin/users'
import { browser, setStage, standin } from './fixtures'

setStage()

/** The host page, once the chart page in its phone has the bridge. */
async function openHost(): Promise<{ host: Page; chart: Frame }> {
  const host = await browser.newPage({ viewport: { width: 1500, height: 950 } })
  await host.goto(standin.address)
  const chart = async () => {
    const frame = host.frames().find((known) => known.url().includes('/chart/'))
    return frame?.evaluate(() => document.readyState === 'complete' && 'env' in window).catch(() => false)
  }
  await expect.poll(chart).toBe(true)
  // The host opens its symbol by itself.
  await host.locator('#talk li.app').filter({ hasText: 'openChart' }).first().waitFor()
  return { host, chart: host.frames().find((known) => known.url().includes('/chart/'))! }
}

test('the host frames the chart page, hears it as an Android and as an iPhone host, and gives it the market’s time', async () => {
  const { host, chart } = await openHost()
  const said = host.locator('#talk li.page')
  expect(await chart.evaluate(() => window.env)).toMatchObject({
    tlApi: standin.address,
    quoteWs: `ws://127.0.0.1:${standin.port}/quov_push`,
    tickWs: `ws://127.0.0.1:${standin.port}`,
  })
  expect(await chart.evaluate(() => new Date().toISOString().slice(0, 13))).toBe('2026-03-18T14')

  await chart.evaluate(() => Object(window).native.addAlarm('{"from":"android"}'))
  await said.filter({ hasText: 'addAlarm' }).filter({ hasText: 'android' }).waitFor()
  await chart.evaluate(() => Object(window).native.chartFullScreen('{"fullType":2}'))
  await host.locator('#phone.turned').waitFor()

  await host.getByText('iPhone', { exact: true }).click()
  // The page knows it by its handlers: an iPad calls itself a Mac.
  await expect.poll(() => chart.evaluate(() => Object(window).isIOS).catch(() => false)).toBe(true)
  // The new page fills the phone as the one before it.
  await expect.poll(() => chart.evaluate(() => document.body.className)).toContain('full-h')
  await chart.evaluate(() => Object(window).getHasDialog())
  await said.filter({ hasText: 'hasDialog' }).waitFor()
})

test('the host’s levers call the page’s hooks with what they need', async () => {
  const { host, chart } = await openHost()
  await chart.evaluate(() => {
    const calls: [string, unknown][] = []
    const hooks = ['openChart', 'login', 'changeAccount', 'updateData', 'exitChart']
    const entries = hooks.map((name) => [name, (json?: string) => calls.push([name, json && JSON.parse(json)])])
    Object.assign(window, Object.fromEntries(entries), { calls, getHasDialog: () => false })
  })
  await chart.evaluate(() => Object(window).native.createOrder())
  await host.locator('#person.asked').waitFor()
  await host.getByText('Mira', { exact: true }).click()
  // Silver is on her watchlist.
  await host.locator('#talk li.app').filter({ hasText: 'modifyOptional' }).filter({ hasText: '"selected":1' }).waitFor()
  await host.getByText('Demo', { exact: true }).click()
  await host.getByText('EURUSD').click()
  await host.getByText('Red rises', { exact: true }).click()
  await host.getByRole('button', { name: 'Back', exact: true }).click()
  const [{ token, accounts }] = users
  await expect
    .poll(() => chart.evaluate(() => Object(window).calls))
    .toMatchObject([
      ['login', { uid: '10001', token }],
      ['changeAccount', { acctId: '880002', bindId: accounts[1].bindId, orvToken: accounts[1].token }],
      ['openChart', { symbolId: '5601', selected: true, kline: { t: expect.any(Array) } }],
      ['updateData', { riseColor: '#e63c51', fallColor: '#00a480' }],
      ['exitChart', undefined],
    ])
})

test('a mouse on a desk is a finger on the phone, and its wheel two', async () => {
  const { host, chart } = await openHost()
  for (const name of ['Mira', 'Demo']) await host.getByText(name, { exact: true }).click()
  let orders = 0
  host.on('request', (request) => {
    if (request.method() === 'POST' && request.url().endsWith('/trade/order')) orders++
  })
  const view = () =>
    chart.evaluate(() => {
      const { webChartPanelArray, _drawObjArray } = Object(window)
      const [{ xOffset, rateLevel }] = webChartPanelArray
      const drawn = _drawObjArray.filter(({ points }: { points: object[] }) => points.length === 2)
      return { xOffset: Math.round(xOffset), rateLevel, lines: drawn.length }
    })
  const corner = (await chart.locator('#web-chart-container').boundingBox())!
  const press = async (...way: readonly (readonly [x: number, y: number])[]) => {
    for (const [i, [x, y]] of way.entries()) {
      await host.mouse.move(corner.x + x, corner.y + y, { steps: 5 })
      if (i === 0) await host.mouse.down()
    }
    // Who rests before he lets go leaves the chart there.
    await host.waitForTimeout(100)
    await host.mouse.up()
  }

  const loaded = () => chart.evaluate(() => Object.values(Object(window).panelPointsMap).flat().length)
  await expect.poll(loaded).toBeGreaterThan(100)
  const start = await view()
  await press([100, 300], [220, 300])
  const dragged = await view()
  expect(dragged.xOffset - start.xOffset).toBeGreaterThan(100)
  await host.mouse.wheel(0, -100)
  await expect.poll(async () => (await view()).rateLevel).toBe(start.rateLevel + 5)
  // As two fingers on a trackpad do that come together.
  await host.keyboard.down('Control')
  await host.mouse.wheel(0, 15)
  await host.keyboard.up('Control')
  await host.mouse.wheel(-60, 0)
  await expect.poll(view).toEqual({ ...dragged, xOffset: dragged.xOffset + 60 })

  await chart.getByLabel('Drawing', { exact: true }).click()
  await chart.getByText('Trendline').click()
  await chart.locator('.sheet').first().waitFor({ state: 'detached' })
  await press([80, 300])
  await chart.getByText('1 /2').waitFor()
  await press([200, 250])
  await expect.poll(async () => (await view()).lines).toBe(1)
  await press([60, 500])

  await chart.getByLabel('Lots +').click()
  expect(await chart.getByLabel('Lots', { exact: true }).inputValue()).toBe('0.02')
  // What costs money opens once it has been seen.
  await host.waitForTimeout(700)
  await chart.locator('button[aria-disabled]').first().waitFor({ state: 'detached' })
  await chart.getByRole('button', { name: 'BUY' }).click()
  await chart.getByText('View or manage trade orders').waitFor()
  expect(orders).toBe(1)
  // The page itself shows nothing of it.
  await host.getByText('Bought 0.02 at').waitFor()
  standin.control.fail({ path: '/trade/order', subCode: '1006804' })
  await chart.getByRole('button', { name: 'SELL' }).click()
  await host.getByText('Refused:').waitFor()

  await chart.getByLabel('Indicators', { exact: true }).click()
  const rows = chart.locator('.sheet .list').last()
  await rows.waitFor()
  // A list that was scrolled goes back, and its sheet stays.
  await press([250, 550], [250, 250])
  await press([250, 300], [250, 500])
  await expect.poll(() => rows.evaluate(({ scrollTop }) => Math.round(scrollTop / 10))).toBe(10)
  await chart.getByText('My Favorites').click()
  const [first, second] = (await rows.innerText()).split(/\n+/)
  const from = (await rows.getByText(first, { exact: true }).boundingBox())!
  const to = (await rows.getByText(second, { exact: true }).boundingBox())!
  await host.mouse.move(from.x + 9, from.y + 9)
  await host.mouse.down()
  // Who holds a row takes it along.
  await host.waitForTimeout(600)
  await host.mouse.move(to.x + 9, to.y + 20, { steps: 10 })
  await host.mouse.up()
  await expect.poll(async () => (await rows.innerText()).split(/\n+/).slice(0, 2)).toEqual([second, first])
})

test('a mouse moves the news as a finger does', async () => {
  const { host } = await openHost()
  const places = () => host.evaluate(() => history.length)
  const before = await places()
  await host.getByText('News', { exact: true }).click()
  const title = host.frameLocator('iframe').frameLocator('iframe').getByText('Gold holds its ground')
  const { x, y } = (await title.boundingBox())!
  await host.mouse.move(x + 50, y + 300)
  await host.mouse.down()
  await host.mouse.move(x + 50, y + 100, { steps: 5 })
  await host.mouse.up()
  await expect.poll(async () => (await title.boundingBox())!.y).toBeLessThan(y - 150)
  // The browser's way back would show an old page in the phone.
  expect(await places()).toBe(before)
})

test('a hand has its time also in a market that runs fast', async () => {
  const { host } = await openHost()
  await host.getByText('× 20', { exact: true }).click()
  // The page starts anew.
  await host.locator('#talk li.app').filter({ hasText: 'openChart' }).nth(1).waitFor()
  const chart = host.frameLocator('iframe').locator('#web-chart-container')
  const offset = () => chart.evaluate(() => Object(window).webChartPanelArray[0]?.xOffset)
  await expect
    .poll(() => chart.evaluate(() => Object.values(Object(window).panelPointsMap ?? {}).flat().length))
    .toBeGreaterThan(100)
  const start = await offset()
  const corner = (await chart.boundingBox())!
  await host.mouse.move(corner.x + 80, corner.y + 60)
  await host.mouse.down()
  await host.waitForTimeout(100)
  await host.mouse.move(corner.x + 180, corner.y + 60, { steps: 5 })
  await host.mouse.up()
  await expect.poll(offset).toBeGreaterThan(start + 90)
})

test('the market goes to a date once it is typed, and the host shows how fast it runs', async () => {
  const { host } = await openHost()
  const set: (string | null)[] = []
  host.on('request', (request) => request.url().endsWith('/control/clock') && set.push(request.postData()))
  await host.getByLabel('Market time').click({ position: { x: 18, y: 15 } })
  // In most languages this is the same moment.
  await host.keyboard.type('030320250330a', { delay: 100 })
  await expect.poll(() => set).toEqual([JSON.stringify({ now: Date.UTC(2025, 2, 3, 3, 30) })])

  await host.getByText('× 20', { exact: true }).click()
  await expect.poll(() => standin.clock.speed).toBe(20)
  // As when the stand-in is started again beside an open page.
  await host.route('**/control/stocks', (route) => route.abort())
  await host.waitForEvent('requestfailed', (request) => request.url().endsWith('/control/stocks'))
  standin.clock.set(undefined, 1)
  await host.unrouteAll()
  await expect.poll(() => host.getByLabel('× 1', { exact: true }).isChecked()).toBe(true)
})
