/** A trader draws on the chart: the palette, the favourites, the drawing manager, undo and redo. */
import { beforeEach, expect, test } from 'vitest'
import { ChartPage } from './chartPage'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

let chart: ChartPage
let hand: Hand

setStage()
beforeEach(async () => {
  chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  await chart.hasBars()
  hand = await Hand.on(chart.page)
})

const button = (name: string) => chart.page.getByRole('button', { name, exact: true })
const status = () => chart.page.getByRole('status')
const editBar = () => chart.page.locator('.edit-tools')
const isAnySelected = () =>
  chart.page.evaluate(() => Object(window)._drawObjArray.some(({ status }: { status: number }) => status === 4))
const toolInHand = async () => (await chart.store<{ currentTool?: number }>('chart')).currentTool

/** The codes of the drawings on the chart, in the order of their making. */
const drawings = (): Promise<number[]> =>
  chart.page.evaluate(() => {
    const { _drawObjArray } = Object(window)
    return _drawObjArray.map(({ type }: { type: number }) => type).filter((type: number) => type < 200)
  })

async function chooseTool(group: string, tool: string): Promise<void> {
  await button('Drawing').tap()
  await button(group).tap()
  await button(tool).tap()
  await expect.poll(toolInHand).toBeDefined()
  await status().getByText(tool).waitFor()
  await sheetIsDown()
}
const sheetIsDown = () => chart.page.locator('.sheet').first().waitFor({ state: 'detached' })
const trendline = 9

test('a line is drawn with two taps, undone and redone; with "Stay in Drawing Mode" the next one follows at once', async () => {
  await chooseTool('Lines', 'Trendline')
  await hand.tap({ x: 80, y: 300 })
  await status().getByText('1 /2').waitFor()
  await hand.tap({ x: 220, y: 360 })
  await expect.poll(drawings).toEqual([trendline])
  expect(await toolInHand()).toBeUndefined()
  await status().waitFor({ state: 'detached' })

  await hand.tap({ x: 300, y: 500 })
  await button('Undo').tap()
  await expect.poll(drawings).toEqual([])
  expect(await button('Undo').isDisabled()).toBe(true)
  await button('Redo').tap()
  await expect.poll(drawings).toEqual([trendline])

  await button('Drawing').tap()
  await button('Stay in Drawing Mode').tap()
  await button('Trendline').tap()
  await status().getByText('0 /2').waitFor()
  await sheetIsDown()
  for (const y of [420, 470]) {
    await hand.tap({ x: 80, y })
    await hand.tap({ x: 220, y: y + 20 })
  }
  await expect.poll(drawings).toEqual([trendline, trendline, trendline])
  await status().getByText('0 /2').waitFor()
  await status().getByRole('button', { name: 'Cancel' }).tap()
  await status().waitFor({ state: 'detached' })
  expect(await toolInHand()).toBeUndefined()
})

test('a drawing of any number of points ends with the tick; a single point leaves nothing', async () => {
  const tick = () => status().getByRole('button', { name: 'Done' }).tap()
  const corners = [
    { x: 80, y: 300 },
    { x: 200, y: 340 },
    { x: 120, y: 420 },
  ]
  await chooseTool('Shapes', 'Polyline')
  await hand.tap(corners[0])
  await tick()
  await status().waitFor({ state: 'detached' })
  expect(await drawings()).toEqual([])

  await chooseTool('Shapes', 'Polyline')
  for (const corner of corners) await hand.tap(corner)
  await tick()
  await expect.poll(drawings).toEqual([70])
  const points = await chart.page.evaluate(
    () => Object(window)._drawObjArray.find(({ type }: { type: number }) => type === 70).points.length,
  )
  expect(points).toBe(corners.length)
  await editBar().waitFor()

  // A pen stays in the hand: its strokes get no bar, and putting it away leaves nothing selected.
  await chooseTool('Brush', 'Highlighter')
  await hand.swipe(corners, 100)
  await expect.poll(drawings).toEqual([70, 81])
  expect(await editBar().count()).toBe(0)
  await status().getByRole('button', { name: 'Cancel' }).tap()
  await button('Undo').waitFor()
  expect(await isAnySelected()).toBe(false)
})

test('once the host shows the chart small, a thumb scrolls the page and ends no line that was half drawn, and the palette closes', async () => {
  const { page } = chart
  const show = (fullType: number) => chart.call('chartFullScreen', JSON.stringify({ fullType }))
  const mode = button('Stay in Drawing Mode')
  await button('Drawing').tap()
  await mode.tap()
  await button('Trendline').tap()
  await sheetIsDown()
  await hand.tap({ x: 80, y: 300 })
  await show(0)
  await status().waitFor({ state: 'detached' })
  await page.evaluate(() => document.body.style.setProperty('padding-bottom', '600px'))
  const { y } = (await page.locator('#web-chart-container').boundingBox())!
  const thumb = [
    { x: 150, y: y + 150 },
    { x: 160, y },
  ]
  await hand.swipe(thumb, 200)
  await expect.poll(() => page.evaluate(() => window.scrollY)).toBeGreaterThan(50)
  expect([await drawings(), await toolInHand()]).toEqual([[], undefined])

  await show(1)
  await button('Drawing').tap()
  expect(await mode.getAttribute('aria-pressed')).toBe('true')
  await button('Trendline').waitFor()
  await show(0)
  await sheetIsDown()
})

/** The bars that the user moves lie inside the chart, and not over each other. */
const areApart = () =>
  expect
    .poll(() =>
      chart.page.evaluate(() => {
        const place = (selector: string) =>
          [...document.querySelectorAll(selector)].map((element) => element.getBoundingClientRect())
        const [{ bottom, right }] = place('#web-chart-container')
        const [a, b] = place('.holder')
        const isInside = [a, b].every(
          (bar) => bar.top >= 0 && bar.left >= 0 && bar.bottom <= bottom && bar.right <= right,
        )
        return isInside && (a.bottom <= b.top || b.bottom <= a.top || a.right <= b.left || b.right <= a.left)
      }),
    )
    .toBe(true)

test('a starred tool stands over the chart at once, is drawn with from there, and is still there after a reload', async () => {
  await button('Drawing').tap()
  await button('Shapes').tap()
  const circle = chart.page.locator('.side-row').filter({ hasText: 'Circle' })
  await circle.getByRole('button', { name: 'Favorites' }).tap()
  await button('Close').last().tap()
  const favourite = () => chart.page.locator('.holder').getByRole('button', { name: 'Circle' })
  await favourite().tap()
  await status().getByText('Circle').waitFor()
  await favourite().tap()
  expect(await toolInHand()).toBeUndefined()

  await chooseTool('Lines', 'Cross Line')
  await hand.tap({ x: 150, y: 500 })
  await editBar().waitFor()
  await areApart()
  const grip = (await editBar().locator('.grip').boundingBox())!
  const { y } = (await favourite().boundingBox())!
  await hand.swipe(
    [
      { x: grip.x + 10, y: grip.y + 20 },
      { x: grip.x + 10, y: y + 20 },
    ],
    100,
    50,
  )
  await areApart()
  await chart.page.setViewportSize({ width: 844, height: 390 })
  await areApart()
  await chart.page.setViewportSize({ width: 390, height: 844 })

  await chart.page.reload()
  await chart.openSymbol('5625')
  await favourite().waitFor()
})

test('all drawings are locked, hidden, freed by the next one, and removed after a question', async () => {
  const panel = () =>
    chart.page.evaluate(() => {
      const { draw_edit_lock, hide_type } = Object(window).webChartPanelArray[0]
      return [draw_edit_lock, hide_type]
    })
  const draw = async (y: number) => {
    await chooseTool('Lines', 'Horizontal Line')
    await hand.tap({ x: 150, y })
  }
  await draw(300)
  await expect.poll(drawings).toEqual([6])
  await button('Drawing').tap()
  await button('Lock All').tap()
  await button('Show').first().tap()
  expect(await panel()).toEqual([true, 4])
  await button('Close').last().tap()
  await draw(400)
  await expect.poll(drawings).toEqual([6, 6])
  expect(await panel()).toEqual([false, 0])

  // What was drawn on another symbol lies on this chart, too, and neither shows nor counts.
  await chart.page.evaluate(() => {
    const { _drawObjArray, webChart_CopyDrawObj } = Object(window)
    webChart_CopyDrawObj(_drawObjArray.at(-1)).symbolId = '5601'
  })
  await button('Drawing').tap()
  // A selected drawing has a button of this name in its own bar.
  await chart.page.locator('.sheet').getByRole('button', { name: 'Delete' }).tap()
  await button('Remove 2 drawings').tap()
  await button('Delete').last().tap()
  await expect.poll(drawings).toEqual([6])
  await button('Close').last().tap()
  await button('Undo').tap()
  await expect.poll(drawings).toEqual([6, 6, 6])
  await button('Redo').tap()
  await expect.poll(drawings).toEqual([6])
})

test('an emoji goes where the next touch is, and a picture from the phone into the middle', async () => {
  await button('Drawing').tap()
  await button('Icons').tap()
  await chart.page.locator('.side-row > button').first().tap()
  await chart.page.locator('.pictures > button').nth(3).tap()
  await sheetIsDown()
  await hand.tap({ x: 150, y: 350 })
  await expect.poll(drawings).toEqual([92])

  await hand.tap({ x: 300, y: 600 })
  await button('Drawing').tap()
  await chart.page.locator('.side-row > button').first().tap()
  await button('Recent').waitFor()
  await button('Image').tap()
  const picture = await chart.page.screenshot({ clip: { x: 0, y: 0, width: 100, height: 50 } })
  const done = button('Done')
  expect(await done.isDisabled()).toBe(true)
  await chart.page
    .locator('input[type=file]')
    .setInputFiles({ name: 'note.gif', mimeType: 'image/gif', buffer: picture })
  await chart.page.getByText('Invalid image format').waitFor()
  await chart.page
    .locator('input[type=file]')
    .setInputFiles({ name: 'note.png', mimeType: 'image/png', buffer: picture })
  await done.tap()
  await expect.poll(drawings).toEqual([92, 91])
  await editBar().waitFor()
})
