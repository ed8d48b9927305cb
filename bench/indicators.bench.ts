/**
 * Measures 21 indicators on one chart: their updates after a tick and after a new bar, their painting, and their
 * computation after a batch of older bars.
 */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { webChart_CalcAllIndexData } from '../h5_chart/webchart/objects/indicatorResults'
import { calcIndexNewData } from '../h5_chart/webchart/objects/indicatorUpdates'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { webChart_RedrawPanel } from '../h5_chart/webchart/render/panelRedraw'
import { panelPointsMap } from '../h5_chart/webchart/state/engine'
import type { _PanelParam } from '../h5_chart/webchart/state/records'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { clearCharts, volatileBars } from '../h5_chart/webchart/testing/fixtures'
import { indexNewDataType } from '../h5_chart/webchart/vocabulary/enumerations'
import { webchart_rateLevel_range } from '../h5_chart/webchart/vocabulary/zoomLevels'
import { addIndicators } from './heavyCharts'
import { computingWork, expectCost, measureCosts, paintingWork } from './measure'

const { UPDATE, ADD } = indexNewDataType

beforeAll(async () => {
  startChartPage(390)
  await document.fonts.ready
})
afterEach(clearCharts)

/**
 * The name is the key of the bars, so two charts can be open at the same time if their names
 * differ. The bars must be stored before the indicators are added, because these are computed from
 * them.
 */
function openChart(name: string, barCount: number): _PanelParam {
  const panel = webChart_CreatePanelParam(name, { stock: { symbolId: 'S' }, period: 'H1' })
  panelPointsMap[name] = volatileBars(barCount)
  webChart_RedrawPanel(panel)
  addIndicators(panel)
  return panel
}

/** Changes the newest bar as a tick does, or adds a new bar. Then updates the indicators. */
function addTick(panel: _PanelParam, isNewBar: boolean): void {
  const bars = panelPointsMap[panel.name]
  const [newestBar] = bars
  // Raises the price a little each time, for example from 100 to 100.001, so that every update has
  // a changed value to process. Even 8,000 ticks raise it by only about 8 percent.
  const price = newestBar.c * 1.00001
  const bar = { ...newestBar, c: price, h: Math.max(newestBar.h, price) }
  // The new bar begins where the newest one ends, lasts one hour and opens at the old closing
  // price. It goes to the front, because the series runs from new to old.
  if (isNewBar) bars.unshift({ ...bar, t: newestBar.te, te: newestBar.te + 3_600_000, o: newestBar.c })
  else bars[0] = bar
  // The series must be changed before this call, and the type must match the change: `ADD` after
  // an insertion, `UPDATE` after a replacement.
  calcIndexNewData(panel, isNewBar ? ADD : UPDATE, { point: bars[0] })
}

test('21 indicators are updated within the time limit, and as fast with 20,000 bars as with 1,000', async () => {
  const [longChart, shortChart] = [openChart('long', 20_000), openChart('short', 1000)]
  const addTicks = [shortChart, longChart].map((panel) => () => addTick(panel, false))
  // Twenty rounds of 50 calls add 1,000 bars, so the long chart has 21,000 bars when the ticks are
  // measured.
  const [newBarCost] = await measureCosts(computingWork, [() => addTick(longChart, true)], { callsPerRound: 50 })
  let [tickCost, ratio] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY]
  // Measures four times, because a busy machine may need some time to compile the indicators.
  for (let attempt = 0; attempt < 4; attempt++) {
    // The order of the results is that of `addTicks`: first the short chart, then the long one.
    const [shortChartCost, longChartCost] = await measureCosts(computingWork, addTicks, { callsPerRound: 100 })
    tickCost = Math.min(tickCost, longChartCost)
    // The lowest cost and the lowest ratio are kept separately and may come from different
    // attempts. One undisturbed attempt is enough for each.
    ratio = Math.min(ratio, longChartCost / shortChartCost)
  }
  expectCost('Update of 21 indicators by a tick', tickCost, computingWork, 0.3)
  expectCost('Update of 21 indicators by a new bar', newBarCost, computingWork, 0.3)
  console.info(
    `Update of 21 indicators by a tick: ${ratio.toFixed(2)} times as long with 20,000 bars as with 1,000 (limit: 1.5)`,
  )
  expect(ratio).toBeLessThanOrEqual(1.5)
})

test('a chart with 21 indicators is painted within the time limit at every zoom level', async () => {
  const panel = openChart('main', 20_000)
  // Creates one function for each zoom level. Each sets the bar width on the main panel and on the
  // panels below it, because each panel has its own values and is redrawn by its own call.
  const paintFrames = webchart_rateLevel_range.map(({ wItem, wItemRect }) => () => {
    for (const chartPanel of [panel, ...panel.child])
      webChart_RedrawPanel(Object.assign(chartPanel, { wItem, wItemRect }))
  })
  // Checks the slowest level, so a single slow one fails the test.
  const maxCost = Math.max(...(await measureCosts(paintingWork, paintFrames)))
  expectCost('Redraw with 21 indicators at the slowest zoom level', maxCost, paintingWork, 0.6)
})

test('21 indicators are computed again within the time limit after a batch of older bars', async () => {
  const panel = openChart('main', 20_000)
  // The reference makes 400 passes over 10,000 values, so the limit of 14 corresponds to about 56
  // million of its steps.
  const [cost] = await measureCosts(computingWork, [() => webChart_CalcAllIndexData(panel.name, true)])
  expectCost('Computation of 21 indicators over 10,000 bars', cost, computingWork, 14)
})
