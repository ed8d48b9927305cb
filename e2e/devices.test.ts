/** Tests that drawings from two devices of a user are kept, whatever the state of their connections and clocks. */
import { beforeEach, expect, test } from 'vitest'
import { activateTool } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { createPushSilencer, Device, expectSyncedLines, serverCharts, startTwoDevices } from './device'
import { setUpFixtures, standin } from './fixtures'

declare const window: ChartWindow

let deviceA: Device
let deviceB: Device
/**
 * Both variables are read at the time of the call, so the check still uses the right pages after a
 * test has put a restarted device into one of them.
 */
const expectLines = (count: number) => expectSyncedLines(count, [deviceA, deviceB])

setUpFixtures()
// The counts in the tests include one line that exists from the start: after device B has drawn
// three lines, the server holds four.
beforeEach(async () => {
  ;[deviceA, deviceB] = await startTwoDevices()
})

test('a line drawn offline is merged with the lines that another device has drawn meanwhile', async () => {
  await deviceA.goOffline()
  for (const y of [300, 400, 500]) await deviceB.draw(y)
  // Device A must draw when the server is already ahead of it, so this waits for device B's
  // uploads. The total is then 1 + 3 + 1 = 5.
  await expect.poll(async () => (await serverCharts())[0].drawList.length).toBe(4)
  await deviceA.draw(600)
  await deviceA.goOnline()
  await expectLines(5)
})

test('lines that two devices draw without push connections are all kept', async () => {
  standin.control.cut({ socket: 'quote' })
  await Promise.all([deviceA.draw(300), deviceB.draw(400)])
  await expectLines(3)

  let isCut = true
  const context = deviceA.chart.page.context()
  // Playwright routes sockets that are opened after this call, so the page has to restart before
  // the handler takes effect. The handler reads `isCut` for each new socket, so clearing the flag
  // later lets the next attempt through to the server.
  await context.routeWebSocket(/quov_push/, (socket) => (isCut ? socket.close() : void socket.connectToServer()))
  deviceA = await deviceA.restart(0)
  await deviceA.draw(500)
  await expect.poll(async () => (await serverCharts())[0].drawList.length).toBe(4)
  await deviceB.draw(600)
  await expect
    .poll(async () => (await deviceB.chart.savedCharts())[0].record)
    .toMatchObject({ drawList: { length: 4 } })
  isCut = false
  await expectLines(5)
})

test('a device that is online again applies deletions and moves from another device, even while the user is drawing', async () => {
  await deviceA.draw(300)
  await deviceA.draw(400)
  await expectLines(3)
  await deviceA.goOffline()
  await deviceB.deleteDrawingAt(300)
  await deviceB.drag(400, 500)
  await expect.poll(async () => (await serverCharts())[0].drawList.length).toBe(2)
  // Holds the prices after the move. The number of lines alone would not show whether device A
  // still has the moved line at its old price.
  const movedPrices = await deviceB.linePrices()
  await deviceA.goOnline()
  for (const y of [250, 350, 600]) {
    await deviceA.draw(y)
    await deviceA.chart.page.waitForTimeout(1000)
  }
  await expectLines(5)
  await expect.poll(deviceA.linePrices).toEqual(expect.arrayContaining(movedPrices))
  await expect.poll(deviceB.linePrices).toEqual(await deviceA.linePrices())
})

test('a restarted page uploads a line that was drawn offline, and doesn’t restore a line that another device has deleted', async () => {
  await deviceB.draw(400)
  await expectLines(2)
  await deviceA.goOffline()
  // Edits the line that device B deletes below. The deletion has to win over this move, which
  // leaves the starting line and the one at 300.
  await deviceA.drag(400, 500)
  await deviceA.draw(300)
  const context = deviceA.chart.page.context()
  // The page closes while it is offline, so its changes can reach the server only through what the
  // context has stored for the next page.
  await deviceA.chart.close()
  await deviceB.deleteDrawingAt(400)
  await expect.poll(async () => (await serverCharts())[0].drawList.length).toBe(1)
  await context.setOffline(false)
  deviceA = await Device.start({ context })
  await expectLines(2)
})

test('no line is lost when the push connections become silent', async () => {
  const silencePushes = await createPushSilencer(deviceA.chart.page.context(), deviceB.chart.page.context())
  deviceA = await deviceA.restart(0)
  deviceB = await deviceB.restart(0)
  await deviceB.draw(250)
  await expectLines(2)
  silencePushes()
  for (const [device, y] of [
    [deviceA, 300],
    [deviceB, 400],
    [deviceA, 500],
  ] as const) {
    // The wait begins before the drawing, because a fast response could otherwise be missed.
    // Awaiting it afterwards makes the three uploads follow one another.
    const upload = device.chart.page.waitForResponse(/postUserSyncLine/)
    await device.draw(y)
    await upload
  }
  standin.control.cut({ socket: 'quote' })
  await expectLines(5)
})

test('a page that becomes visible after an hour shows what another device has drawn', async () => {
  const setHidden = (isHidden: boolean) =>
    deviceA.chart.page.evaluate((hidden) => {
      // An own property of the document hides the built-in getter. It must be configurable, or the
      // second call could not redefine it.
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, isHidden)
  await setHidden(true)
  await deviceA.goOffline()
  await deviceB.draw(300)
  await expect.poll(async () => (await serverCharts())[0].drawList.length).toBe(2)
  await deviceA.goOnline()
  await deviceA.chart.page.evaluate(() => {
    // Only `Date.now()` jumps ahead by an hour. `new Date()` and the timers keep the real time,
    // because the proxy traps nothing but the reading of properties.
    window.Date = new Proxy(Date, {
      get: (clock, name) => (name === 'now' ? () => clock.now() + 3_600_000 : Reflect.get(clock, name)),
    })
  })
  await setHidden(false)
  await expectLines(2)
})

test('a device that starts before the server responds keeps newer lines of another device, even if its own clock is behind', async () => {
  await deviceA.goOffline()
  for (const y of [300, 400]) await deviceB.draw(y)
  await expect.poll(async () => (await serverCharts())[0].drawList.length).toBe(3)
  await deviceA.goOnline()
  standin.control.delay({ path: 'getUserSyncInfo' })
  deviceA = await deviceA.restart(7_200_000)
  await deviceA.chart.choosePeriod('M5')
  // New bars deactivate the drawing tool, so wait for them.
  await deviceA.chart.waitUntilLoaded()
  await deviceA.draw(600)
  // Two lines, the starting one and the one at 600, show that device A has saved its own record
  // before it knows the two lines of device B.
  await expect
    .poll(async () => (await deviceA.chart.savedCharts())[0])
    .toMatchObject({ record: { drawList: { length: 2 } } })
  standin.control.calm()
  await expectLines(4)
  await expect.poll(async () => (await deviceB.chart.savedCharts())[0].period).toBe('M5')
})

test('changes from another device don’t interrupt the text that the user is writing', async () => {
  await deviceA.draw(350, 82)
  const textField = deviceA.chart.page.locator('.edit-div-layer')
  await textField.waitFor()
  await deviceA.chart.page.keyboard.insertText('Held')
  await deviceB.draw(500)
  // Waits until the line from device B is in the saved record, beside the starting line and the
  // text. Without this wait, the typing could go on before there is anything to interrupt it.
  await expect
    .poll(async () => (await deviceA.chart.savedCharts())[0].record)
    .toMatchObject({ drawList: { length: 3 } })
  await deviceA.chart.page.keyboard.insertText(' twice')
  // The new line is saved but not shown yet: one line is on the chart until the tap below ends the
  // writing.
  expect([await textField.inputValue(), (await deviceA.lineNames()).length]).toEqual(['Held twice', 1])
  await deviceA.tap(600)
  await expectLines(2)
  const text = () => deviceB.chart.page.evaluate(() => window._drawObjArray.find(({ type }) => type === 82)?.value)
  await expect.poll(text).toBe('Held twice')
})

test('undoing a template keeps the lines that another device has drawn since', async () => {
  await deviceA.chart.page.getByLabel('More').tap()
  await deviceA.chart.page.locator('.sheet .key', { hasText: 'Templates' }).tap()
  await deviceA.chart.page.locator('.sheet .entry button', { hasText: 'Trend' }).tap()
  await expect.poll(async () => (await deviceB.lineNames()).length).toBe(0)
  await deviceB.draw(300)
  await expectLines(1)
  await deviceA.undo()
  await expectLines(2)
})

test('hundreds of deleted lines stay deleted, even if another device was offline meanwhile', async () => {
  const lineCount = 600
  /** Deletes all lines in one step, or the first `count` lines one by one. */
  const deleteLines = (count?: number) =>
    deviceA.chart.page.evaluate((end) => {
      const { _drawObjArray, webChartPanelArray, webChart_DeleteDrawIndex, webChart_DeleteGraph } = window
      const lines = _drawObjArray.filter(({ type }) => type === 6)
      // `lines` is a filtered copy, so deleting drawings doesn't disturb the loop. Without a
      // count, a single call deletes them all, and one undo brings them back.
      if (end) for (const drawing of lines.slice(0, end)) webChart_DeleteGraph(drawing)
      else webChart_DeleteDrawIndex(webChartPanelArray[0].name, 1)
    }, count)
  await deviceA.chart.page.evaluate((count) => {
    const { _drawObjArray, webChart_CopyDrawObj } = window
    for (let i = 0; i < count; i++) webChart_CopyDrawObj(_drawObjArray.at(-1)!)
  }, lineCount)
  await expectLines(lineCount + 1)
  await deleteLines()
  await expectLines(0)
  await deviceA.undo()
  await expectLines(lineCount + 1)

  await activateTool(deviceB.chart.page, 6)
  await deviceB.goOffline()
  await deviceB.tap(300)
  // Waiting for the server after each 200 deletions splits them into separate uploads: 601 lines
  // become 401, 201 and 1. With the line that device B has drawn offline, two remain.
  for (const remainingCount of [401, 201, 1]) {
    await deleteLines(200)
    await expect.poll(async () => (await serverCharts())[0].drawList.length).toBe(remainingCount)
  }
  await deviceB.goOnline()
  await expectLines(2)
})

test('two pages of the app on one device show each other’s lines, and upload each change only once', async () => {
  const context = deviceA.chart.page.context()
  const otherPage = await Device.start({ context })
  let uploadCount = 0
  // Listens to the whole context, so uploads from both pages count. If a page also uploaded what
  // it had received from the other, there would be more than two.
  context.on('request', (request) => {
    if (request.url().includes('postUserSyncLine')) uploadCount++
  })
  await otherPage.draw(300)
  await expectLines(2)
  await deviceA.draw(400)
  await expectLines(3)
  await expect.poll(otherPage.lineNames).toEqual(await deviceA.lineNames())
  // Leaves time for a surplus upload, which would otherwise come after the check.
  await otherPage.chart.page.waitForTimeout(1500)
  expect(uploadCount).toBe(2)

  await deviceA.goOffline()
  await deviceB.draw(500)
  for (const [device, y] of [
    [deviceA, 350],
    [otherPage, 450],
  ] as const) {
    await device.draw(y)
    await device.chart.page.waitForTimeout(1100)
  }
  await deviceA.goOnline()
  await expectLines(6)
  await expect.poll(otherPage.lineNames).toEqual(await deviceA.lineNames())
  expect(otherPage.chart.errors).toEqual([])
})
