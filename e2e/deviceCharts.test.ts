/**
 * Tests which charts a user with two devices has: their number, their symbols, and whether they are
 * the same on both devices.
 */
import { beforeEach, expect, test } from 'vitest'
import { guest } from '../standin/testing'
import { users } from '../standin/users'
import { gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { Device, expectSyncedLines, serverCharts, startTwoDevices } from './device'
import { setUpFixtures, standin } from './fixtures'

/**
 * Only a type declaration: the callbacks that read `window` are passed to `page.evaluate` and run
 * in the browser page, not in the test process.
 */
declare const window: ChartWindow

/**
 * Tests that restart a device assign the new one to these variables, so that later checks don't
 * use a closed page.
 */
let deviceA: Device
let deviceB: Device
/**
 * The array is built at each call, so it holds the devices that are current then. The count
 * includes the line that `startTwoDevices` draws: after one more line, a test expects 2. On the
 * server, only the first chart of the list is counted.
 */
const expectLines = (count: number) => expectSyncedLines(count, [deviceA, deviceB])

setUpFixtures()
// Each test starts with one chart on the server, and with its single line, drawn at the height
// 200, on both devices.
beforeEach(async () => {
  ;[deviceA, deviceB] = await startTwoDevices()
})

const euro = '5601'

/** Returns the bar display, symbol, price adjustment and period of a device's chart. */
const chartSettingsOf = ({ chart }: Device) =>
  chart.page.evaluate(() => {
    // Reads only the first panel. Without a stock, `symbolId` is undefined instead of an error.
    const [{ k_line_type, stock, adjustment, period }] = window.webChartPanelArray
    return { display: k_line_type, symbolId: stock?.symbolId, adjustment, period }
  })

/** Switches Sync on or off on device B. */
const setSyncOnDeviceB = async (isOn: boolean) => {
  // The tap toggles the switch, so `isOn` must be the opposite of the current state. Otherwise the
  // poll below times out.
  await deviceB.chart.page.getByLabel('More').tap()
  const syncSwitch = deviceB.chart.page.getByRole('switch', { name: 'Sync' })
  await syncSwitch.tap()
  // The attribute is a string, so the boolean is converted before the comparison.
  await expect.poll(() => syncSwitch.getAttribute('aria-checked')).toBe(String(isOn))
  await deviceB.chart.call('getHasDialog')
  // The sheet takes all taps until it has disappeared.
  await syncSwitch.waitFor({ state: 'hidden' })
}

test('a chart that is created before the saved charts have loaded is merged into the saved chart for the same symbol', async () => {
  // The delay must be set before the device starts, so that its first request for the saved charts
  // is already held back. The empty list of lines below confirms that the saved chart hasn't
  // arrived.
  standin.control.delay({ path: 'getUserSyncInfo' })
  const deviceC = await Device.start()
  expect(await deviceC.lineNames()).toEqual([])
  await deviceC.chart.choosePeriod('M5')
  await deviceC.chart.waitUntilLoaded()
  await deviceC.draw(300)
  // The new chart has to be in the device's own saved charts before the server's answer is
  // released, or there would be nothing to merge.
  await expect.poll(async () => (await deviceC.chart.savedCharts()).length).toBe(1)
  standin.control.calm()
  // 2 is the line from the setup plus the one at 300. Device C isn't covered by this check, so it
  // is compared with device A separately.
  await expectLines(2)
  await expect.poll(deviceC.lineNames).toEqual(await deviceA.lineNames())
  expect((await serverCharts()).length).toBe(1)
  await deviceC.chart.page.context().close()
})

test('lines that a guest has drawn before and after a restart are added to the user’s chart at the sign-in', async () => {
  await deviceB.chart.call('logout')
  await expect.poll(deviceB.lineNames).toEqual([])
  await deviceB.draw(400)
  // Closing the page before the guest's chart is saved could lose the line at 400, which the
  // restarted device must still have.
  await expect.poll(async () => (await deviceB.chart.savedCharts()).length).toBe(1)
  await deviceB.chart.close()
  // The browser context outlives its closed page and keeps the stored data. The guest client makes
  // the device start without the user, so the line at 500 is also a guest's line.
  deviceB = await Device.start({ context: deviceB.chart.page.context(), client: guest })
  await deviceB.draw(500)
  await deviceB.signIn()
  await expectLines(3)
  expect((await serverCharts()).length).toBe(1)
})

test('two devices create a single chart for a symbol that was open on both before the first drawing', async () => {
  for (const device of [deviceA, deviceB]) {
    await device.chart.openSymbol(euro)
    await device.chart.waitForBars()
  }
  // The server also has the chart from the setup, so the charts are selected by the symbol of
  // their drawings and not by their position.
  const euroCharts = async () =>
    (await serverCharts()).filter(({ drawList }) => drawList.some(({ symbolId }) => symbolId === euro))
  await deviceA.draw(300)
  await expect.poll(deviceB.lineNames).toEqual(await deviceA.lineNames())
  await deviceB.draw(400)
  // Checks the number of charts and of drawings at once: two separate charts with one line each
  // would give [1, 1].
  await expect.poll(async () => (await euroCharts()).map(({ drawList }) => drawList.length)).toEqual([2])
  await expect.poll(deviceA.lineNames).toEqual(await deviceB.lineNames())
})

test('a device that has changed to another symbol stays there when another device draws on the previous symbol', async () => {
  const symbolIdOf = async (device: Device) => (await chartSettingsOf(device)).symbolId
  // Being offline, device A isn't told about the symbol change on device B until it has connected
  // again.
  await deviceA.goOffline()
  // This event changes the symbol within the open chart: the next line is added to the drawings of
  // the server's first chart. After `openSymbol`, as in other tests, a drawing creates a second
  // chart.
  await deviceB.chart.emit('changeStock', standin.control.stock({ symbolId: euro }))
  await deviceB.chart.waitUntilLoaded()
  await deviceB.draw(300)
  await expect.poll(async () => (await serverCharts())[0].drawList.length).toBe(2)
  await deviceA.goOnline()
  await deviceA.draw(400)
  await expectLines(3)
  // Both devices now have the same three lines, yet each keeps its own symbol.
  expect([await symbolIdOf(deviceA), await symbolIdOf(deviceB)]).toEqual([gold, euro])
  // A third device opens with gold, and has all lines.
  const deviceC = await Device.start()
  expect((await deviceC.lineNames()).length).toBe(3)
  expect(await symbolIdOf(deviceC)).toBe(gold)
  await deviceC.draw(500)
  await expectLines(4)
  expect(await symbolIdOf(deviceB)).toBe(euro)
  await deviceC.chart.page.context().close()
})

test('a bar display, symbol or period chosen on one device is applied on the other device, and the symbol and period stay when the chart is deleted', async () => {
  // With two values, at least one differs from the display that device B had at first, so the
  // check can't pass on the initial state alone.
  for (const display of [5, 2]) {
    await deviceA.chart.emit('changeKLineStyle', display)
    await expect.poll(() => chartSettingsOf(deviceB)).toMatchObject({ display })
  }
  await deviceA.chart.emit('changeStock', standin.control.stock({ symbolId: euro }))
  await deviceA.chart.waitUntilLoaded()
  await deviceA.chart.choosePeriod('M15')
  await expect.poll(() => chartSettingsOf(deviceB)).toMatchObject({ symbolId: euro, period: 'M15' })
  await deviceA.deleteChart((await serverCharts())[0].name)
  for (const { chart } of [deviceA, deviceB]) await expect.poll(() => chart.savedCharts()).toEqual([])
  // That a chart doesn't come back can't be polled for, since the list is already empty. The pause
  // gives device B time for a late upload before the list is read once.
  await deviceB.chart.page.waitForTimeout(1500)
  expect(await serverCharts()).toEqual([])
  expect([await deviceB.lineNames(), await chartSettingsOf(deviceB)]).toMatchObject([
    [],
    { symbolId: euro, period: 'M15' },
  ])

  // The next chart is created with another period, which is also applied on both devices.
  await deviceA.chart.choosePeriod('M5')
  await deviceA.chart.waitUntilLoaded()
  await deviceA.draw(300)
  await expect.poll(deviceB.lineNames).toEqual(await deviceA.lineNames())
  for (const device of [deviceA, deviceB]) expect(await chartSettingsOf(device)).toMatchObject({ period: 'M5' })
})

test('a saved chart opens in its saved period, even if the device’s previous user has chosen another period', async () => {
  const [, otherUser] = users
  const deviceC = await Device.start({ client: { user: otherUser, account: otherUser.accounts[0] } })
  const choosePeriodWithoutBars = () => {
    // With the bars held back, `waitUntilLoaded` can't follow here. The sign-in comes while the
    // period is chosen but its bars are still pending. `calm` ends the delay later in the round.
    standin.control.delay({ path: 'postOrvKline' })
    return deviceC.chart.choosePeriod('M5')
  }
  // Each round sets M15 first, so the device's period differs from the saved H1, and then varies
  // what happens last before the sign-in: a sign-out, nothing, a period without bars, or a
  // drawing.
  for (const lastAction of [
    () => deviceC.chart.call('logout'),
    async () => {},
    choosePeriodWithoutBars,
    () => deviceC.draw(400),
  ]) {
    await deviceC.chart.choosePeriod('M15')
    await deviceC.chart.waitUntilLoaded()
    await lastAction()
    await deviceC.signIn()
    await expect.poll(deviceC.lineNames).toEqual(await deviceA.lineNames())
    expect(await chartSettingsOf(deviceC)).toMatchObject({ period: 'H1' })
    standin.control.calm()
    await deviceC.signIn(otherUser)
    // Waits until the first user's lines are gone. If the next round chose M15 earlier, it could
    // change the period of the first user's chart, which must still be H1 at the end.
    await expect.poll(deviceC.lineNames).not.toEqual(await deviceA.lineNames())
  }
  expect((await serverCharts()).map(({ panelInfo }) => panelInfo.period)).toEqual(['H1'])
})

test('a chart that was deleted on one device stays deleted when the user draws on a device that was closed meanwhile', async () => {
  const context = deviceB.chart.page.context()
  const [{ name }] = await serverCharts()
  // With a second chart, the server's list isn't empty after the deletion. An empty list could mean that the
  // server has lost its data.
  await deviceB.chart.openSymbol(euro)
  await deviceB.chart.waitForBars()
  await deviceB.draw(300)
  await expect.poll(async () => (await serverCharts()).length).toBe(2)
  await deviceB.chart.close()
  await deviceA.deleteChart(name)
  // Holding back the server's list makes the restarted device show its stored charts first. The
  // one line expected below belongs to the chart that has been deleted meanwhile.
  standin.control.delay({ path: 'getUserSyncInfo' })
  deviceB = await Device.start({ context })
  expect((await deviceB.lineNames()).length).toBe(1)
  standin.control.calm()
  await expect.poll(deviceB.lineNames).toEqual([])
  await deviceB.chart.waitForBars()
  await deviceB.draw(300)
  // One drawing each for the second chart and for the newly created one. The check of the names
  // then tells a new chart from a revived one.
  await expect.poll(async () => (await serverCharts()).map(({ drawList }) => drawList.length)).toEqual([1, 1])
  expect((await serverCharts()).map((chart) => chart.name)).not.toContain(name)
})

test('switching Sync off and on again keeps the charts of both devices', async () => {
  // Sorted, because the order in which a device stores its charts doesn't matter here.
  const symbolIdsOf = async ({ chart }: Device) => (await chart.savedCharts()).map(({ symbolId }) => symbolId).sort()
  await setSyncOnDeviceB(false)
  await deviceB.chart.openSymbol(euro)
  await deviceB.chart.waitForBars()
  await deviceB.draw(300)
  await expect.poll(() => symbolIdsOf(deviceB)).toEqual([euro, gold])
  // Read once device B has both charts: with Sync off, the new one has reached neither device A
  // nor the server.
  expect([await symbolIdsOf(deviceA), (await serverCharts()).length]).toEqual([[gold], 1])
  await setSyncOnDeviceB(true)
  for (const device of [deviceA, deviceB]) await expect.poll(() => symbolIdsOf(device)).toEqual([euro, gold])
  expect((await serverCharts()).length).toBe(2)
})

test('charts that two devices create for the same symbol while Sync is off are merged when Sync is on again', async () => {
  await setSyncOnDeviceB(false)
  // Device A must have learned that Sync is off before it draws, or its line could be uploaded at
  // once.
  await expect.poll(() => deviceA.chart.storeState('chart')).toMatchObject({ chartSync: false })
  for (const device of [deviceA, deviceB]) {
    await device.chart.openSymbol(euro)
    await device.chart.waitForBars()
    await device.draw(300)
    await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(2)
  }
  // Keeps device A out while device B uploads its chart. The server then has two charts, and
  // device A's own chart for the same symbol must join the existing one: a third chart would fail
  // the last check.
  await deviceA.goOffline()
  await setSyncOnDeviceB(true)
  await expect.poll(async () => (await serverCharts()).length).toBe(2)
  await deviceA.goOnline()
  await expectLines(2)
  await expect.poll(async () => (await serverCharts()).length).toBe(2)
})

test('a stale response doesn’t switch Sync off after the user has switched it on', async () => {
  await setSyncOnDeviceB(false)
  const context = deviceA.chart.page.context()
  let deliverResponse: (() => void) | undefined
  // The route belongs to the context, which `restart` reuses, so it catches the restarted page's
  // request. With `times: 1`, later requests pass unhindered.
  await context.route(
    /getUserSyncInfo/,
    async (route) => {
      // The server answers now, while Sync is still off. The answer is then held until the test
      // calls `deliverResponse`.
      const response = await route.fetch()
      await new Promise<void>((resolve) => {
        deliverResponse = resolve
      })
      await route.fulfill({ response })
    },
    { times: 1 },
  )
  deviceA = await deviceA.restart(0)
  // `deliverResponse` is set only after the fetch has finished, so from here on the held answer is
  // certain to be the old one.
  await expect.poll(() => deliverResponse).toBeDefined()
  await setSyncOnDeviceB(true)
  deliverResponse?.()
  // The line reaches the server and device B only if device A still has Sync on after the old
  // answer.
  await deviceA.draw(300)
  await expectLines(2)
})

test('a device that was offline when Sync was switched on gets the new lines once it is online, and repeats a failed upload', async () => {
  await setSyncOnDeviceB(false)
  await expect.poll(() => deviceA.chart.storeState('chart')).toMatchObject({ chartSync: false })
  await deviceA.goOffline()
  await setSyncOnDeviceB(true)
  await deviceB.draw(300)
  await deviceA.goOnline()
  await expectLines(2)
  // Only the first upload fails, so the third line can reach the server only through a further
  // upload.
  standin.control.fail({ path: 'postUserSyncLine', status: 503, times: 1 })
  await deviceA.draw(400)
  await expectLines(3)
})

test('if two devices draw on a chart with a share link while Sync is off, both devices show all lines once Sync is on again', async () => {
  await setSyncOnDeviceB(false)
  for (const [device, y] of [
    [deviceA, 300],
    [deviceB, 400],
  ] as const) {
    await device.chart.page.evaluate(() => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      $pinia._s.get('chart').shareChart(true)
    })
    // The wait starts before the drawing, so a quick response isn't missed. The pattern needs two
    // lines in the request body, the one from the setup and the new one, so an upload caused by
    // the sharing alone doesn't count.
    const upload = device.chart.page.waitForResponse(
      async (response) =>
        response.url().includes('postUserSyncLine') &&
        Boolean(
          response
            .request()
            .postData()
            ?.match(/"type":6.*"type":6/),
        ),
    )
    await device.draw(y)
    await upload
  }
  await setSyncOnDeviceB(true)
  await expectLines(3)
})

test('the price adjustment of a stock is saved even if nothing has been drawn on its chart', async () => {
  const stockId = '5801'
  const openStock = async ({ chart }: Device) => {
    await chart.openSymbol(stockId)
    await chart.waitForBars()
  }
  await openStock(deviceA)
  await deviceA.chart.emit('changeAdjustment', 1)
  // Shows that the setting was uploaded and passed on before device A restarts: device B has a
  // chart for the stock besides its first one.
  await expect.poll(async () => (await deviceB.chart.savedCharts()).length).toBe(2)
  deviceA = await deviceA.restart(0)
  for (const device of [deviceA, deviceB]) {
    await openStock(device)
    expect(await chartSettingsOf(device)).toMatchObject({ adjustment: 1 })
  }
})

test('after a chart was deleted, lines that the user draws on both devices are saved on one new chart', async () => {
  const [{ name }] = await serverCharts()
  await deviceB.deleteChart(name)
  await expect.poll(deviceA.lineNames).toEqual([])
  await deviceA.chart.waitForBars()
  await deviceA.draw(300)
  // Device B must have received the new chart before it draws, so that its line goes to that
  // chart.
  await expect.poll(async () => (await deviceB.chart.savedCharts()).length).toBe(1)
  await deviceB.draw(400)
  await expectLines(3)
  await expect.poll(async () => (await serverCharts()).length).toBe(1)
})

test('a chart that is deleted during its upload stays deleted until the user draws again', async () => {
  const [{ name }] = await serverCharts()
  standin.control.delay({ path: 'postUserSyncLine' })
  // Registered before the drawing, so that the request can't be missed. Once it is seen, the
  // upload is under way but held by the delay.
  const uploadStarted = deviceA.chart.page.waitForRequest(/postUserSyncLine/)
  await deviceA.draw(300)
  await uploadStarted
  await deviceA.chart.page.evaluate((chartName) => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    // `void` drops the result, so `evaluate` returns without waiting for the deletion to finish
    // while the upload is still held.
    void $pinia._s.get('chart').deleteChart(chartName)
  }, name)
  // Both waits are registered before the delay ends. The result is checked only after the upload
  // and the deletion request have been answered, whichever comes first.
  const responses = [/postUserSyncLine/, /putEnableSyncName/].map((path) => deviceA.chart.page.waitForResponse(path))
  standin.control.calm()
  await Promise.all(responses)
  const savedCounts = () => Promise.all([deviceA, deviceB].map(async ({ chart }) => (await chart.savedCharts()).length))
  // Polls the server and both devices together, so they must all be empty in the same attempt.
  await expect.poll(async () => [await serverCharts(), await savedCounts()]).toEqual([[], [0, 0]])
  await deviceB.draw(400)
  await expect.poll(savedCounts).toEqual([1, 1])
})
