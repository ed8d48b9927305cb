/** What all chart patterns at once cost: in a frame, at every tick, and when they are sought anew. */
import { afterEach, beforeAll, test } from 'vitest'
import { webChart_CalcIndexData } from '../h5_chart/webchart/objects/indicatorResults'
import { calcIndexNewData } from '../h5_chart/webchart/objects/indicatorUpdates'
import { createIndicator, webChart_NewIndexType } from '../h5_chart/webchart/panels/addIndicator'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { webChart_RedrawPanel } from '../h5_chart/webchart/render/panelRedraw'
import { panelPointsMap } from '../h5_chart/webchart/state/engine'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { clearCharts, makeBars, moveTo, unquietBars } from '../h5_chart/webchart/testing/fixtures'
import { indexNewDataType } from '../h5_chart/webchart/vocabulary/enumerations'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import '../h5_chart/webchart/index/all'
import '../h5_chart/webchart/kline/candlesticks'
import { computing, costs, expectCost, painting } from './measure'

const { UPDATE, ADD } = indexNewDataType

beforeAll(async () => {
  startChartPage(390)
  await document.fonts.ready
})
afterEach(clearCharts)

const oneWayBars = (step: number) =>
  makeBars(20_000).map((bar, k) => {
    const c = 1000 - k * step
    return { ...bar, o: c, c, h: c + 0.1, l: c - 0.1 }
  })

test.each([
  // Every tick is a new high or low, so that the newest swing moves.
  { market: 'an unquiet market', bars: unquietBars(20_000), move: (k: number) => (k % 16 < 8 ? 0.3 : -0.3) },
  // The last swing lies thousands of bars back, if there is any.
  { market: 'a flat market', bars: oneWayBars(0), move: () => 0 },
  { market: 'a one-way market', bars: oneWayBars(0.01), move: () => 0.01 },
])('all chart patterns over 20,000 bars of $market', async ({ market, bars, move }) => {
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  panelPointsMap.main = bars
  const frame = () => costs(painting, [() => webChart_RedrawPanel(panel)])
  const [plainFrame] = await frame()
  const patterns = createIndicator(T.INDEX_CHART_ALL_STYLE)
  webChart_NewIndexType(patterns, panel, true, false)
  const [fullFrame] = await frame()
  expectCost(`All chart patterns of ${market}, frame`, fullFrame - plainFrame, painting, 0.3)
  let ticks = 0
  const tick = () => {
    const kind = ++ticks % 8 === 0 ? ADD : UPDATE
    calcIndexNewData(panel, kind, { point: moveTo(panelPointsMap.main[0].c + move(ticks), kind) })
  }
  const [update] = await costs(computing, [tick], { calls: 40 })
  expectCost(`All chart patterns of ${market}, tick`, update, computing, 0.3)
  const [search] = await costs(computing, [() => webChart_CalcIndexData(patterns, panel, true)])
  expectCost(`All chart patterns of ${market}, search`, search, computing, 20)
})
