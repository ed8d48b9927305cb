/** Tests of drawing on the chart: the palette with its drawing tools, favourite tools, and undo and redo. */
import { beforeEach, expect, test } from 'vitest'
import { ChartPage } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

declare const window: ChartWindow

let chart: ChartPage
let touch: TouchInput

setUpFixtures()
// Each test gets a new page, and starts only when bars are loaded and touches can be sent.
beforeEach(async () => {
  chart = await ChartPage.open(browser, standin, { query: { fullType: '1' } })
  await chart.waitForBars()
  touch = await TouchInput.create(chart.page)
})

/**
 * These helpers are functions because `chart` is replaced before each test; a locator stored once
 * would belong to an old page.
 */
const button = (name: string) => chart.page.getByRole('button', { name, exact: true })
const status = () => chart.page.getByRole('status')
const editBar = () => chart.page.locator('.edit-tools')
/**
 * A drawing with status 4 is the selected one.
 */
const isAnySelected = () => chart.page.evaluate(() => window._drawObjArray.some(({ status }) => status === 4))
const activeTool = async () => (await chart.storeState<{ currentTool?: number }>('chart')).currentTool

/** Returns the type codes of the drawings on the chart, oldest first. */
const drawingTypes = (): Promise<number[]> =>
  chart.page.evaluate(() => {
    const { _drawObjArray } = window
    // Counts only codes below 200, such as 6, 9 or 70 in these tests. Drawings of other symbols
    // are included, which the test of deletion relies on.
    return _drawObjArray.map(({ type }) => type).filter((type) => type < 200)
  })

/**
 * Returns only when the tool is active, the status bar names it and the palette is gone. Otherwise
 * the next tap could hit the sheet instead of the chart.
 */
async function chooseTool(group: string, tool: string): Promise<void> {
  await button('Drawing').tap()
  await button(group).tap()
  await button(tool).tap()
  await expect.poll(activeTool).toBeDefined()
  await status().getByText(tool).waitFor()
  await waitUntilSheetCloses()
}
/**
 * The locator is evaluated again on each attempt, so with several sheets open this waits until
 * none is left.
 */
const waitUntilSheetCloses = () => chart.page.locator('.sheet').first().waitFor({ state: 'detached' })
const trendline = 9

test('two taps draw a line that can be undone and redone, and "Stay in Drawing Mode" keeps the tool active', async () => {
  await chooseTool('Lines', 'Trendline')
  await touch.tap({ x: 80, y: 300 })
  // The status bar counts the points set so far, out of the two that a trendline needs.
  await status().getByText('1 /2').waitFor()
  await touch.tap({ x: 220, y: 360 })
  await expect.poll(drawingTypes).toEqual([trendline])
  // Without "Stay in Drawing Mode", the tool ends by itself after the second point.
  expect(await activeTool()).toBeUndefined()
  await status().waitFor({ state: 'detached' })

  await touch.tap({ x: 300, y: 500 })
  await button('Undo').tap()
  await expect.poll(drawingTypes).toEqual([])
  // One tap on "Undo" removed the whole line and left nothing to undo, so both points together are
  // a single step.
  expect(await button('Undo').isDisabled()).toBe(true)
  await button('Redo').tap()
  await expect.poll(drawingTypes).toEqual([trendline])

  await button('Drawing').tap()
  await button('Stay in Drawing Mode').tap()
  // The palette opens with the lines still showing, so the group isn't chosen again.
  await button('Trendline').tap()
  await status().getByText('0 /2').waitFor()
  await waitUntilSheetCloses()
  // Draws two lines with four taps, from y 420 to 440 and from 470 to 490, without choosing the
  // tool again.
  for (const y of [420, 470]) {
    await touch.tap({ x: 80, y })
    await touch.tap({ x: 220, y: y + 20 })
  }
  await expect.poll(drawingTypes).toEqual([trendline, trendline, trendline])
  // The counter is back at 0 and waits for another line, so the tool has to be ended with
  // "Cancel".
  await status().getByText('0 /2').waitFor()
  await status().getByRole('button', { name: 'Cancel' }).tap()
  await status().waitFor({ state: 'detached' })
  expect(await activeTool()).toBeUndefined()
})

test('the "Done" button completes a polyline, or discards it if it has only one point', async () => {
  const tapDone = () => status().getByRole('button', { name: 'Done' }).tap()
  const corners = [
    { x: 80, y: 300 },
    { x: 200, y: 340 },
    { x: 120, y: 420 },
  ]
  await chooseTool('Shapes', 'Polyline')
  await touch.tap(corners[0])
  await tapDone()
  await status().waitFor({ state: 'detached' })
  expect(await drawingTypes()).toEqual([])

  // "Done" has ended the tool, even though nothing was drawn, so it is chosen again.
  await chooseTool('Shapes', 'Polyline')
  for (const corner of corners) await touch.tap(corner)
  await tapDone()
  await expect.poll(drawingTypes).toEqual([70])
  const points = await chart.page.evaluate(() => window._drawObjArray.find(({ type }) => type === 70)?.points.length)
  // Three taps must give exactly three points: "Done" adds none of its own.
  expect(points).toBe(corners.length)
  await editBar().waitFor()

  // The highlighter stays active after a stroke, so the edit toolbar doesn't appear. A tap on "Cancel" deactivates the
  // highlighter, and leaves no drawing selected.
  await chooseTool('Brush', 'Highlighter')
  await touch.swipe(corners, 100)
  await expect.poll(drawingTypes).toEqual([70, 81])
  expect(await editBar().count()).toBe(0)
  await status().getByRole('button', { name: 'Cancel' }).tap()
  await button('Undo').waitFor()
  expect(await isAnySelected()).toBe(false)
})

test('when the host ends full screen, the palette closes and an unfinished line is discarded', async () => {
  const { page } = chart
  const setFullScreen = (fullType: number) => chart.call('chartFullScreen', JSON.stringify({ fullType }))
  const stayButton = button('Stay in Drawing Mode')
  await button('Drawing').tap()
  await stayButton.tap()
  await button('Trendline').tap()
  await waitUntilSheetCloses()
  // Sets one of the two points, so the line is unfinished when full screen ends.
  await touch.tap({ x: 80, y: 300 })
  await setFullScreen(0)
  await status().waitFor({ state: 'detached' })
  // Makes the page taller than the screen, so that it can scroll. If the tool were still active,
  // the swipe below would go to the chart and not scroll the page.
  await page.evaluate(() => document.body.style.setProperty('padding-bottom', '600px'))
  const { y } = (await page.locator('#web-chart-container').boundingBox())!
  // The finger moves up by 150 px, from inside the chart to its upper edge, which scrolls the page
  // down.
  const swipePoints = [
    { x: 150, y: y + 150 },
    { x: 160, y },
  ]
  await touch.swipe(swipePoints, 200)
  await expect.poll(() => page.evaluate(() => window.scrollY)).toBeGreaterThan(50)
  expect([await drawingTypes(), await activeTool()]).toEqual([[], undefined])

  await setFullScreen(1)
  await button('Drawing').tap()
  // The end of full screen stopped the tool, but the setting itself is kept.
  expect(await stayButton.getAttribute('aria-pressed')).toBe('true')
  await button('Trendline').waitFor()
  await setFullScreen(0)
  await waitUntilSheetCloses()
})

/** Expects the two movable bars (favourite tools and edit toolbar) inside the chart, and without overlap. */
const expectBarsApart = () =>
  expect
    .poll(() =>
      chart.page.evaluate(() => {
        const boxesOf = (selector: string) =>
          [...document.querySelectorAll(selector)].map((element) => element.getBoundingClientRect())
        const [{ bottom, right }] = boxesOf('#web-chart-container')
        // Needs both bars on the page. With fewer, reading a box of `undefined` throws, and the
        // poll tries again.
        const [a, b] = boxesOf('.holder')
        const isInside = [a, b].every(
          (bar) => bar.top >= 0 && bar.left >= 0 && bar.bottom <= bottom && bar.right <= right,
        )
        // Two boxes are apart if one ends where the other begins, or earlier, in at least one
        // direction. Edges that touch are allowed: a bar with its bottom at 100 and one with its
        // top at 100 don't overlap.
        return isInside && (a.bottom <= b.top || b.bottom <= a.top || a.right <= b.left || b.right <= a.left)
      }),
    )
    .toBe(true)

test('a favourite tool gets a button on the chart, also after a reload', async () => {
  await button('Drawing').tap()
  await button('Shapes').tap()
  const circle = chart.page.locator('.side-row').filter({ hasText: 'Circle' })
  await circle.getByRole('button', { name: 'Favorites' }).tap()
  await button('Close').last().tap()
  const favourite = () => chart.page.locator('.holder').getByRole('button', { name: 'Circle' })
  // The first tap activates the tool, and the second one deactivates it.
  await favourite().tap()
  await status().getByText('Circle').waitFor()
  await favourite().tap()
  expect(await activeTool()).toBeUndefined()

  await chooseTool('Lines', 'Cross Line')
  await touch.tap({ x: 150, y: 500 })
  await editBar().waitFor()
  await expectBarsApart()
  // Drags the edit toolbar to the height of the favourite button, where the two bars could
  // collide.
  const grip = (await editBar().locator('.grip').boundingBox())!
  const { y } = (await favourite().boundingBox())!
  await touch.swipe(
    [
      { x: grip.x + 10, y: grip.y + 20 },
      { x: grip.x + 10, y: y + 20 },
    ],
    100,
    50,
  )
  await expectBarsApart()
  // Turns the screen to landscape and back. With a height of only 390, positions from the portrait
  // view may lie outside the chart.
  await chart.page.setViewportSize({ width: 844, height: 390 })
  await expectBarsApart()
  await chart.page.setViewportSize({ width: 390, height: 844 })

  await chart.page.reload()
  await chart.openSymbol('5625')
  await favourite().waitFor()
})

test('the palette can lock, hide and delete all drawings, and a new drawing unlocks and shows them again', async () => {
  const panelState = () =>
    chart.page.evaluate(() => {
      const { draw_edit_lock, hide_type } = window.webChartPanelArray[0]
      return [draw_edit_lock, hide_type]
    })
  const draw = async (y: number) => {
    await chooseTool('Lines', 'Horizontal Line')
    await touch.tap({ x: 150, y })
  }
  await draw(300)
  await expect.poll(drawingTypes).toEqual([6])
  await button('Drawing').tap()
  await button('Lock All').tap()
  await button('Show').first().tap()
  // The first value is the lock and the second one tells what is hidden. After a new drawing they
  // are back at false and 0.
  expect(await panelState()).toEqual([true, 4])
  await button('Close').last().tap()
  await draw(400)
  await expect.poll(drawingTypes).toEqual([6, 6])
  expect(await panelState()).toEqual([false, 0])

  // The chart also has a drawing of another symbol, which is neither visible nor counted.
  await chart.page.evaluate(() => {
    const { _drawObjArray, webChart_CopyDrawObj } = window
    webChart_CopyDrawObj(_drawObjArray.at(-1)!).symbolId = '5601'
  })
  await button('Drawing').tap()
  // Searches only in the sheet, because the edit toolbar of the selected drawing also has a "Delete" button.
  await chart.page.locator('.sheet').getByRole('button', { name: 'Delete' }).tap()
  // The array holds three drawings now, but the palette offers to remove 2, those of the current
  // symbol. The copy for the other symbol is the one that remains.
  await button('Remove 2 drawings').tap()
  await button('Delete').last().tap()
  await expect.poll(drawingTypes).toEqual([6])
  await button('Close').last().tap()
  await button('Undo').tap()
  // One undo brings back both deleted drawings together.
  await expect.poll(drawingTypes).toEqual([6, 6, 6])
  await button('Redo').tap()
  await expect.poll(drawingTypes).toEqual([6])
})

test('an emoji is placed with a tap on the chart, while a picture from the phone appears without a tap', async () => {
  await button('Drawing').tap()
  await button('Icons').tap()
  await chart.page.locator('.side-row > button').first().tap()
  await chart.page.locator('.pictures > button').nth(3).tap()
  await waitUntilSheetCloses()
  await touch.tap({ x: 150, y: 350 })
  await expect.poll(drawingTypes).toEqual([92])

  await touch.tap({ x: 300, y: 600 })
  await button('Drawing').tap()
  await chart.page.locator('.side-row > button').first().tap()
  await button('Recent').waitFor()
  await button('Image').tap()
  // The same PNG bytes are offered twice. They are refused as `note.gif` and accepted as
  // `note.png`, so the declared name or type decides, not the content.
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
  // The tap waits until the button is enabled, which happens once a valid picture is chosen.
  await done.tap()
  await expect.poll(drawingTypes).toEqual([92, 91])
  await editBar().waitFor()
})
