/** Tests how the legend over the chart reacts to touches and to the size of the screen. */
import { beforeEach, expect, test } from 'vitest'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { activateTool, ChartPage } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

declare const window: ChartWindow & { taps: string[] }

let chart: ChartPage
let touch: TouchInput

setUpFixtures()
beforeEach(async () => {
  chart = await ChartPage.open(browser, standin, { query: { fullType: '1' } })
  touch = await TouchInput.create(chart.page)
  await chart.waitForBars(400)
  await chart.addIndicators(T.INDEX_TREND_MA, T.INDEX_TREND_BOLLINGER, T.INDEX_SHOCK_MACD, T.INDEX_SHOCK_RSI)
  // The rows appear with a delay, so each test starts only when all four are there: two in the
  // main panel, and MACD and RSI in panels of their own.
  await expect.poll(legendTitles).toEqual(allTitles)
})

const allTitles = ['MA', 'Bollinger', 'MACD', 'RSI']
/**
 * Cuts off the parameters, so a title that starts with “MA(” becomes “MA”. A title without a
 * bracket stays whole.
 */
const legendTitles = async () =>
  (await chart.page.locator('.legend .item .title').allTextContents()).map((title) => title.split('(')[0])
const titleElement = (name: string) => chart.page.locator('.legend .title', { hasText: name })
/**
 * Passes the name of the main panel even when the undone change was in a sub-panel. The removal of
 * MACD below is undone this way too.
 */
const undo = () =>
  chart.page.evaluate(() => {
    const { webchart_history_center, webChartPanelArray } = window
    webchart_history_center.cancel(webChartPanelArray[0].name)
  })

test('a tap on a tip closes the tip, and doesn’t reach what is under it', async () => {
  const tip = chart.page.locator('.bubble', { hasText: 'indicator name' })
  // The tip appears a few seconds after the start, when the tip of the toolbar has disappeared.
  await tip.waitFor()
  await chart.page.evaluate(() => {
    window.taps = []
    // Listens in the capture phase, so it records a click before the handlers of the elements
    // inside the document run, even if one of them stops the event. A click outside tips and
    // buttons is recorded as an empty string.
    document.addEventListener(
      'click',
      ({ target }) => window.taps.push((target as Element).closest('.bubble, button')?.className ?? ''),
      true,
    )
  })
  // This point near the lower edge of the Bollinger title lies under the tip. Exactly one recorded
  // click, on the bubble, shows that the title got none.
  const { x, y, height } = (await titleElement('Bollinger').boundingBox())!
  await touch.tap({ x: x + 20, y: y + height - 2 })
  await expect.poll(() => chart.page.evaluate(() => window.taps)).toEqual(['bubble'])
  await tip.waitFor({ state: 'detached' })
})

test('a tap on a legend row selects its indicator, and the cross in the row removes the indicator', async () => {
  // The bracket is needed, because “MA” alone would also match the title of MACD.
  await titleElement('MA(').tap()
  // The locator is evaluated anew at each tap, so the same constant later finds the cross in the
  // row of MACD.
  const removeButton = chart.page.locator('.legend .item > .tap').last()
  await removeButton.tap()
  await expect.poll(legendTitles).toEqual(['Bollinger', 'MACD', 'RSI'])
  await undo()
  // The restored MA comes after Bollinger, no longer before it, but still before the rows of the
  // sub-panels.
  await expect.poll(legendTitles).toEqual(['Bollinger', 'MA', 'MACD', 'RSI'])

  // An indicator in a sub-panel is removed together with the panel.
  await titleElement('MACD').tap()
  await removeButton.tap()
  await expect.poll(legendTitles).toEqual(['Bollinger', 'MA', 'RSI'])
  // Three panels have two borders between them. Without the panel of MACD, one is left.
  expect(await chart.page.locator('.legend .border').count()).toBe(1)
  await undo()
  await expect.poll(legendTitles).toEqual(['Bollinger', 'MA', 'MACD', 'RSI'])
})

test('taps beside the buttons of a legend row don’t remove the indicator', async () => {
  await titleElement('Bollinger').tap()
  const { x, y, width, height } = (await chart.page.locator('.legend .item > .tap').last().boundingBox())!
  // The two taps land 3 pixels below and 3 pixels to the right of the cross.
  await touch.tap({ x: x + width / 2, y: y + height + 3 })
  await touch.tap({ x: x + width + 3, y: y + height / 2 })
  expect(await legendTitles()).toEqual(allTitles)
})

test('in landscape, the legend stays in its panel and can be unfolded, and the “Portrait” button covers no candle', async () => {
  const { page } = chart
  await touch.tap({ x: 200, y: 450 })
  await chart.addIndicators(T.INDEX_TREND_ENVELOPES)
  await page.getByRole('button', { name: 'Landscape' }).tap()
  // The button can't turn the test browser, so the test sets the size of a turned phone itself.
  await page.setViewportSize({ width: 568, height: 320 })
  // The last entry is the text beside the arrow: the number of hidden rows of the main panel, or
  // an empty string when the legend is unfolded.
  const visibleTitlesAndFold = async () => {
    const titles = await page.locator('.legend .item .title:visible').allTextContents()
    return [...titles.map((text) => text.split('(')[0]), await page.locator('.legend .fold').innerText()]
  }
  const foldedTitles = ['MA', 'Bollinger', 'MACD', 'RSI', '1']
  const mainPanelTitles = ['MA', 'Bollinger', 'Envelopes']
  await expect.poll(visibleTitlesAndFold).toEqual(foldedTitles)
  // Each tap leads to the next of three states. Folded, only Envelopes is hidden, hence “1”.
  // Unfolded, the main panel shows its three rows and the sub-panels show none. Then no title is
  // visible, and “3” counts the rows of the main panel.
  for (const expected of [[...mainPanelTitles, ''], ['3'], foldedTitles]) {
    await chart.tapWhenReady(page.locator('.legend .fold'))
    await expect.poll(visibleTitlesAndFold).toEqual(expected)
  }

  // The legend stays unfolded after a drawing, until an indicator is added.
  await page.locator('.legend .fold').tap()
  await activateTool(page, T.HORIZONTAL_LINE)
  await touch.tap({ x: 250, y: 140 })
  await expect.poll(visibleTitlesAndFold).toEqual([''])
  // While the legend consists only of its arrow, taps go through the arrow to the chart.
  await touch.tap({ x: 22, y: 18 })
  // If the arrow had taken the tap, the legend would have changed its fold state instead of
  // showing the unfolded titles again.
  await expect.poll(visibleTitlesAndFold).toEqual([...mainPanelTitles, ''])

  const highestPriceY = await page.evaluate(() => {
    const { webChartPanelArray, getYaxisValue } = window
    const [panel] = webChartPanelArray
    return getYaxisValue(panel._yMaxPrice!, panel)
  })
  const portraitButton = page.getByRole('button', { name: 'Portrait' })
  // Measures the drawn icon rather than the whole button. Its lower edge must not be below the
  // highest price, and y grows downwards.
  const iconBox = (await portraitButton.locator('g').boundingBox())!
  expect(iconBox.y + iconBox.height).toBeLessThanOrEqual(highestPriceY)

  // With these indicators, the main panel has no space for any row of its legend.
  await chart.addIndicators(T.INDEX_SHOCK_CCI, T.INDEX_SHOCK_WPR, T.INDEX_SHOCK_ATR)
  await expect.poll(visibleTitlesAndFold).toEqual(['MACD', 'RSI', 'CCI', '%R', 'ATR', '3'])
  await chart.tapWhenReady(page.locator('.legend .fold'))
  await titleElement('Bollinger').tap()
  await page.locator('.legend .item > .tap').last().tap()
  await expect.poll(visibleTitlesAndFold).toEqual(['MA', 'Envelopes', ''])

  await portraitButton.tap()
  await page.setViewportSize({ width: 390, height: 844 })
  // In portrait, there is space for all seven remaining rows, so nothing is counted as hidden.
  await expect.poll(visibleTitlesAndFold).toEqual(['MA', 'Envelopes', 'MACD', 'RSI', 'CCI', '%R', 'ATR', ''])

  // With any number of rows in the legend, the arrow that folds the legend can be tapped and covers no title.
  const countCoveredTitles = () =>
    page.locator('.legend .title:visible').evaluateAll(
      (titles) =>
        titles.filter((title) => {
          const { left, top, height } = title.getBoundingClientRect()
          // A title counts as covered if another element is on top at a point 1 pixel inside its
          // left edge, halfway down.
          return document.elementFromPoint(left + 1, top + height / 2) !== title
        }).length,
    )
  await page.getByRole('button', { name: 'Landscape' }).tap()
  await page.setViewportSize({ width: 568, height: 320 })
  // With MA and Envelopes from before, the main panel now has 2 + 9 = 11 rows, which is the number
  // expected beside the arrow.
  await chart.addIndicators(...Array(9).fill(T.INDEX_TREND_ENVELOPES))
  for (const hiddenCount of ['11', '', '11']) {
    await expect.poll(async () => (await visibleTitlesAndFold()).pop()).toBe(hiddenCount)
    expect(await countCoveredTitles()).toBe(0)
    await chart.tapWhenReady(page.locator('.legend .fold'))
  }
})

test('prices in the legend don’t overlap the price axis on a small screen', async () => {
  const { page } = chart
  await page.setViewportSize({ width: 320, height: 640 })
  await chart.openSymbol('5701')
  await chart.waitForBars()
  const spaceBesidePrice = (close: number) =>
    page.evaluate(async (price) => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      Object.assign($pinia.state.value.variety.stock, { close: price, change: -price / 20, changeRate: -0.05 })
      // Vue updates the page asynchronously, so the text must not be measured before the next
      // frame.
      await new Promise(requestAnimationFrame)
      const textRange = document.createRange()
      // A range measures the text itself, which can be wider or narrower than the box of its
      // element.
      textRange.selectNodeContents(document.querySelector('.legend .price')!)
      const [{ width, y_axis }] = window.webChartPanelArray
      return width - y_axis.width - textRange.getBoundingClientRect().right
    }, close)
  for (const close of [102_448.92, 1_702_448_920.12]) expect(await spaceBesidePrice(close)).toBeGreaterThan(0)
})

test('the legend shows the values at the crosshair, and touches go through the values to the chart', async () => {
  const legendText = () => chart.page.locator('.legend .rows').first().innerText()
  const initialText = await legendText()
  expect(initialText).not.toContain('O=')
  // Skips five bars, so this is the bar with index 5, the same index that gives the x position
  // below. Its entries 1 and 4 are compared with O and C.
  const [, , , , , bar] = await chart.bars()
  const x = await chart.page.evaluate(() => {
    const { webChartPanelArray, getXValueByIdx } = window
    return getXValueByIdx(5, webChartPanelArray[0])
  })
  const values = await chart.page.locator('.legend .value').first().boundingBox()
  // A long press shows the crosshair.
  await touch.swipe([{ x, y: (values?.y ?? 0) + 4 }], 0, 800)
  await expect.poll(legendText).toContain(`O=${bar[1].toFixed(2)}`)
  expect(await legendText()).toContain(`C=${bar[4].toFixed(2)}`)
})

test('a selected panel border can be dragged, and no panel becomes too small to read', async () => {
  const heights = () => chart.page.evaluate(() => window.webChartPanelArray.map(({ height }) => height))
  const borderPoint = async () => {
    const box = await chart.page.locator('.legend .border').first().boundingBox()
    if (!box) throw new Error('There is no border.')
    return { x: 150, y: box.y + 8 }
  }
  const [main, macd, rsi] = await heights()
  const start = await borderPoint()
  const end = { x: 150, y: start.y - 60 }
  // The finger rests before it lifts. Otherwise, the browser would take the next tap for one that stops a fling.
  await touch.swipe([start, end], 300, 100)
  // The border isn't selected yet, so the same drag that works below must change nothing here.
  expect(await heights()).toEqual([main, macd, rsi])

  await touch.tap(start)
  // The line is drawn by a pseudo-element, whose colour only the computed style reveals. The first
  // colour is the one without the class `own-app`, the second the one with it. The class stays set
  // for the rest of the test.
  const colours = await chart.page.locator('.legend .border.selected').evaluate((border) => {
    const borderColour = (isOwnApp: boolean) => {
      document.documentElement.classList.toggle('own-app', isOwnApp)
      return getComputedStyle(border, '::after').backgroundColor
    }
    return [false, true].map(borderColour)
  })
  expect(colours).toEqual(['rgb(31, 37, 51)', 'rgb(63, 172, 50)'])
  await touch.swipe([start, end], 300)
  // The 60 pixels move from the main panel to its neighbour. The third panel keeps its height.
  expect(await heights()).toEqual([main - 60, macd + 60, rsi])
  expect((await borderPoint()).y).toBeCloseTo(end.y, 0)

  await touch.swipe([end, { x: 150, y: 5 }], 300)
  // The finger goes almost to the top of the screen, but the main panel stops shrinking at 50
  // pixels.
  expect((await heights())[0]).toBe(50)
})
