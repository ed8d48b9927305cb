/**
 * Measures how long a chart with a volume profile takes to paint. While the user drags the chart, it
 * is painted in each frame.
 */
import { afterEach, beforeAll, test } from 'vitest'
import { createIndicator, webChart_NewIndexType } from '../h5_chart/webchart/panels/addIndicator'
import { webChart_CreatePanelParam } from '../h5_chart/webchart/panels/boxes'
import { webChart_RedrawPanel } from '../h5_chart/webchart/render/panelRedraw'
import { panelPointsMap } from '../h5_chart/webchart/state/engine'
import { deleteProfile, rangeProfileOf } from '../h5_chart/webchart/state/volumeProfiles'
import { startChartPage } from '../h5_chart/webchart/testing/chartPage'
import { clearCharts, volatileBars } from '../h5_chart/webchart/testing/fixtures'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import '../h5_chart/webchart/index/profiles_vrvp'
import '../h5_chart/webchart/kline/candlesticks'
import { expectCost, measureCosts, paintingWork } from './measure'

// Paints the same chart with a profile of 24, 300 and 40,000 rows under one common limit, so the
// duration must hardly grow with the number of rows. The indicator is added first, and then its
// data record is filled with made-up rows, so that the measured redraw has a complete profile to
// paint.
beforeAll(async () => {
  startChartPage(390)
  await document.fonts.ready
})
afterEach(clearCharts)

test.each([24, 300, 40_000])(
  'a chart with a volume profile of %d rows is painted within the time limit',
  async (rows) => {
    const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
    panelPointsMap.main = volatileBars(10_000)
    webChart_RedrawPanel(panel)
    const profile = createIndicator(T.INDEX_PROFILES_VRVP)
    Object.assign(profile.strandOption, { showNum: 1, showVAH: true, showVAL: true, rowCount: rows })
    webChart_NewIndexType(profile, panel, true, false)
    const profileData = rangeProfileOf(profile)!
    // The record's low and high must be set by now, because all row prices come from them. From
    // 100 to 124 with 24 rows, each row is 1 high, and the prices run from 100 to 123, the lower
    // edges.
    const rowHeight = (profileData.high - profileData.low) / rows
    const price = Array.from({ length: rows }, (_, i) => profileData.low + i * rowHeight)
    // Gives uneven but repeatable volumes: 1000, 3919, 1838 and so on. They stay below 6000, so
    // the rates below stay under 1.
    const volume = price.map((_, i) => 1000 + ((i * 7919) % 5000))
    // The rows are already here, so the profile is marked as needing no request.
    Object.assign(profileData, {
      price,
      volume,
      volumeRate: volume.map((rowVolume) => rowVolume / 6000),
      step: rowHeight,
      isNeedRequest: false,
    })
    const [cost] = await measureCosts(paintingWork, [() => webChart_RedrawPanel(panel)])
    expectCost(`Redraw with a volume profile of ${rows} rows`, cost, paintingWork, 1.2)
    deleteProfile(profile)
  },
)
