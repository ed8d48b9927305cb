/**
 * Tests of taps while the page changes. A tap may only reach what the user saw when the finger came down. Quick taps
 * all count, except for those that place orders.
 */
import type { Locator } from 'playwright'
import { expect, test } from 'vitest'
import { call, signedInUser } from '../standin/testing'
import { ChartPage } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

/**
 * The page itself has no `tapTimes`; the last test adds it to record taps.
 */
declare const window: ChartWindow & { tapTimes: number[] }

/**
 * `openChart` sets both variables, and the helpers below read them at the time of the call. They
 * work with the newest page, and only after `openChart`.
 */
let chart: ChartPage
let touch: TouchInput
setUpFixtures()

async function openChart(query?: Record<string, string>): Promise<void> {
  chart = await ChartPage.open(browser, standin, { ...signedInUser, query })
  await chart.waitForBars()
  touch = await TouchInput.create(chart.page)
  // Closes the tips that appear on the first visit.
  await touch.tap({ x: 200, y: 600 })
}

/**
 * The name has to match exactly, since "Favorites" would otherwise also find "My Favorites".
 */
const button = (name: string) => chart.page.getByRole('button', { name, exact: true })
interface Point {
  readonly x: number
  readonly y: number
}
/**
 * Returns a fixed place on the screen, measured while the control is visible. Tests tap this place
 * later, when the control may have gone or something else may be there.
 */
const middleOf = async (control: Locator): Promise<Point> => {
  const { x, y, width, height } = (await control.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}
/**
 * Returns a touch of a whole thumb, near the bottom of a control. The browser looks for a target
 * under the whole touch area.
 */
const thumbTouchOn = async (control: Locator) => {
  const { x, y, width, height } = (await control.boundingBox())!
  // The centre is 4 px above the lower edge and the radius is 14 px, so the touch area extends 10
  // px beyond the control and may reach a neighbour.
  return { x: x + width / 2, y: y + height - 4, radiusX: 14, radiusY: 14 }
}
/** Waits as long as a user needs to see a change and react. */
const pauseToLook = () => chart.page.waitForTimeout(600)

const trendline = 9
/**
 * The tool is passed as an argument, because the function runs in the page and can't see the
 * constants of the test.
 */
const countLines = () =>
  chart.page.evaluate((tool) => window._drawObjArray.filter(({ type }) => type === tool).length, trendline)
async function draw(...points: readonly (readonly [x: number, y: number])[]): Promise<void> {
  await chart.page.evaluate((tool) => window.webChart_SetCurrentToolType(tool), trendline)
  // The taps would not draw if they arrived before the page had activated the tool.
  await chart.page.waitForFunction((tool) => window._curDrawingToolType === tool, trendline)
  for (const [x, y] of points) await touch.tap({ x, y })
  // The edit toolbar appears once the drawing is complete. The drawing is then selected, which
  // several tests rely on.
  await chart.page.locator('.edit-tools').waitFor()
}

test('a tap that deselects a drawing doesn’t press a button of the header that reappears under the finger', async () => {
  await openChart({ fullType: '1' })
  const { page } = chart
  const head = page.locator('.legend .head:not(.quiet)')
  await head.waitFor()
  // The centres are measured before drawing, as the header disappears while a drawing is selected.
  const buttonCentres = await Promise.all((await head.getByRole('button').all()).map(middleOf))
  // Without this check, the loop below would pass without a single tap if no buttons were found.
  expect(buttonCentres.length).toBeGreaterThan(4)
  const isStarred = async () =>
    (await chart.storeState<{ stock: { selected?: boolean } }>('variety')).stock.selected === true
  await draw([80, 400], [200, 450])
  for (const buttonCentre of buttonCentres) {
    await head.waitFor({ state: 'detached' })
    await touch.tap(buttonCentre)
    await head.waitFor()
    await pauseToLook()
    // Any button pressed by mistake would leave a trace here: a removed line, an open sheet or a
    // starred symbol.
    expect([await countLines(), await page.locator('.sheet').count(), await isStarred()]).toEqual([1, 0, false])
    // Selects the drawing again.
    await touch.tap({ x: 140, y: 425 })
  }
  // Deselects the drawing once more. The tap on Undo after the pause then has to work, which shows
  // that the header ignores just the tap that brought it back.
  await touch.tap(buttonCentres[0])
  await pauseToLook()
  await button('Undo').tap()
  expect(await countLines()).toBe(0)
})

test('the second tap of a double tap doesn’t press a control that the first one has opened or uncovered', async () => {
  await openChart({ fullType: '1' })
  const { page } = chart
  // The line passes under the delete button of the edit toolbar.
  await draw([270, 330], [325, 110])
  const deleteButtonCentre = await middleOf(page.locator('.edit-tools .remove'))
  // Finds the point of the line at the height of the delete button. The line moves 55 px to the
  // right while it rises 220 px, so at a height of y = 220 the result would be 270 + 110 / 220 *
  // 55 = 297.5.
  const linePoint = { x: 270 + ((330 - deleteButtonCentre.y) / 220) * 55, y: deleteButtonCentre.y }
  // The second tap of a double tap may land a little beside the first, hence the case of 12 px.
  for (const offset of [0, 12]) {
    // Deselects the line, so that each round starts without the toolbar.
    await touch.tap({ x: 100, y: 600 })
    await page.locator('.edit-tools').waitFor({ state: 'detached' })
    await pauseToLook()
    // Selects the line, which opens the toolbar with its delete button right under the finger.
    await touch.tap(linePoint)
    await page.waitForTimeout(100)
    await touch.tap({ x: linePoint.x + offset, y: linePoint.y })
    await pauseToLook()
    expect([await countLines(), await page.locator('.edit-tools').count()], `${offset} px away`).toEqual([1, 1])
  }
  // A separate tap, after the user had time to look, must still delete the line.
  await page.locator('.edit-tools .remove').tap()
  expect(await countLines()).toBe(0)
  await chart.close()

  await openChart()
  const currentPeriod = async () =>
    (await chart.storeState<{ currentPeriod: { name: string } }>('chart')).currentPeriod.name
  const initialPeriod = await currentPeriod()
  // In the last case, the page is busy, so that it receives the second tap late.
  for (const [gapMs, busyMs] of [
    [60, 0],
    [300, 0],
    [200, 600],
  ]) {
    // The sheet covers the controls of the chart, and the tap that closes it uncovers them again.
    await chart.page.locator('.quick-bar .more').tap()
    const closeButton = chart.page.locator('.sheet').getByLabel('Close').first()
    await closeButton.waitFor()
    await pauseToLook()
    const closeButtonCentre = await middleOf(closeButton)
    await touch.tap(closeButtonCentre)
    await chart.page.waitForTimeout(gapMs)
    // Isn't awaited yet, since the second tap has to be sent while the loop blocks the page. With
    // `busyMs` = 0, the loop ends at once.
    const busyPage = chart.page.evaluate((ms) => {
      for (const end = performance.now() + ms; performance.now() < end; );
    }, busyMs)
    await touch.tap(closeButtonCentre)
    await busyPage
    await pauseToLook()
    // A second tap that got through could change the period or open another sheet.
    expect([await currentPeriod(), await chart.page.locator('.sheet').count()], `${gapMs} ms`).toEqual([
      initialPeriod,
      0,
    ])
  }
})

test('each of several quick taps on a button, a picker wheel or a label has its effect', async () => {
  await openChart({ fullType: '1' })
  const { page } = chart
  for (let i = 0; i < 5; i++) {
    await draw([80, 300 + 50 * i], [200, 320 + 50 * i])
    await touch.tap({ x: 300, y: 650 })
    await page.locator('.edit-tools').waitFor({ state: 'detached' })
  }
  const tapRepeatedly = async (point: Point, times: number) => {
    for (let i = 0; i < times; i++) {
      await touch.tap(point)
      await page.waitForTimeout(160)
    }
  }
  expect(await countLines()).toBe(5)
  // Each tap must undo one line; a single ignored tap would leave a line behind.
  await tapRepeatedly(await middleOf(button('Undo')), 5)
  expect(await countLines()).toBe(0)

  await button('More').tap()
  await page.getByText('Move to', { exact: true }).tap()
  const dayWheel = page.locator('.van-picker-column').nth(2)
  const selectedDay = async () => Number(await dayWheel.locator('.van-picker-column__item--selected').textContent())
  const initialDay = await selectedDay()
  await pauseToLook()
  const { x, y } = await middleOf(dayWheel)
  const closeButton = page.locator('.sheet-head > .tap')
  // The selected day is in the middle of the wheel, and the tap 44 px higher hits the day before
  // it. That day moves to the middle, so four taps go back four days.
  await tapRepeatedly({ x, y: y - 44 }, 4)
  expect(await selectedDay()).toBe(initialDay - 4)
  await closeButton.tap()

  await page.locator('.legend .symbol').tap()
  const search = page.getByRole('textbox', { name: 'Search' })
  await search.waitFor()
  await pauseToLook()
  // Removes the focus, so that the check below can succeed only through the tap on the label.
  await search.blur()
  await touch.tap(await middleOf(page.locator('.sheet label .icon')))
  expect(await search.evaluate((field) => field === document.activeElement)).toBe(true)

  await closeButton.tap()
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  // A screen reader clicks without a touch. Its click closes a sheet even if the sheet has opened while a
  // finger was on the screen.
  touch.press({ x: 200, y: 600 })
  await page.waitForTimeout(100)
  // Opens the search while the finger is still on the screen.
  await chart.emit('showSearchStock')
  // Calls `click` in the page, which creates no touch or pointer events, unlike a tap by
  // Playwright.
  await closeButton.evaluate((element: HTMLElement) => element.click())
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await touch.release()

  await chart.callScreen('toReplay')
  const playButton = page.locator('.replay-tool .now')
  await page.locator('.replay-tool .now:enabled').waitFor()
  await pauseToLook()
  await playButton.tap()
  await button('Pause Replay').waitFor()
  await pauseToLook()
  // Replay is running, so an odd number of taps has to pause it. If one of the five were lost, it
  // would be running and the label would be that for pausing.
  await tapRepeatedly(await middleOf(playButton), 5)
  expect(await playButton.getAttribute('aria-label')).toBe('Start Replay')
})

test('the chart can be dragged where a tap has just closed a sheet, and a tap on a disabled BUY presses nothing beside it', async () => {
  await openChart({ fullType: '1' })
  const { page } = chart
  const chartOffset = () => page.evaluate(() => window.webChartPanelArray[0].xOffset)
  await button('More').tap()
  const closeButton = page.locator('.sheet').getByLabel('Close').first()
  await closeButton.waitFor()
  await pauseToLook()
  const closeButtonCentre = await middleOf(closeButton)
  const initialOffset = await chartOffset()
  await touch.tap(closeButtonCentre)
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  // Starts the drag exactly where the finger has closed the sheet. The chart must follow for the
  // full 150 px, so no part of the movement may be swallowed.
  await touch.swipe([closeButtonCentre, { x: closeButtonCentre.x + 150, y: closeButtonCentre.y }], 200, 100)
  expect(await chartOffset()).toBe(initialOffset + 150)

  const buy = button('BUY')
  // The delayed response keeps BUY disabled during the taps that follow.
  standin.control.delay({ path: '/trade/order' })
  await chart.tapWhenReady(buy)
  await expect.poll(() => buy.isDisabled()).toBe(true)
  const thumbTouch = await thumbTouchOn(page.locator('.quick-trade .buy'))
  await touch.tap(thumbTouch)
  // Beside the field for the lots, where BUY ignores taps while it is enabled.
  await touch.tap({ ...thumbTouch, x: thumbTouch.x - 40 })
  // Larger text can change the size of the button, so its place is measured again for the next
  // tap.
  await page.evaluate(() => document.documentElement.style.setProperty('-webkit-text-size-adjust', '130%'))
  await touch.tap(await thumbTouchOn(page.locator('.quick-trade .buy')))
  await pauseToLook()
  expect(await page.locator('.sheet').count()).toBe(0)
  // Counter-check: this touch is centred 16 px below the edge measured earlier, and it does open a
  // sheet. The taps before it were thus close to a control that could have reacted.
  await touch.tap({ ...thumbTouch, y: thumbTouch.y + 20 })
  await page.locator('.sheet').waitFor()
})

test('after a tap that stops a scrolling list, the next tap selects an item, even on a slow phone', async () => {
  await openChart({ fullType: '1' })
  const { page } = chart
  await page.waitForFunction(() => window.index_trend_ma)
  const devTools = await page.context().newCDPSession(page)
  // Makes the processor of the page four times slower.
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  const listPoint = { x: 200, y: 500 }
  for (let i = 0; i < 4; i++) {
    await button('Indicators').tap()
    await page.locator('.side-row').first().waitFor()
    await pauseToLook()
    // A quick upward swipe of 250 px, after which the list goes on scrolling by itself.
    await touch.swipe(
      [
        { x: 200, y: 630 },
        { x: 200, y: 380 },
      ],
      90,
    )
    await page.waitForTimeout(150)
    // This tap stops the list and must select nothing. The one 200 ms later, at the same place,
    // selects an item, which closes the sheet.
    await touch.tap(listPoint)
    await page.waitForTimeout(200)
    await touch.tap(listPoint)
    await page.locator('.sheet').first().waitFor({ state: 'detached' })
  }
})

interface QuickTaps {
  readonly points: readonly Point[]
  /** Returns how many of the taps have had an effect so far. */
  countEffects(): Promise<number>
}
const sheet = () => chart.page.locator('.sheet')
/**
 * `Number` turns a boolean into 0 or 1, so that callers can add the field to other effects or use
 * it as an index.
 */
const panelField = (field: 'magnet_type' | 'continuousDraw') =>
  chart.page.evaluate((name) => Number(window.webChartPanelArray[0][name]), field)
const repeatPoint = (times: number, point: Point): Point[] => Array.from({ length: times }, () => point)
/** Returns four taps on the delete button of the first row. After each deletion, the next row moves there. */
async function deletionTaps(deleteButtons: Locator): Promise<QuickTaps> {
  // Four taps need four rows, so the count has to wait until the fourth one is there.
  await deleteButtons.nth(3).waitFor()
  const initialCount = await deleteButtons.count()
  return {
    points: repeatPoint(4, await middleOf(deleteButtons.first())),
    countEffects: async () => initialCount - (await deleteButtons.count()),
  }
}
async function openPalette(group: string): Promise<void> {
  await button('Drawing').tap()
  await button(group).tap()
}
const magnetMenuButton = () => sheet().locator('.kinds').first()
async function openMagnetMenu(): Promise<Record<'weak' | 'strong', Locator>> {
  await openPalette('Lines')
  await magnetMenuButton().tap()
  const options = chart.page.locator('.menu .option')
  await options.nth(1).waitFor()
  // Relies on the order of the menu, with the weak magnet first and the strong one last.
  return { weak: options.first(), strong: options.last() }
}
/**
 * The field is an index into this array: 0 gives `undefined`, 1 the weak and 2 the strong magnet.
 */
const activeMagnet = async () => [undefined, 'weak', 'strong'][await panelField('magnet_type')]

/**
 * The cases run in this order on the same page, so settings made by one are still there in the
 * next. For example, the weak magnet is active when the last case selects the strong one.
 */
const quickTaps: readonly {
  readonly action: string
  prepare(): Promise<QuickTaps>
  /** The page is busy during this event of the first tap, and the second tap begins meanwhile. */
  readonly busyEvent?: 'touchstart' | 'click'
  /** How many of the taps count, if not all. */
  readonly expectedCount?: number
}[] = [
  {
    action: 'deletes indicators',
    async prepare() {
      await chart.addIndicators(201, 201, 201, 201)
      await button('Indicators').tap()
      await button('Added').tap()
      return deletionTaps(button('Remove Indicator'))
    },
  },
  {
    action: 'removes indicators from the favourites',
    async prepare() {
      await button('Indicators').tap()
      await button('My Favorites').tap()
      return deletionTaps(button('Favorites'))
    },
  },
  {
    action: 'removes tools from the favourites',
    async prepare() {
      await openPalette('My Favorites')
      return deletionTaps(button('Favorites'))
    },
  },
  {
    action: 'deletes periods',
    async prepare() {
      await chart.page.locator('.full-toolbar').getByText('H1', { exact: true }).tap()
      await button('Edit').tap()
      // The test has added the periods of 7, 8 and 9 minutes for the user before opening the
      // chart.
      return deletionTaps(sheet().getByRole('button', { name: /^M(7|8|9|10)$/ }))
    },
  },
  {
    action: 'closes a menu with a tap on a button beside it, and then presses the button',
    async prepare() {
      const { weak } = await openMagnetMenu()
      // The closed menu counts as one effect and the pressed button as another. If the first tap
      // did both, the count would jump to 2, while the test expects 1 after that tap.
      const countEffects = async () => Number(!(await weak.isVisible())) + (await panelField('continuousDraw'))
      return { points: repeatPoint(2, await middleOf(button('Stay in Drawing Mode'))), countEffects }
    },
  },
  {
    action: 'closes two sheets with taps beside them',
    async prepare() {
      await openPalette('My Favorites')
      await sheet().getByText('Favorites Bar').tap()
      await expect.poll(() => sheet().count()).toBe(2)
      return { points: repeatPoint(2, { x: 200, y: 60 }), countEffects: async () => 2 - (await sheet().count()) }
    },
  },
  {
    action: 'opens a menu, and taps the place where an entry will appear',
    busyEvent: 'click',
    async prepare() {
      const { weak } = await openMagnetMenu()
      // Measures the entry while the menu is open and then closes the menu, so that the second tap
      // can aim at a place where nothing is shown yet.
      const optionCentre = await middleOf(weak)
      await touch.tap({ x: 200, y: 60 })
      await weak.waitFor({ state: 'detached' })
      // The choice of the weak magnet proves both taps, as the entry can't be selected unless the
      // first tap has opened the menu.
      const countEffects = async () => ((await activeMagnet()) === 'weak' ? 2 : 0)
      return { points: [await middleOf(magnetMenuButton()), optionCentre], countEffects }
    },
  },
  {
    action: 'selects an entry of a menu, and no tool behind the menu',
    busyEvent: 'touchstart',
    expectedCount: 1,
    async prepare() {
      const { strong } = await openMagnetMenu()
      // The second tap falls on the palette behind the menu. If it selected a tool there, the
      // palette would close and the count would be 2 instead of the expected 1.
      const countEffects = async () =>
        Number((await activeMagnet()) === 'strong') + Number((await sheet().count()) === 0)
      return { points: repeatPoint(2, await middleOf(strong)), countEffects }
    },
  },
]

async function tapBusyPage([firstPoint, secondPoint]: readonly Point[], busyEvent: string): Promise<void> {
  await chart.page.evaluate((event) => {
    const keepBusy = () => {
      for (const end = performance.now() + 500; performance.now() < end; );
    }
    // With `capture`, the page is blocked before the event reaches the handlers of its elements.
    // With `once`, the second tap isn't slowed down as well.
    addEventListener(event, keepBusy, { capture: true, once: true })
  }, busyEvent)
  // Isn't awaited, because the second tap has to begin 150 ms later, well within the 500 ms for
  // which the page is busy.
  const tap = touch.tap(firstPoint)
  await chart.page.waitForTimeout(150)
  await Promise.all([tap, touch.tap(secondPoint)])
  await pauseToLook()
}

test('every quick tap counts while its target stays in the same place', async () => {
  // The periods have to be on the server before the chart opens and loads them.
  for (const periodNum of [7, 8, 9]) {
    await call(standin, signedInUser, 'POST /quotes/syncLine/postUserPeriod', { peiod: 0, periodNum })
  }
  await openChart({ fullType: '1' })
  for (const { action, prepare, busyEvent, expectedCount } of quickTaps) {
    const { points, countEffects } = await prepare()
    // Separates the tested taps from those of the preparation, which would otherwise belong to the
    // same quick series.
    await pauseToLook()
    if (busyEvent) await tapBusyPage(points, busyEvent)
    else {
      for (const [i, point] of points.entries()) {
        await touch.tap(point)
        // The next tap follows as soon as this one has had its effect.
        await expect.poll(countEffects, { interval: 20, message: `the user ${action}: tap ${i + 1}` }).toBe(i + 1)
      }
    }
    // Counts again at the end, which is the only check for the cases with a busy page.
    expect(await countEffects(), `the user ${action}`).toBe(expectedCount ?? points.length)
    // Closes what the case has left open, since several sheets may lie on top of each other and
    // the next case needs the bare chart.
    while ((await sheet().count()) > 0) {
      await chart.emit('closePopup')
      await pauseToLook()
    }
  }
})

const [buy, sell] = ['BUY', 'SELL']
const orderCases: readonly {
  readonly user: string
  /** Time in ms until the response to the first order arrives. */
  readonly responseMs?: number
  readonly hasReturned?: boolean
  readonly isRefused?: boolean
  /**
   * In most cases the series lasts longer than the waiting time it tests. Ten taps at 180 ms take
   * 1620 ms, and fifteen take 2520 ms, so some still arrive after a response that takes 1000 ms.
   */
  readonly taps: readonly string[]
  /** Time in ms from one tap to the next. */
  readonly gapMs?: number
  /**
   * A change of the button counts at once: three taps on BUY, ten on SELL and one on BUY give
   * three orders, although all the gaps are short.
   */
  readonly orders: readonly string[]
}[] = [
  { user: 'taps BUY quickly', taps: Array(10).fill(buy), orders: [buy] },
  { user: 'taps BUY quickly on a slow connection', responseMs: 1000, taps: Array(15).fill(buy), orders: [buy] },
  {
    user: 'taps BUY, then SELL, then BUY',
    taps: [buy, buy, buy, ...Array(10).fill(sell), buy],
    orders: [buy, sell, buy],
  },
  { user: 'taps SELL quickly after using another app', hasReturned: true, taps: Array(10).fill(sell), orders: [sell] },
  {
    user: 'taps SELL quickly, and the first order is refused',
    isRefused: true,
    taps: Array(10).fill(sell),
    orders: [sell],
  },
  { user: 'taps BUY every second', taps: [buy, buy, buy], gapMs: 1000, orders: [buy, buy, buy] },
]

/** Minimum time in ms between two taps on the same order button that place separate orders. */
const minReadingMs = 500

test('quick taps on the same order button place a single order', async () => {
  await openChart({ fullType: '1' })
  const { page } = chart
  // Measured once for all cases, so that each tap hits the same place, whatever state the button
  // is in.
  const buttonTouches = { [buy]: await thumbTouchOn(button(buy)), [sell]: await thumbTouchOn(button(sell)) }
  const orderTypes = () => page.evaluate(() => window.chart_order_list.map(({ orderType }) => orderType))
  await page.evaluate(() => {
    const times: number[] = []
    window.tapTimes = times
    // Listens in the capture phase, so that a tap is recorded even if the page stops the event
    // later.
    addEventListener('pointerdown', ({ timeStamp }) => times.push(timeStamp), true)
  })
  /** Returns the times between the taps since the last call, as the page received them, in ms. */
  const takeGaps = () =>
    page.evaluate(() => {
      // `splice` empties the array in place. The listener keeps adding to the same array, so
      // replacing it here would lose later taps.
      const times = window.tapTimes.splice(0)
      // `i` counts from the second tap and thus points to the one before it: times of 0, 180 and
      // 400 give gaps of 180 and 220.
      return times.slice(1).map((time, i) => time - times[i])
    })
  for (const {
    user,
    responseMs = 0,
    hasReturned,
    isRefused,
    taps,
    gapMs = 180,
    orders: expectedOrders,
  } of orderCases) {
    // The list of orders grows from case to case, so its length before the taps marks where the
    // new orders begin.
    let previousOrders = await orderTypes()
    const tapAll = async () => {
      await chart.waitForOrderButtons()
      const path = 'POST /trade/order'
      // Delays just the first order, as the following ones should get a normal response.
      standin.control.delay({ ms: responseMs, path, times: 1 })
      standin.control.fail({ path, times: Number(isRefused ?? 0) })
      // Simulates the event that a page receives when the user comes back from another app.
      if (hasReturned) await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
      for (const side of taps) {
        // The timer starts before the tap, so the duration of the tap is part of the gap and not
        // added to it.
        const gapEnd = page.waitForTimeout(gapMs)
        await touch.tap(buttonTouches[side])
        await gapEnd
      }
      await chart.waitForOrderButtons()
    }
    await tapAll()
    // On a busy machine, taps arrive late. Repeats them if a pause between two taps became longer than `minReadingMs`
    // although it should be shorter, or the reverse.
    const isQuick = (ms: number) => ms < minReadingMs
    // With a gap of 180 ms, a measured 520 ms would rightly allow a second order, so the round
    // says nothing and is repeated. The same goes for 480 ms where 1000 ms were intended.
    while ((await takeGaps()).some((ms) => isQuick(ms) !== isQuick(gapMs))) {
      await page.locator('.quick-trade.sending').waitFor({ state: 'detached' })
      await pauseToLook()
      // Moves the starting point, so that orders of the discarded round aren't counted.
      previousOrders = await orderTypes()
      await tapAll()
    }
    const placedOrders = async () =>
      (await orderTypes()).slice(previousOrders.length).map((type: number) => [buy, sell][type])
    await expect.poll(placedOrders, { message: user }).toEqual(expectedOrders)
  }
})
