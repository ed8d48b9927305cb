/*
 * Checks how volume profiles per period or per session request, update and paint their ranges, on
 * a simulated page with 500 hourly bars and a faked clock. `add` puts an indicator on the chart,
 * and a message handler collects its requests in `requests`. `fillPeriods` then plays the part of
 * the response, and `tick` and `openBar` feed in live trades. The expectations read the periods,
 * the legend and the painted shapes from the shared state of the chart, so that state is set up
 * before each test and cleared after it.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { calcIndexNewData } from '../../objects/indicatorUpdates'
import { plotArea } from '../../paint/geometry'
import { createIndicator, webChart_NewIndexType } from '../../panels/addIndicator'
import { webChart_CreatePanelParam } from '../../panels/boxes'
import { webChart_DeleteGraph } from '../../panels/deletion'
import { splitIntoPeriods } from '../../profiles/periodic'
import { addFirstRow } from '../../profiles/rangeItems'
import { webChart_refresh_now } from '../../render/frameLoop'
import { indexDataMap, objSelAssistMap, panelPointsMap } from '../../state/engine'
import { webChart_registerMsgHandler } from '../../state/messages'
import type { _PanelParam, DrawObj, KLinePoint, TickData } from '../../state/records'
import {
  deleteProfile,
  type ProfileRangeItem,
  periodicProfileOf,
  type RangeListRequest,
  volumnDistributionData,
} from '../../state/volumeProfiles'
import { startChartPage } from '../../testing/chartPage'
import { clearCharts, makeBars } from '../../testing/fixtures'
import { indexNewDataType, webChart_msgType } from '../../vocabulary/enumerations'
import { page } from '../../vocabulary/page'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { index_profiles_pvp } from '../profiles_pvp'
import { index_profiles_svp, index_profiles_svp_hd } from '../profiles_svp'

const { UPDATE, ADD } = indexNewDataType
const hour = 3_600_000
/**
 * The handler is registered once and pushes into this array, so it is emptied in place before each
 * test and not replaced.
 */
const requests: RangeListRequest[] = []
let panel: _PanelParam
let bars: KLinePoint[]

beforeAll(() => {
  startChartPage()
  // Stores the request itself, whose `timeRanges` are the profile's own period objects. Later
  // ticks therefore also change the requests collected here.
  webChart_registerMsgHandler('test', (type, data) => {
    if (type === webChart_msgType.CALC_PROFILES_LIST) requests.push(data as RangeListRequest)
  })
})
beforeEach(() => {
  // The time is 12:30:10, within the newest bar, which begins at 12:00. Timers only run when a
  // test advances the clock.
  vi.useFakeTimers({ now: Date.UTC(2024, 5, 10, 12, 30, 10), toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  panel.trading_session.timezone = 'UTC'
  bars = makeBars(500)
  const newest = Date.UTC(2024, 5, 10, 12)
  // Index 0 is the newest bar. Each bar ends where the next newer one begins, so there are no
  // gaps.
  for (const [i, bar] of bars.entries()) Object.assign(bar, { t: newest - i * hour, te: newest - (i - 1) * hour })
  panelPointsMap.main = bars
  webChart_refresh_now(panel)
  requests.length = 0
  page.getCountByYear = vi.fn(async () => ({ count: 35 }))
})
afterEach(() => {
  // The profiles are in a record that outlives a test. One left behind would break the tests that
  // expect this record to be empty.
  for (const name of Object.keys(volumnDistributionData)) deleteProfile({ name })
  vi.useRealTimers()
  clearCharts()
  page.getCountByYear = undefined
})

/**
 * Applies the settings before the indicator goes onto the chart, so that the first calculation
 * uses them. Advancing the clock by 0 ms lets the pending promise of `getCountByYear` settle, so
 * the first request is there when this returns.
 */
async function add(settings: object = {}, type: number = T.INDEX_PROFILES_PVP): Promise<DrawObj> {
  const obj = createIndicator(type)
  Object.assign(obj.strandOption, settings)
  webChart_NewIndexType(obj, panel, true, false)
  await vi.advanceTimersByTimeAsync(0)
  return obj
}
const periodsOf = (obj: DrawObj) => periodicProfileOf(obj)?.timeDataList ?? []
/**
 * The bars last an hour and have no gaps, so a length in hours is also a number of bars.
 */
const lengths = (periods: readonly ProfileRangeItem[]) => periods.map(({ t, te }) => (te - t) / hour)

/** Writes volumes into the periods, as the page does when the response arrives. */
function fillPeriods(obj: DrawObj): void {
  // The lists are created anew for each period, because a tick changes the `volume` list itself.
  // The rows cover 100 to 102 in steps of 0.5, and the busiest one begins at 100.5. Clearing
  // `isNeedRequest` keeps these periods out of the next request.
  for (const period of periodsOf(obj)) {
    const price = [100, 100.5, 101, 101.5]
    Object.assign(period, { price, volume: [1, 4, 2, 1], volumeRate: [0.25, 1, 0.5, 0.25], priceOffset: 0.5 })
    Object.assign(period, { low: 100, high: 102, isNeedRequest: false })
  }
  webChart_refresh_now(panel)
}
function tick(c: number, kind: typeof UPDATE | typeof ADD = UPDATE): void {
  // The trade has the times of the newest bar, the price `c` and the volume 2, which is the amount
  // that the expected row volumes grow by.
  calcIndexNewData(panel, kind, { point: { ...bars[0], c, tickVol: 2 } as unknown as TickData })
}
function openBar(c: number): void {
  // The bar must be in the list before the tick, because `tick` copies the times of `bars[0]`.
  bars.unshift({ ...bars[0], t: bars[0].te, te: bars[0].te + hour })
  tick(c, ADD)
}

test('the first bar of a year begins a new period of a periodic volume profile, even if the previous period has fewer bars than the others', () => {
  const newYear = bars[29].t
  const nextYearStart = (time: number) => (time < newYear ? newYear : Number.POSITIVE_INFINITY)
  // The 30 bars of the new year split into 20 and a newest period of 10. Of the 30 older ones, the
  // oldest 5 complete a period that 15 earlier bars began. Then come 20, and the 5 that are left
  // before the new year.
  expect(lengths(splitIntoPeriods(bars.slice(0, 60), 20, 15, nextYearStart))).toEqual([10, 20, 5, 20, 5])
})

test('a periodic volume profile requests the volumes of each period once, and again only after a change', async () => {
  const obj = await add()
  // The times are in seconds, while bars have milliseconds. The span begins with the year of the
  // oldest loaded bar.
  expect(page.getCountByYear).toHaveBeenCalledExactlyOnceWith({
    startTime: Date.UTC(2024, 0, 1) / 1000,
    endTime: bars[499].t / 1000,
    period: 1,
    periodNum: 1,
    symbolId: 'S',
  })
  // 14 + 24 * 20 + 6 makes 500 bars. The oldest 6 complete a period of 20 that began with 14 bars
  // before the loaded ones.
  expect(lengths(requests[0].timeRanges)).toEqual([14, ...Array(24).fill(20), 6])
  fillPeriods(obj)
  // More than two minutes pass, but no period is marked, so nothing is sent.
  await vi.advanceTimersByTimeAsync(130_000)
  expect(requests).toHaveLength(1)
  // 100.7 is in the row from 100.5 to 101, whose volume rises from 4 to 6. Only the newest period
  // is marked again.
  tick(100.7)
  expect(periodsOf(obj)[0].volume).toEqual([1, 6, 2, 1])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(requests[1].timeRanges).toEqual([periodsOf(obj)[0]])
  webChart_DeleteGraph(obj)
  await vi.advanceTimersByTimeAsync(130_000)
  expect([requests.length, volumnDistributionData]).toEqual([2, {}])
})

test('a periodic volume profile begins a new period with a live bar once the newest period is full and its volumes are loaded', async () => {
  const obj = await add()
  // The newest period has 14 bars, so the sixth new bar fills it. The seventh finds no loaded
  // volumes and starts no period yet.
  for (let i = 0; i < 7; i++) openBar(101)
  expect(lengths(periodsOf(obj)).slice(0, 2)).toEqual([20, 20])
  fillPeriods(obj)
  // With the volumes loaded, the tick first extends the full period to the end of the seventh bar,
  // which makes 21.
  tick(101)
  expect(lengths(periodsOf(obj)).slice(0, 2)).toEqual([21, 20])
  openBar(101.2)
  // The next bar causes the split: the full period goes back to 20 bars, and the new one takes the
  // seventh and the eighth.
  expect(lengths(periodsOf(obj)).slice(0, 3)).toEqual([2, 20, 20])
  // The new period only knows the last trade, in the row from 101 to 101.5, and stays marked for a
  // request.
  expect(periodsOf(obj)[0]).toMatchObject({ price: [101], volume: [2], isNeedRequest: true })
})

// The rows continue the grid of the previous period, which has rows from 100 to 101 in steps of
// 0.5. A price of 101 gets the row that ends there, while 101.2 gets a new one above it.
test.each([
  [99.8, 99.5],
  [100, 100],
  [101, 100.5],
  [101.2, 101],
  [99.5, 99.5],
])(
  'if the first trade of a period is at the price %d, the first row of its volume profile begins at the price %d',
  (c, bound) => {
    const period = { t: 0, te: 1, isNeedRequest: true }
    addFirstRow(period, { ...period, price: [100, 100.5], priceOffset: 0.5 }, { c, tickVol: 2 })
    expect(period).toMatchObject({ price: [bound], volume: [2] })
  },
)

test('a periodic volume profile repeats a failed request for the number of older bars in the next minute', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  page.getCountByYear = vi.fn().mockRejectedValueOnce(new Error('down')).mockResolvedValue({ count: 35 })
  await add()
  // Without the number of older bars the periods can't be laid out, so nothing is requested. The
  // error is logged once.
  expect([requests.length, error.mock.calls.length]).toEqual([0, 1])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(requests).toHaveLength(1)
})

test('a periodic volume profile requests an empty period again after the first trade in that period', async () => {
  const obj = await add()
  fillPeriods(obj)
  // Imitates a response for a period without trades: it has no rows, and its mark is already
  // cleared.
  Object.assign(periodsOf(obj)[0], { price: [], volume: [], volumeRate: [] })
  tick(101)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(requests[1]?.timeRanges).toEqual([periodsOf(obj)[0]])
})

test('the legend and the requests of a periodic volume profile follow its settings', async () => {
  const obj = await add()
  fillPeriods(obj)
  expect(objSelAssistMap[obj.name].list?.length).toBeGreaterThan(4)
  const legend = () => indexDataMap[obj.name]._top_left_TextArr?.map(({ text }) => text)
  index_profiles_pvp.calcCurrentMouseItem?.(obj, 0, 0, 100.7)
  expect(legend()).toEqual(['PVP (Bar,20)', '4'])
  // A text instead of a number must work too. The next frame notices the changed length and
  // requests the new periods.
  obj.strandOption.periodLength = '50'
  webChart_refresh_now(panel)
  await vi.advanceTimersByTimeAsync(0)
  // Skips the newest period, which may have fewer bars.
  expect(lengths(requests[1].timeRanges).slice(1, 3)).toEqual([50, 50])
  Object.assign(obj.strandOption, { periodType: 0, periodLength: 1 })
  index_profiles_pvp.calc?.(obj, 0, 0)
  expect([legend()?.length, periodicProfileOf(obj)]).toEqual([2, undefined])
})

test('a session volume profile follows live bars through the current session and into the next one', async () => {
  const obj = await add({ startTime: '09:00', endTime: '14:00', utc: 0 }, T.INDEX_PROFILES_SVP)
  // The newest bar is the one from 12:00 to 13:00, so today's session has 4 of its 5 hours.
  expect(lengths(requests[0].timeRanges).slice(0, 3)).toEqual([4, 5, 5])
  expect(requests[0].params).toEqual({ setType: 0, setSize: 24, name: 'pvp' })
  fillPeriods(obj)
  expect(objSelAssistMap[obj.name].list?.length).toBeGreaterThan(4)
  index_profiles_svp.calcCurrentMouseItem?.(obj, 0, 0, 100.7)
  expect(indexDataMap[obj.name]._top_left_TextArr?.map(({ text }) => text)).toEqual(['SVP', '4'])
  openBar(100.7)
  openBar(100.7)
  // Only the bar at 13:00 belongs to the session. The trade at 14:00 is outside it, so the volume
  // grows by 2 and not by 4.
  expect([lengths(periodsOf(obj))[0], periodsOf(obj)[0].volume]).toEqual([5, [1, 6, 2, 1]])
  // These bars lead from 14:00 to 08:00 on the next day, just before the next session begins.
  for (let i = 0; i < 18; i++) openBar(101.2)
  expect(bars[0].t).toBe(Date.UTC(2024, 5, 11, 8))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(requests[1].timeRanges).toEqual([periodsOf(obj)[0]])
  openBar(101.2)
  expect(periodsOf(obj)[0]).toMatchObject({ t: bars[0].t, te: bars[0].te, price: [101], volume: [2] })
  webChart_DeleteGraph(obj)
  await vi.advanceTimersByTimeAsync(130_000)
  expect([requests.length, volumnDistributionData]).toEqual([2, {}])
})

test.each([
  { type: T.INDEX_PROFILES_SVP, isSeen: true },
  { type: T.INDEX_PROFILES_PVP, isSeen: false },
])(
  'extended lines stay visible after their range has left the view in session volume profiles, but not in periodic ones: type $type',
  async ({ type, isSeen }) => {
    // The line of the busiest row is at the middle of that row: 100 + 1 / 2 = 100.5.
    const obj = await add({ extendPOC: true, utc: 0 }, type)
    // No bar reaches the price 100.5.
    for (const [i, bar] of bars.entries()) Object.assign(bar, i % 2 ? { h: 103, l: 101 } : { h: 100, l: 98 })
    const range = periodsOf(obj)[4]
    Object.assign(range, {
      price: [100, 101],
      volume: [4, 1],
      volumeRate: [1, 0.25],
      priceOffset: 1,
      low: 100,
      high: 101,
    })
    const lineTo = vi.spyOn(CanvasRenderingContext2D.prototype, 'lineTo')
    function lineEnds(): number[] {
      // Drops the calls of earlier frames, so that only line ends of this repaint count, within 1
      // px of the price 100.5.
      lineTo.mockClear()
      webChart_refresh_now(panel)
      const y = getYaxisValue(100.5, panel)
      return lineTo.mock.calls.filter(([, at]) => Math.abs(at - y) < 1).map(([x]) => x)
    }
    // Makes sure that even the newest bar of the range is left of the view. Otherwise the line
    // would be visible in any case.
    expect(
      getXValueByIdx(
        bars.findIndex(({ t }) => t < range.te),
        panel,
      ),
    ).toBeLessThan(0)
    expect(lineEnds()).toEqual(isSeen ? [plotArea(panel).right] : [])
    // The bar now reaches from 98 to 101 and crosses the line, but it can't end it while it is the
    // newest. `openBar` moves it to index 1, where the line then ends.
    bars[0].h = 101
    openBar(99)
    expect(lineEnds()).toEqual(isSeen ? [getXValueByIdx(1, panel)] : [])
    Object.assign(obj.strandOption, { extendPOC: false })
    expect(lineEnds()).toEqual([])
  },
)

test.each([
  { type: T.INDEX_PROFILES_SVP, shapes: 2 },
  { type: T.INDEX_PROFILES_PVP, shapes: 0 },
])(
  'a range with a single price row has a histogram in session volume profiles, but not in periodic ones: type $type',
  async ({ type, shapes }) => {
    const obj = await add({ utc: 0 }, type)
    // The other periods have no rows and are left out, so the list contains only shapes of this
    // one.
    Object.assign(periodsOf(obj)[0], {
      price: [100],
      volume: [4],
      volumeRate: [1],
      priceOffset: 1,
      low: 100,
      high: 100,
    })
    webChart_refresh_now(panel)
    expect(objSelAssistMap[obj.name].list).toHaveLength(shapes)
  },
)

test('a session volume profile with finer rows (SVP HD) keeps its row height until its settings change', async () => {
  panel.y_axis.precision = 2
  for (const bar of bars) Object.assign(bar, { h: 103.45, l: 100, c: 102 })
  const obj = await add({}, T.INDEX_PROFILES_SVP_HD)
  expect(requests[0].params).toEqual({ setType: 1, setSize: 3, name: 'pvp hd' })
  // Removes all but the newest 15 bars from the list that the chart uses. With the same settings,
  // the row count of 3 is kept. The changed start time leads to a new calculation, which gives 1.
  bars.splice(15)
  index_profiles_svp_hd.calc?.(obj, 0, 0)
  expect(periodicProfileOf(obj)?.lastRowCount).toBe(3)
  obj.strandOption.startTime = '09:00'
  index_profiles_svp_hd.calc?.(obj, 0, 0)
  expect(periodicProfileOf(obj)?.lastRowCount).toBe(1)
})

test.each([
  ['S5', T.INDEX_PROFILES_SVP, 'SVP', true],
  ['S5', T.INDEX_PROFILES_SVP_HD, 'SVP HD', false],
  ['D1', T.INDEX_PROFILES_SVP, 'SVP', false],
  ['MN1', T.INDEX_PROFILES_SVP_HD, 'SVP HD', false],
  ['Tick', T.INDEX_PROFILES_SVP, 'SVP', false],
])(
  'a chart shows an error instead of a session volume profile if its bars are too long or too short: period %s',
  async (period, type, title, isShown) => {
    // The bars stay hourly, so the outcome depends on the name of the period alone.
    panel.period = period
    const obj = await add({}, type)
    // An error adds a second, red text after the title. The crosshair isn't used here, so a
    // profile without an error has the title only.
    expect(indexDataMap[obj.name]._top_left_TextArr?.map(({ color }) => color)).toEqual(
      isShown ? [''] : ['', '#ff0000'],
    )
    expect(indexDataMap[obj.name]._top_left_TextArr?.[0].text).toBe(title)
    expect([requests.length > 0, periodicProfileOf(obj) !== undefined]).toEqual([isShown, isShown])
  },
)
