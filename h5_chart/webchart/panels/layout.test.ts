/*
 * Checks the sizes and positions that `webChart_LayoutPanel` gives to the panels of a chart.
 * `createChart` adds the sub-panels with `createAssistPanel`, which lays out the chart again after
 * each one. The tests then change the container, the panel heights or the axis width, and read the
 * result from the panel records. `engine` is shared by the tests, so its height and full-screen
 * mode are reset after each one.
 */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { webchart_changePanel_yAxisWidth } from '../render/axisWidth'
import { _drawObjArray, engine } from '../state/engine'
import { startChartPage } from '../testing/chartPage'
import { clearCharts } from '../testing/fixtures'
import { fullScreenMode } from '../vocabulary/enumerations'
import { digitsType } from '../vocabulary/indexOptions'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { webChart_CreatePanelParam } from './boxes'
import { webchart_global_delete_indexObj } from './deletion'
import { createAssistPanel, createYAxisPanel, webChart_LayoutPanel } from './layout'

let container: HTMLElement
beforeAll(() => {
  container = startChartPage()
})
afterEach(() => {
  clearCharts()
  Object.assign(engine, { webChart_mainPanelH: 300, _chartFullScreen: fullScreenMode.NONE })
})

function createChart(subPanelCount: number) {
  const main = webChart_CreatePanelParam('A')
  for (let i = 0; i < subPanelCount; i++) {
    const rsi = createNewDrawingObj(webChart_ToolType.INDEX_SHOCK_RSI)
    rsi.strandOption = { digitsType: digitsType.FIXED_ONE }
    createAssistPanel(rsi, main)
  }
  return main
}

/**
 * Rounded to hundredths, because products such as 0.33 * 216 aren't exact in floating point.
 */
const layoutOf = (main: ReturnType<typeof createChart>) =>
  [main, ...main.child].map(({ y, height, x_axis }) => [
    Math.round(y * 100) / 100,
    Math.round(height * 100) / 100,
    x_axis.visibility,
  ])

test('outside full screen, the main panel has the chosen height, and only the lowest sub-panel shows the time axis', () => {
  engine.webChart_mainPanelH = 216
  const main = createChart(2)
  // A sub-panel has 0.33 * 216 = 71.28 px. The lowest one gets 24 px more for the time axis. The
  // container is as high as the sum, 382.56 px.
  expect(layoutOf(main)).toEqual([
    [0, 216, false],
    [216, 71.28, false],
    [287.28, 95.28, true],
  ])
  expect(container.getBoundingClientRect().height).toBeCloseTo(382.56, 1)
  expect(main.child[0]).toMatchObject({ hItemFixed: 32, k_line_type: -1, y_axis: { start_y: 4, precision: 1 } })
})

test('in full screen, the panels fill the height, and keep their ratio when the height changes', () => {
  const main = createChart(1)
  engine._chartFullScreen = fullScreenMode.VERTICAL
  container.style.height = '600px'
  webChart_LayoutPanel(main)
  // Without the time axis, 600 - 24 = 576 px are left, shared 3 to 1: 432 and 144. The lowest
  // panel gets the 24 px back.
  expect(layoutOf(main)).toEqual([
    [0, 432, false],
    [432, 168, true],
  ])
  // Equal heights differ from the default ratio, so the result shows that the ratio is kept: both
  // are scaled by 500 / 600.
  Object.assign(main, { height: 300 })
  Object.assign(main.child[0], { height: 300 })
  container.style.height = '500px'
  webChart_LayoutPanel(main, true)
  expect(layoutOf(main)).toEqual([
    [0, 250, false],
    [250, 250, true],
  ])
})

test('the first full-screen layout gives a height to panels that have none', () => {
  const main = createChart(0)
  // Heights of 0 have no ratio to keep, so the default layout applies despite `keepRatio`.
  main.height = 0
  engine._chartFullScreen = fullScreenMode.VERTICAL
  container.style.height = '600px'
  webChart_LayoutPanel(main, true)
  expect(main.height).toBe(600)
})

test("additional price axes lie in a row beside the chart's own axis, and are removed with their indicators", () => {
  const main = createChart(1)
  const [subPanel] = main.child
  const indicators = [1, 2].map(() => createNewDrawingObj(webChart_ToolType.INDEX_SHOCK_RSI))
  for (const obj of indicators) {
    Object.assign(obj, { belong: 'A', draw_where: 'A' })
    _drawObjArray.push(obj)
    createYAxisPanel(obj, main)
  }
  const axisPositions = () => [main, ...main.child].map(({ x, width, y_axis }) => x + width - y_axis.width)
  expect(main.child.map(({ name }) => name)).toEqual([subPanel.name, ...indicators.map(({ y_control }) => y_control)])
  // Three columns of 40 px end at 390. The main panel and the sub-panel share the first column.
  expect(axisPositions()).toEqual([270, 270, 310, 350])
  expect(main.child[1]).toMatchObject({ y: 0, height: main.height })

  webchart_changePanel_yAxisWidth(main, { toWidth: 50, isOnlyTextWidth: false })
  // Each column is now 52 px wide: 390 - 3 * 52 = 234.
  expect(axisPositions()).toEqual([234, 234, 286, 338])
  webchart_global_delete_indexObj(indicators[0])
  expect(axisPositions()).toEqual([286, 286, 338])
})
