/*
 * Checks that drawings, texts and emojis come back when a chart is opened again, and that damaged
 * entries in `localStorage` don't stop it from opening. Before each test, the hook opens a new
 * page with gold in full screen and replaces the shared `page` and `touch`, which the helpers use
 * directly. A test draws with `draw`, then usually calls `openChart` a second time and compares
 * what the page holds with what it held before.
 */
import type { Page } from 'playwright'
import { beforeEach, expect, test } from 'vitest'
import { chartAddress } from '../standin/host/address'
import { phoneOptions } from './browser'
import { activateTool } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

declare const window: ChartWindow

let page: Page
let touch: TouchInput

setUpFixtures()
beforeEach(async () => {
  page = await browser.newPage(phoneOptions)
  await openChart()
  // The emoji test calls this object without a wait of its own, so the hook has to wait until it
  // exists.
  await page.waitForFunction(() => window.webchart_drawlTools_icon_model)
  touch = await TouchInput.create(page)
  // Closes the tips that appear on the first visit.
  await touch.tap({ x: 200, y: 300 })
})

/** Opens gold in full screen, where the page restores the saved chart of a symbol. */
async function openChart(): Promise<void> {
  await page.goto(chartAddress(standin.address, { query: { fullType: '1' } }))
  // The stock is built in the test process and passed as an argument, because a function given to
  // `evaluate` runs in the page and can't see variables of this file.
  const stock = JSON.stringify(standin.control.stock({ symbolId: '5625', kline: 1 }))
  await page.evaluate((json) => window.openChart(json), stock)
  // Until the first panel exists, the lookup gives undefined, and `undefined > 400` is false, so
  // the wait goes on instead of failing.
  await page.waitForFunction(() => {
    const { panelPointsMap, webChartPanelArray } = window
    return panelPointsMap[webChartPanelArray[0]?.name]?.length > 400
  })
}

const barCount = () =>
  page.evaluate(() => {
    const { panelPointsMap, webChartPanelArray } = window
    return panelPointsMap[webChartPanelArray[0]?.name]?.length
  })

/**
 * Reduces each drawing to plain values that `toEqual` can compare. Anchors consist of `t` and
 * `yPrice` and leave out `x` and `y`, which serve as touch positions below and may differ after
 * reopening. Types from 200 upwards are left out.
 */
const drawings = () =>
  page.evaluate(() =>
    window._drawObjArray
      .filter(({ type }) => type < 200)
      .map(({ type, lock, points }) => ({
        type,
        lock,
        anchors: points.map(({ t, yPrice }) => `${t} ${yPrice}`),
      })),
  )

/**
 * Taps the points one after the other. The caller has to pass as many as the tool takes: the tests
 * give one to tools 6 and 82, and two to tool 9.
 */
async function draw(tool: number, ...points: { x: number; y: number }[]): Promise<void> {
  await activateTool(page, tool)
  for (const point of points) await touch.tap(point)
}

/** Expects any value in the fields of a saved chart that depend on the view and the newest prices. */
const anyViewFields = Object.fromEntries(
  [
    'stock',
    'vItemFixed',
    'first_element_idx',
    'last_element_idx',
    '_yCurBottomPixel',
    '_yCurBottomValue',
    '_yMaxPrice',
    '_yMinPrice',
  ].map((field) => [field, expect.anything()]),
)

test('copied and locked lines are restored with the chart, and a locked line can’t be moved', async () => {
  await draw(6, { x: 200, y: 250 })
  await draw(9, { x: 60, y: 500 }, { x: 180, y: 400 })
  // Only the returned copy is locked, so the list ends with an unlocked line of type 9 and a
  // locked one.
  await page.evaluate(() => {
    const { _drawObjArray, webChart_CopyDrawObj } = window
    webChart_CopyDrawObj(_drawObjArray.at(-1)!).lock = true
  })
  const initialDrawings = await drawings()
  expect(initialDrawings.map(({ type, lock }) => [type, lock])).toEqual([
    [6, false],
    [9, false],
    [9, true],
  ])
  // The copy must lie elsewhere than its original. Otherwise the swipe below, which starts on the
  // copy, would also touch the unlocked line.
  expect(initialDrawings[2].anchors).not.toEqual(initialDrawings[1].anchors)

  const copy = await page.evaluate(() => window._drawObjArray.at(-1)!.points[0])
  await touch.swipe([copy, { x: copy.x, y: copy.y + 80 }], 200)
  expect(await drawings()).toEqual(initialDrawings)
  await openChart()
  expect(await drawings()).toEqual(initialDrawings)
})

test('the text field stays visible above the keyboard, and its text is restored with the chart', async () => {
  await draw(82, { x: 250, y: 700 })
  // The lower viewport stands for an open keyboard. The text was placed at y 700, which is now
  // below the edge at 500, so the field has to move up.
  await page.setViewportSize({ width: 390, height: 500 })
  // `insertText` sends the text to the focused element, so this also needs the field to have the
  // focus without another tap.
  await page.keyboard.insertText('It has held twice. قناة صاعدة 📈')
  const field = page.locator('.edit-div-layer')
  const isVisible = async () => {
    const { x, y, width, height } = (await field.boundingBox())!
    return x + width < 390 && y + height < 500
  }
  await expect.poll(isVisible).toBe(true)
  await touch.tap({ x: 60, y: 60 })
  expect(await field.count()).toBe(0)
  await page.setViewportSize({ width: 390, height: 844 })
  await openChart()
  expect(await page.evaluate(() => window._drawObjArray.at(-1))).toMatchObject({
    type: 82,
    value: 'It has held twice. قناة صاعدة 📈',
  })
})

test('the text field shows the whole text, even if the phone enlarges texts', async () => {
  await page.evaluate(() => document.documentElement.style.setProperty('-webkit-text-size-adjust', '150%'))
  await draw(82, { x: 100, y: 300 })
  await page.keyboard.insertText('It has held twice since spring')
  // The height of the text that doesn't fit into the field. If the text takes 60 pixels and the
  // field shows 40, the result is 20.
  const hiddenHeight = () =>
    page.locator('.edit-div-layer').evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight)
  await expect.poll(hiddenHeight).toBe(0)
})

test('an emoji is painted again when its chart is restored', async () => {
  await page.evaluate(() => window.webchart_drawlTools_icon_model.selectIcon(1, 'emotes_flag_qideguo'))
  await touch.tap({ x: 100, y: 100 })
  const colour = () =>
    page.evaluate(() => {
      const { _drawObjArray, webChartPanelArray } = window
      const icon = _drawObjArray.find(({ draw_icon_key }) => draw_icon_key)!
      const [{ x, y }] = icon.points
      const { offscreenCanvas } = webChartPanelArray.find(({ name }) => name === icon.belong)!
      // The position of the icon is in CSS pixels, but `getImageData` counts canvas pixels. At a
      // ratio of 3, x 100 becomes column 300.
      const pixel = offscreenCanvas.getContext('2d')!.getImageData(x * devicePixelRatio, y * devicePixelRatio, 1, 1)
      return Array.from(pixel.data)
    })
  await expect.poll(colour).toEqual([237, 31, 36, 255])
  await openChart()
  await expect.poll(colour).toEqual([237, 31, 36, 255])
})

test('a damaged saved chart opens with its readable parts, and is repaired in the storage only with the next change', async () => {
  const storedCharts = () => page.evaluate(() => JSON.parse(localStorage.localChartList))
  await draw(6, { x: 200, y: 250 })
  // Waits until the new line has reached the storage. A copy taken earlier would lack it, and the
  // comparison after reopening would fail.
  await expect.poll(async () => (await storedCharts())[0].drawList.length).toBe((await drawings()).length)
  const initialDrawings = await drawings()
  const damagedFields = { name: 'x', panel_type: 1, period: null, hItemFixed: 0.001, _themeOption: null }
  const intactCharts = await storedCharts()
  const damagedCharts = [
    {
      ...intactCharts[0],
      panelInfo: { ...intactCharts[0].panelInfo, ...damagedFields },
      drawList: [null, ...intactCharts[0].drawList],
    },
    { ...intactCharts[0], name: 'other', updateTime: 1, panelInfo: { stock: null }, drawList: 5 },
  ]
  await page.evaluate((charts) => localStorage.setItem('localChartList', JSON.stringify(charts)), damagedCharts)
  await openChart()
  expect(await drawings()).toEqual(initialDrawings)
  await touch.swipe(
    [
      { x: 100, y: 600 },
      { x: 300, y: 600 },
    ],
    200,
    200,
  )
  // Neither opening the chart nor moving its view may write to the storage, so the damaged entries
  // are still there unchanged.
  expect(await storedCharts()).toEqual(damagedCharts)

  await draw(6, { x: 200, y: 150 })
  // Drawing a line does cause a write, and the damaged fields have their intact values again.
  // `expect.anything()` accepts every value except null and undefined, so the view fields must at
  // least be present.
  await expect
    .poll(async () => (await storedCharts())[0].panelInfo)
    .toEqual({
      ...intactCharts[0].panelInfo,
      ...anyViewFields,
      changeTimes: expect.anything(),
    })
  expect((await storedCharts())[1]).toEqual(damagedCharts[1])

  // Opens the other damaged chart from the list. Its `drawList` of 5 counts as no drawings, and
  // despite the null `stock` the chart gets its bars.
  await page.locator('.full-toolbar .symbol').tap()
  await page.locator('.sheet .found').getByText('Open', { exact: true }).last().tap()
  await expect.poll(drawings).toEqual([])
  await expect.poll(barCount).toBeGreaterThan(400)
})
