/*
 * Plays touch gestures on the chart page and compares the state of the chart before and after
 * them. A new page with a loaded chart and a touch input are created before each test, and the
 * helpers reach them through the shared variables `page` and `touch`. Tests choose the layout with
 * `setFullType` first, because the coordinates of their gestures depend on it. They then read
 * offsets, zoom and drawings straight from the globals of the page. The test with 20,000 bars
 * instead measures late frames and script times while the fingers move.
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
  await page.goto(chartAddress(standin.address))
  const stock = JSON.stringify(standin.control.stock({ symbolId: '5625', kline: 1 }))
  await page.evaluate((json) => window.openChart(json), stock)
  // Until the panel exists, the length is undefined and the comparison is false, so the wait goes
  // on. More than 400 bars are needed because `showLongHistory` copies from the first 400.
  await page.waitForFunction(() => {
    const { panelPointsMap, webChartPanelArray } = window
    return panelPointsMap[webChartPanelArray[0]?.name]?.length > 400
  })
  // Makes the page longer than the screen, so that it can scroll.
  await page.evaluate(() => document.body.style.setProperty('padding-bottom', '600px'))
  touch = await TouchInput.create(page)
})

/**
 * All values are read in a single call, so they belong to the same moment.
 */
const viewState = () =>
  page.evaluate(() => {
    const { webChartPanelArray, panelPointsMap, showCrossLine } = window
    const [panel] = webChartPanelArray
    return {
      bars: panelPointsMap[panel.name].length,
      xOffset: panel.xOffset,
      yOffset: panel.yOffset,
      rateLevel: panel.rateLevel,
      yScale: panel._y_scale_ratio,
      crosshair: showCrossLine,
      scrolled: window.scrollY,
    }
  })

/** Waits until the chart has stopped coasting after a fast swipe. */
async function waitUntilStill(): Promise<void> {
  // NaN differs from every number, so the first check always reports a movement. With the offsets
  // 120, 180 and 180, the checks return true, true and false.
  let lastOffset = Number.NaN
  const hasMoved = async () => {
    const previousOffset = lastOffset
    lastOffset = (await viewState()).xOffset
    return lastOffset !== previousOffset
  }
  await expect.poll(hasMoved, { interval: 400 }).toBe(false)
}

/** Shows the chart inside the page (0), in full screen (1), or in full screen on a turned phone (2). */
async function setFullType(fullType: 0 | 1 | 2): Promise<void> {
  // The viewport gets its new size first, so that the chart is laid out for the turned or upright
  // screen when it changes its mode.
  await page.setViewportSize(fullType === 2 ? { width: 844, height: 390 } : { width: 390, height: 844 })
  await page.evaluate((json) => window.chartFullScreen(json), JSON.stringify({ fullType }))
  await page.evaluate(() => window.scrollTo(0, 0))
  // Waits until the panels have the height of their container.
  await page.waitForFunction(() => {
    const { height } = document.querySelector('#web-chart-container')!.getBoundingClientRect()
    // Both heights are rounded, because the container's height can be a fraction of a pixel.
    return Math.round(height) === Math.round(window.webChartPanelArray[0].height)
  })
}

test('in the small view, the first movement of a touch decides whether it moves the chart or scrolls the page', async () => {
  await setFullType(0)
  const initialState = await viewState()
  const { y: top } = (await page.locator('#web-chart-container').boundingBox())!
  // The first movement goes 150 px sideways and only 10 px down, so the touch belongs to the chart
  // until it ends. The later 330 px down must not scroll the page. From x = 100 to x = 240, the
  // chart moves by 140 px in total.
  await touch.swipe(
    [
      { x: 100, y: top + 40 },
      { x: 250, y: top + 50 },
      { x: 250, y: top + 380 },
      { x: 240, y: top + 40 },
    ],
    150,
    100,
  )
  expect(await viewState()).toMatchObject({ xOffset: initialState.xOffset + 140, scrolled: 0 })

  // This touch starts with 5 px sideways and 60 px up, so it scrolls the page, and the later 195
  // px to the right leave the chart where it was. The finger rises by 140 px in all, and the limit
  // of 100 below leaves room for a part that doesn't scroll.
  await touch.swipe(
    [
      { x: 100, y: top + 170 },
      { x: 105, y: top + 110 },
      { x: 300, y: top + 30 },
    ],
    150,
    100,
  )
  const finalState = await viewState()
  expect(finalState.xOffset).toBe(initialState.xOffset + 140)
  expect(finalState.scrolled).toBeGreaterThan(100)
})

/** The orientation of the phone, the `fullType` for it, the centre of the plot area, and a point on the price axis. */
const orientations = [
  ['an upright phone', 1, { x: 180, y: 400 }, { x: 370, y: 400 }],
  ['a turned phone', 2, { x: 400, y: 180 }, { x: 825, y: 180 }],
] as const

test.each(orientations)(
  'in full screen on %s, the chart handles all gestures',
  async (_, fullType, centre, axisPoint) => {
    await setFullType(fullType)
    const pointAt = (dx: number, dy = 0) => ({ x: centre.x + dx, y: centre.y + dy })
    let previousState = await viewState()
    // Offset and zoom are returned as differences from the previous call, the other values as they
    // are now. Each call also sets the new starting point, so a skipped call would add the effect
    // of one gesture to the next.
    const getChanges = async () => {
      const currentState = await viewState()
      const change = {
        ...currentState,
        xOffset: currentState.xOffset - previousState.xOffset,
        rateLevel: currentState.rateLevel - previousState.rateLevel,
      }
      previousState = currentState
      return change
    }

    await touch.swipe([pointAt(-100), pointAt(100, 150)], 150, 100)
    expect(await getChanges()).toMatchObject({ xOffset: 200, scrolled: 0 })

    // Without the last argument of the swipe above, the chart coasts after the finger has left.
    // The finger covers 150 px, so an offset of more than 250 px shows that the chart went on by
    // itself.
    await touch.swipe([pointAt(-100), pointAt(50)], 150)
    await waitUntilStill()
    expect((await getChanges()).xOffset).toBeGreaterThan(250)

    touch.press(pointAt(-50), pointAt(50))
    await touch.move([pointAt(-50), pointAt(50)], [pointAt(-100), pointAt(100)], 200)
    await touch.release()
    // A busy browser merges several movements of a finger into one. So the exact zoom level can't be predicted, and
    // neither can the scale of the price axis below.
    expect((await getChanges()).rateLevel).toBeGreaterThan(0)

    // The finger must rest until the crosshair appears. The same movement without this wait would
    // drag the chart, whereas now the offset stays 0.
    touch.press(centre)
    await page.waitForFunction(() => window.showCrossLine)
    await touch.move([centre], [pointAt(60, 20)], 100)
    await touch.release()
    expect(await getChanges()).toMatchObject({ crosshair: true, xOffset: 0 })
    await touch.tap(centre)
    expect(await getChanges()).toMatchObject({ crosshair: false, xOffset: 0 })

    await touch.swipe([axisPoint, { x: axisPoint.x, y: axisPoint.y + 100 }], 200)
    expect((await getChanges()).yScale).toBeGreaterThan(1)
    // `yOffset` is the absolute value here. So 80 also shows that the first swipe, which went 150
    // px down, has left no vertical offset behind.
    await touch.swipe([centre, pointAt(0, 80)], 200, 100)
    expect(await getChanges()).toMatchObject({ xOffset: 0, yOffset: 80 })
    await page.locator('.reset').click()
    expect(await getChanges()).toMatchObject({ yScale: 1, yOffset: 0 })
  },
)

test.each(orientations)(
  'on %s, a line can be drawn, moved, moved back with undo, and erased',
  async (_, fullType, centre) => {
    await setFullType(fullType)
    const pointAt = (dx: number, dy = 0) => ({ x: centre.x + dx, y: centre.y + dy })
    // The result is undefined if there is no such line, which is how the test recognises that it
    // has been erased.
    const linePrices = () =>
      page.evaluate(() => {
        const drawing = window._drawObjArray.find((obj) => obj.type === 9)
        return drawing?.points.map((point) => Number(point.yPrice))
      })
    const { xOffset } = await viewState()

    await activateTool(page, 9)
    await touch.tap(pointAt(-60))
    await touch.tap(pointAt(60))
    const initialPrices = (await linePrices())!
    expect(initialPrices).toHaveLength(2)

    // The drag starts on the second point of the line. Only this point may move, and its price
    // must rise, because y grows downwards on the screen.
    await touch.swipe([pointAt(60), pointAt(60, -80)], 200, 100)
    const [start, end] = (await linePrices())!
    expect(start).toBe(initialPrices[0])
    expect(end).toBeGreaterThan(initialPrices[1])

    await page.evaluate(() => window.webchart_history_center.cancel(window.webChartPanelArray[0].name))
    expect(await linePrices()).toEqual(initialPrices)

    // The undo has made the line level again, so it runs through the centre and a tap there hits
    // it. With its end still 80 px higher, it would pass 40 px above the tap.
    await activateTool(page, 4)
    await touch.tap(centre)
    expect(await linePrices()).toBeUndefined()
    await activateTool(page, 1)
    expect((await viewState()).xOffset, 'the chart hasn’t moved').toBe(xOffset)
  },
)

test('zooming in while a line is being drawn neither adds a point nor moves an existing line', async () => {
  await setFullType(1)
  const pointAt = (x: number, y: number) => ({ x: 180 + x, y: 400 + y })
  // `placedPoints` is undefined if no line is being drawn, and 0 or more otherwise. `prices` joins
  // the points of all finished lines, so an extra point and a moved one both change it.
  const lineState = () =>
    page.evaluate(() => {
      const { _curDrawingObj, _drawObjArray } = window
      const lines = _drawObjArray.filter(({ type }) => type === 9)
      return {
        placedPoints: _curDrawingObj?.points.filter(({ ing }) => ing === 1).length,
        prices: lines.flatMap(({ points }) => points.map(({ yPrice }) => yPrice)),
      }
    })
  const zoomInAt = async (x: number, y: number) => {
    const { rateLevel } = await viewState()
    touch.press(pointAt(x, y))
    // Two fingers never touch the screen at exactly the same time.
    await page.waitForTimeout(50)
    // The second call names both fingers, the first of them at its old place. They then move from
    // 100 px to 180 px apart.
    touch.press(pointAt(x, y), pointAt(x + 100, y))
    await touch.move([pointAt(x, y), pointAt(x + 100, y)], [pointAt(x - 40, y), pointAt(x + 140, y)], 200)
    await touch.release()
    // Without this check, the test would also pass if the page had ignored the gesture.
    expect((await viewState()).rateLevel).toBeGreaterThan(rateLevel)
  }
  await activateTool(page, 9)
  await touch.tap(pointAt(60, 40))
  await zoomInAt(-50, 0)
  expect(await lineState()).toEqual({ placedPoints: 1, prices: [] })
  await touch.tap(pointAt(-60, -60))
  const { prices } = await lineState()
  expect(prices).toHaveLength(2)
  // The first finger lands exactly on the second point of the finished line. It is alone there for
  // 50 ms, which must not start a drag of that point.
  await zoomInAt(-60, -60)
  expect(await lineState()).toEqual({ placedPoints: undefined, prices })
  await page.evaluate(() => window.webchart_history_center.cancel(window.webChartPanelArray[0].name))
})

/** Adds older bars until the chart has 20,000, and scrolls to about its middle. */
const showLongHistory = () =>
  page.evaluate(() => {
    const { webChartPanelArray, panelPointsMap, webChart_SetMainPanelXOffset } = window
    const [panel] = webChartPanelArray
    const bars = panelPointsMap[panel.name]
    // The bars run from the newest to the oldest, so older ones are added at the end. Each copy
    // takes its prices from one of the first 400 bars: at a length of 450, it repeats bar 50. Its
    // `te` is the `t` of the bar before it in the list, which leaves no gap in time.
    while (bars.length < 20_000) {
      const { t } = bars[bars.length - 1]
      bars.push({ ...bars[bars.length % 400], t: t - 3_600_000, te: t })
    }
    webChart_SetMainPanelXOffset(panel, 60_000)
  })

/**
 * Returns a list that gets an entry for each movement of a finger: by how many frames the chart shows it late. 0 if the
 * next frame after the movement shows it.
 */
const recordFrameDelays = () =>
  page.evaluateHandle(() => {
    const delays: number[] = []
    let frame = 0
    let frameTime = 0
    let movementFrames: number[] = []
    // A canvas returns the same context object on every call, so the replaced method below also
    // catches the calls of the chart.
    const ctx = window.webChartPanelArray[0].offscreenCanvas.getContext('2d')!
    // Clearing the canvas is taken as the start of a redraw. The original method is called through
    // the prototype, because `ctx.clearRect` would call this function again.
    ctx.clearRect = (...area) => {
      CanvasRenderingContext2D.prototype.clearRect.apply(ctx, area)
      // A movement during frame 10 is stored as 11, the first frame that can show it. A redraw in
      // frame 11 gives a delay of 0, one in frame 13 a delay of 2. Movements wait in the list
      // until a redraw happens, so a skipped frame makes them later instead of losing them.
      delays.push(...movementFrames.map((movementFrame) => frame - movementFrame))
      movementFrames = []
    }
    // In the capture phase, the document gets the event before the elements below it, so their
    // handlers can't hide a movement from the count.
    document.addEventListener('touchmove', () => movementFrames.push(frame + 1), { capture: true, passive: true })
    // All callbacks of a frame get the same time. The first one counts the frame, whichever script has requested it.
    const { requestAnimationFrame } = window
    window.requestAnimationFrame = (callback) =>
      requestAnimationFrame((time) => {
        if (time > frameTime) frame += 1
        frameTime = time
        callback(time)
      })
    // This loop asks for every frame, even if the chart doesn't. Otherwise idle frames wouldn't be
    // counted and delays would look too short.
    const requestEachFrame = () => window.requestAnimationFrame(requestEachFrame)
    requestEachFrame()
    return delays
  })

/**
 * Returns the processor time in ms of each call of the page's scripts during `act`. A busy machine delays these calls,
 * but doesn't increase their processor time.
 */
async function scriptTimesDuring(act: () => Promise<void>): Promise<number[]> {
  await browser.startTracing(page, { categories: ['devtools.timeline'] })
  let trace = ''
  // Tracing also stops if `act` fails, so that the browser can start another trace later. The
  // error is still passed on.
  await act().finally(async () => {
    trace = String(await browser.stopTracing())
  })
  // `tdur` is in microseconds: 7500 becomes 7.5 ms.
  const { traceEvents }: { traceEvents: { name: string; tdur?: number }[] } = JSON.parse(trace)
  // A call that hasn't ended has no duration.
  return traceEvents.flatMap(({ name, tdur }) => (name === 'FunctionCall' && tdur !== undefined ? [tdur / 1000] : []))
}

/**
 * Sorts a copy, so the caller's list keeps its order. Of 200 values it returns the one at index
 * 198, which leaves one above it. An empty list gives undefined, which the comparisons reject, so
 * the test can't pass without measurements.
 */
const percentile99 = (values: readonly number[]) => [...values].sort((a, b) => a - b)[Math.floor(values.length * 0.99)]

test('a chart with 20,000 bars follows the fingers without delay', async () => {
  await setFullType(1)
  await showLongHistory()
  const delaysHandle = await recordFrameDelays()
  const [left, right] = [
    { x: 60, y: 300 },
    { x: 300, y: 320 },
  ]
  const [innerLeft, innerRight] = [
    { x: 160, y: 300 },
    { x: 200, y: 300 },
  ]
  const scriptTimes = await scriptTimesDuring(async () => {
    for (let round = 0; round < 3; round++) {
      await touch.swipe([left, right, left, right], 400, 50)
      await touch.swipe([right, left], 120)
      // Waits while the chart coasts.
      await page.waitForTimeout(700)
      touch.press(left, right)
      await touch.move([left, right], [innerLeft, innerRight], 400)
      await touch.move([innerLeft, innerRight], [left, right], 400)
      await touch.release()
    }
  })
  // The handle refers to the list inside the page, which has grown since. Its content is copied
  // only now, after the last gesture.
  const delays = await delaysHandle.jsonValue()
  expect(percentile99(delays)).toBeLessThanOrEqual(1)
  // Limits: 99 % of the calls take less than half a frame, and no call takes so long that a user notices it.
  expect(percentile99(scriptTimes)).toBeLessThan(8)
  expect(Math.max(...scriptTimes)).toBeLessThan(50)
})

test('a manually set price scale shows the same prices in the small view, in full screen and on a turned phone', async () => {
  await setFullType(0)
  const axisPoint = (y: number) => ({ x: 370, y })
  const box = await page.locator('.web-chart-canvas').first().boundingBox()
  const middle = box!.y + box!.height / 2
  // Dragging the price axis sets the scale by hand. The next swipe also shifts the prices, so both
  // settings must survive the changes of layout.
  await touch.swipe([axisPoint(middle), axisPoint(middle + 60)], 150, 100)
  await touch.swipe(
    [
      { x: 100, y: middle },
      { x: 200, y: middle + 40 },
    ],
    150,
    100,
  )
  const priceRange = () =>
    page.evaluate(() => {
      const { webChartPanelArray, getValueByY } = window
      const [panel] = webChartPanelArray
      // The time axis takes up the bottom of the panel if it is visible, so the plot ends above
      // it. The prices at both ends of the plot describe the whole scale.
      const height = panel.height - (panel.x_axis.visibility ? panel.x_axis.height : 0)
      return { height, ends: [getValueByY(0, panel), getValueByY(height, panel)].map(Number) }
    })
  const initialRange = await priceRange()
  for (const fullType of [1, 2, 0]) {
    await page.setViewportSize(fullType === 2 ? { width: 844, height: 390 } : { width: 390, height: 844 })
    await page.evaluate((json) => window.chartFullScreen(json), JSON.stringify({ fullType }))
    // The prices are read only after the plot has its new height. Before that, they would still
    // come from the old layout and match without proving anything. The last round returns to the
    // small view, so the height must be the initial one again.
    await expect.poll(async () => (await priceRange()).height === initialRange.height).toBe(fullType === 0)
    const { ends } = await priceRange()
    // One decimal place allows a difference of less than 0.05.
    for (const [i, price] of ends.entries()) expect(price).toBeCloseTo(initialRange.ends[i], 1)
  }
})
