/*
 * Drives the anchored VWAP tool through simulated taps, drags and repaints on a chart page, and
 * compares its painted lines with averages computed independently here. The tests share one panel
 * and one bar array, both rebuilt before each test, in which index 0 is the newest bar and higher
 * indices are older. The tool computes its lines while painting, so a test changes bars or
 * options, calls `webChart_refresh_now`, and only then reads the drawing. Prices are compared as y
 * positions, after conversion with the panel's price scale.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { webchart_history_center } from '../history/log'
import { getMouseInDrawObj } from '../objects/hitTest'
import { drawToolModules } from '../objects/kinds'
import { createIndicator, webChart_NewIndexType } from '../panels/addIndicator'
import { webChart_CreatePanelParam } from '../panels/boxes'
import { webChart_SetCurrentToolType } from '../panels/currentTool'
import '../panels/undoObjects'
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray, engine, panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'
import { startChartPage } from '../testing/chartPage'
import { clearCharts, makeBars } from '../testing/fixtures'
import { startDragAt, tapAt } from '../testing/touches'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import '../index/shock_rsi'
import './all'

let panel: _PanelParam
let bars: KLinePoint[]

beforeAll(() => {
  startChartPage()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
beforeEach(() => {
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  // Bars 0, 4, 8 and so on have no volume, and the others have 1 to 7. The newest bar is thus one
  // of those that must be weighted as 1.
  bars = makeBars(300).map((bar, i) => ({ ...bar, v: i % 4 === 0 ? 0 : 1 + (i % 7) }))
  // The panel holds the same array as `bars`, so a test that replaces or inserts an element
  // changes the chart's data directly.
  panelPointsMap.main = bars
  webChart_refresh_now(panel)
})
afterEach(() => {
  clearCharts()
  webchart_history_center.cleanAll()
  // The engine is a module-level object that outlives a test. A leftover selection could change
  // what the next test's first tap does.
  Object.assign(engine, { _curDrawingObj: null, _prevClickedDrawObjName: null, _prev_selected_drawobj: null })
})

/**
 * The result is relative to the panel, so taps and drags add `panel.x`. A negative index is to the
 * right of the newest bar.
 */
const xOf = (index: number) => getXValueByIdx(index, panel)

function addVwap(index: number): DrawObj {
  webChart_SetCurrentToolType(T.ANCHORED_VWAP)
  tapAt(panel.x + xOf(index), 150)
  // The anchor's price, the line segments and the newest average are set by the paint, so the
  // drawing is complete only after it.
  webChart_refresh_now(panel)
  return _drawObjArray.filter(({ type }) => type < 200)[0]
}

/**
 * Calculates the average price and the deviation at the newest bar by their definitions, to compare them with
 * the results of the tool.
 */
function expectedVwap(anchor: number) {
  const averages: number[] = []
  let [sum, weight] = [0, 0]
  // `slice` copies the bars, so `reverse` leaves the shared array alone. The sums run from the
  // anchor to the newest bar, which puts the newest average at index `anchor`.
  for (const { h, l, c, v } of bars.slice(0, anchor + 1).reverse()) {
    sum += ((h + l + c) / 3) * (v || 1)
    weight += v || 1
    averages.push(sum / weight)
  }
  const mean = averages.reduce((total, value) => total + value) / averages.length
  // The deviation is that of the running averages around their own mean, not that of the prices.
  // Averages of 10, 11 and 12 have squares of 1 + 0 + 1, which gives √(2/3) ≈ 0.82.
  const squares = averages.reduce((total, value) => total + (value - mean) ** 2, 0)
  return { average: averages[anchor], deviation: Math.sqrt(squares / averages.length) }
}

type Segment = [{ x: number; y: number }, { x: number; y: number }]
/** Returns the y positions of all painted lines at the newest bar. */
const lineEndsOf = ({ assistSelect }: DrawObj) =>
  (assistSelect as Segment[]).filter(([, to]) => Math.abs(to.x - xOf(0)) < 0.01).map(([, { y }]) => y)

/**
 * The prices must be in paint order: the average, then the upper bands, then the lower ones. The
 * length check also catches a line that should be hidden.
 */
function expectEnds(drawing: DrawObj, prices: readonly number[]): void {
  const ends = lineEndsOf(drawing)
  expect(ends).toHaveLength(prices.length)
  prices.forEach((price, i) => {
    expect(ends[i]).toBeCloseTo(getYaxisValue(price, panel), 3)
  })
}

test('an anchored VWAP and its bands are updated after each tick, new bar and changed setting', () => {
  const drawing = addVwap(20)
  const [anchorBar] = bars.slice(20)
  const expectStandardBands = (anchor: number) => {
    const { average, deviation } = expectedVwap(anchor)
    expectEnds(drawing, [average, average + 1.68 * deviation, average - 1.68 * deviation])
    expect(drawToolModules.find(drawing.type)?.priceTags?.(drawing, panel)?.[0].y).toBeCloseTo(
      getYaxisValue(average, panel),
      3,
    )
  }
  expectStandardBands(20)
  expect(drawing.points[0].yPrice).toBeCloseTo((anchorBar.h + anchorBar.l + anchorBar.c) / 3)

  // A tick: only the newest bar changes, so the tool can reuse its cached steps for the older
  // bars.
  bars[0] = { ...bars[0], c: bars[0].h, v: 90 }
  webChart_refresh_now(panel)
  expectStandardBands(20)
  // The new bar starts where the previous one ends and lasts equally long: after a bar from 60 to
  // 120 comes one from 120 to 180. It shifts the anchor's bar from index 20 to 21.
  bars.unshift({ ...bars[0], t: bars[0].te, te: 2 * bars[0].te - bars[0].t, v: 3 })
  webChart_refresh_now(panel)
  expectStandardBands(21)

  Object.assign(drawing, { calcMode: 'Percentage', bands0: false, bands1: true, bands1Multiple: '0.5' })
  // Switches off the lower line of the second pair. Only its upper line remains, 0.5% above the
  // average, and its multiple is given as a string.
  drawing.lineList[1][1].selected = false
  webChart_refresh_now(panel)
  const { average } = expectedVwap(21)
  expectEnds(drawing, [average, average * 1.005])
})

test('a VWAP that is placed in the future is anchored at the newest bar', () => {
  const drawing = addVwap(-2)
  expect(drawing.points[0].t).toBe(bars[0].t)
  expect(drawing.dataRemember.data.res).toEqual([expect.closeTo(expectedVwap(0).average)])
})

test('a drag moves the anchor of a VWAP only horizontally', () => {
  const drawing = addVwap(0)
  const { x, y } = drawing.points[0]
  const drag = startDragAt(panel.x + x, panel.y + y)
  drag.moveTo(panel.x + xOf(5), panel.y + y)
  drag.moveTo(panel.x + xOf(10), panel.y + y)
  drag.lift()
  webChart_refresh_now(panel)
  expect(drawing.points[0].t).toBe(bars[10].t)
  const { average } = expectedVwap(10)
  expect(drawing.dataRemember.data.res[0]).toBeCloseTo(average)
  // A vertical drag doesn't move the anchor.
  const undoStepCount = () => webchart_history_center.data.main.h.length
  // Counted after the horizontal drag, so that only a step added by the vertical drag would make a
  // difference.
  const previousCount = undoStepCount()
  const verticalDrag = startDragAt(panel.x + xOf(10), panel.y + drawing.points[0].y)
  verticalDrag.moveTo(panel.x + xOf(10), panel.y + drawing.points[0].y - 30)
  verticalDrag.lift()
  webChart_refresh_now(panel)
  expect([drawing.points[0].t, undoStepCount()]).toEqual([bars[10].t, previousCount])
})

test("a VWAP is hidden while the bar of its anchor isn't loaded", () => {
  const drawing = addVwap(10)
  const anchorTime = drawing.points[0].t
  // First the anchor is newer than all loaded bars, then older than all of them. Its time must
  // survive both, or the line couldn't return at its old place.
  for (const loadedBars of [bars.slice(50), bars.slice(0, 5)]) {
    panelPointsMap.main = loadedBars
    webChart_refresh_now(panel)
    expect([drawing.points[0].t, lineEndsOf(drawing)]).toEqual([anchorTime, []])
    expect(drawToolModules.find(drawing.type)?.priceTags?.(drawing, panel)).toBeUndefined()
  }
})

test('an anchored VWAP that was placed in a sub-panel moves to the main panel', () => {
  webChart_NewIndexType(createIndicator(T.INDEX_SHOCK_RSI), panel, true, false)
  webChart_refresh_now(panel)
  const [subPanel] = panel.child
  webChart_SetCurrentToolType(T.ANCHORED_VWAP)
  tapAt(subPanel.x + xOf(20), subPanel.y + 20)
  const drawing = _drawObjArray.find(({ type }) => type === T.ANCHORED_VWAP)!
  // The paint that moves the drawing to the main panel returns before it draws any lines, so they
  // need a further paint.
  webChart_refresh_now(panel)
  expect([drawing.belong, drawing.points[0].t]).toEqual(['main', bars[20].t])
  expect(lineEndsOf(drawing)).toHaveLength(3)
})

test('the eraser hits a VWAP between its first pair of bands, even if the lines of these bands are switched off', () => {
  const drawing = addVwap(20)
  Object.assign(drawing, { calcMode: 'Percentage', bands0: false, bands0Multiple: 5 })
  webChart_refresh_now(panel)
  // The bands are 5% from the average, so a point 2.5% above it is inside the background but away
  // from the average line. Bar 25 is older than the anchor at bar 20, where there is no
  // background.
  const y = getYaxisValue(expectedVwap(20).average * 1.025, panel)
  const isHitAt = (index: number) => getMouseInDrawObj(xOf(index), y, panel) === drawing
  expect([isHitAt(3), isHitAt(25)]).toEqual([true, false])
  drawing.tendency.showBg = false
  expect(isHitAt(3)).toBe(false)
})
