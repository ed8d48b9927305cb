/** What must not grow with the length of a series: 50,000 bars against 1,000. */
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
let long: _PanelParam
let short: _PanelParam

beforeEach(() => {
  long = addPanel('long', makeBars(50_000))
  short = addPanel('short', makeBars(1000))
})
afterEach(clearCharts)

/** Calls `run` for one panel after the other and holds the ratio of the costs against a bound. */
function compare(what: string, bound: number, run: (panel: _PanelParam) => void): void {
  const ratio = costRatio(
    () => run(long),
    () => run(short),
  )
  console.info(`${what}: ${ratio.toFixed(2)} times the cost with 50,000 bars (at most ${bound})`)
  expect(ratio).toBeLessThanOrEqual(bound)
}

test('finding a bar by its time', () => {
  // As many as 50 drawings ask for in every frame.
  const anchorsOf = (panel: _PanelParam) => {
    const bars = panelPointsMap[panel.name]
    return Array.from({ length: 100 }, (_, i) => bars[Math.floor((i * bars.length) / 100)].t)
  }
  const anchors = new Map([long, short].map((panel) => [panel, anchorsOf(panel)]))
  compare('Finding a bar by its time', 5, (panel) => {
    for (const time of anchors.get(panel) ?? []) webChart_getXInPanelByTimeStamp(time, panel, true)
  })
})

test('taking the visible range', () => {
  compare('Taking the visible range', 1.5, (panel) => getElementArrayByIndex(panel, 300, 350))
})

test('folding a tick into the newest bar', () => {
  const [{ t, c }] = makeBars(1)
  const data: TickArray = [
    ...(['EURUSD', c, c, c, c, c, c, c, 0, null, 0, 0] as const),
    ...(['UTC', 2, 1000, 1000, 1, undefined, 1, 1, t + 1] as const),
  ]
  const tick = transFormTickDataToObj(data)
  compare('Folding a tick into the newest bar', 1.5, (panel) => webChart_addNewPoint(panel, tick, data))
})

test.each([
  { taken: '100,000 bars at once', bars: 0, page: 100_000, type: 1, bound: 0.4 },
  { taken: '500 older bars behind 100,000', bars: 100_000, page: 500, type: 0, bound: 0.02 },
  { taken: '500 newer bars before 100,000', bars: 100_000, page: 500, type: 1, bound: 0.06 },
])('taking $taken', ({ taken, bars, page, type, bound }) => {
  const [{ t }] = makeBars(1)
  const panel = addPanel('taking', makeBars(bars))
  const added = makeBars(page, type === 0 ? t - bars * hour : t + page * hour)
  const share = costRatio(
    () => {
      webChart_addPoints(panel, added, type)
      panelPointsMap.taking.splice(type === 0 ? bars : 0, page)
    },
    () => makeBars(100_000),
  )
  console.info(`Taking ${taken}: ${share.toFixed(3)} times the cost of making 100,000 (at most ${bound})`)
  expect(share).toBeLessThanOrEqual(bound)
})
