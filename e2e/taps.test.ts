/** What a tap means when the page changes under the finger: what the trader saw, and quick taps each count, but for orders. */
import type { Locator } from 'playwright'
import { expect, test } from 'vitest'
import { call, trader } from '../standin/testing'
import { ChartPage } from './chartPage'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

let chart: ChartPage
let hand: Hand
setStage()

async function open(more?: Record<string, string>): Promise<void> {
  chart = await ChartPage.open(browser, standin, { ...trader, more })
  await chart.hasBars()
  hand = await Hand.on(chart.page)
  // The tips of a first visit go.
  await hand.tap({ x: 200, y: 600 })
}

const button = (name: string) => chart.page.getByRole('button', { name, exact: true })
interface Place {
  readonly x: number
  readonly y: number
}
const middleOf = async (control: Locator): Promise<Place> => {
  const { x, y, width, height } = (await control.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}
/** Low on a control: the browser looks for one under all of a thumb. */
const thumbOn = async (control: Locator) => {
  const { x, y, width, height } = (await control.boundingBox())!
  return { x: x + width / 2, y: y + height - 4, radiusX: 14, radiusY: 14 }
}
/** Whoever has seen what is there taps no sooner. */
const look = () => chart.page.waitForTimeout(600)

const trendLine = 9
const lines = () =>
  chart.page.evaluate(
    (tool) => Object(window)._drawObjArray.filter(({ type }: { type: number }) => type === tool).length,
    trendLine,
  )
async function draw(...points: readonly (readonly [x: number, y: number])[]): Promise<void> {
  await chart.page.evaluate((tool) => Object(window).webChart_SetCurrentToolType(tool), trendLine)
  await chart.page.waitForFunction((tool) => Object(window)._curDrawingToolType === tool, trendLine)
  for (const [x, y] of points) await hand.tap({ x, y })
  await chart.page.locator('.edit-tools').waitFor()
}

test('a tap that lets a drawing go presses nothing of the header that comes back under the finger', async () => {
  await open({ fullType: '1' })
  const { page } = chart
  const head = page.locator('.legend .head:not(.quiet)')
  await head.waitFor()
  const places = await Promise.all((await head.getByRole('button').all()).map(middleOf))
  expect(places.length).toBeGreaterThan(4)
  const isStarred = async () =>
    (await chart.store<{ stock: { selected?: boolean } }>('variety')).stock.selected === true
  await draw([80, 400], [200, 450])
  for (const place of places) {
    await head.waitFor({ state: 'detached' })
    await hand.tap(place)
    await head.waitFor()
    await look()
    expect([await lines(), await page.locator('.sheet').count(), await isStarred()]).toEqual([1, 0, false])
    // The drawing is selected again.
    await hand.tap({ x: 140, y: 425 })
  }
  await hand.tap(places[0])
  await look()
  await button('Undo').tap()
  expect(await lines()).toBe(0)
})

test('the second half of a double tap presses neither what has come nor what has been uncovered', async () => {
  await open({ fullType: '1' })
  const { page } = chart
  // It passes where the bar of a drawing stands, with the bin at its end.
  await draw([270, 330], [325, 110])
  const bin = await middleOf(page.locator('.edit-tools .remove'))
  const onLine = { x: 270 + ((330 - bin.y) / 220) * 55, y: bin.y }
  for (const astray of [0, 12]) {
    await hand.tap({ x: 100, y: 600 })
    await page.locator('.edit-tools').waitFor({ state: 'detached' })
    await look()
    await hand.tap(onLine)
    await page.waitForTimeout(100)
    await hand.tap({ x: onLine.x + astray, y: onLine.y })
    await look()
    expect([await lines(), await page.locator('.edit-tools').count()], `${astray} px astray`).toEqual([1, 1])
  }
  await page.locator('.edit-tools .remove').tap()
  expect(await lines()).toBe(0)
  await chart.close()

  await open()
  const period = async () => (await chart.store<{ currentPeriod: { name: string } }>('chart')).currentPeriod.name
  const before = await period()
  // A busy phone tells the page late of the finger.
  for (const [gap, busy] of [
    [60, 0],
    [300, 0],
    [200, 600],
  ]) {
    await chart.page.locator('.quick-bar .more').tap()
    const close = chart.page.locator('.sheet').getByLabel('Close').first()
    await close.waitFor()
    await look()
    const place = await middleOf(close)
    await hand.tap(place)
    await chart.page.waitForTimeout(gap)
    const work = chart.page.evaluate((ms) => {
      for (const end = performance.now() + ms; performance.now() < end; );
    }, busy)
    await hand.tap(place)
    await work
    await look()
    expect([await period(), await chart.page.locator('.sheet').count()], `${gap} ms`).toEqual([before, 0])
  }
})

test('quick taps all count: on a key, also one that changes its meaning, on a wheel that turns under them, on a label, and without a finger', async () => {
  await open({ fullType: '1' })
  const { page } = chart
  for (let i = 0; i < 5; i++) {
    await draw([80, 300 + 50 * i], [200, 320 + 50 * i])
    await hand.tap({ x: 300, y: 650 })
    await page.locator('.edit-tools').waitFor({ state: 'detached' })
  }
  const tapOften = async (place: Place, times: number) => {
    for (let i = 0; i < times; i++) {
      await hand.tap(place)
      await page.waitForTimeout(160)
    }
  }
  expect(await lines()).toBe(5)
  await tapOften(await middleOf(button('Undo')), 5)
  expect(await lines()).toBe(0)

  await button('More').tap()
  await page.getByText('Move to', { exact: true }).tap()
  const days = page.locator('.van-picker-column').nth(2)
  const day = async () => Number(await days.locator('.van-picker-column__item--selected').textContent())
  const before = await day()
  await look()
  const { x, y } = await middleOf(days)
  const close = page.locator('.sheet-head > .tap')
  await tapOften({ x, y: y - 44 }, 4)
  expect(await day()).toBe(before - 4)
  await close.tap()

  await page.locator('.legend .symbol').tap()
  const search = page.getByRole('textbox', { name: 'Search' })
  await search.waitFor()
  await look()
  await search.blur()
  await hand.tap(await middleOf(page.locator('.sheet label .icon')))
  expect(await search.evaluate((field) => field === document.activeElement)).toBe(true)

  // A screen reader closes what has come under a finger.
  await close.tap()
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  hand.put({ x: 200, y: 600 })
  await page.waitForTimeout(100)
  await chart.emit('showSearchStock')
  await close.evaluate((close: HTMLElement) => close.click())
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await hand.lift()

  await chart.askScreen('toReplay')
  const replayKey = page.locator('.replay-tool .now')
  await page.locator('.replay-tool .now:enabled').waitFor()
  await look()
  await replayKey.tap()
  await button('Pause Replay').waitFor()
  await look()
  await tapOften(await middleOf(replayKey), 5)
  expect(await replayKey.getAttribute('aria-label')).toBe('Start Replay')
})

test('a drag begins where a tap has just closed a sheet, and a finger on a shut BUY opens nothing beside it', async () => {
  await open({ fullType: '1' })
  const { page } = chart
  const offset = () => page.evaluate(() => Object(window).webChartPanelArray[0].xOffset as number)
  await button('More').tap()
  const close = page.locator('.sheet').getByLabel('Close').first()
  await close.waitFor()
  await look()
  const place = await middleOf(close)
  const before = await offset()
  await hand.tap(place)
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await hand.swipe([place, { x: place.x + 150, y: place.y }], 200, 100)
  expect(await offset()).toBe(before + 150)

  const buy = button('BUY')
  const thumb = await thumbOn(buy)
  await chart.tapSeen(buy)
  await expect.poll(() => buy.isDisabled()).toBe(true)
  await hand.tap(thumb)
  await look()
  expect(await page.locator('.sheet').count()).toBe(0)
  await hand.tap({ ...thumb, y: thumb.y + 20 })
  await page.locator('.sheet').waitFor()
})

test('who stops a list with one tap picks from it with the next, also on a slow phone', async () => {
  await open({ fullType: '1' })
  const { page } = chart
  await page.waitForFunction(() => 'index_trend_ma' in window)
  const browser = await page.context().newCDPSession(page)
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  const place = { x: 200, y: 500 }
  for (let i = 0; i < 4; i++) {
    await button('Indicators').tap()
    await page.locator('.side-row').first().waitFor()
    await look()
    await hand.swipe(
      [
        { x: 200, y: 630 },
        { x: 200, y: 380 },
      ],
      90,
    )
    await page.waitForTimeout(150)
    await hand.tap(place)
    await page.waitForTimeout(200)
    await hand.tap(place)
    await page.locator('.sheet').first().waitFor({ state: 'detached' })
  }
})

interface QuickTaps {
  readonly places: readonly Place[]
  /** How many of them have counted so far. */
  counted(): Promise<number>
}
const sheet = () => chart.page.locator('.sheet')
const ofPanel = (field: string) => chart.page.evaluate((name) => Object(window).webChartPanelArray[0][name], field)
const often = (times: number, place: Place): Place[] => Array.from({ length: times }, () => place)
/** Four rows, the thumb staying where the first one's key is. */
async function deletions(keys: Locator): Promise<QuickTaps> {
  await keys.nth(3).waitFor()
  const before = await keys.count()
  return { places: often(4, await middleOf(keys.first())), counted: async () => before - (await keys.count()) }
}
async function openPalette(group: string): Promise<void> {
  await button('Drawing').tap()
  await button(group).tap()
}
const magnets = () => sheet().locator('.kinds').first()
async function openMagnets(): Promise<Record<'weak' | 'strong', Locator>> {
  await openPalette('Lines')
  await magnets().tap()
  const entries = chart.page.locator('.menu .option')
  await entries.nth(1).waitFor()
  return { weak: entries.first(), strong: entries.last() }
}
const magnetNow = async () => [undefined, 'weak', 'strong'][await ofPanel('magnet_type')]

const quickTaps: readonly {
  readonly what: string
  begin(): Promise<QuickTaps>
  /** What of the first tap keeps the page at work while the second finger comes. */
  readonly busyWith?: 'touchstart' | 'click'
  /** Else all of them do. */
  readonly counting?: number
}[] = [
  {
    what: 'deletes indicators',
    async begin() {
      await chart.addIndicators(201, 201, 201, 201)
      await button('Indicators').tap()
      await button('Added').tap()
      return deletions(button('Remove Indicator'))
    },
  },
  {
    what: 'takes indicators out of the favourites',
    async begin() {
      await button('Indicators').tap()
      await button('My Favorites').tap()
      return deletions(button('Favorites'))
    },
  },
  {
    what: 'takes tools out of the favourites',
    async begin() {
      await openPalette('My Favorites')
      return deletions(button('Favorites'))
    },
  },
  {
    what: 'deletes periods',
    async begin() {
      await chart.page.locator('.full-toolbar').getByText('H1', { exact: true }).tap()
      await button('Edit').tap()
      return deletions(sheet().getByRole('button', { name: /^M(7|8|9|10)$/ }))
    },
  },
  {
    what: 'closes a menu with a tap on the key beside it, and then presses the key',
    async begin() {
      const { weak } = await openMagnets()
      const counted = async () => Number(!(await weak.isVisible())) + Number(await ofPanel('continuousDraw'))
      return { places: often(2, await middleOf(button('Stay in Drawing Mode'))), counted }
    },
  },
  {
    what: 'closes two sheets with taps beside them',
    async begin() {
      await openPalette('My Favorites')
      await sheet().getByText('Favorites Bar').tap()
      await expect.poll(() => sheet().count()).toBe(2)
      return { places: often(2, { x: 200, y: 60 }), counted: async () => 2 - (await sheet().count()) }
    },
  },
  {
    what: 'knows where the entry of a menu will be',
    busyWith: 'click',
    async begin() {
      const { weak } = await openMagnets()
      const place = await middleOf(weak)
      await hand.tap({ x: 200, y: 60 })
      await weak.waitFor({ state: 'detached' })
      const counted = async () => ((await magnetNow()) === 'weak' ? 2 : 0)
      return { places: [await middleOf(magnets()), place], counted }
    },
  },
  {
    what: 'chooses no tool that a menu has covered',
    busyWith: 'touchstart',
    counting: 1,
    async begin() {
      const { strong } = await openMagnets()
      const counted = async () => Number((await magnetNow()) === 'strong') + Number((await sheet().count()) === 0)
      return { places: often(2, await middleOf(strong)), counted }
    },
  },
]

async function tapBusyPage([first, second]: readonly Place[], event: string): Promise<void> {
  await chart.page.evaluate((event) => {
    const work = () => {
      for (const end = performance.now() + 500; performance.now() < end; );
    }
    addEventListener(event, work, { capture: true, once: true })
  }, event)
  const tap = hand.tap(first)
  await chart.page.waitForTimeout(150)
  await Promise.all([tap, hand.tap(second)])
  await look()
}

test('each tap of a quick thumb counts, as long as its place still shows what it is meant for', async () => {
  for (const periodNum of [7, 8, 9]) {
    await call(standin, trader, 'POST /quotes/syncLine/postUserPeriod', { peiod: 0, periodNum })
  }
  await open({ fullType: '1' })
  for (const { what, begin, busyWith, counting } of quickTaps) {
    const { places, counted } = await begin()
    await look()
    if (busyWith) await tapBusyPage(places, busyWith)
    else {
      for (const [i, place] of places.entries()) {
        await hand.tap(place)
        // The next one comes as soon as this one has been answered.
        await expect.poll(counted, { interval: 20, message: `it ${what}: tap ${i + 1}` }).toBe(i + 1)
      }
    }
    expect(await counted(), `it ${what}`).toBe(counting ?? places.length)
    while ((await sheet().count()) > 0) {
      await chart.emit('closePopup')
      await look()
    }
  }
})

const [buy, sell] = ['BUY', 'SELL']
const hurried: readonly {
  readonly who: string
  /** ms until the first order is answered. */
  readonly answer?: number
  readonly isBack?: boolean
  readonly isRefused?: boolean
  readonly taps: readonly string[]
  /** ms from one to the next. */
  readonly gap?: number
  readonly orders: readonly string[]
}[] = [
  { who: 'hammers BUY', taps: Array(10).fill(buy), orders: [buy] },
  { who: 'hammers BUY on a slow line', answer: 1000, taps: Array(15).fill(buy), orders: [buy] },
  { who: 'turns twice', taps: [buy, buy, buy, ...Array(10).fill(sell), buy], orders: [buy, sell, buy] },
  { who: 'hammers SELL after a look at another app', isBack: true, taps: Array(10).fill(sell), orders: [sell] },
  { who: 'hammers SELL, though one is refused', isRefused: true, taps: Array(10).fill(sell), orders: [sell] },
  { who: 'buys every second', taps: [buy, buy, buy], gap: 1000, orders: [buy, buy, buy] },
]

/** ms from one tap on BUY or SELL after which the next one makes another order. */
const readingTime = 500

test('quick taps on one side make one order, and always that one', async () => {
  await open({ fullType: '1' })
  const { page } = chart
  const places = { [buy]: await thumbOn(button(buy)), [sell]: await thumbOn(button(sell)) }
  const orders = () =>
    page.evaluate(() => Object(window).chart_order_list.map(({ orderType }: { orderType: number }) => orderType))
  await page.evaluate(() => {
    const times: number[] = []
    Object(window).tapTimes = times
    addEventListener('pointerdown', ({ timeStamp }) => times.push(timeStamp), true)
  })
  /** Returns the times between the taps since the last call, as the page received them, in ms. */
  const takeGaps = () =>
    page.evaluate(() => {
      const times: number[] = Object(window).tapTimes.splice(0)
      return times.slice(1).map((time, i) => time - times[i])
    })
  for (const { who, answer = 0, isBack, isRefused, taps, gap = 180, orders: wanted } of hurried) {
    let before = await orders()
    const tapAll = async () => {
      await chart.isRead()
      const path = 'POST /trade/order'
      standin.control.delay({ ms: answer, path, times: 1 })
      standin.control.fail({ path, times: Number(isRefused ?? 0) })
      if (isBack) await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
      for (const side of taps) {
        const next = page.waitForTimeout(gap)
        await hand.tap(places[side])
        await next
      }
      await chart.isRead()
    }
    await tapAll()
    // A busy machine delays taps. Repeats them if quick ones arrived slowly, or slow ones quickly.
    const isQuick = (ms: number) => ms < readingTime
    while ((await takeGaps()).some((ms) => isQuick(ms) !== isQuick(gap))) {
      await page.locator('.quick-trade.sending').waitFor({ state: 'detached' })
      await look()
      before = await orders()
      await tapAll()
    }
    const made = async () => (await orders()).slice(before.length).map((type: number) => [buy, sell][type])
    await expect.poll(made, { message: who }).toEqual(wanted)
  }
})
