/*
 * Runs operations on chart A, and compares the chart after undo and redo with its earlier states.
 * The imports of `undoObjects` and `undoPanelOptions` have no names, because they are needed only
 * to register the handlers for the undo log. `addIndicator` and `addLine` create objects together
 * with their undo steps; other steps come from the deletion functions or from direct calls of
 * `set`. Many checks compare names, since undo may put a copy in the place of a record.
 */
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { HISTORY_EVENTS, webchart_history_center } from '../history/log'
import { _webchart_obj_copy, createNewDrawingObj } from '../objects/drawObj'
import { selectObject } from '../objects/selection'
import { _drawObjArray, engine, panelPointsMap, webChartPanelArray } from '../state/engine'
import { webChart_GetObjByName } from '../state/lookups'
import { webChart_registerMsgHandler } from '../state/messages'
import type { _PanelParam, DrawObj } from '../state/records'
import { webchart_kLine_theme_options } from '../state/themes'
import { startChartPage } from '../testing/chartPage'
import { clearCharts, makeBars } from '../testing/fixtures'
import {
  fullScreenMode,
  webChart_DrawObjStatus,
  webChart_KLineType,
  webChart_msgType,
} from '../vocabulary/enumerations'
import { webChart_IndexOptions } from '../vocabulary/indexOptions'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { webChart_NewIndexType } from './addIndicator'
import { webChart_CreatePanelParam } from './boxes'
import { handleChangeWebchartTheme } from './defaultStyle'
import { webChart_DeleteDrawIndex, webChart_DeleteGraph, webChart_DeleteTargetPanel } from './deletion'
import { movePanelBorder, webChart_LayoutPanel } from './layout'
import './undoObjects'
import './undoPanelOptions'

let main: _PanelParam
/**
 * `set` is bound, because it would lose its `this` when it is taken out of the history center.
 */
const { set, undo, redo } = {
  set: webchart_history_center.set.bind(webchart_history_center),
  undo: () => webchart_history_center.cancel('A'),
  redo: () => webchart_history_center.redo('A'),
}

beforeAll(() => {
  startChartPage()
})
beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  main = webChart_CreatePanelParam('A', { stock: { symbolId: 'S' } })
  panelPointsMap.A = makeBars(200)
})
// The tests share the chart name A, so a later test could undo steps that were left in the log.
afterEach(() => {
  clearCharts()
  webchart_history_center.cleanAll()
})

function addIndicator(type: number): DrawObj {
  const obj = createNewDrawingObj(type, main)
  // Copies the options, because `webChart_IndexOptions` is shared by all indicators of a type, and
  // a test below changes them.
  obj.strandOption = _webchart_obj_copy(webChart_IndexOptions[type], true)
  webChart_NewIndexType(obj, main)
  return obj
}

function addLine(panel = main): DrawObj {
  const obj = createNewDrawingObj(T.SLASH, panel)
  obj.points = makeBars(2).map(({ t }) => ({ x: 0, y: 0, t, yPrice: '100' }))
  _drawObjArray.push(obj)
  // Undo of `ADD_TOOL` stores the line's current record before it deletes the line, so redo brings
  // back later changes, too, and not only the state logged here.
  set(panel.name, obj.name, HISTORY_EVENTS.ADD_TOOL, { drawObj: obj, panelParam: panel })
  return obj
}

const names = (objects: readonly { name: string }[]) => objects.map(({ name }) => name)

test('undo and redo restore each state of a drawing that was added, moved and deleted', () => {
  const line = addLine()
  const moved = [{ ...line.points[0], yPrice: '105' }]
  // The log gets a copy of the old points, and the line gets a copy of the new ones below, so that
  // the line shares no points with the log.
  set('A', line.name, HISTORY_EVENTS.CHANGE, {
    from: { points: _webchart_obj_copy(line.points, true) },
    to: { points: moved },
  })
  line.points = _webchart_obj_copy(moved, true)
  webChart_DeleteGraph(line)

  const prices = () => webChart_GetObjByName(line.name)?.points.map(({ yPrice }) => yPrice)
  // From the newest state to the oldest: deleted, moved with one point at 105, added with two
  // points at 100, and not yet added. Redo passes through them in the opposite order.
  const states = [undefined, ['105'], ['100', '100'], undefined]
  const statesAfter = (action: () => void) => {
    const allStates = [prices()]
    for (let i = 0; i < 3; i++) {
      action()
      allStates.push(prices())
    }
    return allStates
  }
  expect(statesAfter(undo)).toEqual(states)
  expect(statesAfter(redo)).toEqual([...states].reverse())
  // Restores the deleted line once more. `restoreRemovedObject` selects a restored drawing, so its
  // point has `ing` 1.
  undo()
  const selected = { status: webChart_DrawObjStatus.be_selected, points: [{ ing: 1 }] }
  expect(webChart_GetObjByName(line.name)).toMatchObject(selected)
})

test('undoing a change clears the selection, and hides the handles of the drawing', () => {
  const line = addLine()
  set('A', line.name, HISTORY_EVENTS.CHANGE, { from: { lineWidth: 1 }, to: { lineWidth: 3 } })
  selectObject(line)
  undo()
  expect(line).toMatchObject({ lineWidth: 1, status: webChart_DrawObjStatus.normal, points: [{ ing: 0 }, { ing: 0 }] })
})

test('undo restores a closed sub-panel in its previous position, with everything that was on it', () => {
  const rsi = addIndicator(T.INDEX_SHOCK_RSI)
  const atr = addIndicator(T.INDEX_SHOCK_ATR)
  const [upper, lower] = main.child
  // A second indicator in the same panel.
  const second = createNewDrawingObj(T.INDEX_SHOCK_CCI, main)
  // Names the upper panel before the indicator is added, so that it joins the RSI there instead of
  // getting a sub-panel of its own.
  Object.assign(second, { draw_where: upper.name, y_control: upper.name })
  webChart_NewIndexType(second, main)
  const line = addLine(upper)

  webChart_DeleteTargetPanel(upper, true)
  expect([names(_drawObjArray), names(main.child)]).toEqual([[atr.name], [lower.name]])
  undo()
  expect(names(main.child)).toEqual([upper.name, lower.name])
  // `filter(Boolean)` leaves out the line, which has no `draw_where`. The three indicators remain,
  // two of them on the upper panel.
  const panelNames = _drawObjArray.map(({ draw_where }) => draw_where).filter(Boolean)
  expect(panelNames, 'saved charts create their panels in this order').toEqual([upper.name, upper.name, lower.name])
  expect(names(_drawObjArray).sort()).toEqual(names([rsi, atr, second, line]).sort())
  redo()
  expect([names(_drawObjArray), names(webChartPanelArray)]).toEqual([[atr.name], ['A', lower.name]])
})

test('in full screen, undo restores panels with the heights and the price scales that the user has set', () => {
  const { style } = engine._parentDiv!
  onTestFinished(() => {
    engine._chartFullScreen = fullScreenMode.NONE
    style.height = ''
  })
  engine._chartFullScreen = fullScreenMode.VERTICAL
  style.height = '640px'
  for (const type of [T.INDEX_SHOCK_RSI, T.INDEX_SHOCK_ATR]) addIndicator(type)
  // The different shifts give the panels three different heights, and the reversed order differs
  // from the order of creation. Heights or positions that undo mixes up would therefore show.
  movePanelBorder(main.child[0], 60)
  movePanelBorder(main.child[1], 30)
  main.child.reverse()
  webChart_LayoutPanel(main, true)
  const [scaledPanel] = main.child
  scaledPanel._y_scale_ratio = 2
  scaledPanel.y_axis.fixed = false
  const scales = () => main.child.map(({ _y_scale_ratio, y_axis }) => [_y_scale_ratio, y_axis.fixed])
  const heights = () => [main, ...main.child].map(({ name, height }) => [name, Math.round(height)])
  const [initialHeights, initialScales] = [heights(), scales()]
  expect(new Set(initialHeights.map(([, height]) => height)).size).toBe(3)
  webChart_DeleteTargetPanel(main.child[0], true)
  undo()
  expect([heights(), scales()]).toEqual([initialHeights, initialScales])
  // Code 2 deletes the indicators, so both sub-panels close and the main panel takes the whole
  // height of 640.
  webChart_DeleteDrawIndex('A', 2)
  expect(heights()).toEqual([['A', 640]])
  undo()
  expect([heights(), scales()]).toEqual([initialHeights, initialScales])
  // A third sub-panel changes the heights of the others. Undo must give back the old heights, and
  // redo must arrive at the same new ones.
  addIndicator(T.INDEX_SHOCK_CCI)
  const newHeights = heights()
  undo()
  expect(heights()).toEqual(initialHeights)
  redo()
  expect(heights()).toEqual(newHeights)
})

// Each row has a word for the title, the code of what to delete, the keys of the remaining
// objects, and the number of remaining sub-panels. With code 2, the sub-panel of the RSI closes
// and takes `lineBelow` with it. The volumes stay in all three rows.
test.each([
  ['drawings', 1, ['average', 'rsi', 'volumes'], 1],
  ['indicators, with the drawings on their sub-panels', 2, ['volumes', 'line'], 0],
  ['objects', 3, ['volumes'], 0],
])('undo restores all deleted %s, and redo deletes them again', (_what, type, remaining, remainingPanels) => {
  const volumes = createNewDrawingObj(T.INDEX_TURNOVER_VOLUMES_IN_BOTTOM, main)
  const objects: Record<string, DrawObj> = {
    average: addIndicator(T.INDEX_TREND_MA),
    rsi: addIndicator(T.INDEX_SHOCK_RSI),
    volumes,
  }
  webChart_NewIndexType(volumes, main, true, false)
  objects.line = addLine()
  objects.lineBelow = addLine(main.child[0])
  const initialNames = names(_drawObjArray).sort()
  // `lineBelow` is deleted in all three rows, so each deletion has to end a selection.
  selectObject(objects.lineBelow)
  const onMessage = vi.fn()
  webChart_registerMsgHandler('test', onMessage)

  const { record } = webChart_DeleteDrawIndex('A', type)
  expect(onMessage, 'closes the edit bar of the selected line').toHaveBeenCalledWith(
    webChart_msgType.CLICK_BLANK_SPACE,
    '1',
  )
  const expected = names(remaining.map((key) => objects[key])).sort()
  expect([names(_drawObjArray).sort(), main.child.length]).toEqual([expected, remainingPanels])
  // The average is on the main panel, so there is no sub-panel whose price scale
  // `restoreAllRemoved` would have to restore. In the row for drawings it isn't removed at all,
  // and `?.` gives undefined as well.
  expect(record.removed.find(({ drawObj }) => drawObj.name === objects.average.name)?.panelConfig).toBeUndefined()
  undo()
  expect([names(_drawObjArray).sort(), main.child.length]).toEqual([initialNames, 1])
  redo()
  expect(names(_drawObjArray).sort()).toEqual(expected)
})

// With code 3, the sub-panel of the RSI closes, so `goldBelow` disappears with it although it
// belongs to another symbol. With code 1, the sub-panel stays, and so does this line.
test.each([
  ['drawings', 1, ['rsi', 'gold', 'goldBelow']],
  ['objects', 3, ['gold']],
])(
  'deleting all %s of a symbol keeps the drawings of other symbols on the remaining panels, also when it is redone',
  (_what, type, remaining) => {
    const rsi = addIndicator(T.INDEX_SHOCK_RSI)
    const [subPanel] = main.child
    const objects: Record<string, DrawObj> = { rsi, line: addLine(), lineBelow: addLine(subPanel) }
    objects.gold = Object.assign(addLine(), { symbolId: 'gold' })
    objects.goldBelow = Object.assign(addLine(subPanel), { symbolId: 'gold' })
    const onChart = () => Object.keys(objects).filter((key) => webChart_GetObjByName(objects[key].name))

    webChart_DeleteDrawIndex('A', type, false, true, true, 'S')
    expect(onChart()).toEqual(remaining)
    undo()
    expect(onChart()).toEqual(Object.keys(objects))
    redo()
    expect(onChart()).toEqual(remaining)
  },
)

test('undo restores the previous settings of an indicator', () => {
  const adx = addIndicator(T.INDEX_TREND_ADX)
  const previousOption = _webchart_obj_copy(adx.strandOption.option, true)
  const newOption = [{ ...previousOption[0], value: '99' }]
  adx.strandOption.option = newOption
  // The change names the field `option`, but undo and redo write it to the indicator's
  // `strandOption`.
  set('A', adx.name, HISTORY_EVENTS.CHANGE, { from: { option: previousOption }, to: { option: newOption } })
  undo()
  expect(adx.strandOption.option).toEqual(previousOption)
  redo()
  expect(adx.strandOption.option).toEqual(newOption)
  expect(adx.strandOption.option, 'a copy, because editing may continue').not.toBe(newOption)
})

test('undoing a template restores the style and the objects that it has replaced', () => {
  const average = addIndicator(T.INDEX_TREND_MA)
  const { removed } = webChart_DeleteDrawIndex('A', 3, false, true, false).record
  const previousTheme = main._themeOption
  const apply = vi.fn()
  const rsi = createNewDrawingObj(T.INDEX_SHOCK_RSI)
  // Logs the step of a template by hand. Undo needs the removed objects, the names of those that
  // the template adds, and the old style in `from`. `to` is empty, because redo calls `fn` with
  // `fnData` and `false` instead.
  set('A', undefined, HISTORY_EVENTS.USE_CHART_TEMP, {
    removeAllRecord: { removed },
    templateObjects: [rsi.name],
    fn: apply,
    fnData: ['template', 1],
    panelOptionDiff: { from: { _themeOption: previousTheme, k_line_type: webChart_KLineType.CANDLESTICKS }, to: {} },
  })
  Object.assign(main, {
    k_line_type: webChart_KLineType.AREACHART,
    _themeOption: { ...previousTheme, lineColor: 'red' },
  })
  // With these arguments, the indicator gets no undo step of its own, so the single undo below
  // reaches the step of the template.
  webChart_NewIndexType(rsi, main, true, false)
  // This line isn't in `templateObjects`, so undo leaves it on the chart. It comes first in the
  // result, because the average is added again after it.
  const otherDeviceLine = createNewDrawingObj(T.HORIZONTAL_LINE, main)
  _drawObjArray.push(otherDeviceLine)

  undo()
  expect(names(_drawObjArray)).toEqual([otherDeviceLine.name, average.name])
  expect(main).toMatchObject({ k_line_type: webChart_KLineType.CANDLESTICKS, _themeOption: previousTheme, child: [] })
  redo()
  expect(apply).toHaveBeenCalledExactlyOnceWith('template', 1, false)
})

test('undo adapts a restored light theme to dark mode, but not a custom theme', () => {
  onTestFinished(() => handleChangeWebchartTheme(false, true))
  const light = main._themeOption
  const customTheme = { ...light, type: '', lineColor: '#ff0000' }
  set('A', undefined, HISTORY_EVENTS.CHANGE_THEME_SETTING, {
    from: { _themeOption: light },
    to: { _themeOption: customTheme },
  })
  const greenBlack = webchart_kLine_theme_options(2)
  set('A', undefined, HISTORY_EVENTS.CHANGE_THEME_SETTING, {
    from: { _themeOption: customTheme },
    to: { _themeOption: greenBlack },
  })
  // The page turns dark after both steps have been logged. The custom theme has an empty type and
  // stays as it is, while the logged light theme becomes theme 4.
  handleChangeWebchartTheme(true, true)
  undo()
  expect(main._themeOption).toEqual(customTheme)
  undo()
  expect(main._themeOption).toEqual(webchart_kLine_theme_options(4))
})

test("undoing a deletion doesn't duplicate a drawing that another device has already restored", () => {
  const line = addLine()
  webChart_DeleteGraph(line)
  // Adds a second record with the same name. `restoreWithoutDuplicate` removes it before it
  // restores the logged one, so one line remains.
  _drawObjArray.push(_webchart_obj_copy(line, true))
  undo()
  expect(names(_drawObjArray).filter((name) => name === line.name)).toHaveLength(1)
})
