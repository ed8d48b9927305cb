/** The chart's settings under a trader's thumb: each holds at once, and can be undone. */
import { expect, test } from 'vitest'
import { users } from '../standin/users'
import { phone } from './browser'
import { ChartPage } from './chartPage'
import { type Device, startTwo } from './device'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

setStage()

const movingAverage = 208

test('a time to move to is marked three times, and bars are loaded for it only when it is out of sight', async () => {
  // On a Saturday, the newest bar is that of Friday's last hour.
  standin.clock.set(Date.UTC(2026, 2, 21, 12))
  const timeZone = { name: 'curUtc', value: '-2' }
  const app = await browser.newContext({
    ...phone,
    storageState: { cookies: [], origins: [{ origin: standin.address, localStorage: [timeZone] }] },
  })
  const chart = await ChartPage.open(app, standin, { more: { fullType: '1' } })
  const { page } = chart
  await chart.hasBars(500)
  await chart.isLoaded()
  const showings = () =>
    page.evaluate(async () => {
      const cover = document.querySelector<HTMLCanvasElement>('.web-chart-box-cover')!
      const isMarked = () =>
        cover
          .getContext('2d')!
          .getImageData(0, cover.height / 2, cover.width, 1)
          .data.some((value) => value > 0)
      let count = 0
      for (let [before, start] = [false, performance.now()]; performance.now() - start < 3200; ) {
        await new Promise(requestAnimationFrame)
        if (isMarked() && !before) count++
        before = isMarked()
      }
      return count
    })
  const loads: string[] = []
  page.on('request', (request) => request.url().includes('postOrvKline') && loads.push(request.url()))
  const [newest] = await chart.bars()
  const moveTo = async (clock: number | '') => {
    await page.evaluate((at) => localStorage.setItem('kLineJumpTime', String(at)), clock)
    await page.getByRole('button', { name: 'More' }).tap()
    await page.getByText('Move to', { exact: true }).tap()
    await page.getByRole('button', { name: 'Done' }).tap()
  }
  for (const [time, isInSight] of [
    [newest[0] - 10 * 3_600_000, true],
    [standin.clock.now(), true],
    [Date.UTC(2025, 5, 14, 12), false],
  ] as const) {
    await moveTo(time)
    expect(await showings()).toBe(3)
    expect(loads.length === 0).toBe(isInSight)
  }
  const [last] = await chart.bars()
  expect(last[0]).toBeLessThan(newest[0])

  // The wheel has the clock of the chart's zone, begins with the last quarter of an hour, and then stays where it was left.
  const chosen = () => page.evaluate(() => Number(localStorage.kLineJumpTime))
  await moveTo('')
  expect(await chosen()).toBe(Date.UTC(2026, 2, 21, 10))

  // The bars in sight may be about to go.
  const time = (await chart.middleTime()) - 5 * 3_600_000
  const clock = time - 2 * 3_600_000
  standin.control.delay({ path: 'postOrvKline' })
  await chart.choosePeriod('M1')
  await moveTo(clock)
  expect(await chosen()).toBe(clock)
  standin.control.calm()
  await expect.poll(chart.middleTime.bind(chart)).toBe(time)
})

test('a habit, a switch and a theme change the chart, and undo takes each back; a user’s own settings come with the sign-in', async () => {
  const chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  const { page } = chart
  await chart.hasBars()
  const panel = () =>
    page.evaluate(() => {
      const [{ coodGrid_visibility: grid, _themeOption: theme }] = Object(window).webChartPanelArray
      return { grid, background: theme.backgroundColor, theme: theme.type }
    })
  const undo = () =>
    page.evaluate(() => Object(window).webchart_history_center.cancel(Object.keys(Object(window).panelPointsMap)[0]))
  const ohlc = async () => (await chart.store<{ setting: { ohlcDisplay: number } }>('chart')).setting.ohlcDisplay
  const back = () => page.getByRole('button', { name: 'Close' }).last().tap()
  const before = await panel()

  await page.getByRole('button', { name: 'More' }).tap()
  await page.getByText('Settings', { exact: true }).tap()
  await page.getByText('OHLC', { exact: true }).tap()
  await page.getByRole('button', { name: 'Floating Window' }).tap()
  await expect.poll(ohlc).toBe(3)
  await back()
  await page.getByRole('switch', { name: 'Show Grid Lines' }).tap()
  await expect.poll(panel).toMatchObject({ grid: !before.grid })
  const isGridSaved = async () => Object((await chart.savedCharts())[0]?.record).panelInfo?.coodGrid_visibility
  await expect.poll(isGridSaved).toBe(!before.grid)

  await page.getByText('Theme and Colors').tap()
  await page.getByText('Chart Theme').tap()
  await page.getByRole('button', { name: 'Green & Black' }).tap()
  await expect.poll(panel).toMatchObject({ theme: 2, background: '#111214' })
  await back()
  await page.locator('.sheet').first().waitFor()
  await back()
  await page.locator('.sheet').first().waitFor({ state: 'detached' })

  await undo()
  await expect.poll(panel).toMatchObject({ theme: before.theme, background: before.background })
  await undo()
  await expect.poll(panel).toEqual(before)
  await undo()
  await expect.poll(ohlc).toBe(1)

  const [{ uid, token }] = users
  await page.route(/getUseChartConfig/, async (route) => {
    const response = await route.fetch()
    await route.fulfill({ response, json: { ...(await response.json()), data: { kLineTime: 2 } } })
  })
  await chart.call('login', JSON.stringify({ uid, token }))
  await expect.poll(() => page.evaluate(() => Object(window).webChart_OperateHabit.kLineTime)).toBe(2)
})

test('a template that was saved by day leaves a dark page dark and the newest candle in its place, and one undo gives back all', async () => {
  const [user] = users
  const chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], more: { fullType: '1' } })
  const { page } = chart
  await chart.hasBars(500)
  await chart.isLoaded()
  const macd = 307
  await chart.addIndicators(macd)
  const shown = () =>
    page.evaluate(() => {
      const { _drawObjArray, webChartPanelArray, webChart_GetPanelStyle } = Object(window)
      const { vItemFixed, ...look } = webChart_GetPanelStyle(webChartPanelArray[0].name)
      const bars = webChartPanelArray.map(({ xOffset, wItem }: Record<string, number>) => [xOffset, wItem])
      const objects = _drawObjArray.map(({ name }: { name: string }) => name).sort()
      return { look: JSON.parse(JSON.stringify(look)), bars, objects }
    })
  const template = page.locator('.sheet .entry', { hasText: 'By day' })
  const openTemplates = async () => {
    await page.getByRole('button', { name: 'More' }).tap()
    await page.getByText('Templates', { exact: true }).tap()
  }
  await openTemplates()
  await page.getByRole('button', { name: 'Save as Template' }).tap()
  await page.locator('.sheet textarea').fill('By day')
  await page.getByRole('button', { name: 'Done' }).tap()
  await template.waitFor()
  await chart.call('getHasDialog')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })

  await chart.call('updateData', JSON.stringify({ dark: 1, riseColor: '#3366ff' }))
  const hand = await Hand.on(page)
  const [apart, near] = [
    [40, 340],
    [170, 210],
  ].map((places) => places.map((x) => ({ x, y: 300 })))
  const barWidth = async () => (await shown()).bars[0][1]
  await expect
    .poll(async () => {
      hand.put(...apart)
      await hand.move(apart, near, 200)
      await hand.lift()
      return barWidth()
    })
    .toBeLessThan(3)
  const before = await shown()
  const [[place]] = before.bars

  await openTemplates()
  await chart.tapSeen(template.getByRole('button').first())
  await expect.poll(barWidth).toBeGreaterThan(6)
  const { look, bars } = await shown()
  expect(bars).toEqual(Array(2).fill([place, expect.any(Number)]))
  const colours = { backgroundColor: '#111214', riseSolidColor: '#3366ff' }
  expect(look).toMatchObject({ _themeOption: colours, _buyPrice_line: { lineColor: '#3366ff' } })
  await page.getByRole('button', { name: 'Undo' }).first().tap()
  await expect.poll(shown).toEqual(before)
})

test('a screenshot is saved without the pictures whose hosts take the connection and don’t answer', async () => {
  const app = await browser.newContext(phone)
  const awaited = new Set<string>()
  await app.route('**', (route) => {
    const request = route.request()
    if (request.resourceType() === 'image') awaited.add(new URL(request.url()).pathname)
    else route.continue()
  })
  const [user] = users
  const chart = await ChartPage.open(app, standin, { user, account: user.accounts[0], more: { fullType: '1' } })
  const { page } = chart
  const stock = { ...standin.control.stock({ symbolId: '5625', kline: 1 }), logoUrl: ['https://logos.test/gold.png'] }
  await chart.call('openChart', JSON.stringify(stock))
  await chart.hasBars()
  await expect.poll(() => awaited).toContain('/gold.png')
  await page.evaluate(() => {
    Object.assign(window, { native: { saveImage: (json: string) => Object.assign(window, { saved: json }) } })
  })
  await page.getByRole('button', { name: 'More' }).tap()
  await page.getByText('Screenshot', { exact: true }).tap()
  await page.getByText('Generating Image').waitFor()
  await page.waitForFunction(() => 'saved' in window)
  await page.locator('.van-toast').waitFor({ state: 'hidden' })
  expect([...awaited]).toEqual(expect.arrayContaining(['/img/ownHeader.svg', '/img/avatar.svg']))
})

test('what a sheet changes is on the user’s other phone, and stays when that draws; what it only tries on is saved with no other change', async () => {
  const [first, second] = await startTwo()
  const { page } = first.chart
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).last().tap()
  const isClosed = () => page.locator('.sheet').first().waitFor({ state: 'detached' })
  /** Whether the chart has grid lines, the colour of the first line, and how many objects there are. */
  const look = ({ chart }: Device) =>
    chart.page.evaluate(() => {
      const { webChartPanelArray, _drawObjArray, webChart_GetAllDrawIndexFromPanel } = Object(window)
      const [{ name, coodGrid_visibility }] = webChartPanelArray
      const { lineColor } = _drawObjArray.find(({ type }: { type: number }) => type === 6)
      return [coodGrid_visibility, lineColor, webChart_GetAllDrawIndexFromPanel(name).length]
    })
  const [, colour] = await look(first)

  await tap('More')
  await page.getByText('Settings', { exact: true }).tap()
  await page.getByRole('switch', { name: 'Show Grid Lines' }).tap()
  await expect.poll(() => look(second)).toEqual([false, colour, 1])
  await tap('Close')
  await isClosed()
  await second.draw(300)
  await expect.poll(() => look(first)).toEqual([false, colour, 2])

  await first.tap(200)
  await page.locator('.edit-tools').getByRole('button', { name: 'Settings' }).tap()
  await first.chart.tapSeen(page.locator('.sheet').getByRole('button', { name: 'Customize' }))
  await tap('#4caf50')
  await expect.poll(() => look(first)).toEqual([false, '#4caf50ff', 2])
  await first.chart.addIndicators(movingAverage)
  await expect.poll(() => look(second)).toEqual([false, colour, 3])
  await first.chart.call('getHasDialog')
  await isClosed()
  expect(await look(first)).toEqual([false, colour, 3])
})
