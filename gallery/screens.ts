/**
 * Lists the screens of the chart page, with the taps that open them. `screens.node.gallery.ts` takes their pictures. To
 * add a screen, add an entry to the list.
 */
import type { ChartPage } from '../e2e/chartPage'
import type { ChartWindow } from '../e2e/chartWindow'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'

declare const window: ChartWindow

/**
 * The caller opens the page, waits for its bars and then runs `open`. When that resolves, it
 * resizes the page to the phone sizes and takes the screenshots, so `open` should wait for content
 * that arrives late.
 */
export interface Screen {
  /**
   * Becomes the name of the picture, with hyphens for spaces: "events 0" is written to
   * `events-0.png`. Two screens with the same name would overwrite each other's picture.
   */
  readonly name: string
  /** Query parameters of the page's URL. By default, the page opens in full screen. */
  readonly query?: Readonly<Record<string, string>>
  /**
   * Runs once per variant, in English, Russian and Arabic, so elements are better found by class
   * and position than by translated text.
   */
  open(chart: ChartPage): Promise<unknown>
}

/**
 * Has to stand above the list, as does openIcons: the list reads these constants while the module
 * loads. The function declarations below it are hoisted and may follow. Indexes for `nth` start at
 * 0, so this is the second button.
 */
const openPalette = ({ page }: ChartPage) => page.locator('.full-toolbar .bar > button').nth(1).tap()

const openIcons = async (chart: ChartPage) => {
  await openPalette(chart)
  await chart.page.locator('.groups > button').last().tap()
  await chart.page.locator('.side-row > button').first().tap()
}

export const screens: readonly Screen[] = [
  { name: 'chart', open: async () => {} },
  {
    name: 'legend',
    open: async ({ page }) => {
      // The bars can be there before the code of the indicators, so this waits for a global that
      // this code provides.
      await page.waitForFunction(() => window.index_trend_ma)
      await page.evaluate(
        (types) => {
          const { webChartPanelArray, createIndicator, webChart_NewIndexType } = window
          // With `true`, the chart isn't saved with these indicators.
          for (const type of types) webChart_NewIndexType(createIndicator(type), webChartPanelArray[0], true)
        },
        [T.INDEX_TREND_MA, T.INDEX_EXTEND_GMMA, T.INDEX_SHOCK_MACD],
      )
      await page.locator('.legend .title').first().tap()
    },
  },
  { name: 'chart inside a page of the host', query: {}, open: async () => {} },
  {
    name: 'specification',
    query: {},
    // The empty query replaces the default one, so the page isn't in full screen. The entries that
    // use `.page-tabs` or `.quick-bar` depend on this, while `.full-toolbar` is used with the
    // default query.
    open: ({ page }) => page.locator('.page-tabs button').last().tap(),
  },
  ...[0, 1, 2, 3, 4].map((type) => ({
    name: `events ${type}`,
    open: (chart: ChartPage) => chart.openEventList(type),
  })),
  { name: 'periods', query: {}, open: ({ page }) => page.locator('.quick-bar .more').tap() },
  {
    name: 'new period',
    query: {},
    open: async ({ page }) => {
      await page.locator('.quick-bar .more').tap()
      await page.locator('.sheet-foot button').tap()
      await page.locator('.sheet .field input').fill('60')
    },
  },
  { name: 'drawing palette', open: openPalette },
  {
    name: 'drawing tools',
    open: async (chart) => {
      await openPalette(chart)
      await chart.page.locator('.groups > button').nth(5).tap()
    },
  },
  {
    name: 'drawing modes',
    open: async (chart) => {
      await openPalette(chart)
      // `count()` doesn't wait. Without this line, the loop below could find no buttons yet and
      // end at once.
      await chart.page.locator('.keys').waitFor()
      const modes = chart.page.locator('.keys button[aria-pressed="false"]')
      // The locator is evaluated anew in each round. A mode that was switched on no longer
      // matches, so `first()` moves on to the next one, and the loop ends when none is off.
      while (await modes.count()) await modes.first().locator('.icon').tap()
    },
  },
  {
    name: 'magnets',
    open: async (chart) => {
      await openPalette(chart)
      await chart.page.locator('.kinds').first().tap()
    },
  },
  { name: 'icons', open: openIcons },
  {
    name: 'own picture as an icon',
    open: async (chart) => {
      await openIcons(chart)
      await chart.page.locator('.sheet-action').tap()
    },
  },
  {
    name: 'active drawing tool',
    open: async (chart) => {
      await openPalette(chart)
      await chart.page.locator('.groups > button').nth(1).tap()
      const star = chart.page.locator('.side-row > .tap').nth(4)
      await star.tap()
      // Leaves the star pressed whatever its state was before: if the first tap has switched it
      // off, a second tap switches it on again.
      if ((await star.getAttribute('aria-pressed')) === 'false') await star.tap()
      await chart.page.locator('.side-row > button').first().tap()
    },
  },
  { name: 'selected drawing', open: (chart) => draw(chart, T.RECTANGLE, 2) },
  {
    name: 'locked drawing',
    open: async (chart) => {
      await draw(chart, T.VERTICAL_LINE, 1)
      await chart.page.locator('.edit-tools .tap').nth(2).tap()
      await chart.page.locator('.edit-tools .line-picker').first().tap()
    },
  },
  ...[
    { name: 'a retracement', tool: T.FIBONACCI_RETRACEMENT_LEVELS, tapCount: 2 },
    { name: 'a planned position', tool: T.LONG_POSITION, tapCount: 1 },
    { name: 'a note', tool: T.NOTE, tapCount: 1 },
    { name: 'a volume profile', tool: T.FIXED_RANGE_VOLUME_PROFILE, tapCount: 2 },
  ].map(({ name, tool, tapCount }) => ({
    name: `settings of ${name}`,
    open: (chart: ChartPage) => openDrawingSettings(chart, tool, tapCount),
  })),
  ...['points', 'periods'].map((name, i) => ({
    name: `drawing ${name}`,
    // The index is shifted by one to skip the first tab: "points" opens tab 1 and "periods" tab 2.
    // The names must stay in the order of the tabs.
    open: async (chart: ChartPage) => {
      await openDrawingSettings(chart, T.SLASH, 2)
      await chart.page
        .locator('.sheet .tabs > button')
        .nth(i + 1)
        .tap()
    },
  })),
  {
    name: 'colours',
    open: async (chart) => {
      await openDrawingSettings(chart, T.SLASH, 2)
      await chart.page.locator('.sheet .strip > button').first().tap()
    },
  },
  { name: 'indicators', open: openIndicators },
  {
    name: 'added indicators',
    open: async (chart) => {
      await addIndicator(chart, 'MACD')
      // addIndicator ends with the list closed, so it's opened again here. The group at index 0
      // then shows what was added.
      await openIndicators(chart)
      await chart.page.locator('.groups > button').nth(0).tap()
    },
  },
  {
    name: 'description of an indicator',
    open: async (chart) => {
      await openIndicators(chart)
      await chart.page.locator('.side-row > .tap').first().tap()
    },
  },
  ...['parameters', 'lines', 'levels', 'periods'].map((name, i) => ({
    name: `indicator ${name}`,
    // The position of a name in the array is the index of its tab, so "levels" opens tab 2.
    // Inserting a name shifts those after it.
    open: async (chart: ChartPage) => {
      await addIndicator(chart, 'MACD')
      await openIndicators(chart)
      await chart.page.locator('.groups > button').nth(0).tap()
      await chart.page.locator('.side-row > .tap').first().tap()
      await chart.page.locator('.tabs > button').nth(i).tap()
    },
  })),
  { name: 'more features', open: ({ page }) => page.locator('.full-toolbar .bar > button').last().tap() },
  { name: 'jump', open: (chart) => openFeature(chart, '.keys .key') },
  { name: 'time zone', open: (chart) => openFeature(chart, 'button.row', 2) },
  { name: 'settings', open: openSettings },
  { name: 'options of a setting', open: (chart) => openSettings(chart, 2) },
  { name: 'theme', open: (chart) => openSettings(chart, 6) },
  { name: 'templates', open: (chart) => openFeature(chart, '.grid .key', 3) },
  { name: 'share', open: (chart) => openFeature(chart, '.keys:not(.grid) .key', 3) },
  { name: 'saved charts', open: openSearch },
  {
    name: 'symbols',
    open: async (chart) => {
      await openSearch(chart)
      await chart.page.locator('.sheet .tabs > button').nth(2).tap()
      await chart.page.locator('.sheet input').fill('eu')
    },
  },
  { name: 'replay', open: openReplay },
  { name: 'replay speeds', open: (chart) => openReplay(chart, '.speed') },
  { name: 'replay times', open: (chart) => openReplay(chart, '.mode') },
  ...['save', 'history', 'settings'].map((name, i) => ({
    name: `replay ${name}`,
    // The position of a name is also the index of the menu option: "history" taps option 1. Option
    // 3 belongs to openTrainingList.
    open: async (chart: ChartPage) => {
      await openReplay(chart, '.more')
      await chart.page.locator('.option').nth(i).tap()
    },
  })),
  {
    name: 'replay statistics',
    open: async (chart) => {
      await openReplay(chart, '.more')
      await chart.page.locator('.option').nth(1).tap()
      await chart.page.locator('.sheet canvas').tap()
    },
  },
  { name: 'training events', open: openTrainingList },
  {
    name: 'training patterns',
    open: async (chart) => {
      await openTrainingList(chart)
      await chart.page.locator('.sheet .tabs > button').nth(1).tap()
      // The entries can arrive after the tab has changed, and the picture should contain them.
      await chart.page.locator('.sheet article').first().waitFor()
    },
  },
  { name: 'replay result', open: finishReplay },
  { name: 'exam result', open: finishExam },
  {
    name: 'ranking',
    open: async (chart) => {
      await finishExam(chart)
      await chart.page.locator('.sheet button.row').tap()
      await chart.page.locator('.sheet .rank').first().waitFor()
    },
  },
  { name: 'order form', open: (chart) => openReplayOrders(chart, 'Trade') },
  { name: 'no orders', open: (chart) => openReplayOrders(chart, 'Order') },
  { name: 'executed order', open: buyInReplay },
  { name: 'orders', open: openOrderDetails },
  {
    name: 'order history',
    open: async (chart) => {
      await openOrderDetails(chart, 1)
      const { page } = chart
      // Several sheets can be in the document at once. The last one was opened on top by the tap
      // on the close button.
      await chart.tapWhenReady(page.locator('.sheet').last().locator('.sheet-foot button'))
      await chart.tapWhenReady(page.locator('.van-dialog__confirm'))
      await page.locator('.sheet .tabs > button').last().tap()
    },
  },
  { name: 'modify an order', open: (chart) => openOrderDetails(chart, 0) },
  { name: 'close an order', open: (chart) => openOrderDetails(chart, 1) },
  {
    name: 'replay in a period without bars',
    open: async (chart) => {
      await chart.callScreen('toReplay')
      // The function is polled. While the replay isn't ready it returns false and changes nothing.
      // Once it is, it replaces the time ranges in the same call, so that the page can't change
      // the state in between.
      await chart.page.waitForFunction(() => {
        const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
        const { replay } = $pinia.state.value
        if (replay.replayState !== 1 || replay.kLineTimeRange.length === 0) return false
        // The range starts where the replay ends and lasts one day (86,400,000 ms). M15 thus has
        // no bars in the time of the replay, and choosing it afterwards leads to the screen.
        const [firstTime, lastTime] = [replay.endTime, replay.endTime + 86_400_000]
        replay.kLineTimeRange = [{ period: 'M15', firstTime, lastTime }]
        return true
      })
      await chart.choosePeriod('M15')
    },
  },
]

/**
 * Deletes all drawings, and draws a new one with taps in the upper half of the chart. The new drawing stays selected.
 */
async function draw({ page }: ChartPage, tool: number, tapCount: number): Promise<void> {
  await page.evaluate((type) => {
    const { webChart_SetCurrentToolType, webChart_DeleteDrawIndex, webChartPanelArray } = window
    webChart_DeleteDrawIndex(webChartPanelArray[0].name, 1)
    webChart_SetCurrentToolType(type)
  }, tool)
  // The taps place points once the page has taken over the tool, so they have to wait for it.
  await page.waitForFunction((type) => window._curDrawingToolType === type, tool)
  // The points go up and to the right: the first tap is at (80, 240), the second at (200, 180).
  // `tapCount` must match the number of points of the tool, otherwise the toolbar awaited below
  // doesn't appear.
  for (let i = 0; i < tapCount; i++) await page.touchscreen.tap(80 + i * 120, 240 - i * 60)
  await page.locator('.edit-tools').waitFor()
}

async function openDrawingSettings(chart: ChartPage, tool: number, tapCount: number): Promise<void> {
  await draw(chart, tool, tapCount)
  await chart.page.locator('.edit-tools .tap').first().tap()
  await chart.page.locator('.sheet-foot').waitFor()
}

/** Opens a replay and waits until it can start. Then taps a button of its toolbar if `control` is given. */
async function openReplay(chart: ChartPage, control?: string): Promise<void> {
  await chart.callScreen('toReplay')
  const { page } = chart
  // The replay loads its bars while the page is still loading code, which may take long.
  await page.locator('.replay-tool .now:enabled').waitFor({ timeout: 30_000 })
  if (control) await page.locator(`.replay-tool ${control}`).tap()
}

async function finishReplay(chart: ChartPage): Promise<void> {
  await openReplay(chart, '.now')
  // The button is found by exclusion: it's the first direct child of the toolbar with none of
  // these three classes. A new button placed before it would be tapped instead.
  await chart.tapWhenReady(chart.page.locator('.replay-tool > button:not(.now, .speed, .more)').first())
}

/**
 * Finishes an exam. The page only opens exams from the history of replays, so this function starts a
 * replay and changes its mode.
 */
async function finishExam(chart: ChartPage): Promise<void> {
  await openReplay(chart)
  // `Object()` returns its argument typed as any, which lets TypeScript accept the property
  // `__vue_app__` that Vue sets on the root element. `_s` is Pinia's internal map from ids to
  // stores. It's needed here because an action is called, whereas the other functions just change
  // state.
  await chart.page.evaluate(() => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    $pinia._s.get('replay').setReplayMode(2)
  })
  // Tapped after the mode has changed, so the replay starts as an exam. That's why openReplay is
  // called above without a control.
  await chart.page.locator('.replay-tool .now').tap()
  await chart.tapWhenReady(chart.page.locator('.replay-tool > button:not(.now, .speed, .more)').first())
}

async function openTrainingList(chart: ChartPage): Promise<void> {
  await openReplay(chart, '.more')
  await chart.page.locator('.option').nth(3).tap()
  await chart.page.locator('.sheet .categories').waitFor()
}

/**
 * Starts a replay with a balance and one entry in the order history. Then opens the order form or the list of orders.
 */
async function openReplayOrders(chart: ChartPage, buttonName: 'Trade' | 'Order'): Promise<void> {
  await chart.callScreen('toReplay')
  // Polled until the replay is ready and has a selling price. Until then nothing is modified. The
  // history, the balance and the new state are then set in one call, so the page doesn't render a
  // mixture of them.
  await chart.page.waitForFunction(() => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    const { order, replay } = $pinia.state.value
    if (replay.replayState !== 1 || !replay.currentPrice.sell) return false
    order.userHistoryOrderList = [{ orderId: '10000', orderType: 21, orderStatus: 9, profit: 100_000 }]
    Object.assign(replay.replayUserSetting, { balance: 100_000, netWorth: 100_000, remainMargin: 100_000 })
    replay.replayState = 3
    return true
  })
  await chart.page.locator(`.trading-btn .${buttonName === 'Trade' ? 'trade' : 'order'}`).tap()
}

async function buyInReplay(chart: ChartPage): Promise<void> {
  await openReplayOrders(chart, 'Trade')
  await chart.tapWhenReady(chart.page.locator('.sheet .submit'))
  // Callers continue from the confirmation, so the function returns when it's visible.
  await chart.page.locator('.sheet .done').waitFor()
}

/**
 * Buys in a replay, and opens the details of the order. Then taps the button with the index `buttonIndex` below them.
 */
async function openOrderDetails(chart: ChartPage, buttonIndex?: number): Promise<void> {
  await buyInReplay(chart)
  await chart.page.locator('.sheet').last().locator('.sheet-foot button').last().tap()
  // Playwright refuses to tap when a locator matches several elements, so this relies on the
  // purchase being the one order in the list.
  await chart.page.locator('.order-line').tap()
  // Compared with undefined because 0 is a valid index: "modify an order" passes it, and a plain
  // truth test would skip the tap.
  if (buttonIndex !== undefined) await chart.page.locator('.order-foot button').nth(buttonIndex).tap()
}

async function openIndicators({ page }: ChartPage): Promise<void> {
  await page.locator('.full-toolbar .bar > button').nth(2).tap()
  await page.locator('.side-row').first().waitFor()
}

async function addIndicator(chart: ChartPage, name: string): Promise<void> {
  await openIndicators(chart)
  // `hasText` matches a part of the text and ignores case. The name must fit a single button, or
  // the tap fails.
  await chart.page.locator('.side-row > button', { hasText: name }).tap()
  // Waits until the list is gone. Otherwise a following openIndicators could take the rows of the
  // closing list for those of the new one.
  await chart.page.locator('.side-row').first().waitFor({ state: 'detached' })
}

async function openSearch({ page }: ChartPage): Promise<void> {
  await page.locator('.full-toolbar .symbol').tap()
  // Waits for the fourth tab, so that the row of tabs is complete enough for "symbols" to tap the
  // one at index 2.
  await page.locator('.sheet .tabs > button').nth(3).waitFor()
}

/** Opens the menu with more features, and taps one of the elements that match `selector`. */
async function openFeature({ page }: ChartPage, selector: string, controlIndex = 0): Promise<void> {
  await page.locator('.full-toolbar .bar > button').last().tap()
  // `.sheet` is put in front of the selector as text. In a list with commas, it would restrict
  // just the first part.
  await page.locator(`.sheet ${selector}`).nth(controlIndex).tap()
}

async function openSettings(chart: ChartPage, rowIndex?: number): Promise<void> {
  await openFeature(chart, 'button.row', 3)
  // The menu below has elements that match `button.row` too, so the search is limited to the sheet
  // opened last. Row 6, for example, opens the themes.
  if (rowIndex !== undefined) await chart.page.locator('.sheet').last().locator('button.row').nth(rowIndex).tap()
}
