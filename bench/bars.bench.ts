/** Measures functions whose cost must grow little or not at all with the length of a series. */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { webChart_getXInPanelByTimeStamp } from '../h5_chart/webchart/axes/viewport'
import { getElementArrayByIndex } from '../h5_chart/webchart/bars/barStore'
import { type TickArray, transFormTickDataToObj, webChart_addNewPoint } from '../h5_chart/webchart/live/ticks'
import { webChart_addPoints } from '../h5_chart/webchart/panels/barBatches'
import { panelPointsMap } from '../h5_chart/webchart/state/engine'
import type { _PanelParam } from '../h5_chart/webchart/state/records'
import { addPanel, clearCharts, makeBars } from '../h5_chart/webchart/testing/fixtures'
import { costRatio } from './measure'

const hour = 3_600_000
let longChart: _PanelParam
let shortChart: _PanelParam

// Both charts are created again for each test, because a test may change the series, as the one
// that adds ticks does.
beforeEach(() => {
  longChart = addPanel('long', makeBars(50_000))
  shortChart = addPanel('short', makeBars(1000))
})
afterEach(clearCharts)

/**
 * Measures `run` for the chart with 50,000 bars and for the one with 1,000. Expects the ratio of the costs
 * to be at most `maxRatio`.
 */
function expectCostRatio(label: string, maxRatio: number, run: (panel: _PanelParam) => void): void {
  // Both functions call the same `run`, so the work per call must be equal for the two panels.
  // Otherwise the ratio would not show the effect of the length alone.
  const ratio = costRatio(
    () => run(longChart),
    () => run(shortChart),
  )
  console.info(`${label}: ${ratio.toFixed(2)} times as long with 50,000 bars as with 1,000 (limit: ${maxRatio})`)
  expect(ratio).toBeLessThanOrEqual(maxRatio)
}

// A search that halves the range needs about 16 steps for 50,000 bars and 10 for 1,000, a ratio of
// 1.6. A scan from one end would come near 50 and fail.
test('finding a bar by its time takes at most five times as long in a series that is 50 times as long', () => {
  // Returns the times of 100 bars, because a frame with 50 drawings looks up that many.
  const sampleBarTimes = (panel: _PanelParam) => {
    const bars = panelPointsMap[panel.name]
    // Spreads the samples evenly over the series: every 500th bar of 50,000, and every 10th of
    // 1,000.
    return Array.from({ length: 100 }, (_, i) => bars[Math.floor((i * bars.length) / 100)].t)
  }
  // Collects the times before the measurement, so that only the lookups count.
  const barTimes = new Map([longChart, shortChart].map((panel) => [panel, sampleBarTimes(panel)]))
  expectCostRatio('Finding a bar by its time', 5, (panel) => {
    for (const time of barTimes.get(panel) ?? []) webChart_getXInPanelByTimeStamp(time, panel, true)
  })
})

test('reading the visible range takes as long in a long series as in a short one', () => {
  // The indexes 300 to 350 exist in both series, so both calls read a range of the same size.
  expectCostRatio('Reading the visible range', 1.5, (panel) => getElementArrayByIndex(panel, 300, 350))
})

test('adding a tick to the newest bar takes as long in a long series as in a short one', () => {
  const [{ t, c }] = makeBars(1)
  // The time `t + 1` is one millisecond after the start of the newest bar, so the tick belongs to
  // that bar and doesn't begin another.
  const tickArray: TickArray = [
    ...(['EURUSD', c, c, c, c, c, c, c, 0, null, 0, 0] as const),
    ...(['UTC', 2, 1000, 1000, 1, undefined, 1, 1, t + 1] as const),
  ]
  const tick = transFormTickDataToObj(tickArray)
  expectCostRatio('Adding a tick to the newest bar', 1.5, (panel) => webChart_addNewPoint(panel, tick, tickArray))
})

test.each([
  { change: '100,000 bars to an empty series', barCount: 0, batchSize: 100_000, type: 1, maxRatio: 0.4 },
  { change: '500 older bars to 100,000 bars', barCount: 100_000, batchSize: 500, type: 0, maxRatio: 0.02 },
  { change: '500 newer bars to 100,000 bars', barCount: 100_000, batchSize: 500, type: 1, maxRatio: 0.06 },
])(
  'adding $change takes less than half the time of creating 100,000 bars',
  ({ change, barCount, batchSize, type, maxRatio }) => {
    const [{ t }] = makeBars(1)
    const panel = addPanel('chart', makeBars(barCount))
    // Series are ordered from new to old, and the second argument is the time of the newest bar.
    // Older bars start one hour before the oldest existing bar. For 500 newer bars, the newest is
    // at `t + 500 * hour` and the oldest at `t + hour`, so the batch joins the series without a
    // gap or a duplicate.
    const batch = makeBars(batchSize, type === 0 ? t - barCount * hour : t + batchSize * hour)
    const ratio = costRatio(
      () => {
        webChart_addPoints(panel, batch, type)
        // Removes the batch again, at the end for older bars and at the front for newer ones. Each
        // call then starts with `barCount` bars. Without this the series would grow from round to
        // round.
        panelPointsMap.chart.splice(type === 0 ? barCount : 0, batchSize)
      },
      () => makeBars(100_000),
    )
    console.info(
      `Adding ${change}: ${ratio.toFixed(3)} times the duration of creating 100,000 bars (limit: ${maxRatio})`,
    )
    expect(ratio).toBeLessThanOrEqual(maxRatio)
  },
)
