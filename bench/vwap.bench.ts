/**
 * Measures how long a volume-weighted average price (VWAP) takes to compute for all bars, and to update after a tick.
 */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { increaseSeriesVersion } from '../h5_chart/webchart/bars/barStore'
import { drawTools } from '../h5_chart/webchart/objects/dispatch'
import { createNewDrawingObj } from '../h5_chart/webchart/objects/drawObj'
import { webChart_CalcIndexData } from '../h5_chart/webchart/objects/indicatorResults'
import { calcIndexNewData } from '../h5_chart/webchart/objects/indicatorUpdates'
import { createIndicator, webChart_NewIndexType } from '../h5_chart/webchart/panels/addIndicator'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { webChart_RedrawPanel } from '../h5_chart/webchart/render/panelRedraw'
import { panelPointsMap } from '../h5_chart/webchart/state/engine'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { clearCharts, volatileBars } from '../h5_chart/webchart/testing/fixtures'
import { indexNewDataType } from '../h5_chart/webchart/vocabulary/enumerations'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import '../h5_chart/webchart/index/profiles_vwap'
import '../h5_chart/webchart/tools/anchored_vwap'
import { computingWork, expectCost, measureCosts } from './measure'

// Measures the VWAP in its two forms, as a drawing with an anchor and as an indicator. Each test
// measures a full calculation and an update after the newest bar's volume has changed. The drawing
// calculates while it is drawn, so its functions first change the series and then draw. The
// indicator is instead told directly to calculate everything or to take in one point.
beforeAll(() => {
  startChartPage(390)
})
afterEach(clearCharts)

test('an anchored VWAP with bands over 10,000 bars is computed and updated within its time limits', async () => {
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  const bars = volatileBars(10_000)
  panelPointsMap.main = bars
  webChart_RedrawPanel(panel)
  const drawing = createNewDrawingObj(T.ANCHORED_VWAP, panel)
  // The anchor is the oldest bar, since index 0 is the newest, so the average covers all 10,000
  // bars.
  Object.assign(drawing, { points: [{ x: 0, y: 0, t: bars[9999].t }], status: 0 })
  const ctx = document.createElement('canvas').getContext('2d')!
  const drawAfter = (change: () => void) => () => {
    change()
    drawTools(ctx, drawing, panel)
  }
  // The first function raises the version of the series, which makes the drawing calculate
  // everything again. The second leaves the version alone and replaces only the newest bar.
  const drawFunctions = [
    drawAfter(() => increaseSeriesVersion(bars)),
    drawAfter(() => {
      // The volume grows by 1 at each call, so an earlier result never fits the current bar.
      bars[0] = { ...bars[0], v: bars[0].v + 1 }
    }),
  ]
  const [fullCost, tickCost] = await measureCosts(computingWork, drawFunctions, { callsPerRound: 50 })
  // Makes sure that something was calculated. A drawing without a result would easily keep both
  // limits.
  expect(drawing.dataRemember.data.res).toHaveLength(1)
  expectCost('Anchored VWAP over 10,000 bars', fullCost, computingWork, 1.6)
  // The limit is a hundredth of the one for the full calculation, so an update can't go through
  // all the bars again.
  expectCost('Anchored VWAP over 10,000 bars, update by a tick', tickCost, computingWork, 0.016)
})

test('the VWAP indicator with bands over 10,000 bars is computed and updated within its time limits', async () => {
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  const bars = volatileBars(10_000)
  panelPointsMap.main = bars
  webChart_RedrawPanel(panel)
  const indicator = createIndicator(T.INDEX_PROFILES_VWAP)
  // A long period, so that the average covers many bars.
  indicator.strandOption.periodMode = 6
  webChart_NewIndexType(indicator, panel, true, false)
  // Calculates the indicator for the whole series, although no bar has to change before it.
  const calculate = () => webChart_CalcIndexData(indicator, panel, true)
  const addTick = () => {
    bars[0] = { ...bars[0], v: bars[0].v + 1 }
    // The changed bar is passed as an update because it replaces the newest one and the series
    // keeps its length.
    calcIndexNewData(panel, indexNewDataType.UPDATE, { point: bars[0] })
  }
  const [fullCost, tickCost] = await measureCosts(computingWork, [calculate, addTick], { callsPerRound: 50 })
  expectCost('VWAP over 10,000 bars', fullCost, computingWork, 1.6)
  expectCost('VWAP over 10,000 bars, update by a tick', tickCost, computingWork, 0.016)
})
