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
import { dropProfile, type RangeRequest, rangeProfileOf, volumnDistributionData } from '../state/volumeProfiles'
import { startChartPage } from '../testing/chartPage'
import { clearCharts, makeBars } from '../testing/fixtures'
import { holdAt, tapAt } from '../testing/touches'
import { indexNewDataType, webChart_msgType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import './volume_profile'

const now = Date.UTC(2024, 0, 10, 12, 30, 10)
const asked: RangeRequest[] = []
let panel: _PanelParam
let bars: KLinePoint[]

beforeAll(() => {
  startChartPage()
  vi.spyOn(console, 'log').mockImplementation(() => {})
  webChart_registerMsgHandler('test', (type, data) => {
    if (type === webChart_msgType.CALC_DRAWOBJ_ITEM) asked.push(data as RangeRequest)
  })
})
beforeEach(() => {
  vi.useFakeTimers({ now, toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  bars = makeBars(300)
  panelPointsMap.main = bars
  webChart_refresh_now(panel)
  asked.length = 0
})
afterEach(() => {
  for (const name of Object.keys(volumnDistributionData)) dropProfile({ name })
  vi.useRealTimers()
  clearCharts()
  webchart_history_center.cleanAll()
  Object.assign(engine, { _curDrawingObj: null, _prevClickedDrawObjName: null, _prev_selected_drawobj: null })
})

const xOf = (index: number) => panel.x + getXValueByIdx(index, panel)
const profile = (): DrawObj => _drawObjArray.filter(({ type }) => type < 200)[0]

function place(type: number, ...indices: number[]): DrawObj {
  webChart_SetCurrentToolType(type)
  for (const index of indices) tapAt(xOf(index), 150)
  webChart_refresh_now(panel)
  return profile()
}

/** What the app writes into the data when the services answer. */
function answer(drawing: DrawObj): void {
  const { low, high } = rangeProfileOf(drawing)!
  const step = (high - low) / 4
  const price = [0, 1, 2, 3].map((i) => low + i * step)
  const rows = { price, volume: [1, 4, 2, 1], volumeRate: [0.25, 1, 0.5, 0.25] }
  Object.assign(rangeProfileOf(drawing)!, rows, { step, isNeedRequest: false, midSize: 1, beforeSize: 0, afterSize: 3 })
  webChart_refresh_now(panel)
}

const tickOf = (c: number) => ({ point: { ...bars[0], c, tickVol: 2 } as unknown as TickData })
const secondsOf = ({ params }: RangeRequest) => [params.startTime * 1000, params.endTime * 1000]
const extremes = (newest: number, oldest: number) => {
  const range = bars.slice(newest, oldest + 1)
  return [Math.max(...range.map(({ h }) => h)), Math.min(...range.map(({ l }) => l))]
}

test('a fixed range is that of its anchors, whichever came first, and stays when its rows are known', () => {
  const drawing = place(T.FIXED_RANGE_VOLUME_PROFILE, 5, 14)
  expect(asked.map(secondsOf)).toEqual([[bars[14].t, bars[5].te]])
  expect(asked[0].params).toMatchObject({ setType: 0, setSize: 24 })
  const [high, low] = extremes(5, 14)
  expect(drawing.points.map(({ t, yPrice }) => [t, yPrice])).toEqual([
    [bars[14].t, high],
    [bars[5].t, low],
  ])
  expect(rangeProfileOf(drawing)).toMatchObject({ leftIdx: 14, rightIdx: 5, high, low })

  answer(drawing)
  const bar = drawing.assistSelect[1] as { x: number; y: number; width: number }
  expect(bar.width).toBeCloseTo(0.3 * 10 * panel.wItem)
  expect(isMouseInSomeObj(drawing, bar.x + 2, bar.y + 2, panel)).toBe(true)
  // Ticks and history leave it alone, and each new minute finds it complete.
  calcDrawNewData(panel, indexNewDataType.UPDATE, tickOf(low))
  webChart_CalcAllDrawObj('main')
  vi.advanceTimersByTime(180_000)
  expect([asked.length, rangeProfileOf(drawing)?.volume]).toEqual([1, [1, 4, 2, 1]])
})

test('an anchored profile runs to the newest bar, takes its ticks, and asks again with the next minute', () => {
  const drawing = place(T.ANCHORED_VOLUME_PROFILE, 9)
  expect(asked.map(secondsOf)).toEqual([[bars[9].t, now]])
  answer(drawing)
  calcDrawNewData(panel, indexNewDataType.UPDATE, tickOf(rangeProfileOf(drawing)!.low))
  expect(rangeProfileOf(drawing)?.volume).toEqual([3, 4, 2, 1])
  vi.advanceTimersByTime(51_999)
  expect(asked).toHaveLength(1)
  vi.advanceTimersByTime(1)
  expect(secondsOf(asked[1])).toEqual([bars[9].t, now + 52_000])
})

test('another setting asks for other rows and keeps the old ones until they come; another range does not', () => {
  const drawing = place(T.FIXED_RANGE_VOLUME_PROFILE, 14, 5)
  answer(drawing)
  drawing.rowCount = 50
  webChart_refresh_now(panel)
  expect([asked.length, asked[1].params.setSize, rangeProfileOf(drawing)?.volume?.length]).toEqual([2, 50, 4])
  webChart_refresh_now(panel)
  expect(asked).toHaveLength(2)

  const [{ x, y }] = drawing.points
  const finger = holdAt(panel.x + x, panel.y + y)
  finger.moveTo(panel.x + x - panel.wItem, panel.y + y)
  finger.moveTo(panel.x + x - 2 * panel.wItem, panel.y + y)
  expect(rangeProfileOf(drawing)).toBeUndefined()
  expect(asked).toHaveLength(2)
  finger.lift()
  webChart_refresh_now(panel)
  expect(secondsOf(asked[2])).toEqual([bars[16].t, bars[5].te])
  answer(drawing)
  webchart_history_center.cancel('main')
  webChart_refresh_now(panel)
  expect(secondsOf(asked[3])).toEqual([bars[14].t, bars[5].te])
  expect(rangeProfileOf(profile())?.volume).toBeUndefined()
})

test('a place in the future means the newest bar; a bar that is not loaded is waited for', () => {
  const drawing = place(T.ANCHORED_VOLUME_PROFILE, -1)
  expect(drawing.points[0].t).toBe(bars[0].t)
  // Back in the past, the anchor's bar isn't there.
  const later = bars.splice(0, 50)
  webChart_CalcAllDrawObj('main')
  expect(drawing.points[0].t).toBe(later[0].t)
})

test('in the past the rows tell of prices that the loaded bars never had, and lie over each other without a gap', () => {
  const drawing = place(T.ANCHORED_VOLUME_PROFILE, 9)
  answer(drawing)
  const { high, low } = rangeProfileOf(drawing)!
  const step = high - low
  Object.assign(rangeProfileOf(drawing)!, { price: [0, 1, 2, 3].map((i) => low + i * step), step })
  webChart_refresh_now(panel)
  const [lower, upper] = drawing.assistSelect as { y: number; height: number }[]
  expect(lower.y - upper.y).toBeCloseTo(upper.height + 1)
})

test('nothing of a profile outlives it, or the bars of its chart', () => {
  const drawing = place(T.ANCHORED_VOLUME_PROFILE, 9)
  webChart_ClearPointsInPanel('main')
  expect(volumnDistributionData).toEqual({})
  panelPointsMap.main = bars
  webChart_refresh_now(panel)
  expect(asked).toHaveLength(2)
  webChart_DeleteGraph(drawing)
  expect(volumnDistributionData).toEqual({})
  vi.advanceTimersByTime(120_000)
  expect(asked).toHaveLength(2)
  webchart_history_center.cancel('main')
  webChart_refresh_now(panel)
  expect(asked).toHaveLength(3)
})

test('the first tap shows where the range begins', () => {
  const paint = vi.spyOn(CanvasRenderingContext2D.prototype, 'arc')
  webChart_SetCurrentToolType(T.FIXED_RANGE_VOLUME_PROFILE)
  tapAt(xOf(40), 150)
  paint.mockClear()
  webChart_refresh_now(panel)
  expect(paint.mock.calls.map(([x]) => Math.round(x))).toContain(Math.round(xOf(40)))
  paint.mockRestore()
})
