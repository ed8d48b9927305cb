/*
 * Checks how drawings are created, when they are visible in a panel, and how their points are
 * converted between pixels and times with prices. Each test builds the same small chart, whose
 * fixed geometry lets positions be computed by hand. The conversion tests make round trips: points
 * are anchored to times and prices, the chart or the points change, and the way back must give the
 * expected place. One direction reads display pixels and the other writes panel pixels, so the
 * tests add the panel's origin in between.
 */
import { afterEach, expect, test } from 'vitest'
import { engine } from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import '../tools/line_oblique'
import '../tools/shape_rectangle'
import { webChart_DrawToolOptions } from '../vocabulary/drawToolOptions'
import { drawHideType, webChart_DrawObjStatus, webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import {
  anchorBrushStroke,
  convertDisplayXy2PanelIdxPrice,
  convertPanelIdxPrice2PanelXy,
  createNewDrawingObj,
  isDrawObjVisible,
} from './drawObj'

afterEach(clearCharts)

const hourMs = 3_600_000

/**
 * Adds a chart of 100 hourly bars with a sub-panel. Each bar is 10 px wide, and the newest one is 40 px left of the
 * price axis.
 */
function addChart(): { main: _PanelParam; subPanel: _PanelParam } {
  const main = addPanel('main', makeBars(100), { x: 5, y: 20, wItem: 10, stock: { symbolId: 'A' } })
  // The price scale has 20 px for 2 units of price, so 10 px for one. Price 90 is at y = 276, and
  // price 100 is 10 * 10 px higher, at y = 176.
  Object.assign(main, { _yCurBottomPixel: 276, _yCurBottomValue: 90, hItemFixed: 20, vItemFixed: 2 })
  const subPanel = addPanel('subPanel', [], { panel_type: webChartPanelType.w_child, belong: 'main' })
  main.child = [subPanel]
  return { main, subPanel }
}

/** Creates a drawing with a point at each bar of the given ages. The newest bar has age 0. */
function createDrawing(type: number, panel: _PanelParam, ages: number[]): DrawObj {
  const obj = createNewDrawingObj(type, panel)
  const newest = makeBars(1)[0].t
  // Age 3 is 3 hours before the newest bar, and a negative age is after it. The pixels can stay 0,
  // because `isDrawObjVisible` computes positions from `t` and `yPrice`.
  obj.points = ages.map((age) => ({ x: 0, y: 0, t: newest - age * hourMs, yPrice: '100' }))
  obj.status = webChart_DrawObjStatus.normal
  return obj
}

test('a new drawing copies the options of its tool', () => {
  const { main } = addChart()
  expect(createNewDrawingObj(T.RECTANGLE, main)).toMatchObject({ symbolId: 'A', belong: 'main', strandOption: {} })
  const levels = createNewDrawingObj(T.FIBONACCI_RETRACEMENT_LEVELS, main)
  // With a shallow copy, this would also change the shared default options, and later drawings of
  // this type would start with the changed colour.
  levels.lineList[0].lineColor = 'changed'
  expect(webChart_DrawToolOptions[T.FIBONACCI_RETRACEMENT_LEVELS]).not.toMatchObject({
    lineList: [{ lineColor: 'changed' }],
  })
})

test('the selected picture is used only for the next new icon', () => {
  const { main } = addChart()
  engine._webchart_icon_model_item_select_options = { draw_icon_key: 'smile' }
  // The order of the types matters. The rectangle must leave the selection alone, the first icon
  // takes it and clears it, and the second icon falls back to the empty key in the default
  // options.
  const iconKeys = [T.RECTANGLE, T.ICON, T.ICON].map((type) => createNewDrawingObj(type, main).draw_icon_key)
  expect(iconKeys).toEqual([undefined, 'smile', ''])
})

test('each new icon uses the selected picture during continuous drawing', () => {
  const { main } = addChart()
  main.continuousDraw = true
  engine._webchart_icon_model_item_select_options = { draw_icon_key: 'smile' }
  const iconKeys = [T.ICON, T.ICON].map((type) => createNewDrawingObj(type, main).draw_icon_key)
  expect(iconKeys).toEqual(['smile', 'smile'])
})

// With the newest bar centred at 310 and 10 px per bar, ages 3 and 8 are at x = 280 and 230, while
// ages 70 and 90 are at -390 and -590, left of the panel. The extended line has the same two
// points as the hidden trend line, so only the bounds of its tool can make it visible.
test.each<[string, number, 'main' | 'subPanel', 'main' | 'subPanel', number[], boolean]>([
  ['a rectangle in the visible range is painted', T.RECTANGLE, 'main', 'main', [3, 8], true],
  ['a rectangle across the whole visible range is painted', T.RECTANGLE, 'main', 'main', [-3, 90], true],
  ['a rectangle at older bars isn’t painted', T.RECTANGLE, 'main', 'main', [70, 90], false],
  ['a rectangle without points isn’t painted', T.RECTANGLE, 'main', 'main', [], false],
  ['a trend line at older bars isn’t painted', T.SLASH, 'main', 'main', [70, 90], false],
  ['an extended line through older bars is painted', T.EXTENDED_LINE, 'main', 'main', [70, 90], true],
  ['a horizontal line of another panel isn’t painted', T.HORIZONTAL_LINE, 'subPanel', 'main', [3], false],
  ['a vertical line of the sub-panel is painted in the main panel', T.VERTICAL_LINE, 'subPanel', 'main', [3], true],
  ['a vertical line of the main panel is painted in the sub-panel', T.VERTICAL_LINE, 'main', 'subPanel', [3], true],
])('visibility of drawings: %s', (_title, type, ownPanel, paintedPanel, ages, isPainted) => {
  const panels = addChart()
  panels.subPanel.width = panels.main.width
  // Prepares five hourly slots from the newest bar on, so that a point of age -3 lies in the
  // fourth one.
  panels.main.x_stand_array = [0, 1, 2, 3, 4].map((i) => {
    const { t } = makeBars(1)[0]
    return { s: t + i * hourMs, e: t + (i + 1) * hourMs }
  })
  expect(isDrawObjVisible(createDrawing(type, panels[ownPanel], ages), panels[paintedPanel])).toBe(isPainted)
})

test('isDrawObjVisible is false for drawings of another symbol, hidden drawings, and the dragged drawing, which is painted separately', () => {
  const { main } = addChart()
  const line = createDrawing(T.SLASH, main, [3, 8])
  // The drawing has copied symbol A when it was created, so it no longer matches the chart.
  main.stock = { symbolId: 'B' }
  expect(isDrawObjVisible(line, main)).toBe(false)
  main.stock = { symbolId: 'A' }
  main.hide_type = drawHideType.DRAW
  expect(isDrawObjVisible(line, main)).toBe(false)
  main.hide_type = drawHideType.INDEX
  expect(isDrawObjVisible(line, main)).toBe(true)
  // The hide setting is still `INDEX`, which doesn't hide drawings, so only the status can make
  // the next result false.
  line.status = webChart_DrawObjStatus.edit_ing
  expect(isDrawObjVisible(line, main)).toBe(false)
})

test('a finished drawing stays at its time and price when the chart is scrolled', () => {
  const { main } = addChart()
  main.x_stand_array = makeBars(1).map(({ t, te }) => ({ s: t, e: te }))
  const line = createNewDrawingObj(T.SLASH, main)
  // Display pixels. In panel pixels, the newest bar is centred at 310, and the third one at 290.
  line.points = [{ x: 5 + 291, y: 20 + 176 }]
  // x = 296 becomes 291 in panel pixels, which is in the slot centred at 290. y = 196 becomes 176,
  // which is (276 - 176) / 10 = 10 above the price of 90. The x isn't moved to the slot's centre
  // until the next conversion to panel pixels.
  convertDisplayXy2PanelIdxPrice(line, main)
  const thirdBarTime = makeBars(3)[2].t
  expect(line.points[0]).toMatchObject({ x: 291, xIdx: 2, t: thirdBarTime, yPrice: '100.00' })

  // The index from a longer period can be that of the bar before.
  line.points[0].xIdx = 3
  // The stored index is only a hint. The point's time equals the start of bar 2, so it isn't
  // before that bar, the check of slot 3 fails, and a search finds index 2.
  convertPanelIdxPrice2PanelXy(line, main)
  expect(line.points[0]).toMatchObject({ x: 290, xIdx: 2 })

  line.points[0].t = thirdBarTime + 60_000
  line.points[0].x += main.x
  line.points[0].y = 196
  convertDisplayXy2PanelIdxPrice(line, main)
  expect(line.points[0].t, 'a time within the slot is kept').toBe(thirdBarTime + 60_000)

  // Scrolling by 55 px moves the point from 290 to 345. Its price, and so its y, stay the same.
  main.xOffset += 55
  expect(convertPanelIdxPrice2PanelXy(line, main)).toBe(true)
  expect(line.points[0]).toMatchObject({ x: 345, y: 176 })

  // The slot is 1000 bars after the third one. The extra half hour doesn't show in x, which is the
  // slot's centre, but it would get lost if the time were reset to the slot's start.
  const futureTime = thirdBarTime + 1000.5 * hourMs
  line.points.push({ x: 0, y: 0, t: futureTime, yPrice: '100' })
  expect(convertPanelIdxPrice2PanelXy(line, main), 'a time after the prepared slots').toBe(true)
  expect(line.points[1].x).toBe(345 + 1000 * 10)
  // Simulates a drag by 10 px downwards, which lowers the price by 1. The slots stay the same, so
  // both times must survive exactly.
  for (const point of line.points) Object.assign(point, { x: point.x + main.x, y: point.y + main.y + 10 })
  convertDisplayXy2PanelIdxPrice(line, main)
  expect(line.points, 'a vertical move changes no time').toMatchObject([
    { t: thirdBarTime + 60_000, yPrice: '99.00' },
    { t: futureTime, yPrice: '99.00' },
  ])

  for (const invalidTime of [undefined, Number.NaN]) {
    line.points[1].t = invalidTime
    expect(convertPanelIdxPrice2PanelXy(line, main), 'a point without a time').toBe(false)
  }
  // The second point still has NaN as its time here, so the result is true only because the tool
  // needs no time.
  line.type = T.HORIZONTAL_LINE
  expect(convertPanelIdxPrice2PanelXy(line, main), 'a horizontal line needs no time').toBe(true)
})

test('a brush stroke keeps its shape at every zoom level', () => {
  const { main } = addChart()
  const stroke = createNewDrawingObj(T.FREE_LINE_DRAWING, main)
  // The ends are at 292.5 and 322.5 in panel pixels, each 2.5 px right of a slot's centre, at 290
  // and 320. With slots of 10 px, that is an offset of 0.25 in slots 2 and -1.
  stroke.points = [0, 1, 2, 3, 30].map((x) => ({ x: 5 + 292.5 + x, y: 100 + x }))
  convertDisplayXy2PanelIdxPrice(stroke, main)
  expect(
    stroke.points.map(({ xIdx, xEditing }) => [xIdx, xEditing]),
    'a straight stroke keeps only its ends',
  ).toEqual([
    [2, 0.25],
    [-1, 0.25],
  ])
  // The offset is a fraction of the slot's width, so it grows from 2.5 to 10 px with the zoom, and
  // the stroke scales with the bars.
  main.wItem = 40
  convertPanelIdxPrice2PanelXy(stroke, main)
  expect(stroke.points.map(({ x }) => x)).toEqual([310 - 2 * 40 + 10, 310 + 40 + 10])
})

test('a brush stroke keeps its time after the last prepared slot when it is dragged', () => {
  const { main } = addChart()
  const [newestBar] = makeBars(1)
  main.x_stand_array = [{ s: newestBar.t, e: newestBar.te }]
  const futureTime = newestBar.t + 1000.25 * hourMs
  const stroke = createNewDrawingObj(T.FREE_LINE_DRAWING, main)
  Object.assign(stroke, { status: webChart_DrawObjStatus.normal, points: [{ x: 0, y: 0, t: futureTime, yPrice: 100 }] })
  // Needed before the conversion to pixels, which reads only `xIdx` and `xEditing` of a brush
  // point, not its time. It sets them to -1000 and -0.25 here. Otherwise, the point would be
  // placed at the newest bar, and the next conversion would overwrite its time.
  anchorBrushStroke(stroke, main)
  convertPanelIdxPrice2PanelXy(stroke, main)
  // Only y changes. x is 2.5 px left of the slot's centre, which gives the offset of -0.25 again,
  // and so a quarter of an hour after the slot's start.
  for (const point of stroke.points) Object.assign(point, { x: point.x + main.x, y: point.y + main.y + 10 })
  convertDisplayXy2PanelIdxPrice(stroke, main)
  expect(stroke.points[0].t).toBe(futureTime)
})
