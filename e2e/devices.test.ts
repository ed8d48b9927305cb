/** One user with two phones: what is drawn on either stays, whatever line, clock and moment it meets. */
import { beforeEach, expect, test } from 'vitest'
import { takeTool } from './chartPage'
import { allHave, Device, routePushes, served, startTwo } from './device'
import { setStage, standin } from './fixtures'

let first: Device
let second: Device
const bothHave = (count: number) => allHave(count, [first, second])

setStage()
beforeEach(async () => {
  ;[first, second] = await startTwo()
})

test('lines drawn on one phone outlive the first line of another that has slept, and so does a deletion', async () => {
  await first.sleep()
  for (const y of [300, 400, 500]) await second.draw(y)
  await expect.poll(async () => (await served())[0].drawList.length).toBe(4)
  await first.draw(600)
  await first.wake()
  await bothHave(5)
})

test('lines drawn on both while the push connection is gone stay, when they go up at the same moment and when nobody hears of one', async () => {
  standin.control.cut({ socket: 'quote' })
  await Promise.all([first.draw(300), second.draw(400)])
  await bothHave(3)

  let isAway = true
  const context = first.chart.page.context()
  await context.routeWebSocket(/quov_push/, (socket) => (isAway ? socket.close() : void socket.connectToServer()))
  first = await first.restart(0)
  await first.draw(500)
  await expect.poll(async () => (await served())[0].drawList.length).toBe(4)
  await second.draw(600)
  await expect.poll(async () => (await second.chart.savedCharts())[0].record).toMatchObject({ drawList: { length: 4 } })
  isAway = false
  await bothHave(5)
})

test('the phone wakes after the tablet has deleted a line and moved another, and draws one a second', async () => {
  await first.draw(300)
  await first.draw(400)
  await bothHave(3)
  await first.sleep()
  await second.delete(300)
  await second.move(400, 500)
  await expect.poll(async () => (await served())[0].drawList.length).toBe(2)
  const moved = await second.prices()
  await first.wake()
  for (const y of [250, 350, 600]) {
    await first.draw(y)
    await first.chart.page.waitForTimeout(1000)
  }
  await bothHave(5)
  await expect.poll(first.prices).toEqual(expect.arrayContaining(moved))
  await expect.poll(second.prices).toEqual(await first.prices())
})

test('what was drawn before the app was closed is there with the next start, and takes back nothing that was done since', async () => {
  await second.draw(400)
  await bothHave(2)
  await first.sleep()
  await first.move(400, 500)
  await first.draw(300)
  const context = first.chart.page.context()
  await first.chart.close()
  await second.delete(400)
  await expect.poll(async () => (await served())[0].drawList.length).toBe(1)
  await context.setOffline(false)
  first = await Device.start({ context })
  await bothHave(2)
})

test('a push connection that is dead without a word loses no line', async () => {
  const endPushes = await routePushes(first.chart.page.context(), second.chart.page.context())
  first = await first.restart(0)
  second = await second.restart(0)
  await second.draw(250)
  await bothHave(2)
  endPushes()
  for (const [device, y] of [
    [first, 300],
    [second, 400],
    [first, 500],
  ] as const) {
    const isUp = device.chart.page.waitForResponse(/postUserSyncLine/)
    await device.draw(y)
    await isUp
  }
  standin.control.cut({ socket: 'quote' })
  await bothHave(5)
})

test('a phone that wakes after an hour shows what the tablet has drawn, though nobody touches it', async () => {
  const see = (isHidden: boolean) =>
    first.chart.page.evaluate((hidden) => {
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, isHidden)
  await see(true)
  await first.sleep()
  await second.draw(300)
  await expect.poll(async () => (await served())[0].drawList.length).toBe(2)
  await first.wake()
  await first.chart.page.evaluate(() => {
    window.Date = new Proxy(Date, {
      get: (clock, name) => (name === 'now' ? () => clock.now() + 3_600_000 : Reflect.get(clock, name)),
    })
  })
  await see(false)
  await bothHave(2)
})

test('a start before the server’s list has come sends no old chart up, whatever the phone’s clock says', async () => {
  await first.sleep()
  for (const y of [300, 400]) await second.draw(y)
  await expect.poll(async () => (await served())[0].drawList.length).toBe(3)
  await first.wake()
  standin.control.delay({ path: 'getUserSyncInfo' })
  first = await first.restart(7_200_000)
  await first.chart.choosePeriod('M5')
  // The new bars take a tool out of the hand.
  await first.chart.isLoaded()
  await first.draw(600)
  await expect
    .poll(async () => (await first.chart.savedCharts())[0])
    .toMatchObject({ record: { drawList: { length: 2 } } })
  standin.control.calm()
  await bothHave(4)
  await expect.poll(async () => (await second.chart.savedCharts())[0].period).toBe('M5')
})

test('what comes from another phone waits for a text that is being written', async () => {
  await first.draw(350, 82)
  const field = first.chart.page.locator('.edit-div-layer')
  await field.waitFor()
  await first.chart.page.keyboard.insertText('Held')
  await second.draw(500)
  await expect.poll(async () => (await first.chart.savedCharts())[0].record).toMatchObject({ drawList: { length: 3 } })
  await first.chart.page.keyboard.insertText(' twice')
  expect([await field.inputValue(), (await first.lines()).length]).toEqual(['Held twice', 1])
  await first.tap(600)
  await bothHave(2)
  const text = () =>
    second.chart.page.evaluate(
      () => Object(window)._drawObjArray.find(({ type }: { type: number }) => type === 82)?.value,
    )
  await expect.poll(text).toBe('Held twice')
})

test('an undone template takes away nothing that another phone has drawn since', async () => {
  await first.chart.page.getByLabel('More').tap()
  await first.chart.page.locator('.sheet .key', { hasText: 'Templates' }).tap()
  await first.chart.page.locator('.sheet .entry button', { hasText: 'Trend' }).tap()
  await expect.poll(async () => (await second.lines()).length).toBe(0)
  await second.draw(300)
  await bothHave(1)
  await first.undo()
  await bothHave(2)
})

test('hundreds of lines that go at once stay away, and so do those that go in turn while the tablet sleeps', async () => {
  const many = 600
  /** All lines go in one step, or the first ones each in its own. */
  const remove = (count?: number) =>
    first.chart.page.evaluate((end) => {
      const { _drawObjArray, webChartPanelArray, webChart_DeleteDrawIndex, webChart_DeleteGraph } = Object(window)
      const lines = _drawObjArray.filter(({ type }: { type: number }) => type === 6)
      if (end) for (const drawing of lines.slice(0, end)) webChart_DeleteGraph(drawing)
      else webChart_DeleteDrawIndex(webChartPanelArray[0].name, 1)
    }, count)
  await first.chart.page.evaluate((count) => {
    const { _drawObjArray, webChart_CopyDrawObj } = Object(window)
    for (let i = 0; i < count; i++) webChart_CopyDrawObj(_drawObjArray.at(-1))
  }, many)
  await bothHave(many + 1)
  await remove()
  await bothHave(0)
  await first.undo()
  await bothHave(many + 1)

  await takeTool(second.chart.page, 6)
  await second.sleep()
  await second.tap(300)
  for (const left of [401, 201, 1]) {
    await remove(200)
    await expect.poll(async () => (await served())[0].drawList.length).toBe(left)
  }
  await second.wake()
  await bothHave(2)
})

test('two pages of the app on one phone follow each other, and neither says twice what the other has said', async () => {
  const context = first.chart.page.context()
  const page = await Device.start({ context })
  let saves = 0
  context.on('request', (request) => {
    if (request.url().includes('postUserSyncLine')) saves++
  })
  await page.draw(300)
  await bothHave(2)
  await first.draw(400)
  await bothHave(3)
  await expect.poll(page.lines).toEqual(await first.lines())
  await page.chart.page.waitForTimeout(1500)
  expect(saves).toBe(2)

  await first.sleep()
  await second.draw(500)
  for (const [device, y] of [
    [first, 350],
    [page, 450],
  ] as const) {
    await device.draw(y)
    await device.chart.page.waitForTimeout(1100)
  }
  await first.wake()
  await bothHave(6)
  await expect.poll(page.lines).toEqual(await first.lines())
  expect(page.chart.errors).toEqual([])
})
