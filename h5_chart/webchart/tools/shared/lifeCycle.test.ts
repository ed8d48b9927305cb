import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { webchart_history_center } from '../../history/log'
import { convertPanelIdxPrice2PanelXy } from '../../objects/drawObj'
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
let below: _PanelParam
let messages: string[]

/** The chart lies away from the display canvas's corner, so that mixed-up frames show. */
function openChart(bars = makeBars(100), period = 'H1'): void {
  main = addPanel('main', bars, { x: 5, y: 20, wItem: 10, period, stock: { symbolId: 'S' } })
  below = addPanel('below', [], { panel_type: webChartPanelType.w_child, belong: 'main', x: 5, y: 320, height: 100 })
  main.child = [below]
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
  webChart_SetCurrentToolType()
  engine.webchart_current_editObj_isDrag = false
})

const drawings = () => _drawObjArray.filter(({ type }) => type < 200)
const placeOf = (index: number, price: number): [number, number] => [
  getXValueByIdx(index, main) + main.x,
  getYaxisValue(price, main) + main.y,
]
const tap = (x: number, y: number, panel = main) => dotToolsPointIsDrawingObj(null, panel, x, y)

/** Taps at bars and prices, and lets go of what was finished, as the touch pipeline does. */
function draw(type: number, ...places: [index: number, price: number][]): DrawObj | null {
  webChart_SetCurrentToolType(type)
  for (const place of places) tap(...placeOf(...place))
  return engine._curDrawingObj
}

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
  ['a measure, which is neither selected nor saved', T.MEASURE, 2, ['DRAW_ADD_POINT', 'TOOL_DRAW_OVER']],
  ['a zoom box, which is never stored', T.ZOOMIN, 2, ['DRAW_ADD_POINT', 'TOOL_DRAW_OVER', 'CLICK_BLANK_SPACE']],
])('%s tells the app its steps in order', async (_name, type, taps, steps) => {
  const places: [number, number][] = [
    [20, 100],
    [10, 105],
  ]
  draw(type, ...places.slice(0, taps))
  await new Promise((done) => setTimeout(done))
  expect(messages).toEqual(['CLICK_BLANK_SPACE', 'TOOL_DRAW_START', ...steps])
  const { normal, be_selected } = webChart_DrawObjStatus
  const isSaved = steps.includes('TOOL_DRAW_CUD')
  expect(drawings().map(({ status }) => status)).toEqual(type === T.ZOOMIN ? [] : [isSaved ? be_selected : normal])
  expect(webchart_history_center.data.main?.h ?? []).toHaveLength(isSaved ? 1 : 0)
  expect(engine._curDrawingToolType).toBe(T.CROSSHAIR)
})

test('what is made of bars waits for a tap on them', () => {
  webChart_SetCurrentToolType(T.LINEAR_REGRESSION_CHANNEL)
  tap(100, 350, below)
  expect(engine._curDrawingObj).toBeNull()
  tap(...placeOf(20, 100))
  expect(engine._curDrawingObj).toMatchObject({ type: T.LINEAR_REGRESSION_CHANNEL, belong: 'main' })
})

test('a drawing stands at the bars and prices that were tapped', () => {
  const [x, y] = placeOf(10, 105)
  draw(T.SLASH, [20, 100])
  tap(x + 4, y)
  const bars = makeBars(100)
  expect(drawings()[0].points).toMatchObject([
    { t: bars[20].t, yPrice: '100.00', ing: 1 },
    { t: bars[10].t, yPrice: '105.00', ing: 1 },
  ])
})

test.each([
  ['a trend line', T.SLASH, 0, 0],
  ['a polyline', T.POLYLINE, 0, 0],
  ['a trend line that the magnet brings back to the same price', T.SLASH, 30, 0],
  ['a trend line between two bars', T.SLASH, 0, 0.4],
])('%s takes a double tap for one tap', (_name, type, dy, fromCentre) => {
  if (dy > 0) main.magnet_type = magnetType.STRONG
  const [centre, high] = placeOf(20, makeBars(100)[20].h)
  const x = centre + fromCentre * main.wItem
  webChart_SetCurrentToolType(type)
  tap(x, high)
  tap(x + 3, high - dy)
  expect(drawings()).toEqual([])
  tap(...placeOf(10, 100))
  expect(engine._curDrawingObj?.points.map(({ xIdx }) => xIdx).slice(0, 2)).toEqual([20, 10])
})

test.each([
  ['taps', T.POLYLINE],
  ['steps of a brush', T.FREE_LINE_DRAWING],
])('points stay at their bars and prices while live prices move the chart between the %s', (_name, type) => {
  const drawing = draw(type, [20, 100])!
  if (type === T.POLYLINE) tap(...placeOf(15, 105))
  else setDrawingLastPoint(drawing, main, ...placeOf(15, 105))
  const [{ t, te }] = panelPointsMap.main
  const risen = { ...panelPointsMap.main[0], t: te, te: te + te - t, h: 140 }
  panelPointsMap.main.unshift(risen)
  main.x_stand_array = [{ s: risen.t, e: risen.te }]
  webChart_RedrawPanel(main)
  expect(drawing.points[0].y).not.toBeCloseTo(placeOf(21, 100)[1], 0)
  finishDrawingObj(drawing, main, drawEndKind.CLOSED)
  expect(drawing.points).toMatchObject([
    { xIdx: 21, yPrice: '100.00' },
    { xIdx: 16, yPrice: '105.00' },
  ])
})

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
    'confirmed',
    [
      [30, 100],
      [20, 105],
      [10, 100],
    ],
    drawEndKind.CLOSED,
    3,
  ],
  [
    'ended by a double click, which has placed a point',
    [
      [30, 100],
      [20, 105],
      [10, 100],
    ],
    undefined,
    2,
  ],
])('a polyline that is %s keeps the points the user meant', (_name, places, endKind, count) => {
  const drawing = draw(T.POLYLINE, ...places)!
  if (!drawing.drawFinishStatus) finishDrawingObj(drawing, main, endKind)
  expect(drawings()[0].points).toHaveLength(count)
})

test('taps outside the plot, on another panel, with a pointer tool or without bars place no point', () => {
  const [x, y] = placeOf(20, 100)
  tap(x, y)
  webChart_SetCurrentToolType(T.SLASH)
  tap(main.x + main.width - 5, y)
  tap(x, main.y)
  expect(engine._curDrawingObj).toBeNull()
  tap(x, y)
  tap(x, below.y + 20, below)
  expect(engine._curDrawingObj?.points.map(({ ing }) => ing)).toEqual([1, 0])
  clearCharts()
  openChart([])
  tap(x, y)
  expect(engine).toMatchObject({ _curDrawingObj: null, _curDrawingToolType: T.CROSSHAIR })
})

test('a drawing whose panel has been closed is given up with the next tap', () => {
  webChart_SetCurrentToolType(T.SLASH)
  tap(...placeOf(20, 100))
  engine._curDrawingObj!.belong = 'closed'
  tap(...placeOf(10, 100))
  expect(engine).toMatchObject({ _curDrawingObj: null, _curDrawingToolType: T.CROSSHAIR })
})

test.each<[string, number, number, number, boolean]>([
  ['weak, 50 px above the high', magnetType.WEAK, 20, 50, true],
  ['weak, 51 px above the high', magnetType.WEAK, 20, 51, false],
  ['strong, far above the high', magnetType.STRONG, 20, 90, true],
  ['strong, after the newest bar', magnetType.STRONG, -2, 20, false],
  ['off, just above the high', magnetType.NONE, 20, 2, false],
])('the magnet: %s', (_name, magnet, index, above, snaps) => {
  main.magnet_type = magnet
  const [x, high] = placeOf(index, makeBars(100)[20].h)
  webChart_SetCurrentToolType(T.SLASH)
  tap(x, high - above)
  expect(engine._curDrawingObj?.points[0].y).toBeCloseTo(snaps ? high : high - above)
})

test('a brush stroke grows with the finger, keeps its place between the bars, and the brush stays in hand', () => {
  const [x, y] = placeOf(20, 100)
  const drawing = draw(T.FREE_LINE_DRAWING, [20, 100])!
  for (let step = 1; step <= 30; step++) setDrawingLastPoint(drawing, main, x + step, y + (step === 15 ? 12 : 0))
  finishDrawingObj(drawing, main)
  expect(drawing.points.length).toBeLessThan(10)
  convertPanelIdxPrice2PanelXy(drawing, main)
  expect(drawing.points.at(-1)?.x).toBeCloseTo(x + 30 - main.x)
  expect(engine._curDrawingToolType).toBe(T.FREE_LINE_DRAWING)
})

test('with continuous drawing the tool stays, but the zoom box always gives the pointer back', () => {
  main.continuousDraw = true
  draw(T.HORIZONTAL_LINE, [20, 100])
  expect(engine._curDrawingToolType).toBe(T.HORIZONTAL_LINE)
  draw(T.ZOOMIN, [20, 100], [10, 105])
  expect(engine._curDrawingToolType).toBe(T.CROSSHAIR)
})

test('a drag that ends saves the chart only when the drawing was moved', async () => {
  draw(T.HORIZONTAL_LINE, [20, 100])
  const [drawing] = drawings()
  await new Promise((done) => setTimeout(done))
  for (const isMoved of [false, true]) {
    messages = []
    engine.webchart_current_editObj_isDrag = isMoved
    const [x, y] = placeOf(15, 103)
    Object.assign(drawing, { status: webChart_DrawObjStatus.edit_ing, points: [{ x, y, ing: 1 }] })
    finishEditDrawObj(drawing, main)
    expect(drawing).toMatchObject({ status: webChart_DrawObjStatus.be_selected, points: [{ yPrice: '103.00' }] })
    await new Promise((done) => setTimeout(done))
    expect(messages).toEqual(isMoved ? ['TOOL_DRAW_CUD'] : [])
  }
})

test('a line that ends right of the newest tick of a tick chart stays on the chart', () => {
  clearCharts()
  openChart(makeBars(100, Date.UTC(2024, 0, 10), 1000), 'Tick')
  draw(T.SLASH, [20, 100], [-2, 105])
  const [drawing] = drawings()
  expect(convertPanelIdxPrice2PanelXy(drawing, main)).toBe(true)
  expect(drawing.points.map(({ xIdx }) => xIdx)).toEqual([20, 0])
})
