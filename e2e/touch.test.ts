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
  await page.goto(chartAddress(standin.address))
  const stock = JSON.stringify(standin.control.stock({ symbolId: '5625', kline: 1 }))
  await page.evaluate((json) => Object(window).openChart(json), stock)
  await page.waitForFunction(() => {
    const { panelPointsMap, webChartPanelArray } = Object(window)
    return panelPointsMap[webChartPanelArray[0]?.name]?.length > 400
  })
  // The page is longer than the screen, as it will be with more on it.
  await page.evaluate(() => document.body.style.setProperty('padding-bottom', '600px'))
  hand = await Hand.on(page)
})

const view = () =>
  page.evaluate(() => {
    const { webChartPanelArray, panelPointsMap, showCrossLine } = Object(window)
    const [panel] = webChartPanelArray
    return {
      bars: panelPointsMap[panel.name].length as number,
      xOffset: panel.xOffset as number,
      yOffset: panel.yOffset as number,
      rateLevel: panel.rateLevel as number,
      stretch: panel._y_scale_ratio as number,
      crosshair: showCrossLine as boolean,
      scrolled: window.scrollY,
    }
  })

/** The chart coasts after a swift swipe. */
async function comesToRest(): Promise<void> {
  let last = Number.NaN
  const hasMoved = async () => {
    const before = last
    last = (await view()).xOffset
    return last !== before
  }
  await expect.poll(hasMoved, { interval: 400 }).toBe(false)
}

/** The chart in its page, in full screen, or in full screen on a turned phone. */
async function show(fullType: 0 | 1 | 2): Promise<void> {
  await page.setViewportSize(fullType === 2 ? { width: 844, height: 390 } : { width: 390, height: 844 })
  await page.evaluate((json) => Object(window).chartFullScreen(json), JSON.stringify({ fullType }))
  await page.evaluate(() => window.scrollTo(0, 0))
  // The panels follow their container.
  await page.waitForFunction(() => {
    const { height } = document.querySelector('#web-chart-container')!.getBoundingClientRect()
    return Math.round(height) === Math.round(Object(window).webChartPanelArray[0].height)
  })
}

test('in the page, the first step decides for the whole touch whether the chart moves or the page scrolls', async () => {
  await show(0)
  const before = await view()
  const { y: top } = (await page.locator('#web-chart-container').boundingBox())!
  await hand.swipe(
    [
      { x: 100, y: top + 40 },
      { x: 250, y: top + 50 },
      { x: 250, y: top + 380 },
      { x: 240, y: top + 40 },
    ],
    150,
    100,
  )
  expect(await view()).toMatchObject({ xOffset: before.xOffset + 140, scrolled: 0 })

  await hand.swipe(
    [
      { x: 100, y: top + 170 },
      { x: 105, y: top + 110 },
      { x: 300, y: top + 30 },
    ],
    150,
    100,
  )
  const after = await view()
  expect(after.xOffset).toBe(before.xOffset + 140)
  expect(after.scrolled).toBeGreaterThan(100)
})

/** The posture, its full screen, the middle of the plot, and a place on the price axis. */
const postures = [
  ['upright', 1, { x: 180, y: 400 }, { x: 370, y: 400 }],
  ['turned', 2, { x: 400, y: 180 }, { x: 825, y: 180 }],
] as const

test.each(postures)('in full screen, %s, the chart takes every gesture', async (_, fullType, middle, onAxis) => {
  await show(fullType)
  const at = (dx: number, dy = 0) => ({ x: middle.x + dx, y: middle.y + dy })
  let before = await view()
  const changes = async () => {
    const after = await view()
    const change = { ...after, xOffset: after.xOffset - before.xOffset, rateLevel: after.rateLevel - before.rateLevel }
    before = after
    return change
  }

  await hand.swipe([at(-100), at(100, 150)], 150, 100)
  expect(await changes()).toMatchObject({ xOffset: 200, scrolled: 0 })

  await hand.swipe([at(-100), at(50)], 150)
  await comesToRest()
  expect((await changes()).xOffset).toBeGreaterThan(250)

  hand.put(at(-50), at(50))
  await hand.move([at(-50), at(50)], [at(-100), at(100)], 200)
  await hand.lift()
  // A busy browser joins several steps of a finger into one: how many levels they make is up to it, as is the stretch below.
  expect((await changes()).rateLevel).toBeGreaterThan(0)

  hand.put(middle)
  await page.waitForFunction(() => Object(window).showCrossLine)
  await hand.move([middle], [at(60, 20)], 100)
  await hand.lift()
  expect(await changes()).toMatchObject({ crosshair: true, xOffset: 0 })
  await hand.tap(middle)
  expect(await changes()).toMatchObject({ crosshair: false, xOffset: 0 })

  await hand.swipe([onAxis, { x: onAxis.x, y: onAxis.y + 100 }], 200)
  expect((await changes()).stretch).toBeGreaterThan(1)
  await hand.swipe([middle, at(0, 80)], 200, 100)
  expect(await changes()).toMatchObject({ xOffset: 0, yOffset: 80 })
  await page.locator('.reset').click()
  expect(await changes()).toMatchObject({ stretch: 1, yOffset: 0 })
})

test.each(postures)('%s, a line is drawn, moved, brought back with undo, and erased', async (_, fullType, middle) => {
  await show(fullType)
  const at = (dx: number, dy = 0) => ({ x: middle.x + dx, y: middle.y + dy })
  const prices = () =>
    page.evaluate(() => {
      const drawing = Object(window)._drawObjArray.find((obj: { type: number }) => obj.type === 9)
      return drawing?.points.map((point: { yPrice: string }) => Number(point.yPrice)) as number[] | undefined
    })
  const { xOffset } = await view()

  await takeTool(page, 9)
  await hand.tap(at(-60))
  await hand.tap(at(60))
  const drawn = (await prices())!
  expect(drawn).toHaveLength(2)

  await hand.swipe([at(60), at(60, -80)], 200, 100)
  const [start, end] = (await prices())!
  expect(start).toBe(drawn[0])
  expect(end).toBeGreaterThan(drawn[1])

  await page.evaluate(() => Object(window).webchart_history_center.cancel(Object(window).webChartPanelArray[0].name))
  expect(await prices()).toEqual(drawn)

  await takeTool(page, 4)
  await hand.tap(middle)
  expect(await prices()).toBeUndefined()
  await takeTool(page, 1)
  expect((await view()).xOffset, 'the chart has stayed').toBe(xOffset)
})

test('who zooms in to place the second point of a line exactly sets none by it, and moves no line that is there', async () => {
  await show(1)
  const at = (x: number, y: number) => ({ x: 180 + x, y: 400 + y })
  const drawn = () =>
    page.evaluate(() => {
      const { _curDrawingObj, _drawObjArray } = Object(window)
      const lines = _drawObjArray.filter(({ type }: { type: number }) => type === 9)
      return {
        placed: _curDrawingObj?.points.filter(({ ing }: { ing: number }) => ing === 1).length,
        prices: lines.flatMap(({ points }: { points: { yPrice: string }[] }) => points.map(({ yPrice }) => yPrice)),
      }
    })
  const zoomFrom = async (x: number, y: number) => {
    const { rateLevel } = await view()
    hand.put(at(x, y))
    // Two fingers never come down at once.
    await page.waitForTimeout(50)
    hand.put(at(x, y), at(x + 100, y))
    await hand.move([at(x, y), at(x + 100, y)], [at(x - 40, y), at(x + 140, y)], 200)
    await hand.lift()
    expect((await view()).rateLevel).toBeGreaterThan(rateLevel)
  }
  await takeTool(page, 9)
  await hand.tap(at(60, 40))
  await zoomFrom(-50, 0)
  expect(await drawn()).toEqual({ placed: 1, prices: [] })
  await hand.tap(at(-60, -60))
  const { prices } = await drawn()
  expect(prices).toHaveLength(2)
  await zoomFrom(-60, -60)
  expect(await drawn()).toEqual({ placed: undefined, prices })
  await page.evaluate(() => Object(window).webchart_history_center.cancel(Object(window).webChartPanelArray[0].name))
})

/** Lengthens the chart to 20,000 bars and shows some from its middle. */
const showLongHistory = () =>
  page.evaluate(() => {
    const { webChartPanelArray, panelPointsMap, webChart_SetMainPanelXOffset } = Object(window)
    const [panel] = webChartPanelArray
    const bars = panelPointsMap[panel.name]
    while (bars.length < 20_000) {
      const { t } = bars[bars.length - 1]
      bars.push({ ...bars[bars.length % 400], t: t - 3_600_000, te: t })
    }
    webChart_SetMainPanelXOffset(panel, 60_000)
  })

/** Counts for each step of a finger the frames until a picture shows it. */
const watchPictures = () =>
  page.evaluateHandle(() => {
    const delays: number[] = []
    let frame = 0
    let steps: number[] = []
    const ctx: CanvasRenderingContext2D = Object(window).webChartPanelArray[0].offscreenCanvas.getContext('2d')
    ctx.clearRect = (...place) => {
      CanvasRenderingContext2D.prototype.clearRect.apply(ctx, place)
      delays.push(...steps.map((step) => frame - step))
      steps = []
    }
    document.addEventListener('touchmove', () => steps.push(frame), { capture: true, passive: true })
    const countFrame = () => {
      frame += 1
      requestAnimationFrame(countFrame)
    }
    countFrame()
    return delays
  })

/** What each call of the page's scripts costs the processor during `act`, ms. A busy machine has them wait, but not work. */
async function workDuring(act: () => Promise<void>): Promise<number[]> {
  await browser.startTracing(page, { categories: ['devtools.timeline'] })
  let trace = ''
  await act().finally(async () => {
    trace = String(await browser.stopTracing())
  })
  const { traceEvents }: { traceEvents: { name: string; tdur?: number }[] } = JSON.parse(trace)
  // One that hasn't ended has no time.
  return traceEvents.flatMap(({ name, tdur }) => (name === 'FunctionCall' && tdur !== undefined ? [tdur / 1000] : []))
}

/** The value that all but one in a hundred keep to. */
const worst = (values: readonly number[]) => [...values].sort((a, b) => a - b)[Math.floor(values.length * 0.99)]

test('over 20,000 bars the picture keeps up with the fingers', async () => {
  await show(1)
  await showLongHistory()
  const watch = await watchPictures()
  const [left, right] = [
    { x: 60, y: 300 },
    { x: 300, y: 320 },
  ]
  const [inLeft, inRight] = [
    { x: 160, y: 300 },
    { x: 200, y: 300 },
  ]
  const work = await workDuring(async () => {
    for (let round = 0; round < 3; round++) {
      await hand.swipe([left, right, left, right], 400, 50)
      await hand.swipe([right, left], 120)
      // The chart coasts.
      await page.waitForTimeout(700)
      hand.put(left, right)
      await hand.move([left, right], [inLeft, inRight], 400)
      await hand.move([inLeft, inRight], [left, right], 400)
      await hand.lift()
    }
  })
  const delays = await watch.jsonValue()
  expect(worst(delays)).toBeLessThanOrEqual(1)
  // Half a frame, and what nobody takes for a halt.
  expect(worst(work)).toBeLessThan(8)
  expect(Math.max(...work)).toBeLessThan(50)
})

test('a price scale set by hand shows the same prices in full screen and on a turned phone', async () => {
  await show(0)
  const onAxis = (y: number) => ({ x: 370, y })
  const box = await page.locator('.web-chart-canvas').first().boundingBox()
  const middle = box!.y + box!.height / 2
  await hand.swipe([onAxis(middle), onAxis(middle + 60)], 150, 100)
  await hand.swipe(
    [
      { x: 100, y: middle },
      { x: 200, y: middle + 40 },
    ],
    150,
    100,
  )
  const prices = () =>
    page.evaluate(() => {
      const { webChartPanelArray, getValueByY } = Object(window)
      const [panel] = webChartPanelArray
      const height = panel.height - (panel.x_axis.visibility ? panel.x_axis.height : 0)
      return { height, ends: [getValueByY(0, panel), getValueByY(height, panel)].map(Number) }
    })
  const before = await prices()
  for (const fullType of [1, 2, 0]) {
    await page.setViewportSize(fullType === 2 ? { width: 844, height: 390 } : { width: 390, height: 844 })
    await page.evaluate((json) => Object(window).chartFullScreen(json), JSON.stringify({ fullType }))
    await expect.poll(async () => (await prices()).height === before.height).toBe(fullType === 0)
    const { ends } = await prices()
    for (const [i, price] of ends.entries()) expect(price).toBeCloseTo(before.ends[i], 1)
  }
})
