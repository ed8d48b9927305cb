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
  dropProfile,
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
/** A Wednesday. */
const now = Date.UTC(2024, 0, 10, 12, 30, 10)
const asked: RangeRequest[] = []
let panel: _PanelParam
let bars: KLinePoint[]

beforeAll(() => {
  startChartPage()
  webChart_registerMsgHandler('test', (type, data) => {
    if (type === webChart_msgType.CALC_DRAWOBJ_ITEM) asked.push(data as RangeRequest)
  })
})
beforeEach(() => {
  vi.useFakeTimers({ now, toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  panel.trading_session.timezone = 'UTC'
  bars = makeBars(300)
  panelPointsMap.main = bars
  // The first paint of all finds how wide the price axis has to be.
  for (let i = 0; i < 2; i++) webChart_refresh_now(panel)
  asked.length = 0
})
afterEach(() => {
  for (const name of Object.keys(volumnDistributionData)) dropProfile({ name })
  vi.useRealTimers()
  clearCharts()
  page.getEventTime = undefined
})

function add(type: number, settings: object = {}): DrawObj {
  const obj = createIndicator(type)
  Object.assign(obj.strandOption, settings)
  webChart_NewIndexType(obj, panel, true, false)
  return obj
}

/** What the app writes into the data when the services answer. */
function answer(obj: DrawObj): void {
  const entry = rangeProfileOf(obj)!
  const { startTime, endTime } = asked.at(-1)!.params
  const price = [100, 102, 104, 106]
  Object.assign(entry, { price, volume: [1, 4, 2, 1], volumeRate: [0.25, 1, 0.5, 0.25], step: 2, isNeedRequest: false })
  Object.assign(entry, { startTime: startTime * 1000, endTime: endTime * 1000 })
  webChart_refresh_now(panel)
}

const tick = (c: number, kind: typeof UPDATE | typeof ADD = UPDATE) => {
  const point = { ...bars[0], c, tickVol: 2 } as unknown as TickData
  calcIndexNewData(panel, kind, { point })
}
function openBar(c: number): void {
  bars.unshift({ ...bars[0], t: bars[0].te, te: bars[0].te + hour })
  tick(c, ADD)
  webChart_refresh_now(panel)
}
const timesOf = ({ params }: RangeRequest) => [params.startTime * 1000, params.endTime * 1000]
/** A box that a finger can hit. */
const boxOf = ({ name }: DrawObj, i: number) => objSelAssistMap[name].list?.[i] as { x: number; width: number }
const legendOf = (obj: DrawObj) => indexDataMap[obj.name]._top_left_TextArr?.map(({ text }) => text)

test('the visible range: asked for at once, then when the view has come to rest, and once a minute with its newest bar', () => {
  const obj = add(T.INDEX_PROFILES_VRVP)
  const oldestVisible = () => bars[panel.last_element_idx]
  expect(asked.map(timesOf)).toEqual([[oldestVisible().t, bars[0].te]])
  answer(obj)

  // Ticks repaint the chart and go into the rows; a quiet view asks nothing.
  tick(105)
  webChart_refresh_now(panel)
  expect(rangeProfileOf(obj)?.volume).toEqual([1, 4, 4, 1])
  openBar(101)
  vi.advanceTimersByTime(5000)
  expect(asked).toHaveLength(1)
  vi.advanceTimersByTime(60_000)
  expect(timesOf(asked[1])).toEqual([oldestVisible().t, bars[0].te])
  answer(obj)

  webChart_SetMainPanelXOffset(panel, 40 * panel.wItem)
  webChart_refresh_now(panel)
  vi.advanceTimersByTime(300)
  tick(105)
  webChart_refresh_now(panel)
  expect(asked).toHaveLength(2)
  vi.advanceTimersByTime(50)
  expect(timesOf(asked[2])).toEqual([oldestVisible().t, bars[40].te])
  // The past doesn't change, wherever its bars stand by now.
  answer(obj)
  tick(105)
  expect(rangeProfileOf(obj)?.volume).toEqual([1, 4, 2, 1])
  bars.unshift({ ...bars[0], t: bars[0].te, te: bars[0].te + hour })
  webChart_SetMainPanelXOffset(panel, 41 * panel.wItem)
  webChart_refresh_now(panel)
  vi.advanceTimersByTime(130_000)
  expect(asked).toHaveLength(3)
})

test('the visible range: where another period has no bars, nothing is asked for until the view has some', () => {
  add(T.INDEX_PROFILES_VRVP)
  webChart_SetMainPanelXOffset(panel, 200 * panel.wItem)
  webChart_refresh_now(panel)
  panelPointsMap.main = makeBars(100)
  webChart_CalcAllIndexData(panel.name, true)
  expect(asked).toHaveLength(1)
  webChart_SetMainPanelXOffset(panel, 50 * panel.wItem)
  webChart_refresh_now(panel)
  expect(timesOf(asked[1])).toEqual([panelPointsMap.main[panel.last_element_idx].t, panelPointsMap.main[50].te])
})

test('the visible range: bars grow from the price axis, and the legend tells the volume under the crosshair', () => {
  const obj = add(T.INDEX_PROFILES_VRVP)
  expect(legendOf(obj)).toEqual(['VRVP'])
  answer(obj)
  const bar = boxOf(obj, 1)
  expect(bar.x + bar.width).toBeCloseTo(panel.width - panel.y_axis.width)
  index_profiles_vrvp.calcCurrentMouseItem?.(obj, 0, 0, 103.5)
  expect(legendOf(obj)).toEqual(['VRVP (24)', '4'])
  obj.strandOption.rowCount = 30
  webChart_refresh_now(panel)
  vi.advanceTimersByTime(350)
  expect(asked.at(-1)?.params.setSize).toBe(30)
  webChart_DeleteGraph(obj)
  expect(volumnDistributionData).toEqual({})
  vi.advanceTimersByTime(130_000)
  expect(asked).toHaveLength(2)
})

const monday = Date.UTC(2024, 0, 8)
const nothing = { state: false, time: undefined }

/** The app's answer, a moment later. */
function knowEvents(earnings?: number): void {
  page.getEventTime = vi.fn(async (_query, { name }) => {
    await Promise.resolve()
    eventTimeList[name] = { lastTime: now, 7: { state: Boolean(earnings), time: earnings }, 8: nothing, 9: nothing }
    webChart_refresh_now(panel)
  })
}

const indexOfHighest = () => bars.slice(0, 20).reduce((best, bar, i) => (bar.h > bars[best].h ? i : best), 0)

test.each([
  ['the week', 3, () => monday],
  ['the day', 2, () => monday + 48 * hour],
  ['the year, as far as it is loaded', 6, () => Math.max(Date.UTC(2024, 0, 1), bars[299].t)],
  ['the earnings', 7, () => monday + 5 * hour],
  ['the highest bar', 10, () => bars[indexOfHighest()].t],
  ['a dividend that never was', 8, () => undefined],
])('auto anchored to %s: asked for once', async (_, timeType, start) => {
  knowEvents(monday + 5 * hour)
  const obj = add(T.INDEX_PROFILES_AAVP, { timeType })
  expect(asked).toEqual([])
  await vi.advanceTimersByTimeAsync(0)
  const startTime = start()
  expect(asked.map(timesOf)).toEqual(startTime ? [[startTime, bars[0].te]] : [])
  if (!startTime) return
  answer(obj)
  await vi.advanceTimersByTimeAsync(130_000)
  expect(asked).toHaveLength(1)
  tick(103)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked).toHaveLength(2)
})

test('auto anchored: it stays on its bars, and starts anew with the next period', async () => {
  knowEvents()
  const obj = add(T.INDEX_PROFILES_AAVP, { timeType: 2 })
  await vi.advanceTimersByTimeAsync(0)
  answer(obj)
  const left = () => boxOf(obj, 0).x
  expect(left()).toBeCloseTo(getXValueByIdx(12.5, panel))
  for (let i = 0; i < 11; i++) openBar(103)
  expect([asked.length, left()]).toEqual([1, expect.closeTo(getXValueByIdx(23.5, panel))])
  openBar(103)
  expect(rangeProfileOf(obj)).toBeUndefined()
  await vi.advanceTimersByTimeAsync(0)
  expect(timesOf(asked[1])).toEqual([monday + 72 * hour, monday + 73 * hour])
})

test('auto anchored: what is refused or fails is asked for again; a removed one asks no more', async () => {
  page.getEventTime = vi.fn(() => undefined)
  const [first, second] = [add(T.INDEX_PROFILES_AAVP), add(T.INDEX_PROFILES_AAVP)]
  await vi.advanceTimersByTimeAsync(0)
  webChart_DeleteGraph(second)
  knowEvents()
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked.map(({ drawObj }) => drawObj.name)).toEqual([first.name])
  // Without an answer the same question comes every minute.
  await vi.advanceTimersByTimeAsync(120_000)
  expect(asked).toHaveLength(3)
  webChart_DeleteGraph(first)
  await vi.advanceTimersByTimeAsync(120_000)
  expect([asked.length, volumnDistributionData]).toEqual([3, {}])
})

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
])('settings of an older chart, %j, ask for %j', (settings, layout) => {
  add(T.INDEX_PROFILES_VRVP, settings)
  expect(asked[0].params).toMatchObject(layout)
})
