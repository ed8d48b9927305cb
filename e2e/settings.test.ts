/** The chart's settings under a trader's thumb: each holds at once, and can be undone. */
import type { Browser } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Standin, startStandin } from '../standin/standin'
import { users } from '../standin/users'
import { launchBrowser } from './browser'
import { ChartPage } from './chartPage'

let browser: Browser
let standin: Standin
beforeAll(async () => {
  browser = await launchBrowser()
  standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14, 20) })
})
afterAll(async () => {
  await browser.close()
  await standin.close()
})

test('a time to move to is marked three times, and bars are loaded for it only when it is out of sight', async () => {
  const chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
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
  for (const [time, isInSight] of [
    [newest[0] - 10 * 3_600_000, true],
    [Date.UTC(2025, 5, 14, 12), false],
  ] as const) {
    await page.evaluate((at) => localStorage.setItem('kLineJumpTime', String(at)), time)
    await page.getByRole('button', { name: 'More' }).tap()
    await page.getByText('Move to', { exact: true }).tap()
    await page.getByRole('button', { name: 'Done' }).tap()
    expect(await showings()).toBe(3)
    expect(loads.length === 0).toBe(isInSight)
  }
  const [last] = await chart.bars()
  expect(last[0]).toBeLessThan(newest[0])
  await chart.close()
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
  await expect.poll(isGridSaved, { timeout: 3000 }).toBe(!before.grid)

  await page.getByText('Theme and Colors').tap()
  await page.getByText('Chart Theme').tap()
  await page.getByRole('button', { name: 'Green & Black' }).tap()
  await expect.poll(panel).toMatchObject({ theme: 2, background: '#111214' })
  await back()
  await page.locator('.sheet').first().waitFor()
  await back()
  await page.locator('.sheet').waitFor({ state: 'detached' })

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
  expect(chart.errors).toEqual([])
  await chart.close()
})
