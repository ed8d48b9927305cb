/*
 * Runs the volume profile indicators VRVP and AAVP on a chart of 300 generated bars with a fake
 * clock, and checks which ranges they request and what they paint. A message handler collects the
 * requests, and nothing answers them until a test calls `fillProfile`, which writes rows into the
 * profile and repaints. `add`, `tick` and `openBar` drive the chart, while advancing the clock
 * releases delayed and repeated requests. The tests share `panel`, `bars` and `requests`, which
 * are set up anew before each test, so request counts start from zero.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { getXValueByIdx, webChart_SetMainPanelXOffset } from '../../axes/viewport'
import { webChart_CalcAllIndexData } from '../../objects/indicatorResults'
import { calcIndexNewData } from '../../objects/indicatorUpdates'
import { createIndicator, webChart_NewIndexType } from '../../panels/addIndicator'
import { webChart_CreatePanelParam } from '../../panels/boxes'
import { webChart_DeleteGraph } from '../../panels/deletion'
import { webChart_refresh_now } from '../../render/frameLoop'
import { indexDataMap, objSelAssistMap, panelPointsMap } from '../../state/engine'
import { webChart_registerMsgHandler } from '../../state/messages'
import type { _PanelParam, DrawObj, KLinePoint, TickData } from '../../state/records'
import {
  deleteProfile,
  eventTimeList,
  type RangeRequest,
  rangeProfileOf,
  volumnDistributionData,
} from '../../state/volumeProfiles'
import { startChartPage } from '../../testing/chartPage'
import { clearCharts, makeBars } from '../../testing/fixtures'
import { indexNewDataType, webChart_msgType } from '../../vocabulary/enumerations'
import { page } from '../../vocabulary/page'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { index_profiles_vrvp } from '../profiles_vrvp'
import '../profiles_aavp'

const { UPDATE, ADD } = indexNewDataType
const hour = 3_600_000
/** A Wednesday, 10 seconds after 12:30. */
const now = Date.UTC(2024, 0, 10, 12, 30, 10)
const requests: RangeRequest[] = []
let panel: _PanelParam
let bars: KLinePoint[]

beforeAll(() => {
  startChartPage()
  webChart_registerMsgHandler('test', (type, data) => {
    if (type === webChart_msgType.CALC_DRAWOBJ_ITEM) requests.push(data as RangeRequest)
  })
})
beforeEach(() => {
  vi.useFakeTimers({ now, toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  // The expected anchors are computed with `Date.UTC`, so the chart's days and weeks have to begin
  // at midnight UTC too.
  panel.trading_session.timezone = 'UTC'
  bars = makeBars(300)
  // The chart gets the same array that the tests hold, so `bars.unshift` in a test also adds the
  // bar to the chart.
  panelPointsMap.main = bars
  // The first paint measures the width of the price axis.
  for (let i = 0; i < 2; i++) webChart_refresh_now(panel)
  // Emptied in place, because the handler registered in `beforeAll` keeps pushing to this array.
  requests.length = 0
})
afterEach(() => {
  for (const name of Object.keys(volumnDistributionData)) deleteProfile({ name })
  vi.useRealTimers()
  clearCharts()
  page.getEventTime = undefined
})

function add(type: number, settings: object = {}): DrawObj {
  const obj = createIndicator(type)
  // The settings must be in place before the next call, because adding a VRVP sends its first
  // request at once.
  Object.assign(obj.strandOption, settings)
  webChart_NewIndexType(obj, panel, true, false)
  return obj
}

/** Writes volumes into the profile, as the page does when the response arrives. */
function fillProfile(obj: DrawObj): void {
  const entry = rangeProfileOf(obj)!
  // Answers the newest request, so at least one must have been sent. Request times are in seconds
  // and profile times in milliseconds, hence the factor 1000 below.
  const { startTime, endTime } = requests.at(-1)!.params
  const price = [100, 102, 104, 106]
  Object.assign(entry, { price, volume: [1, 4, 2, 1], volumeRate: [0.25, 1, 0.5, 0.25], step: 2, isNeedRequest: false })
  Object.assign(entry, { startTime: startTime * 1000, endTime: endTime * 1000 })
  webChart_refresh_now(panel)
}

const tick = (c: number, kind: typeof UPDATE | typeof ADD = UPDATE) => {
  // The volume of 2 goes to the row that contains `c`. With the rows of `fillProfile`, 105 lies
  // between 104 and 106, so the volumes 1, 4, 2, 1 become 1, 4, 4, 1.
  const point = { ...bars[0], c, tickVol: 2 } as unknown as TickData
  calcIndexNewData(panel, kind, { point })
}
function openBar(c: number): void {
  // `tick` copies `bars[0]`, so the new bar must be inserted first for the tick to carry its
  // times.
  bars.unshift({ ...bars[0], t: bars[0].te, te: bars[0].te + hour })
  tick(c, ADD)
  webChart_refresh_now(panel)
}
const timesOf = ({ params }: RangeRequest) => [params.startTime * 1000, params.endTime * 1000]
/** Returns a box that a touch can hit. */
const boxOf = ({ name }: DrawObj, i: number) => objSelAssistMap[name].list?.[i] as { x: number; width: number }
const legendOf = (obj: DrawObj) => indexDataMap[obj.name]._top_left_TextArr?.map(({ text }) => text)

test('the visible range volume profile (VRVP) is requested when it is added, after the view has moved, and once a minute while ticks change it', () => {
  const obj = add(T.INDEX_PROFILES_VRVP)
  const oldestVisible = () => bars[panel.last_element_idx]
  expect(requests.map(timesOf)).toEqual([[oldestVisible().t, bars[0].te]])
  fillProfile(obj)

  // Ticks repaint the chart and change the rows, but cause no request before the next minute.
  tick(105)
  webChart_refresh_now(panel)
  expect(rangeProfileOf(obj)?.volume).toEqual([1, 4, 4, 1])
  openBar(101)
  vi.advanceTimersByTime(5000)
  expect(requests).toHaveLength(1)
  vi.advanceTimersByTime(60_000)
  expect(timesOf(requests[1])).toEqual([oldestVisible().t, bars[0].te])
  fillProfile(obj)

  webChart_SetMainPanelXOffset(panel, 40 * panel.wItem)
  webChart_refresh_now(panel)
  // The request is due between 300 and 350 ms after the move. The tick and the repaint at 300 ms
  // must not restart that wait, otherwise the request would be missing 50 ms later.
  vi.advanceTimersByTime(300)
  tick(105)
  webChart_refresh_now(panel)
  expect(requests).toHaveLength(2)
  vi.advanceTimersByTime(50)
  expect(timesOf(requests[2])).toEqual([oldestVisible().t, bars[40].te])
  // While the newest bar isn't visible, neither ticks nor new bars change the profile.
  fillProfile(obj)
  tick(105)
  expect(rangeProfileOf(obj)?.volume).toEqual([1, 4, 2, 1])
  // Adds a bar without a tick. Moving the offset from 40 to 41 bars keeps the same bars in view,
  // so their times are unchanged and no request is due.
  bars.unshift({ ...bars[0], t: bars[0].te, te: bars[0].te + hour })
  webChart_SetMainPanelXOffset(panel, 41 * panel.wItem)
  webChart_refresh_now(panel)
  vi.advanceTimersByTime(130_000)
  expect(requests).toHaveLength(3)
})

test("the visible range volume profile (VRVP) sends no request if no bars are in view after a change of the chart's period", () => {
  add(T.INDEX_PROFILES_VRVP)
  webChart_SetMainPanelXOffset(panel, 200 * panel.wItem)
  webChart_refresh_now(panel)
  // The view still begins at bar 200, but the new series has just 100 bars, so no bar can supply
  // the times of a range.
  panelPointsMap.main = makeBars(100)
  webChart_CalcAllIndexData(panel.name, true)
  expect(requests).toHaveLength(1)
  webChart_SetMainPanelXOffset(panel, 50 * panel.wItem)
  webChart_refresh_now(panel)
  expect(timesOf(requests[1])).toEqual([panelPointsMap.main[panel.last_element_idx].t, panelPointsMap.main[50].te])
})

test('the bars of the visible range volume profile (VRVP) begin at the price axis, and its legend shows the volume under the crosshair', () => {
  const obj = add(T.INDEX_PROFILES_VRVP)
  expect(legendOf(obj)).toEqual(['VRVP'])
  fillProfile(obj)
  const bar = boxOf(obj, 1)
  expect(bar.x + bar.width).toBeCloseTo(panel.width - panel.y_axis.width)
  // The price 103.5 lies in the row from 102 to 104, which has a volume of 4. The 24 is the
  // default number of rows.
  index_profiles_vrvp.calcCurrentMouseItem?.(obj, 0, 0, 103.5)
  expect(legendOf(obj)).toEqual(['VRVP (24)', '4'])
  obj.strandOption.rowCount = 30
  webChart_refresh_now(panel)
  vi.advanceTimersByTime(350)
  expect(requests.at(-1)?.params.setSize).toBe(30)
  webChart_DeleteGraph(obj)
  expect(volumnDistributionData).toEqual({})
  vi.advanceTimersByTime(130_000)
  expect(requests).toHaveLength(2)
})

const monday = Date.UTC(2024, 0, 8)
const noEvent = { state: false, time: undefined }

/** Lets the page return the times of events, a moment after they are requested. */
function mockEventTimes(earnings?: number): void {
  page.getEventTime = vi.fn(async (_query, { name }) => {
    // Without this wait, the times would be stored and the chart repainted while the indicator is
    // still being added.
    await Promise.resolve()
    eventTimeList[name] = { lastTime: now, 7: { state: Boolean(earnings), time: earnings }, 8: noEvent, 9: noEvent }
    webChart_refresh_now(panel)
  })
}

/**
 * Searches the 20 newest bars. The strict comparison keeps the newest bar if several share the
 * highest high.
 */
const indexOfHighest = () => bars.slice(0, 20).reduce((best, bar, i) => (bar.h > bars[best].h ? i : best), 0)

// The start times are functions because this table is built before `beforeEach` has assigned
// `bars`.
test.each([
  ['start of the week', 3, () => monday],
  ['start of the day', 2, () => monday + 48 * hour],
  ['start of the year, or the oldest loaded bar', 6, () => Math.max(Date.UTC(2024, 0, 1), bars[299].t)],
  ['last earnings', 7, () => monday + 5 * hour],
  ['highest bar', 10, () => bars[indexOfHighest()].t],
  ['last dividend, but there was none', 8, () => undefined],
])(
  "the auto-anchored volume profile (AAVP) requests the bars since its anchor once, and nothing if the anchor doesn't exist: %s",
  async (_, timeType, start) => {
    mockEventTimes(monday + 5 * hour)
    const obj = add(T.INDEX_PROFILES_AAVP, { timeType })
    expect(requests).toEqual([])
    // Advancing by 0 ms leaves the clock alone but lets the promise of the event times settle.
    await vi.advanceTimersByTimeAsync(0)
    const startTime = start()
    expect(requests.map(timesOf)).toEqual(startTime ? [[startTime, bars[0].te]] : [])
    if (!startTime) return
    fillProfile(obj)
    await vi.advanceTimersByTimeAsync(130_000)
    expect(requests).toHaveLength(1)
    // Time alone hasn't repeated the request. Once a tick has changed the profile, the next minute
    // brings a second one.
    tick(103)
    await vi.advanceTimersByTimeAsync(60_000)
    expect(requests).toHaveLength(2)
  },
)

test('the auto-anchored volume profile (AAVP) stays at its bars when new bars are added, and starts again on the next day', async () => {
  mockEventTimes()
  const obj = add(T.INDEX_PROFILES_AAVP, { timeType: 2 })
  await vi.advanceTimersByTimeAsync(0)
  fillProfile(obj)
  const left = () => boxOf(obj, 0).x
  // The newest bar starts at 12:00, so the bar of midnight has index 12. Indexes grow to the left,
  // which puts its left edge at 12.5. After 11 more bars it is at 23.5.
  expect(left()).toBeCloseTo(getXValueByIdx(12.5, panel))
  for (let i = 0; i < 11; i++) openBar(103)
  expect([requests.length, left()]).toEqual([1, expect.closeTo(getXValueByIdx(23.5, panel))])
  // This twelfth bar opens at midnight on Thursday. The clock still shows Wednesday, so the new
  // day has to be recognised from the bars.
  openBar(103)
  expect(rangeProfileOf(obj)).toBeUndefined()
  await vi.advanceTimersByTimeAsync(0)
  expect(timesOf(requests[1])).toEqual([monday + 72 * hour, monday + 73 * hour])
})

test('the auto-anchored volume profile (AAVP) repeats failed requests until it is removed', async () => {
  page.getEventTime = vi.fn(() => undefined)
  // Two indicators wait for event times. Removing one shows that its pending retry ends too, as
  // just the other one sends a request.
  const [remaining, removed] = [add(T.INDEX_PROFILES_AAVP), add(T.INDEX_PROFILES_AAVP)]
  await vi.advanceTimersByTimeAsync(0)
  webChart_DeleteGraph(removed)
  mockEventTimes()
  await vi.advanceTimersByTimeAsync(1000)
  expect(requests.map(({ drawObj }) => drawObj.name)).toEqual([remaining.name])
  // Without a response, the request is repeated every minute.
  await vi.advanceTimersByTimeAsync(120_000)
  expect(requests).toHaveLength(3)
  webChart_DeleteGraph(remaining)
  await vi.advanceTimersByTimeAsync(120_000)
  expect([requests.length, volumnDistributionData]).toEqual([3, {}])
})

// Numeric texts become numbers. An empty or zero row count falls back to 24, whereas a layout of 0
// is valid and stays 0.
test.each([
  [
    { layout: '1', rowCount: '30' },
    { setType: 1, setSize: 30 },
  ],
  [
    { layout: null, rowCount: '' },
    { setType: 0, setSize: 24 },
  ],
  [
    { layout: 0, rowCount: 0 },
    { setType: 0, setSize: 24 },
  ],
])('for the row settings %j of an older saved chart, the request contains %j', (settings, layout) => {
  add(T.INDEX_PROFILES_VRVP, settings)
  expect(requests[0].params).toMatchObject(layout)
})
