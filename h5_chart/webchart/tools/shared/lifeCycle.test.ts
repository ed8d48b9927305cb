/*
 * Plays taps, touch moves and touch ends against a chart built from generated bars, then checks
 * the messages, points, undo steps and active tool that result. Before each test a new chart is
 * opened and a message recorder registered; `engine`, the history and the list of drawings are
 * shared by all tests and reset afterwards. A drawing tool must be activated before the first tap,
 * or the tap starts nothing. Tap positions come from bar indices and prices, so the expected
 * values don't depend on the scale of the chart.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { webchart_history_center } from '../../history/log'
import { convertPanelIdxPrice2PanelXy, createNewDrawingObj } from '../../objects/drawObj'
import { webChart_CopyDrawObj } from '../../panels/copyDrawing'
import { webChart_SetCurrentToolType } from '../../panels/currentTool'
import { webChart_RedrawPanel } from '../../render/panelRedraw'
import { _drawObjArray, engine, panelPointsMap } from '../../state/engine'
import { msgHandlerMap, webChart_registerMsgHandler } from '../../state/messages'
import type { _PanelParam, DrawObj } from '../../state/records'
import { addPanel, clearCharts, makeBars } from '../../testing/fixtures'
import { magnetType, webChart_DrawObjStatus, webChart_msgType, webChartPanelType } from '../../vocabulary/enumerations'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import {
  type DrawEndKind,
  dotToolsPointIsDrawingObj,
  drawEndKind,
  finishDrawingObj,
  finishEditDrawObj,
  setDrawingLastPoint,
} from './lifeCycle'

let main: _PanelParam
let subPanel: _PanelParam
/**
 * The handler registered before each test reads this variable at every message, so a test can drop
 * earlier messages by assigning a new array.
 */
let messages: string[]

/**
 * Opens a chart that isn't at the corner of the display canvas. Otherwise, a test couldn't tell panel
 * pixels from display pixels.
 */
function openChart(bars = makeBars(100), period = 'H1'): void {
  main = addPanel('main', bars, { x: 5, y: 20, wItem: 10, period, stock: { symbolId: 'S' } })
  subPanel = addPanel('below', [], { panel_type: webChartPanelType.w_child, belong: 'main', x: 5, y: 320, height: 100 })
  main.child = [subPanel]
  // Bar 0 is the newest. `slice` yields an empty list for a chart without bars, where reading
  // `bars[0]` would fail.
  main.x_stand_array = bars.slice(0, 1).map(({ t, te }) => ({ s: t, e: te }))
  webChart_RedrawPanel(main)
}

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  messages = []
  const names = Object.entries(webChart_msgType)
  webChart_registerMsgHandler('test', (type) => messages.push(names.find(([, code]) => code === type)?.[0] ?? ''))
  openChart()
})
afterEach(() => {
  clearCharts()
  webchart_history_center.cleanAll()
  msgHandlerMap.clear()
  // Without this, the brush test would leave its tool active for the next test, because a brush
  // stays active after a stroke.
  webChart_SetCurrentToolType()
  // The test of moved drawings ends with this flag set. Left on, it would make `finishEditDrawObj`
  // report a change in later tests, even without a drag.
  engine.webchart_current_editObj_isDrag = false
})

/**
 * A drawing enters `_drawObjArray` only when it is finished, so an empty result also shows that a
 * drawing is still in progress or was never started.
 */
const drawings = () => _drawObjArray.filter(({ type }) => type < 200)
/**
 * The axis functions return panel pixels, and taps are display pixels, hence the added panel
 * corner. A higher index is an older bar, and a negative one is a slot after the newest bar.
 */
const positionAt = (index: number, price: number): [number, number] => [
  getXValueByIdx(index, main) + main.x,
  getYaxisValue(price, main) + main.y,
]
const tap = (x: number, y: number, panel = main) => dotToolsPointIsDrawingObj(null, panel, x, y)

/** Activates a drawing tool, taps at bars and prices, and returns the drawing. */
function draw(type: number, ...positions: [index: number, price: number][]): DrawObj | null {
  // The returned drawing may already be finished, because `finishDrawingObj` leaves it to its
  // caller to reset `engine._curDrawingObj`.
  webChart_SetCurrentToolType(type)
  for (const position of positions) tap(...positionAt(...position))
  return engine._curDrawingObj
}

// Each row has the tool, the number of taps, and the messages that follow the two common ones.
// `DRAW_ADD_POINT` is sent only after a tap that leaves the drawing unfinished, so a trend line
// with two taps sends it once.
test.each<[string, number, number, string[]]>([
  [
    'a horizontal line',
    T.HORIZONTAL_LINE,
    1,
    ['TOOL_DRAW_OVER', 'TOUCH_DRAW_OBJ', 'TOOL_DRAW_CUD', 'TOOL_DRAW_OBJ_SELECTED'],
  ],
  [
    'a trend line',
    T.SLASH,
    2,
    ['DRAW_ADD_POINT', 'TOOL_DRAW_OVER', 'TOUCH_DRAW_OBJ', 'TOOL_DRAW_CUD', 'TOOL_DRAW_OBJ_SELECTED'],
  ],
  [
    'a text',
    T.TEXT,
    1,
    ['TOOL_DRAW_OVER', 'DISPLAY_TEXT_INPUT', 'TOUCH_DRAW_OBJ', 'TOOL_DRAW_CUD', 'TOOL_DRAW_OBJ_SELECTED'],
  ],
  ['a measurement (neither selected nor saved)', T.MEASURE, 2, ['DRAW_ADD_POINT', 'TOOL_DRAW_OVER']],
  ['a zoom box (not added to the chart)', T.ZOOMIN, 2, ['DRAW_ADD_POINT', 'TOOL_DRAW_OVER', 'CLICK_BLANK_SPACE']],
])('creating %s sends the expected messages in order', async (_name, type, tapCount, expectedMessages) => {
  const positions: [number, number][] = [
    [20, 100],
    [10, 105],
  ]
  draw(type, ...positions.slice(0, tapCount))
  // Some messages may arrive after `draw` has returned. The timer lets pending callbacks run
  // before the comparison.
  await new Promise((done) => setTimeout(done))
  expect(messages).toEqual(['CLICK_BLANK_SPACE', 'TOOL_DRAW_START', ...expectedMessages])
  const { normal, be_selected } = webChart_DrawObjStatus
  // The message list also tells which state to expect: a saved drawing is selected and has one
  // undo step. A measurement is in the list but has no undo step, and a zoom box is in neither.
  const isSaved = expectedMessages.includes('TOOL_DRAW_CUD')
  expect(drawings().map(({ status }) => status)).toEqual(type === T.ZOOMIN ? [] : [isSaved ? be_selected : normal])
  expect(webchart_history_center.data.main?.h ?? []).toHaveLength(isSaved ? 1 : 0)
  expect(engine._curDrawingToolType).toBe(T.CROSSHAIR)
})

test('a regression channel can only be started in the main panel', () => {
  webChart_SetCurrentToolType(T.LINEAR_REGRESSION_CHANNEL)
  tap(100, 350, subPanel)
  // The refused tap must leave the tool active, as the next tap starts the channel without
  // activating it again.
  expect(engine._curDrawingObj).toBeNull()
  tap(...positionAt(20, 100))
  expect(engine._curDrawingObj).toMatchObject({ type: T.LINEAR_REGRESSION_CHANNEL, belong: 'main' })
})

test('the points of a drawing get the times and prices that were tapped', () => {
  const [x, y] = positionAt(10, 105)
  draw(T.SLASH, [20, 100])
  // A slot is 10 px wide, so 4 px from its centre is still bar 10, and the point gets the time of
  // this bar.
  tap(x + 4, y)
  const bars = makeBars(100)
  expect(drawings()[0].points).toMatchObject([
    { t: bars[20].t, yPrice: '100.00', ing: 1 },
    { t: bars[10].t, yPrice: '105.00', ing: 1 },
  ])
})

// The last two columns are how far the second tap is above the first in px, and where in the slot
// the first tap lies. With 0.4, the taps are 4 and 7 px right of the centre. They fall into
// neighbouring slots, whose centres are 10 px apart, so only the distance between the taps reveals
// the repetition.
test.each([
  ['a trend line', T.SLASH, 0, 0],
  ['a polyline', T.POLYLINE, 0, 0],
  ['a trend line whose second point would snap to the first price', T.SLASH, 30, 0],
  ['a trend line that begins between two bars', T.SLASH, 0, 0.4],
])('a double tap places only one point of %s', (_name, type, dy, slotFraction) => {
  // The strong magnet pulls the second tap back by 30 px to the high. The taps are then far apart,
  // but the placed points are equal.
  if (dy > 0) main.magnet_type = magnetType.STRONG
  const [centre, high] = positionAt(20, makeBars(100)[20].h)
  const x = centre + slotFraction * main.wItem
  webChart_SetCurrentToolType(type)
  tap(x, high)
  tap(x + 3, high - dy)
  // If the repeated tap counted, the trend line would be complete, and the polyline would be
  // closed on its first point. Either would be in the list.
  expect(drawings()).toEqual([])
  tap(...positionAt(10, 100))
  expect(engine._curDrawingObj?.points.map(({ xIdx }) => xIdx).slice(0, 2)).toEqual([20, 10])
})

test.each([
  ['taps', T.POLYLINE],
  ['steps of a brush stroke', T.FREE_LINE_DRAWING],
])('the points of a new drawing stay at their bars and prices if a new bar arrives between two %s', (_name, type) => {
  const drawing = draw(type, [20, 100])!
  // A polyline gets its second point from a tap, a brush stroke from a move of the touch.
  if (type === T.POLYLINE) tap(...positionAt(15, 105))
  else setDrawingLastPoint(drawing, main, ...positionAt(15, 105))
  const [{ t, te }] = panelPointsMap.main
  // The new bar directly follows the newest one and lasts as long. Its high changes the price
  // scale, so points must move vertically as well as by one slot.
  const newBar = { ...panelPointsMap.main[0], t: te, te: te + te - t, h: 140 }
  panelPointsMap.main.unshift(newBar)
  main.x_stand_array = [{ s: newBar.t, e: newBar.te }]
  webChart_RedrawPanel(main)
  // Makes sure that the stored position is outdated by now. Otherwise, the test would pass even if
  // finishing didn't move the points with the chart.
  expect(drawing.points[0].y).not.toBeCloseTo(positionAt(21, 100)[1], 0)
  finishDrawingObj(drawing, main, drawEndKind.CLOSED)
  // The new bar shifts the indices from 20 to 21 and from 15 to 16, while the prices stay.
  expect(drawing.points).toMatchObject([
    { xIdx: 21, yPrice: '100.00' },
    { xIdx: 16, yPrice: '105.00' },
  ])
})

// After three taps, a polyline has four points, as the last one follows the touch. The confirm
// button removes this one and leaves 3. A double click also removes the point of its second tap
// and leaves 2. A closing fourth tap adds no following point, so only the repeated first point is
// removed, which leaves 3.
test.each<[string, [number, number][], DrawEndKind | undefined, number]>([
  [
    'closed by a tap on its first point',
    [
      [30, 100],
      [20, 105],
      [10, 100],
      [30, 100.1],
    ],
    undefined,
    3,
  ],
  [
    'finished with the confirm button',
    [
      [30, 100],
      [20, 105],
      [10, 100],
    ],
    drawEndKind.CLOSED,
    3,
  ],
  [
    'ended by a double click',
    [
      [30, 100],
      [20, 105],
      [10, 100],
    ],
    undefined,
    2,
  ],
])('a polyline that is %s has only the points that the user wanted', (_name, positions, endKind, pointCount) => {
  const drawing = draw(T.POLYLINE, ...positions)!
  if (!drawing.drawFinishStatus) finishDrawingObj(drawing, main, endKind)
  expect(drawings()[0].points).toHaveLength(pointCount)
})

test('a tap outside the plot, in another panel, without a drawing tool or without bars places no point', () => {
  const [x, y] = positionAt(20, 100)
  tap(x, y)
  webChart_SetCurrentToolType(T.SLASH)
  tap(main.x + main.width - 5, y)
  tap(x, main.y)
  expect(engine._curDrawingObj).toBeNull()
  tap(x, y)
  // This position is in the plot of the lower panel, but not in that of the drawing's panel, so
  // the drawing stays as it was: one placed point and one that follows the touch.
  tap(x, subPanel.y + 20, subPanel)
  expect(engine._curDrawingObj?.points.map(({ ing }) => ing)).toEqual([1, 0])
  clearCharts()
  openChart([])
  tap(x, y)
  expect(engine).toMatchObject({ _curDrawingObj: null, _curDrawingToolType: T.CROSSHAIR })
})

test('the next tap cancels a drawing whose panel has been closed', () => {
  webChart_SetCurrentToolType(T.SLASH)
  tap(...positionAt(20, 100))
  // No panel has this name, so the lookup fails as it would after closing the panel.
  engine._curDrawingObj!.belong = 'closed'
  tap(...positionAt(10, 100))
  expect(engine).toMatchObject({ _curDrawingObj: null, _curDrawingToolType: T.CROSSHAIR })
})

test.each<[string, number, number, number, boolean]>([
  ['weak magnet, 50 px above the high', magnetType.WEAK, 20, 50, true],
  ['weak magnet, 51 px above the high', magnetType.WEAK, 20, 51, false],
  ['strong magnet, far above the high', magnetType.STRONG, 20, 90, true],
  ['strong magnet, in a future slot', magnetType.STRONG, -2, 20, false],
  ['no magnet, just above the high', magnetType.NONE, 20, 2, false],
])(
  'the magnet snaps a tap to the high of a bar only within its range: %s',
  (_name, magnet, index, distance, isSnapped) => {
    main.magnet_type = magnet
    // The price is the high of bar 20 in every row, also for the future slot, where there is no
    // bar to snap to.
    const [x, high] = positionAt(index, makeBars(100)[20].h)
    webChart_SetCurrentToolType(T.SLASH)
    tap(x, high - distance)
    expect(engine._curDrawingObj?.points[0].y).toBeCloseTo(isSnapped ? high : high - distance)
  },
)

test('a brush stroke follows the touch, keeps its exact position between the bars, and the brush stays active', () => {
  const [x, y] = positionAt(20, 100)
  const drawing = draw(T.FREE_LINE_DRAWING, [20, 100])!
  // The stroke has 31 points on a straight line, except for a peak of 12 px at step 15. Finishing
  // must reduce them to fewer than ten.
  for (let step = 1; step <= 30; step++) setDrawingLastPoint(drawing, main, x + step, y + (step === 15 ? 12 : 0))
  finishDrawingObj(drawing, main)
  expect(drawing.points.length).toBeLessThan(10)
  // Finishing stores bars and prices. Converting them back gives panel pixels, so the panel's
  // corner is subtracted from the expected position.
  convertPanelIdxPrice2PanelXy(drawing, main)
  expect(drawing.points.at(-1)?.x).toBeCloseTo(x + 30 - main.x)
  expect(engine._curDrawingToolType).toBe(T.FREE_LINE_DRAWING)
})

test('in continuous drawing, a tool stays active after its drawing is finished, except the zoom box', () => {
  main.continuousDraw = true
  draw(T.HORIZONTAL_LINE, [20, 100])
  expect(engine._curDrawingToolType).toBe(T.HORIZONTAL_LINE)
  // The zoom box is finished before `continuousDraw` is read, so this setting can't keep its tool
  // active.
  draw(T.ZOOMIN, [20, 100], [10, 105])
  expect(engine._curDrawingToolType).toBe(T.CROSSHAIR)
})

test('the end of a touch on a drawing saves the chart only if the drawing was moved', async () => {
  draw(T.HORIZONTAL_LINE, [20, 100])
  const [drawing] = drawings()
  // Lets the delayed messages about the new line arrive before the loop starts to record.
  await new Promise((done) => setTimeout(done))
  for (const isMoved of [false, true]) {
    messages = []
    engine.webchart_current_editObj_isDrag = isMoved
    const [x, y] = positionAt(15, 103)
    // Imitates a touch in progress, with the point in display pixels and without a time or price.
    // Both passes change the position, so only the drag flag decides whether the change is
    // reported.
    Object.assign(drawing, { status: webChart_DrawObjStatus.edit_ing, points: [{ x, y, ing: 1 }] })
    finishEditDrawObj(drawing, main)
    expect(drawing).toMatchObject({ status: webChart_DrawObjStatus.be_selected, points: [{ yPrice: '103.00' }] })
    await new Promise((done) => setTimeout(done))
    expect(messages).toEqual(isMoved ? ['TOOL_DRAW_CUD'] : [])
  }
})

test('on a tick chart, a point after the newest tick is moved to this tick', () => {
  clearCharts()
  openChart(makeBars(100, Date.UTC(2024, 0, 10), 1000), 'Tick')
  // The second tap is two slots after the newest tick, where a tick chart has no time axis. The
  // point therefore gets the time of the newest tick, which is index 0.
  draw(T.SLASH, [20, 100], [-2, 105])
  const [drawing] = drawings()
  expect(convertPanelIdxPrice2PanelXy(drawing, main)).toBe(true)
  expect(drawing.points.map(({ xIdx }) => xIdx)).toEqual([20, 0])
})

test('on a tick chart, a moved drawing from another period stays in the future', () => {
  clearCharts()
  const ticks = makeBars(100, Date.UTC(2024, 0, 10), 1000)
  openChart(ticks, 'Tick')
  const line = createNewDrawingObj(T.SLASH, main)
  const tomorrow = ticks[0].t + 24 * 3_600_000
  line.points = [ticks[20].t, tomorrow].map((t) => ({ x: 0, y: 0, t, yPrice: '100' }))
  // Imitates a drag: converts the points to panel pixels, shifts them to display pixels with the
  // offset of the drag, and ends the touch.
  const moveBy = (dx: number) => {
    convertPanelIdxPrice2PanelXy(line, main)
    for (const point of line.points) Object.assign(point, { x: point.x + main.x + dx, y: point.y + main.y + 10 })
    finishEditDrawObj(line, main)
    return line.points.map(({ t }) => t)
  }
  // The second point was later than the newest tick before the drag, so it keeps its own time and
  // isn't moved to this tick.
  expect(moveBy(0)).toEqual([ticks[20].t, tomorrow])
  // After the newest tick, a slot lasts a second.
  expect(moveBy(-5 * main.wItem)).toEqual([ticks[25].t, tomorrow - 5000])

  // This time is before the oldest bar. Slots there last a second too, so two slots to the right
  // add 2000 ms.
  const yesterday = ticks[99].t - 24 * 3_600_000
  line.points = [{ x: 0, y: 0, t: yesterday, yPrice: '100' }]
  expect(webChart_CopyDrawObj(line).points[0].t, 'a copy lies two slots to the right').toBe(yesterday + 2000)
})
