/*
 * Checks how a chart saved on another device is merged into the chart on display. Each test builds
 * chart A with indicators and drawings, takes copies with `savedCopy`, edits or drops some of
 * them, and passes them to `applyIncomingObjects`. The results are read from the shared
 * `_drawObjArray` and from `main.child`, so the charts have to be cleared after each test. An
 * object that is missing from the incoming list counts as deleted on the other device.
 */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { selectObject } from '../objects/selection'
import { savedCopy } from '../objects/transientState'
import { _drawObjArray, panelPointsMap } from '../state/engine'
import { webChart_GetObjByName } from '../state/lookups'
import { webChart_registerMsgHandler } from '../state/messages'
import type { DrawObj } from '../state/records'
import { startChartPage } from '../testing/chartPage'
import { clearCharts, makeBars } from '../testing/fixtures'
import { webChart_DrawObjStatus, webChart_msgType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { createIndicator, webChart_NewIndexType } from './addIndicator'
import { webChart_CreatePanelParam } from './boxes'
import { applyIncomingObjects } from './incomingObjects'
import { movePanelBorder } from './layout'

beforeAll(() => {
  startChartPage()
})
afterEach(clearCharts)

const byName = (objects: readonly DrawObj[]) => new Map(objects.map((obj) => [obj.name, obj]))
/**
 * By default there are no synced objects, so the incoming objects are compared without a known
 * earlier state.
 */
const applyObjects = (objects: readonly DrawObj[], syncedObjects: readonly DrawObj[] = []) =>
  applyIncomingObjects('A', byName(objects), byName(syncedObjects))

test('an incoming chart changes only the objects that differ, and keeps the selection and the panel heights', () => {
  const main = webChart_CreatePanelParam('A', { stock: { symbolId: 'S' } })
  panelPointsMap.A = makeBars(200)
  // Reads the time of bar 3, so the bars of chart A must be set before the first call.
  const line = (yPrice: number) => {
    const points = [{ x: 1, y: 2, xIdx: 3, t: panelPointsMap.A[3].t, yPrice }]
    return { ...createNewDrawingObj(T.HORIZONTAL_LINE, main), points }
  }
  webChart_NewIndexType(createIndicator(T.INDEX_SHOCK_RSI), main)
  const [rsi] = _drawObjArray.slice(-1)
  // Gives the sub-panel a height set by hand, which a merge must not reset.
  movePanelBorder(main.child[0], 20)
  const { height } = main.child[0]
  const [kept, moved, deleted, added] = [10, 20, 30, 40].map(line)
  _drawObjArray.push(kept, moved, deleted)
  // `added` exists only in the saved list, and `deleted` only in the local one. The copies are
  // made before the selection below, so the selected state can't come from them.
  const saved = [rsi, kept, moved, added].map(savedCopy)
  // The other device has scrolled, and loaded more bars.
  saved[1].points[0] = { ...saved[1].points[0], x: 99, xIdx: 50 }
  for (const obj of [kept, moved]) selectObject(obj)

  // Index 2 is `moved`, whose price goes from 20 to 25.
  saved[2].points[0].yPrice = 25
  expect(applyObjects(saved)).toBe(true)
  const current = [rsi, kept, moved, deleted, added].map(({ name }) => webChart_GetObjByName(name))
  // Compares identity: `kept` must remain the same record, although its saved copy has another `x`
  // and `xIdx`.
  expect([current[0] === rsi, current[1] === kept, current[3]]).toEqual([true, true, undefined])
  expect(current[2]).toMatchObject({ status: webChart_DrawObjStatus.be_selected, points: [{ yPrice: 25 }] })
  expect([current[4]?.points[0].yPrice, main.child[0].height]).toEqual([40, height])
  expect(applyObjects(saved), 'the same chart again').toBe(false)
  // The incoming objects equal the synced ones, so only this device has changed the line, and the
  // merge must leave it alone.
  kept.lineColor = '#123456'
  expect(
    applyObjects(saved, structuredClone(saved)),
    'an object with a local change, unchanged on the other device',
  ).toBe(false)

  saved[0].strandOption.option[0].value = 5
  expect(applyObjects(saved)).toBe(true)
  // Looked up by name, because the merge may have replaced the record.
  expect(webChart_GetObjByName(rsi.name)?.strandOption.option[0].value).toBe(5)
  expect(main.child.map((panel) => panel.height)).toEqual([height])

  expect(applyObjects(saved.slice(1))).toBe(true)
  expect(main.child, 'the sub-panel is removed with its indicator').toEqual([])
})

test('a sub-panel that another device has restored gets its previous position', () => {
  const main = webChart_CreatePanelParam('A', { stock: { symbolId: 'S' } })
  panelPointsMap.A = makeBars(200)
  for (const type of [T.INDEX_SHOCK_RSI, T.INDEX_SHOCK_ATR]) webChart_NewIndexType(createIndicator(type), main)
  const savedObjects = _drawObjArray.map(savedCopy)
  const panels = main.child.map(({ name }) => name)
  const order = () => [main.child.map(({ name }) => name), _drawObjArray.map(({ draw_where }) => draw_where)]
  // Leaves out the first indicator, so its sub-panel goes and the second one remains.
  applyObjects(savedObjects.slice(1))
  expect(order()).toEqual([[panels[1]], [panels[1]]])
  // The restored indicator must come first again, not last, both among the sub-panels and among
  // the objects.
  applyObjects(savedObjects)
  expect(order()).toEqual([panels, panels])
})

test('a selected drawing stays selected when another device deletes an indicator', () => {
  const main = webChart_CreatePanelParam('A', { stock: { symbolId: 'S' } })
  panelPointsMap.A = makeBars(200)
  webChart_NewIndexType(createIndicator(T.INDEX_SHOCK_RSI), main)
  const points = [{ x: 1, y: 2, xIdx: 3, t: panelPointsMap.A[3].t, yPrice: 10 }]
  const line = { ...createNewDrawingObj(T.HORIZONTAL_LINE, main), points }
  _drawObjArray.push(line)
  selectObject(line)
  const messages: number[] = []
  // Registered after the selection, so the list holds only messages that the merge causes.
  webChart_registerMsgHandler('test', (type) => void messages.push(type))
  applyObjects([savedCopy(line)])
  expect(webChart_GetObjByName(line.name)?.status).toBe(webChart_DrawObjStatus.be_selected)
  const { TOUCH_DRAW_OBJ, TOOL_DRAW_OBJ_SELECTED } = webChart_msgType
  // Only the last two messages count. A later message could close the edit bar again.
  expect(messages.slice(-2), 'the edit bar is open').toEqual([TOUCH_DRAW_OBJ, TOOL_DRAW_OBJ_SELECTED])
})
