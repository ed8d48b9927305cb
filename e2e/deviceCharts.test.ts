/** One user with two phones: which charts there are, of which symbols, and whether they are kept on both. */
import { beforeEach, expect, test } from 'vitest'
import { guest } from '../standin/testing'
import { users } from '../standin/users'
import { gold } from './chartPage'
import { allHave, Device, served, startTwo } from './device'
import { setStage, standin } from './fixtures'

let first: Device
let second: Device
const bothHave = (count: number) => allHave(count, [first, second])

setStage()
beforeEach(async () => {
  ;[first, second] = await startTwo()
})

const euro = '5601'

/** What the chart on show says. */
const panelOf = ({ chart }: Device) =>
  chart.page.evaluate(() => {
    const [{ k_line_type, stock, adjustment, period }] = Object(window).webChartPanelArray
    return {
      display: k_line_type as number,
      symbolId: stock.symbolId as string,
      adjustment: adjustment as number,
      period,
    }
  })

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

test('a chart that is begun before the list has come gives way to the one that its user has, with what was drawn on it', async () => {
  standin.control.delay({ path: 'getUserSyncInfo' })
  const third = await Device.start()
  expect(await third.lines()).toEqual([])
  await third.chart.choosePeriod('M5')
  await third.chart.isLoaded()
  await third.draw(300)
  await expect.poll(async () => (await third.chart.savedCharts()).length).toBe(1)
  standin.control.calm()
  await bothHave(2)
  await expect.poll(third.lines).toEqual(await first.lines())
  expect((await served()).length).toBe(1)
  await third.chart.page.context().close()
})

test('what a guest draws joins the chart that the user has: lines from before a restart and from right before the sign-in', async () => {
  await second.chart.call('logout')
  await expect.poll(second.lines).toEqual([])
  await second.draw(400)
  await expect.poll(async () => (await second.chart.savedCharts()).length).toBe(1)
  await second.chart.close()
  second = await Device.start({ context: second.chart.page.context(), visitor: guest })
  await second.draw(500)
  await second.signIn()
  await bothHave(3)
  expect((await served()).length).toBe(1)
})

test('a chart that was opened on both phones before anything was drawn for its symbol is one chart on both', async () => {
  for (const device of [first, second]) {
    await device.chart.openSymbol(euro)
    await device.chart.hasBars()
  }
  const euros = async () =>
    (await served()).filter(({ drawList }) => drawList.some(({ symbolId }) => symbolId === euro))
  await first.draw(300)
  await expect.poll(second.lines).toEqual(await first.lines())
  await second.draw(400)
  await expect.poll(async () => (await euros()).map(({ drawList }) => drawList.length)).toEqual([2])
  await expect.poll(first.lines).toEqual(await second.lines())
})

test('a tablet that has taken the chart to another symbol stays there when the phone draws on the one before', async () => {
  const symbol = async (device: Device) => (await panelOf(device)).symbolId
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

test('a tablet that has shown the phone’s footprint follows to another symbol, and lets go of a deleted chart, not of its period', async () => {
  for (const display of [5, 2]) {
    await first.chart.emit('changeKLineStyle', display)
    await expect.poll(() => panelOf(second)).toMatchObject({ display })
  }
  await first.chart.emit('changeStock', standin.control.stock({ symbolId: euro }))
  await first.chart.isLoaded()
  await first.chart.choosePeriod('M15')
  await expect.poll(() => panelOf(second)).toMatchObject({ symbolId: euro, period: 'M15' })
  await first.deleteChart((await served())[0].name)
  for (const { chart } of [first, second]) await expect.poll(() => chart.savedCharts()).toEqual([])
  await second.chart.page.waitForTimeout(1500)
  expect(await served()).toEqual([])
  expect([await second.lines(), await panelOf(second)]).toMatchObject([[], { symbolId: euro, period: 'M15' }])

  // The one that is begun anew has its own.
  await first.chart.choosePeriod('M5')
  await first.chart.isLoaded()
  await first.draw(300)
  await expect.poll(second.lines).toEqual(await first.lines())
  for (const device of [first, second]) expect(await panelOf(device)).toMatchObject({ period: 'M5' })
})

test('the next user of a phone finds his chart in its own timeframe, whatever the one before has left', async () => {
  const [, neighbour] = users
  const third = await Device.start({ visitor: { user: neighbour, account: neighbour.accounts[0] } })
  const chooseAnother = () => {
    standin.control.delay({ path: 'postOrvKline' })
    return third.chart.choosePeriod('M5')
  }
  for (const leave of [() => third.chart.call('logout'), async () => {}, chooseAnother, () => third.draw(400)]) {
    await third.chart.choosePeriod('M15')
    await third.chart.isLoaded()
    await leave()
    await third.signIn()
    await expect.poll(third.lines).toEqual(await first.lines())
    expect(await panelOf(third)).toMatchObject({ period: 'H1' })
    standin.control.calm()
    await third.signIn(neighbour)
    await expect.poll(third.lines).not.toEqual(await first.lines())
  }
  expect((await served()).map(({ panelInfo }) => panelInfo.period)).toEqual(['H1'])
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
  await first.deleteChart(name)
  standin.control.delay({ path: 'getUserSyncInfo' })
  second = await Device.start({ context })
  expect((await second.lines()).length).toBe(1)
  standin.control.calm()
  await expect.poll(second.lines).toEqual([])
  await second.chart.hasBars()
  await second.draw(300)
  await expect.poll(async () => (await served()).map(({ drawList }) => drawList.length)).toEqual([1, 1])
  expect((await served()).map((chart) => chart.name)).not.toContain(name)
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

test('charts that both phones begin for one symbol while Sync is off become one when it is on again', async () => {
  await switchSync(false)
  await expect.poll(() => first.chart.store('chart')).toMatchObject({ chartSync: false })
  for (const device of [first, second]) {
    await device.chart.openSymbol(euro)
    await device.chart.hasBars()
    await device.draw(300)
    await expect.poll(async () => (await device.chart.savedCharts()).length).toBe(2)
  }
  await first.sleep()
  await switchSync(true)
  await expect.poll(async () => (await served()).length).toBe(2)
  await first.wake()
  await bothHave(2)
  await expect.poll(async () => (await served()).length).toBe(2)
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

test('a tablet without a line has Sync on again once the line stands, and what a gateway refuses goes up all the same', async () => {
  await switchSync(false)
  await expect.poll(() => first.chart.store('chart')).toMatchObject({ chartSync: false })
  await first.sleep()
  await switchSync(true)
  await second.draw(300)
  await first.wake()
  await bothHave(2)
  standin.control.fail({ path: 'postUserSyncLine', status: 503, times: 1 })
  await first.draw(400)
  await bothHave(3)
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

test('adjusted prices are kept for a stock with nothing else on its chart', async () => {
  const stock = '5801'
  const open = async ({ chart }: Device) => {
    await chart.openSymbol(stock)
    await chart.hasBars()
  }
  await open(first)
  await first.chart.emit('changeAdjustment', 1)
  await expect.poll(async () => (await second.chart.savedCharts()).length).toBe(2)
  first = await first.restart(0)
  for (const device of [first, second]) {
    await open(device)
    expect(await panelOf(device)).toMatchObject({ adjustment: 1 })
  }
})

test('a chart that is deleted, and drawn on again on both phones, is one chart on both', async () => {
  const [{ name }] = await served()
  await second.deleteChart(name)
  await expect.poll(first.lines).toEqual([])
  await first.chart.hasBars()
  await first.draw(300)
  await expect.poll(async () => (await second.chart.savedCharts()).length).toBe(1)
  await second.draw(400)
  await bothHave(3)
  await expect.poll(async () => (await served()).length).toBe(1)
})

test('a chart that is deleted while it goes up stays deleted, until somebody draws on it again', async () => {
  const [{ name }] = await served()
  standin.control.delay({ path: 'postUserSyncLine' })
  const isOnItsWay = first.chart.page.waitForRequest(/postUserSyncLine/)
  await first.draw(300)
  await isOnItsWay
  await first.chart.page.evaluate((chart) => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    void $pinia._s.get('chart').deleteChart(chart)
  }, name)
  const areAnswered = [/postUserSyncLine/, /putEnableSyncName/].map((call) => first.chart.page.waitForResponse(call))
  standin.control.calm()
  await Promise.all(areAnswered)
  const saved = () => Promise.all([first, second].map(async ({ chart }) => (await chart.savedCharts()).length))
  await expect.poll(async () => [await served(), await saved()]).toEqual([[], [0, 0]])
  await second.draw(400)
  await expect.poll(saved).toEqual([1, 1])
})
