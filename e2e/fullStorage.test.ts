/** A phone whose local storage is full or forbidden: what the trader has done holds for as long as the page is open. */
import type { Page } from 'playwright'
import { describe, expect, test } from 'vitest'
import { call, guest, trader } from '../standin/testing'
import { phone } from './browser'
import type { ChartPage } from './chartPage'
import { Device, served } from './device'
import { browser, setStage, standin } from './fixtures'

const euro = '5601'
const ray = 10
const macd = 307
const phoneEmoji = 'emotes_goods_shouji'

/** These run in the page before anything else. Its frames have no storage. */
const storages: [string, () => void][] = [
  [
    'full',
    () => {
      for (let size = origin === 'null' ? 0 : 5_000_000; size > 0; size = Math.floor(size / 2)) {
        try {
          localStorage.setItem(`x${size}`, 'x'.repeat(size))
        } catch {
          // The next one is smaller.
        }
      }
    },
  ],
  [
    'forbidden',
    () => {
      const refuse = () => {
        throw new DOMException('The user has forbidden it', 'SecurityError')
      }
      Object.defineProperty(window, 'localStorage', { get: refuse, configurable: true })
      IDBFactory.prototype.open = refuse
    },
  ],
]

let device: Device
let chart: ChartPage
let page: Page

setStage()

async function start(prepare: () => void, visitor: typeof trader): Promise<void> {
  const context = await browser.newContext(phone)
  await context.addInitScript(prepare)
  device = await Device.start({ context, visitor })
  chart = device.chart
  page = chart.page
}

/** Calls what a store offers to screens. */
const ask = (store: string, name: string, ...values: unknown[]) =>
  page.evaluate(
    ([id, member, given]) => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      return void $pinia._s.get(id)[member](...given)
    },
    [store, name, values] as const,
  )

/** The page reads everything anew: a slow database has answered, and somebody else has had the phone. */
async function readAnew(): Promise<void> {
  await page.evaluate(() => void dispatchEvent(new StorageEvent('storage')))
  await chart.call('logout')
  await device.signIn()
}

describe.each(storages)('with a %s storage', (_, prepare) => {
  test('charts and choices stay, and each goes to the server once', async () => {
    await start(prepare, guest)
    const sent: string[] = []
    page.on('request', (request) => {
      const [address] = request.url().split('?')
      if (address.includes('syncLine')) sent.push(`${request.method()} ${address} ${request.postData()}`)
    })
    interface Chosen {
      readonly collectDrawList: readonly number[]
      readonly periodList: readonly { readonly name: string }[]
      readonly setting: { readonly ohlcDisplay: number }
      readonly curUtc: { readonly value: number }
    }
    const chosen = async () => {
      const { collectDrawList, setting, curUtc } = await chart.store<Chosen>('chart')
      const emoji = await page.evaluate(() => Object(window).webchart_drawlTools_icon_model.getStorage())
      return [collectDrawList.includes(ray), setting.ohlcDisplay, curUtc.value, emoji[0]?.draw_icon_key]
    }

    const { periodList } = await chart.store<Chosen>('chart')
    await ask('chart', 'keepPeriods', [...periodList, { peiod: 0, periodNum: 7, name: 'M7' }])
    await page.evaluate(() => void dispatchEvent(new StorageEvent('storage')))
    expect((await chart.store<Chosen>('chart')).periodList.map(({ name }) => name)).toContain('M7')
    await device.draw(200)
    await device.signIn()
    await expect.poll(async () => (await served()).map(({ drawList }) => drawList.length)).toEqual([1])

    await ask('chart', 'changeFavourites', 'collectDrawList', { add: ray })
    await ask('chart', 'modifyChartSetting', { ohlcDisplay: 2 }, true)
    await page.getByLabel('More').tap()
    await page.getByText('Time Zone').tap()
    await page.getByText('+01:00').first().tap()
    await page.getByRole('button', { name: 'Done' }).tap()
    await chart.emit('closePopup')
    await page.waitForFunction(() => 'webchart_drawlTools_icon_model' in window)
    await page.evaluate((key) => {
      Object(window).webchart_drawlTools_icon_model.selectIcon(1, key)
      Object(window).webChart_SetCurrentToolType(-1)
    }, phoneEmoji)
    const openJump = async () => {
      await page.getByLabel('More').tap()
      await page.getByText('Move to', { exact: true }).tap()
    }
    await openJump()
    await page.getByText('2025', { exact: true }).tap()
    await page.getByRole('button', { name: 'Done' }).tap()
    const all = await chosen()
    expect(all).toEqual([true, 2, 1, phoneEmoji])
    await readAnew()
    await expect.poll(chosen).toEqual(all)
    await openJump()
    await page.locator('.van-picker-column__item--selected', { hasText: '2025' }).waitFor()
    await chart.call('getHasDialog')
    // Until they have gone, the sheets take the taps.
    await expect.poll(() => page.locator('.van-overlay:visible').count()).toBe(0)

    await chart.openSymbol(euro)
    await chart.hasBars()
    await device.draw(300)
    await expect.poll(async () => (await served()).length).toBe(2)
    await device.deleteChart(await chart.panelName())
    await expect.poll(async () => (await served()).length).toBe(1)
    await page.waitForTimeout(1000)
    const count = sent.length
    await page.waitForTimeout(1000)
    expect(sent.slice(count)).toEqual([])
    const posts = sent.filter((request) => request.startsWith('POST'))
    expect(posts.filter((post, i) => posts.indexOf(post) !== i)).toEqual([])
  })

  test('a tip that was read doesn’t come again', async () => {
    await start(prepare, trader)
    const tips = page.locator('.bubble, .hint')
    const back = () => chart.call('getHasDialog')
    const openPeriods = () => page.locator('.full-toolbar').getByText('H1', { exact: true }).tap()
    const editPeriods = async () => {
      await openPeriods()
      await page.locator('.sheet').getByText('Edit', { exact: true }).tap()
    }
    const ways: [string, () => Promise<unknown>, (() => Promise<unknown>)?][] = [
      ['an indicator', () => chart.addIndicators(macd)],
      ['an order', () => chart.emit('hasCreateOrder')],
      ['the search', () => chart.emit('showSearchStock'), back],
      ['the timeframes', openPeriods, back],
      ['editing them', editPeriods, back],
      ['a replay', () => chart.askScreen('toReplay'), back],
    ]
    // The bar of full screen comes with one, which goes by itself.
    await page.locator('.full-toolbar').waitFor()
    await expect.poll(() => tips.count()).toBe(0)
    for (const [name, go, leave] of ways) {
      await go()
      await expect.poll(() => tips.count(), { message: name }).toBe(1)
      await chart.tapSeen(tips.getByRole('button', { name: 'Close' }).or(tips).last())
      await expect.poll(() => tips.count(), { message: name }).toBe(0)
      await leave?.()
    }
    for (const fullType of [0, 1]) await chart.call('chartFullScreen', JSON.stringify({ fullType }))
    for (const [name, go, leave] of ways) {
      await go()
      await page.waitForTimeout(500)
      expect(await tips.count(), name).toBe(0)
      await leave?.()
    }
  })

  test('an order is told once, and a training is told to its end', async () => {
    await start(prepare, trader)
    const told: number[] = []
    await page.exposeFunction('tellTest', (payload: string) => told.push(JSON.parse(payload).state))
    await page.evaluate(() => Object.assign(window, { native: { addOrderItem: Object(window).tellTest } }))
    for (const times of [1, 2]) {
      standin.control.lose({ path: 'POST /trade/order', times: 2 })
      await chart.tapSeen(page.getByRole('button', { name: 'BUY' }))
      await expect.poll(() => told).toEqual(Array(times).fill(0))
      await page.evaluate(() => void dispatchEvent(new StorageEvent('storage')))
      standin.control.calm()
    }

    await chart.askScreen('toReplay')
    await page.getByLabel('Start Replay').waitFor()
    const isIn = (name: string) => expect.poll(() => chart.store('chart')).toMatchObject({ currentPeriod: { name } })
    await chart.choosePeriod('H4')
    await page.getByText("Don't ask me again").tap()
    await page.getByText('Got it').tap()
    await isIn('H4')
    await chart.choosePeriod('H1')
    await isIn('H1')
    await page.getByLabel('Start Replay').tap()
    await page.getByLabel('Pause Replay').waitFor()
    standin.control.fail({ status: 503, path: 'review/finish' })
    const failed = page.waitForResponse(/review.finish/)
    await chart.tapSeen(page.getByLabel('Stop Replay'))
    await failed
    const { replayUserSetting } = await chart.store<{ replayUserSetting: { reviewId: number } }>('replay')
    await chart.call('logout')
    standin.control.calm()
    await device.signIn()
    const newest = async () =>
      (await call(standin, trader, 'GET /review/getInfoList', { pageIndex: 1, pageSize: 1 })).data.pageDatas
    await expect.poll(newest).toMatchObject([{ reviewId: replayUserSetting.reviewId }])
    expect(told).toEqual([0, 0])
  })
})
