/** Tests of the chart's settings, templates and screenshots, and of the sheets that change them. */
import { expect, test } from 'vitest'
import { users } from '../standin/users'
import { phoneOptions } from './browser'
import { ChartPage } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { type Device, startTwoDevices } from './device'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

/**
 * This declaration emits no code. It lets the callbacks of page.evaluate, which run in the
 * browser, be type-checked against the globals of the chart page.
 */
declare const window: ChartWindow

setUpFixtures()

const movingAverage = 208

test('the time that the user chooses in "Move to" flashes three times, and bars are loaded only if that time isn’t visible', async () => {
  // On a Saturday, the newest bar is that of Friday's last hour.
  standin.clock.set(Date.UTC(2026, 2, 21, 12))
  // The zone is put into the storage of the context, so the page finds it on its first load. It
  // makes the picker differ from UTC by two hours, which the expected times below depend on.
  const timeZone = { name: 'curUtc', value: '-2' }
  const context = await browser.newContext({
    ...phoneOptions,
    storageState: { cookies: [], origins: [{ origin: standin.address, localStorage: [timeZone] }] },
  })
  const chart = await ChartPage.open(context, standin, { query: { fullType: '1' } })
  const { page } = chart
  await chart.waitForBars(500)
  await chart.waitUntilLoaded()
  /** Counts how often the mark of the chosen time appears on the chart within 3.2 seconds. */
  const countMarks = () =>
    page.evaluate(async () => {
      const cover = document.querySelector<HTMLCanvasElement>('.web-chart-box-cover')!
      // Reads one row of pixels at half the height, across the full width, so the mark is found at
      // whatever x it is drawn. An empty canvas gives zeros for all colour and alpha values.
      const isMarked = () =>
        cover
          .getContext('2d')!
          .getImageData(0, cover.height / 2, cover.width, 1)
          .data.some((value) => value > 0)
      let count = 0
      // The loop runs in the page, so it can sample every animation frame without round trips to
      // the test. Only a change from unmarked to marked counts: a mark that stays for 20 frames
      // adds 1, not 20.
      for (let [wasMarked, start] = [false, performance.now()]; performance.now() - start < 3200; ) {
        await new Promise(requestAnimationFrame)
        if (isMarked() && !wasMarked) count++
        wasMarked = isMarked()
      }
      return count
    })
  const barRequests: string[] = []
  // The listener is added after the first bars have loaded, so their requests aren't counted.
  page.on('request', (request) => request.url().includes('postOrvKline') && barRequests.push(request.url()))
  const [newest] = await chart.bars()
  // Presets the picker through the storage and confirms it untouched, which avoids turning its
  // wheels. An empty string stands for a user who hasn't chosen a time yet.
  const moveTo = async (pickerTime: number | '') => {
    await page.evaluate((storedTime) => localStorage.setItem('kLineJumpTime', String(storedTime)), pickerTime)
    await page.getByRole('button', { name: 'More' }).tap()
    await page.getByText('Move to', { exact: true }).tap()
    await page.getByRole('button', { name: 'Done' }).tap()
  }
  // The cases are a time ten hours before the newest bar, the current time on Saturday, which is
  // later than the newest bar, and a time nine months earlier. The last one must stay last:
  // barRequests is never emptied, so its requests would make a later visible case fail.
  for (const [time, isVisible] of [
    [newest[0] - 10 * 3_600_000, true],
    [standin.clock.now(), true],
    [Date.UTC(2025, 5, 14, 12), false],
  ] as const) {
    await moveTo(time)
    // Counting takes 3.2 seconds, which also gives the page time to send a request for bars before
    // the next line checks that there was none.
    expect(await countMarks()).toBe(3)
    expect(barRequests.length === 0).toBe(isVisible)
  }
  const [newestLoaded] = await chart.bars()
  // The bars around the chosen time in June have taken the place of the former ones, so even the
  // newest loaded bar is older than before.
  expect(newestLoaded[0]).toBeLessThan(newest[0])

  // The picker uses the time zone of the chart. At first, it shows the last full quarter of an hour, and after that,
  // the time that was chosen last.
  const chosenTime = () => page.evaluate(() => Number(localStorage.kLineJumpTime))
  await moveTo('')
  // The stored value is the local time of the chart written as if it were UTC. The clock was set
  // to 12:00 UTC, which is 10:00 at UTC−2, and the few seconds that have passed since then are
  // dropped by rounding down to the quarter.
  expect(await chosenTime()).toBe(Date.UTC(2026, 2, 21, 10))

  // Moves to a time that is visible now, while the bars of another period are loading. They will
  // replace the visible bars.
  const time = (await chart.middleTime()) - 5 * 3_600_000
  // Converts the UTC time to what the picker stores at UTC−2. For example, 10:00 UTC becomes
  // 08:00.
  const pickerTime = time - 2 * 3_600_000
  // The delay must begin before the period is chosen. Otherwise, the new bars could arrive before
  // the user moves, and the case wouldn't be tested.
  standin.control.delay({ path: 'postOrvKline' })
  await chart.choosePeriod('M1')
  await moveTo(pickerTime)
  expect(await chosenTime()).toBe(pickerTime)
  standin.control.calm()
  // The method is bound because expect.poll calls the function without its object. The middle of
  // the chart must be the UTC time, not the shifted time of the picker.
  await expect.poll(chart.middleTime.bind(chart)).toBe(time)
})

test('undo reverts changes of the settings and of the theme one by one, and signing in loads the user’s own settings', async () => {
  const chart = await ChartPage.open(browser, standin, { query: { fullType: '1' } })
  const { page } = chart
  await chart.waitForBars()
  const panel = () =>
    page.evaluate(() => {
      const [{ coodGrid_visibility: grid, _themeOption: theme }] = window.webChartPanelArray
      return { grid, background: theme.backgroundColor, theme: theme.type }
    })
  // Calls the history of the page directly, for the first panel. The steps come back in reverse
  // order: theme, grid, OHLC.
  const undo = () => page.evaluate(() => window.webchart_history_center.cancel(Object.keys(window.panelPointsMap)[0]))
  const ohlc = async () => (await chart.storeState<{ setting: { ohlcDisplay: number } }>('chart')).setting.ohlcDisplay
  // Sheets can lie on top of each other, as the theme sheet does on the settings. The last Close
  // button belongs to the one opened last.
  const closeSheet = () => page.getByRole('button', { name: 'Close' }).last().tap()
  const initialPanel = await panel()

  await page.getByRole('button', { name: 'More' }).tap()
  await page.getByText('Settings', { exact: true }).tap()
  await page.getByText('OHLC', { exact: true }).tap()
  await page.getByRole('button', { name: 'Floating Window' }).tap()
  // Each change is awaited before the next one is made, so that the history holds them as separate
  // steps in a known order.
  await expect.poll(ohlc).toBe(3)
  await closeSheet()
  await page.getByRole('switch', { name: 'Show Grid Lines' }).tap()
  await expect.poll(panel).toMatchObject({ grid: !initialPanel.grid })
  // Object() turns undefined into an empty object. As long as no chart has been saved, the poll
  // therefore reads undefined and tries again instead of throwing.
  const isGridSaved = async () => Object((await chart.savedCharts())[0]?.record).panelInfo?.coodGrid_visibility
  await expect.poll(isGridSaved).toBe(!initialPanel.grid)

  await page.getByText('Theme and Colors').tap()
  await page.getByText('Chart Theme').tap()
  await page.getByRole('button', { name: 'Green & Black' }).tap()
  await expect.poll(panel).toMatchObject({ theme: 2, background: '#111214' })
  await closeSheet()
  // Closing the theme sheet leaves the settings sheet open, so a sheet must still be visible here.
  // Only the second closing removes the last one.
  await page.locator('.sheet').first().waitFor()
  await closeSheet()
  await page.locator('.sheet').first().waitFor({ state: 'detached' })

  await undo()
  await expect.poll(panel).toMatchObject({ theme: initialPanel.theme, background: initialPanel.background })
  await undo()
  // The previous check left the grid out, because toMatchObject ignores missing keys. This one
  // compares the whole panel, so it passes only after the grid is back too.
  await expect.poll(panel).toEqual(initialPanel)
  await undo()
  await expect.poll(ohlc).toBe(1)

  const [{ uid, token }] = users
  // Passes the real answer on with only its data replaced, so that the setting differs from the
  // one in use. The route must exist before login, which triggers the request.
  await page.route(/getUseChartConfig/, async (route) => {
    const response = await route.fetch()
    await route.fulfill({ response, json: { ...(await response.json()), data: { kLineTime: 2 } } })
  })
  await chart.call('login', JSON.stringify({ uid, token }))
  await expect.poll(() => page.evaluate(() => window.webChart_OperateHabit.kLineTime)).toBe(2)
})

test('a template keeps the dark mode and the position of the newest bar, and one undo reverts the whole template', async () => {
  const [user] = users
  const chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], query: { fullType: '1' } })
  const { page } = chart
  await chart.waitForBars(500)
  await chart.waitUntilLoaded()
  const macd = 307
  // The indicator gets a panel of its own, so the state below has two entries in bars, and the
  // template is tested with more than the main panel.
  await chart.addIndicators(macd)
  const chartState = () =>
    page.evaluate(() => {
      const { _drawObjArray, webChartPanelArray, webChart_GetPanelStyle } = window
      // vItemFixed is kept out of the comparison. The JSON round trip further down drops functions
      // and undefined values, so that two states can be compared with toEqual.
      const { vItemFixed, ...style } = webChart_GetPanelStyle(webChartPanelArray[0].name)
      const bars = webChartPanelArray.map(({ xOffset, wItem }) => [xOffset, wItem])
      const objects = _drawObjArray.map(({ name }) => name).sort()
      return { style: JSON.parse(JSON.stringify(style)), bars, objects }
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

  // The colours change after the template was saved. If applying it restored the saved colours,
  // the checks of the style below would fail.
  await chart.call('updateData', JSON.stringify({ dark: 1, riseColor: '#3366ff' }))
  const touch = await TouchInput.create(page)
  const [fingersApart, fingersTogether] = [
    [40, 340],
    [170, 210],
  ].map((xValues) => xValues.map((x) => ({ x, y: 300 })))
  const barWidth = async () => (await chartState()).bars[0][1]
  // The poll repeats the whole pinch, from 300 pixels between the fingers to 40, until the bars
  // are narrower than 3. One pinch needn't be enough.
  await expect
    .poll(async () => {
      touch.press(...fingersApart)
      await touch.move(fingersApart, fingersTogether, 200)
      await touch.release()
      return barWidth()
    })
    .toBeLessThan(3)
  // Taken after the recolouring and the pinch, since this is the state that a single undo has to
  // restore.
  const initialState = await chartState()
  const [[xOffset]] = initialState.bars

  await openTemplates()
  await chart.tapWhenReady(template.getByRole('button').first())
  // The template was saved with wide bars, so their width shows when it has been applied. The
  // offset and colours can't show that, because they must stay the same.
  await expect.poll(barWidth).toBeGreaterThan(6)
  const { style, bars } = await chartState()
  expect(bars).toEqual(Array(2).fill([xOffset, expect.any(Number)]))
  const colours = { backgroundColor: '#111214', riseSolidColor: '#3366ff' }
  expect(style).toMatchObject({ _themeOption: colours, _buyPrice_line: { lineColor: '#3366ff' } })
  await page.getByRole('button', { name: 'Undo' }).first().tap()
  await expect.poll(chartState).toEqual(initialState)
})

test('a screenshot is saved without the pictures of servers that don’t respond', async () => {
  const context = await browser.newContext(phoneOptions)
  const pendingImages = new Set<string>()
  // Image requests are neither continued nor aborted, so they stay pending like those to a silent
  // server. The route is set before the page opens, to catch its first pictures as well.
  await context.route('**', (route) => {
    const request = route.request()
    if (request.resourceType() === 'image') pendingImages.add(new URL(request.url()).pathname)
    else route.continue()
  })
  const [user] = users
  const chart = await ChartPage.open(context, standin, { user, account: user.accounts[0], query: { fullType: '1' } })
  const { page } = chart
  const stock = { ...standin.control.stock({ symbolId: '5625', kline: 1 }), logoUrl: ['https://logos.test/gold.png'] }
  await chart.call('openChart', JSON.stringify(stock))
  await chart.waitForBars()
  // The logo must be pending before the screenshot is taken. Otherwise, the test could pass
  // without a picture to wait for.
  await expect.poll(() => pendingImages).toContain('/gold.png')
  await page.evaluate(() => {
    // Replaces the whole native object by one that keeps the saved image in window.saved, where
    // the test can wait for it.
    Object.assign(window, { native: { saveImage: (json: string) => Object.assign(window, { saved: json }) } })
  })
  await page.getByRole('button', { name: 'More' }).tap()
  await page.getByText('Screenshot', { exact: true }).tap()
  await page.getByText('Generating Image').waitFor()
  await page.waitForFunction(() => 'saved' in window)
  await page.locator('.van-toast').waitFor({ state: 'hidden' })
  expect([...pendingImages]).toEqual(expect.arrayContaining(['/img/ownHeader.svg', '/img/avatar.svg']))
})

test('the user’s other phone gets a changed setting and a new indicator, but not a drawing style that is only previewed', async () => {
  const [phoneA, phoneB] = await startTwoDevices()
  const { page } = phoneA.chart
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).last().tap()
  const waitUntilSheetCloses = () => page.locator('.sheet').first().waitFor({ state: 'detached' })
  /** Returns whether the grid is visible, the colour of the first line, and the number of drawings and indicators. */
  const chartStyle = ({ chart }: Device) =>
    chart.page.evaluate(() => {
      const { webChartPanelArray, _drawObjArray, webChart_GetAllDrawIndexFromPanel } = window
      const [{ name, coodGrid_visibility }] = webChartPanelArray
      const { lineColor } = _drawObjArray.find(({ type }) => type === 6)!
      return [coodGrid_visibility, lineColor, webChart_GetAllDrawIndexFromPanel(name).length]
    })
  const [, colour] = await chartStyle(phoneA)

  await tap('More')
  await page.getByText('Settings', { exact: true }).tap()
  await page.getByRole('switch', { name: 'Show Grid Lines' }).tap()
  // Both phones begin with the same line colour and one indicator, so only the grid differs from
  // the first state.
  await expect.poll(() => chartStyle(phoneB)).toEqual([false, colour, 1])
  await tap('Close')
  await waitUntilSheetCloses()
  // This drawing goes the other way, from phone B to phone A, and raises the count from 1 to 2.
  await phoneB.draw(300)
  await expect.poll(() => chartStyle(phoneA)).toEqual([false, colour, 2])

  await phoneA.tap(200)
  await page.locator('.edit-tools').getByRole('button', { name: 'Settings' }).tap()
  await phoneA.chart.tapWhenReady(page.locator('.sheet').getByRole('button', { name: 'Customize' }))
  await tap('#4caf50')
  await expect.poll(() => chartStyle(phoneA)).toEqual([false, '#4caf50ff', 2])
  await phoneA.chart.addIndicators(movingAverage)
  // The count of 3 proves that phone B has received data sent after the preview began. Its old
  // colour therefore means that the preview was left out, not that it is still on its way.
  await expect.poll(() => chartStyle(phoneB)).toEqual([false, colour, 3])
  await phoneA.chart.call('getHasDialog')
  await waitUntilSheetCloses()
  // The sheet was closed without confirming, so phone A drops the previewed colour too but keeps
  // the new indicator.
  expect(await chartStyle(phoneA)).toEqual([false, colour, 3])
})

test('when the user returns to the page, the chart has the time zone of the phone, unless the user has chosen another one', async () => {
  const chart = await ChartPage.open(await browser.newContext(phoneOptions), standin, { query: { fullType: '1' } })
  const returnToPage = (offset: number, chosenOffset: string) =>
    chart.page.evaluate(
      async ([minutes, chosen]) => {
        // getTimezoneOffset counts minutes west of UTC, hence the negative sign in the argument:
        // an offset of 9 hours becomes −540.
        Date.prototype.getTimezoneOffset = () => Number(minutes)
        localStorage.setItem('curUtc', String(chosen))
        document.dispatchEvent(new Event('visibilitychange'))
        await new Promise(requestAnimationFrame)
        return window.webChartPanelArray[0].cur_utc
      },
      [-60 * offset, chosenOffset],
    )
  await chart.waitForBars(100)
  // The calls run one after the other on the same page. The phone moves from UTC+9 to UTC+2 and
  // the chart follows, until the stored choice of −5 takes precedence over the phone's 2.
  expect([await returnToPage(9, ''), await returnToPage(2, ''), await returnToPage(2, '-5')]).toEqual([9, 2, -5])
})
