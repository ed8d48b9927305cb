/**
 * Tests of provisional charts: a device creates one while it doesn't know yet that its user already has a chart for the
 * symbol. When it learns of that chart, it merges the provisional one into it.
 */
import { expect, test } from 'vitest'
import { call, guest, signedInUser } from '../standin/testing'
import { users } from '../standin/users'
import { phoneOptions } from './browser'
import { activateTool, gold } from './chartPage'
import { createPushSilencer, Device, expectSyncedLines, serverCharts, startTwoDevices } from './device'
import { browser, setUpFixtures, standin } from './fixtures'

setUpFixtures()

/**
 * Type codes of the two drawing tools used here. The same codes appear as `type` in the saved
 * drawings.
 */
const line = 6
const text = 82
const listPath = 'getUserSyncInfo'
const euro = '5601'
const yen = '5602'

/**
 * The names run from 0 to 99 and the update times from 1 to 100, so chart 0 is the oldest and
 * chart 1 the next. The tests of the maximum rely on this order.
 */
const hundredCharts = Array.from({ length: 100 }, (_, i) => ({
  name: `${i}`,
  panelInfo: { stock: { symbolId: euro } },
  // One chart is damaged: it has no list of drawings.
  ...(i !== 1 && { drawList: [] }),
  updateTime: i + 1,
}))

/** Expects as many charts on each device as on the server, and the same lines on the current charts of all devices. */
async function expectSyncedCharts(lineCount: number, devices: readonly Device[], chartCount = 1): Promise<void> {
  await expectSyncedLines(lineCount, devices)
  // The server's count comes first, then that of each device. Two devices with one merged chart
  // give [1, 1, 1], while a provisional chart left behind anywhere would show up as a 2.
  const chartCounts = async () => [
    (await serverCharts()).length,
    ...(await Promise.all(devices.map(async ({ chart }) => (await chart.savedCharts()).length))),
  ]
  await expect.poll(chartCounts).toEqual([chartCount, ...devices.map(() => chartCount)])
}

/**
 * Ways to create a provisional chart: one that a device creates before it knows the user's own chart for the symbol.
 * Each function returns the device with the provisional chart, and calls `drawOnPhone` to create the user's own
 * chart on another device.
 */
const creationCases = {
  async 'on a tablet that is offline while a phone creates the user’s chart'(
    drawOnPhone: () => Promise<void>,
  ): Promise<Device> {
    const tablet = await Device.start()
    // Chooses the tool while the tablet is still online, so a single tap is enough to draw once it
    // is offline.
    await activateTool(tablet.chart.page, line)
    await tablet.goOffline()
    await drawOnPhone()
    await tablet.tap(300)
    return tablet
  },
  async 'on a new phone before the list of charts has loaded'(drawOnPhone: () => Promise<void>): Promise<Device> {
    await drawOnPhone()
    // The user's chart is already on the server, but the new phone can't learn of it while the
    // list is held back.
    standin.control.delay({ path: listPath })
    const device = await Device.start()
    await device.draw(300)
    return device
  },
  async 'by a guest who signs in while the list of charts can’t be loaded'(
    drawOnPhone: () => Promise<void>,
  ): Promise<Device> {
    await drawOnPhone()
    const device = await Device.start({ client: guest })
    await device.draw(300)
    // The failure is set up after the guest has drawn, so it affects the request that follows
    // signing in.
    standin.control.fail({ path: listPath, status: 503 })
    // Starts waiting before signing in, because a response that came earlier would be missed.
    // Awaiting it afterwards makes sure that the list has really failed.
    const failedResponse = device.chart.page.waitForResponse(new RegExp(listPath))
    await device.signIn()
    await failedResponse
    return device
  },
}

test.each(Object.entries(creationCases))(
  'a provisional chart that was created %s is merged into the user’s own chart after a restart',
  async (_, createCharts) => {
    // Assigned inside the callback, because each case decides when the phone draws: before, or
    // while the other device is offline.
    let phone: Device | undefined
    const device = await createCharts(async () => {
      phone = await Device.start()
      await phone.draw(400)
      // Returns only when the user's own chart has reached the server, so that the other chart is
      // the provisional one.
      await expect.poll(async () => (await serverCharts()).length).toBe(1)
    })
    // The browser context keeps the stored charts when its page closes, so a new page in it acts
    // as a restart of the same device.
    const context = device.chart.page.context()
    await device.chart.close()
    // Undoes whatever the case has set up: the offline state, the delay or the failure. For the
    // other cases these calls change nothing.
    await context.setOffline(false)
    standin.control.calm()
    // One line comes from the phone at 400 and one from the other device at 300, and both must end
    // up on a single chart.
    await expectSyncedCharts(2, [phone!, await Device.start({ context })])
  },
)

test('provisional charts of two offline devices are merged when both reconnect at the same time', async () => {
  const devices = [await Device.start(), await Device.start()]
  for (const { chart } of devices) await activateTool(chart.page, line)
  for (const device of devices) await device.goOffline()
  for (const [i, device] of devices.entries()) {
    await device.tap(300 + 100 * i)
    // Waits until the chart is saved on the device, which works without a connection.
    await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(1)
  }
  // If both devices learn within a few ms that the server has no chart, each device keeps its own chart. So the second
  // device gets the list of charts only after the first device has uploaded its chart.
  await devices[1].chart.page.context().route(new RegExp(listPath), async (route) => {
    // Holds back the second device's request until the first device's chart is on the server.
    await expect.poll(async () => (await serverCharts()).length).toBe(1)
    await route.continue()
  })
  await Promise.all(devices.map((device) => device.goOnline()))
  await expectSyncedCharts(2, devices)
})

// The last value is the number of lines after merging. The lines at 300 and 400 plus one at 500
// give 3; without the deleted line at 300, only the one at 400 is left.
test.each([
  ['draws another line', (tablet: Device) => tablet.draw(500), 3],
  ['deletes the line', (tablet: Device) => tablet.deleteDrawingAt(300), 1],
] as const)(
  'if the user %s right before the list of charts loads, the merged chart includes the change',
  async (_, changeChart, lineCount) => {
    const phone = await Device.start()
    const context = await browser.newContext(phoneOptions)
    // `releaseList` is replaced by the function that resolves the promise, so the test itself
    // decides when the list may load.
    let releaseList = () => {}
    const listReleased = new Promise<void>((resolve) => {
      releaseList = resolve
    })
    // Registered before the tablet starts, so its first request for the list is already held.
    await context.route(new RegExp(listPath), (route) => listReleased.then(() => route.continue()))
    const tablet = await Device.start({ context })
    const countCharts = async () => (await tablet.chart.savedCharts()).length
    await tablet.draw(300)
    await expect.poll(countCharts).toBe(1)
    await phone.draw(400)
    // The phone's chart reaches the tablet although the list is still held, so the tablet has two
    // separate charts when the user makes the change.
    await expect.poll(countCharts).toBe(2)
    await changeChart(tablet)
    releaseList()
    await expectSyncedCharts(lineCount, [phone, tablet])
  },
)

test.each([100, 300])('switching Sync on merges the charts of two phones, even if responses take %i ms', async (ms) => {
  // With Sync off, each phone keeps a chart of its own, so there are two to merge later.
  await standin.control.chartSync({ uid: users[0].uid, enabled: 0 })
  const devices = [await Device.start(), await Device.start()]
  for (const [i, device] of devices.entries()) {
    // The first phone draws at 200 and 400, the second at 250 and 450, so no two lines coincide.
    for (const y of [200, 400]) await device.draw(y + 50 * i)
    const lineCounts = async () =>
      (await device.chart.savedCharts()).map(({ record }) => Object(record).drawList.length)
    await expect.poll(lineCounts).toEqual([2])
  }
  standin.control.delay({ path: 'syncLine', ms })
  await devices[0].toggleSync()
  await expectSyncedCharts(4, devices)
  // This line came from the first phone, and its deletion must reach the second one through the
  // merged chart.
  await devices[0].deleteDrawingAt(200)
  await expectSyncedCharts(3, devices)
  // Opening another symbol and returning loads the chart again. The deleted line must not come
  // back, and no line may appear twice.
  for (const { chart } of devices) {
    await chart.openSymbol(euro)
    await chart.waitForBars()
    await chart.openSymbol(gold)
    await chart.waitForBars()
  }
  await expectSyncedCharts(3, devices)
})

/**
 * What the user does while the two charts for gold are merged. Each function returns a function that goes back to gold.
 */
const activities = {
  async 'looks at the euro'({ chart }: Device) {
    // Acts as the host, which tells the page to change the symbol.
    await chart.emit('changeStock', standin.control.stock({ symbolId: euro }))
    await chart.waitUntilLoaded()
    return () => chart.emit('changeStock', standin.control.stock({ symbolId: gold }))
  },
  async 'is in a replay'({ chart }: Device) {
    await chart.callScreen('toReplay')
    await expect.poll(() => chart.storeState('replay')).toMatchObject({ replayState: 1 })
    // This call from the host ends the replay here, and closes the list of charts in the next
    // case.
    return () => chart.call('getHasDialog')
  },
  async 'has the list of charts open'({ chart, lineNames }: Device) {
    await chart.emit('showSearchStock')
    const charts = chart.page.getByText('All Charts')
    await charts.waitFor()
    return async () => {
      // Both lines are on the chart now, so the merge has happened behind the open list. Only then
      // does it make sense to check that the list is still there.
      await expect.poll(async () => (await lineNames()).length).toBe(2)
      // Waits as long as a sheet takes to close.
      await chart.page.waitForTimeout(500)
      expect(await charts.isVisible(), 'the list stays open').toBe(true)
      await chart.call('getHasDialog')
      await charts.waitFor({ state: 'detached' })
    }
  },
}

test.each(Object.entries(activities))(
  'a user who %s while the two charts for gold are merged finds the lines of both charts afterwards',
  async (_, startActivity) => {
    await standin.control.chartSync({ uid: users[0].uid, enabled: 0 })
    const devices = [await Device.start(), await Device.start()]
    for (const [i, device] of devices.entries()) {
      await device.draw(300 + 100 * i)
      await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(1)
    }
    // The chart of this device is merged into the chart of the first device.
    const returnToGold = await startActivity(devices[1])
    await devices[0].toggleSync()
    // Waits for the merged chart on the server before going back, so the merge really takes place
    // during the activity.
    await expect.poll(async () => (await serverCharts()).map(({ drawList }) => drawList.length)).toEqual([2])
    await returnToGold()
    await devices[1].chart.waitUntilLoaded()
    await expectSyncedCharts(2, devices)
    // A further line shows that the device now draws on the merged chart and not on its former
    // one.
    await devices[1].draw(500)
    await expectSyncedCharts(3, devices)
  },
)

test('a chart that arrives from another phone during a replay is shown when the replay ends', async () => {
  const [phoneA, phoneB] = [await Device.start(), await Device.start()]
  const endReplay = await activities['is in a replay'](phoneB)
  await phoneA.draw(300)
  // The chart is already saved on the second phone during the replay; what has to wait is showing
  // it.
  await expect.poll(async () => (await phoneB.chart.savedCharts()).length).toBe(1)
  await endReplay()
  await expectSyncedCharts(1, [phoneA, phoneB])
  // The new line must join the chart that arrived, instead of starting a second chart for the same
  // symbol.
  await phoneB.draw(400)
  await expectSyncedCharts(2, [phoneA, phoneB])
})

test('a chart that is created again after its deletion has only the new lines, also on a tablet that was offline meanwhile', async () => {
  const [phone, tablet] = await startTwoDevices()
  await tablet.draw(300)
  // The chart starts with one line, so the tablet's makes two, and the tablet goes offline with
  // both.
  await expect.poll(async () => (await phone.lineNames()).length).toBe(2)
  await tablet.goOffline()
  // The tablet doesn't hear of this deletion, and still holds the two old lines when it
  // reconnects.
  await phone.deleteChart(await phone.chart.panelName())
  await phone.chart.openSymbol(gold)
  await phone.chart.waitForBars()
  for (const y of [350, 450]) await phone.draw(y)
  await expect.poll(async () => (await serverCharts())[0]?.drawList.length).toBe(2)
  await tablet.goOnline()
  // If the old lines were merged into the new chart, there would be 4.
  await expectSyncedCharts(2, [phone, tablet])
})

test('after the current chart is deleted, a search for another symbol shows the lines of that symbol and no deleted lines', async () => {
  const device = await Device.start()
  const { chart } = device
  // Describes each chart by its period, followed by the symbol of each of its lines. A chart with
  // the period H1 and two lines for gold becomes `['H1', gold, gold]`.
  const savedPeriodsAndLines = async () =>
    (await chart.savedCharts()).map(({ period, record }) => [
      period,
      ...Object(record).drawList.map((drawing: { symbolId: string }) => drawing.symbolId),
    ])
  for (const y of [200, 250]) await device.draw(y)
  await chart.openSymbol(euro)
  await chart.waitForBars()
  await chart.choosePeriod('M15')
  await chart.waitUntilLoaded()
  await device.draw(300)
  const goldChart = ['H1', gold, gold]
  await expect.poll(savedPeriodsAndLines).toEqual([['M15', euro], goldChart])
  // Each row has the next symbol, the lines visible right after the search, and the charts after
  // one more line. Yen has no chart, so a new one starts empty and keeps the period M15. Gold
  // still has its chart, so its 2 lines return, and the new line is added to it.
  for (const [symbolId, lines, charts] of [
    [yen, 0, [['M15', yen], goldChart]],
    [gold, 2, [[...goldChart, gold]]],
  ] as const) {
    // Deletes the chart that is open: first the one for the euro, then the one for the yen.
    await device.deleteChart(await chart.panelName())
    await chart.emit('changeStock', standin.control.stock({ symbolId }))
    await expect.poll(async () => (await device.lineNames()).length).toBe(lines)
    await chart.waitUntilLoaded()
    await device.draw(400)
    await expect.poll(savedPeriodsAndLines).toEqual(charts)
  }
})

test('a deleted chart is restored if the user draws on it on a tablet that hasn’t received the deletion yet', async () => {
  const [phone, tablet] = await startTwoDevices()
  await activateTool(tablet.chart.page, line)
  await tablet.goOffline()
  await phone.deleteChart(await phone.chart.panelName())
  await phone.chart.openSymbol(gold)
  await phone.chart.waitForBars()
  for (const y of [350, 400, 450]) await phone.draw(y)
  await expect.poll(async () => (await serverCharts())[0]?.drawList.length).toBe(3)
  // Holds back the list, so the tablet is online but doesn't know of the deletion when the user
  // taps.
  standin.control.delay({ path: listPath })
  // Created before going online, so that the request can't slip by unnoticed.
  const listRequested = tablet.chart.page.waitForRequest(new RegExp(listPath))
  await tablet.goOnline()
  await listRequested
  await tablet.tap(250)
  standin.control.calm()
  // The restored chart has its original line and the new one, and the phone's chart has three.
  // Sorting makes the result independent of the order on the server.
  await expect.poll(async () => (await serverCharts()).map(({ drawList }) => drawList.length).sort()).toEqual([2, 3])
})

test('lines stay visible in the small view when their chart is merged with that of another phone', async () => {
  await standin.control.chartSync({ uid: users[0].uid, enabled: 0 })
  const devices = [await Device.start(), await Device.start()]
  for (const [i, device] of devices.entries()) {
    await device.draw(300 + 100 * i)
    await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(1)
  }
  const { chart } = devices[1]
  // Only the second phone is in the small view when the charts are merged.
  await chart.call('chartFullScreen', '{"fullType":0}')
  await devices[0].toggleSync()
  await expectSyncedCharts(2, devices)
  await chart.call('chartFullScreen', '{"fullType":1}')
  // Back in full screen, a new line must be added to the merged chart.
  await devices[1].draw(500)
  await expectSyncedCharts(3, devices)
})

test('a chart created while the push connection is silently broken is merged with that of another phone', async () => {
  const context = await browser.newContext(phoneOptions)
  // The silencer is prepared before the device opens its page, and takes effect only when the
  // returned function is called.
  const silenceConnections = await createPushSilencer(context)
  const devices = [await Device.start(), await Device.start({ context })]
  silenceConnections()
  for (const [i, device] of devices.entries()) {
    await device.draw(300 + 100 * i)
    // After the second device's line, the server's chart must have 2 lines. So the charts are
    // merged there even though that device wasn't notified of the first one.
    await expect.poll(async () => (await serverCharts())[0]?.drawList.length).toBe(i + 1)
  }
  // Cuts the silent connection. After that, the device must catch up with what it missed.
  standin.control.cut({ socket: 'quote' })
  await expectSyncedCharts(2, devices)
})

test('lines that a guest draws in two open pages are added to the user’s chart when both pages sign in at once', async () => {
  const phone = await Device.start()
  await phone.draw(200)
  await expect.poll(async () => (await serverCharts()).length).toBe(1)
  const context = await browser.newContext(phoneOptions)
  // Both pages share a browser context, and with it the stored charts, while the phone is a
  // separate device.
  const pages = [await Device.start({ context, client: guest }), await Device.start({ context, client: guest })]
  for (const [i, page] of pages.entries()) {
    await page.chart.waitForBars()
    await page.draw(300 + 100 * i)
    // Waits until the line is visible on both pages, so each of them holds both lines when they
    // sign in.
    for (const { lineNames } of pages) await expect.poll(async () => (await lineNames()).length).toBe(i + 1)
  }
  await Promise.all(pages.map((page) => page.signIn()))
  // The lines are those at 200, 300 and 400. Both pages bring the same guest lines, which must not
  // be added twice.
  await expectSyncedCharts(3, [phone, ...pages])
})

test('lines that a guest draws on two visits and right after signing in appear on the user’s own chart', async () => {
  const phone = await Device.start()
  await phone.draw(200)
  await expect.poll(async () => (await serverCharts()).length).toBe(1)
  const context = await browser.newContext(phoneOptions)
  const startVisit = async (visitNumber: number) => {
    const device = await Device.start({ context, client: guest })
    const { chart } = device
    // In the small view, the page creates a new chart each time it opens a symbol.
    await chart.call('chartFullScreen', '{"fullType":0}')
    await chart.openSymbol(gold)
    await chart.waitForBars()
    await device.draw(300 + 50 * visitNumber)
    // Each visit leaves one more chart, so the number of the visit is also the number of charts
    // expected.
    await expect.poll(async () => (await chart.savedCharts()).length).toBe(visitNumber)
    return device
  }
  // Closes the page but not its context, so the second visit finds the chart of the first.
  await (await startVisit(1)).chart.close()
  const tablet = await startVisit(2)
  await tablet.chart.call('chartFullScreen', '{"fullType":1}')
  // The list is held back while the user signs in and draws, so the line at 500 is made before the
  // user's own chart is known.
  standin.control.delay({ path: listPath })
  await tablet.signIn()
  await tablet.draw(500)
  standin.control.calm()
  // The four lines are at 200 from the phone, at 350 and 400 from the two visits, and at 500 from
  // after signing in.
  await expectSyncedCharts(4, [phone, tablet])
})

test('a guest who hasn’t drawn anything sees the user’s own chart after signing in', async () => {
  const phone = await Device.start()
  await phone.draw(400)
  await expect.poll(async () => (await serverCharts()).length).toBe(1)
  const tablet = await Device.start({ client: guest })
  await tablet.signIn()
  // One line and one chart: the guest's empty chart must neither hide the user's chart nor be
  // saved beside it.
  await expectSyncedCharts(1, [phone, tablet])
})

test('a chart that was deleted on another device stays deleted, even if the user has drawn lines while signed out', async () => {
  const [phone, tablet] = await startTwoDevices()
  // Remembers the name of the chart for gold, because the phone has another chart open when it
  // deletes this one.
  const [{ name }] = await serverCharts()
  await phone.chart.openSymbol(euro)
  await phone.chart.waitForBars()
  await phone.draw(300)
  await expect.poll(async () => (await tablet.chart.savedCharts()).length).toBe(2)
  await tablet.chart.call('logout')
  // After signing out, the user's lines disappear, so what is drawn next belongs to the guest.
  await expect.poll(tablet.lineNames).toEqual([])
  // The tablet is signed out at this point, and can learn of the deletion only after signing in
  // again.
  await phone.deleteChart(name)
  await tablet.draw(400)
  await expect.poll(async () => (await tablet.chart.savedCharts()).length).toBe(1)
  await tablet.signIn()
  // One chart is for the euro, and the other holds the line that was drawn while signed out. That
  // line must not revive the deleted chart.
  await expect.poll(async () => (await serverCharts()).map(({ drawList }) => drawList.length)).toEqual([1, 1])
  expect((await serverCharts()).map((chart) => chart.name)).not.toContain(name)
})

test('two provisional charts are merged into the user’s own charts, together with a text that the user is still writing', async () => {
  const [phone] = await startTwoDevices()
  const openEuro = async ({ chart }: Device) => {
    await chart.openSymbol(euro)
    await chart.waitForBars()
  }
  await openEuro(phone)
  await phone.draw(300)
  await expect.poll(async () => (await serverCharts()).length).toBe(2)
  standin.control.delay({ path: listPath })
  const tablet = await Device.start()
  // Creates a provisional chart for gold, and below another one for the euro, while the list is
  // held back.
  await tablet.draw(300)
  await openEuro(tablet)
  await tablet.draw(400)
  await expect.poll(async () => (await tablet.chart.savedCharts()).length).toBe(2)
  await tablet.draw(500, text)
  // The text is still open in its editor, and isn't a finished drawing yet, when the list is
  // released.
  await tablet.chart.page.locator('.edit-div-layer').waitFor()
  standin.control.calm()
  // The euro lines of both devices are on one chart now, so the merge has happened while the
  // editor was open.
  await expect.poll(async () => (await serverCharts())[0].drawList.length).toBe(2)
  await tablet.chart.page.keyboard.insertText('It has held twice.')
  // A tap beside the text ends the writing. The text must then be saved on the merged chart.
  await tablet.tap(650)
  // Expects the two lines on the current chart, and two charts, one for each symbol. The text
  // isn't counted as a line, so it is checked separately.
  await expectSyncedCharts(2, [phone, tablet], 2)
  await expect.poll(async () => (await serverCharts())[0].drawList.map(({ type }) => type)).toContain(text)
})

test('a text that the user is writing on an otherwise empty provisional chart moves to the user’s own chart', async () => {
  const phone = await Device.start()
  await phone.draw(200)
  await expect.poll(async () => (await serverCharts()).length).toBe(1)
  standin.control.delay({ path: listPath })
  const tablet = await Device.start()
  const lineCounts = async () => (await tablet.chart.savedCharts()).map(({ record }) => Object(record).drawList.length)
  await tablet.draw(300)
  await expect.poll(lineCounts).toEqual([1])
  await tablet.deleteDrawingAt(300)
  // The provisional chart is still there, but without drawings. The unfinished text is then the
  // only thing on it that can be carried over.
  await expect.poll(lineCounts).toEqual([0])
  await tablet.draw(500, text)
  await tablet.chart.page.locator('.edit-div-layer').waitFor()
  standin.control.calm()
  await tablet.chart.page.keyboard.insertText('It has held twice.')
  await tablet.tap(650)
  // The one line is the phone's, as the tablet's own was deleted before.
  await expectSyncedCharts(1, [phone, tablet])
  await expect.poll(async () => (await serverCharts())[0].drawList.map(({ type }) => type)).toContain(text)
})

test('with 100 charts on the phone, a new chart replaces the oldest one only if the user has no chart for its symbol', async () => {
  const tablet = await Device.start()
  await tablet.draw(400)
  await expect.poll(async () => (await serverCharts()).length).toBe(1)
  const charts = hundredCharts.map((chart) => ({ owner: users[0].uid, ...chart }))
  const context = await browser.newContext(phoneOptions)
  // The script runs in the page, so the stored charts are passed to it as a string. They are in
  // place before the page reads its list.
  await context.addInitScript((stored) => {
    // Frames inside the page have no local storage.
    if (origin !== 'null') localStorage.setItem('localChartList', stored)
  }, JSON.stringify(charts))
  standin.control.delay({ path: listPath })
  const phone = await Device.start({ context })
  await phone.draw(300)
  // While the list is held back, the phone can't know whether the user has a chart for gold. It
  // keeps 101 charts for now and removes none.
  await expect.poll(async () => (await phone.chart.savedCharts()).length).toBe(101)
  standin.control.calm()
  await expect.poll(async () => (await tablet.lineNames()).length).toBe(2)
  await expect.poll(async () => (await serverCharts()).length).toBe(101)
  const countGoldEuroYen = async () => {
    const symbols = (await phone.chart.savedCharts()).map(({ symbolId }) => symbolId)
    return [gold, euro, yen].map((countedSymbol) => symbols.filter((symbolId) => symbolId === countedSymbol).length)
  }
  // The provisional chart for gold was merged into the existing one, so all 100 charts for the
  // euro are still there.
  expect(await countGoldEuroYen()).toEqual([1, 100, 0])
  await phone.chart.openSymbol(yen)
  await phone.chart.waitForBars()
  await phone.draw(300)
  // The user has no chart for the yen, so this time one for the euro makes room, and the total
  // stays at 101.
  await expect.poll(countGoldEuroYen).toEqual([1, 99, 1])
})

test('if the user already has 100 charts (the maximum), the chart of a new symbol replaces the oldest one once the list of charts has loaded', async () => {
  // Puts the charts directly on the server, so the phone starts without any of its own.
  await call(standin, signedInUser, 'POST /quotes/syncLine/v2/postUserSyncLine', {
    overwrite: 1,
    userSyncLineList: hundredCharts,
  })
  standin.control.delay({ path: listPath })
  const phone = await Device.start()
  standin.control.calm()
  // The panel takes over the name of the oldest chart, which shows that this chart is replaced.
  await expect.poll(phone.chart.panelName).toBe('0')
  await phone.draw(300)
  await expectSyncedCharts(1, [phone], 100)
  standin.control.delay({ path: listPath })
  const restartedPhone = await phone.restart(0)
  await restartedPhone.chart.openSymbol(yen)
  await restartedPhone.chart.waitForBars()
  await restartedPhone.draw(300)
  // With the list held back again, the new chart is first kept as number 101.
  await expect.poll(async () => (await restartedPhone.chart.savedCharts()).length).toBe(101)
  standin.control.calm()
  // Chart 0 has just been changed, so chart 1 is now the oldest. It is also the one without a list
  // of drawings, which must not prevent the replacement.
  await expect.poll(restartedPhone.chart.panelName).toBe('1')
  await expectSyncedCharts(1, [restartedPhone], 100)
})

test('a guest’s lines stay visible after signing in, even if the database that knows which user owns which chart doesn’t respond', async () => {
  const context = await browser.newContext(phoneOptions)
  await context.addInitScript(() => {
    // Returns a request on which no event ever fires, so code that waits for the database gets
    // neither a result nor an error.
    IDBFactory.prototype.open = () => Object({})
    if (origin !== 'null') localStorage.setItem('localChartList', '[]')
  })
  const device = await Device.start({ context, client: guest })
  await device.draw(300)
  await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(1)
  await device.signIn()
  // After signing in, the guest's chart is no longer among the saved ones, but its line must
  // remain on the screen.
  await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(0)
  expect((await device.lineNames()).length).toBe(1)
  await device.draw(400)
  const lineCounts = async () => (await device.chart.savedCharts()).map(({ record }) => Object(record).drawList.length)
  // The next line saves the chart again, together with the line that was drawn before signing in.
  await expect.poll(lineCounts).toEqual([2])
})

test('without Sync, a chart created in full screen stays separate from those created in the small view', async () => {
  await standin.control.chartSync({ uid: users[0].uid, enabled: 0 })
  standin.control.delay({ path: listPath })
  const device = await Device.start()
  const { chart } = device
  for (const count of [1, 2, 3]) {
    // The first chart is created in full screen and the next two in the small view. `count` is
    // also the number of charts expected so far.
    await chart.call('chartFullScreen', JSON.stringify({ fullType: count === 1 ? 1 : 0 }))
    await chart.openSymbol(gold)
    await chart.waitForBars()
    await device.draw(350)
    await expect.poll(async () => (await chart.savedCharts()).length).toBe(count)
    standin.control.calm()
    // Waits until the page knows that Sync is off, because the first chart was created before the
    // list had loaded.
    await expect.poll(() => chart.storeState('chart')).toMatchObject({ chartSync: false })
  }
  await chart.call('chartFullScreen', '{"fullType":1}')
  // Returning to full screen must not merge the charts, though all three are for gold.
  expect((await chart.savedCharts()).length).toBe(3)
})

const revivalCases = {
  async 'after its deletion on the same device'(device: Device, _: Device, name: string): Promise<void> {
    await device.deleteChart(name)
    await device.draw(400)
  },
  async 'right before its deletion on another device'(
    device: Device,
    otherDevice: Device,
    name: string,
  ): Promise<void> {
    // Doesn't wait for the line to arrive anywhere, so the drawing and the deletion follow each
    // other closely.
    await device.draw(400)
    await otherDevice.deleteChart(name)
  },
  async 'offline while another device deletes it'(device: Device, otherDevice: Device, name: string): Promise<void> {
    await device.goOffline()
    await device.draw(400)
    const lineCounts = async () =>
      (await device.chart.savedCharts()).map(({ record }) => Object(record).drawList.length)
    // The first chart has its original line and the new one, and the second is the symbol's other
    // chart. Once this is saved, the deletion can happen without the device noticing.
    await expect.poll(lineCounts).toEqual([2, 1])
    await otherDevice.deleteChart(name)
    await device.goOnline()
  },
}

test.each(Object.entries(revivalCases))(
  'if the user draws on a chart %s, the chart is restored, and stays separate from the symbol’s other chart',
  async (_, restoreChart) => {
    const [phoneA, phoneB] = await startTwoDevices()
    const { chart } = phoneB
    await chart.call('chartFullScreen', '{"fullType":0}')
    // Opening the symbol in the small view starts another chart, so gold has two charts from here
    // on.
    await chart.openSymbol(gold)
    await chart.waitForBars()
    await phoneB.draw(350)
    await expect.poll(async () => (await phoneA.chart.savedCharts()).length).toBe(2)
    // The first phone still shows the original chart, so its panel gives the name of the chart to
    // delete.
    await restoreChart(phoneA, phoneB, await phoneA.chart.panelName())
    // The restored chart has its old line and the one at 400, and the other chart has the one at
    // 350. A single chart with 3 lines would mean that they were wrongly merged.
    await expect.poll(async () => (await serverCharts()).map(({ drawList }) => drawList.length)).toEqual([2, 1])
  },
)
