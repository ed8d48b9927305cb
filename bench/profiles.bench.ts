/** What a volume profile adds to a frame: a drag repaints it each time. */
import { afterEach, beforeAll, test } from 'vitest'
import { createIndicator, webChart_NewIndexType } from '../h5_chart/webchart/panels/addIndicator'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { webChart_RedrawPanel } from '../h5_chart/webchart/render/panelRedraw'
import { panelPointsMap } from '../h5_chart/webchart/state/engine'
import { dropProfile, rangeProfileOf } from '../h5_chart/webchart/state/volumeProfiles'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { clearCharts, unquietBars } from '../h5_chart/webchart/testing/fixtures'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import '../h5_chart/webchart/index/profiles_vrvp'
import '../h5_chart/webchart/kline/candlesticks'
import { costs, expectCost, painting } from './measure'

beforeAll(async () => {
  startChartPage(390)
  await document.fonts.ready
})
afterEach(clearCharts)

test.each([24, 300, 40_000])('a frame with a volume profile of %d rows leaves time for the rest', async (rows) => {
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  panelPointsMap.main = unquietBars(10_000)
  webChart_RedrawPanel(panel)
  const profile = createIndicator(T.INDEX_PROFILES_VRVP)
  Object.assign(profile.strandOption, { showNum: 1, showVAH: true, showVAL: true, rowCount: rows })
  webChart_NewIndexType(profile, panel, true, false)
  const entry = rangeProfileOf(profile)!
  const step = (entry.high - entry.low) / rows
  const price = Array.from({ length: rows }, (_, i) => entry.low + i * step)
  const volume = price.map((_, i) => 1000 + ((i * 7919) % 5000))
  Object.assign(entry, { price, volume, volumeRate: volume.map((size) => size / 6000), step, isNeedRequest: false })
  const [frame] = await costs(painting, [() => webChart_RedrawPanel(panel)])
  expectCost(`Frame with a profile of ${rows} rows`, frame, painting, 1.2)
  dropProfile(profile)
})
