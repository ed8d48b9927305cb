/** Tests how the page shows saved charts, also damaged ones and those that other devices change. */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createApp, h, nextTick, withDirectives } from 'vue'
import {
  _drawObjArray,
  changePanel,
  createIndicator,
  createNewDrawingObj,
  type DrawObj,
  defaultFootprint,
  handleChangeWebchartTheme,
  isDrawType,
  loadLazyModules,
  repairPanelFields,
  webChart_ToolType as T,
  webChart_addPoints,
  webChart_CalcAllIndexData,
  webChart_GetPanelSyncInfo,
  webChart_refresh_now,
  webChart_SetMainPanelXOffset,
  webchart_history_center,
  webchart_kLine_theme_options,
} from '../../webchart/engine'
import { isMouseInSomeObj } from '../../webchart/objects/hitTest'
import { webChart_initPanelParamConfig } from '../../webchart/panels/panelParam'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts, makeBars } from '../../webchart/testing/fixtures'
import { webChart_KLineType } from '../../webchart/vocabulary/enumerations'
import { getDrawObjTotalPointNum } from '../../webchart/vocabulary/toolFacts'
import type { SyncRecord } from '../records'
import { useChartStore } from '../stores/chart'
import { createVersion, nextUpdateTime, settingKey } from '../stores/savedCharts/changeTimes'
import { useVarietyStore } from '../stores/variety'
import { createTemplate } from '../templates/chartTemplate'
import { vOrderTap } from '../widgets/orderTap'
import { applyPanelToPage, createSavedPanel, useSavedCharts } from './showSavedChart'

/**
 * Shared by the tests below, which pass a copy, `[...bars]`, to a panel so that the arrays stay
 * separate.
 */
const bars = makeBars(300)
const defaultSettings = () =>
  webChart_GetPanelSyncInfo('A', webChart_initPanelParamConfig('A', { stock: { symbolId: 'S' } }))!
/**
 * Wrong types, a number that isn't finite, numbers that are negative, zero, tiny or huge, empty
 * containers, and a missing value.
 */
const damagedValues = [null, 'x', Number.NaN, -1, 0, 0.001, 1e9, [], {}, undefined]

// The stores are created once for the whole file. Their charts therefore survive from one test to
// the next, although `clearCharts` runs in between.
beforeAll(async () => {
  setActivePinia(createPinia())
  startChartPage()
  await loadLazyModules()
})
beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  clearCharts()
  vi.restoreAllMocks()
})

/**
 * Returns a copy of a record in which `value` replaces the values of all fields except `keptFields`, also in
 * nested records and lists.
 */
function replaceValues(value: unknown, record: object, keptFields: readonly string[] = []): object {
  // `keptFields` isn't passed on to the nested call, so it protects only fields of the outermost
  // record. With the value -1 and the kept field `type`, `{ type: 5, style: { width: 2 } }`
  // becomes `{ type: 5, style: { width: -1 } }`.
  const fields = Object.entries(record).map(([name, given]) => {
    if (keptFields.includes(name)) return [name, given]
    return [name, typeof given === 'object' && given !== null ? replaceValues(value, given) : value]
  })
  // `Object.entries` turns a list into index and value pairs, so a list must be rebuilt from the
  // values alone.
  return Array.isArray(record) ? fields.map(([, given]) => given) : Object.fromEntries(fields)
}

function createObject(type: number): DrawObj {
  // Types whose point count is 0 get four points, on bars 25, 21, 17 and 13. The points alternate
  // between the high and the low of their bars, so that a shape has some height. More than seven
  // points would need a negative bar index and throw.
  const points = Array.from({ length: getDrawObjTotalPointNum(type) || 4 }, (_, i) => {
    const { t, h, l } = bars[25 - 4 * i]
    return { x: 0, y: 0, t, xIdx: 25 - 4 * i, yPrice: i % 2 ? l : h }
  })
  const isDrawing = isDrawType({ type })
  const obj = isDrawing ? { ...createNewDrawingObj(type), points } : createIndicator(type)
  // The clone shares no nested objects with the engine's defaults, so damaging one object can't
  // affect another.
  return { ...structuredClone(obj), symbolId: 'S', belong: 'A' }
}
const drawingTypes = [T.HORIZONTAL_LINE, T.FIBONACCI_RETRACEMENT_LEVELS, T.RECTANGLE, T.TEXT, T.FREE_LINE_DRAWING]
const indicatorTypes = [T.INDEX_TREND_MA, T.INDEX_TREND_IKH, T.INDEX_SHOCK_MACD, T.INDEX_EXTEND_ZIGZAG]

test.each(damagedValues)(
  'a chart still shows its bars and drawings if each of its saved fields has the damaged value %j',
  (value) => {
    const failures = vi.spyOn(console, 'error')
    const objects = [...drawingTypes, ...indicatorTypes].map(createObject)
    // The list has 19 objects: nine with damaged values throughout, nine in which just two fields
    // are damaged, and an intact line. The line must stay last, because the test looks it up at
    // the end of `_drawObjArray`. The first nine keep the fields that tie them to a tool, a place
    // and the chart.
    const drawList = [
      ...objects.map((obj) => replaceValues(value, obj, ['type', 'points', 'symbolId', 'belong'])),
      ...objects.map((obj) => ({ ...obj, strandOption: value, periodList: value })),
      createObject(T.HORIZONTAL_LINE),
    ]
    // The first variant keeps the structure of nested settings and damages the values inside. The
    // second replaces the nested settings themselves, so that code which reads a field of a nested
    // record meets null or a number instead.
    for (const panelInfo of [
      replaceValues(value, defaultSettings()),
      Object.fromEntries(Object.keys(defaultSettings()).map((name) => [name, value])),
    ]) {
      const record = { name: 'A', panelInfo, drawList, updateTime: 1 } as SyncRecord
      const saved = structuredClone(record)
      const panel = createSavedPanel(record)
      // The damaged settings may have lost the symbol or contain another one, such as 'x'. The
      // objects belong to 'S', so the panel needs that symbol.
      panel.stock = { symbolId: 'S' }
      webChart_addPoints(panel, [...bars], 0)
      webChart_CalcAllIndexData('A', true)
      webChart_refresh_now(panel)
      // Scrolls the chart and draws it again, because damaged settings may fail only at another
      // position.
      webChart_SetMainPanelXOffset(panel, panel.xOffset + 100)
      webChart_refresh_now(panel)
      const line = _drawObjArray[_drawObjArray.length - 1]
      expect(isMouseInSomeObj(line, 100, line.points[0].y, panel)).toBe(true)
      // The panel also has the object for its bars, which `createSavedPanel` adds. With all 19
      // saved objects there are at least 20, so a dropped object makes this fail.
      expect(_drawObjArray.filter(({ belong }) => belong === 'A').length).toBeGreaterThan(drawList.length)
      expect(record, 'the stored record doesn’t change').toEqual(saved)
      // The second variant creates a panel with the same name, so the first one must be gone.
      clearCharts()
    }
    // Counts only logged exceptions. Plain text messages about damaged data are allowed.
    expect(failures.mock.calls.filter(([failure]) => failure instanceof Error)).toEqual([])
  },
)

const validSettings = () => ({ ...defaultSettings(), hItemFixed: 50, k_line_type: 3, ofAnotherVersion: { a: null } })

test('the repair of a saved chart keeps unknown fields, and adds no missing ones', () => {
  const settings = validSettings()
  expect(repairPanelFields('A', settings)).toEqual(settings)
  expect(repairPanelFields('A', { period: 'M5' })).toEqual({ period: 'M5' })
})

test('repairing a damaged field changes no other field', () => {
  const settings = validSettings()
  // A fraction loses its decimals, 2.5 becoming 2, while the adjustment 7 falls back to 0.
  expect(repairPanelFields('A', { k_line_type: 2.5, adjustment: 7 })).toEqual({ k_line_type: 2, adjustment: 0 })
  const defaults = defaultSettings()
  for (const field of Object.keys(defaults) as (keyof typeof defaults)[]) {
    for (const value of damagedValues) {
      // Takes the damaged field out of both records before the comparison. What it is repaired to
      // doesn't matter here, only that its neighbours stay equal.
      const { [field]: read, ...others } = repairPanelFields('A', { ...settings, [field]: value })
      const { [field]: _, ...expected } = settings
      expect(others).toEqual(expected)
    }
  }
})

test('a change from another device is applied to the open chart, even while another period is loading, but not after the host has closed the chart', async () => {
  const chart = useChartStore()
  let updateTime = 1
  const record = (period: string) =>
    ({
      name: 'A',
      panelInfo: { ...defaultSettings(), period },
      drawList: [],
      updateTime: updateTime++,
      sync: true,
    }) as object
  const clearDataLoadNew = vi.fn()
  useSavedCharts({ clearDataLoadNew, changeStock: vi.fn() })
  useVarietyStore().stock = { symbolId: 'S' }
  const first = record('H1') as SyncRecord
  applyPanelToPage(createSavedPanel(first))
  chart.setShownVersion(first)
  // The store only announces the change. A watcher in `useSavedCharts` applies it, and Vue runs
  // that watcher asynchronously, so the test must wait a tick.
  const push = async (period: string) => {
    chart.applyPushedCharts(record(period) as SyncRecord)
    await nextTick()
  }
  // This record is newer but has the same period and symbol, so the loaded bars can stay.
  await push('H1')
  expect(clearDataLoadNew).not.toHaveBeenCalled()
  // Chooses M5 without loading its bars. The incoming H1 must be compared with this choice and not
  // with the period of the bars on the chart, or the reload would be skipped.
  chart.setPeriod('M5')
  chart.saveNow()
  const saved = chart.savedChart!
  const later = {
    ...saved,
    sync: true,
    panelInfo: { ...saved.panelInfo, period: 'H1' },
    updateTime: nextUpdateTime(saved),
  }
  chart.applyPushedCharts(createVersion(saved, later, [settingKey('period')]))
  await nextTick()
  expect(chart.currentPeriod.name).toBe('H1')
  expect(clearDataLoadNew).toHaveBeenCalledOnce()
  // Stands for the host closing the chart. Applying the next record would set `panelData.init` to
  // true again and might load bars, which the last two checks rule out.
  chart.resetPanelData()
  await push('M15')
  expect(clearDataLoadNew).toHaveBeenCalledOnce()
  expect(chart.panelData.init).toBe(false)
})

test('order buttons ignore taps for 1.5 s after another device has changed the symbol', async () => {
  const chart = useChartStore()
  useSavedCharts({ clearDataLoadNew: vi.fn(), changeStock: vi.fn() })
  useVarietyStore().stock = { symbolId: 'S' }
  const record = { name: 'A', panelInfo: defaultSettings(), drawList: [], updateTime: 1, sync: true } as object
  const first = createVersion(undefined, record as SyncRecord, [])
  chart.applyPushedCharts(first)
  applyPanelToPage(createSavedPanel(first))
  chart.setShownVersion(first)

  /** When the button has accepted a tap, or has looked as if it did. */
  const readyTimes: number[] = []
  const addReadyTime = () => readyTimes.push(performance.now())
  const buttonProps = { style: 'position: fixed; z-index: 1; inset: auto 0 0', onClick: addReadyTime }
  const app = createApp(() => withDirectives(h('button', buttonProps), [[vOrderTap]]))
  const container = document.body.appendChild(document.createElement('div'))
  app.mount(container)
  const button = container.querySelector('button')!
  onTestFinished(() => {
    app.unmount()
    container.remove()
  })
  // Waits until the button is enabled. If it were still disabled after mounting, the later check
  // for 'true' could pass without the change of symbol having any effect.
  await expect.poll(() => button.ariaDisabled).toBe(null)

  const changeTime = performance.now()
  const panelInfo = { ...first.panelInfo, stock: { symbolId: 'T' } }
  const next = { ...first, panelInfo, updateTime: nextUpdateTime(first) } as SyncRecord
  chart.applyPushedCharts(createVersion(first, next, [settingKey('stock')]))
  // The code that blocks the buttons is imported lazily after the symbol has changed, so the block
  // begins with a delay.
  await expect.poll(() => button.ariaDisabled).toBe('true')
  // Notes the time both when the button looks enabled and when its click handler runs. The first
  // entry is thus the earlier of the two, and a button that only looks ready too soon also fails
  // the test.
  const tryTap = () => {
    if (!button.ariaDisabled) addReadyTime()
    button.click()
    return readyTimes.length
  }
  // The default timeout of `expect.poll` is one second, which is shorter than the block of 1.5 s.
  await expect.poll(tryTap, { timeout: 5000 }).toBeGreaterThan(0)
  expect(readyTimes[0] - changeTime).toBeGreaterThan(1500)
})

test.each(['this', 'an older'])(
  'if %s release removes a footprint on another device, it disappears here, too, and this doesn’t count as an unsaved change',
  async (release) => {
    const chart = useChartStore()
    useSavedCharts({ clearDataLoadNew: vi.fn(), changeStock: vi.fn() })
    useVarietyStore().stock = { symbolId: 'S' }
    const createRecord = (panelInfo: object) =>
      ({ name: 'A', panelInfo, drawList: [], updateTime: 1, sync: true }) as object
    // The later record lacks `ofAnotherVersion`, but the panel must still have it at the end.
    const candles = { ...defaultSettings(), ofAnotherVersion: 1 }
    const footprint = {
      ...candles,
      k_line_type: webChart_KLineType.VOLUMEFOOT,
      _volume_foot_option: defaultFootprint(),
    }
    const fields = ['k_line_type', '_volume_foot_option', '_crossLine'].map(settingKey)
    const first = createVersion(undefined, createRecord(footprint) as SyncRecord, fields)
    chart.applyPushedCharts(first)
    const panel = createSavedPanel(first)
    chart.setShownVersion(first)
    applyPanelToPage(panel)
    webChart_addPoints(panel, [...bars], 0)
    webChart_refresh_now(panel)
    // The new record lacks the settings of the crosshair, as if it were damaged. The chart must get the default ones.
    const { _crossLine, ...others } = defaultSettings()
    const withoutFootprint = { ...(createRecord(others) as SyncRecord), updateTime: nextUpdateTime(first) }
    // `createVersion` notes which fields were changed. The other case passes the bare record, so
    // the page has to find the removed footprint without that information.
    chart.applyPushedCharts(release === 'this' ? createVersion(first, withoutFootprint, fields) : withoutFootprint)
    await nextTick()
    webChart_refresh_now(panel)
    expect(panel).toMatchObject({ k_line_type: webChart_KLineType.CANDLESTICKS, ofAnotherVersion: 1, _crossLine })
    // The footprint options must be reset along with the chart type. A leftover would differ from
    // the shown version and be saved as if the user had changed it.
    expect([panel._volume_foot_option, chart.unsavedChanges()]).toEqual([undefined, []])
  },
)

test("a switch to dark mode doesn't change the colours that the user has chosen in the saved chart", async () => {
  // The theme applies to the whole page, so it is set back to light even if the test fails.
  onTestFinished(() => handleChangeWebchartTheme(false, true))
  const chart = useChartStore()
  useSavedCharts({ clearDataLoadNew: vi.fn(), changeStock: vi.fn() })
  useVarietyStore().stock = { symbolId: 'S' }
  const blueTheme = { ...webchart_kLine_theme_options(1)!, type: '' as const, riseSolidColor: '#0000ff' }
  const panelInfo = { ...defaultSettings(), _themeOption: blueTheme }
  // Earlier tests have left a chart in the store, and this record must be newer than that one to
  // replace it.
  const updateTime = nextUpdateTime(...chart.panelList)
  const record = { name: 'A', panelInfo, drawList: [], updateTime, sync: true } as object
  const saved = createVersion(undefined, record as SyncRecord, [settingKey('_themeOption')])
  chart.applyPushedCharts(saved)
  const panel = createSavedPanel(saved)
  chart.setShownVersion(saved)
  applyPanelToPage(panel)
  /** Returns the theme that the user sees, and the one that his other devices get when he draws a line. */
  function drawLine() {
    _drawObjArray.push(createObject(T.HORIZONTAL_LINE))
    chart.saveNow()
    return [panel._themeOption.type, chart.savedChart?.panelInfo._themeOption?.type]
  }

  // Switches back and forth, because the user's colours must survive being replaced and restored
  // repeatedly.
  for (const isDark of [true, false, true]) handleChangeWebchartTheme(isDark, true)
  expect(chart.unsavedChanges()).toEqual([])
  // The panel shows the dark theme, type 4, while the saved chart keeps the user's own theme,
  // whose type is ''.
  expect(drawLine()).toEqual([4, ''])
  // `replacedTheme` is where the panel remembers the user's theme during dark mode. It is state of
  // this page and mustn't get into a template.
  expect(createTemplate(panel, 'dark').panelInfo?._themeOption).not.toHaveProperty('replacedTheme')

  const { savedChart } = chart
  const line = createObject(T.HORIZONTAL_LINE)
  // Many databases return the fields of a record in another order.
  const reorderedTheme = Object.fromEntries(Object.entries(blueTheme).reverse()) as typeof blueTheme
  const next = {
    ...savedChart!,
    panelInfo: { ...savedChart!.panelInfo, _themeOption: reorderedTheme },
    drawList: [line],
    updateTime: nextUpdateTime(savedChart),
  }
  // Only the line is named as changed. If the reordered theme counted as a different one, the
  // panel would drop the dark theme and show the blue one.
  chart.applyPushedCharts(createVersion(savedChart, next, [line.name]))
  await nextTick()
  expect(drawLine(), 'after a change on another device').toEqual([4, ''])

  changePanel(panel, { _themeOption: webchart_kLine_theme_options(2) })
  expect(drawLine(), 'after the user has chosen a theme').toEqual([2, 2])
  // Undo must bring back both parts: the dark theme on the page and the user's blue theme behind
  // it.
  webchart_history_center.cancel('A')
  expect(drawLine(), 'after undo').toEqual([4, ''])
  expect(chart.savedChart?.panelInfo._themeOption).toEqual(blueTheme)
  // Type 4 is now the user's own choice, so it is saved, unlike the same theme after a switch to
  // dark mode.
  changePanel(panel, { _themeOption: webchart_kLine_theme_options(4) })
  expect(drawLine(), 'after the user has chosen the dark theme').toEqual([4, 4])
})
