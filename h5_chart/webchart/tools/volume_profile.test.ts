/*
 * Tests fixed range and anchored volume profiles from the tap to the painted rows. Each test
 * creates a drawing by taps on a chart of 300 bars and checks the requests for volumes that the
 * drawing sends as messages. Nothing answers these requests, so a test that needs rows writes them
 * into the profile's data itself. The clock is fake and shared state is cleared after each test,
 * so request counts and times are exact.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { webchart_history_center } from '../history/log'
import { isMouseInSomeObj } from '../objects/hitTest'
import { webChart_CalcAllDrawObj } from '../objects/indicatorResults'
import { calcDrawNewData } from '../objects/indicatorUpdates'
import { webChart_CreatePanelParam } from '../panels/boxes'
import { webChart_ClearPointsInPanel } from '../panels/clearing'
import { webChart_SetCurrentToolType } from '../panels/currentTool'
import { webChart_DeleteGraph } from '../panels/deletion'
import '../panels/undoObjects'
import { getXValueByIdx } from '../axes/viewport'
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray, engine, panelPointsMap } from '../state/engine'
import { webChart_registerMsgHandler } from '../state/messages'
import type { _PanelParam, DrawObj, KLinePoint, TickData } from '../state/records'
import { deleteProfile, type RangeRequest, rangeProfileOf, volumnDistributionData } from '../state/volumeProfiles'
import { startChartPage } from '../testing/chartPage'
import { clearCharts, makeBars } from '../testing/fixtures'
import { startDragAt, tapAt } from '../testing/touches'
import { indexNewDataType, webChart_msgType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import './volume_profile'

/**
 * The 10 seconds past the full minute matter to the test that waits for the next minute.
 */
const now = Date.UTC(2024, 0, 10, 12, 30, 10)
const requests: RangeRequest[] = []
let panel: _PanelParam
let bars: KLinePoint[]

beforeAll(() => {
  startChartPage()
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // The handler is registered once and keeps pushing into the same array, so the array is emptied
  // in place before each test instead of being replaced.
  webChart_registerMsgHandler('test', (type, data) => {
    if (type === webChart_msgType.CALC_DRAWOBJ_ITEM) requests.push(data as RangeRequest)
  })
})
beforeEach(() => {
  // Only these three are faked. Frame callbacks aren't, so the tests paint by calling
  // `webChart_refresh_now` themselves.
  vi.useFakeTimers({ now, toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  bars = makeBars(300)
  panelPointsMap.main = bars
  webChart_refresh_now(panel)
  requests.length = 0
})
afterEach(() => {
  // The profile data is kept by name outside the drawings, so it is deleted separately from the
  // charts.
  for (const name of Object.keys(volumnDistributionData)) deleteProfile({ name })
  vi.useRealTimers()
  clearCharts()
  webchart_history_center.cleanAll()
  Object.assign(engine, { _curDrawingObj: null, _prevClickedDrawObjName: null, _prev_selected_drawobj: null })
})

/**
 * Index 0 is the newest bar and higher indices lie further left. Index -1 is the empty slot to the
 * right of the newest bar.
 */
const xOfBar = (index: number) => panel.x + getXValueByIdx(index, panel)
/**
 * Looks the drawing up again at each call, so that it also finds the one that is in the list after
 * an undo.
 */
const currentProfile = (): DrawObj => _drawObjArray.filter(({ type }) => type < 200)[0]

/**
 * Taps once per index, in the given order, and paints once so that the profile is computed before
 * the test looks at it.
 */
function createByTaps(type: number, ...indices: number[]): DrawObj {
  webChart_SetCurrentToolType(type)
  for (const index of indices) tapAt(xOfBar(index), 150)
  webChart_refresh_now(panel)
  return currentProfile()
}

/** Writes rows into the data of a profile, as the page does after a response of the services. */
function applyResponse(drawing: DrawObj): void {
  // Needs a profile that already has its price range. Four rows of equal height divide the range:
  // with low 100 and high 108, `step` is 2 and the rows start at 100, 102, 104 and 106.
  const { low, high } = rangeProfileOf(drawing)!
  const step = (high - low) / 4
  const price = [0, 1, 2, 3].map((i) => low + i * step)
  const rows = { price, volume: [1, 4, 2, 1], volumeRate: [0.25, 1, 0.5, 0.25] }
  Object.assign(rangeProfileOf(drawing)!, rows, { step, isNeedRequest: false, midSize: 1, beforeSize: 0, afterSize: 3 })
  webChart_refresh_now(panel)
}

/**
 * The price `c` decides which row gets the tick's volume of 2.
 */
const tickOf = (c: number) => ({ point: { ...bars[0], c, tickVol: 2 } as unknown as TickData })
/**
 * Requests carry seconds, while the bars and the clock use milliseconds.
 */
const timeRangeOf = ({ params }: RangeRequest) => [params.startTime * 1000, params.endTime * 1000]
/**
 * Both indices are inclusive. `newest` is the smaller one, because the bars run from new to old.
 */
const highAndLow = (newest: number, oldest: number) => {
  const range = bars.slice(newest, oldest + 1)
  return [Math.max(...range.map(({ h }) => h)), Math.min(...range.map(({ l }) => l))]
}

// The taps go from right to left, yet the request starts at the older bar 14, and the points end
// up with the left one first, at the high and the low of the range.
test('a fixed range profile requests the volumes between its anchors only once', () => {
  const drawing = createByTaps(T.FIXED_RANGE_VOLUME_PROFILE, 5, 14)
  expect(requests.map(timeRangeOf)).toEqual([[bars[14].t, bars[5].te]])
  expect(requests[0].params).toMatchObject({ setType: 0, setSize: 24 })
  const [high, low] = highAndLow(5, 14)
  expect(drawing.points.map(({ t, yPrice }) => [t, yPrice])).toEqual([
    [bars[14].t, high],
    [bars[5].t, low],
  ])
  expect(rangeProfileOf(drawing)).toMatchObject({ leftIdx: 14, rightIdx: 5, high, low })

  applyResponse(drawing)
  const bar = drawing.assistSelect[1] as { x: number; y: number; width: number }
  // The second row has the largest volume, so it has the full width: 0.3 of the range, which spans
  // 10 bars (5 to 14).
  expect(bar.width).toBeCloseTo(0.3 * 10 * panel.wItem)
  expect(isMouseInSomeObj(drawing, bar.x + 2, bar.y + 2, panel)).toBe(true)
  // A complete profile isn't changed by ticks and loaded older bars, and sends no more requests.
  calcDrawNewData(panel, indexNewDataType.UPDATE, tickOf(low))
  webChart_CalcAllDrawObj('main')
  vi.advanceTimersByTime(180_000)
  expect([requests.length, rangeProfileOf(drawing)?.volume]).toEqual([1, [1, 4, 2, 1]])
})

test('an anchored volume profile adds new ticks to its rows, and requests the rows again in the next minute', () => {
  const drawing = createByTaps(T.ANCHORED_VOLUME_PROFILE, 9)
  expect(requests.map(timeRangeOf)).toEqual([[bars[9].t, now]])
  applyResponse(drawing)
  calcDrawNewData(panel, indexNewDataType.UPDATE, tickOf(rangeProfileOf(drawing)!.low))
  // The tick at the low falls into the first row: 1 + 2 = 3.
  expect(rangeProfileOf(drawing)?.volume).toEqual([3, 4, 2, 1])
  // The next request is due 52 seconds after 12:30:10, at 12:31:02. One millisecond earlier there
  // must be none.
  vi.advanceTimersByTime(51_999)
  expect(requests).toHaveLength(1)
  vi.advanceTimersByTime(1)
  expect(timeRangeOf(requests[1])).toEqual([bars[9].t, now + 52_000])
})

test('a profile keeps its rows until the next response if a setting changes, but not if its range changes', () => {
  const drawing = createByTaps(T.FIXED_RANGE_VOLUME_PROFILE, 14, 5)
  applyResponse(drawing)
  drawing.rowCount = 50
  webChart_refresh_now(panel)
  // The new request asks for 50 rows, while the 4 old ones are still there.
  expect([requests.length, requests[1].params.setSize, rangeProfileOf(drawing)?.volume?.length]).toEqual([2, 50, 4])
  webChart_refresh_now(panel)
  expect(requests).toHaveLength(2)

  // The first point is the left one, at bar 14. Two slots to the left is bar 16.
  const [{ x, y }] = drawing.points
  const touch = startDragAt(panel.x + x, panel.y + y)
  touch.moveTo(panel.x + x - panel.wItem, panel.y + y)
  touch.moveTo(panel.x + x - 2 * panel.wItem, panel.y + y)
  expect(rangeProfileOf(drawing)).toBeUndefined()
  // The rows are gone during the drag, but the new range is requested only after the finger lifts.
  expect(requests).toHaveLength(2)
  touch.lift()
  webChart_refresh_now(panel)
  expect(timeRangeOf(requests[2])).toEqual([bars[16].t, bars[5].te])
  applyResponse(drawing)
  // Undoes the drag, so the range starts at bar 14 again and its rows must be requested anew.
  webchart_history_center.cancel('main')
  webChart_refresh_now(panel)
  expect(timeRangeOf(requests[3])).toEqual([bars[14].t, bars[5].te])
  expect(rangeProfileOf(currentProfile())?.volume).toBeUndefined()
})

test('if a volume profile is anchored in the future, its anchor moves to the newest bar, and stays there when the chart jumps to an older time', () => {
  // A tap at index -1 lies to the right of all bars.
  const drawing = createByTaps(T.ANCHORED_VOLUME_PROFILE, -1)
  expect(drawing.points[0].t).toBe(bars[0].t)
  // The chart jumps to an older time, so that the bar of the anchor isn't loaded.
  const removedBars = bars.splice(0, 50)
  webChart_CalcAllDrawObj('main')
  expect(drawing.points[0].t).toBe(removedBars[0].t)
})

test("the rows of a volume profile don't overlap, even if they contain prices that no loaded bar has", () => {
  const drawing = createByTaps(T.ANCHORED_VOLUME_PROFILE, 9)
  applyResponse(drawing)
  const { high, low } = rangeProfileOf(drawing)!
  // Each row is now as high as the whole range, so the upper three start at or above the highest
  // price of the range.
  const step = high - low
  Object.assign(rangeProfileOf(drawing)!, { price: [0, 1, 2, 3].map((i) => low + i * step), step })
  webChart_refresh_now(panel)
  const [lower, upper] = drawing.assistSelect as { y: number; height: number }[]
  // `y` grows downwards, so the difference is the distance between neighbouring rows: the height
  // of one plus a gap of 1 px.
  expect(lower.y - upper.y).toBeCloseTo(upper.height + 1)
})

test('the data of a profile is deleted with the profile, and with the bars of its chart', () => {
  const drawing = createByTaps(T.ANCHORED_VOLUME_PROFILE, 9)
  webChart_ClearPointsInPanel('main')
  expect(volumnDistributionData).toEqual({})
  panelPointsMap.main = bars
  webChart_refresh_now(panel)
  // With the bars back, the drawing requests its volumes a second time.
  expect(requests).toHaveLength(2)
  webChart_DeleteGraph(drawing)
  expect(volumnDistributionData).toEqual({})
  // Two minutes are enough for the repeated request of an anchored profile, so a timer that
  // outlived the drawing would show up here.
  vi.advanceTimersByTime(120_000)
  expect(requests).toHaveLength(2)
  // Undoing the deletion brings the drawing back without its data, hence the third request.
  webchart_history_center.cancel('main')
  webChart_refresh_now(panel)
  expect(requests).toHaveLength(3)
})

test('the first tap of a fixed range profile shows a handle at the tapped bar', () => {
  const arcSpy = vi.spyOn(CanvasRenderingContext2D.prototype, 'arc')
  webChart_SetCurrentToolType(T.FIXED_RANGE_VOLUME_PROFILE)
  tapAt(xOfBar(40), 150)
  // Forgets the circles painted during the tap, so that only those of the next paint count.
  arcSpy.mockClear()
  webChart_refresh_now(panel)
  expect(arcSpy.mock.calls.map(([x]) => Math.round(x))).toContain(Math.round(xOfBar(40)))
  arcSpy.mockRestore()
})
