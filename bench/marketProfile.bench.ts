/**
 * Measures how long a chart with a market profile takes to paint. The profile has a block for each price and each half
 * hour in which the price was traded. Most of its thousands of blocks are outside the visible range.
 */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { createIndicator, webChart_NewIndexType } from '../h5_chart/webchart/panels/addIndicator'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { webChart_RedrawPanel } from '../h5_chart/webchart/render/panelRedraw'
import { panelPointsMap } from '../h5_chart/webchart/state/engine'
import { marketProfileOf } from '../h5_chart/webchart/state/volumeProfiles'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { clearCharts, volatileBars } from '../h5_chart/webchart/testing/fixtures'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { webchart_rateLevel_range } from '../h5_chart/webchart/vocabulary/zoomLevels'
import '../h5_chart/webchart/index/profiles_tpo'
import '../h5_chart/webchart/kline/candlesticks'
import { expectCost, measureCosts, paintingWork } from './measure'

/**
 * Together with `columnCount`, this gives 80 * 240 = 19,200 cells for each range of the profile.
 */
const rowCount = 80
/** Number of half hours in five trading days. */
const columnCount = 240

beforeAll(async () => {
  startChartPage(390)
  await document.fonts.ready
})
afterEach(clearCharts)

test.each([false, true])(
  'a chart with a market profile is painted within the time limit if `expand` is %s',
  async (expand) => {
    const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
    // The market is open all day on all seven days, so the bars have no closed hours between them.
    Object.assign(panel.trading_session, { ori_array: Array(7).fill([{ open: 0, close: 2400 }]), utc: 0 })
    panelPointsMap.main = volatileBars(5000)
    // Paints once before the price axis is read below, because the rows of the profile are laid
    // out between its highest and lowest visible price.
    webChart_RedrawPanel(panel)
    const profile = createIndicator(T.INDEX_PROFILES_TPO)
    Object.assign(profile.strandOption, { expand, extendVAH: true, extendVAL: true, extendPOC: true })
    webChart_NewIndexType(profile, panel, true, false)
    // A profile without data gives an empty list, so the loop is skipped and the check of the
    // length below fails.
    const { tRdata = [] } = marketProfileOf(profile) ?? {}
    const { idx0_value: high, idxBottom_value: low = 0 } = panel.y_axis
    // Holds the 81 edges of 80 rows, from low to high. Between 100 and 180, the edges would be
    // 100, 101 and so on.
    const priceRange = Array.from({ length: rowCount + 1 }, (_, row) => low + ((high - low) * row) / rowCount)
    for (const [i, range] of tRdata.entries()) {
      // Fills three of ten cells in a fixed pattern that shifts from range to range. In the first
      // range, row 0 has a block in column 0 (0 < 3) but none in column 1 (3). This makes 72
      // blocks in a row and 5,760 in a range.
      const hasBlock = (row: number, column: number) => Number((row * 7 + column * 3 + i) % 10 < 3)
      const tpoMatrix = priceRange
        .slice(1)
        .map((_, row) => Array.from({ length: columnCount }, (_, column) => hasBlock(row, column)))
      // The volumes run from 100 to at most 196, so the rates below, which divide them by 200,
      // stay between 0.5 and 0.98.
      const volume = tpoMatrix.map((_, row) => 100 + ((row * 31) % 97))
      const vpDatas = {
        price: priceRange.slice(0, rowCount),
        volume,
        volumeRate: volume.map((rowVolume) => rowVolume / 200),
      }
      Object.assign(range, { tpoDatas: { tpoMatrix, priceRange, high, low }, vpDatas })
    }
    // Makes sure that there are enough ranges. With an empty or short profile, the paint would be
    // quick and the limits would prove nothing.
    expect(tRdata.length).toBeGreaterThan(20)
    // The order of the two levels, first the wide bars and then the narrow ones, must match the
    // names of the costs below. The calls alternate, so each paint follows a change of zoom.
    const paintFrames = [30, 10].map((zoomLevel) => () => {
      const { wItem, wItemRect } = webchart_rateLevel_range[zoomLevel]
      webChart_RedrawPanel(Object.assign(panel, { wItem, wItemRect }))
    })
    const [zoomedInCost, zoomedOutCost] = await measureCosts(paintingWork, paintFrames)
    expectCost(`Redraw with a market profile (expand: ${expand})`, zoomedInCost, paintingWork, 1.2)
    expectCost('The same chart, zoomed out', zoomedOutCost, paintingWork, 1.2)
  },
)
