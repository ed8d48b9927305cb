/**
 * What a user has changed is found by comparing how the chart looks: a thing too many takes back what another device has made of
 * it, and one that is missing loses the change. So each kind of change must show, and nothing else.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import {
  _drawObjArray,
  type _PanelParam,
  changeObject,
  changePanel,
  createIndicator,
  type DrawObj,
  defaultFootprint,
  endTrial,
  engine,
  HISTORY_EVENTS,
  loadKinds,
  panelPointsMap,
  performStep,
  webChart_ToolType as T,
  tryOn,
  webChart_CopyDrawObj,
  webChart_CreateKLineDrawObj,
  webChart_CreatePanelParam,
  webChart_DeleteDrawIndex,
  webChart_DeleteGraph,
  webChart_msgType,
  webChart_NewIndexType,
  webChart_refresh_now,
  webChart_registerMsgHandler,
  webChart_SetEditLock,
  webChart_SetGraphHidden,
  webchart_global_delete_indexObj,
  webchart_history_center,
  webchart_kLine_theme_options,
} from '../../webchart/engine'
import { webChartRecordNewOperation } from '../../webchart/history/changeHook'
import type { HistoryChanges, HistoryKind } from '../../webchart/history/entries'
import { webChart_SetCurrentToolType } from '../../webchart/panels/currentTool'
import { webChart_sendMsg } from '../../webchart/state/messages'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts, makeBars } from '../../webchart/testing/fixtures'
import { holdAt, tapAt } from '../../webchart/testing/touches'
import { fullScreenMode, webChart_KLineType } from '../../webchart/vocabulary/enumerations'
import { applyDrawObjectProperty } from '../drawing/drawingChange'
import { eventBus } from '../eventBus'
import { useObjectEdit } from '../screens/useObjectEdit'
import { chooseHabit } from '../settings/preferences'
import { useChartStore } from '../stores/chart'
import { useVarietyStore } from '../stores/variety'
import { applyTemplate, templateOf } from '../templates/chartTemplate'
import { changeKLineStyle } from './kLineStyle'
import { useSymbolChange } from './symbolChange'

let panel: _PanelParam
const objects: Record<'line' | 'note' | 'plan' | 'average' | 'rsi' | 'atr' | 'below', DrawObj> = Object.create(null)
const scope = effectScope()
const save = vi.fn()
const kinds = new Set<string>()

beforeAll(async () => {
  startChartPage()
  engine._chartFullScreen = fullScreenMode.VERTICAL
  await loadKinds()
})
beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  setActivePinia(createPinia())
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  webChart_CreateKLineDrawObj(panel)
  panelPointsMap.main = makeBars(300)
  webChart_refresh_now(panel)
  Object.assign(useChartStore().panelData, { panelName: 'main', init: true, dataCount: 300 })
  useVarietyStore().stock = { symbolId: 'S' }
  vi.spyOn(useVarietyStore(), 'getVarietyData').mockImplementation(async () => {
    useVarietyStore().hearTerms(undefined)
  })
  eventBus.on('changeAdjustment', symbol().changeAdjustment)
  for (const [name, type] of [
    ['average', T.INDEX_TREND_MA],
    ['rsi', T.INDEX_SHOCK_RSI],
    ['atr', T.INDEX_SHOCK_ATR],
  ] as const) {
    objects[name] = createIndicator(type)
    webChart_NewIndexType(objects[name], panel)
  }
  objects.line = draw(T.HORIZONTAL_LINE, 120)
  objects.note = draw(T.TEXT, 170)
  objects.plan = draw(T.LONG_POSITION, 210)
  objects.below = draw(T.HORIZONTAL_LINE, panel.child[0].y + 20)
  webchart_history_center.cleanAll()
  await nextTask()
  webChart_registerMsgHandler('test', (type) => type === webChart_msgType.TOOL_DRAW_CUD && save())
})
afterEach(() => {
  for (const { type } of webchart_history_center.data.main?.h ?? []) kinds.add(type)
  webChart_registerMsgHandler('test')
  eventBus.off('changeAdjustment')
  webchart_history_center.cleanAll()
  clearCharts()
  vi.restoreAllMocks()
})

const nextTask = () => new Promise((done) => setTimeout(done))
const field = () => document.querySelector<HTMLTextAreaElement>('.edit-div-layer')

function draw(type: number, y: number): DrawObj {
  webChart_SetCurrentToolType(type)
  tapAt(150, y)
  field()?.blur()
  return _drawObjArray[_drawObjArray.length - 1]
}

/** Takes a drawing by its line. */
function drag({ points: [{ y }] }: DrawObj, ...way: readonly number[]): void {
  const finger = holdAt(60, y)
  for (const dy of way) finger.moveTo(60, y + dy)
  finger.lift()
}

function write(text: string): void {
  webChart_sendMsg(webChart_msgType.DISPLAY_TEXT_INPUT, objects.note)
  const editor = field()!
  if (text) {
    editor.value = text
    editor.dispatchEvent(new Event('input'))
  }
  editor.blur()
}

/** As a sheet with the object's settings does. */
function edit(obj: DrawObj, change: (settings: DrawObj) => void, end: 'save' | 'cancel'): void {
  const sheet = scope.run(() => useObjectEdit<DrawObj>(obj, () => {}))!
  change(sheet.settings)
  sheet[end]()
}

const symbol = () => useSymbolChange({ goTo: vi.fn(), clearDataLoadNew: vi.fn() }, vi.fn())
const toggle = (name: string) => Object.assign(panel, { [name]: !Reflect.get(panel, name) })

/** Steps that only hosts record, after they have done what redo will do again. */
function byHost<Kind extends HistoryKind>(type: Kind, changes: HistoryChanges[Kind], name?: string, belong = 'main') {
  webchart_history_center.set(belong, name, type, changes)
  webchart_history_center.data.main.step -= 1
  webchart_history_center.redo('main')
}

const changes: Readonly<Record<string, () => unknown>> = {
  'a new drawing': () => draw(T.HORIZONTAL_LINE, 90),
  'a drawing that is dragged': () => drag(objects.line, 20, 40),
  'a text': () => write('Support'),
  'a copy': () => webChart_CopyDrawObj(objects.line),
  'a deleted drawing': () => webChart_DeleteGraph(objects.line),
  'another colour': () => applyDrawObjectProperty(objects.line, 'lineColor', '#123456ff'),
  'a lock': () => applyDrawObjectProperty(objects.line, 'lock', true),
  'a style from a template': () => changeObject(objects.line, { lineWidth: 4, lineColor: '#00ff00' }),
  'all locked': () => webChart_SetEditLock('main', true),
  'settings of a drawing': () => edit(objects.plan, (settings) => Object.assign(settings, { risk: 50 }), 'save'),
  'settings of an indicator': () =>
    edit(objects.average, (settings) => Object.assign(settings.option[0], { value: '7' }), 'save'),
  'a new indicator': () => webChart_NewIndexType(createIndicator(T.INDEX_SHOCK_CCI), panel),
  'an indicator that is closed': () => webchart_global_delete_indexObj(objects.average),
  'a panel that is closed, with what was drawn there': () => webchart_global_delete_indexObj(objects.rsi),
  'all drawings deleted': () => webChart_DeleteDrawIndex('main', 1),
  'all indicators deleted': () => webChart_DeleteDrawIndex('main', 2),
  'a switch': () => changePanel(panel, { coodGrid_visibility: false }),
  'the volumes at the foot': () => changePanel(panel, { volume_visibility: true }),
  'a theme': () => changePanel(panel, { _themeOption: webchart_kLine_theme_options(2) }),
  'another display of the bars': () => changeKLineStyle(webChart_KLineType.AREACHART),
  'the footprint': () => changeKLineStyle(webChart_KLineType.VOLUMEFOOT),
  'settings of the footprint': () => {
    changeKLineStyle(webChart_KLineType.VOLUMEFOOT)
    changePanel(panel, { _volume_foot_option: { ...defaultFootprint(), type: 3 } }, false)
  },
  'a template': () => {
    const template = templateOf(panel, 'Mine')
    const panelInfo = Object.assign({ ...template.panelInfo }, { coodGrid_visibility: false, rateLevel: 25 })
    applyTemplate({ ...template, drawList: [], panelInfo })
  },
  'a price adjustment': () => chooseHabit('adjustment', 1),
  'another period': () => {
    const fn = ({ name }: { name: string }) => useChartStore().setPeriod(name)
    performStep(panel, HISTORY_EVENTS.CHANGE_PERIOD, { from: 'H1', to: 'M5', fn })
  },
  'another symbol': () => symbol().changeStock({ symbolId: 'gold' }),

  'an option of the panel': () =>
    byHost(HISTORY_EVENTS.CHANGE_MAIN_PANEL_OPTION, { key: 'calendar_visibility', fn: toggle }),
  'a kind of event': () =>
    byHost(HISTORY_EVENTS.CHANGE_K_LINE_EVENT_TOGGLE, { item: 1, fn: () => panel.kLineEvent.reverse() }),
  'an indicator that gets a panel': () => byHost(HISTORY_EVENTS.TO_ONLY_WINDOW, undefined, objects.average.name),
  'the footprint of a host': () => {
    const diff = { from: { type: 1 }, to: { type: 3 } }
    changeKLineStyle(webChart_KLineType.VOLUMEFOOT)
    webChart_refresh_now(panel)
    useChartStore().noteOpened()
    byHost(HISTORY_EVENTS.CHANGE_FOOT_PRINT, { diff, changeRequestOption: false })
  },
  'several indicators at once': () => {
    const { name, strandOption } = objects.rsi
    const [from, to] = [strandOption.horizontals, []].map((horizontals) => ({ horizontals }))
    byHost(HISTORY_EVENTS.CHANGE_IN_INDEX_MANAGE, [{ type: HISTORY_EVENTS.CHANGE, name, from, to }])
  },
}

/** Nothing of them is on another device. */
const ownBusiness: Readonly<Record<string, () => unknown>> = {
  'a drawing that is dragged out and back': () => drag(objects.line, 40, 0),
  'a text that was only looked at': () => write(''),
  'the same colour': () => applyDrawObjectProperty(objects.line, 'lineColor', objects.line.lineColor),
  'all hidden': () => webChart_SetGraphHidden('main', 3),
  'settings that were only tried': () =>
    edit(objects.plan, (settings) => Object.assign(settings, { risk: 50 }), 'cancel'),
  'settings of the footprint that were only tried': () => {
    const kept = () => ({ _volume_foot_option: undefined })
    tryOn(panel, { _volume_foot_option: defaultFootprint() }, kept)
    tryOn(panel, kept(), kept)
    endTrial(panel)
  },
  'a habit': () => chooseHabit('ohlcDisplay', 3),
  'the order of the panels below': () => {
    const fn = () => panel.child.reverse()
    byHost(HISTORY_EVENTS.CHANGE_OTHER_WINDOW_INDEX_TYPE_ORDER, { sortType: 1, fn }, undefined, panel.child[0].name)
  },
}

async function expectChanged(act: () => unknown, names: readonly string[], what: string): Promise<void> {
  save.mockClear()
  await act()
  webChart_refresh_now(panel)
  await nextTask()
  expect(useChartStore().unsavedChanges().sort(), what).toEqual(names)
}

test.each(Object.entries({ ...changes, ...ownBusiness }))(
  '%s is a change for other devices, or none, as it is done, undone and done again',
  async (name, act) => {
    const chart = useChartStore()
    chart.noteOpened()
    await act()
    webChart_refresh_now(panel)
    await nextTask()
    const names = chart.unsavedChanges().sort()
    expect(names.length > 0).toBe(name in changes)
    if (name in changes) expect(save).toHaveBeenCalled()
    if (!webchart_history_center.data.main) return
    await expectChanged(() => webchart_history_center.cancel('main'), [], 'undone')
    expect(save).toHaveBeenCalled()
    await expectChanged(() => webchart_history_center.redo('main'), names, 'done again')
  },
)

test('the footprint comes back with its settings when the display that took its place is undone, and so with a template', () => {
  const tuned = { ...defaultFootprint(), tick: 7, isGradient: false }
  changeKLineStyle(webChart_KLineType.VOLUMEFOOT)
  changePanel(panel, { _volume_foot_option: tuned }, false)
  const go = (way: 'cancel' | 'redo') => {
    webchart_history_center[way]('main')
    webChart_refresh_now(panel)
    return panel._volume_foot_option
  }
  const candles = templateOf(panel, 'Candles')
  Object.assign(candles.panelInfo!, { k_line_type: webChart_KLineType.CANDLESTICKS })
  for (const change of [() => changeKLineStyle(webChart_KLineType.AREACHART), () => applyTemplate(candles)]) {
    change()
    webChart_refresh_now(panel)
    expect(panel._volume_foot_option).toBeUndefined()
    expect(go('cancel')).toEqual(tuned)
  }
  expect([go('cancel'), go('redo')]).toEqual([undefined, tuned])
})

test('a template replaces the drawings of the symbol on show, and none of another one', () => {
  const linesOf = (symbolId: string) =>
    _drawObjArray.filter((obj) => obj.type === T.HORIZONTAL_LINE && obj.symbolId === symbolId)
  const template = templateOf(panel, 'Lines')
  panel.stock = { symbolId: 'other' }
  const own = draw(T.HORIZONTAL_LINE, 150)
  applyTemplate(template)
  const brought = linesOf('other')
  const isApplied = () => {
    expect(linesOf('S').map(({ name }) => name)).toEqual([objects.line.name])
    expect(linesOf('other').map(({ name }) => name)).toEqual(brought.map(({ name }) => name))
  }
  isApplied()
  expect(brought.length).toBe(2)
  expect(new Set(_drawObjArray.map(({ name }) => name)).size).toBe(_drawObjArray.length)
  webchart_history_center.cancel('main')
  expect(linesOf('other').map(({ name }) => name)).toEqual([own.name])
  expect(linesOf('S').length).toBe(2)
  webchart_history_center.redo('main')
  isApplied()
})

test('a template stays as it was saved, whatever becomes of the chart that it was made from or laid over', () => {
  const template = templateOf(panel, 'Mine')
  const saved = JSON.stringify(template)
  const changeAll = () => {
    const find = (type: number) => _drawObjArray.find((obj) => obj.type === type)!
    drag(find(T.HORIZONTAL_LINE), 20, 40)
    // What is saved is where the next one begins.
    edit(
      find(T.INDEX_TREND_MA),
      ({ option: [period] }) => Object.assign(period, { value: Number(period.value) + 1 }),
      'save',
    )
    // As hosts do.
    panel._buyPrice_line.lineColor = '#123456'
  }
  changeAll()
  expect(JSON.stringify(template), 'made from it').toBe(saved)
  applyTemplate(template)
  changeAll()
  expect(JSON.stringify(template), 'laid over it').toBe(saved)
})

test('a host tells that it has changed something by itself', async () => {
  webChartRecordNewOperation()
  await expect.poll(() => save).toHaveBeenCalled()
})

test('no kind of step is missing here', () => {
  expect([...kinds].sort()).toEqual(Object.values(HISTORY_EVENTS).sort())
})
