/*
 * Checks the drawing tools for price forecasts, copied bars and random candle forecasts, partly as
 * plain calculations and partly by painting. The calculation tests pass bare numbers to exported
 * helpers and compare exact or nearly equal results. The painting tests build a panel of generated
 * bars, look the tool up in `drawToolModules` and inspect what `draw` leaves on the drawing. That
 * lookup needs the tool's module to have been imported, which is why one import binds no name.
 */
import { afterEach, expect, test } from 'vitest'
import { seededRandom } from '../../../standin/market/random'
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { convertDisplayXy2PanelIdxPrice, createNewDrawingObj } from '../objects/drawObj'
import { drawToolModules } from '../objects/kinds'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { barsPatternMode } from '../vocabulary/drawToolOptions'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { measureBars } from './bars_pattern'
import './kline_forecast'
import { hasMissedTarget, sourceBoxOf, targetBoxOf } from './price_forecast'
import { type ForecastCandle, fitLeg } from './shared/forecastCandles'

// The result has three states: false once the target is reached, true once the bar has ended
// without reaching it, and undefined while that is still open. Touching counts as reaching: a
// target of 10.2 equals the high, and 9.1 equals the low.
test.each([
  { when: 'the unfinished bar has risen to the target', target: 10.2, hasBarEnded: false, failed: false },
  { when: 'the unfinished bar is still below the target', target: 10.3, hasBarEnded: false, failed: undefined },
  { when: 'the bar has ended below the target', target: 10.3, hasBarEnded: true, failed: true },
  { when: 'the bar has fallen to a lower target', target: 9.1, hasBarEnded: true, failed: false },
  { when: 'the bar has ended above a lower target', target: 8.9, hasBarEnded: true, failed: true },
  { when: 'the target is the price at the start', target: 9.5, hasBarEnded: true, failed: false },
])('hasMissedTarget returns $failed if $when', ({ target, hasBarEnded, failed }) => {
  expect(hasMissedTarget({ h: 10.2, l: 9.1 }, 9.5, target, hasBarEnded)).toBe(failed)
})

test("the boxes of a price forecast don't cover its curve, and stay in the plot if possible", () => {
  const plot = { left: 0, top: 0, right: 300, bottom: 300 }
  const source = { x: 50, y: 100 }
  const boxPositions = (target: { x: number; y: number }) =>
    [sourceBoxOf(source, target, 80), targetBoxOf(source, target, 150, plot)].map(({ x, y }) => [x, y])
  // The target lies above the source, so the source box goes below its point (100 + 12 = 112) and
  // the target box above its own.
  expect(boxPositions({ x: 150, y: 60 })).toEqual([
    [20, 112],
    [120, 6],
  ])
  // With a falling target the boxes swap sides. A left edge 30 px before the target would be 170,
  // but a box 150 wide would then end at 320, so it moves left to 150 to end at the plot's border,
  // 300.
  expect(boxPositions({ x: 200, y: 160 })).toEqual([
    [20, 46],
    [150, 172],
  ])
  // The box must stay near the target, so that its tail reaches the target.
  expect(boxPositions({ x: 290, y: 160 })[1]).toEqual([170, 172])
})

test('the bars pattern tool stores the copied prices and times as fractions of the distances between its corners', () => {
  // The newest bar comes first.
  const bars = [
    { o: 14, h: 16, l: 12, c: 15 },
    { o: 10, h: 15, l: 9, c: 14 },
    { o: 9, h: 11, l: 8, c: 10 },
  ]
  const ratios = (mode: number, chosenBars = bars) =>
    measureBars(chosenBars, mode).copiedBars.map(({ xRatio, yTopR, yBottomR }) => [xRatio, yTopR, yBottomR])
  // The corners here are the oldest bar's high, 11, and the newest bar's low, 12, so one unit is a
  // price distance of 1. The newest high gives (16 - 11) / 1 = 5, and the middle low gives (9 -
  // 11) / 1 = -2.
  expect(ratios(barsPatternMode.HIGH_LOW)).toEqual([
    [1, 5, 1],
    [0.5, 4, -2],
    [0, 0, -3],
  ])
  // Closes run from 10 to 15, so the middle one is (14 - 10) / 5 = 0.8.
  expect(ratios(barsPatternMode.CLOSE)).toEqual([
    [1, 1, 1],
    [0.5, 0.8, 0.8],
    [0, 0, 0],
  ])
  // A single bar has no distance between its corners. The fractions must be 0, not the NaN that 0
  // / 0 would give.
  expect(ratios(barsPatternMode.CLOSE, bars.slice(0, 1))).toEqual([[0, 0, 0]])
})

test('the bars pattern tool places the copy above the copied bars, and can mirror and flip it', () => {
  const panel = addPanel('main', makeBars(100), { stock: { symbolId: 'S' }, period: 'H1', x: 5, y: 7 })
  webChart_RedrawPanel(panel)
  const tool = drawToolModules.find(webChart_ToolType.BARS_PATTERN)!
  const ctx = document.createElement('canvas').getContext('2d')!
  const createPattern = (...indices: number[]) => {
    // The panel starts at x 5, so the points include that offset, while the painted lines below
    // are compared without it.
    const points = indices.map((index) => ({ x: getXValueByIdx(index, panel) + panel.x, y: 100, ing: 1 }))
    const drawing = Object.assign(createNewDrawingObj(webChart_ToolType.BARS_PATTERN, panel), { points })
    tool.drawFinish?.(drawing, panel)
    convertDisplayXy2PanelIdxPrice(drawing, panel)
    drawing.status = webChart_DrawObjStatus.normal
    for (const point of drawing.points) point.y = getYaxisValue(Number(point.yPrice), panel)
    tool.draw(ctx, drawing, panel)
    return drawing
  }
  const pattern = createPattern(20, 8)
  const paintedLines = () => JSON.stringify(pattern.assistSelect)
  // The order in which the two ends are placed must not matter.
  expect(createPattern(8, 20).assistSelect).toEqual(pattern.assistSelect)

  const bars = makeBars(100)
  const [[top, bottom]] = pattern.assistSelect as { x: number; y: number }[][]
  // Both ends count: bars 8 to 20 are 13 bars.
  expect(pattern.kLineData).toHaveLength(13)
  expect(top.x).toBe(getXValueByIdx(8, panel))
  expect(top.y).toBeCloseTo(getYaxisValue(bars[8].h, panel) - 40, 0)
  expect(bottom.y).toBeCloseTo(getYaxisValue(bars[8].l, panel) - 40, 0)

  // Kept as text, so that later paints can't change the values being compared.
  const originalLines = paintedLines()
  for (const option of ['mirror', 'overturn']) {
    pattern[option] = true
    tool.draw(ctx, pattern, panel)
    expect(paintedLines()).not.toBe(originalLines)
    pattern[option] = false
    tool.draw(ctx, pattern, panel)
    expect(paintedLines()).toBe(originalLines)
  }
})

test('a candle forecast that would need too many candles on a short period is painted as a line', () => {
  const panel = addPanel('main', makeBars(100))
  const ctx = document.createElement('canvas').getContext('2d')!
  const forecast = createNewDrawingObj(webChart_ToolType.GHOST_FEED, panel)
  forecast.status = webChart_DrawObjStatus.normal
  const storedLegs = [4000, 6000].map((slotCount) => {
    forecast.points = [0, -slotCount].map((index) => ({ x: getXValueByIdx(index, panel), y: 100 }))
    drawToolModules.find(forecast.type)?.draw(ctx, forecast, panel)
    return forecast.kLineStep.map(({ kLineArr }: { kLineArr: readonly object[] }) => kLineArr.length)
  })
  // Both passes share one drawing, so their order matters: the first stores 4000 candles, and the
  // second, too long for candles, must leave those untouched.
  expect(storedLegs, 'the candles of the longer period are kept').toEqual([[4000], [4000]])
})

test('the random candles of a forecast stay near the line between its points, even after the points have moved', () => {
  const random = seededRandom(1)
  const legPosition = (n: number, startYprice: number, endYprice: number) => {
    const [start, end] = [0, n - 1].map((slot) => ({ x: 10 * slot, y: 0, xIdx: 5 - slot }))
    return { start, end, endIndex: 1, n, startYprice, endYprice }
  }
  const position = legPosition(3001, 100, 400)
  const emptyLeg = { ...position, kLineArr: [], Bh: 2 }
  const leg = fitLeg(emptyLeg, position, random)
  const fractionOf = (isMatch: (candle: ForecastCandle) => boolean) => leg.kLineArr.filter(isMatch).length / 3000
  expect(leg.kLineArr).toHaveLength(3000)
  // The shares follow from the chances for a sloped leg: 3% dojis and 35% against the leg leave
  // 62% rising. The tolerance is 0.05.
  expect(fractionOf(({ o, c }) => c > o)).toBeCloseTo(0.62, 1)
  expect(fractionOf(({ o, c }) => c === o)).toBeCloseTo(0.03, 1)
  // The line rises by 300 over 3000 slots, hence `i / 10`. With a candle size of 2, a close strays
  // at most 0.38 * 2 = 0.76. Wicks stay within 2 of the line unless the body itself reaches
  // further. The limits add 0.01 for rounding.
  const misplacedCandles = leg.kLineArr.filter(({ o, h, l, c }, i) => {
    const linePrice = 100 + i / 10
    const [top, bottom] = [Math.max(o, c), Math.min(o, c)]
    return (
      Math.abs(c - linePrice) > 0.77 ||
      h < top ||
      l > bottom ||
      h > Math.max(linePrice + 2.01, top) ||
      l < Math.min(linePrice - 2.01, bottom)
    )
  })
  expect(misplacedCandles).toEqual([])

  const movedLeg = fitLeg(leg, legPosition(11, 90, 80), random)
  expect(movedLeg.kLineArr).toHaveLength(10)
  // Candle 5 was made around 100 + 0.5 = 100.5, and the moved line passes 90 - 5 = 85 there. Its
  // distance from the line must survive the move.
  expect(movedLeg.kLineArr[5].c - 85).toBeCloseTo(leg.kLineArr[5].c - 100.5)
  const longerLeg = fitLeg(movedLeg, legPosition(13, 90, 78), random)
  expect(longerLeg.kLineArr).toHaveLength(12)
  // Both legs start at 90 and fall by 1 per slot, so lengthening must not shift the candles that
  // already exist.
  expect(longerLeg.kLineArr[5].o).toBeCloseTo(movedLeg.kLineArr[5].o)
  // Other programs that read saved charts need all these fields, in old and new candles.
  expect(longerLeg).toMatchObject({ a: -1, b: 90, D: 2, endIndex: 1, start: { x: 0 }, end: { x: 120 } })
  for (const [i, { o, h, l, c, ...rest }] of longerLeg.kLineArr.entries()) {
    expect(rest).toEqual({ x: 10 * i, xIdx: 5 - i, bo: o, bh: h, bl: l, bc: c, bxIdx: 5 - i })
  }
})

// Applies to the tests above as well, because hooks are registered before the first test runs.
afterEach(clearCharts)
