/** A trader's full chart: a hundred drawings in view must leave a frame's time for the rest, also while one is dragged. */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { getYaxisValue } from '../h5_chart/webchart/axes/priceScale'
import { createNewDrawingObj } from '../h5_chart/webchart/objects/drawObj'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { webChart_refresh_now } from '../h5_chart/webchart/render/frameLoop'
import { _drawObjArray, engine, panelPointsMap } from '../h5_chart/webchart/state/engine'
import type { _PanelParam } from '../h5_chart/webchart/state/records'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { clearCharts, makeBars } from '../h5_chart/webchart/testing/fixtures'
import { touchAt } from '../h5_chart/webchart/testing/touches'
import { fullScreenMode } from '../h5_chart/webchart/vocabulary/enumerations'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { addDrawings } from './heavyCharts'
import { costs, expectCost, painting } from './measure'

const count = 100

let panel: _PanelParam
beforeAll(async () => {
  startChartPage()
  engine._chartFullScreen = fullScreenMode.VERTICAL
  await document.fonts.ready
})
afterEach(clearCharts)

function openFullChart(): void {
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  const bars = makeBars(20_000)
  panelPointsMap.main = bars
  const series = createNewDrawingObj(T.KLINE, panel)
  _drawObjArray.push(Object.assign(series, { belong: 'main', draw_where: 'main', y_control: 'main' }))
  addDrawings(panel, count, (i) => i % 17)
  webChart_refresh_now(panel)
}

test(`${count} drawings are painted, and one of them dragged, in a small part of a frame`, async () => {
  openFullChart()
  const [redraw] = await costs(painting, [() => webChart_refresh_now(panel)])
  expectCost(`Redraw with ${count} drawings`, redraw, painting, 0.7)

  const { points } = _drawObjArray[_drawObjArray.length - 3]
  const [x, y] = [points[0].x, getYaxisValue(Number(points[0].yPrice), panel)]
  const finger = touchAt(x, y)
  expect(engine._curEditDrawObj).not.toBeNull()
  let step = 0
  const [drag] = await costs(painting, [() => finger.moveTo(x - (++step % 60), y + (step % 40))], { calls: 10 })
  expect(engine.webchart_current_editObj_isDrag).toBe(true)
  finger.lift()
  expectCost('A step of dragging one of them', drag, painting, 0.7)
})
