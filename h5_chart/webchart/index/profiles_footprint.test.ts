/*
 * Checks when the footprint display requests volumes for its bars, with which row height, and when
 * it drops them, using a fake clock for the delayed requests. A calculation or a paint sends
 * requests that the message handler collects in `requests`, and the bars stay in the loading state
 * until `respond` fills them. Tests that need finished bars therefore call `respond` before the
 * next step. Bars run from the newest at index 0 to the oldest, so older history is pushed to the
 * end and new bars are put in front. The last test looks at the painted texts instead.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { webChart_CalcAllIndexData } from '../objects/indicatorResults'
import { calcIndexNewData } from '../objects/indicatorUpdates'
import { footprintData } from '../profiles/footprintData'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { panelPointsMap } from '../state/engine'
import { webChart_registerMsgHandler } from '../state/messages'
import type { _PanelParam } from '../state/records'
import type { FootprintRequest } from '../state/volumeProfiles'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { indexNewDataType, webChart_KLineType as Kind, pointState, webChart_msgType } from '../vocabulary/enumerations'
import { defaultFootprint, type FootprintOptions, footprintLayout } from '../vocabulary/footprintOptions'
import { page } from '../vocabulary/page'
import { webchart_kLine_volumnFoot as display } from './profiles_footprint'
import { calculateATR } from './shock_atr'
import '../kline/candlesticks'

const noon = Date.UTC(2024, 0, 10, 12)
const hour = 3_600_000

let panel: _PanelParam
let requests: FootprintRequest['params'][]

beforeEach(() => {
  // Half past twelve lies inside the newest bar, which opens at noon.
  vi.useFakeTimers({ now: noon + 30 * 60_000 })
  requests = []
  webChart_registerMsgHandler('test', (type, data) => {
    // Other messages can reach this handler too, so they are dropped to keep the request counts
    // exact.
    if (type === webChart_msgType.CALC_FOOTPRINT) requests.push((data as FootprintRequest).params)
  })
  panel = addPaintedPanel('main', makeBars(1200, noon), {
    k_line_type: Kind.VOLUMEFOOT,
    stock: { symbolId: '7', digits: 2 },
  })
})
afterEach(() => {
  // Deletes the footprint while its panel and the fake timers still exist, so that no delayed
  // request carries over into the next test.
  display.destroyed?.(panel)
  webChart_registerMsgHandler('test')
  clearCharts()
  vi.useRealTimers()
  // The last test replaces the translation function. Without this, its version would stay in the
  // shared object.
  delete page.t
})

/**
 * Goes straight to the display's own calculation, without the other indicators of the panel.
 */
const recalculate = () => display.calc(display.getObjBaseInfo(panel))
const points = () => footprintData(panel)?.points ?? []
/**
 * A time range is an array here, with the start of the bar as its first element.
 */
const requestedTimes = () => requests.map(({ timeRanges }) => timeRanges.map(([t]) => t))
const barTimes = (from: number, to: number) => panelPointsMap.main.slice(from, to).map(({ t }) => t)
/** Writes a response into all bars that are loading. */
function respond(): void {
  for (const bar of points()) {
    // Bars that failed or are finished stay as they are, so a test can exclude a bar by setting
    // its state beforehand.
    if (bar.state !== pointState.loading) continue
    Object.assign(bar, { priceRange: [100, 101], buyVols: [2], sellVols: [1], volumns: [3], state: pointState.finish })
  }
}

test('the footprint requests all bars once, then only added bars, changed bars, and bars whose request failed', () => {
  const bars = panelPointsMap.main
  webChart_CalcAllIndexData('main', true)
  const { ExtATRBuffer } = calculateATR(bars, 14)
  // The automatic row height is a fifth of the average true range over 14 bars, read from the last
  // but one place of the buffer.
  expect(requests[0].high).toBeCloseTo(0.2 * ExtATRBuffer[ExtATRBuffer.length - 2], 9)
  // The request covers the whole chart: from the start of the oldest bar to the end of the newest.
  expect(requests[0]).toMatchObject({ startTime: bars[1199].t, endTime: bars[0].te })
  // The oldest bar opens 1199 hours before noon, so these 500 bars continue the history without a
  // gap.
  bars.push(...makeBars(500, noon - 1200 * hour))
  webChart_CalcAllIndexData('main', true)
  expect(requestedTimes()).toEqual([barTimes(0, 1200), barTimes(1200, 1700)])
  expect(points().map(({ t }) => t)).toEqual(barTimes(0, 1700))

  // All bars are still loading.
  vi.advanceTimersByTime(60_000)
  expect(requests).toHaveLength(2)
  respond()
  // Marks one bar as failed after `respond`, which would otherwise have finished it.
  points()[700].state = pointState.error
  calcIndexNewData(panel, indexNewDataType.UPDATE, { point: bars[0] })
  // The new bar moves the others by one place, so the changed bar is now at index 1 and the failed
  // one at 701.
  bars.unshift(makeBars(1, noon + hour)[0])
  calcIndexNewData(panel, indexNewDataType.ADD, { point: bars[0] })
  vi.advanceTimersByTime(60_000)
  // All three reasons for a request are combined in one message, ordered from the newest bar to
  // the oldest.
  expect(requestedTimes()[2]).toEqual([bars[0].t, bars[1].t, bars[701].t])
  expect(points()).toHaveLength(1701)
  respond()
  vi.advanceTimersByTime(120_000)
  // Two quiet minutes after the response add no request, so the three bars aren't asked for again
  // and again.
  expect(requests).toHaveLength(3)

  // After a lost connection, the missed bars arrive as a batch. The bar before them may have
  // changed after its last tick.
  bars.unshift(...makeBars(2, noon + 3 * hour))
  webChart_CalcAllIndexData('main', true)
  vi.advanceTimersByTime(62_000)
  // The two missed bars are requested at once. The bar before them follows later in a request of
  // its own, although no tick has marked it as changed.
  expect(requestedTimes().slice(3)).toEqual([barTimes(0, 2), barTimes(2, 3)])
})

test('the footprint requests its bars again for a new row height or a reload, but not for new colours', () => {
  recalculate()
  respond()
  // Changes just the look, so the volumes that are already there can be painted again.
  display.setGetOption(panel, { type: 3, buyBg: '#000000' })
  recalculate()
  expect(requests).toHaveLength(1)
  display.setGetOption(panel, { lineType: 'Manual', tick: 50 })
  recalculate()
  // With two digits, 50 ticks of 0.01 make rows of 0.5. Volumes sorted into rows of another height
  // are of no use, so all 1200 bars are requested.
  expect([requests[1].high, requests[1].timeRanges.length]).toEqual([0.5, 1200])
  respond()
  // These bars have the same times as the newest 15 before, whose volumes were finished. They are
  // requested all the same, because the array of bars was replaced.
  panelPointsMap.main = makeBars(15, noon)
  recalculate()
  expect(requests[2].timeRanges).toHaveLength(15)
})

test('a footprint with an automatic row height requests nothing until the chart has 16 bars', () => {
  panelPointsMap.main = makeBars(15, noon)
  // A manual height doesn't depend on the number of bars, so 15 are enough here and the first
  // request goes out.
  display.setGetOption(panel, { lineType: 'Manual', tick: 50 })
  recalculate()
  expect(points()).toHaveLength(15)
  display.setGetOption(panel, { lineType: 'Auto' })
  recalculate()
  // The points of the manual height are gone too, and the one request is still the earlier one.
  expect([requests.length, points()]).toEqual([1, []])
  // The sixteenth bar is an older one, at the end of the array. It makes the automatic height
  // available, and all 16 bars are requested together.
  panelPointsMap.main.push(...makeBars(1, noon - 15 * hour))
  webChart_CalcAllIndexData('main')
  expect(requests[1].timeRanges).toHaveLength(16)
})

test('a manual row height is multiplied if a bar would have too many rows', () => {
  // Each bar spans 150,000. Rows of 100 ticks are 1 high and would number 150,000, while the
  // expected height of 30 leaves 5,000.
  panelPointsMap.main = makeBars(200, noon).map((bar) => ({ ...bar, h: 5_150_000, l: 5_000_000 }))
  display.setGetOption(panel, { lineType: 'Manual', tick: 100 })
  recalculate()
  expect(requests[0].high).toBe(30)
})

test('settings that are missing in a saved chart get their default values', () => {
  // Covers both an absent setting and one that is null: `sellBgs` has to get its default as well,
  // while the two saved values survive.
  const saved: object = { type: 2, buyBg: '#123456', sellBgs: null }
  panel._volume_foot_option = saved as FootprintOptions
  webChart_RedrawPanel(panel)
  expect(panel._volume_foot_option).toEqual({ ...defaultFootprint(), type: 2, buyBg: '#123456' })
  expect(requests).toHaveLength(1)
})

test('the first paint of a footprint requests its volumes, and a paint with candles deletes the footprint', () => {
  webChart_RedrawPanel(panel)
  expect(requests).toHaveLength(1)
  panel.k_line_type = Kind.CANDLESTICKS
  webChart_RedrawPanel(panel)
  // The settings go together with the volumes, so a later footprint on this panel starts from the
  // defaults.
  expect([footprintData(panel), panel._volume_foot_option]).toEqual([undefined, undefined])
  vi.advanceTimersByTime(120_000)
  // The count stays at one over two minutes, so no delayed request outlives the footprint.
  expect(requests).toHaveLength(1)
})

test('the footprint volumes of replay bars, which arrive without ticks, are requested immediately', () => {
  webChart_CalcAllIndexData('main', true)
  respond()
  panel.isReplay = true
  panelPointsMap.main.unshift(makeBars(1, noon + hour)[0])
  calcIndexNewData(panel, indexNewDataType.ADD, { point: panelPointsMap.main[0] })
  // No time has passed since the bar was added, so the request didn't wait for a timer, and it
  // holds the new bar alone.
  expect(requestedTimes().at(-1)).toEqual(barTimes(0, 1))
})

test('the footprint of a chart is deleted after its bars were removed', () => {
  webChart_CalcAllIndexData('main', true)
  // Nothing recalculates or paints after this. The footprint has to notice by itself, within the
  // 62 seconds, that its bars are gone.
  delete panelPointsMap.main
  vi.advanceTimersByTime(62_000)
  expect(footprintData(panel)).toBeUndefined()
})

/**
 * In the order in which they are painted. The short table consists of the first two.
 */
const longBoardLabels = ['Delta', 'total', 'totalBuyIn', 'totalSellOut']
test.each([
  ['wide bars with one column', 'long', footprintLayout.DELTA, 200, longBoardLabels],
  ['narrow bars with one column', 'short', footprintLayout.DELTA, 60, longBoardLabels.slice(0, 2)],
  ['bars with two columns', 'short', footprintLayout.SELL_AND_BUY, 200, longBoardLabels.slice(0, 2)],
])('below a footprint of %s, there is only the %s table of totals', (_bars, _board, type, wItemRect, labels) => {
  // Returns the key without its prefix, so the painted labels can be compared with
  // `longBoardLabels` in any language.
  page.t = (key) => key.replace('chart.', '')
  webChart_CalcAllIndexData('main', true)
  // Only the newest bar gets a footprint.
  for (const bar of points().slice(1)) bar.state = pointState.error
  respond()
  display.setGetOption(panel, { type }, false)
  // The width comes from the table of cases: with one column, 200 is enough for four labels and 60
  // is not, and with two columns even 200 gives the short table.
  Object.assign(panel, { wItem: 1.5 * wItemRect, wItemRect })
  // Spying on the prototype catches the texts of any canvas that the paint uses.
  const fillText = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText')
  webChart_RedrawPanel(panel)
  const texts = fillText.mock.calls.map(([text]) => text.trim())
  fillText.mockRestore()
  // Other painted texts, such as numbers, are filtered out. The comparison also fails if a label
  // is painted twice or in another order.
  expect(texts.filter((text) => longBoardLabels.includes(text))).toEqual(labels)
})
