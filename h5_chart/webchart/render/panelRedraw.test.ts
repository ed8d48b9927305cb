/*
 * Redraws whole panels with painters that only write names to a shared log, so that a test can
 * read what was painted and in which order. Other tests check what a redraw leaves behind, such as
 * the price scale, the theme and the pixels of the canvas. The grid columns are computed directly,
 * without a redraw.
 */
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
  // The mode belongs to the shared engine, so it would otherwise bring orders and period
  // separators into the next test.
  engine._chartFullScreen = fullScreenMode.NONE
})

const paintLog: string[] = []
const tool = { draw: (_ctx: unknown, obj: DrawObj) => void paintLog.push(obj.name) }
drawToolModules.register([T.EXTENDED_LINE, T.MEASURE], tool)
indexModules.register([T.INDEX_TREND_MA], { draw: (_ctx, _panel, obj) => void paintLog.push(obj.name) })
const deleteFootprintData = vi.fn()
kLineRenderers.register([webChart_KLineType.CANDLESTICKS], {
  draw: () => void paintLog.push('bars'),
  isMouseIn: () => false,
})
kLineRenderers.register([webChart_KLineType.VOLUMEFOOT], {
  draw: () => void paintLog.push('footprint'),
  isMouseIn: () => false,
  destroyed: deleteFootprintData,
})

function addObject(name: string, type: number, panel: _PanelParam, status: DrawObj['status'] = Status.normal): DrawObj {
  // Index 0 is the newest bar, so the point has a time that the time axis contains.
  const points = [{ x: 0, y: 0, t: panelPointsMap[panel.name][0].t, yPrice: 100 }]
  const obj = Object.assign(createNewDrawingObj(type, panel), { name, status, draw_where: panel.name, points })
  _drawObjArray.push(obj)
  indexDataMap[name] = {}
  return obj
}

function redraw(panel: _PanelParam): string[] {
  paintLog.length = 0
  webChart_RedrawPanel(panel)
  // Returns a copy, because the next call empties the array that the painters write to.
  return [...paintLog]
}

// The objects are added in a different order from the expected one, so only the layers can produce
// it. Within a layer, the order of adding counts: 'selected' comes before 'hovered'. The last
// three objects must not appear at all.
test('a panel paints its objects in layers: indicators and drawings, bars, measurements, selected objects', () => {
  const otherPanel = addPanel('other', makeBars(10))
  const main = addPaintedPanel('main', makeBars(300))
  addObject('selected', T.EXTENDED_LINE, main, Status.be_selected)
  addObject('measure', T.MEASURE, main)
  addObject('average', T.INDEX_TREND_MA, main)
  addObject('line', T.EXTENDED_LINE, main)
  addObject('hovered', T.INDEX_TREND_MA, main, Status.be_hover)
  addObject('dragged', T.EXTENDED_LINE, main, Status.edit_ing)
  addObject('on another chart', T.EXTENDED_LINE, otherPanel)
  addObject('for other periods', T.EXTENDED_LINE, main).periodList = []
  expect(redraw(main)).toEqual(['average', 'line', 'bars', 'measure', 'selected', 'hovered'])
})

test("a drawing whose time isn't on the time axis isn't painted", () => {
  const main = addPaintedPanel('main', makeBars(300))
  addObject('lost', T.EXTENDED_LINE, main).points = [{ x: 0, y: 0, t: Number.NaN, yPrice: '100' }]
  expect(redraw(main)).toEqual(['bars'])
})

test('the price scale includes the current price only in a break in trading, and only if its line is visible', () => {
  const main = addPaintedPanel('main', makeBars(300))
  // The range is computed anew from the bars in each redraw, so a 999 that was included once
  // doesn't remain. That is why the last check can expect false after a true.
  const isIncluded = (isInBreak: boolean) => {
    main._newPrice_obj = { c: 999, t: panelPointsMap.main[0].te + 1, isInBreak }
    webChart_RedrawPanel(main)
    return main._yMaxPrice === 999
  }
  expect([false, true].map(isIncluded)).toEqual([false, true])
  main.newPrice_visibility = false
  expect(isIncluded(true)).toBe(false)
})

test('orders are painted only in full screen', () => {
  const main = addPaintedPanel('main', makeBars(300))
  orderPainter.draw = () => void paintLog.push('orders')
  expect(redraw(main)).toEqual(['bars'])
  engine._chartFullScreen = fullScreenMode.VERTICAL
  expect(redraw(main)).toEqual(['bars', 'orders'])
  delete orderPainter.draw
})

test('the data of a footprint is deleted when the user chooses another bar display, but not in the Tick period', () => {
  const main = addPaintedPanel('main', makeBars(300), { k_line_type: webChart_KLineType.VOLUMEFOOT })
  // Redraws in earlier tests showed candlesticks, and each of them already called this mock.
  deleteFootprintData.mockClear()
  expect(redraw(main)).toEqual(['footprint'])
  // The period changes the display, but `k_line_type` still holds the footprint, and the deletion
  // depends only on that field.
  main.period = 'Tick'
  redraw(main)
  expect(deleteFootprintData).not.toHaveBeenCalled()
  Object.assign(main, { period: 'H1', k_line_type: webChart_KLineType.CANDLESTICKS })
  redraw(main)
  expect(deleteFootprintData).toHaveBeenCalledWith(main)
})

test('a redraw keeps the order of the fields in a theme, because saved charts are compared as JSON', () => {
  const panel = addPaintedPanel('main', makeBars(10))
  const { type, ...colours } = panel._themeOption
  // Moves `type` to the end. JSON keeps the order in which fields were added, so a redraw that
  // rebuilt the theme in another order would change the text.
  panel._themeOption = { ...colours, type }
  const savedTheme = JSON.stringify(panel._themeOption)
  redraw(panel)
  expect(JSON.stringify(panel._themeOption)).toBe(savedTheme)
})

test("a panel without bars stays blank, and doesn't set the width of the price axis", () => {
  const main = addPaintedPanel('main', makeBars(300))
  const { offscreenCanvas: canvas } = main
  const isBlank = () => {
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
    return data.every((value) => value === 0)
  }
  webChart_RedrawPanel(main)
  // Shows that `isBlank` can detect paint, and leaves paint on the canvas that the empty panel
  // must clear.
  expect(isBlank()).toBe(false)
  clearCharts()
  const empty = addPaintedPanel('empty', [], { offscreenCanvas: canvas })
  empty.offscreenCanvas = canvas
  webChart_RedrawPanel(empty)
  expect(isBlank()).toBe(true)
  // A redraw without bars must return before it sets the shared width, because the first width
  // that isn't 0 is kept as the initial one.
  expect(_webchart_panel_maxYaxis_width).not.toHaveProperty('empty')
})

describe('columns of the grid', () => {
  // Negative indices are slots to the right of the newest bar, and the end index 10 is excluded.
  // With slots of 25 px, columns are 5 slots or 125 px apart. After 3 new bars, the anchor is
  // index 3, which gives 3 - 5 = -2, 3 and 8.
  test.each([
    [25, 0, [0, 5]],
    // After one new bar, the columns are still at the same bars, so their indices are higher by 1.
    [25, 1, [1, 6]],
    [25, 3, [-2, 3, 8]],
    [120, 0, [-2, -1, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9]],
    [1, 0, [0]],
  ])(
    'grid columns stay at their bars, at least 100 px apart, with slots of %s px and %s new bars',
    (wItem, newBars, expected) => {
      const panel = addPanel('A')
      panel.wItem = wItem
      expect(gridColumns(panel, -2, 10, newBars).map(({ xIdx }) => xIdx)).toEqual(expected)
    },
  )
})
