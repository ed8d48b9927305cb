/** A drawing in a trader's hand: drawn, changed from its bar and its settings, copied, and taken away. */
import { expect, test } from 'vitest'
import { call, trader } from '../standin/testing'
import { users } from '../standin/users'
import { ChartPage, takeTool } from './chartPage'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

setStage()

test('a retracement is recoloured, undone, styled, kept as a template, copied and deleted', async () => {
  const chart = await ChartPage.open(browser, standin, {
    more: { fullType: '1' },
    user: users[0],
    account: users[0].accounts[0],
  })
  const { page } = chart
  await chart.hasBars()
  const hand = await Hand.on(page)
  const drawings = () =>
    page.evaluate(() =>
      Object(window)
        ._drawObjArray.filter(({ type }: { type: number }) => type === 23)
        .map((drawing: { lineList: { lineColor: string }[] }) =>
          drawing.lineList.map(({ lineColor }) => lineColor.slice(0, 7)),
        ),
    ) as Promise<string[][]>
  const undo = () =>
    page.evaluate(() => Object(window).webchart_history_center.cancel(Object.keys(Object(window).panelPointsMap)[0]))
  const firstColour = () =>
    page.evaluate(
      () => Object(window)._drawObjArray.find(({ type }: { type: number }) => type === 23).lineList[0].lineColor,
    )
  await takeTool(page, 23)
  await hand.tap({ x: 80, y: 500 })
  await hand.tap({ x: 220, y: 320 })
  const bar = page.locator('.edit-tools')
  await bar.waitFor()
  const [before] = await drawings()

  await bar.getByRole('button', { name: 'Customize' }).first().tap()
  const opacity = page.getByRole('textbox', { name: 'Transparency' })
  await opacity.fill('50')
  await opacity.blur()
  await expect.poll(firstColour).toMatch(/80$/)
  expect(await drawings()).toEqual([before])
  await page.getByRole('button', { name: '#4caf50' }).tap()
  await expect.poll(async () => new Set((await drawings())[0])).toEqual(new Set(['#4caf50']))
  await undo()
  await expect.poll(async () => (await drawings())[0]).toEqual(before)

  // Undo has let go of the drawing; the palette of colours is on its way down.
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await hand.tap({ x: 150, y: 410 })
  await bar.getByRole('button', { name: 'Settings' }).tap()
  await page.getByRole('button', { name: 'Save as Template' }).tap()
  await page.getByRole('button', { name: 'Done' }).tap()
  await page.getByText('Saved').waitFor()
  await page.getByRole('checkbox', { name: 'Trendline' }).tap()
  await page.getByRole('button', { name: 'Save', exact: true }).tap()
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  const showsTrend = () =>
    page.evaluate(() => Object(window)._drawObjArray.find(({ type }: { type: number }) => type === 23).showTendency)
  expect(await showsTrend()).toBe(false)
  await bar.getByRole('button').first().tap()
  const template = page.getByText('Fibonacci Retracement Templates1')
  await template.tap()
  await expect.poll(showsTrend).toBe(true)
  await template.waitFor({ state: 'hidden' })
  await undo()
  expect(await showsTrend(), 'as it was before the template').toBe(false)
  await undo()
  expect(await showsTrend(), 'as it was before its settings were saved').toBe(true)
  // Under the toast.
  await hand.tap({ x: 150, y: 410 })

  // A question that the host has closed is answered: the next template can be saved.
  await bar.getByRole('button').first().tap()
  await page.getByText('Save as Template...').tap()
  await page.locator('.sheet textarea:focus').waitFor()
  await page.keyboard.type('Fibonacci Retracement Templates1')
  await page.getByRole('button', { name: 'Done' }).tap()
  await page.getByText(/already have a template/).waitFor()
  await chart.call('getHasDialog')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await bar.getByRole('button').first().tap()
  await page.getByText('Save as Template...').tap()
  await page.getByRole('button', { name: 'Done' }).tap()
  await page.locator('.sheet').first().waitFor({ state: 'detached' })

  await bar.getByRole('button', { name: 'Clone' }).tap()
  await expect.poll(async () => (await drawings()).length).toBe(2)
  await bar.getByRole('button', { name: 'Delete' }).tap()
  await expect.poll(async () => (await drawings()).length).toBe(1)
})

/** Tools of one to three points. */
const tenTools = [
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

test('ten drawings in a row, each where the bar of the last one stands', async () => {
  const chart = await ChartPage.open(browser, standin, { ...trader, more: { fullType: '1' } })
  const { page } = chart
  await chart.hasBars()
  const hand = await Hand.on(page)
  const drawn = () =>
    page.evaluate(() =>
      Object(window)
        ._drawObjArray.map(({ type }: { type: number }) => type)
        .filter((type: number) => type < 200),
    )
  const bar = page.locator('.edit-tools')
  let place = { x: 10, y: 150, width: 320, height: 46 }
  for (const [i, [tool, taps]] of tenTools.entries()) {
    await takeTool(page, tool)
    await bar.waitFor({ state: 'detached' })
    // On its last key that doesn't lie over the prices, on its grip, and between.
    const { x, y, width } = place
    const places = [
      { x: Math.min(x + width - 20, 310), y: y + 20 },
      { x: x + 14, y: y + 23 },
      { x: x + 140, y: y + 30 },
    ]
    for (const tap of places.slice(0, taps)) await hand.tap(tap)
    await expect.poll(drawn).toEqual(tenTools.slice(0, i + 1).map(([type]) => type))
    await bar.waitFor()
    // Half way, it is dragged down, and comes back there.
    place = (await bar.boundingBox())!
    const grip = { x: place.x + 14, y: place.y + 23 }
    if (i === 4) {
      await hand.swipe([grip, { x: grip.x, y: grip.y + 220 }], 100, 50)
      place = (await bar.boundingBox())!
    }
  }
  expect(place.y).toBeGreaterThan(300)

  // Another device has deleted them all, the drawing of this bar, too.
  const served = async () => (await call(standin, trader, 'GET /quotes/syncLine/getUserSyncInfo')).data.userSyncLineList
  await expect.poll(async () => (await served())[0]?.drawList.length).toBe(tenTools.length)
  const [record] = await served()
  await chart.emit('updateChart', { ...record, drawList: [], updateTime: record.updateTime + 1, sync: true })
  await bar.waitFor({ state: 'detached' })
})

test('the bar of a drawing lies over none of its handles, nor over its words', async () => {
  const chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  const { page } = chart
  await chart.hasBars()
  const hand = await Hand.on(page)
  const bar = page.locator('.edit-tools')
  /** Handles and lines of text, as they are painted, that a finger would miss for the bar. */
  const covered = () =>
    page.evaluate(async () => {
      // The bar finds its place right before it is painted.
      await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
      const seen: [x: number, y: number][] = []
      const { prototype } = CanvasRenderingContext2D
      const { arc, fillText } = prototype
      prototype.arc = function (x, y, radius, ...angles) {
        if (radius === 12.5) seen.push([x, y])
        arc.call(this, x, y, radius, ...angles)
      }
      prototype.fillText = function (text, x, y) {
        if (text.includes('support')) seen.push([x + 5, y])
        fillText.call(this, text, x, y)
      }
      Object(window).webChart_refresh_now()
      Object.assign(prototype, { arc, fillText })
      const { left, top } = document.querySelector('#web-chart-container')!.getBoundingClientRect()
      const isCovered = ([x, y]: [number, number]) =>
        document.elementFromPoint(left + x, top + y)?.closest('.edit-tools')
      return { seen: seen.length, covered: seen.filter(isCovered).length }
    })
  // A text, a note, a rectangle and an emoji.
  for (const [tool, ...taps] of [
    [82, { x: 100, y: 150 }],
    [84, { x: 150, y: 240 }],
    [71, { x: 60, y: 230 }, { x: 300, y: 300 }],
    [92, { x: 150, y: 215 }],
  ] as const) {
    if (tool === 92) {
      await page.evaluate(() => {
        const icons = Object(window).webchart_drawlTools_icon_model
        const groups: { list: { key: string }[] }[] = Object.values(icons._options.emotes.types)
        icons.selectIcon(1, groups.flatMap(({ list }) => list)[0].key)
      })
    } else await takeTool(page, tool)
    for (const tap of taps) await hand.tap(tap)
    if (tool === 82) {
      const putKeyboardAway = () => page.evaluate(() => (document.activeElement as HTMLElement).blur())
      const field = page.locator('.edit-div-layer')
      await field.waitFor()
      await putKeyboardAway()
      await bar.waitFor()
      await hand.tap({ x: 102, y: 158 })
      await field.waitFor()
      await page.keyboard.type('support at the low of March')
      await putKeyboardAway()
    }
    await bar.waitFor()
    const { seen, ...others } = await covered()
    expect(seen).toBeGreaterThan(0)
    expect(others).toEqual({ covered: 0 })
    await page.evaluate(() =>
      Object(window).webchart_history_center.cancel(Object.keys(Object(window).panelPointsMap)[0]),
    )
    await bar.waitFor({ state: 'detached' })
  }
})

test('the bar of a drawing has the room that the phone has, and leaves the price and the upright favourites theirs', async () => {
  const chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  const { page } = chart
  await chart.hasBars()
  const hand = await Hand.on(page)
  const bar = page.locator('.edit-tools')
  const cut = () => bar.locator('.tools').evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)
  /** How much of the key that it fades the row still shows. */
  const fadedShare = () =>
    bar.evaluate((element) => {
      const { left, top } = element.querySelector('.remove')!.getBoundingClientRect()
      const end = left - Number.parseFloat(getComputedStyle(element.querySelector('.fade')!, '::before').width)
      const key = document.elementFromPoint(end - 1, top + 20)!.closest('button')!
      return (end - key.getBoundingClientRect().left) / key.offsetWidth
    })
  const lastPrice = () =>
    page.evaluate(() => {
      const { webChartPanelArray, getYaxisValue } = Object(window)
      const [panel] = webChartPanelArray
      return getYaxisValue(panel._newPrice_obj.c, panel) + panel.y
    })
  await takeTool(page, 6)
  await hand.tap({ x: 150, y: 500 })
  await bar.waitFor()
  expect(await cut()).toBe(0)
  // Where it was left, the next one would hide the price.
  const left = (await bar.boundingBox())!
  const grip = { x: left.x + 14, y: left.y + 23 }
  await hand.swipe([grip, { x: grip.x, y: await lastPrice() }], 100, 50)
  await takeTool(page, 9)
  await hand.tap({ x: 80, y: 500 })
  await hand.tap({ x: 220, y: 450 })
  await bar.waitFor()
  const { y, height } = (await bar.boundingBox())!
  const price = await lastPrice()
  expect(price < y || price > y + height, `the price at ${price}, the bar from ${y}`).toBe(true)

  // A trend line has more to set. On each phone its row fades in the middle of a key, which shows that it goes on.
  for (const width of [320, 360, 375, 390, 402, 412, 430]) {
    await page.setViewportSize({ width, height: 844 })
    await expect.poll(fadedShare).toBeCloseTo(0.45, 1)
  }

  // A turned phone has the room for it.
  await page.setViewportSize({ width: 844, height: 390 })
  await expect.poll(cut).toBe(0)
  await page.evaluate(() => {
    const { chart } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties.$pinia.state.value
    chart.collectDrawList = [6, 9, 71, 80, 84]
    chart.setting.showDrawTool = 2
  })
  const favourites = page.locator('.holder.upright')
  // They come beside the bar once they have been measured.
  await favourites.locator('.grip').tap({ trial: true })
  const { x, ...place } = (await favourites.locator('.grip').boundingBox())!
  await hand.swipe(
    [
      { x: x + 10, y: place.y + 10 },
      { x: 422, y: 40 },
    ],
    200,
    50,
  )
  const isApart = async () => {
    const [a, b] = [(await bar.boundingBox())!, (await favourites.boundingBox())!]
    return a.x + a.width <= b.x || b.x + b.width <= a.x || a.y + a.height <= b.y || b.y + b.height <= a.y
  }
  await expect.poll(isApart).toBe(true)
})

test('a swipe back over the bar of a drawing, its menu or its settings stays on the page', async () => {
  const chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  const { page } = chart
  await chart.hasBars()
  const hand = await Hand.on(page)
  const bar = page.locator('.edit-tools')
  const swipeBack = async (over: string) => {
    // Sheets need a moment to stand.
    await page.locator(over).tap({ trial: true })
    const { x, y, height } = (await page.locator(over).boundingBox())!
    const start = { x: x + 20, y: y + height / 2 }
    await hand.swipe([start, { x: start.x + 330, y: start.y }], 200)
  }
  await takeTool(page, 9)
  await hand.tap({ x: 80, y: 500 })
  await hand.tap({ x: 220, y: 450 })
  await bar.waitFor()
  await swipeBack('.edit-tools .tools')
  await bar.getByRole('button').first().tap()
  await swipeBack('.menu')
  await chart.call('getHasDialog')
  await bar.getByRole('button', { name: 'Settings' }).tap()
  await swipeBack('.sheet-body')
  await page.locator('.sheet-head').getByRole('button').first().tap()
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await chart.hasBars()
})

test('the host opens another symbol over open settings: they close, and leave nothing that was not saved', async () => {
  const chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  const { page } = chart
  await chart.hasBars()
  const hand = await Hand.on(page)
  const colour = () =>
    page.evaluate(() => Object(window)._drawObjArray.find(({ type }: { type: number }) => type === 71)?.lineColor)
  await takeTool(page, 71)
  await hand.tap({ x: 80, y: 500 })
  await hand.tap({ x: 220, y: 320 })
  await page.locator('.edit-tools').getByRole('button', { name: 'Settings' }).tap()
  const before = await colour()
  await page.locator('.sheet').getByRole('button', { name: 'Customize' }).first().tap()
  await page.getByRole('button', { name: '#f44336' }).tap()
  await expect.poll(colour).toBe('#f44336ff')
  await chart.openSymbol('5625')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await expect.poll(colour).toBe(before)
})

test('copied bars take the shape of a template’s mode, and undo gives back the one that they had', async () => {
  const [copiedBars, closes] = [55, 3]
  const template = { name: 'Closes', type: copiedBars, content: JSON.stringify({ mode: closes }) }
  await call(standin, trader, 'POST /quotes/syncLine/postUserDrawTemplate', template)
  const chart = await ChartPage.open(browser, standin, { ...trader, more: { fullType: '1' } })
  const { page } = chart
  await chart.hasBars()
  const hand = await Hand.on(page)
  await takeTool(page, copiedBars)
  await hand.tap({ x: 60, y: 500 })
  await hand.tap({ x: 200, y: 500 })
  const shape = () =>
    page.evaluate(() => {
      const { points, barsInfo } = Object(window)._drawObjArray.find(({ type }: { type: number }) => type === 55)
      return {
        prices: points.map(({ yPrice }: { yPrice: string }) => yPrice),
        areLines: barsInfo.every(({ yTopR, yBottomR }: Record<string, number>) => yTopR === yBottomR),
      }
    })
  const before = await shape()
  await page.locator('.edit-tools').getByRole('button').first().tap()
  await page.getByText('Closes').tap()
  await expect.poll(shape).toMatchObject({ areLines: true })
  expect((await shape()).prices).not.toEqual(before.prices)
  await page.evaluate(() => {
    const { webchart_history_center, webChartPanelArray } = Object(window)
    webchart_history_center.cancel(webChartPanelArray[0].name)
  })
  await expect.poll(shape).toEqual(before)
})
