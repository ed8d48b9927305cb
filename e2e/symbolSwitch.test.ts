/** A trader looks at another symbol on the chart of one, and goes back: each symbol keeps its lines, on all devices. */
import { expect, test } from 'vitest'
import { call, guest, trader } from '../standin/testing'
import { gold, takeTool } from './chartPage'
import { Device, served, startTwo } from './device'
import { setStage, standin } from './fixtures'

setStage()

const euro = '5601'
const yen = '5602'

async function open(device: Device, symbolId: string): Promise<void> {
  await device.chart.openSymbol(symbolId)
  await device.chart.hasBars()
  await device.chart.isLoaded()
}

/** As a tap in the search does. */
async function glance(device: Device, symbolId: string): Promise<void> {
  await device.chart.emit('changeStock', standin.control.stock({ symbolId }))
  await expect.poll(() => symbolsOnServer()).toContain(symbolId)
  await device.chart.isLoaded()
}

const symbolsOnServer = async () => (await served()).map(({ panelInfo }) => panelInfo.stock.symbolId)

const symbolOf = ({ symbolId }: { symbolId: string }) => symbolId

/** How many lines of the symbol on show can be seen. */
const seen = ({ chart }: Device) =>
  chart.page.evaluate(() => {
    const { _drawObjArray, webChartPanelArray } = Object(window)
    const { symbolId } = webChartPanelArray[0].stock
    return _drawObjArray.filter(
      (obj: { type: number; symbolId: string }) => obj.type === 6 && obj.symbolId === symbolId,
    ).length as number
  })

/** What the list of charts says: the one on show, then all of them. */
async function listed({ chart: { page } }: Device): Promise<string[]> {
  await page.locator('.full-toolbar .symbol').tap()
  const names = page.locator('.sheet .found b')
  await names.first().waitFor()
  return names.allTextContents()
}

test('gold’s chart is gold’s again after a glance at another symbol, in the list too, and keeps its lines', async () => {
  let phone = await Device.start()
  await phone.draw(250)
  await expect.poll(symbolsOnServer).toEqual([gold])
  await glance(phone, euro)
  expect(await listed(phone)).toEqual(['EUR-USD, H1', 'EUR-USD, XAU-USD, H1'])
  await phone.chart.call('getHasDialog')
  await open(phone, gold)
  expect(await seen(phone)).toBe(1)
  expect(await symbolsOnServer(), 'opened, and nothing more').toEqual([euro])
  await phone.chart.choosePeriod('M5')
  await expect.poll(symbolsOnServer).toEqual([gold])

  await glance(phone, euro)
  phone = await phone.restart(0)
  expect(await seen(phone)).toBe(1)
  expect(await listed(phone)).toEqual(['XAU-USD, M5', 'XAU-USD, M5'])
  await phone.chart.page.locator('.sheet').getByLabel('Delete').tap()
  expect(await phone.chart.page.locator('.van-dialog').textContent()).toContain('"XAU-USD, M5"')
})

test('the search says what a change of symbol leaves behind: indicators without a line of the symbol, or a second chart of it', async () => {
  const phone = await Device.start()
  const { chart } = phone
  const hint = chart.page.getByText('Switching to another symbol')
  await chart.addIndicators(208)
  await listed(phone)
  await hint.waitFor()
  await chart.call('getHasDialog')
  await chart.page.locator('.sheet').first().waitFor({ state: 'detached' })
  await phone.draw(250)
  await listed(phone)
  await hint.waitFor({ state: 'detached' })
  await chart.emit('changeStock', standin.control.stock({ symbolId: euro }))
  await chart.isLoaded()
  await open(phone, gold)
  await chart.page.locator('.legend').getByText('MA(10').waitFor()

  // The small view begins a chart of its own. One that is saved there stays one.
  await chart.call('chartFullScreen', JSON.stringify({ fullType: 0 }))
  await open(phone, gold)
  await phone.draw(450)
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(2)
  await chart.call('chartFullScreen', JSON.stringify({ fullType: 1 }))
  await listed(phone)
  await hint.waitFor()
})

test('who has a chart for each of two symbols finds the lines of either, after glances and new starts, on both phones', async () => {
  const devices = await startTwo()
  await open(devices[0], euro)
  for (const y of [250, 350, 450]) await devices[0].draw(y)
  await expect.poll(async () => (await served()).map(({ drawList }) => drawList.length)).toEqual([3, 1])
  await open(devices[0], gold)
  await glance(devices[0], euro)
  await expect.poll(symbolsOnServer).toEqual([euro, euro])
  for (const device of devices) {
    for (const [symbolId, count] of [
      [euro, 3],
      [gold, 1],
      [euro, 3],
    ] as const) {
      await open(device, symbolId)
      expect(await seen(device)).toBe(count)
    }
    const next = await device.restart(0)
    expect(await seen(next)).toBe(1)
  }
})

const list = '/quotes/syncLine/getUserSyncInfo'
const switchSync = (phone: Device) => phone.switchSync()

test.each([
  ['while Sync was off', switchSync, switchSync],
  ['before the server’s list came', () => standin.control.delay({ path: list }), () => standin.control.calm()],
])('gold and the euro keep a chart each after a glance, though the euro’s was begun %s', async (_, cut, mend) => {
  const phone = await Device.start()
  await phone.draw(250)
  await expect.poll(symbolsOnServer).toEqual([gold])
  await open(phone, euro)
  await cut(phone)
  await phone.draw(300)
  const charts = async () =>
    (await phone.chart.savedCharts()).map(({ record, symbolId }) => [
      symbolId,
      ...Object(record).drawList.map(symbolOf),
    ])
  await expect.poll(charts).toEqual([
    [euro, euro],
    [gold, gold],
  ])
  await open(phone, gold)
  await phone.chart.emit('changeStock', standin.control.stock({ symbolId: euro }))
  await expect.poll(charts).toContainEqual([euro, gold])
  await mend(phone)
  await expect.poll(symbolsOnServer).toEqual([euro, euro])
  await phone.chart.emit('changeStock', standin.control.stock({ symbolId: gold }))
  await expect.poll(symbolsOnServer).toEqual([gold, euro])
  expect(await charts()).toEqual([
    [gold, gold],
    [euro, euro],
  ])
})

test('the other phone follows a glance, with lines drawn right before, and none of what is done on a chart that was only opened', async () => {
  const [first, second] = await startTwo()
  const shown = () => second.chart.page.evaluate(() => Object(window).webChartPanelArray[0].stock.symbolId)
  await first.draw(300)
  await glance(first, euro)
  await expect.poll(shown).toBe(euro)
  await second.chart.isLoaded()

  await open(first, gold)
  // Of two versions that come while a hand is at work, the later one alone is shown.
  await takeTool(second.chart.page, 9)
  await second.tap(300)
  for (const period of ['M5', 'M15']) {
    await first.chart.choosePeriod(period)
    await expect.poll(async () => (await second.chart.savedCharts())[0]).toMatchObject({ period, symbolId: gold })
  }
  await second.chart.page.evaluate(() => Object(window).webChart_SetCurrentToolType(0))
  await second.tap(450)
  await expect.poll(() => second.chart.store('chart')).toMatchObject({ currentPeriod: { name: 'M15' } })
  await second.chart.isLoaded()
  expect(await shown()).toBe(euro)
})

test('what a guest has drawn on gold joins the user’s gold at the sign-in, also during a glance at another symbol', async () => {
  const phone = await Device.start()
  await phone.draw(200)
  await open(phone, euro)
  await phone.draw(300)
  const lines = async () =>
    Object.fromEntries((await served()).map((chart) => [chart.panelInfo.stock.symbolId, chart.drawList.map(symbolOf)]))
  await expect.poll(lines).toEqual({ [gold]: [gold], [euro]: [euro] })
  const other = await Device.start({ visitor: guest })
  await other.draw(400)
  await other.chart.emit('changeStock', standin.control.stock({ symbolId: euro }))
  await expect.poll(async () => (await other.chart.savedCharts())[0]).toMatchObject({ symbolId: euro })
  await other.signIn()
  await expect.poll(lines).toEqual({ [gold]: [gold, gold], [euro]: [euro] })
  await other.chart.emit('changeStock', standin.control.stock({ symbolId: gold }))
  await expect.poll(() => seen(other)).toBe(2)
  expect((await served()).length).toBe(2)
})

test('a chart that has lost its symbol opens with all that is known of the one of its lines, without adjusted prices, and isn’t changed by that', async () => {
  const phone = await Device.start()
  await phone.draw(250)
  await expect.poll(symbolsOnServer).toEqual([gold])
  const [own] = (await served()) as (Awaited<ReturnType<typeof served>>[number] & { updateTime: number })[]
  const { stock, ...panelInfo } = own.panelInfo
  const damaged = {
    ...own,
    name: 'damaged',
    panelInfo: { ...panelInfo, adjustment: 1 },
    updateTime: own.updateTime - 1,
  }
  await call(standin, trader, 'POST /quotes/syncLine/v2/postUserSyncLine', {
    overwrite: 0,
    userSyncLineList: [damaged],
  })
  const { chart } = await phone.restart(0)
  await chart.openSymbol(euro)
  await chart.hasBars()
  await chart.page.locator('.full-toolbar .symbol').tap()
  await chart.page.locator('.sheet .found').last().getByText('Open', { exact: true }).tap()
  await expect.poll(chart.panelName).toBe('damaged')
  const shown = await chart.page.evaluate(() => {
    const [{ stock, adjustment }] = Object(window).webChartPanelArray
    return [stock.symbolId, adjustment]
  })
  expect(shown).toEqual([gold, 0])
  const { exType, price52WeekHigh } = standin.control.stock({ symbolId: gold })
  expect((await chart.store<{ stock: object }>('variety')).stock).toMatchObject({ exType, price52WeekHigh })
  const { panelList } = await chart.store<{ panelList: (typeof own)[] }>('chart')
  expect(panelList.find(({ name }) => name === 'damaged')?.panelInfo.stock).toBeUndefined()
})

test('a chart is called by the symbols of its lines, whatever it was left with, and opens with these', async () => {
  const phone = await Device.start()
  const { page } = phone.chart
  for (const [i, symbolId] of [gold, euro, yen].entries()) {
    await open(phone, symbolId)
    await phone.draw(250)
    await expect.poll(async () => (await served()).length).toBe(i + 1)
  }
  await open(phone, gold)
  await glance(phone, euro)
  await expect.poll(symbolsOnServer).toEqual([euro, yen, euro])
  expect(await listed(phone)).toEqual(['EUR-USD, H1', 'EUR-USD, XAU-USD, H1', 'USD-JPY, H1', 'EUR-USD, H1'])
  await page.locator('.sheet').getByLabel('Delete').first().tap()
  expect(await page.locator('.van-dialog').textContent()).toContain('"EUR-USD, XAU-USD, H1"')
  await phone.chart.call('getHasDialog')

  await open(phone, yen)
  expect(await listed(phone)).toEqual(['USD-JPY, H1', 'XAU-USD, H1', 'USD-JPY, H1', 'EUR-USD, H1'])
  await page.locator('.sheet input').fill('xau')
  const found = page.locator('.sheet .found')
  await expect.poll(() => found.count()).toBe(1)
  await found.getByText('Open', { exact: true }).tap()
  await phone.chart.isLoaded()
  expect(await seen(phone)).toBe(1)
  expect((await listed(phone))[0]).toBe('XAU-USD, H1')
  await phone.chart.call('getHasDialog')
  await page.locator('.sheet').waitFor({ state: 'hidden' })
  await phone.draw(350)
  await expect
    .poll(async () => (await served()).map(({ drawList }) => drawList.map(symbolOf)))
    .toContainEqual([gold, gold])
  expect(await symbolsOnServer()).toEqual([gold, yen, euro])
})
