/** Charts that a device begins before it knows that their user has one for the same symbol. */
import { expect, test } from 'vitest'
import { call, guest, trader } from '../standin/testing'
import { users } from '../standin/users'
import { phone } from './browser'
import { gold, takeTool } from './chartPage'
import { allHave, Device, routePushes, served, startTwo } from './device'
import { browser, setStage, standin } from './fixtures'

setStage()

const line = 6
const text = 82
const list = 'getUserSyncInfo'
const euro = '5601'
const yen = '5602'

const hundred = Array.from({ length: 100 }, (_, i) => ({
  name: `${i}`,
  panelInfo: { stock: { symbolId: euro } },
  // A damaged one has no list.
  ...(i !== 1 && { drawList: [] }),
  updateTime: i + 1,
}))

/** The devices have as many charts as the server, and the same lines on the one that they show. */
async function areOne(lines: number, devices: readonly Device[], charts = 1): Promise<void> {
  await allHave(lines, devices)
  const counts = async () => [
    (await served()).length,
    ...(await Promise.all(devices.map(async ({ chart }) => (await chart.savedCharts()).length))),
  ]
  await expect.poll(counts).toEqual([charts, ...devices.map(() => charts)])
}

/** Each draws a line on a new chart. */
const beginnings = {
  async 'on a tablet that sleeps while the phone begins its own'(drawOnPhone: () => Promise<void>): Promise<Device> {
    const tablet = await Device.start()
    await takeTool(tablet.chart.page, line)
    await tablet.sleep()
    await drawOnPhone()
    await tablet.tap(300)
    return tablet
  },
  async 'on a new phone, before the server’s list has come'(drawOnPhone: () => Promise<void>): Promise<Device> {
    await drawOnPhone()
    standin.control.delay({ path: list })
    const device = await Device.start()
    await device.draw(300)
    return device
  },
  async 'by a guest, who signs in while the list fails'(drawOnPhone: () => Promise<void>): Promise<Device> {
    await drawOnPhone()
    const device = await Device.start({ visitor: guest })
    await device.draw(300)
    standin.control.fail({ path: list, status: 503 })
    const hasFailed = device.chart.page.waitForResponse(new RegExp(list))
    await device.signIn()
    await hasFailed
    return device
  },
}

test.each(Object.entries(beginnings))('a chart that is begun %s is one with that after a restart', async (_, begin) => {
  let first: Device | undefined
  const device = await begin(async () => {
    first = await Device.start()
    await first.draw(400)
    await expect.poll(async () => (await served()).length).toBe(1)
  })
  const context = device.chart.page.context()
  await device.chart.close()
  await context.setOffline(false)
  standin.control.calm()
  await areOne(2, [first!, await Device.start({ context })])
})

test('charts that two devices have begun without a line become one when both get it back at the same moment', async () => {
  const devices = [await Device.start(), await Device.start()]
  for (const { chart } of devices) await takeTool(chart.page, line)
  for (const device of devices) await device.sleep()
  for (const [i, device] of devices.entries()) {
    await device.tap(300 + 100 * i)
    await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(1)
  }
  // Two that hear within the same few ms that there is no chart keep one each: here, the list comes to one of them first.
  await devices[1].chart.page.context().route(new RegExp(list), async (route) => {
    await expect.poll(async () => (await served()).length).toBe(1)
    await route.continue()
  })
  await Promise.all(devices.map((device) => device.wake()))
  await areOne(2, devices)
})

test.each([
  ['draws once more', (tablet: Device) => tablet.draw(500), 3],
  ['deletes the line', (tablet: Device) => tablet.delete(300), 1],
] as const)(
  'who %s right before the list comes finds it so on the chart that another phone has begun meanwhile',
  async (_, act, lines) => {
    const first = await Device.start()
    const context = await browser.newContext(phone)
    let letListCome = () => {}
    const mayCome = new Promise<void>((resolve) => {
      letListCome = resolve
    })
    await context.route(new RegExp(list), (route) => mayCome.then(() => route.continue()))
    const tablet = await Device.start({ context })
    const count = async () => (await tablet.chart.savedCharts()).length
    await tablet.draw(300)
    await expect.poll(count).toBe(1)
    await first.draw(400)
    await expect.poll(count).toBe(2)
    await act(tablet)
    letListCome()
    await areOne(lines, [first, tablet])
  },
)

test.each([100, 300])(
  'charts of two phones become one when Sync is switched on, though answers take %i ms, and a deleted line stays gone',
  async (ms) => {
    await standin.control.chartSync({ uid: users[0].uid, enabled: 0 })
    const devices = [await Device.start(), await Device.start()]
    for (const [i, device] of devices.entries()) {
      for (const y of [200, 400]) await device.draw(y + 50 * i)
      const drawn = async () => (await device.chart.savedCharts()).map(({ record }) => Object(record).drawList.length)
      await expect.poll(drawn).toEqual([2])
    }
    standin.control.delay({ path: 'syncLine', ms })
    await devices[0].switchSync()
    await areOne(4, devices)
    await devices[0].delete(200)
    await areOne(3, devices)
    for (const { chart } of devices) {
      await chart.openSymbol(euro)
      await chart.hasBars()
      await chart.openSymbol(gold)
      await chart.hasBars()
    }
    await areOne(3, devices)
  },
)

/** Where a trader is while gold’s charts become one, and how he comes back to gold. */
const absences = {
  async 'looks at the euro'({ chart }: Device) {
    await chart.emit('changeStock', standin.control.stock({ symbolId: euro }))
    await chart.isLoaded()
    return () => chart.emit('changeStock', standin.control.stock({ symbolId: gold }))
  },
  async 'is in a replay'({ chart }: Device) {
    await chart.askScreen('toReplay')
    await expect.poll(() => chart.store('replay')).toMatchObject({ replayState: 1 })
    return () => chart.call('getHasDialog')
  },
  async 'has the list of charts open'({ chart, lines }: Device) {
    await chart.emit('showSearchStock')
    const charts = chart.page.getByText('All Charts')
    await charts.waitFor()
    return async () => {
      await expect.poll(async () => (await lines()).length).toBe(2)
      // A sheet that closes takes a moment.
      await chart.page.waitForTimeout(500)
      expect(await charts.isVisible(), 'under his finger').toBe(true)
      await chart.call('getHasDialog')
      await charts.waitFor({ state: 'detached' })
    }
  },
}

test.each(Object.entries(absences))(
  'who %s while gold’s charts become one finds all of gold’s lines when he is back, and draws among them',
  async (_, leave) => {
    await standin.control.chartSync({ uid: users[0].uid, enabled: 0 })
    const devices = [await Device.start(), await Device.start()]
    for (const [i, device] of devices.entries()) {
      await device.draw(300 + 100 * i)
      await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(1)
    }
    // The one whose chart goes along.
    const comeBack = await leave(devices[1])
    await devices[0].switchSync()
    await expect.poll(async () => (await served()).map(({ drawList }) => drawList.length)).toEqual([2])
    await comeBack()
    await devices[1].chart.isLoaded()
    await areOne(2, devices)
    await devices[1].draw(500)
    await areOne(3, devices)
  },
)

test('who is in a replay on a new chart while the user’s own one comes finds that when he is back', async () => {
  const [first, second] = [await Device.start(), await Device.start()]
  const comeBack = await absences['is in a replay'](second)
  await first.draw(300)
  await expect.poll(async () => (await second.chart.savedCharts()).length).toBe(1)
  await comeBack()
  await areOne(1, [first, second])
  await second.draw(400)
  await areOne(2, [first, second])
})

test('a chart that is deleted and begun anew has the new lines alone, also on a tablet that slept meanwhile', async () => {
  const [first, tablet] = await startTwo()
  await tablet.draw(300)
  await expect.poll(async () => (await first.lines()).length).toBe(2)
  await tablet.sleep()
  await first.deleteChart(await first.chart.panelName())
  await first.chart.openSymbol(gold)
  await first.chart.hasBars()
  for (const y of [350, 450]) await first.draw(y)
  await expect.poll(async () => (await served())[0]?.drawList.length).toBe(2)
  await tablet.wake()
  await areOne(2, [first, tablet])
})

test('who deletes the chart on show and searches another symbol finds his own lines there, and none that he has deleted', async () => {
  const device = await Device.start()
  const { chart } = device
  const saved = async () =>
    (await chart.savedCharts()).map(({ period, record }) => [
      period,
      ...Object(record).drawList.map((drawing: { symbolId: string }) => drawing.symbolId),
    ])
  for (const y of [200, 250]) await device.draw(y)
  await chart.openSymbol(euro)
  await chart.hasBars()
  await chart.choosePeriod('M15')
  await chart.isLoaded()
  await device.draw(300)
  const ofGold = ['H1', gold, gold]
  await expect.poll(saved).toEqual([['M15', euro], ofGold])
  for (const [symbolId, lines, charts] of [
    [yen, 0, [['M15', yen], ofGold]],
    [gold, 2, [[...ofGold, gold]]],
  ] as const) {
    await device.deleteChart(await chart.panelName())
    await chart.emit('changeStock', standin.control.stock({ symbolId }))
    await expect.poll(async () => (await device.lines()).length).toBe(lines)
    await chart.isLoaded()
    await device.draw(400)
    await expect.poll(saved).toEqual(charts)
  }
})

test('who draws on a deleted chart before his tablet hears of that has it back, apart from the one that is begun anew', async () => {
  const [first, tablet] = await startTwo()
  await takeTool(tablet.chart.page, line)
  await tablet.sleep()
  await first.deleteChart(await first.chart.panelName())
  await first.chart.openSymbol(gold)
  await first.chart.hasBars()
  for (const y of [350, 400, 450]) await first.draw(y)
  await expect.poll(async () => (await served())[0]?.drawList.length).toBe(3)
  standin.control.delay({ path: list })
  const asksForList = tablet.chart.page.waitForRequest(new RegExp(list))
  await tablet.wake()
  await asksForList
  await tablet.tap(250)
  standin.control.calm()
  await expect.poll(async () => (await served()).map(({ drawList }) => drawList.length).sort()).toEqual([2, 3])
})

test('who is back in the small view still sees the lines when the chart becomes one with that of another phone', async () => {
  await standin.control.chartSync({ uid: users[0].uid, enabled: 0 })
  const devices = [await Device.start(), await Device.start()]
  for (const [i, device] of devices.entries()) {
    await device.draw(300 + 100 * i)
    await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(1)
  }
  const { chart } = devices[1]
  await chart.call('chartFullScreen', '{"fullType":0}')
  await devices[0].switchSync()
  await areOne(2, devices)
  await chart.call('chartFullScreen', '{"fullType":1}')
  await devices[1].draw(500)
  await areOne(3, devices)
})

test('a chart that is begun while a dead push connection still counts is one with that of another phone', async () => {
  const context = await browser.newContext(phone)
  const endPushes = await routePushes(context)
  const devices = [await Device.start(), await Device.start({ context })]
  endPushes()
  for (const [i, device] of devices.entries()) {
    await device.draw(300 + 100 * i)
    await expect.poll(async () => (await served())[0]?.drawList.length).toBe(i + 1)
  }
  standin.control.cut({ socket: 'quote' })
  await areOne(2, devices)
})

test('what a guest draws in two pages of the app joins the user’s chart when both sign in at once', async () => {
  const first = await Device.start()
  await first.draw(200)
  await expect.poll(async () => (await served()).length).toBe(1)
  const context = await browser.newContext(phone)
  const pages = [await Device.start({ context, visitor: guest }), await Device.start({ context, visitor: guest })]
  for (const [i, page] of pages.entries()) {
    await page.chart.hasBars()
    await page.draw(300 + 100 * i)
    for (const { lines } of pages) await expect.poll(async () => (await lines()).length).toBe(i + 1)
  }
  await Promise.all(pages.map((page) => page.signIn()))
  await areOne(3, [first, ...pages])
})

test('what a guest draws on two visits, and right after the sign-in, is on the user’s own chart', async () => {
  const first = await Device.start()
  await first.draw(200)
  await expect.poll(async () => (await served()).length).toBe(1)
  const context = await browser.newContext(phone)
  const visit = async (count: number) => {
    const device = await Device.start({ context, visitor: guest })
    const { chart } = device
    // There, each visit has a chart of its own.
    await chart.call('chartFullScreen', '{"fullType":0}')
    await chart.openSymbol(gold)
    await chart.hasBars()
    await device.draw(300 + 50 * count)
    await expect.poll(async () => (await chart.savedCharts()).length).toBe(count)
    return device
  }
  await (await visit(1)).chart.close()
  const device = await visit(2)
  await device.chart.call('chartFullScreen', '{"fullType":1}')
  standin.control.delay({ path: list })
  await device.signIn()
  await device.draw(500)
  standin.control.calm()
  await areOne(4, [first, device])
})

test('a guest who has drawn nothing goes on with the user’s own chart after the sign-in', async () => {
  const first = await Device.start()
  await first.draw(400)
  await expect.poll(async () => (await served()).length).toBe(1)
  const device = await Device.start({ visitor: guest })
  await device.signIn()
  await areOne(1, [first, device])
})

test('what a guest has drawn brings back no chart that its user has deleted elsewhere meanwhile', async () => {
  const [first, device] = await startTwo()
  const [{ name }] = await served()
  await first.chart.openSymbol(euro)
  await first.chart.hasBars()
  await first.draw(300)
  await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(2)
  await device.chart.call('logout')
  await expect.poll(device.lines).toEqual([])
  await first.deleteChart(name)
  await device.draw(400)
  await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(1)
  await device.signIn()
  await expect.poll(async () => (await served()).map(({ drawList }) => drawList.length)).toEqual([1, 1])
  expect((await served()).map((chart) => chart.name)).not.toContain(name)
})

test('two charts that were begun become one with the user’s own, and so does a text that is being written meanwhile', async () => {
  const [first] = await startTwo()
  const openEuro = async ({ chart }: Device) => {
    await chart.openSymbol(euro)
    await chart.hasBars()
  }
  await openEuro(first)
  await first.draw(300)
  await expect.poll(async () => (await served()).length).toBe(2)
  standin.control.delay({ path: list })
  const device = await Device.start()
  await device.draw(300)
  await openEuro(device)
  await device.draw(400)
  await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(2)
  await device.draw(500, text)
  await device.chart.page.locator('.edit-div-layer').waitFor()
  standin.control.calm()
  await expect.poll(async () => (await served())[0].drawList.length).toBe(2)
  await device.chart.page.keyboard.insertText('It has held twice.')
  await device.tap(650)
  await areOne(2, [first, device], 2)
  await expect.poll(async () => (await served())[0].drawList.map(({ type }) => type)).toContain(text)
})

test('a text that is being written while its chart goes along is one with the user’s own, though the only line was deleted', async () => {
  const first = await Device.start()
  await first.draw(200)
  await expect.poll(async () => (await served()).length).toBe(1)
  standin.control.delay({ path: list })
  const tablet = await Device.start()
  const drawn = async () => (await tablet.chart.savedCharts()).map(({ record }) => Object(record).drawList.length)
  await tablet.draw(300)
  await expect.poll(drawn).toEqual([1])
  await tablet.delete(300)
  await expect.poll(drawn).toEqual([0])
  await tablet.draw(500, text)
  await tablet.chart.page.locator('.edit-div-layer').waitFor()
  standin.control.calm()
  await tablet.chart.page.keyboard.insertText('It has held twice.')
  await tablet.tap(650)
  await areOne(1, [first, tablet])
  await expect.poll(async () => (await served())[0].drawList.map(({ type }) => type)).toContain(text)
})

test('with a hundred charts on the phone, the oldest is taken over only when the user has none for the symbol', async () => {
  const first = await Device.start()
  await first.draw(400)
  await expect.poll(async () => (await served()).length).toBe(1)
  const charts = hundred.map((chart) => ({ owner: users[0].uid, ...chart }))
  const context = await browser.newContext(phone)
  await context.addInitScript((stored) => {
    // The page's frames have no storage.
    if (origin !== 'null') localStorage.setItem('localChartList', stored)
  }, JSON.stringify(charts))
  standin.control.delay({ path: list })
  const device = await Device.start({ context })
  await device.draw(300)
  await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(101)
  standin.control.calm()
  await expect.poll(async () => (await first.lines()).length).toBe(2)
  await expect.poll(async () => (await served()).length).toBe(101)
  const count = async () => {
    const symbols = (await device.chart.savedCharts()).map(({ symbolId }) => symbolId)
    return [gold, euro, yen].map((wanted) => symbols.filter((symbolId) => symbolId === wanted).length)
  }
  expect(await count()).toEqual([1, 100, 0])
  await device.chart.openSymbol(yen)
  await device.chart.hasBars()
  await device.draw(300)
  await expect.poll(count).toEqual([1, 99, 1])
})

test('with a hundred charts, a new symbol takes over the oldest as soon as their list comes, with what was drawn before', async () => {
  await call(standin, trader, 'POST /quotes/syncLine/v2/postUserSyncLine', { overwrite: 1, userSyncLineList: hundred })
  standin.control.delay({ path: list })
  const first = await Device.start()
  standin.control.calm()
  await expect.poll(first.chart.panelName).toBe('0')
  await first.draw(300)
  await areOne(1, [first], 100)
  standin.control.delay({ path: list })
  const device = await first.restart(0)
  await device.chart.openSymbol(yen)
  await device.chart.hasBars()
  await device.draw(300)
  await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(101)
  standin.control.calm()
  await expect.poll(device.chart.panelName).toBe('1')
  await areOne(1, [device], 100)
})

test('what a guest has drawn stays in view at the sign-in, though a silent database can’t tell whose it is', async () => {
  const context = await browser.newContext(phone)
  await context.addInitScript(() => {
    IDBFactory.prototype.open = () => Object({})
    if (origin !== 'null') localStorage.setItem('localChartList', '[]')
  })
  const device = await Device.start({ context, visitor: guest })
  await device.draw(300)
  await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(1)
  await device.signIn()
  await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(0)
  expect((await device.lines()).length).toBe(1)
  await device.draw(400)
  const drawn = async () => (await device.chart.savedCharts()).map(({ record }) => Object(record).drawList.length)
  await expect.poll(drawn).toEqual([2])
})

test('charts that were drawn in full screen and in the small view without Sync stay apart in full screen', async () => {
  await standin.control.chartSync({ uid: users[0].uid, enabled: 0 })
  standin.control.delay({ path: list })
  const device = await Device.start()
  const { chart } = device
  for (const count of [1, 2, 3]) {
    await chart.call('chartFullScreen', JSON.stringify({ fullType: count === 1 ? 1 : 0 }))
    await chart.openSymbol(gold)
    await chart.hasBars()
    await device.draw(350)
    await expect.poll(async () => (await chart.savedCharts()).length).toBe(count)
    standin.control.calm()
    await expect.poll(() => chart.store('chart')).toMatchObject({ chartSync: false })
  }
  await chart.call('chartFullScreen', '{"fullType":1}')
  expect((await chart.savedCharts()).length).toBe(3)
})

const revivals = {
  async 'after it was deleted here'(device: Device, _: Device, name: string): Promise<void> {
    await device.deleteChart(name)
    await device.draw(400)
  },
  async 'right before it was deleted elsewhere'(device: Device, other: Device, name: string): Promise<void> {
    await device.draw(400)
    await other.deleteChart(name)
  },
  async 'without a line, while it was deleted elsewhere'(device: Device, other: Device, name: string): Promise<void> {
    await device.sleep()
    await device.draw(400)
    const drawn = async () => (await device.chart.savedCharts()).map(({ record }) => Object(record).drawList.length)
    await expect.poll(drawn).toEqual([2, 1])
    await other.deleteChart(name)
    await device.wake()
  },
}

test.each(Object.entries(revivals))(
  'a chart that is drawn on %s stays apart from another one of its symbol',
  async (_, revive) => {
    const [first, second] = await startTwo()
    const { chart } = second
    await chart.call('chartFullScreen', '{"fullType":0}')
    await chart.openSymbol(gold)
    await chart.hasBars()
    await second.draw(350)
    await expect.poll(async () => (await first.chart.savedCharts()).length).toBe(2)
    await revive(first, second, await first.chart.panelName())
    await expect.poll(async () => (await served()).map(({ drawList }) => drawList.length)).toEqual([2, 1])
  },
)
