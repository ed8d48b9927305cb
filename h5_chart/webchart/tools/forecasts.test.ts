import { afterEach, expect, test } from 'vitest'
import { chanceFrom } from '../../../standin/market/random'
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { convertDisplayXy2PanelIdxPrice, createNewDrawingObj } from '../objects/drawObj'
import { drawToolModules } from '../objects/kinds'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { barsPatternMode } from '../vocabulary/drawToolOptions'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { shapeOf } from './bars_pattern'
import { boxesAt, hasFailed } from './price_forecast'
import { type ForecastCandle, fitLeg } from './shared/forecastCandles'

test.each([
  { when: 'a rise is reached before the bar ends', target: 10.2, hasEnded: false, failed: false },
  { when: 'a rise is not reached yet', target: 10.3, hasEnded: false, failed: undefined },
  { when: 'a rise has been missed', target: 10.3, hasEnded: true, failed: true },
  { when: 'a fall is reached', target: 9.1, hasEnded: true, failed: false },
  { when: 'a fall has been missed', target: 8.9, hasEnded: true, failed: true },
  { when: 'the price was to stay', target: 9.5, hasEnded: true, failed: false },
])('$when', ({ target, hasEnded, failed }) => {
  expect(hasFailed({ h: 10.2, l: 9.1 }, 9.5, target, hasEnded)).toBe(failed)
})

test('the boxes of a forecast stand outside its way and inside the plot', () => {
  const plot = { left: 0, top: 0, right: 300, bottom: 300 }
  const placesOf = (target: { x: number; y: number }) =>
    boxesAt({ x: 50, y: 100 }, target, [80, 150], plot).map(({ x, y }) => [x, y])
  expect(placesOf({ x: 150, y: 60 })).toEqual([
    [20, 112],
    [120, 6],
  ])
  expect(placesOf({ x: 200, y: 160 })).toEqual([
    [20, 46],
    [150, 172],
  ])
  // No farther left than its pointer allows.
  expect(placesOf({ x: 290, y: 160 })[1]).toEqual([170, 172])
})

test('copied bars keep their shape between the corners', () => {
  // Newest first.
  const bars = [
    { o: 14, h: 16, l: 12, c: 15 },
    { o: 10, h: 15, l: 9, c: 14 },
    { o: 9, h: 11, l: 8, c: 10 },
  ]
  const ratios = (mode: number, run = bars) =>
    shapeOf(run, mode).shape.map(({ xRatio, yTopR, yBottomR }) => [xRatio, yTopR, yBottomR])
  expect(ratios(barsPatternMode.HIGH_LOW)).toEqual([
    [1, 5, 1],
    [0.5, 4, -2],
    [0, 0, -3],
  ])
  expect(ratios(barsPatternMode.CLOSE)).toEqual([
    [1, 1, 1],
    [0.5, 0.8, 0.8],
    [0, 0, 0],
  ])
  expect(ratios(barsPatternMode.CLOSE, bars.slice(0, 1))).toEqual([[0, 0, 0]])
})

test('a copy of bars starts above its run, whatever the order of the taps, and turns over and back', () => {
  const panel = addPanel('main', makeBars(100), { stock: { symbolId: 'S' }, period: 'H1', x: 5, y: 7 })
  webChart_RedrawPanel(panel)
  const tool = drawToolModules.find(webChart_ToolType.BARS_PATTERN)!
  const ctx = document.createElement('canvas').getContext('2d')!
  const copyOf = (...indices: number[]) => {
    const points = indices.map((index) => ({ x: getXValueByIdx(index, panel) + panel.x, y: 100, ing: 1 }))
    const copy = Object.assign(createNewDrawingObj(webChart_ToolType.BARS_PATTERN, panel), { points })
    tool.drawFinish?.(copy, panel)
    convertDisplayXy2PanelIdxPrice(copy, panel)
    copy.status = webChart_DrawObjStatus.normal
    for (const point of copy.points) point.y = getYaxisValue(Number(point.yPrice), panel)
    tool.draw(ctx, copy, panel)
    return copy
  }
  const copy = copyOf(20, 8)
  const lines = () => JSON.stringify(copy.assistSelect)
  expect(copyOf(8, 20).assistSelect).toEqual(copy.assistSelect)

  const bars = makeBars(100)
  const [[top, bottom]] = copy.assistSelect as { x: number; y: number }[][]
  expect(copy.kLineData).toHaveLength(13)
  expect(top.x).toBe(getXValueByIdx(8, panel))
  expect(top.y).toBeCloseTo(getYaxisValue(bars[8].h, panel) - 40, 0)
  expect(bottom.y).toBeCloseTo(getYaxisValue(bars[8].l, panel) - 40, 0)

  const before = lines()
  for (const turn of ['mirror', 'overturn']) {
    copy[turn] = true
    tool.draw(ctx, copy, panel)
    expect(lines()).not.toBe(before)
    copy[turn] = false
    tool.draw(ctx, copy, panel)
    expect(lines()).toBe(before)
  }
})

test('made-up candles wander around their leg, and keep their distance from it when it turns', () => {
  const random = chanceFrom(1)
  const placeAt = (n: number, startYprice: number, endYprice: number) => {
    const [start, end] = [0, n - 1].map((slot) => ({ x: 10 * slot, y: 0, xIdx: 5 - slot }))
    return { start, end, endIndex: 1, n, startYprice, endYprice }
  }
  const place = placeAt(3001, 100, 400)
  const empty = { ...place, kLineArr: [], Bh: 2 }
  const leg = fitLeg(empty, place, random)
  const count = (isSuch: (candle: ForecastCandle) => boolean) => leg.kLineArr.filter(isSuch).length / 3000
  expect(leg.kLineArr).toHaveLength(3000)
  expect(count(({ o, c }) => c > o)).toBeCloseTo(0.62, 1)
  expect(count(({ o, c }) => c === o)).toBeCloseTo(0.03, 1)
  const astray = leg.kLineArr.filter(({ o, h, l, c }, i) => {
    const line = 100 + i / 10
    const [top, bottom] = [Math.max(o, c), Math.min(o, c)]
    return (
      Math.abs(c - line) > 0.77 ||
      h < top ||
      l > bottom ||
      h > Math.max(line + 2.01, top) ||
      l < Math.min(line - 2.01, bottom)
    )
  })
  expect(astray).toEqual([])

  const turned = fitLeg(leg, placeAt(11, 90, 80), random)
  expect(turned.kLineArr).toHaveLength(10)
  expect(turned.kLineArr[5].c - 85).toBeCloseTo(leg.kLineArr[5].c - 100.5)
  const longer = fitLeg(turned, placeAt(13, 90, 78), random)
  expect(longer.kLineArr).toHaveLength(12)
  expect(longer.kLineArr[5].o).toBeCloseTo(turned.kLineArr[5].o)
  // Other readers of a stored chart find what they go on from, in old and new candles alike.
  expect(longer).toMatchObject({ a: -1, b: 90, D: 2, endIndex: 1, start: { x: 0 }, end: { x: 120 } })
  for (const [i, { o, h, l, c, ...rest }] of longer.kLineArr.entries()) {
    expect(rest).toEqual({ x: 10 * i, xIdx: 5 - i, bo: o, bh: h, bl: l, bc: c, bxIdx: 5 - i })
  }
})

afterEach(clearCharts)
