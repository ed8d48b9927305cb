/**
 * Measures how long a chart with 100 visible drawings takes to paint, also while one of them is dragged. Each frame
 * must leave enough time for the rest of the page. Also measures how long the points of drawings take to find if their bars
 * aren't loaded.
 */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { getYaxisValue } from '../h5_chart/webchart/axes/priceScale'
import { createNewDrawingObj, getPointX } from '../h5_chart/webchart/objects/drawObj'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { webChart_refresh_now } from '../h5_chart/webchart/render/frameLoop'
import { _drawObjArray, engine, panelPointsMap } from '../h5_chart/webchart/state/engine'
import type { _PanelParam, DrawPoint } from '../h5_chart/webchart/state/records'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { clearCharts, makeBars } from '../h5_chart/webchart/testing/fixtures'
import { touchAt } from '../h5_chart/webchart/testing/touches'
import { fullScreenMode } from '../h5_chart/webchart/vocabulary/enumerations'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { addDrawings } from './heavyCharts'
import { costRatio, expectCost, measureCosts, paintingWork } from './measure'

const drawingCount = 100

let panel: _PanelParam
beforeAll(async () => {
  // The page is set up once for both tests. Waiting for the fonts keeps their loading out of the
  // measured frames.
  startChartPage()
  engine._chartFullScreen = fullScreenMode.VERTICAL
  await document.fonts.ready
})
afterEach(clearCharts)

function openFullChart(): void {
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  const bars = makeBars(20_000)
  // The bars are stored under the panel's name. They must be there before `addDrawings`, which
  // takes the times and prices of its points from them.
  panelPointsMap.main = bars
  const barsObject = createNewDrawingObj(T.KLINE, panel)
  _drawObjArray.push(Object.assign(barsObject, { belong: 'main', draw_where: 'main', y_control: 'main' }))
  // The newest points are at the bars 0 to 16, next to the newest bar, so the drawings overlap in
  // one small range. With 20 entries in the list of types, 100 drawings use each entry five times.
  addDrawings(panel, drawingCount, (i) => i % 17)
  webChart_refresh_now(panel)
}

test(`${drawingCount} drawings are painted, and one of them is dragged, within the time limit`, async () => {
  openFullChart()
  const [redrawCost] = await measureCosts(paintingWork, [() => webChart_refresh_now(panel)])
  expectCost(`Redraw with ${drawingCount} drawings`, redrawCost, paintingWork, 0.7)

  // The third drawing from the end has the number 97, so its type is entry 97 % 20 = 17 of the
  // list.
  const { points } = _drawObjArray[_drawObjArray.length - 3]
  // `addDrawings` creates points with an `x` of 0, so the position is read only after the chart
  // was painted. The `y` is computed from the price.
  const [x, y] = [points[0].x, getYaxisValue(Number(points[0].yPrice), panel)]
  const touch = touchAt(x, y)
  // Makes sure that the touch has selected a drawing. Otherwise the moves below would measure
  // something other than dragging.
  expect(engine._curEditDrawObj).not.toBeNull()
  let moveCount = 0
  const [dragCost] = await measureCosts(
    paintingWork,
    [() => touch.moveTo(x - (++moveCount % 60), y + (moveCount % 40))],
    { callsPerRound: 10 },
  )
  expect(engine.webchart_current_editObj_isDrag).toBe(true)
  // Ends the touch before the limit is checked, so that a cost above the limit doesn't leave it
  // active.
  touch.lift()
  expectCost('One step of dragging a drawing', dragCost, paintingWork, 0.7)
})

test('the slots of distant points are found within the time limit', () => {
  openFullChart()
  // Each day has one session from 9:30 to 16:00, written as hours times 100 plus minutes. Most
  // hours of the points below are therefore outside the sessions.
  const week = [1, 2, 3, 4, 5, 6, 7].map(() => [{ open: 930, close: 1600 }])
  Object.assign(panel.trading_session, { ori_array: week, timezone: 'America/New_York' })
  const bars = panelPointsMap.main
  const createPoints = (firstTime: number) =>
    Array.from({ length: 1000 }, (_, i) => ({ x: 0, y: 0, t: firstTime - i * 3_600_000 }))
  const findPoints = (points: DrawPoint[]) => () => {
    for (const point of points) getPointX(point, panel)
  }
  // The first distant point is one millisecond before the oldest loaded bar, and the others go
  // back hour by hour, so none of the 1,000 has a loaded bar. The reference starts at the newest
  // bar and goes back 999 hours, which the 20,000 bars cover.
  const distantPoints = findPoints(createPoints(bars[bars.length - 1].t - 1))
  const ratio = costRatio(distantPoints, findPoints(createPoints(bars[0].t)))
  console.info(`A distant point takes ${ratio.toFixed(1)} times as long as one at a loaded bar (limit: 6)`)
  expect(ratio).toBeLessThan(6)
})
