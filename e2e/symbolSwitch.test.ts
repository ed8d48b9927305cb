/** Tests of switching the symbol of a chart: each symbol keeps its lines, on all devices of the user. */
import { expect, test } from 'vitest'
import { call, guest, signedInUser } from '../standin/testing'
import { activateTool, gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { Device, serverCharts, startTwoDevices } from './device'
import { setUpFixtures, standin } from './fixtures'

declare const window: ChartWindow

setUpFixtures()

const euro = '5601'
const yen = '5602'

/**
 * Opens a symbol without changing a saved chart, in contrast to `switchSymbol`, which changes the
 * symbol of the current chart. It returns after the bars and the saved data have loaded, so that a
 * test can draw or count lines at once.
 */
async function openSymbol(device: Device, symbolId: string): Promise<void> {
  await device.chart.openSymbol(symbolId)
  await device.chart.waitForBars()
  await device.chart.waitUntilLoaded()
}

/** Switches the current chart to another symbol, as a tap in the search does. */
async function switchSymbol(device: Device, symbolId: string): Promise<void> {
  await device.chart.emit('changeStock', standin.control.stock({ symbolId }))
  // This wait ends at once if another saved chart already shows the symbol. Tests in which two
  // charts end up with the same symbol therefore also poll for the whole list.
  await expect.poll(() => symbolsOnServer()).toContain(symbolId)
  await device.chart.waitUntilLoaded()
}

/**
 * The tests compare this list including its order. The chart changed last comes first: after
 * charts of gold, the euro and the yen are created in turn, a change to the gold chart moves it to
 * the front.
 */
const symbolsOnServer = async () => (await serverCharts()).map(({ panelInfo }) => panelInfo.stock.symbolId)

const symbolOf = ({ symbolId }: { symbolId: string }) => symbolId

/** Returns the number of visible lines of the current symbol. */
const countVisibleLines = ({ chart }: Device) =>
  chart.page.evaluate(() => {
    const { _drawObjArray, webChartPanelArray } = window
    const symbolId = webChartPanelArray[0].stock?.symbolId
    // A drawing that belongs to another symbol than the one shown doesn't count, even if it's in
    // the array.
    return _drawObjArray.filter((obj) => obj.type === 6 && obj.symbolId === symbolId).length
  })

/** Opens the list of charts and returns its names: that of the current chart, then those of all charts. */
async function openChartList({ chart: { page } }: Device): Promise<string[]> {
  await page.locator('.full-toolbar .symbol').tap()
  const names = page.locator('.sheet .found b')
  // `allTextContents` doesn't wait for elements, so without this line the result could be an empty
  // list.
  await names.first().waitFor()
  return names.allTextContents()
}

test('gold keeps its chart and lines after the user has switched to another symbol and back', async () => {
  // A restart returns a new `Device`, which has to replace this one.
  let phone = await Device.start()
  await phone.draw(250)
  // A device starts with gold, and the first line creates the saved chart on the server.
  await expect.poll(symbolsOnServer).toEqual([gold])
  await switchSymbol(phone, euro)
  // The first name is that of the current chart. The only saved chart shows the euro but holds a
  // line on gold, so its name has both symbols.
  expect(await openChartList(phone)).toEqual(['EUR-USD, H1', 'EUR-USD, XAU-USD, H1'])
  // Closes the list, which would otherwise cover the chart. The next test waits for the sheet to
  // disappear after the same call.
  await phone.chart.call('getHasDialog')
  await openSymbol(phone, gold)
  expect(await countVisibleLines(phone)).toBe(1)
  expect(await symbolsOnServer(), 'opening a symbol changes no saved chart').toEqual([euro])
  // A change of the period saves the chart, and with it the symbol that is shown now. Opening gold
  // alone left the euro in the saved chart.
  await phone.chart.choosePeriod('M5')
  await expect.poll(symbolsOnServer).toEqual([gold])

  await switchSymbol(phone, euro)
  // The saved chart shows the euro at this point, yet the restarted phone begins with gold and
  // finds the line there. The list names the chart after gold alone again.
  phone = await phone.restart(0)
  expect(await countVisibleLines(phone)).toBe(1)
  expect(await openChartList(phone)).toEqual(['XAU-USD, M5', 'XAU-USD, M5'])
  await phone.chart.page.locator('.sheet').getByLabel('Delete').tap()
  expect(await phone.chart.page.locator('.van-dialog').textContent()).toContain('"XAU-USD, M5"')
})

test('the symbol search shows a warning if the current symbol would lose its saved chart by a switch to another symbol', async () => {
  const phone = await Device.start()
  const { chart } = phone
  const hint = chart.page.getByText('Switching to another symbol')
  // This chart has an indicator but no line. Nothing in it belongs to gold, so a switch to another
  // symbol would leave gold without a saved chart, and the hint appears.
  await chart.addIndicators(208)
  await openChartList(phone)
  await hint.waitFor()
  await chart.call('getHasDialog')
  await chart.page.locator('.sheet').first().waitFor({ state: 'detached' })
  // The line ties the chart to gold, so the hint has to disappear. The same chart is then switched
  // to the euro, and gold still gets it back.
  await phone.draw(250)
  await openChartList(phone)
  await hint.waitFor({ state: 'detached' })
  await chart.emit('changeStock', standin.control.stock({ symbolId: euro }))
  await chart.waitUntilLoaded()
  await openSymbol(phone, gold)
  await chart.page.locator('.legend').getByText('MA(10').waitFor()

  // The small view creates a chart of its own, which stays a separate chart when it's saved.
  await chart.call('chartFullScreen', JSON.stringify({ fullType: 0 }))
  await openSymbol(phone, gold)
  await phone.draw(450)
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(2)
  await chart.call('chartFullScreen', JSON.stringify({ fullType: 1 }))
  await openChartList(phone)
  await hint.waitFor()
})

test('two symbols with separate charts keep their lines after symbol switches and restarts, on both phones', async () => {
  const devices = await startTwoDevices()
  await openSymbol(devices[0], euro)
  for (const y of [250, 350, 450]) await devices[0].draw(y)
  // The chart with one line is that of gold, which exists since `startTwoDevices`. The three new
  // lines are in a separate chart of the euro, which is first because it was changed last.
  await expect.poll(async () => (await serverCharts()).map(({ drawList }) => drawList.length)).toEqual([3, 1])
  await openSymbol(devices[0], gold)
  await switchSymbol(devices[0], euro)
  // Both saved charts now show the euro, so that only the symbols of their lines tell them apart.
  await expect.poll(symbolsOnServer).toEqual([euro, euro])
  for (const device of devices) {
    // The euro comes before and after gold, to check that the three lines return after the other
    // chart was open.
    for (const [symbolId, count] of [
      [euro, 3],
      [gold, 1],
      [euro, 3],
    ] as const) {
      await openSymbol(device, symbolId)
      expect(await countVisibleLines(device)).toBe(count)
    }
    const restartedDevice = await device.restart(0)
    // One line means that the device has started with gold, as the euro would have three.
    expect(await countVisibleLines(restartedDevice)).toBe(1)
  }
})

const listPath = '/quotes/syncLine/getUserSyncInfo'
/**
 * Both steps of the first case call the same function: Sync is on at the start, so the first call
 * turns it off and the second turns it on again.
 */
const toggleSync = (phone: Device) => phone.toggleSync()

test.each([
  ['while Sync was off', toggleSync, toggleSync],
  [
    'before the list of charts had loaded',
    () => standin.control.delay({ path: listPath }),
    () => standin.control.calm(),
  ],
])(
  'gold and the euro keep separate charts after a switch of the symbol, even if the euro’s chart was created %s',
  async (_, stopSync, resumeSync) => {
    const phone = await Device.start()
    await phone.draw(250)
    await expect.poll(symbolsOnServer).toEqual([gold])
    await openSymbol(phone, euro)
    // The gold chart is already on the server, while the chart of the euro now has to be created
    // without the server's knowledge.
    await stopSync(phone)
    await phone.draw(300)
    // Describes each chart on the phone by the symbol it shows, followed by the symbols of its
    // lines. For example, `[euro, gold]` is the chart with the gold line after its switch to the
    // euro.
    const charts = async () =>
      (await phone.chart.savedCharts()).map(({ record, symbolId }) => [
        symbolId,
        ...Object(record).drawList.map(symbolOf),
      ])
    await expect.poll(charts).toEqual([
      [euro, euro],
      [gold, gold],
    ])
    await openSymbol(phone, gold)
    await phone.chart.emit('changeStock', standin.control.stock({ symbolId: euro }))
    await expect.poll(charts).toContainEqual([euro, gold])
    await resumeSync(phone)
    // Two entries prove that the charts weren't merged when the phone caught up with the server,
    // although both show the euro.
    await expect.poll(symbolsOnServer).toEqual([euro, euro])
    await phone.chart.emit('changeStock', standin.control.stock({ symbolId: gold }))
    // The switch back must change the chart with the gold line and leave the one with the euro
    // line alone. A mix-up would show in the symbols of the lines, which are compared next.
    await expect.poll(symbolsOnServer).toEqual([gold, euro])
    expect(await charts()).toEqual([
      [gold, gold],
      [euro, euro],
    ])
  },
)

test('switching a chart to another symbol also switches it on the user’s other phone, but opening the chart of another symbol doesn’t', async () => {
  const [phoneA, phoneB] = await startTwoDevices()
  const currentSymbol = () => phoneB.chart.page.evaluate(() => window.webChartPanelArray[0].stock?.symbolId)
  await phoneA.draw(300)
  await switchSymbol(phoneA, euro)
  await expect.poll(currentSymbol).toBe(euro)
  await phoneB.chart.waitUntilLoaded()

  await openSymbol(phoneA, gold)
  // If two versions of the chart arrive while the user is drawing, only the later one is shown.
  await activateTool(phoneB.chart.page, 9)
  // The drawing needs a second point, so after this single tap phone B is still in the middle of
  // it when the new versions arrive.
  await phoneB.tap(300)
  for (const period of ['M5', 'M15']) {
    await phoneA.chart.choosePeriod(period)
    // Waits until phone B has stored this version before phone A makes the next, so that both
    // really arrive during the drawing.
    await expect.poll(async () => (await phoneB.chart.savedCharts())[0]).toMatchObject({ period, symbolId: gold })
  }
  // Ends the drawing, after which phone B may show what has arrived. It takes over the period M15
  // but stays with the euro, although the saved versions have gold as their symbol.
  await phoneB.chart.page.evaluate(() => window.webChart_SetCurrentToolType(0))
  await phoneB.tap(450)
  await expect.poll(() => phoneB.chart.storeState('chart')).toMatchObject({ currentPeriod: { name: 'M15' } })
  await phoneB.chart.waitUntilLoaded()
  expect(await currentSymbol()).toBe(euro)
})

test('lines that a guest has drawn on gold are added to the user’s gold chart at the sign-in, even while another symbol is shown', async () => {
  const phone = await Device.start()
  await phone.draw(200)
  await openSymbol(phone, euro)
  await phone.draw(300)
  const linesBySymbol = async () =>
    Object.fromEntries(
      (await serverCharts()).map((chart) => [chart.panelInfo.stock.symbolId, chart.drawList.map(symbolOf)]),
    )
  await expect.poll(linesBySymbol).toEqual({ [gold]: [gold], [euro]: [euro] })
  const guestDevice = await Device.start({ client: guest })
  await guestDevice.draw(400)
  // Sends the event directly, because `switchSymbol` looks for the symbol on the server, where the
  // user's euro chart would satisfy it before the guest's chart has changed.
  await guestDevice.chart.emit('changeStock', standin.control.stock({ symbolId: euro }))
  await expect.poll(async () => (await guestDevice.chart.savedCharts())[0]).toMatchObject({ symbolId: euro })
  await guestDevice.signIn()
  // The guest's chart shows the euro, but its line belongs to gold. The line must therefore join
  // the gold chart, and the euro chart must keep its single line.
  await expect.poll(linesBySymbol).toEqual({ [gold]: [gold, gold], [euro]: [euro] })
  await guestDevice.chart.emit('changeStock', standin.control.stock({ symbolId: gold }))
  await expect.poll(() => countVisibleLines(guestDevice)).toBe(2)
  expect((await serverCharts()).length).toBe(2)
})

test('a damaged chart that has lost its symbol shows the symbol of its lines, with unadjusted prices, and the saved chart stays unchanged', async () => {
  const phone = await Device.start()
  await phone.draw(250)
  await expect.poll(symbolsOnServer).toEqual([gold])
  // The cast adds `updateTime`, which the type of `serverCharts` lacks.
  const [savedChart] = (await serverCharts()) as (Awaited<ReturnType<typeof serverCharts>>[number] & {
    updateTime: number
  })[]
  const { stock, ...panelInfo } = savedChart.panelInfo
  // The copy keeps the line on gold but has no `stock`, and its adjustment is 1, so that the
  // result 0 below can't come from the saved data. With the earlier time, it's the last chart in
  // the list.
  const damagedChart = {
    ...savedChart,
    name: 'damaged',
    panelInfo: { ...panelInfo, adjustment: 1 },
    updateTime: savedChart.updateTime - 1,
  }
  await call(standin, signedInUser, 'POST /quotes/syncLine/v2/postUserSyncLine', {
    overwrite: 0,
    userSyncLineList: [damagedChart],
  })
  const { chart } = await phone.restart(0)
  // Shows the euro first, so that gold can't simply be left over from the chart that was open
  // before.
  await chart.openSymbol(euro)
  await chart.waitForBars()
  await chart.page.locator('.full-toolbar .symbol').tap()
  await chart.page.locator('.sheet .found').last().getByText('Open', { exact: true }).tap()
  await expect.poll(chart.panelName).toBe('damaged')
  const symbolAndAdjustment = await chart.page.evaluate(() => {
    const [{ stock, adjustment }] = window.webChartPanelArray
    return [stock?.symbolId, adjustment]
  })
  expect(symbolAndAdjustment).toEqual([gold, 0])
  const { exType, price52WeekHigh } = standin.control.stock({ symbolId: gold })
  // The store must hold the full data of gold, not just its id.
  expect((await chart.storeState<{ stock: object }>('variety')).stock).toMatchObject({ exType, price52WeekHigh })
  const { panelList } = await chart.storeState<{ panelList: (typeof savedChart)[] }>('chart')
  expect(panelList.find(({ name }) => name === 'damaged')?.panelInfo.stock).toBeUndefined()
})

test('a saved chart is listed and opened with the symbol of its lines, even if it showed another symbol last', async () => {
  const phone = await Device.start()
  const { page } = phone.chart
  for (const [i, symbolId] of [gold, euro, yen].entries()) {
    await openSymbol(phone, symbolId)
    await phone.draw(250)
    // Waits for each chart before creating the next, so that their order on the server is known.
    await expect.poll(async () => (await serverCharts()).length).toBe(i + 1)
  }
  await openSymbol(phone, gold)
  await switchSymbol(phone, euro)
  // The former gold chart has moved to the front with the euro as its symbol, followed by the
  // charts of the yen and the euro.
  await expect.poll(symbolsOnServer).toEqual([euro, yen, euro])
  expect(await openChartList(phone)).toEqual(['EUR-USD, H1', 'EUR-USD, XAU-USD, H1', 'USD-JPY, H1', 'EUR-USD, H1'])
  await page.locator('.sheet').getByLabel('Delete').first().tap()
  expect(await page.locator('.van-dialog').textContent()).toContain('"EUR-USD, XAU-USD, H1"')
  await phone.chart.call('getHasDialog')

  await openSymbol(phone, yen)
  // While the yen is shown, the former gold chart is listed as gold, although the server still has
  // the euro as its symbol.
  expect(await openChartList(phone)).toEqual(['USD-JPY, H1', 'XAU-USD, H1', 'USD-JPY, H1', 'EUR-USD, H1'])
  await page.locator('.sheet input').fill('xau')
  const foundCharts = page.locator('.sheet .found')
  await expect.poll(() => foundCharts.count()).toBe(1)
  await foundCharts.getByText('Open', { exact: true }).tap()
  await phone.chart.waitUntilLoaded()
  expect(await countVisibleLines(phone)).toBe(1)
  expect((await openChartList(phone))[0]).toBe('XAU-USD, H1')
  await phone.chart.call('getHasDialog')
  await page.locator('.sheet').waitFor({ state: 'hidden' })
  await phone.draw(350)
  // The new line must go into the chart opened from the list. This also saves gold as its symbol
  // again, while the other two charts keep theirs.
  await expect
    .poll(async () => (await serverCharts()).map(({ drawList }) => drawList.map(symbolOf)))
    .toContainEqual([gold, gold])
  expect(await symbolsOnServer()).toEqual([gold, yen, euro])
})
