import type { Page } from 'playwright'
import { beforeEach, expect, test } from 'vitest'
import { chartAddress } from '../standin/host/address'
import { phone } from './browser'
import { takeTool } from './chartPage'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

let page: Page
let hand: Hand

setStage()
beforeEach(async () => {
  page = await browser.newPage(phone)
  await openChart()
  await page.waitForFunction(() => 'webchart_drawlTools_icon_model' in window)
  hand = await Hand.on(page)
  // The tips of a first visit are gone.
  await hand.tap({ x: 200, y: 300 })
})

/** In full screen, where a symbol's chart comes back as the user left it. */
async function openChart(): Promise<void> {
  await page.goto(chartAddress(standin.address, { more: { fullType: '1' } }))
  const stock = JSON.stringify(standin.control.stock({ symbolId: '5625', kline: 1 }))
  await page.evaluate((json) => Object(window).openChart(json), stock)
  await page.waitForFunction(() => {
    const { panelPointsMap, webChartPanelArray } = Object(window)
    return panelPointsMap[webChartPanelArray[0]?.name]?.length > 400
  })
}

const barCount = () =>
  page.evaluate(() => {
    const { panelPointsMap, webChartPanelArray } = Object(window)
    return panelPointsMap[webChartPanelArray[0]?.name]?.length
  })

const drawings = () =>
  page.evaluate(() =>
    Object(window)
      ._drawObjArray.filter(({ type }: { type: number }) => type < 200)
      .map(({ type, lock, points }: { type: number; lock: boolean; points: { t: number; yPrice: string }[] }) => ({
        type,
        lock,
        anchors: points.map(({ t, yPrice }) => `${t} ${yPrice}`),
      })),
  )

async function draw(tool: number, ...places: { x: number; y: number }[]): Promise<void> {
  await takeTool(page, tool)
  for (const place of places) await hand.tap(place)
}

/** What of a saved chart follows the view and the newest prices. */
const anyView = Object.fromEntries(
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

test('lines are copied and locked, stay where they are locked, and come back with the chart', async () => {
  await draw(6, { x: 200, y: 250 })
  await draw(9, { x: 60, y: 500 }, { x: 180, y: 400 })
  await page.evaluate(() => {
    const { _drawObjArray, webChart_CopyDrawObj } = Object(window)
    webChart_CopyDrawObj(_drawObjArray.at(-1)).lock = true
  })
  const drawn = await drawings()
  expect(drawn.map(({ type, lock }: { type: number; lock: boolean }) => [type, lock])).toEqual([
    [6, false],
    [9, false],
    [9, true],
  ])
  expect(drawn[2].anchors).not.toEqual(drawn[1].anchors)

  const copy = await page.evaluate(() => Object(window)._drawObjArray.at(-1).points[0])
  await hand.swipe([copy, { x: copy.x, y: copy.y + 80 }], 200)
  expect(await drawings()).toEqual(drawn)
  await openChart()
  expect(await drawings()).toEqual(drawn)
})

test('a text is written while the keyboard takes its part of the screen, and comes back with the chart', async () => {
  await draw(82, { x: 250, y: 700 })
  await page.setViewportSize({ width: 390, height: 500 })
  await page.keyboard.insertText('It has held twice. قناة صاعدة 📈')
  const field = page.locator('.edit-div-layer')
  const isInSight = async () => {
    const { x, y, width, height } = (await field.boundingBox())!
    return x + width < 390 && y + height < 500
  }
  await expect.poll(isInSight).toBe(true)
  await hand.tap({ x: 60, y: 60 })
  expect(await field.count()).toBe(0)
  await page.setViewportSize({ width: 390, height: 844 })
  await openChart()
  expect(await page.evaluate(() => Object(window)._drawObjArray.at(-1))).toMatchObject({
    type: 82,
    value: 'It has held twice. قناة صاعدة 📈',
  })
})

test('an emoji is put on the chart, and its picture comes back with the chart', async () => {
  await page.evaluate(() => Object(window).webchart_drawlTools_icon_model.selectIcon(1, 'emotes_flag_qideguo'))
  await hand.tap({ x: 100, y: 100 })
  const colour = () =>
    page.evaluate(() => {
      const { _drawObjArray, webChartPanelArray } = Object(window)
      const icon = _drawObjArray.find(({ draw_icon_key }: { draw_icon_key?: string }) => draw_icon_key)
      const [{ x, y }] = icon.points
      const { offscreenCanvas } = webChartPanelArray.find(({ name }: { name: string }) => name === icon.belong)
      const pixel = offscreenCanvas.getContext('2d').getImageData(x * devicePixelRatio, y * devicePixelRatio, 1, 1)
      return Array.from(pixel.data)
    })
  await expect.poll(colour).toEqual([237, 31, 36, 255])
  await openChart()
  await expect.poll(colour).toEqual([237, 31, 36, 255])
})

test('a damaged chart opens with what can be read of it, and is stored whole with the next change alone', async () => {
  const stored = () => page.evaluate(() => JSON.parse(localStorage.localChartList))
  await draw(6, { x: 200, y: 250 })
  await expect.poll(async () => (await stored())[0].drawList.length).toBe((await drawings()).length)
  const drawn = await drawings()
  const damage = { name: 'x', panel_type: 1, period: null, hItemFixed: 0.001, _themeOption: null }
  const list = await stored()
  const damaged = [
    { ...list[0], panelInfo: { ...list[0].panelInfo, ...damage }, drawList: [null, ...list[0].drawList] },
    { ...list[0], name: 'other', updateTime: 1, panelInfo: { stock: null }, drawList: 5 },
  ]
  await page.evaluate((charts) => localStorage.setItem('localChartList', JSON.stringify(charts)), damaged)
  await openChart()
  expect(await drawings()).toEqual(drawn)
  await hand.swipe(
    [
      { x: 100, y: 600 },
      { x: 300, y: 600 },
    ],
    200,
    200,
  )
  expect(await stored()).toEqual(damaged)

  await draw(6, { x: 200, y: 150 })
  await expect
    .poll(async () => (await stored())[0].panelInfo)
    .toEqual({
      ...list[0].panelInfo,
      ...anyView,
      changeTimes: expect.anything(),
    })
  expect((await stored())[1]).toEqual(damaged[1])

  await page.locator('.full-toolbar .symbol').tap()
  await page.locator('.sheet .found').getByText('Open', { exact: true }).last().tap()
  await expect.poll(drawings).toEqual([])
  await expect.poll(barCount).toBeGreaterThan(400)
})
