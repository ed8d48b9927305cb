/** Tests the market profile: its requests, the reasons for which it can't be shown, and its cells on the chart. */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { calcIndexNewData } from '../objects/indicatorUpdates'
import type { HitSegment } from '../paint/hit'
import { createIndicator, webChart_NewIndexType } from '../panels/addIndicator'
import { webChart_CreatePanelParam } from '../panels/boxes'
import { webChart_DeleteGraph } from '../panels/deletion'
import { rowHeightInPoints } from '../profiles/marketData'
import { generateGradient } from '../profiles/marketPalette'
import { requestRanges } from '../profiles/marketRequests'
import { webChart_refresh_now } from '../render/frameLoop'
import { indexDataMap, objSelAssistMap, panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { marketProfileOf } from '../state/volumeProfiles'
import { startChartPage } from '../testing/chartPage'
import { clearCharts, makeBars } from '../testing/fixtures'
import { webChartSetTradingSession, webchartSetOriginTradingHourByTL } from '../time/sessions'
import { indexNewDataType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { index_profiles_tpo } from './profiles_tpo'

/**
 * Months count from zero in `Date.UTC`, so this is noon UTC on Wednesday, 13 March 2024.
 */
const newest = Date.UTC(2024, 2, 13, 12)
const loadRanges = vi.fn<NonNullable<typeof page.getTPOVolDistListItem>>()
/**
 * The responses have the shape that `Promise.allSettled` returns. The first element is the result
 * for the cells, the second that for the volumes, and each can fail without the other.
 */
const failure: PromiseSettledResult<unknown> = { status: 'rejected', reason: new Error('down') }
const success = (value: unknown): PromiseSettledResult<unknown> => ({ status: 'fulfilled', value })

/** Returns responses with two price rows around the last price: the lower row has three cells, the upper row one. */
function makeResponse(count: number): PromiseSettledResult<unknown>[] {
  const { c } = panelPointsMap.A[0]
  // Two rows need three edges. The lower row, from `c - 1` to `c`, has a cell in each column. The
  // upper row, from `c` to `c + 1`, has one in the third column only.
  const rows = { tpoMatrix: [[1, 1, 1], [0, 0, 1]], priceRange: [c - 1, c, c + 1], high: c + 1, low: c - 1 } // biome-ignore format: one row a line says less
  const volumes = JSON.stringify({ price: [c - 1, c], volume: [30, 10] })
  // The volumes are encoded twice: each range has its own JSON string, and the array of these
  // strings is JSON again.
  return [success(Array(count).fill(rows)), success(JSON.stringify(Array(count).fill(volumes)))]
}

let panel: _PanelParam
let obj: DrawObj

// `void` makes the hook return undefined, because Vitest would wait for a returned promise and
// would call a returned function as cleanup.
beforeAll(() => void startChartPage())
beforeEach(() => {
  // The clock stands 1 ms after the start of the newest bar, so that bar is still open. Only
  // `Date` and `setTimeout` are faked, and tests move both with `advanceTimersByTimeAsync`.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout'], now: newest + 1 })
  // `mockReset` also drops one-time responses that an earlier test has left unused. The default
  // response has one result per requested range, whatever the size of the request.
  loadRanges.mockReset().mockImplementation(async (_, { timeRange }) => makeResponse(timeRange.length))
  // `t` returns the key itself, so legends can be compared with message keys instead of translated
  // texts.
  Object.assign(page, { getTPOVolDistListItem: loadRanges, t: (key: string) => key })
  panel = webChart_CreatePanelParam('A')
  // Trading around the clock on all seven days, at UTC offset 0, puts the day boundaries at
  // midnight UTC. Tests about opening hours replace this.
  Object.assign(panel.trading_session, { ori_array: Array(7).fill([{ open: 0, close: 2400 }]), utc: 0 })
  panelPointsMap.A = makeBars(24 * 60, newest)
})
afterEach(() => {
  vi.useRealTimers()
  Object.assign(page, { getTPOVolDistListItem: undefined, t: undefined })
  clearCharts()
})

/**
 * The settings have to be in place before `webChart_NewIndexType`, because the tests expect the
 * first calculation and the first request to use them already. Settings that aren't given keep
 * their defaults.
 */
function addProfile(settings: object = {}): void {
  obj = createIndicator(T.INDEX_PROFILES_TPO)
  Object.assign(obj.strandOption, settings)
  webChart_NewIndexType(obj, panel)
}
const requestSizes = () => loadRanges.mock.calls.map(([, { timeRange }]) => timeRange.length)
const legend = () => indexDataMap[obj.name]._top_left_TextArr?.map(({ text }) => text)

// The failed first response must also stop the following batches, so there is only one request
// until `requestRanges` is called again.
test('the market profile requests up to 20 ranges at a time, and later only the newest range and those that failed', async () => {
  loadRanges.mockResolvedValueOnce([failure, failure])
  addProfile({ periodLength: 1 })
  await vi.advanceTimersByTimeAsync(5000)
  expect(requestSizes()).toEqual([20])
  requestRanges(obj, panel)
  await vi.advanceTimersByTimeAsync(5000)
  const { tRdata = [] } = marketProfileOf(obj) ?? {}
  const loaded = tRdata.filter(({ tpoDatas, vpDatas }) => tpoDatas && vpDatas)
  // The 20 failed ranges are requested twice and all others once. With 45 loaded ranges, for
  // example, the sizes would add up to 65.
  expect(requestSizes().reduce((sum, size) => sum + size, 0)).toBe(20 + loaded.length)
  expect(loaded.length).toBeGreaterThan(40)
  loadRanges.mockClear()
  requestRanges(obj, panel)
  await vi.advanceTimersByTimeAsync(5000)
  // The nesting is calls, ranges, then start and end: exactly one request with exactly one range.
  expect(loadRanges.mock.calls.map(([, { timeRange }]) => timeRange)).toEqual([[[tRdata[0].t, tRdata[0].te]]])
})

test('after midnight, the market profile requests the range of the ended day again, and the range of the new day', async () => {
  addProfile({ periodLength: 1 })
  await vi.advanceTimersByTimeAsync(5000)
  loadRanges.mockClear()
  const endedDay = marketProfileOf(obj)?.tRdata[0] ?? { t: 0, te: 0 }
  // The end of a range is exclusive, so a bar that starts exactly at `te` is the first one of the
  // next day.
  panelPointsMap.A.unshift(makeBars(1, endedDay.te)[0])
  calcIndexNewData(panel, indexNewDataType.ADD, { point: panelPointsMap.A[0] })
  await vi.advanceTimersByTimeAsync(5000)
  const starts = loadRanges.mock.calls.flatMap(([, { timeRange }]) => timeRange.map(([t]) => t))
  // `endedDay.te` is also the start of the new day. The starts are flattened, so it doesn't matter
  // whether the two ranges share a request.
  expect(starts).toEqual([endedDay.t, endedDay.te])
  expect(marketProfileOf(obj)?.tRdata[0]).toMatchObject({ t: endedDay.te, tpoDatas: expect.anything() })
})

test('in a market profile, the range of a Monday includes the Sunday evening on which trading opens', async () => {
  // Gold trades from 18:00 to 17:00 in New York, where summer time began on Sunday, the 10th.
  const trade = [[], ...Array(5).fill([{ open: 1800, close: 2400 }, { open: 0, close: 1700 }]), []] // biome-ignore format: one line
  webChartSetTradingSession('A', trade, [], -5, 'America/New_York', true)
  webchartSetOriginTradingHourByTL({ panelName: 'A', diff: true, trade })
  const at = (day: number, hour: number) => Date.UTC(2024, 2, day, hour)
  const newestRanges = () =>
    marketProfileOf(obj)
      ?.tRdata.slice(0, 3)
      .map(({ t, te }) => [t, te])
  // 22:00 UTC on Sunday is 18:00 in New York, where the offset has been -4 hours since that
  // morning. The newest bar is therefore the first one of the trading week.
  panelPointsMap.A = makeBars(24 * 60, at(10, 22))
  addProfile({ periodLength: 1 })
  // Monday ends at midnight in New York, which is 04:00 UTC in summer time. The Friday before
  // still has winter time, so its limits are at 05:00 UTC.
  const monday = [at(10, 22), at(12, 4)]
  const friday = [at(8, 5), at(9, 5)]
  expect(newestRanges()).toEqual([monday, friday, [at(7, 5), at(8, 5)]])
  // All other days begin at midnight, even if there was trading on the evening before.
  panelPointsMap.A = makeBars(24 * 60, at(12, 23))
  index_profiles_tpo.calc?.(obj, 0, 390)
  // The newest bar starts at 19:00 on Tuesday in New York, after trading has opened for Wednesday.
  // It still belongs to Tuesday, because only Monday takes in the evening before.
  expect(newestRanges()).toEqual([[at(12, 4), at(13, 4)], monday, friday])
})

test('the range of a Monday includes the Sunday evening, even if trading opens before it is Monday anywhere in the world', () => {
  // An index trades from 17:15 to 16:30 in Hong Kong.
  const trade = [[], ...Array(5).fill([{ open: 1715, close: 2400 }, { open: 0, close: 1630 }]), []] // biome-ignore format: one line
  webChartSetTradingSession('A', trade, [], 8, 'Asia/Hong_Kong', false)
  webchartSetOriginTradingHourByTL({ panelName: 'A', diff: true, trade })
  // This is 17:15 in Hong Kong, when trading opens. Even at UTC+14, the earliest time zone, it is
  // only 23:15 on Sunday.
  const sunday = Date.UTC(2024, 2, 10, 9, 15)
  panelPointsMap.A = makeBars(24 * 60, sunday)
  addProfile({ periodLength: 1 })
  expect(marketProfileOf(obj)?.tRdata[0]).toMatchObject({ t: sunday, te: Date.UTC(2024, 2, 11, 16) })
})

test('in a replay, the market profile requests nothing after the newest bar, and requests the data of a new bar immediately', async () => {
  panel.isReplay = true
  const newestEnd = () => panelPointsMap.A[0].te
  // Without any request, `Math.max` gets no arguments and returns -Infinity, so the comparison
  // fails instead of passing by accident.
  const requestedEnd = () => Math.max(...(loadRanges.mock.lastCall?.[1].timeRange.flat() ?? []))
  addProfile()
  await vi.advanceTimersByTimeAsync(5000)
  const ends = loadRanges.mock.calls.flatMap(([, { timeRange }]) => timeRange.flat())
  expect(Math.max(...ends)).toBe(newestEnd())
  // No time passes between the three bars, as in a fast replay. The last request must nevertheless
  // reach the end of the third one.
  for (let i = 0; i < 3; i++) {
    panelPointsMap.A.unshift(makeBars(1, newestEnd())[0])
    calcIndexNewData(panel, indexNewDataType.ADD, { point: panelPointsMap.A[0] })
  }
  // The fake clock only gets to about six seconds past noon, so a timer that waits for the next
  // minute can't be what sends the request.
  await vi.advanceTimersByTimeAsync(1000)
  expect(requestedEnd()).toBe(newestEnd())
})

test('deleting a market profile aborts its request, and a late response changes nothing', async () => {
  let respond = (_: PromiseSettledResult<unknown>[]) => {}
  loadRanges.mockImplementationOnce(
    (record) =>
      new Promise((done) => {
        // The mock registers an abort controller for its request, which gives the deletion
        // something to abort.
        record.tokens?.push(new AbortController())
        respond = done
      }),
  )
  addProfile()
  // The signal has to be read before the deletion, since the profile can't be looked up
  // afterwards.
  const signal = marketProfileOf(obj)?.requestInfo.tokens[0].signal
  webChart_DeleteGraph(obj)
  expect(signal?.aborted).toBe(true)
  respond(makeResponse(20))
  await vi.advanceTimersByTimeAsync(5000)
  expect([marketProfileOf(obj), loadRanges.mock.calls.length]).toEqual([undefined, 1])
})

test.each([
  { period: 'W1', settings: {}, title: 'TPO (5,D,30m,Auto)', refusal: 'chart.profileCalcFailed' },
  { period: 'D2', settings: { periodLength: 1 }, title: 'TPO (1,D,30m,Auto)', refusal: 'chart.profileCalcFailed' },
  { period: 'D1', settings: { periodLength: 0, TPOWidth: 240 }, title: 'TPO (1,D,4h,Auto)' },
  { period: 'H1', settings: { period: 3, TPOWidth: 5 }, title: 'TPO (5,W,5m,Auto)', refusal: 'chart.TPOCalcFailed' },
  {
    period: 'H1',
    settings: { TPOHeightType: 'Manual', TPOHeight: 20, TPOWidth: 60, period: 3, periodLength: 1 },
    title: 'TPO (1,W,60m,20)',
  },
])(
  'on bars of $period, the legend of the market profile shows the title $title and the error $refusal',
  ({ period, settings, title, refusal }) => {
    // The bar period has to be set before the indicator is added, because adding it already writes
    // the legend.
    panel.period = period
    addProfile(settings)
    expect(legend()).toEqual(refusal ? [title, refusal] : [title])
  },
)

test("the automatic row height divides a market profile into about 80 rows, and a rounding error doesn't make the rows higher", () => {
  const settings = { period: 2, periodLength: 5, TPOWidth: 30, TPOHeightType: 'Auto', TPOHeight: 50 } as const
  const heightOf = (h: number, l: number) =>
    rowHeightInPoints(settings, { period: 'H1', y_axis: { ...panel.y_axis, precision: 2 } }, [
      { ...panelPointsMap.A[0], h, l },
    ])
  // With two decimals, the ranges are 437, 0 and 160 points. Divided by 80, they give 5.46,
  // rounded up to 6, then 0, raised to the minimum of 1, and exactly 2. A tiny excess from the
  // subtraction 1.61 - 0.01 must not turn that 2 into 3.
  expect([heightOf(105.37, 101), heightOf(101, 101), heightOf(1.61, 0.01)]).toEqual([6, 1, 2])
})

test('four base colours make a palette of 52 colours', () => {
  const colours = generateGradient(['rgb(244, 67, 54)', '#4CAF50', 'rgb(0, 188, 212)', 'rgba(103, 58, 183, 1)'], 14)
  // Neighbouring base colours are 13 steps apart, and 4 times 13 is 52. The input mixes hex, rgb
  // and rgba, but the palette has rgba throughout.
  expect([colours.length, colours[0], colours[13]]).toEqual([52, 'rgba(244, 67, 54, 1)', 'rgba(76, 175, 80, 1)'])
})

test('the shapes of a market profile can be hit, and are painted again after zooming out and in', async () => {
  addProfile()
  await vi.advanceTimersByTimeAsync(5000)
  webChart_refresh_now(panel)
  const hits = () => objSelAssistMap[obj.name].list?.length
  const hitCount = hits()
  expect(hitCount).toBeGreaterThan(4)
  const [[from, to]] = objSelAssistMap[obj.name].list as HitSegment[]
  const isHit = (y: number) => index_profiles_tpo.isMouseIn?.((from.x + to.x) / 2, y, obj, panel)
  expect([isHit(from.y), isHit(-100)]).toEqual([true, false])
  // A copy is needed because the next lines change the axis object in place. `Object.assign` later
  // writes the old values back into the same object.
  const originalAxis = { ...panel.y_axis }
  panel.y_axis.idx0_value = 1e9
  indexDataMap[obj.name].end = 0
  webChart_refresh_now(panel)
  Object.assign(panel.y_axis, originalAxis)
  await vi.advanceTimersByTimeAsync(5000)
  webChart_refresh_now(panel)
  expect(hits()).toBe(hitCount)
})

test('the ranges of a market profile stay visible after the user has dragged the price scale', async () => {
  addProfile()
  await vi.advanceTimersByTimeAsync(5000)
  webChart_refresh_now(panel)
  const { list } = objSelAssistMap[obj.name]
  // Shows the same prices at another position of the scale.
  const cells = 20
  panel.y_axis.fixed = false
  // Both ends of the scale move by the price of 20 cells, and `yOffset` by the height of 20 cells
  // in the opposite direction. The two shifts cancel out, so the same shapes must remain visible.
  panel.y_axis.idx0_value += cells * panel.vItemFixed
  panel.y_axis.idxBottom_value! += cells * panel.vItemFixed
  panel.yOffset = -cells * panel.hItemFixed
  webChart_refresh_now(panel)
  expect(objSelAssistMap[obj.name].list).toHaveLength(list?.length ?? 0)
})

test('the letters in the busiest row of a market profile and its POC mark are readable on a light and on a dark background', async () => {
  addProfile({ periodLength: 1 })
  await vi.advanceTimersByTimeAsync(5000)
  // Makes the cells large enough for letters.
  Object.assign(panel, { wItem: 77, wItemRect: 51 })
  // Sets keep the order of insertion, so each has the colour for the light background first, and a
  // second entry only if the dark one gives another colour.
  const colours = { B: new Set<unknown>(), POC: new Set<unknown>() }
  const originalFillText = CanvasRenderingContext2D.prototype.fillText
  const fillText = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText').mockImplementation(function (
    this: CanvasRenderingContext2D,
    ...text
  ) {
    // The middle column has a cell only in the lower row, so a B can only appear in the busiest
    // row.
    if (text[0] === 'B' || text[0] === 'POC') colours[text[0]].add(this.fillStyle)
    originalFillText.apply(this, text)
  })
  for (const backgroundColor of ['#ffffff', '#111214']) {
    panel._themeOption.backgroundColor = backgroundColor
    webChart_refresh_now(panel)
  }
  fillText.mockRestore()
  // The letters lie on cells in the colour of the mark.
  expect([...colours.B]).toEqual(['#ffffff', '#000000'])
  expect([...colours.POC]).toEqual(['#000000', '#ffffff'])
})

test.each([
  ['two cells in one row', ['VAL', 'VAH'], [0, 1, 1]],
  ['a single cell', ['VAL'], [0, 0, 1]],
])('a market profile with a value area of %s shows the labels %j', async (_area, marks, cells) => {
  loadRanges.mockImplementation(async (_, { timeRange }) => {
    const { c } = panelPointsMap.A[0]
    const rows = { tpoMatrix: [cells], priceRange: [c - 1, c], high: c, low: c - 1 }
    // The volumes fail on purpose: the labels have to come from the cells alone.
    return [success(Array(timeRange.length).fill(rows)), failure]
  })
  addProfile()
  await vi.advanceTimersByTimeAsync(5000)
  const fillText = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText')
  webChart_refresh_now(panel)
  const labels = new Set(fillText.mock.calls.map(([text]) => text))
  fillText.mockRestore()
  // Filtering a fixed list makes the result independent of the order in which the labels were
  // painted.
  expect(['VAL', 'VAH'].filter((label) => labels.has(label))).toEqual(marks)
})

test('the marks of a market profile lie over its volume bars', async () => {
  addProfile({ periodLength: 1 })
  // This colour occurs nowhere else in the test, so it identifies the volume bars among all filled
  // shapes.
  obj.strandOption.vp.valueAreaColor = '#010203'
  await vi.advanceTimersByTimeAsync(5000)
  // Fills and texts go into one list, which thereby records the order in which they were painted.
  const painted: unknown[] = []
  const context = CanvasRenderingContext2D.prototype
  const fill = vi.spyOn(context, 'fill').mockImplementation(function (this: CanvasRenderingContext2D) {
    painted.push(this.fillStyle)
  })
  const fillText = vi.spyOn(context, 'fillText').mockImplementation((text) => void painted.push(text))
  webChart_refresh_now(panel)
  for (const spy of [fill, fillText]) spy.mockRestore()
  // Without this check, the next one would also pass if no bar was painted, because `lastIndexOf`
  // would return -1.
  expect(painted).toContain('#010203')
  expect(painted.lastIndexOf('#010203')).toBeLessThan(painted.indexOf('POC'))
})
