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
const { set, cancel, redo } = {
  set: webchart_history_center.set.bind(webchart_history_center),
  cancel: () => webchart_history_center.cancel('A'),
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
afterEach(() => {
  clearCharts()
  webchart_history_center.cleanAll()
})

function addIndicator(type: number): DrawObj {
  const obj = createNewDrawingObj(type, main)
  obj.strandOption = _webchart_obj_copy(webChart_IndexOptions[type], true)
  webChart_NewIndexType(obj, main)
  return obj
}

function addLine(panel = main): DrawObj {
  const obj = createNewDrawingObj(T.SLASH, panel)
  obj.points = makeBars(2).map(({ t }) => ({ x: 0, y: 0, t, yPrice: '100' }))
  _drawObjArray.push(obj)
  set(panel.name, obj.name, HISTORY_EVENTS.ADD_TOOL, { drawObj: obj, panelParam: panel })
  return obj
}

const names = (objects: readonly { name: string }[]) => objects.map(({ name }) => name)

test('a drawing that was added, moved and deleted goes back and forth through the same states', () => {
  const line = addLine()
  const moved = [{ ...line.points[0], yPrice: '105' }]
  set('A', line.name, HISTORY_EVENTS.CHANGE, {
    from: { points: _webchart_obj_copy(line.points, true) },
    to: { points: moved },
  })
  line.points = _webchart_obj_copy(moved, true)
  webChart_DeleteGraph(line)

  const prices = () => webChart_GetObjByName(line.name)?.points.map(({ yPrice }) => yPrice)
  const states = [undefined, ['105'], ['100', '100'], undefined]
  const seen = (go: () => void) => {
    const all = [prices()]
    for (let i = 0; i < 3; i++) {
      go()
      all.push(prices())
    }
    return all
  }
  expect(seen(cancel)).toEqual(states)
  expect(seen(redo)).toEqual([...states].reverse())
  cancel()
  const selected = { status: webChart_DrawObjStatus.be_selected, points: [{ ing: 1 }] }
  expect(webChart_GetObjByName(line.name)).toMatchObject(selected)
})

test('a selected drawing is let go with the step that is undone, and shows no handles', () => {
  const line = addLine()
  set('A', line.name, HISTORY_EVENTS.CHANGE, { from: { lineWidth: 1 }, to: { lineWidth: 3 } })
  selectObject(line)
  cancel()
  expect(line).toMatchObject({ lineWidth: 1, status: webChart_DrawObjStatus.normal, points: [{ ing: 0 }, { ing: 0 }] })
})

test('a closed sub-panel comes back at its place, with everything that was on it', () => {
  const rsi = addIndicator(T.INDEX_SHOCK_RSI)
  const atr = addIndicator(T.INDEX_SHOCK_ATR)
  const [upper, lower] = main.child
  // A second indicator in the same panel.
  const second = createNewDrawingObj(T.INDEX_SHOCK_CCI, main)
  Object.assign(second, { draw_where: upper.name, y_control: upper.name })
  webChart_NewIndexType(second, main)
  const line = addLine(upper)

  webChart_DeleteTargetPanel(upper, true)
  expect([names(_drawObjArray), names(main.child)]).toEqual([[atr.name], [lower.name]])
  cancel()
  expect(names(main.child)).toEqual([upper.name, lower.name])
  const below = _drawObjArray.map(({ draw_where }) => draw_where).filter(Boolean)
  expect(below, 'so a saved chart opens them in this order, too').toEqual([upper.name, upper.name, lower.name])
  expect(names(_drawObjArray).sort()).toEqual(names([rsi, atr, second, line]).sort())
  redo()
  expect([names(_drawObjArray), names(webChartPanelArray)]).toEqual([[atr.name], ['A', lower.name]])
})

test('panels that come back in full screen stand as the user had left them, and so do the others', () => {
  const { style } = engine._parentDiv!
  onTestFinished(() => {
    engine._chartFullScreen = fullScreenMode.NONE
    style.height = ''
  })
  engine._chartFullScreen = fullScreenMode.VERTICAL
  style.height = '640px'
  for (const type of [T.INDEX_SHOCK_RSI, T.INDEX_SHOCK_ATR]) addIndicator(type)
  movePanelBorder(main.child[0], 60)
  movePanelBorder(main.child[1], 30)
  main.child.reverse()
  webChart_LayoutPanel(main, true)
  const [stretched] = main.child
  stretched._y_scale_ratio = 2
  stretched.y_axis.fixed = false
  const scales = () => main.child.map(({ _y_scale_ratio, y_axis }) => [_y_scale_ratio, y_axis.fixed])
  const heights = () => [main, ...main.child].map(({ name, height }) => [name, Math.round(height)])
  const [before, setByHand] = [heights(), scales()]
  expect(new Set(before.map(([, height]) => height)).size).toBe(3)
  webChart_DeleteTargetPanel(main.child[0], true)
  cancel()
  expect([heights(), scales()]).toEqual([before, setByHand])
  webChart_DeleteDrawIndex('A', 2)
  expect(heights()).toEqual([['A', 640]])
  cancel()
  expect([heights(), scales()]).toEqual([before, setByHand])
  addIndicator(T.INDEX_SHOCK_CCI)
  const withThird = heights()
  cancel()
  expect(heights()).toEqual(before)
  redo()
  expect(heights()).toEqual(withThird)
})

test.each([
  ['drawings', 1, ['average', 'rsi', 'volumes'], 1],
  ['indicators, with what was drawn on their panels', 2, ['volumes', 'line'], 0],
  ['everything', 3, ['volumes'], 0],
])('deleting all %s, and back', (_what, type, left, panelsLeft) => {
  const volumes = createNewDrawingObj(T.INDEX_TURNOVER_VOLUMES_IN_BOTTOM, main)
  const objects: Record<string, DrawObj> = {
    average: addIndicator(T.INDEX_TREND_MA),
    rsi: addIndicator(T.INDEX_SHOCK_RSI),
    volumes,
  }
  webChart_NewIndexType(volumes, main, true, false)
  objects.line = addLine()
  objects.lineBelow = addLine(main.child[0])
  const before = names(_drawObjArray).sort()
  selectObject(objects.lineBelow)
  const app = vi.fn()
  webChart_registerMsgHandler('test', app)

  const { record } = webChart_DeleteDrawIndex('A', type)
  expect(app, 'closes the bar of the selected line').toHaveBeenCalledWith(webChart_msgType.CLICK_BLANK_SPACE, '1')
  const expected = names(left.map((key) => objects[key])).sort()
  expect([names(_drawObjArray).sort(), main.child.length]).toEqual([expected, panelsLeft])
  expect(record.removed.find(({ drawObj }) => drawObj.name === objects.average.name)?.panelConfig).toBeUndefined()
  cancel()
  expect([names(_drawObjArray).sort(), main.child.length]).toEqual([before, 1])
  redo()
  expect(names(_drawObjArray).sort()).toEqual(expected)
})

test.each([
  ['drawings', 1, ['rsi', 'gold', 'goldBelow']],
  ['everything', 3, ['gold']],
])(
  'deleting all %s of a symbol leaves those of others that keep their panel, and so does redo',
  (_what, type, left) => {
    const rsi = addIndicator(T.INDEX_SHOCK_RSI)
    const [below] = main.child
    const objects: Record<string, DrawObj> = { rsi, own: addLine(), ownBelow: addLine(below) }
    objects.gold = Object.assign(addLine(), { symbolId: 'gold' })
    objects.goldBelow = Object.assign(addLine(below), { symbolId: 'gold' })
    const onChart = () => Object.keys(objects).filter((key) => webChart_GetObjByName(objects[key].name))

    webChart_DeleteDrawIndex('A', type, false, true, true, 'S')
    expect(onChart()).toEqual(left)
    cancel()
    expect(onChart()).toEqual(Object.keys(objects))
    redo()
    expect(onChart()).toEqual(left)
  },
)

test('the settings of an indicator go back to what they were', () => {
  const adx = addIndicator(T.INDEX_TREND_ADX)
  const before = _webchart_obj_copy(adx.strandOption.option, true)
  const after = [{ ...before[0], value: '99' }]
  adx.strandOption.option = after
  set('A', adx.name, HISTORY_EVENTS.CHANGE, { from: { option: before }, to: { option: after } })
  cancel()
  expect(adx.strandOption.option).toEqual(before)
  redo()
  expect(adx.strandOption.option).toEqual(after)
  expect(adx.strandOption.option, 'a copy: editing goes on').not.toBe(after)
})

test('an undone template gives back the look and the objects that it replaced', () => {
  const average = addIndicator(T.INDEX_TREND_MA)
  const { removed } = webChart_DeleteDrawIndex('A', 3, false, true, false).record
  const themeBefore = main._themeOption
  const apply = vi.fn()
  const rsi = createNewDrawingObj(T.INDEX_SHOCK_RSI)
  set('A', undefined, HISTORY_EVENTS.USE_CHART_TEMP, {
    removeAllRecord: { removed },
    brought: [rsi.name],
    fn: apply,
    fnData: ['template', 1],
    panelOptionDiff: { from: { _themeOption: themeBefore, k_line_type: webChart_KLineType.CANDLESTICKS }, to: {} },
  })
  Object.assign(main, { k_line_type: webChart_KLineType.AREACHART, _themeOption: { ...themeBefore, lineColor: 'red' } })
  webChart_NewIndexType(rsi, main, true, false)
  const fromElsewhere = createNewDrawingObj(T.HORIZONTAL_LINE, main)
  _drawObjArray.push(fromElsewhere)

  cancel()
  expect(names(_drawObjArray)).toEqual([fromElsewhere.name, average.name])
  expect(main).toMatchObject({ k_line_type: webChart_KLineType.CANDLESTICKS, _themeOption: themeBefore, child: [] })
  redo()
  expect(apply).toHaveBeenCalledExactlyOnceWith('template', 1, false)
})

test('a theme that is undone after the page went dark comes back as the dark one, unless it was the trader’s own', () => {
  onTestFinished(() => handleChangeWebchartTheme(false, true))
  const light = main._themeOption
  const own = { ...light, type: '', lineColor: '#ff0000' }
  set('A', undefined, HISTORY_EVENTS.CHANGE_THEME_SETTING, { from: { _themeOption: light }, to: { _themeOption: own } })
  const greenBlack = webchart_kLine_theme_options(2)
  set('A', undefined, HISTORY_EVENTS.CHANGE_THEME_SETTING, {
    from: { _themeOption: own },
    to: { _themeOption: greenBlack },
  })
  handleChangeWebchartTheme(true, true)
  cancel()
  expect(main._themeOption).toEqual(own)
  cancel()
  expect(main._themeOption).toEqual(webchart_kLine_theme_options(4))
})

test('what another device has brought back already is there once after undo', () => {
  const line = addLine()
  webChart_DeleteGraph(line)
  _drawObjArray.push(_webchart_obj_copy(line, true))
  cancel()
  expect(names(_drawObjArray).filter((name) => name === line.name)).toHaveLength(1)
})
