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
import { costRatio, fastestTime } from './measure'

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

function median(times: number[]): number {
  return times.sort((a, b) => a - b)[times.length >> 1]
}

test('a tick costs 20 indicators the same with 20,000 bars as with 1,000, and a new bar little', () => {
  const [long, short] = [openChart('long', 20_000), openChart('short', 1000)]
  const ratio = costRatio(
    () => tick(long, false),
    () => tick(short, false),
  )
  const times = [false, true].map(
    (isNew) =>
      fastestTime(
        () => long,
        (panel) => {
          for (let i = 0; i < 50; i++) tick(panel, isNew)
        },
      ) / 50,
  )
  console.info(`20 indicators: a tick ${times[0].toFixed(2)} ms, a new bar ${times[1].toFixed(2)} ms (at most 2)`)
  console.info(`20 indicators: a tick costs ${ratio.toFixed(2)} times as much with 20,000 bars (at most 1.5)`)
  expect(Math.max(...times)).toBeLessThanOrEqual(2)
  expect(ratio).toBeLessThanOrEqual(1.5)
})

test('a frame with 20 indicators takes under a quarter of it at every zoom level', () => {
  const panel = openChart('main', 20_000)
  const times = webchart_rateLevel_range.map(({ wItem, wItemRect }) => {
    for (const each of [panel, ...panel.child]) Object.assign(each, { wItem, wItemRect })
    return median(
      Array.from({ length: 50 }, () => {
        const start = performance.now()
        for (const each of [panel, ...panel.child]) webChart_RedrawPanel(each)
        return performance.now() - start
      }),
    )
  })
  const slowest = Math.max(...times)
  console.info(
    `Redraw with 20 indicators: ${slowest.toFixed(2)} ms at the slowest zoom level, ${times.indexOf(slowest)} (at most 4.17)`,
  )
  expect(slowest).toBeLessThan(1000 / 60 / 4)
})

test('20 indicators are computed anew in little time after a page of older bars', () => {
  const panel = openChart('main', 20_000)
  const time = fastestTime(
    () => panel,
    () => webChart_CalcAllIndexData(panel.name, true),
  )
  console.info(`20 indicators over 10,000 bars: ${time.toFixed(1)} ms (at most 50)`)
  expect(time).toBeLessThanOrEqual(50)
})
