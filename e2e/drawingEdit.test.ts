/** Tests how users edit drawings: with the edit toolbar of the selected drawing, and in its settings. */
import { expect, test } from 'vitest'
import { call, signedInUser } from '../standin/testing'
import { users } from '../standin/users'
import { activateTool, ChartPage } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

declare const window: ChartWindow

setUpFixtures()

test('the user can recolour a retracement, apply a template to it, copy and delete it, and undo changes', async () => {
  const chart = await ChartPage.open(browser, standin, {
    query: { fullType: '1' },
    user: users[0],
    account: users[0].accounts[0],
  })
  const { page } = chart
  await chart.waitForBars()
  const touch = await TouchInput.create(page)
  // Returns one list of colours for each retracement. Cutting at seven characters drops the
  // opacity, so `#4caf5080` and `#4caf50ff` both count as `#4caf50`.
  const lineColours = () =>
    page.evaluate(() =>
      window._drawObjArray
        .filter(({ type }) => type === 23)
        .map((drawing) => drawing.lineList.map(({ lineColor }: { lineColor: string }) => lineColor.slice(0, 7))),
    ) as Promise<string[][]>
  // Takes back the latest step in the history of the first panel, without the undo button of the
  // page.
  const undo = () => page.evaluate(() => window.webchart_history_center.cancel(Object.keys(window.panelPointsMap)[0]))
  // Keeps the full colour with its last two digits, which hold the opacity.
  const firstLineColour = () =>
    page.evaluate(() => window._drawObjArray.find(({ type }) => type === 23)?.lineList[0].lineColor)
  await activateTool(page, 23)
  await touch.tap({ x: 80, y: 500 })
  await touch.tap({ x: 220, y: 320 })
  const toolbar = page.locator('.edit-tools')
  await toolbar.waitFor()
  const [originalColours] = await lineColours()

  await toolbar.getByRole('button', { name: 'Customize' }).first().tap()
  const opacityField = page.getByRole('textbox', { name: 'Transparency' })
  await opacityField.fill('50')
  await opacityField.blur()
  // Half of 255 is 127.5, rounded to 128, which is 80 in hexadecimal.
  await expect.poll(firstLineColour).toMatch(/80$/)
  // The lines of a retracement can differ in colour, so a change of opacity must leave each with
  // its own.
  expect(await lineColours()).toEqual([originalColours])
  await page.getByRole('button', { name: '#4caf50' }).tap()
  // The set shrinks to one entry only if all lines have taken the chosen colour.
  await expect.poll(async () => new Set((await lineColours())[0])).toEqual(new Set(['#4caf50']))
  await undo()
  await expect.poll(async () => (await lineColours())[0]).toEqual(originalColours)

  // Undo has deselected the drawing. Wait until the colour palette has closed, then select the drawing again.
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  // This point is halfway between the two taps that drew the retracement, (80, 500) and (220,
  // 320), so it lies on its trend line.
  await touch.tap({ x: 150, y: 410 })
  await toolbar.getByRole('button', { name: 'Settings' }).tap()
  // The template is saved while the trend line is still shown. The checkbox is cleared only
  // afterwards, so the template and the drawing differ, and applying the template has a visible
  // effect.
  await page.getByRole('button', { name: 'Save as Template' }).tap()
  await page.getByRole('button', { name: 'Done' }).tap()
  await page.getByText('Saved').waitFor()
  await page.getByRole('checkbox', { name: 'Trendline' }).tap()
  await page.getByRole('button', { name: 'Save', exact: true }).tap()
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  const showsTrend = () => page.evaluate(() => window._drawObjArray.find(({ type }) => type === 23)?.showTendency)
  expect(await showsTrend()).toBe(false)
  await toolbar.getByRole('button').first().tap()
  const template = page.getByText('Fibonacci Retracement Templates1')
  await template.tap()
  await expect.poll(showsTrend).toBe(true)
  await template.waitFor({ state: 'hidden' })
  // The history now ends with two steps, the saved settings and the template. The first undo takes
  // back the template and hides the trend line again, the second takes back the settings and shows
  // it.
  await undo()
  expect(await showsTrend(), 'as it was before the template').toBe(false)
  await undo()
  expect(await showsTrend(), 'as it was before its settings were saved').toBe(true)
  // Selects the drawing with a tap through the toast, which covers the drawing here.
  await touch.tap({ x: 150, y: 410 })

  // If the host closes the dialog that asks whether to replace a template, the user can still save another template.
  await toolbar.getByRole('button').first().tap()
  await page.getByText('Save as Template...').tap()
  // The keys go to whatever has the focus, so typing must wait for the text field.
  await page.locator('.sheet textarea:focus').waitFor()
  // The same name as that of the template saved above, which brings up the question whether to
  // replace it.
  await page.keyboard.type('Fibonacci Retracement Templates1')
  await page.getByRole('button', { name: 'Done' }).tap()
  await page.getByText(/already have a template/).waitFor()
  await chart.call('getHasDialog')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await toolbar.getByRole('button').first().tap()
  await page.getByText('Save as Template...').tap()
  // Nothing is typed this time, so the sheet is accepted with the name that it proposes.
  await page.getByRole('button', { name: 'Done' }).tap()
  await page.locator('.sheet').first().waitFor({ state: 'detached' })

  await toolbar.getByRole('button', { name: 'Clone' }).tap()
  await expect.poll(async () => (await lineColours()).length).toBe(2)
  await toolbar.getByRole('button', { name: 'Delete' }).tap()
  await expect.poll(async () => (await lineColours()).length).toBe(1)
})

/** Drawing tools, and the number of points that each needs. */
const toolsAndPointCounts = [
  [6, 1],
  [9, 2],
  [15, 3],
  [23, 2],
  [71, 2],
  [7, 1],
  [73, 3],
  [10, 2],
  [74, 2],
  [64, 2],
] as const

test('the user can draw where the edit toolbar of the previous drawing was', async () => {
  const chart = await ChartPage.open(browser, standin, { ...signedInUser, query: { fullType: '1' } })
  const { page } = chart
  await chart.waitForBars()
  const touch = await TouchInput.create(page)
  // Lists the drawings in the order in which they were made. Types from 200 up are left out of the
  // comparison.
  const drawnTypes = () =>
    page.evaluate(() => window._drawObjArray.map(({ type }) => type).filter((type) => type < 200))
  const toolbar = page.locator('.edit-tools')
  // No toolbar has been open before the first tool, so this is an assumed place for it. Its taps
  // are at (310, 170), (24, 173) and (150, 180).
  let toolbarBox = { x: 10, y: 150, width: 320, height: 46 }
  for (const [i, [tool, pointCount]] of toolsAndPointCounts.entries()) {
    await activateTool(page, tool)
    // While the previous toolbar is still there, a tap would press its buttons instead of placing
    // a point.
    await toolbar.waitFor({ state: 'detached' })
    // Taps where the toolbar was: near its end but not on the price axis, on its grip, and between them.
    const { x, y, width } = toolbarBox
    const points = [
      { x: Math.min(x + width - 20, 310), y: y + 20 },
      { x: x + 14, y: y + 23 },
      { x: x + 140, y: y + 30 },
    ]
    // A tool takes as many of the points as it needs, so a tool with one point is tried only near
    // the end of the toolbar.
    for (const point of points.slice(0, pointCount)) await touch.tap(point)
    // Comparing the whole list shows that the tool has added exactly one drawing, and that no tap
    // has removed or duplicated an earlier one.
    await expect.poll(drawnTypes).toEqual(toolsAndPointCounts.slice(0, i + 1).map(([type]) => type))
    await toolbar.waitFor()
    // After half of the tools, drags the toolbar down. The toolbars of the following drawings must open at that height.
    toolbarBox = (await toolbar.boundingBox())!
    const grip = { x: toolbarBox.x + 14, y: toolbarBox.y + 23 }
    if (i === 4) {
      // The drag begins on the grip, 14 pixels right of and 23 below the corner of the toolbar.
      // The box is measured again afterwards, because the next taps and the final check need the
      // new height.
      await touch.swipe([grip, { x: grip.x, y: grip.y + 220 }], 100, 50)
      toolbarBox = (await toolbar.boundingBox())!
    }
  }
  expect(toolbarBox.y).toBeGreaterThan(300)

  // Another device deletes all drawings, including the one with the open toolbar.
  const serverCharts = async () =>
    (await call(standin, signedInUser, 'GET /quotes/syncLine/getUserSyncInfo')).data.userSyncLineList
  // The record must already contain all drawings, or a later upload could follow the deletion
  // below. The list may still be empty at first, hence the optional access.
  await expect.poll(async () => (await serverCharts())[0]?.drawList.length).toBe(toolsAndPointCounts.length)
  const [record] = await serverCharts()
  // The time of the update is one more than that of the stored record, which makes the empty list
  // the newer state.
  await chart.emit('updateChart', { ...record, drawList: [], updateTime: record.updateTime + 1, sync: true })
  await toolbar.waitFor({ state: 'detached' })
})

test('the edit toolbar covers neither the handles nor the text of the selected drawing', async () => {
  const chart = await ChartPage.open(browser, standin, { query: { fullType: '1' } })
  const { page } = chart
  await chart.waitForBars()
  const touch = await TouchInput.create(page)
  const toolbar = page.locator('.edit-tools')
  /** Returns the number of handles and lines of text that are painted, and how many of them the toolbar covers. */
  const countPaintedPoints = () =>
    page.evaluate(async () => {
      // Waits for the next frame, because the toolbar gets its position only right before a frame is painted.
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
      // Collects the places to check from the drawing calls themselves. The two canvas methods are
      // replaced for one repaint, note the coordinates and then paint as usual.
      const points: [x: number, y: number][] = []
      const { prototype } = CanvasRenderingContext2D
      const { arc, fillText } = prototype
      prototype.arc = function (x, y, radius, ...angles) {
        // The handles are recognised by their radius, so a change of their size in the chart must
        // be repeated here.
        if (radius === 12.5) points.push([x, y])
        arc.call(this, x, y, radius, ...angles)
      }
      prototype.fillText = function (text, x, y) {
        // Matches the word typed into the text drawing below. The five pixels move the point from
        // the left edge of the text into its first letters.
        if (text.includes('support')) points.push([x + 5, y])
        fillText.call(this, text, x, y)
      }
      // The repaint has to happen within this call, because the next statement puts the original
      // methods back.
      window.webChart_refresh_now()
      Object.assign(prototype, { arc, fillText })
      // The noted coordinates are relative to the chart, whereas `elementFromPoint` expects those
      // of the viewport.
      const { left, top } = document.querySelector('#web-chart-container')!.getBoundingClientRect()
      const isCovered = ([x, y]: [number, number]) =>
        document.elementFromPoint(left + x, top + y)?.closest('.edit-tools')
      return { painted: points.length, covered: points.filter(isCovered).length }
    })
  // A text, a note, a rectangle and an emoji.
  for (const [tool, ...taps] of [
    [82, { x: 100, y: 150 }],
    [84, { x: 150, y: 240 }],
    [71, { x: 60, y: 230 }, { x: 300, y: 300 }],
    [92, { x: 150, y: 215 }],
  ] as const) {
    // An emoji needs a chosen icon besides the tool, so this selects the first icon of the first
    // group that has one.
    if (tool === 92) {
      await page.evaluate(() => {
        const icons = window.webchart_drawlTools_icon_model
        const groups: { list: { key: string }[] }[] = Object.values(icons._options.emotes.types)
        icons.selectIcon(1, groups.flatMap(({ list }) => list)[0].key)
      })
    } else await activateTool(page, tool)
    for (const point of taps) await touch.tap(point)
    if (tool === 82) {
      // Removing the focus ends the writing, as closing the keyboard on a phone does.
      const closeKeyboard = () => page.evaluate(() => (document.activeElement as HTMLElement).blur())
      const textField = page.locator('.edit-div-layer')
      await textField.waitFor()
      await closeKeyboard()
      await toolbar.waitFor()
      // Taps close to where the text was placed, at (100, 150), to open the same text for editing
      // a second time. The words are typed only then, after the toolbar has been open once.
      await touch.tap({ x: 102, y: 158 })
      await textField.waitFor()
      await page.keyboard.type('support at the low of March')
      await closeKeyboard()
    }
    await toolbar.waitFor()
    const { painted, ...otherCounts } = await countPaintedPoints()
    // Without any painted point, a count of zero covered points would prove nothing.
    expect(painted).toBeGreaterThan(0)
    expect(otherCounts).toEqual({ covered: 0 })
    // Undo removes the toolbar along with the drawing. If it stayed, the next round would take it
    // for the toolbar of the new drawing.
    await page.evaluate(() => window.webchart_history_center.cancel(Object.keys(window.panelPointsMap)[0]))
    await toolbar.waitFor({ state: 'detached' })
  }
})

test('the edit toolbar fits the screen, and covers neither the last price nor the vertical bar of favourite tools', async () => {
  const chart = await ChartPage.open(browser, standin, { query: { fullType: '1' } })
  const { page } = chart
  await chart.waitForBars()
  const touch = await TouchInput.create(page)
  const toolbar = page.locator('.edit-tools')
  // Zero means that the row of buttons fits without scrolling.
  const hiddenWidth = () =>
    toolbar.locator('.tools').evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)
  /** Returns the visible fraction of the button that fades out at the end of the row. */
  const visibleFraction = () =>
    toolbar.evaluate((element) => {
      const { left, top } = element.querySelector('.remove')!.getBoundingClientRect()
      // The visible part of the row ends where the fade begins, to the left of the remove button.
      // The fade is a pseudo-element without a box of its own, so its width comes from the
      // computed style.
      const end = left - Number.parseFloat(getComputedStyle(element.querySelector('.fade')!, '::before').width)
      const button = document.elementFromPoint(end - 1, top + 20)!.closest('button')!
      // If a button is 40 pixels wide and begins 18 pixels before the end, 18 / 40 = 0.45 of it is
      // visible.
      return (end - button.getBoundingClientRect().left) / button.offsetWidth
    })
  const lastPriceY = () =>
    page.evaluate(() => {
      const { webChartPanelArray, getYaxisValue } = window
      const [panel] = webChartPanelArray
      // Converts the latest close to a height within the panel, then adds the offset of the panel.
      return getYaxisValue(panel._newPrice_obj.c!, panel) + panel.y
    })
  await activateTool(page, 6)
  await touch.tap({ x: 150, y: 500 })
  await toolbar.waitFor()
  expect(await hiddenWidth()).toBe(0)
  // The user drags the toolbar over the last price. The next toolbar must not open there.
  const toolbarBox = (await toolbar.boundingBox())!
  const grip = { x: toolbarBox.x + 14, y: toolbarBox.y + 23 }
  await touch.swipe([grip, { x: grip.x, y: await lastPriceY() }], 100, 50)
  await activateTool(page, 9)
  await touch.tap({ x: 80, y: 500 })
  await touch.tap({ x: 220, y: 450 })
  await toolbar.waitFor()
  const { y, height } = (await toolbar.boundingBox())!
  // Measured again, because the price may have moved since the drag.
  const priceY = await lastPriceY()
  expect(priceY < y || priceY > y + height, `the price is at ${priceY}, the toolbar begins at ${y}`).toBe(true)

  // The toolbar of a trend line has more buttons than fit on a phone. On each phone, its row of buttons fades out in
  // the middle of a button, to show that the row continues.
  for (const width of [320, 360, 375, 390, 402, 412, 430]) {
    await page.setViewportSize({ width, height: 844 })
    // With one digit of precision, the fraction may differ from 0.45 by less than 0.05.
    await expect.poll(visibleFraction).toBeCloseTo(0.45, 1)
  }

  // In landscape, the whole toolbar fits.
  await page.setViewportSize({ width: 844, height: 390 })
  await expect.poll(hiddenWidth).toBe(0)
  await page.evaluate(() => {
    // Reaches the stores through the mounted Vue app, so the favourite tools can be set without
    // going through the settings. `Object` only loosens the type, as `__vue_app__` isn't declared
    // on elements.
    const { chart } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties.$pinia.state.value
    chart.collectDrawList = [6, 9, 71, 80, 84]
    chart.setting.showDrawTool = 2
  })
  const favouritesBar = page.locator('.holder.upright')
  // The bar of favourite tools appears beside the edit toolbar once its size has been measured.
  await favouritesBar.locator('.grip').tap({ trial: true })
  const { x, ...gripBox } = (await favouritesBar.locator('.grip').boundingBox())!
  // Drags the bar by its grip to the middle of the screen, 422 of 844 pixels across, near the top.
  await touch.swipe(
    [
      { x: x + 10, y: gripBox.y + 10 },
      { x: 422, y: 40 },
    ],
    200,
    50,
  )
  const areApart = async () => {
    const [a, b] = [(await toolbar.boundingBox())!, (await favouritesBar.boundingBox())!]
    // Two boxes are apart if one ends before the other begins, either horizontally or vertically.
    // A box from 10 to 310 and one from 320 to 360 are apart at any height.
    return a.x + a.width <= b.x || b.x + b.width <= a.x || a.y + a.height <= b.y || b.y + b.height <= a.y
  }
  await expect.poll(areApart).toBe(true)
})

test('a swipe over the edit toolbar, its menu or its settings doesn’t make the browser leave the page', async () => {
  const chart = await ChartPage.open(browser, standin, { query: { fullType: '1' } })
  const { page } = chart
  await chart.waitForBars()
  const touch = await TouchInput.create(page)
  const toolbar = page.locator('.edit-tools')
  const swipeBack = async (selector: string) => {
    // Wait until the sheet has stopped moving.
    await page.locator(selector).tap({ trial: true })
    const { x, y, height } = (await page.locator(selector).boundingBox())!
    const start = { x: x + 20, y: y + height / 2 }
    // A long swipe to the right from near the left edge, the gesture with which browsers go back a
    // page.
    await touch.swipe([start, { x: start.x + 330, y: start.y }], 200)
  }
  await activateTool(page, 9)
  await touch.tap({ x: 80, y: 500 })
  await touch.tap({ x: 220, y: 450 })
  await toolbar.waitFor()
  await swipeBack('.edit-tools .tools')
  await toolbar.getByRole('button').first().tap()
  await swipeBack('.menu')
  // This call from the host closes the menu, so that it doesn't cover the button for the settings.
  await chart.call('getHasDialog')
  await toolbar.getByRole('button', { name: 'Settings' }).tap()
  await swipeBack('.sheet-body')
  await page.locator('.sheet-head').getByRole('button').first().tap()
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  // The chart still shows its bars, so none of the three swipes has left the page.
  await chart.waitForBars()
})

test('the settings of a drawing close without saving when the host opens a symbol', async () => {
  const chart = await ChartPage.open(browser, standin, { query: { fullType: '1' } })
  const { page } = chart
  await chart.waitForBars()
  const touch = await TouchInput.create(page)
  const colour = () => page.evaluate(() => window._drawObjArray.find(({ type }) => type === 71)?.lineColor)
  await activateTool(page, 71)
  await touch.tap({ x: 80, y: 500 })
  await touch.tap({ x: 220, y: 320 })
  await page.locator('.edit-tools').getByRole('button', { name: 'Settings' }).tap()
  const originalColour = await colour()
  await page.locator('.sheet').getByRole('button', { name: 'Customize' }).first().tap()
  await page.getByRole('button', { name: '#f44336' }).tap()
  // The drawing takes the new colour while the settings are still open. This preview has to be
  // visible first, or its removal below would not be tested.
  await expect.poll(colour).toBe('#f44336ff')
  await chart.openSymbol('5625')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await expect.poll(colour).toBe(originalColour)
})

test('a template changes the display of a drawing that copies bars of the chart, and undo restores the previous display', async () => {
  const [copiedBars, closePrices] = [55, 3]
  const template = { name: 'Closes', type: copiedBars, content: JSON.stringify({ mode: closePrices }) }
  // The template is stored before the page opens, so it is there when the chart loads the user's
  // templates.
  await call(standin, signedInUser, 'POST /quotes/syncLine/postUserDrawTemplate', template)
  const chart = await ChartPage.open(browser, standin, { ...signedInUser, query: { fullType: '1' } })
  const { page } = chart
  await chart.waitForBars()
  const touch = await TouchInput.create(page)
  await activateTool(page, copiedBars)
  await touch.tap({ x: 60, y: 500 })
  await touch.tap({ x: 200, y: 500 })
  const shape = () =>
    page.evaluate(() => {
      // The callback runs in the page and can't see `copiedBars`, so the type is repeated as a
      // number.
      const { points, barsInfo } = window._drawObjArray.find(({ type }) => type === 55)!
      return {
        prices: points.map(({ yPrice }) => yPrice),
        areLines: barsInfo.every(({ yTopR, yBottomR }: Record<string, number>) => yTopR === yBottomR),
      }
    })
  const originalShape = await shape()
  await page.locator('.edit-tools').getByRole('button').first().tap()
  await page.getByText('Closes').tap()
  await expect.poll(shape).toMatchObject({ areLines: true })
  // The template changes the prices of the points as well as the form of the bars, so undo has to
  // restore both.
  expect((await shape()).prices).not.toEqual(originalShape.prices)
  await page.evaluate(() => {
    const { webchart_history_center, webChartPanelArray } = window
    webchart_history_center.cancel(webChartPanelArray[0].name)
  })
  await expect.poll(shape).toEqual(originalShape)
})
