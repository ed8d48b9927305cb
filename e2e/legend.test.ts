/** The legend over the chart, under a trader's finger. */
import { beforeEach, expect, test } from 'vitest'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { ChartPage, takeTool } from './chartPage'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

let chart: ChartPage
let hand: Hand

setStage()
beforeEach(async () => {
  chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  hand = await Hand.on(chart.page)
  await chart.hasBars(400)
  await chart.addIndicators(T.INDEX_TREND_MA, T.INDEX_TREND_BOLLINGER, T.INDEX_SHOCK_MACD, T.INDEX_SHOCK_RSI)
  await expect.poll(rows).toEqual(all)
})

const all = ['MA', 'Bollinger', 'MACD', 'RSI']
const rows = async () =>
  (await chart.page.locator('.legend .item .title').allTextContents()).map((title) => title.split('(')[0])
const title = (name: string) => chart.page.locator('.legend .title', { hasText: name })
const undo = () =>
  chart.page.evaluate(() => {
    const { webchart_history_center, webChartPanelArray } = Object(window)
    webchart_history_center.cancel(webChartPanelArray[0].name)
  })

test('a tap on a tip closes it and reaches nothing under it', async () => {
  const tip = chart.page.locator('.bubble', { hasText: 'indicator name' })
  // That of the toolbar stands first, for a few seconds.
  await tip.waitFor()
  await chart.page.evaluate(() => {
    const taps: string[] = Object.assign(window, { taps: [] }).taps
    document.addEventListener(
      'click',
      ({ target }) => taps.push((target as Element).closest('.bubble, button')?.className ?? ''),
      true,
    )
  })
  const { x, y, height } = (await title('Bollinger').boundingBox())!
  await hand.tap({ x: x + 20, y: y + height - 2 })
  await expect.poll(() => chart.page.evaluate(() => Object(window).taps)).toEqual(['bubble'])
  await tip.waitFor({ state: 'detached' })
})

test('a tap on a row selects its indicator, and its cross takes that off the chart', async () => {
  await title('MA(').tap()
  const cross = chart.page.locator('.legend .item > .tap').last()
  await cross.tap()
  await expect.poll(rows).toEqual(['Bollinger', 'MACD', 'RSI'])
  await undo()
  await expect.poll(rows).toEqual(['Bollinger', 'MA', 'MACD', 'RSI'])

  // Below the chart it goes with its panel.
  await title('MACD').tap()
  await cross.tap()
  await expect.poll(rows).toEqual(['Bollinger', 'MA', 'RSI'])
  expect(await chart.page.locator('.legend .border').count()).toBe(1)
  await undo()
  await expect.poll(rows).toEqual(['Bollinger', 'MA', 'MACD', 'RSI'])
})

test('what lies beside the buttons of a row belongs to the chart', async () => {
  await title('Bollinger').tap()
  const { x, y, width, height } = (await chart.page.locator('.legend .item > .tap').last().boundingBox())!
  await hand.tap({ x: x + width / 2, y: y + height + 3 })
  await hand.tap({ x: x + width + 3, y: y + height / 2 })
  expect(await rows()).toEqual(all)
})

test('on a turned phone the legend keeps to its panel, its arrow brings the other rows, and the way back covers no candle', async () => {
  const { page } = chart
  await hand.tap({ x: 200, y: 450 })
  await chart.addIndicators(T.INDEX_TREND_ENVELOPES)
  await page.getByRole('button', { name: 'Landscape' }).tap()
  await page.setViewportSize({ width: 568, height: 320 })
  const shown = async () => {
    const titles = await page.locator('.legend .item .title:visible').allTextContents()
    return [...titles.map((text) => text.split('(')[0]), await page.locator('.legend .fold').innerText()]
  }
  const fitting = ['MA', 'Bollinger', 'MACD', 'RSI', '1']
  const onMain = ['MA', 'Bollinger', 'Envelopes']
  await expect.poll(shown).toEqual(fitting)
  for (const next of [[...onMain, ''], ['3'], fitting]) {
    await chart.tapSeen(page.locator('.legend .fold'))
    await expect.poll(shown).toEqual(next)
  }

  // All of them stay through a drawing, until there is another indicator.
  await page.locator('.legend .fold').tap()
  await takeTool(page, T.HORIZONTAL_LINE)
  await hand.tap({ x: 250, y: 140 })
  await expect.poll(shown).toEqual([''])
  // The arrow alone has nothing to fold: a finger reaches the chart through it.
  await hand.tap({ x: 22, y: 18 })
  await expect.poll(shown).toEqual([...onMain, ''])

  const highest = await page.evaluate(() => {
    const { webChartPanelArray, getYaxisValue } = Object(window)
    const [panel] = webChartPanelArray
    return getYaxisValue(panel._yMaxPrice, panel)
  })
  const back = page.getByRole('button', { name: 'Portrait' })
  const icon = (await back.locator('g').boundingBox())!
  expect(icon.y + icon.height).toBeLessThanOrEqual(highest)

  // Not one row has room.
  await chart.addIndicators(T.INDEX_SHOCK_CCI, T.INDEX_SHOCK_WPR, T.INDEX_SHOCK_ATR)
  await expect.poll(shown).toEqual(['MACD', 'RSI', 'CCI', '%R', 'ATR', '3'])
  await chart.tapSeen(page.locator('.legend .fold'))
  await title('Bollinger').tap()
  await page.locator('.legend .item > .tap').last().tap()
  await expect.poll(shown).toEqual(['MA', 'Envelopes', ''])

  await back.tap()
  await page.setViewportSize({ width: 390, height: 844 })
  await expect.poll(shown).toEqual(['MA', 'Envelopes', 'MACD', 'RSI', 'CCI', '%R', 'ATR', ''])

  // However many there are, the arrow stays in reach, and lies over none of them.
  const covered = () =>
    page.locator('.legend .title:visible').evaluateAll(
      (titles) =>
        titles.filter((title) => {
          const { left, top, height } = title.getBoundingClientRect()
          return document.elementFromPoint(left + 1, top + height / 2) !== title
        }).length,
    )
  await page.getByRole('button', { name: 'Landscape' }).tap()
  await page.setViewportSize({ width: 568, height: 320 })
  await chart.addIndicators(...Array(9).fill(T.INDEX_TREND_ENVELOPES))
  for (const hidden of ['11', '', '11']) {
    await expect.poll(async () => (await shown()).pop()).toBe(hidden)
    expect(await covered()).toBe(0)
    await chart.tapSeen(page.locator('.legend .fold'))
  }
})

test('no price of the head reaches the price axis of a small phone', async () => {
  const { page } = chart
  await page.setViewportSize({ width: 320, height: 640 })
  await chart.openSymbol('5701')
  await chart.hasBars()
  const roomBeside = (close: number) =>
    page.evaluate(async (price) => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      Object.assign($pinia.state.value.variety.stock, { close: price, change: -price / 20, changeRate: -0.05 })
      await new Promise(requestAnimationFrame)
      const texts = document.createRange()
      texts.selectNodeContents(document.querySelector('.legend .price')!)
      const [{ width, y_axis }] = Object(window).webChartPanelArray
      return width - y_axis.width - texts.getBoundingClientRect().right
    }, close)
  for (const close of [102_448.92, 1_702_448_920.12]) expect(await roomBeside(close)).toBeGreaterThan(0)
})

test('the values follow the crosshair, and the finger reaches the chart through them', async () => {
  const texts = () => chart.page.locator('.legend .rows').first().innerText()
  const newest = await texts()
  expect(newest).not.toContain('O=')
  const [, , , , , bar] = await chart.bars()
  const x = await chart.page.evaluate(() => {
    const { webChartPanelArray, getXValueByIdx } = Object(window)
    return getXValueByIdx(5, webChartPanelArray[0])
  })
  const values = await chart.page.locator('.legend .value').first().boundingBox()
  // A long press brings the crosshair.
  await hand.swipe([{ x, y: (values?.y ?? 0) + 4 }], 0, 800)
  await expect.poll(texts).toContain(`O=${bar[1].toFixed(2)}`)
  expect(await texts()).toContain(`C=${bar[4].toFixed(2)}`)
})

test('a border that was tapped follows the finger, and leaves each panel readable', async () => {
  const heights = () =>
    chart.page.evaluate(() => Object(window).webChartPanelArray.map(({ height }: { height: number }) => height))
  const place = async () => {
    const box = await chart.page.locator('.legend .border').first().boundingBox()
    if (!box) throw new Error('There is no border.')
    return { x: 150, y: box.y + 8 }
  }
  const [main, macd, rsi] = await heights()
  const border = await place()
  const up = { x: 150, y: border.y - 60 }
  // The browser takes a tap right after a throw for the hand that stops it.
  await hand.swipe([border, up], 300, 100)
  expect(await heights()).toEqual([main, macd, rsi])

  await hand.tap(border)
  const colours = await chart.page.locator('.legend .border.selected').evaluate((selected) => {
    const ofProduct = (isOwnApp: boolean) => {
      document.documentElement.classList.toggle('own-app', isOwnApp)
      return getComputedStyle(selected, '::after').backgroundColor
    }
    return [false, true].map(ofProduct)
  })
  expect(colours).toEqual(['rgb(31, 37, 51)', 'rgb(63, 172, 50)'])
  await hand.swipe([border, up], 300)
  expect(await heights()).toEqual([main - 60, macd + 60, rsi])
  expect((await place()).y).toBeCloseTo(up.y, 0)

  await hand.swipe([up, { x: 150, y: 5 }], 300)
  expect((await heights())[0]).toBe(50)
})
