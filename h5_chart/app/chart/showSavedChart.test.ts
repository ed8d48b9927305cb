/** Saved charts that were damaged on their way: each opens with what can be read of it. */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import {
  _drawObjArray,
  createIndicator,
  createNewDrawingObj,
  type DrawObj,
  defaultFootprint,
  isDrawType,
  loadKinds,
  readPanelFields,
  webChart_ToolType as T,
  webChart_addPoints,
  webChart_CalcAllIndexData,
  webChart_GetPanelSyncInfo,
  webChart_refresh_now,
  webChart_SetMainPanelXOffset,
} from '../../webchart/engine'
import { isMouseInSomeObj } from '../../webchart/objects/hitTest'
import { webChart_initPanelParamConfig } from '../../webchart/panels/panelParam'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts, makeBars } from '../../webchart/testing/fixtures'
import { webChart_KLineType } from '../../webchart/vocabulary/enumerations'
import { getDrawObjTotalPointNum } from '../../webchart/vocabulary/toolFacts'
import type { SyncRecord } from '../records'
import { useChartStore } from '../stores/chart'
import { changedChart, laterThan, panelField } from '../stores/savedCharts/changeTimes'
import { useVarietyStore } from '../stores/variety'
import { createSavedPanel, followPanel, useSavedCharts } from './showSavedChart'

const bars = makeBars(300)
const look = () => webChart_GetPanelSyncInfo('A', webChart_initPanelParamConfig('A', { stock: { symbolId: 'S' } }))!
const damages = [null, 'x', Number.NaN, -1, 0, 0.001, 1e9, [], {}, undefined]

beforeAll(async () => {
  setActivePinia(createPinia())
  startChartPage()
  await loadKinds()
})
beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  clearCharts()
  vi.restoreAllMocks()
})

/** Every field of a record is the same, down to those of its records and lists. */
function allAre(value: unknown, record: object, except: readonly string[] = []): object {
  const damaged = Object.entries(record).map(([name, given]) => {
    if (except.includes(name)) return [name, given]
    return [name, typeof given === 'object' && given !== null ? allAre(value, given) : value]
  })
  return Array.isArray(record) ? damaged.map(([, given]) => given) : Object.fromEntries(damaged)
}

function objectOf(type: number): DrawObj {
  const points = Array.from({ length: getDrawObjTotalPointNum(type) || 4 }, (_, i) => {
    const { t, h, l } = bars[25 - 4 * i]
    return { x: 0, y: 0, t, xIdx: 25 - 4 * i, yPrice: i % 2 ? l : h }
  })
  const isDrawing = isDrawType({ type })
  const obj = isDrawing ? { ...createNewDrawingObj(type), points } : createIndicator(type)
  return { ...structuredClone(obj), symbolId: 'S', belong: 'A' }
}
const kinds = [T.HORIZONTAL_LINE, T.FIBONACCI_RETRACEMENT_LEVELS, T.RECTANGLE, T.TEXT, T.FREE_LINE_DRAWING]
const indicators = [T.INDEX_TREND_MA, T.INDEX_TREND_IKH, T.INDEX_SHOCK_MACD, T.INDEX_EXTEND_ZIGZAG]

test.each(damages)('a chart whose every field is %j shows its bars and drawings', (value) => {
  const failures = vi.spyOn(console, 'error')
  const whole = [...kinds, ...indicators].map(objectOf)
  const drawList = [
    ...whole.map((obj) => allAre(value, obj, ['type', 'points', 'symbolId', 'belong'])),
    ...whole.map((obj) => ({ ...obj, strandOption: value, periodList: value })),
    objectOf(T.HORIZONTAL_LINE),
  ]
  for (const panelInfo of [
    allAre(value, look()),
    Object.fromEntries(Object.keys(look()).map((name) => [name, value])),
  ]) {
    const record = { name: 'A', panelInfo, drawList, updateTime: 1 } as SyncRecord
    const saved = structuredClone(record)
    const panel = createSavedPanel(record)
    panel.stock = { symbolId: 'S' }
    webChart_addPoints(panel, [...bars], 0)
    webChart_CalcAllIndexData('A', true)
    webChart_refresh_now(panel)
    webChart_SetMainPanelXOffset(panel, panel.xOffset + 100)
    webChart_refresh_now(panel)
    const line = _drawObjArray[_drawObjArray.length - 1]
    expect(isMouseInSomeObj(line, 100, line.points[0].y, panel)).toBe(true)
    expect(_drawObjArray.filter(({ belong }) => belong === 'A').length).toBeGreaterThan(drawList.length)
    expect(record, 'what is stored waits for the next change').toEqual(saved)
    clearCharts()
  }
  expect(failures.mock.calls.filter(([failure]) => failure instanceof Error)).toEqual([])
})

test('one damaged field changes no other, and what is unknown or was never there stays so', () => {
  const whole = { ...look(), hItemFixed: 50, k_line_type: 3, ofAnotherVersion: { a: null } }
  expect(readPanelFields('A', whole)).toEqual(whole)
  expect(readPanelFields('A', { period: 'M5' })).toEqual({ period: 'M5' })
  expect(readPanelFields('A', { k_line_type: 2.5, adjustment: 7 })).toEqual({ k_line_type: 2, adjustment: 0 })
  const usual = look()
  for (const field of Object.keys(usual) as (keyof typeof usual)[]) {
    for (const value of damages) {
      const { [field]: read, ...others } = readPanelFields('A', { ...whole, [field]: value })
      const { [field]: _, ...expected } = whole
      expect(others).toEqual(expected)
    }
  }
})

test('another device changes the open chart, whatever period it waits for, and none that the host has left', async () => {
  const chart = useChartStore()
  let updateTime = 1
  const record = (period: string) =>
    ({ name: 'A', panelInfo: { ...look(), period }, drawList: [], updateTime: updateTime++, sync: true }) as object
  const clearDataLoadNew = vi.fn()
  useSavedCharts({ clearDataLoadNew, changeStock: vi.fn() })
  useVarietyStore().stock = { symbolId: 'S' }
  const first = record('H1') as SyncRecord
  followPanel(createSavedPanel(first))
  chart.noteOpened(first)
  const push = async (period: string) => {
    chart.takePushed(record(period) as SyncRecord)
    await nextTick()
  }
  await push('H1')
  expect(clearDataLoadNew).not.toHaveBeenCalled()
  chart.setPeriod('M5')
  chart.saveNow()
  const saved = chart.savedChart!
  const later = { ...saved, sync: true, panelInfo: { ...saved.panelInfo, period: 'H1' }, updateTime: laterThan(saved) }
  chart.takePushed(changedChart(saved, later, [panelField('period')]))
  await nextTick()
  expect(chart.currentPeriod.name).toBe('H1')
  expect(clearDataLoadNew).toHaveBeenCalledOnce()
  chart.resetPanelData()
  await push('M15')
  expect(clearDataLoadNew).toHaveBeenCalledOnce()
  expect(chart.panelData.init).toBe(false)
})

test.each(['this', 'an older'])(
  'a footprint goes here when %s page has left it elsewhere, and counts for no change of the user’s',
  async (page) => {
    const chart = useChartStore()
    useSavedCharts({ clearDataLoadNew: vi.fn(), changeStock: vi.fn() })
    useVarietyStore().stock = { symbolId: 'S' }
    const of = (panelInfo: object) => ({ name: 'A', panelInfo, drawList: [], updateTime: 1, sync: true }) as object
    const candles = { ...look(), ofAnotherVersion: 1 }
    const footprint = {
      ...candles,
      k_line_type: webChart_KLineType.VOLUMEFOOT,
      _volume_foot_option: defaultFootprint(),
    }
    const fields = ['k_line_type', '_volume_foot_option', '_crossLine'].map(panelField)
    const first = changedChart(undefined, of(footprint) as SyncRecord, fields)
    chart.takePushed(first)
    const panel = createSavedPanel(first)
    chart.noteOpened(first)
    followPanel(panel)
    webChart_addPoints(panel, [...bars], 0)
    webChart_refresh_now(panel)
    // Every chart has lines under the crosshair: theirs were lost on the way.
    const { _crossLine, ...others } = look()
    const left = { ...(of(others) as SyncRecord), updateTime: laterThan(first) }
    chart.takePushed(page === 'this' ? changedChart(first, left, fields) : left)
    await nextTick()
    webChart_refresh_now(panel)
    expect(panel).toMatchObject({ k_line_type: webChart_KLineType.CANDLESTICKS, ofAnotherVersion: 1, _crossLine })
    expect([panel._volume_foot_option, chart.unsavedChanges()]).toEqual([undefined, []])
  },
)
