/** What a market profile adds to a frame: thousands of blocks, of which most lie beside the view. */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { createIndicator, webChart_NewIndexType } from '../h5_chart/webchart/panels/addIndicator'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { webChart_RedrawPanel } from '../h5_chart/webchart/render/panelRedraw'
import { panelPointsMap } from '../h5_chart/webchart/state/engine'
import { marketProfileOf } from '../h5_chart/webchart/state/volumeProfiles'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { clearCharts, unquietBars } from '../h5_chart/webchart/testing/fixtures'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { webchart_rateLevel_range } from '../h5_chart/webchart/vocabulary/zoomLevels'
import '../h5_chart/webchart/index/profiles_tpo'
import '../h5_chart/webchart/kline/candlesticks'
import { costs, expectCost, painting } from './measure'

const rows = 80
/** A week of half hours. */
const columns = 240

beforeAll(async () => {
  startChartPage(390)
  await document.fonts.ready
})
afterEach(clearCharts)

test.each([false, true])('a frame with a market profile leaves time for the rest; expanded: %s', async (expand) => {
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  Object.assign(panel.trading_session, { ori_array: Array(7).fill([{ open: 0, close: 2400 }]), utc: 0 })
  panelPointsMap.main = unquietBars(5000)
  webChart_RedrawPanel(panel)
  const profile = createIndicator(T.INDEX_PROFILES_TPO)
  Object.assign(profile.strandOption, { expand, extendVAH: true, extendVAL: true, extendPOC: true })
  webChart_NewIndexType(profile, panel, true, false)
  const { tRdata = [] } = marketProfileOf(profile) ?? {}
  const { idx0_value: high, idxBottom_value: low = 0 } = panel.y_axis
  const priceRange = Array.from({ length: rows + 1 }, (_, row) => low + ((high - low) * row) / rows)
  for (const [i, range] of tRdata.entries()) {
    const isThere = (row: number, column: number) => Number((row * 7 + column * 3 + i) % 10 < 3)
    const tpoMatrix = priceRange
      .slice(1)
      .map((_, row) => Array.from({ length: columns }, (_, column) => isThere(row, column)))
    const volume = tpoMatrix.map((_, row) => 100 + ((row * 31) % 97))
    const vpDatas = { price: priceRange.slice(0, rows), volume, volumeRate: volume.map((size) => size / 200) }
    Object.assign(range, { tpoDatas: { tpoMatrix, priceRange, high, low }, vpDatas })
  }
  expect(tRdata.length).toBeGreaterThan(20)
  const frames = [30, 10].map((level) => () => {
    const { wItem, wItemRect } = webchart_rateLevel_range[level]
    webChart_RedrawPanel(Object.assign(panel, { wItem, wItemRect }))
  })
  const [near, far] = await costs(painting, frames)
  expectCost(`Frame with a market profile (expanded: ${expand})`, near, painting, 1.2)
  expectCost('The same, zoomed out', far, painting, 1.2)
})
