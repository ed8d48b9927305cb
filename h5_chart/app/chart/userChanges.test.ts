/**
 * Tests which changes by the user are detected, so that they are saved and sent to the user's other devices. They are
 * detected by comparing states of the chart. A change that is detected by mistake undoes changes of another device, and
 * one that isn't detected is lost.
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
  endPreview,
  engine,
  HISTORY_EVENTS,
  loadLazyModules,
  panelPointsMap,
  performAndRecord,
  previewFields,
  webChart_ToolType as T,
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
import { startDragAt, tapAt } from '../../webchart/testing/touches'
import { fullScreenMode, webChart_KLineType } from '../../webchart/vocabulary/enumerations'
import { applyDrawObjectProperty } from '../drawing/drawingChange'
import { eventBus } from '../eventBus'
import { useObjectEdit } from '../screens/useObjectEdit'
import { setPreference } from '../settings/preferences'
import { useChartStore } from '../stores/chart'
import { usePriceFeed } from '../stores/priceFeed'
import { useVarietyStore } from '../stores/variety'
import { applyTemplate, createTemplate } from '../templates/chartTemplate'
import { changeKLineStyle } from './kLineStyle'
import { useSymbolChange } from './symbolChange'

/**
 * beforeEach replaces the panel and the objects before each test. The tables of actions below
 * therefore hold functions, which read these variables only when a test runs them.
 */
let panel: _PanelParam
const objects: Record<'line' | 'note' | 'position' | 'average' | 'rsi' | 'atr' | 'subPanelLine', DrawObj> =
  Object.create(null)
/**
 * The settings sheet is opened outside a component here, so this scope owns the effects that it
 * creates.
 */
const scope = effectScope()
const onChange = vi.fn()
/**
 * Collects the types of undo steps across the tests and is deliberately not reset, because the
 * last test compares it with the complete list.
 */
const stepTypes = new Set<string>()

beforeAll(async () => {
  startChartPage()
  engine._chartFullScreen = fullScreenMode.VERTICAL
  await loadLazyModules()
})
// Builds a chart with three indicators and four drawings. The handler that calls `onChange` is
// registered last, so that messages caused by this setup don't count as changes of a test.
beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  setActivePinia(createPinia())
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  webChart_CreateKLineDrawObj(panel)
  panelPointsMap.main = makeBars(300)
  webChart_refresh_now(panel)
  Object.assign(useChartStore().panelData, { panelName: 'main', init: true, dataCount: 300 })
  useVarietyStore().stock = { symbolId: 'S' }
  // Finishes a change of the symbol without a request: the terms are applied as undefined.
  vi.spyOn(useVarietyStore(), 'getVarietyData').mockImplementation(async () => {
    useVarietyStore().applyTerms(undefined)
  })
  // The handler is a new function for each test and no reference to it is kept, so afterEach
  // removes it by the name of the event alone.
  eventBus.on('changeAdjustment', symbolChanges().changeAdjustment)
  for (const [name, type] of [
    ['average', T.INDEX_TREND_MA],
    ['rsi', T.INDEX_SHOCK_RSI],
    ['atr', T.INDEX_SHOCK_ATR],
  ] as const) {
    objects[name] = createIndicator(type)
    webChart_NewIndexType(objects[name], panel)
  }
  objects.line = addDrawing(T.HORIZONTAL_LINE, 120)
  objects.note = addDrawing(T.TEXT, 170)
  objects.position = addDrawing(T.LONG_POSITION, 210)
  // Has to come after the loop that adds the indicators, because the tap is placed 20 below the
  // top of the first sub-panel.
  objects.subPanelLine = addDrawing(T.HORIZONTAL_LINE, panel.child[0].y + 20)
  // The setup has recorded steps of its own. Without this, a test could undo a part of the setup
  // instead of the change that it makes.
  webchart_history_center.cleanAll()
  await nextTask()
  webChart_registerMsgHandler('test', (type) => type === webChart_msgType.TOOL_DRAW_CUD && onChange())
})
// The types of the steps have to be read before `cleanAll` empties the history. A test that
// recorded nothing for the main panel adds no types.
afterEach(() => {
  for (const { type } of webchart_history_center.data.main?.h ?? []) stepTypes.add(type)
  webChart_registerMsgHandler('test')
  eventBus.off('changeAdjustment')
  // Cancels the store's timers. During the next test, they would make the stores of this test the current ones again.
  usePriceFeed().discardPrice()
  webchart_history_center.cleanAll()
  clearCharts()
  vi.restoreAllMocks()
})

/**
 * Resolves in a later task, after the pending promise callbacks, which include the updates that
 * Vue has queued.
 */
const nextTask = () => new Promise((done) => setTimeout(done))
/**
 * Is null unless a text is being edited, which is why `addDrawing` can call `blur` for tools of
 * every kind.
 */
const textField = () => document.querySelector<HTMLTextAreaElement>('.edit-div-layer')

/**
 * Draws as a user does: selects the tool, taps once, and closes the text field if the tool has
 * opened one. Relies on the engine adding the new drawing at the end of the array.
 */
function addDrawing(type: number, y: number): DrawObj {
  webChart_SetCurrentToolType(type)
  tapAt(150, y)
  textField()?.blur()
  return _drawObjArray[_drawObjArray.length - 1]
}

/** Drags a drawing by its line, to each of the vertical distances. */
function drag({ points: [{ y }] }: DrawObj, ...distances: readonly number[]): void {
  // All distances count from the height at which the drag starts, not from the previous move. From
  // 120, the distances 20 and 40 lead to 140 and 160, while 40 and 0 lead to 160 and back to 120.
  const finger = startDragAt(60, y)
  for (const dy of distances) finger.moveTo(60, y + dy)
  finger.lift()
}

/**
 * An empty text sends no input event, so the field is only opened and closed. The field must exist
 * as soon as the message has been sent, because it is looked up without waiting.
 */
function typeText(text: string): void {
  webChart_sendMsg(webChart_msgType.DISPLAY_TEXT_INPUT, objects.note)
  const editor = textField()!
  if (text) {
    editor.value = text
    editor.dispatchEvent(new Event('input'))
  }
  editor.blur()
}

/** Changes settings as the settings sheet of an object does. */
function edit(obj: DrawObj, change: (settings: DrawObj) => void, end: 'save' | 'cancel'): void {
  const sheet = scope.run(() => useObjectEdit<DrawObj>(obj, () => {}))!
  change(sheet.settings)
  sheet[end]()
}

/**
 * Each call returns a new instance whose loaders are mocks, so a change of the symbol, or of the
 * price adjustment, loads no bars.
 */
const symbolChanges = () => useSymbolChange({ loadBarsAt: vi.fn(), clearDataLoadNew: vi.fn() }, vi.fn())
/**
 * Is its own inverse: undo and redo can call the same function, and the step needs no record of
 * the old value.
 */
const toggle = (name: string) => Object.assign(panel, { [name]: !Reflect.get(panel, name) })

/** Adds an undo step of a type that only hosts record, and performs the step by a redo. */
function addHostStep<Kind extends HistoryKind>(
  type: Kind,
  changes: HistoryChanges[Kind],
  name?: string,
  belong = 'main',
) {
  // Recording a step doesn't perform it. Moving the position back by one puts the new step ahead
  // of it, so that `redo` has a step to perform.
  webchart_history_center.set(belong, name, type, changes)
  webchart_history_center.data.main.step -= 1
  webchart_history_center.redo('main')
}

/**
 * Actions that change the saved chart. The names are the titles of the tests and also decide what
 * is expected, so a name must not occur in `localChanges` too. The shared test undoes each action
 * with a single `cancel`, so everything that an action records has to fit into one step.
 */
const changes: Readonly<Record<string, () => unknown>> = {
  'a new drawing': () => addDrawing(T.HORIZONTAL_LINE, 90),
  'a dragged drawing': () => drag(objects.line, 20, 40),
  'a text': () => typeText('Support'),
  'a copy': () => webChart_CopyDrawObj(objects.line),
  'a deleted drawing': () => webChart_DeleteGraph(objects.line),
  'a new colour': () => applyDrawObjectProperty(objects.line, 'lineColor', '#123456ff'),
  'the lock of a drawing': () => applyDrawObjectProperty(objects.line, 'lock', true),
  'a style from a template': () => changeObject(objects.line, { lineWidth: 4, lineColor: '#00ff00' }),
  'the lock of all drawings': () => webChart_SetEditLock('main', true),
  'settings of a drawing': () => edit(objects.position, (settings) => Object.assign(settings, { risk: 50 }), 'save'),
  'settings of an indicator': () =>
    edit(objects.average, (settings) => Object.assign(settings.option[0], { value: '7' }), 'save'),
  'a new indicator': () => webChart_NewIndexType(createIndicator(T.INDEX_SHOCK_CCI), panel),
  'a closed indicator': () => webchart_global_delete_indexObj(objects.average),
  'a closed sub-panel with a drawing': () => webchart_global_delete_indexObj(objects.rsi),
  'the deletion of all drawings': () => webChart_DeleteDrawIndex('main', 1),
  'the deletion of all indicators': () => webChart_DeleteDrawIndex('main', 2),
  'a switch in the chart settings': () => changePanel(panel, { coodGrid_visibility: false }),
  'the volume below the bars': () => changePanel(panel, { volume_visibility: true }),
  'a theme': () => changePanel(panel, { _themeOption: webchart_kLine_theme_options(2) }),
  'a new bar display': () => changeKLineStyle(webChart_KLineType.AREACHART),
  'the footprint': () => changeKLineStyle(webChart_KLineType.VOLUMEFOOT),
  'settings of the footprint': () => {
    changeKLineStyle(webChart_KLineType.VOLUMEFOOT)
    changePanel(panel, { _volume_foot_option: { ...defaultFootprint(), type: 3 } }, false)
  },
  'a template': () => {
    // Applying the chart's own template could leave the panel as it was. Two of its fields are
    // therefore changed, in a copy, and its list of drawings is emptied.
    const template = createTemplate(panel, 'Mine')
    const panelInfo = Object.assign({ ...template.panelInfo }, { coodGrid_visibility: false, rateLevel: 25 })
    applyTemplate({ ...template, drawList: [], panelInfo })
  },
  'a price adjustment': () => setPreference('adjustment', 1),
  'a new period': () => {
    // `from` must be the period with which beforeEach creates the panel, or undo would lead to
    // another state than the one before the change.
    const fn = ({ name }: { name: string }) => useChartStore().setPeriod(name)
    performAndRecord(panel, HISTORY_EVENTS.CHANGE_PERIOD, { from: 'H1', to: 'M5', fn })
  },
  'a new symbol': () => symbolChanges().changeStock({ symbolId: 'gold' }),

  'an option of the panel': () =>
    addHostStep(HISTORY_EVENTS.CHANGE_MAIN_PANEL_OPTION, { key: 'calendar_visibility', fn: toggle }),
  'a hidden type of event markers': () =>
    addHostStep(HISTORY_EVENTS.CHANGE_K_LINE_EVENT_TOGGLE, { item: 1, fn: () => panel.kLineEvent.reverse() }),
  'an indicator that moves to a panel of its own': () =>
    addHostStep(HISTORY_EVENTS.TO_ONLY_WINDOW, undefined, objects.average.name),
  'a change of the footprint by the host': () => {
    // The switch to the footprint is only preparation. Setting the shown version again after it
    // leaves the step of the host as the only difference.
    const diff = { from: { type: 1 }, to: { type: 3 } }
    changeKLineStyle(webChart_KLineType.VOLUMEFOOT)
    webChart_refresh_now(panel)
    useChartStore().setShownVersion()
    addHostStep(HISTORY_EVENTS.CHANGE_FOOT_PRINT, { diff, changeRequestOption: false })
  },
  'a change of several indicators at once': () => {
    // Builds the two states of the step: `from` has the current horizontal lines of the indicator,
    // and `to` has an empty list.
    const { name, strandOption } = objects.rsi
    const [from, to] = [strandOption.horizontals, []].map((horizontals) => ({ horizontals }))
    addHostStep(HISTORY_EVENTS.CHANGE_IN_INDEX_MANAGE, [{ type: HISTORY_EVENTS.CHANGE, name, from, to }])
  },
}

/** Actions that don't change the saved chart. */
const localChanges: Readonly<Record<string, () => unknown>> = {
  'a drawing that is dragged away and back': () => drag(objects.line, 40, 0),
  'a text that was opened but not changed': () => typeText(''),
  'a colour that is chosen again': () => applyDrawObjectProperty(objects.line, 'lineColor', objects.line.lineColor),
  'hidden objects': () => webChart_SetGraphHidden('main', 3),
  'cancelled settings of a drawing': () =>
    edit(objects.position, (settings) => Object.assign(settings, { risk: 50 }), 'cancel'),
  'cancelled settings of the footprint': () => {
    // Shows the default footprint and then the kept value again, which is undefined, so that
    // nothing differs when the preview ends.
    const kept = () => ({ _volume_foot_option: undefined })
    previewFields(panel, { _volume_foot_option: defaultFootprint() }, kept)
    previewFields(panel, kept(), kept)
    endPreview(panel)
  },
  'a setting of the user': () => setPreference('ohlcDisplay', 3),
  'the order of the sub-panels': () => {
    // Reversing twice restores the order, so one function serves undo and redo. The step is
    // recorded under the name of a sub-panel, but `addHostStep` expects it in the history of the
    // main panel.
    const fn = () => panel.child.reverse()
    addHostStep(
      HISTORY_EVENTS.CHANGE_OTHER_WINDOW_INDEX_TYPE_ORDER,
      { sortType: 1, fn },
      undefined,
      panel.child[0].name,
    )
  },
}

/**
 * Clears `onChange` first, so that a check of it after this call concerns only `act`. `names` must
 * be sorted, as the result is sorted before the comparison.
 */
async function expectChanged(act: () => unknown, names: readonly string[], message: string): Promise<void> {
  onChange.mockClear()
  await act()
  webChart_refresh_now(panel)
  await nextTask()
  expect(useChartStore().unsavedChanges().sort(), message).toEqual(names)
}

// Compares the chart with the version set at the start: after the action, after undo, when no
// difference may remain, and after redo, when the same names must return as after the action.
test.each(Object.entries({ ...changes, ...localChanges }))(
  'only changes of the saved chart count as unsaved, also after undo and redo: %s',
  async (name, act) => {
    const chart = useChartStore()
    chart.setShownVersion()
    await act()
    webChart_refresh_now(panel)
    await nextTask()
    const names = chart.unsavedChanges().sort()
    expect(names.length > 0).toBe(name in changes)
    if (name in changes) expect(onChange).toHaveBeenCalled()
    // Some actions record no undo step, so there is nothing to undo.
    if (!webchart_history_center.data.main) return
    await expectChanged(() => webchart_history_center.cancel('main'), [], 'undone')
    // Also applies to local changes with a step, such as the order of the sub-panels: undo sends
    // the message although no saved field differs. Detection therefore can't rely on the message
    // alone.
    expect(onChange).toHaveBeenCalled()
    await expectChanged(() => webchart_history_center.redo('main'), names, 'redone')
  },
)

test('undo restores the footprint and its settings after a change of the bar display, and after a template was applied', () => {
  // Differs from the default in two fields, so that an undo which restores only the default
  // footprint fails the test.
  const tuned = { ...defaultFootprint(), tick: 7, isGradient: false }
  changeKLineStyle(webChart_KLineType.VOLUMEFOOT)
  changePanel(panel, { _volume_foot_option: tuned }, false)
  const perform = (step: 'cancel' | 'redo') => {
    webchart_history_center[step]('main')
    webChart_refresh_now(panel)
    return panel._volume_foot_option
  }
  // The template is created while the footprint is shown, so its bar display has to be replaced by
  // candlesticks.
  const candles = createTemplate(panel, 'Candles')
  Object.assign(candles.panelInfo!, { k_line_type: webChart_KLineType.CANDLESTICKS })
  // The `cancel` at the end of each round restores the footprint, which is the starting point of
  // the next round.
  for (const change of [() => changeKLineStyle(webChart_KLineType.AREACHART), () => applyTemplate(candles)]) {
    change()
    webChart_refresh_now(panel)
    expect(panel._volume_foot_option).toBeUndefined()
    expect(perform('cancel')).toEqual(tuned)
  }
  // The position is now just after the footprint was set up. One `cancel` removes the footprint
  // together with its settings, and one `redo` brings back both, which shows that they share a
  // step.
  expect([perform('cancel'), perform('redo')]).toEqual([undefined, tuned])
})

test('a template replaces the drawings of the current symbol, but not those of other symbols', () => {
  const linesOf = (symbolId: string) =>
    _drawObjArray.filter((obj) => obj.type === T.HORIZONTAL_LINE && obj.symbolId === symbolId)
  // The template contains both horizontal lines of symbol S: the one in the main panel and the one
  // in the sub-panel.
  const template = createTemplate(panel, 'Lines')
  panel.stock = { symbolId: 'other' }
  const ownLine = addDrawing(T.HORIZONTAL_LINE, 150)
  applyTemplate(template)
  const templateLines = linesOf('other')
  // Symbol S keeps only its line in the main panel while the template is applied. Its number of
  // lines goes from 2 to 1, back to 2 on undo, and to 1 again on redo. After the redo, the lines
  // from the template must also have the same names as before.
  const expectApplied = () => {
    expect(linesOf('S').map(({ name }) => name)).toEqual([objects.line.name])
    expect(linesOf('other').map(({ name }) => name)).toEqual(templateLines.map(({ name }) => name))
  }
  expectApplied()
  expect(templateLines.length).toBe(2)
  // The drawings from which the template was made are partly still in the array, so the applied
  // copies need names of their own.
  expect(new Set(_drawObjArray.map(({ name }) => name)).size).toBe(_drawObjArray.length)
  webchart_history_center.cancel('main')
  expect(linesOf('other').map(({ name }) => name)).toEqual([ownLine.name])
  expect(linesOf('S').length).toBe(2)
  webchart_history_center.redo('main')
  expectApplied()
})

test('changes of a chart don’t affect the template that was created from the chart or applied to it', () => {
  const template = createTemplate(panel, 'Mine')
  // A text can't share nested objects with the chart, so a later comparison reveals any change
  // that reaches the template.
  const saved = JSON.stringify(template)
  const changeAll = () => {
    // Searches anew on each call, because applying the template puts other objects into the array.
    const find = (type: number) => _drawObjArray.find((obj) => obj.type === type)!
    drag(find(T.HORIZONTAL_LINE), 20, 40)
    // Saving makes these settings the default for new indicators.
    edit(
      find(T.INDEX_TREND_MA),
      ({ option: [period] }) => Object.assign(period, { value: Number(period.value) + 1 }),
      'save',
    )
    // Hosts change this record directly.
    panel._buyPrice_line.lineColor = '#123456'
  }
  changeAll()
  expect(JSON.stringify(template), 'changes of its source').toBe(saved)
  applyTemplate(template)
  changeAll()
  expect(JSON.stringify(template), 'changes of the chart that it was applied to').toBe(saved)
})

test('a chart is saved when the host reports that it has changed the chart', async () => {
  webChartRecordNewOperation()
  // Polls because the message may arrive after the call has returned. No state of the chart
  // differs here, so the report alone has to be enough.
  await expect.poll(() => onChange).toHaveBeenCalled()
})

// Must stay last, and fails if it runs without the other tests, because afterEach fills
// `stepTypes`. A new type in `HISTORY_EVENTS` needs an action in one of the two tables above.
test('the tests in this file cover all types of undo steps', () => {
  expect([...stepTypes].sort()).toEqual(Object.values(HISTORY_EVENTS).sort())
})
