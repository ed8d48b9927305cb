import { afterEach, describe, expect, test, vi } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { drawToolModules, indexModules, kLineRenderers } from '../objects/kinds'
import { _drawObjArray, _webchart_panel_maxYaxis_width, engine, indexDataMap, panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { fullScreenMode, webChart_DrawObjStatus as Status, webChart_KLineType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { gridColumns } from './grid'
import { orderPainter, webChart_RedrawPanel } from './panelRedraw'

afterEach(() => {
  clearCharts()
  engine._chartFullScreen = fullScreenMode.NONE
})

const painted: string[] = []
const tool = { draw: (_ctx: unknown, obj: DrawObj) => void painted.push(obj.name) }
drawToolModules.register([T.EXTENDED_LINE, T.MEASURE], tool)
indexModules.register([T.INDEX_TREND_MA], { draw: (_ctx, _panel, obj) => void painted.push(obj.name) })
const footprintLeft = vi.fn()
kLineRenderers.register([webChart_KLineType.CANDLESTICKS], {
  draw: () => void painted.push('bars'),
  isMouseIn: () => false,
})
kLineRenderers.register([webChart_KLineType.VOLUMEFOOT], {
  draw: () => void painted.push('footprint'),
  isMouseIn: () => false,
  destroyed: footprintLeft,
})

function add(name: string, type: number, panel: _PanelParam, status: DrawObj['status'] = Status.normal): DrawObj {
  const points = [{ x: 0, y: 0, t: panelPointsMap[panel.name][0].t, yPrice: 100 }]
  const obj = Object.assign(createNewDrawingObj(type, panel), { name, status, draw_where: panel.name, points })
  _drawObjArray.push(obj)
  indexDataMap[name] = {}
  return obj
}

function redraw(panel: _PanelParam): string[] {
  painted.length = 0
  webChart_RedrawPanel(panel)
  return [...painted]
}

test('objects are painted in layers: indicators and drawings, bars, measure, and what is selected', () => {
  const panel = addPanel('other', makeBars(10))
  const main = addPaintedPanel('main', makeBars(300))
  add('selected', T.EXTENDED_LINE, main, Status.be_selected)
  add('measure', T.MEASURE, main)
  add('average', T.INDEX_TREND_MA, main)
  add('line', T.EXTENDED_LINE, main)
  add('hovered', T.INDEX_TREND_MA, main, Status.be_hover)
  add('dragged', T.EXTENDED_LINE, main, Status.edit_ing)
  add('on another chart', T.EXTENDED_LINE, panel)
  add('for other periods', T.EXTENDED_LINE, main).periodList = []
  expect(redraw(main)).toEqual(['average', 'line', 'bars', 'measure', 'selected', 'hovered'])
})

test('a drawing without a place on the time axis is left out', () => {
  const main = addPaintedPanel('main', makeBars(300))
  add('lost', T.EXTENDED_LINE, main).points = [{ x: 0, y: 0, t: Number.NaN, yPrice: '100' }]
  expect(redraw(main)).toEqual(['bars'])
})

test('orders are painted in full screen only', () => {
  const main = addPaintedPanel('main', makeBars(300))
  orderPainter.draw = () => void painted.push('orders')
  expect(redraw(main)).toEqual(['bars'])
  engine._chartFullScreen = fullScreenMode.VERTICAL
  expect(redraw(main)).toEqual(['bars', 'orders'])
  delete orderPainter.draw
})

test('the footprint lets go of its data once the user leaves it, not while a tick chart shows', () => {
  const main = addPaintedPanel('main', makeBars(300), { k_line_type: webChart_KLineType.VOLUMEFOOT })
  footprintLeft.mockClear()
  expect(redraw(main)).toEqual(['footprint'])
  main.period = 'Tick'
  redraw(main)
  expect(footprintLeft).not.toHaveBeenCalled()
  Object.assign(main, { period: 'H1', k_line_type: webChart_KLineType.CANDLESTICKS })
  redraw(main)
  expect(footprintLeft).toHaveBeenCalledWith(main)
})

test('without bars a panel is blank, and asks for no axis width', () => {
  const main = addPaintedPanel('main', makeBars(300))
  const { offscreenCanvas: canvas } = main
  const isBlank = () => {
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
    return data.every((value) => value === 0)
  }
  webChart_RedrawPanel(main)
  expect(isBlank()).toBe(false)
  clearCharts()
  const empty = addPaintedPanel('empty', [], { offscreenCanvas: canvas })
  empty.offscreenCanvas = canvas
  webChart_RedrawPanel(empty)
  expect(isBlank()).toBe(true)
  expect(_webchart_panel_maxYaxis_width).not.toHaveProperty('empty')
})

describe('the columns of the grid', () => {
  test.each([
    [25, 0, [0, 5]],
    // A bar has arrived: the columns have moved on with theirs.
    [25, 1, [1, 6]],
    [25, 3, [-2, 3, 8]],
    [120, 0, [-2, -1, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9]],
    [1, 0, [0]],
  ])('with slots of %s px and %s new bars', (wItem, newBars, expected) => {
    const panel = addPanel('A')
    panel.wItem = wItem
    expect(gridColumns(panel, -2, 10, newBars).map(({ xIdx }) => xIdx)).toEqual(expected)
  })
})
