/**
 * Tests the page on a device whose local storage is full or forbidden. The page must keep all that the
 * user does until it closes.
 */
import type { Page } from 'playwright'
import { describe, expect, test } from 'vitest'
import { call, guest, signedInUser } from '../standin/testing'
import { phoneOptions } from './browser'
import type { ChartPage } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { Device, serverCharts } from './device'
import { browser, setUpFixtures, standin } from './fixtures'

declare const window: ChartWindow & { reportToTest(json?: string): void }

const euro = '5601'
const ray = 10
const macd = 307
const phoneEmoji = 'emotes_goods_shouji'

/**
 * Functions that fill or forbid the local storage. They run before all other scripts, also in frames of the
 * page, which have no storage.
 */
const storages: [string, () => void][] = [
  [
    'full',
    () => {
      // Halving the size fills the storage up to the last few characters: 5,000,000, 2,500,000 and
      // so on down to 1, each under its own key. A frame with an opaque origin reports it as the
      // string 'null' and starts with 0, so the loop doesn't run there.
      for (let size = origin === 'null' ? 0 : 5_000_000; size > 0; size = Math.floor(size / 2)) {
        try {
          localStorage.setItem(`x${size}`, 'x'.repeat(size))
        } catch {
          // The text was too long for the remaining space. The loop goes on with a shorter one.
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
      // The database must refuse too, or the page could use it in place of the local storage. In
      // the case of the full storage, it stays available.
      IDBFactory.prototype.open = refuse
    },
  ],
]

/**
 * `startDevice` sets these three for each test. The helpers below read them when they are called,
 * so it has to run first.
 */
let device: Device
let chart: ChartPage
let page: Page

setUpFixtures()

async function startDevice(breakStorage: () => void, client: typeof signedInUser): Promise<void> {
  const context = await browser.newContext(phoneOptions)
  // The script only affects documents that load later, so it has to be added before the device
  // opens its page.
  await context.addInitScript(breakStorage)
  device = await Device.start({ context, client })
  chart = device.chart
  page = chart.page
}

/** Calls a function of a Pinia store. */
const callStore = (storeName: string, functionName: string, ...args: unknown[]) =>
  page.evaluate(
    ([id, member, values]) => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      // `void` drops the result, so the call neither waits for a promise of the store nor has to
      // pass its value out of the page.
      return void $pinia._s.get(id)[member](...values)
    },
    [storeName, functionName, args] as const,
  )

/** Makes the page read all stored data again, then signs the user out and in. */
async function reloadStoredData(): Promise<void> {
  // Browsers send this event to other pages of the same origin, not to the one that made the
  // change. Dispatching it here makes the page act as if another one had changed the storage.
  await page.evaluate(() => void dispatchEvent(new StorageEvent('storage')))
  await chart.call('logout')
  await device.signIn()
}

describe.each(storages)('the page stays usable if the local storage is %s', (_, breakStorage) => {
  test('the page keeps charts and settings, and uploads each change once', async () => {
    await startDevice(breakStorage, guest)
    const requests: string[] = []
    page.on('request', (request) => {
      const [url] = request.url().split('?')
      if (url.includes('syncLine')) requests.push(`${request.method()} ${url} ${request.postData()}`)
    })
    interface ChartState {
      readonly collectDrawList: readonly number[]
      readonly periodList: readonly { readonly name: string }[]
      readonly setting: { readonly ohlcDisplay: number }
      readonly curUtc: { readonly value: number }
    }
    const userChoices = async () => {
      const { collectDrawList, setting, curUtc } = await chart.storeState<ChartState>('chart')
      const emoji = await page.evaluate(() => window.webchart_drawlTools_icon_model.getStorage())
      return [collectDrawList.includes(ray), setting.ohlcDisplay, curUtc.value, emoji[0]?.draw_icon_key]
    }

    const { periodList } = await chart.storeState<ChartState>('chart')
    // No user is signed in yet, and the local storage can't take the new period. The page must
    // still have it after the event has made it read its data again.
    await callStore('chart', 'savePeriodList', [...periodList, { peiod: 0, periodNum: 7, name: 'M7' }])
    await page.evaluate(() => void dispatchEvent(new StorageEvent('storage')))
    expect((await chart.storeState<ChartState>('chart')).periodList.map(({ name }) => name)).toContain('M7')
    await device.draw(200)
    await device.signIn()
    await expect.poll(async () => (await serverCharts()).map(({ drawList }) => drawList.length)).toEqual([1])

    await callStore('chart', 'changeFavourites', 'collectDrawList', { add: ray })
    await callStore('chart', 'modifyChartSetting', { ohlcDisplay: 2 }, true)
    await page.getByLabel('More').tap()
    await page.getByText('Time Zone').tap()
    await page.getByText('+01:00').first().tap()
    await page.getByRole('button', { name: 'Done' }).tap()
    await chart.emit('closePopup')
    await page.waitForFunction(() => window.webchart_drawlTools_icon_model)
    await page.evaluate((key) => {
      window.webchart_drawlTools_icon_model.selectIcon(1, key)
      window.webChart_SetCurrentToolType(-1)
    }, phoneEmoji)
    const openMoveTo = async () => {
      await page.getByLabel('More').tap()
      await page.getByText('Move to', { exact: true }).tap()
    }
    await openMoveTo()
    await page.getByText('2025', { exact: true }).tap()
    await page.getByRole('button', { name: 'Done' }).tap()
    const savedChoices = await userChoices()
    // Makes sure that the choices took effect, for example that +01:00 gives the value 1.
    // Otherwise the comparison after the reload could pass with unchanged defaults.
    expect(savedChoices).toEqual([true, 2, 1, phoneEmoji])
    await reloadStoredData()
    await expect.poll(userChoices).toEqual(savedChoices)
    await openMoveTo()
    await page.locator('.van-picker-column__item--selected', { hasText: '2025' }).waitFor()
    await chart.call('getHasDialog')
    // The sheets take all taps until they have disappeared.
    await expect.poll(() => page.locator('.van-overlay:visible').count()).toBe(0)

    await chart.openSymbol(euro)
    await chart.waitForBars()
    await device.draw(300)
    await expect.poll(async () => (await serverCharts()).length).toBe(2)
    await device.deleteChart(await chart.panelName())
    await expect.poll(async () => (await serverCharts()).length).toBe(1)
    // The first second lets pending uploads finish, and the next one has to stay silent. An upload
    // that the page repeats because it couldn't note its success would show up here.
    await page.waitForTimeout(1000)
    const requestCount = requests.length
    await page.waitForTimeout(1000)
    expect(requests.slice(requestCount)).toEqual([])
    const posts = requests.filter((request) => request.startsWith('POST'))
    // `indexOf` finds the first equal entry, so only repetitions remain: of a, b, a, the last a.
    expect(posts.filter((post, i) => posts.indexOf(post) !== i)).toEqual([])
  })

  test('a tip that the user has closed doesn’t appear again', async () => {
    await startDevice(breakStorage, signedInUser)
    const tips = page.locator('.bubble, .hint')
    const closeSheet = () => chart.call('getHasDialog')
    const openPeriods = () => page.locator('.full-toolbar').getByText('H1', { exact: true }).tap()
    const editPeriods = async () => {
      await openPeriods()
      await page.locator('.sheet').getByText('Edit', { exact: true }).tap()
    }
    // Each entry has a name for failure messages, an action that brings up a tip and, if the
    // action opens a sheet, the way to close it again.
    const actionsWithTip: [string, () => Promise<unknown>, (() => Promise<unknown>)?][] = [
      ['an indicator', () => chart.addIndicators(macd)],
      ['an order', () => chart.emit('hasCreateOrder')],
      ['the search', () => chart.emit('showSearchStock'), closeSheet],
      ['the timeframes', openPeriods, closeSheet],
      ['the timeframe editor', editPeriods, closeSheet],
      ['a replay', () => chart.callScreen('toReplay'), closeSheet],
    ]
    // The full-screen toolbar also shows a tip, which disappears by itself.
    await page.locator('.full-toolbar').waitFor()
    await expect.poll(() => tips.count()).toBe(0)
    for (const [name, act, goBack] of actionsWithTip) {
      await act()
      await expect.poll(() => tips.count(), { message: name }).toBe(1)
      // A tip without a close button is tapped itself. A button inside a tip comes after it in
      // document order, so `last` picks the button.
      await chart.tapWhenReady(tips.getByRole('button', { name: 'Close' }).or(tips).last())
      await expect.poll(() => tips.count(), { message: name }).toBe(0)
      await goBack?.()
    }
    // Leaves full screen and returns to it, so that the second pass runs on a chart that was
    // enlarged anew.
    for (const fullType of [0, 1]) await chart.call('chartFullScreen', JSON.stringify({ fullType }))
    for (const [name, act, goBack] of actionsWithTip) {
      await act()
      // A count of 0 holds at once, before a tip could appear, so polling would prove nothing. The
      // pause gives a tip the time to show up.
      await page.waitForTimeout(500)
      expect(await tips.count(), name).toBe(0)
      await goBack?.()
    }
  })

  test('each order is reported to the host once, and the page repeats a failed upload of a replay’s end', async () => {
    await startDevice(breakStorage, signedInUser)
    const orderStates: number[] = []
    await page.exposeFunction('reportToTest', (payload: string) => orderStates.push(JSON.parse(payload).state))
    // Takes the host's place: the page's reports of orders go through the exposed function to the
    // test. It must be exposed first, because its value is read here.
    await page.evaluate(() => Object.assign(window, { native: { addOrderItem: window.reportToTest } }))
    for (const orderCount of [1, 2]) {
      standin.control.lose({ path: 'POST /trade/order', times: 2 })
      await chart.tapWhenReady(page.getByRole('button', { name: 'BUY' }))
      await expect.poll(() => orderStates).toEqual(Array(orderCount).fill(0))
      // Reading the stored data again must not lead to a second report of the same order. The last
      // line of the test checks this once more, after the user has signed in again.
      await page.evaluate(() => void dispatchEvent(new StorageEvent('storage')))
      standin.control.calm()
    }

    await chart.callScreen('toReplay')
    await page.getByLabel('Start Replay').waitFor()
    const waitForPeriod = (name: string) =>
      expect.poll(() => chart.storeState('chart')).toMatchObject({ currentPeriod: { name } })
    await chart.choosePeriod('H4')
    await page.getByText("Don't ask me again").tap()
    await page.getByText('Got it').tap()
    await waitForPeriod('H4')
    // The first change of the period asked for confirmation. This one has to go through without
    // it, since the user chose not to be asked again.
    await chart.choosePeriod('H1')
    await waitForPeriod('H1')
    await page.getByLabel('Start Replay').tap()
    await page.getByLabel('Pause Replay').waitFor()
    standin.control.fail({ status: 503, path: 'review/finish' })
    const failedResponse = page.waitForResponse(/review.finish/)
    await chart.tapWhenReady(page.getByLabel('Stop Replay'))
    await failedResponse
    // Read before the user signs out, to recognize the same replay in the server's list later.
    const { replayUserSetting } = await chart.storeState<{ replayUserSetting: { reviewId: number } }>('replay')
    await chart.call('logout')
    // The service recovers only after the user has signed out, so the end of the replay can't have
    // arrived before that.
    standin.control.calm()
    await device.signIn()
    const newestReplays = async () =>
      (await call(standin, signedInUser, 'GET /review/getInfoList', { pageIndex: 1, pageSize: 1 })).data.pageDatas
    await expect.poll(newestReplays).toMatchObject([{ reviewId: replayUserSetting.reviewId }])
    expect(orderStates).toEqual([0, 0])
  })
})
