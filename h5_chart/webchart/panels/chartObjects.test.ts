/** What the app's buttons do to the objects of a chart: copy, hide, lock, save and restore, clear, delete. */
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { webchart_history_center } from '../history/log'
import { webChart_DeleteEraserInDrawObj } from '../input/eraser'
import { convertPanelIdxPrice2PanelXy, createNewDrawingObj } from '../objects/drawObj'
import { drawToolModules, indexModules } from '../objects/kinds'
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray, indexDataMap, panelPointsMap, parentBoxInfoMap, webChartPanelArray } from '../state/engine'
import { webChart_GetAllDrawIndexFromPanel, webChart_GetObjByName } from '../state/lookups'
import { webChart_registerMsgHandler } from '../state/messages'
import type { _PanelParam, DrawObj, TimeSlot } from '../state/records'
import { startChartPage } from '../testing/chartPage'
import { clearCharts, makeBars } from '../testing/fixtures'
import { drawHideType, webChart_DrawObjStatus, webChart_msgType } from '../vocabulary/enumerations'
import { webChart_IndexOptions } from '../vocabulary/indexOptions'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { createIndicator, webChart_NewIndexType } from './addIndicator'
import { webChart_CreatePanelParam } from './boxes'
import { webChart_ClearPointsInPanel } from './clearing'
import { webChart_CopyDrawObj } from './copyDrawing'
import { webChart_DeletePanel } from './deletion'
import { webChart_TopPanel } from './frontBox'
import { webChart_SetEditLock, webChart_SetGraphHidden } from './objectSwitches'
import { webChart_InitDraw } from './restoreObjects'

const hour = 3_600_000
const bars = makeBars(200)
const future = (count: number): TimeSlot[] =>
  Array.from({ length: count }, (_, i) => ({ s: bars[0].t + i * hour, e: bars[0].te + i * hour }))

let main: _PanelParam
beforeAll(() => {
  startChartPage()
})
beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  main = webChart_CreatePanelParam('A', { stock: { symbolId: 'S' } })
  panelPointsMap.A = [...bars]
  main.x_stand_array = future(10)
  // The first picture finds the width of the price axis, the second one uses it.
  webChart_refresh_now(main)
  webChart_refresh_now(main)
})
afterEach(clearCharts)

function add(type: number, panel = main, ages = [3, 6]): DrawObj {
  const obj = createNewDrawingObj(type, panel)
  obj.points = ages.map((age) => ({ x: 0, y: 0, t: bars[age].t, xIdx: age, yPrice: '100', ing: 1 }))
  _drawObjArray.push(obj)
  return obj
}

test('a copy lies two slots to the right and lower, and is selected in place of the original', () => {
  const line = add(T.SLASH)
  const copy = webChart_CopyDrawObj(line)
  convertPanelIdxPrice2PanelXy(line, main)
  expect(
    copy.points.map(({ x, y, t }, i) => [Math.round(10 * (x - line.points[i].x)), Math.round(y - line.points[i].y), t]),
  ).toEqual([
    [148, 50, bars[1].t],
    [148, 50, bars[4].t],
  ])
  expect([line.status, copy.status]).toEqual([webChart_DrawObjStatus.normal, webChart_DrawObjStatus.be_selected])
  expect(new Set(_drawObjArray.map(({ name }) => name)).size).toBe(2)

  const note = add(T.ANCHORED_NOTE)
  note.absolutePoints = [{ x: 100, y: 100, xIdx: 77 }]
  expect(webChart_CopyDrawObj(note).absolutePoints).toMatchObject([{ x: 100 + 2 * main.wItem, y: 150 }])
  const foot = main.height - main.x_axis.height
  note.absolutePoints = [{ x: 100, y: foot - 20 }]
  expect(webChart_CopyDrawObj(note).absolutePoints, 'in sight').toMatchObject([{ y: foot - 70 }])
})

test('at the end of the time axis a copy goes down only', () => {
  main.x_stand_array = future(1)
  const copy = webChart_CopyDrawObj(add(T.SLASH, main, [0, 5]))
  expect(copy.points.map(({ t }) => t)).toEqual([bars[0].t, bars[5].t])
})

test('a saved chart comes back with its panels, and a broken indicator does not keep the others away', () => {
  const calc = () => {
    throw new Error('broken')
  }
  indexModules.register([T.INDEX_ORV_AR], { calc, draw: () => {} })
  const rsi = createNewDrawingObj(T.INDEX_SHOCK_RSI)
  webChart_NewIndexType(rsi, main, true, false)
  const stroke = add(T.FREE_LINE_DRAWING, main.child[0])
  add(T.INDEX_ORV_AR)
  const saved: DrawObj[] = JSON.parse(JSON.stringify(webChart_GetAllDrawIndexFromPanel('A').reverse()))
  const damaged = { name: 'damaged', belong: 'A', symbolId: 'S', type: T.RECTANGLE }
  webChart_DeletePanel('A')
  vi.spyOn(console, 'error').mockImplementation(() => {})

  // A day later: 24 newer bars stand in front of the stroke's.
  const again = webChart_CreatePanelParam('A', { stock: { symbolId: 'S' }, volume_visibility: true })
  panelPointsMap.A = makeBars(200, bars[0].t + 24 * hour)
  webChart_InitDraw(JSON.parse(JSON.stringify([null, damaged, ...saved])), 'A')
  expect(again.child.map(({ name }) => name)).toEqual([rsi.draw_where])
  const restored = webChart_GetAllDrawIndexFromPanel('A')
  expect(restored.map(({ type }) => type).sort()).toEqual(
    [T.RECTANGLE, T.FREE_LINE_DRAWING, T.INDEX_ORV_AR, T.INDEX_SHOCK_RSI, T.INDEX_TURNOVER_VOLUMES_IN_BOTTOM].sort(),
  )
  expect(restored.find(({ name }) => name === stroke.name)?.points.map(({ xIdx }) => xIdx)).toEqual([27, 30])
})

test('a saved indicator that is older than some of its settings gets their first values, not those saved last', () => {
  const { strandOption, ...macd } = createIndicator(T.INDEX_SHOCK_MACD)
  const savedLast = webChart_IndexOptions[T.INDEX_SHOCK_MACD]
  webChart_IndexOptions[T.INDEX_SHOCK_MACD] = {
    ...savedLast,
    option: strandOption.option.map((option: object) => ({ ...option, value: '99' })),
  }
  onTestFinished(() => {
    webChart_IndexOptions[T.INDEX_SHOCK_MACD] = savedLast
  })
  const [fast, slow] = strandOption.option
  const saved = { ...macd, strandOption: { option: [{ ...fast, value: '7' }, slow], horizontals: [] } }
  webChart_InitDraw([{ ...saved, belong: 'A' }], 'A')
  const restored = webChart_GetAllDrawIndexFromPanel('A').find(({ name }) => name === macd.name)
  const { option, styleList } = strandOption
  expect(restored?.strandOption).toEqual({
    ...strandOption,
    option: [{ ...fast, value: '7' }, ...option.slice(1)],
    styleList,
    horizontals: [],
  })
})

test('the zone that a trader has chosen for the hours of a session is saved, and no zone is one, too', () => {
  const zones = [8, -3.5, '', 'x'].map((utc) => {
    const { strandOption, ...profile } = createIndicator(T.INDEX_PROFILES_SVP)
    webChart_InitDraw([{ ...profile, belong: 'A', strandOption: { ...strandOption, utc } }], 'A')
    return webChart_GetObjByName(profile.name)?.strandOption.utc
  })
  expect(zones).toEqual([8, -3.5, '', ''])
})

test('hiding and locking reach the whole chart, and a new indicator ends the hiding', () => {
  webChart_NewIndexType(createNewDrawingObj(T.INDEX_SHOCK_RSI), main, true, false)
  const panels = [main, ...main.child]
  const line = add(T.SLASH, main.child[0])
  webChart_SetGraphHidden('A', drawHideType.ALL)
  webChart_SetEditLock('A', true)
  expect(panels.map((panel) => [panel.hide_type, panel.draw_edit_lock])).toEqual([
    [4, true],
    [4, true],
  ])
  expect(line.lock).toBe(true)
  webChart_NewIndexType(createNewDrawingObj(T.INDEX_TREND_MA), main, true, false)
  expect(panels.map((panel) => panel.hide_type)).toEqual([0, 0])
})

test('a cleared chart keeps its objects, without results, and shows the newest bars that come', () => {
  const rsi = createNewDrawingObj(T.INDEX_SHOCK_RSI)
  webChart_NewIndexType(rsi, main, true, false)
  indexDataMap[rsi.name] = { begin: 0, end: 200 }
  for (const panel of [main, ...main.child]) Object.assign(panel, { xOffset: 500, xOffset_prev: 500 })
  webChart_ClearPointsInPanel('A')
  expect([main, ...main.child].map(({ xOffset, xOffset_prev }) => [xOffset, xOffset_prev])).toEqual([
    [-40, -40],
    [-40, -40],
  ])
  expect([_drawObjArray.includes(rsi), rsi.name in indexDataMap, panelPointsMap.A]).toEqual([true, false, []])
})

test('a deleted chart leaves nothing on the page, nor in the memory of its canvases', () => {
  webChart_NewIndexType(createNewDrawingObj(T.INDEX_SHOCK_RSI), main, true, false)
  add(T.SLASH, main.child[0])
  const box = parentBoxInfoMap.A.el
  const canvases = [...box.querySelectorAll('canvas')]
  webChart_DeletePanel('A')
  expect(canvases.map(({ width }) => width)).toEqual([0, 0, 0])
  expect([_drawObjArray, webChartPanelArray, Object.keys(parentBoxInfoMap), box.isConnected]).toEqual([
    [],
    [],
    [],
    false,
  ])
})

test('a chart that is brought to the front lies over the others, however often that happens', () => {
  webChart_CreatePanelParam('B')
  webChart_CreatePanelParam('C')
  const order = () => ['A', 'B', 'C'].map((name) => Number(parentBoxInfoMap[name].el.style.zIndex))
  webChart_TopPanel('A')
  webChart_TopPanel('A')
  expect(parentBoxInfoMap.A.zIndex).toBe(4)
  parentBoxInfoMap.A.zIndex = 500
  webChart_TopPanel('B')
  expect(order()).toEqual([2, 3, 1])
  expect(document.querySelectorAll('.web-chart-box.active')).toHaveLength(1)
})

test('the eraser takes the oldest drawing under it, as its tool says, and asks for a save', async () => {
  const isMouseIn = vi.fn(() => false)
  drawToolModules.register([T.TEST_THREE_POINTS_TO_LINE], {
    draw: () => {},
    isMouseIn,
    isEraserIn: (x, y) => x === 10 && y === 10,
  })
  const [older, newer] = [add(T.TEST_THREE_POINTS_TO_LINE), add(T.TEST_THREE_POINTS_TO_LINE)]
  const messages = vi.fn()
  webChart_registerMsgHandler('test', messages)
  webChart_DeleteEraserInDrawObj(main.x + 50, main.y + 10, main)
  expect(_drawObjArray).toEqual([older, newer])
  webChart_DeleteEraserInDrawObj(main.x + 10, main.y + 10, main)
  expect(_drawObjArray).toEqual([newer])
  await expect.poll(() => messages.mock.calls).toContainEqual([webChart_msgType.TOOL_DRAW_CUD, {}])
  webchart_history_center.cleanAll()
})

test('the eraser takes the price axis of an indicator along', () => {
  indexModules.register([T.INDEX_SHOCK_RSI], { draw: () => {}, isMouseIn: () => true })
  const { width } = main.y_axis
  const rsi = Object.assign(createIndicator(T.INDEX_SHOCK_RSI), { draw_where: 'A' })
  webChart_NewIndexType(rsi, main, true, false)
  indexDataMap[rsi.name] = { begin: 0, end: 200 }
  expect(main.y_axis.width).toBe(2 * width)
  webChart_DeleteEraserInDrawObj(main.x + 10, main.y + 10, main)
  expect([_drawObjArray, main.child, main.y_axis.width]).toEqual([[], [], width])
  webchart_history_center.cleanAll()
})
