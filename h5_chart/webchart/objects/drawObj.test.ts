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
  convertDisplayXy2PanelIdxPrice,
  convertPanelIdxPrice2PanelXy,
  createNewDrawingObj,
  isDrawObjVisible,
} from './drawObj'

afterEach(clearCharts)

const hour = 3_600_000

/** A chart of 100 hourly bars with a panel under it; each bar is 10 px wide, the newest 40 px from the price axis. */
function chart(): { main: _PanelParam; below: _PanelParam } {
  const main = addPanel('main', makeBars(100), { x: 5, y: 20, wItem: 10, stock: { symbolId: 'A' } })
  Object.assign(main, { _yCurBottomPixel: 276, _yCurBottomValue: 90, hItemFixed: 20, vItemFixed: 2 })
  const below = addPanel('below', [], { panel_type: webChartPanelType.w_child, belong: 'main' })
  main.child = [below]
  return { main, below }
}

/** A drawing through bars of the given ages. */
function drawing(type: number, panel: _PanelParam, ages: number[]): DrawObj {
  const obj = createNewDrawingObj(type, panel)
  const newest = makeBars(1)[0].t
  obj.points = ages.map((age) => ({ x: 0, y: 0, t: newest - age * hour, yPrice: '100' }))
  obj.status = webChart_DrawObjStatus.normal
  return obj
}

test('a new object has its own copy of the tool options, and only an icon takes the chosen picture', () => {
  const { main } = chart()
  engine._webchart_icon_model_item_select_options = { draw_icon_key: 'smile' }
  const rectangle = createNewDrawingObj(T.RECTANGLE, main)
  const icon = createNewDrawingObj(T.ICON, main)
  expect(rectangle).toMatchObject({ symbolId: 'A', belong: 'main', strandOption: {} })
  expect([rectangle, icon, createNewDrawingObj(T.ICON, main)].map((obj) => obj.draw_icon_key)).toEqual([
    undefined,
    'smile',
    '',
  ])
  main.continuousDraw = true
  engine._webchart_icon_model_item_select_options = { draw_icon_key: 'smile' }
  const inARow = [T.ICON, T.ICON].map((type) => createNewDrawingObj(type, main).draw_icon_key)
  expect(inARow).toEqual(['smile', 'smile'])
  const levels = createNewDrawingObj(T.FIBONACCI_RETRACEMENT_LEVELS, main)
  levels.lineList[0].lineColor = 'changed'
  expect(webChart_DrawToolOptions[T.FIBONACCI_RETRACEMENT_LEVELS]).not.toMatchObject({
    lineList: [{ lineColor: 'changed' }],
  })
})

test.each<[string, number, 'main' | 'below', 'main' | 'below', number[], boolean]>([
  ['a rectangle in view', T.RECTANGLE, 'main', 'main', [3, 8], true],
  ['a rectangle across the whole view', T.RECTANGLE, 'main', 'main', [-3, 90], true],
  ['a rectangle of older bars', T.RECTANGLE, 'main', 'main', [70, 90], false],
  ['a rectangle without points', T.RECTANGLE, 'main', 'main', [], false],
  ['a trend line of older bars', T.SLASH, 'main', 'main', [70, 90], false],
  ['a line of older bars that goes on', T.EXTENDED_LINE, 'main', 'main', [70, 90], true],
  ['a horizontal line of another panel', T.HORIZONTAL_LINE, 'below', 'main', [3], false],
  ['a vertical line of another panel', T.VERTICAL_LINE, 'below', 'main', [3], true],
  ['a vertical line, the other way round', T.VERTICAL_LINE, 'main', 'below', [3], true],
])('%s', (_what, type, on, seenIn, ages, shows) => {
  const panels = chart()
  panels.below.width = panels.main.width
  panels.main.x_stand_array = [0, 1, 2, 3, 4].map((i) => {
    const { t } = makeBars(1)[0]
    return { s: t + i * hour, e: t + (i + 1) * hour }
  })
  expect(isDrawObjVisible(drawing(type, panels[on], ages), panels[seenIn])).toBe(shows)
})

test('a drawing hides with its symbol, its panel and while a finger holds it', () => {
  const { main } = chart()
  const line = drawing(T.SLASH, main, [3, 8])
  main.stock = { symbolId: 'B' }
  expect(isDrawObjVisible(line, main)).toBe(false)
  main.stock = { symbolId: 'A' }
  main.hide_type = drawHideType.DRAW
  expect(isDrawObjVisible(line, main)).toBe(false)
  main.hide_type = drawHideType.INDEX
  expect(isDrawObjVisible(line, main)).toBe(true)
  line.status = webChart_DrawObjStatus.edit_ing
  expect(isDrawObjVisible(line, main)).toBe(false)
})

test('a finished drawing stands at its time and price, wherever the view goes', () => {
  const { main } = chart()
  const line = createNewDrawingObj(T.SLASH, main)
  // Display pixels: the newest bar is centred at 310 px of the panel, the third at 290.
  line.points = [{ x: 5 + 291, y: 20 + 176 }]
  convertDisplayXy2PanelIdxPrice(line, main)
  const third = makeBars(3)[2].t
  expect(line.points[0]).toMatchObject({ x: 291, xIdx: 2, t: third, yPrice: '100.00' })

  line.points[0].t = third + 60_000
  line.points[0].x += main.x
  line.points[0].y = 196
  convertDisplayXy2PanelIdxPrice(line, main)
  expect(line.points[0].t, 'a place inside the slot is kept').toBe(third + 60_000)

  main.xOffset += 55
  expect(convertPanelIdxPrice2PanelXy(line, main)).toBe(true)
  expect(line.points[0]).toMatchObject({ x: 345, y: 176 })

  line.points.push({ x: 0, y: 0, t: third + 1000 * hour, yPrice: '100' })
  expect(convertPanelIdxPrice2PanelXy(line, main), 'a time beyond the axis').toBe(false)
  line.type = T.HORIZONTAL_LINE
  expect(convertPanelIdxPrice2PanelXy(line, main), 'it needs no time').toBe(true)
})

test('a brush stroke keeps its shape within the slots at every zoom', () => {
  const { main } = chart()
  const stroke = createNewDrawingObj(T.FREE_LINE_DRAWING, main)
  stroke.points = [0, 1, 2, 3, 30].map((x) => ({ x: 5 + 292.5 + x, y: 100 + x }))
  convertDisplayXy2PanelIdxPrice(stroke, main)
  expect(
    stroke.points.map(({ xIdx, xEditing }) => [xIdx, xEditing]),
    'a straight stroke needs its ends only',
  ).toEqual([
    [2, 0.25],
    [-1, 0.25],
  ])
  main.wItem = 40
  convertPanelIdxPrice2PanelXy(stroke, main)
  expect(stroke.points.map(({ x }) => x)).toEqual([310 - 2 * 40 + 10, 310 + 40 + 10])
})
