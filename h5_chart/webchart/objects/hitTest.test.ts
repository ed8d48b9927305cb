/*
 * Checks hit tests on a chart with a main panel and a sub-panel below it. The chart and its line
 * are put into the shared engine state, where the functions under test look for them. The simple
 * hit test registered for vertical lines replaces geometry, so the results depend on panels, areas
 * and visibility.
 */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { webChart_CreatePanelParam } from '../panels/boxes'
import { _drawObjArray, engine, panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { startChartPage } from '../testing/chartPage'
import { clearCharts, makeBars } from '../testing/fixtures'
import { webChart_DrawObjStatus, webChartWorkAreaType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { createNewDrawingObj } from './drawObj'
import { isXyInPanelDrawArea, judgeIsMouseInSomeDrawObj, webChartGetObjByXy } from './hitTest'
import { drawToolModules } from './kinds'

const { UNKNOWN, DRAW_AREA, X_AREA, Y_AREA } = webChartWorkAreaType

// This hit test ignores y and the line's own position: any x below 50 in panel pixels is a hit.
beforeAll(() => {
  startChartPage()
  drawToolModules.register([T.VERTICAL_LINE], { draw() {}, isMouseIn: (x) => x < 50 })
})
afterEach(clearCharts)

/** Adds a chart with a sub-panel. `right` and `bottom` are the borders between the main plot area and its axes. */
function addChart() {
  // The main panel covers y from 0 to 200 and the sub-panel from 200 to 300. Axis sizes come from
  // the created panel, so the borders are computed instead of written as numbers.
  const main = webChart_CreatePanelParam('A', { stock: { symbolId: 'S' } })
  panelPointsMap.A = makeBars(300)
  Object.assign(main, { x: 0, y: 0, width: 390, height: 200 })
  const subPanel = webChart_CreatePanelParam('B', { panel_type: 1, belong: 'A' })
  Object.assign(subPanel, { x: 0, y: 200, width: 390, height: 100 })
  main.child = [subPanel]
  return { main, subPanel, right: 390 - main.y_axis.width, bottom: 200 - main.x_axis.height }
}

/**
 * Call `addChart` first, because the line takes its time from bar 30 of chart A.
 */
function addVerticalLine(panel: _PanelParam): DrawObj {
  const line = createNewDrawingObj(T.VERTICAL_LINE, panel)
  line.status = webChart_DrawObjStatus.normal
  line.points = [{ x: 20, y: 20, t: panelPointsMap.A[30].t, yPrice: '100' }]
  _drawObjArray.push(line)
  return line
}

test('the plot area of a panel excludes its axes', () => {
  const { main, right, bottom } = addChart()
  const isInPlot = ([x, y]: number[]) => isXyInPanelDrawArea(x, y, main)
  const points = [
    [1, 1],
    [right - 1, bottom - 1],
    [0, 50],
    [right, 50],
    [50, bottom],
    [50, 0],
  ]
  expect(points.map(isInPlot)).toEqual([true, true, false, false, false, false])
})

// The line was created on the main panel, but y = 250 lies in the sub-panel. At x = 80 nothing is
// hit, which also resets the line's status, as it is neither selected nor edited.
test('a vertical line is hit in every panel of its chart', () => {
  const { main, subPanel } = addChart()
  const line = addVerticalLine(main)
  judgeIsMouseInSomeDrawObj(20, 250, subPanel)
  expect([engine._prev_selected_drawobj, line.status]).toEqual([line, webChart_DrawObjStatus.be_hover])
  judgeIsMouseInSomeDrawObj(80, 250, subPanel)
  expect([engine._prev_selected_drawobj, line.status]).toEqual([null, webChart_DrawObjStatus.normal])
})

test('webChartGetObjByXy returns the object, the panel and the area at a point', () => {
  const { main, right, bottom } = addChart()
  const line = addVerticalLine(main)
  expect(webChartGetObjByXy(20, 50)).toEqual({ obj: line, panel: main, area: DRAW_AREA })
  // Points on an axis border belong to the axis, and no object is searched for there. In the
  // corner where both axes meet, the y-axis wins because it is checked first.
  expect(webChartGetObjByXy(20, bottom)).toEqual({ obj: undefined, panel: main, area: X_AREA })
  expect(webChartGetObjByXy(right, bottom)).toEqual({ obj: undefined, panel: main, area: Y_AREA })
  expect(webChartGetObjByXy(20, 301)).toEqual({ obj: undefined, panel: undefined, area: UNKNOWN })
})
