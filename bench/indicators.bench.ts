/** What twenty indicators on one chart cost: at every tick, at a new bar, in a frame, and when older bars come. */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { webChart_CalcAllIndexData } from '../h5_chart/webchart/objects/indicatorResults'
import { calcIndexNewData } from '../h5_chart/webchart/objects/indicatorUpdates'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { webChart_RedrawPanel } from '../h5_chart/webchart/render/panelRedraw'
import { panelPointsMap } from '../h5_chart/webchart/state/engine'
import type { _PanelParam } from '../h5_chart/webchart/state/records'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { clearCharts, unquietBars } from '../h5_chart/webchart/testing/fixtures'
import { indexNewDataType } from '../h5_chart/webchart/vocabulary/enumerations'
import { webchart_rateLevel_range } from '../h5_chart/webchart/vocabulary/zoomLevels'
import { addIndicators } from './heavyCharts'
import { computing, costs, expectCost, painting } from './measure'

const { UPDATE, ADD } = indexNewDataType

beforeAll(async () => {
  startChartPage(390)
  await document.fonts.ready
})
afterEach(clearCharts)

function openChart(name: string, barCount: number): _PanelParam {
  const panel = webChart_CreatePanelParam(name, { stock: { symbolId: 'S' }, period: 'H1' })
  panelPointsMap[name] = unquietBars(barCount)
  webChart_RedrawPanel(panel)
  addIndicators(panel)
  return panel
}

/** The newest bar, a little higher each time, or a new one after it. */
function tick(panel: _PanelParam, isNew: boolean): void {
  const bars = panelPointsMap[panel.name]
  const [newest] = bars
  const c = newest.c * 1.00001
  const bar = { ...newest, c, h: Math.max(newest.h, c) }
  if (isNew) bars.unshift({ ...bar, t: newest.te, te: newest.te + 3_600_000, o: newest.c })
  else bars[0] = bar
  calcIndexNewData(panel, isNew ? ADD : UPDATE, { point: bars[0] })
}

test('a tick costs 20 indicators the same with 20,000 bars as with 1,000, and a new bar little', async () => {
  const [long, short] = [openChart('long', 20_000), openChart('short', 1000)]
  const updates = [short, long].map((panel) => () => tick(panel, false))
  const [newBar] = await costs(computing, [() => tick(long, true)], { calls: 50 })
  let [update, ratio] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY]
  // A busy machine takes its time to compile what they need.
  for (let time = 0; time < 4; time++) {
    const [ofShort, ofLong] = await costs(computing, updates, { calls: 100 })
    update = Math.min(update, ofLong)
    ratio = Math.min(ratio, ofLong / ofShort)
  }
  expectCost('A tick for 20 indicators', update, computing, 0.3)
  expectCost('A new bar for 20 indicators', newBar, computing, 0.3)
  console.info(`20 indicators: a tick costs ${ratio.toFixed(2)} times as much with 20,000 bars (at most 1.5)`)
  expect(ratio).toBeLessThanOrEqual(1.5)
})

test('a frame with 20 indicators leaves time for the rest at every zoom level', async () => {
  const panel = openChart('main', 20_000)
  const frames = webchart_rateLevel_range.map(({ wItem, wItemRect }) => () => {
    for (const each of [panel, ...panel.child]) webChart_RedrawPanel(Object.assign(each, { wItem, wItemRect }))
  })
  const slowest = Math.max(...(await costs(painting, frames)))
  expectCost('Redraw with 20 indicators at the slowest zoom level', slowest, painting, 0.6)
})

test('20 indicators are computed anew in little time after a page of older bars', async () => {
  const panel = openChart('main', 20_000)
  const [anew] = await costs(computing, [() => webChart_CalcAllIndexData(panel.name, true)])
  expectCost('20 indicators over 10,000 bars', anew, computing, 8)
})
