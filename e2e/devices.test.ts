/** One user with two phones: what is drawn on either stays, whatever line, clock and moment it meets. */
import type { BrowserContext } from 'playwright'
import { beforeEach, expect, test } from 'vitest'
import { call, trader } from '../standin/testing'
import { phone } from './browser'
import { ChartPage, gold } from './chartPage'
import { Hand } from './hand'
import { browser, setStage, standin } from './stage'

const euro = '5601'

let first: Device
let second: Device

setStage()
beforeEach(async () => {
  first = await Device.start()
  await first.draw(200)
  await expect.poll(() => served().then((charts) => charts.length)).toBe(1)
  second = await Device.start()
  await expect.poll(second.lines).toEqual(await first.lines())
})

/** The charts that the server has. */
const served = async (): Promise<{ name: string; drawList: { name: string; type: number }[] }[]> =>
  (await call(standin, trader, 'GET /quotes/syncLine/getUserSyncInfo')).data.userSyncLineList

class Device {
  private constructor(
    readonly chart: ChartPage,
    private readonly hand: Hand,
  ) {}

  /** In full screen, which goes on with the saved chart. A phone that is used again knows the charts that it had. */
  static async start({ context, behind = 0 }: { context?: BrowserContext; behind?: number } = {}): Promise<Device> {
    const app = context ?? (await browser.newContext(phone))
    const chart = await ChartPage.open(app, standin, { ...trader, more: { fullType: '1' }, behind })
    await chart.hasBars()
    return new Device(chart, await Hand.on(chart.page))
  }

  async restart(behind: number): Promise<Device> {
    const context = this.chart.page.context()
    await this.chart.close()
    return Device.start({ context, behind })
  }

  tap = (y: number) => this.hand.tap({ x: 150, y })

  /** A horizontal line, or another drawing for which one tap is enough. */
  async draw(y: number, tool = 6): Promise<void> {
    await this.chart.page.evaluate((type) => Object(window).webChart_SetCurrentToolType(type), tool)
    await this.chart.page.waitForFunction((type) => Object(window)._curDrawingToolType === type, tool)
    await this.tap(y)
  }

  /** The names of the lines on the chart. */
  lines = (): Promise<string[]> =>
    this.chart.page.evaluate(() =>
      Object(window)
        ._drawObjArray.filter(({ type }: { type: number }) => type === 6)
        .map(({ name }: { name: string }) => name)
        .sort(),
    )

  /** The prices at which they lie. */
  prices = (): Promise<number[]> =>
    this.chart.page.evaluate(() =>
      Object(window)
        ._drawObjArray.filter(({ type }: { type: number }) => type === 6)
        .map(({ points: [{ yPrice }] }: { points: { yPrice: number }[] }) => Math.round(yPrice * 100) / 100)
        .sort(),
    )

  move = (from: number, to: number) =>
    this.hand.swipe(
      [
        { x: 150, y: from },
        { x: 150, y: to },
      ],
      200,
    )

  async delete(y: number): Promise<void> {
    await this.tap(y)
    await this.chart.page.getByLabel('Delete').tap()
  }

  async sleep(): Promise<void> {
    await this.chart.page.context().setOffline(true)
    standin.control.cut({ socket: 'quote' })
  }
  wake = () => this.chart.page.context().setOffline(false)
}

const bothHave = async (count: number) => {
  await expect.poll(async () => (await first.lines()).length, { timeout: 15_000 }).toBe(count)
  await expect.poll(second.lines, { timeout: 15_000 }).toEqual(await first.lines())
  await expect.poll(async () => (await served())[0].drawList.filter(({ type }) => type === 6).length).toBe(count)
}

/** At the second phone. */
const switchSync = async (isOn: boolean) => {
  await second.chart.page.getByLabel('More').tap()
  const sync = second.chart.page.getByRole('switch', { name: 'Sync' })
  await sync.tap()
  await expect.poll(() => sync.getAttribute('aria-checked')).toBe(String(isOn))
  await second.chart.call('getHasDialog')
  // The sheet takes the taps until it has gone.
  await sync.waitFor({ state: 'hidden' })
}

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
  let isDead = false
  for (const device of [first, second]) {
    await device.chart.page.context().routeWebSocket(/quov_push/, (socket) => {
      const server = socket.connectToServer()
      const isNew = isDead
      socket.onMessage((frame) => (isDead && !isNew ? undefined : server.send(frame)))
      server.onMessage((frame) => (isDead && !isNew ? undefined : socket.send(frame)))
    })
  }
  first = await first.restart(0)
  second = await second.restart(0)
  await second.draw(250)
  await bothHave(2)
  isDead = true
  await first.draw(300)
  await first.chart.page.waitForTimeout(1500)
  await second.draw(400)
  await second.chart.page.waitForTimeout(1500)
  await first.draw(500)
  await first.chart.page.waitForTimeout(1500)
  standin.control.cut({ socket: 'quote' })
  await bothHave(5)
})

test('a chart that is begun before the list has come gives way to the one that its user has, with what was drawn on it', async () => {
  standin.control.delay({ path: 'getUserSyncInfo', ms: 3000, times: 1 })
  const third = await Device.start()
  expect(await third.lines()).toEqual([])
  await third.chart.choosePeriod('M5')
  await third.chart.isLoaded()
  await third.draw(300)
  await bothHave(2)
  await expect.poll(third.lines).toEqual(await first.lines())
  expect((await served()).length).toBe(1)
  await third.chart.page.context().close()
})

test('a tablet that has taken the chart to another symbol stays there when the phone draws on the one before', async () => {
  const symbol = ({ chart }: Device) =>
    chart.page.evaluate(() => Object(window).webChartPanelArray[0].stock.symbolId as string)
  await first.sleep()
  await second.chart.emit('changeStock', standin.control.stock({ symbolId: euro }))
  await second.chart.isLoaded()
  await second.draw(300)
  await expect.poll(async () => (await served())[0].drawList.length).toBe(2)
  await first.wake()
  await first.draw(400)
  await bothHave(3)
  expect([await symbol(first), await symbol(second)]).toEqual([gold, euro])
  // Nobody looks in vain for what lies on gold.
  const third = await Device.start()
  expect((await third.lines()).length).toBe(3)
  expect(await symbol(third)).toBe(gold)
  await third.draw(500)
  await bothHave(4)
  expect(await symbol(second)).toBe(euro)
  await third.chart.page.context().close()
})

test('a chart that was deleted while the tablet was closed stays deleted when somebody draws there', async () => {
  const context = second.chart.page.context()
  const [{ name }] = await served()
  // The list of a service that has lost its data would be empty.
  await second.chart.openSymbol(euro)
  await second.chart.hasBars()
  await second.draw(300)
  await expect.poll(async () => (await served()).length).toBe(2)
  await second.chart.close()
  await first.chart.page.evaluate((chart) => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    return $pinia._s.get('chart').deleteChart(chart)
  }, name)
  standin.control.delay({ path: 'getUserSyncInfo', ms: 1500, times: 1 })
  second = await Device.start({ context })
  expect((await second.lines()).length).toBe(1)
  await expect.poll(second.lines).toEqual([])
  await second.chart.hasBars()
  await second.draw(300)
  await expect.poll(async () => (await served()).map(({ drawList }) => drawList.length)).toEqual([1, 1])
  expect((await served()).map((chart) => chart.name)).not.toContain(name)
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
  standin.control.delay({ path: 'getUserSyncInfo', ms: 2000, times: 1 })
  first = await first.restart(7_200_000)
  await first.chart.choosePeriod('M5')
  // The new bars take a tool out of the hand.
  await first.chart.isLoaded()
  await first.draw(600)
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

test('Sync switched off and on again at one phone deletes no chart, and brings those of both together', async () => {
  const names = async ({ chart }: Device) => (await chart.savedCharts()).map(({ symbolId }) => symbolId).sort()
  await switchSync(false)
  await second.chart.openSymbol(euro)
  await second.chart.hasBars()
  await second.draw(300)
  await expect.poll(() => names(second)).toEqual([euro, gold])
  expect([await names(first), (await served()).length]).toEqual([[gold], 1])
  await switchSync(true)
  for (const device of [first, second]) await expect.poll(() => names(device)).toEqual([euro, gold])
  expect((await served()).length).toBe(2)
})

test('a list that was on its way when Sync was switched on doesn’t switch it off again', async () => {
  await switchSync(false)
  const context = first.chart.page.context()
  let letGo: (() => void) | undefined
  await context.route(
    /getUserSyncInfo/,
    async (route) => {
      const response = await route.fetch()
      await new Promise<void>((resolve) => {
        letGo = resolve
      })
      await route.fulfill({ response })
    },
    { times: 1 },
  )
  first = await first.restart(0)
  await expect.poll(() => letGo).toBeDefined()
  await switchSync(true)
  letGo?.()
  await first.draw(300)
  await bothHave(2)
})

test('lines drawn on a shared chart while Sync is off are there when it is on again', async () => {
  await switchSync(false)
  for (const [device, y] of [
    [first, 300],
    [second, 400],
  ] as const) {
    await device.chart.page.evaluate(() => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      $pinia._s.get('chart').shareChart(true)
    })
    const isUp = device.chart.page.waitForResponse(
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
    await isUp
  }
  await switchSync(true)
  await bothHave(3)
})

test('a chart that is deleted while it goes up stays deleted, until somebody draws on it again', async () => {
  const [{ name }] = await served()
  standin.control.delay({ path: 'postUserSyncLine', ms: 1500, times: 1 })
  const isOnItsWay = first.chart.page.waitForRequest(/postUserSyncLine/)
  await first.draw(300)
  await isOnItsWay
  await first.chart.page.evaluate((chart) => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    return $pinia._s.get('chart').deleteChart(chart)
  }, name)
  expect(await served()).toEqual([])
  await first.chart.page.waitForResponse(/postUserSyncLine/)
  await first.chart.page.waitForResponse(/putEnableSyncName/)
  const saved = () => Promise.all([first, second].map(async ({ chart }) => (await chart.savedCharts()).length))
  expect([await served(), await saved()]).toEqual([[], [0, 0]])
  await second.draw(400)
  await expect.poll(saved).toEqual([1, 1])
})

test('an undone template takes away nothing that another phone has drawn since', async () => {
  await first.chart.page.getByLabel('More').tap()
  await first.chart.page.locator('.sheet .key', { hasText: 'Templates' }).tap()
  await first.chart.page.locator('.sheet .entry button', { hasText: 'Trend' }).tap()
  await expect.poll(async () => (await second.lines()).length).toBe(0)
  await second.draw(300)
  await bothHave(1)
  await first.chart.page.evaluate(() => {
    const { webchart_history_center, webChartPanelArray } = Object(window)
    webchart_history_center.cancel(webChartPanelArray[0].name)
  })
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
