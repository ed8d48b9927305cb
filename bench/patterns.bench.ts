/**
 * Measures how long it takes to paint all chart patterns together, to update them after a tick, and to find
 * them in the whole series.
 */
import { afterEach, beforeAll, test } from 'vitest'
import { webChart_CalcIndexData } from '../h5_chart/webchart/objects/indicatorResults'
import { calcIndexNewData } from '../h5_chart/webchart/objects/indicatorUpdates'
import { createIndicator, webChart_NewIndexType } from '../h5_chart/webchart/panels/addIndicator'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { webChart_RedrawPanel } from '../h5_chart/webchart/render/panelRedraw'
import { panelPointsMap } from '../h5_chart/webchart/state/engine'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { clearCharts, makeBars, setNewestPrice, volatileBars } from '../h5_chart/webchart/testing/fixtures'
import { indexNewDataType } from '../h5_chart/webchart/vocabulary/enumerations'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import '../h5_chart/webchart/index/all'
import '../h5_chart/webchart/kline/candlesticks'
import { computingWork, expectCost, measureCosts, paintingWork } from './measure'

/**
 * Measures one indicator that holds all patterns in three artificial markets of 20,000 bars. Each
 * case paints the panel without and then with the indicator, feeds it ticks, and finally repeats
 * the search in the whole series. The steps share the panel and its bars in panelPointsMap, so
 * their order matters: the first redraw must come before the indicator is added, and the search
 * runs on bars that the ticks have changed.
 */
const { UPDATE, ADD } = indexNewDataType

beforeAll(async () => {
  startChartPage(390)
  // A font that arrives during a measurement would change what is painted.
  await document.fonts.ready
})
afterEach(clearCharts)

const trendingBars = (priceStep: number) =>
  makeBars(20_000).map((bar, barIndex) => {
    // Index 0 is the newest bar, so a price that falls with the index rises over time. With a step
    // of 0.01, the oldest bar is at 800.01 and the newest at 1000. A step of 0 gives a flat market
    // at 1000.
    const price = 1000 - barIndex * priceStep
    return { ...bar, o: price, c: price, h: price + 0.1, l: price - 0.1 }
  })

test.each([
  // Each tick is a new high or low, so the newest swing changes.
  { market: 'a volatile market', bars: volatileBars(20_000), priceChange: (k: number) => (k % 16 < 8 ? 0.3 : -0.3) },
  // The newest swing is thousands of bars old, or there is none.
  { market: 'a flat market', bars: trendingBars(0), priceChange: () => 0 },
  { market: 'a steadily rising market', bars: trendingBars(0.01), priceChange: () => 0.01 },
])(
  'all chart patterns are found, updated and painted within the time limits in 20,000 bars of $market',
  async ({ market, bars, priceChange }) => {
    const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
    panelPointsMap.main = bars
    const measureRedraw = () => measureCosts(paintingWork, [() => webChart_RedrawPanel(panel)])
    const [costWithoutPatterns] = await measureRedraw()
    const patterns = createIndicator(T.INDEX_CHART_ALL_STYLE)
    webChart_NewIndexType(patterns, panel, true, false)
    const [costWithPatterns] = await measureRedraw()
    // The difference leaves only the share of the patterns, without the candles and axes.
    expectCost(`All chart patterns in ${market}, redraw`, costWithPatterns - costWithoutPatterns, paintingWork, 0.3)
    let tickCount = 0
    const addTick = () => {
      // Every eighth tick starts a new bar, and the seven between them change the newest one. The
      // volatile market turns on the same ticks: tick 8 begins a falling bar and tick 16 a rising
      // one.
      const updateType = ++tickCount % 8 === 0 ? ADD : UPDATE
      calcIndexNewData(panel, updateType, {
        point: setNewestPrice(panelPointsMap.main[0].c + priceChange(tickCount), updateType),
      })
    }
    // 40 calls hold five new bars and 35 updates. Because 40 is a multiple of 8, each round has
    // the same mixture.
    const [updateCost] = await measureCosts(computingWork, [addTick], { callsPerRound: 40 })
    expectCost(`All chart patterns in ${market}, update by a tick`, updateCost, computingWork, 0.3)
    const [searchCost] = await measureCosts(computingWork, [() => webChart_CalcIndexData(patterns, panel, true)])
    expectCost(`All chart patterns in ${market}, search in all bars`, searchCost, computingWork, 20)
  },
)
