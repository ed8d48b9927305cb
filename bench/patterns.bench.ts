/** What all chart patterns at once cost: in a frame, at every tick, and when they are sought anew. */
import { afterEach, beforeAll, expect, test } from 'vitest'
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
import { fastestTime } from './measure'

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
])('all chart patterns over 20,000 bars of $market', ({ market, bars, move }) => {
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  panelPointsMap.main = bars
  const times = (count: number, run: (k: number) => void) =>
    fastestTime(
      () => count,
      () => {
        for (let k = 0; k < count; k++) run(k)
      },
    ) / count
  const frame = () => times(20, () => webChart_RedrawPanel(panel))
  const plainFrame = frame()
  const patterns = createIndicator(T.INDEX_CHART_ALL_STYLE)
  webChart_NewIndexType(patterns, panel, true, false)
  const costs = {
    frame: [frame() - plainFrame, 2],
    tick: [
      times(40, (k) => {
        const kind = k % 8 === 0 ? ADD : UPDATE
        calcIndexNewData(panel, kind, { point: moveTo(panelPointsMap.main[0].c + move(k), kind) })
      }),
      2,
    ],
    search: [times(1, () => webChart_CalcIndexData(patterns, panel, true)), 100],
  }
  for (const [what, [time, most]] of Object.entries(costs)) {
    console.info(`All chart patterns of ${market}, ${what}: ${time.toFixed(2)} ms (at most ${most})`)
    expect(time).toBeLessThanOrEqual(most)
  }
})
