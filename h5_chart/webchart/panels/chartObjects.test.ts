/** Tests what the page's buttons do to the objects of a chart: copy, hide, lock, save and restore, clear, delete. */
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { webchart_history_center } from '../history/log'
import { webChart_DeleteEraserInDrawObj } from '../input/eraser'
import { convertPanelIdxPrice2PanelXy, createNewDrawingObj } from '../objects/drawObj'
import { drawToolModules, indexModules } from '../objects/kinds'
import '../index/profiles_pvp'
import { webChart_refresh_now } from '../render/frameLoop'
import { _draw_top_left_hocl_text } from '../render/legendValues'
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
import { webChart_addPoints } from './barBatches'
import { webChart_CreatePanelParam } from './boxes'
import { webChart_ClearPointsInPanel } from './clearing'
import { webChart_CopyDrawObj } from './copyDrawing'
import { webChart_DeletePanel } from './deletion'
import { webChart_TopPanel } from './frontBox'
import { webChart_SetEditLock, webChart_SetGraphHidden } from './objectSwitches'
import { webChart_InitDraw } from './restoreObjects'

const hour = 3_600_000
const bars = makeBars(200)
/**
 * Index 0 is the newest bar, so the first slot is that of the newest bar and the others are future
 * hours. Copies of drawings need these slots to move to the right.
 */
const createSlots = (count: number): TimeSlot[] =>
  Array.from({ length: count }, (_, i) => ({ s: bars[0].t + i * hour, e: bars[0].te + i * hour }))

let main: _PanelParam
beforeAll(() => {
  startChartPage()
})
beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  main = webChart_CreatePanelParam('A', { stock: { symbolId: 'S' } })
  // Each test gets its own array, so that adding or removing bars doesn't change `bars` for the
  // next test.
  panelPointsMap.A = [...bars]
  main.x_stand_array = createSlots(10)
  // The first paint measures the width of the price axis, and the second one uses it.
  webChart_refresh_now(main)
  webChart_refresh_now(main)
})
afterEach(clearCharts)

/**
 * Puts an object straight into _drawObjArray, without creating a sub-panel. Its points are defined
 * by bar index, time and price. Their x and y stay 0 until convertPanelIdxPrice2PanelXy computes
 * them.
 */
function addObject(type: number, panel = main, barIndexes = [3, 6]): DrawObj {
  const obj = createNewDrawingObj(type, panel)
  obj.points = barIndexes.map((index) => ({ x: 0, y: 0, t: bars[index].t, xIdx: index, yPrice: '100', ing: 1 }))
  _drawObjArray.push(obj)
  return obj
}

test('the copy of a drawing lies two slots further right and 50 px lower, and is selected instead of the original', () => {
  const line = addObject(T.SLASH)
  const copy = webChart_CopyDrawObj(line)
  // Copying computes the pixel positions of the copy only. Without this call, the original would
  // still have x and y 0, and the distances below would be meaningless.
  convertPanelIdxPrice2PanelXy(line, main)
  // The x distance is compared in tenths of a px: 148 means 14.8 px, which is two slots of 7.4 px.
  // Bar indexes fall towards the right, so the points move from bars 3 and 6 to bars 1 and 4.
  expect(
    copy.points.map(({ x, y, t }, i) => [Math.round(10 * (x - line.points[i].x)), Math.round(y - line.points[i].y), t]),
  ).toEqual([
    [148, 50, bars[1].t],
    [148, 50, bars[4].t],
  ])
  expect([line.status, copy.status]).toEqual([webChart_DrawObjStatus.normal, webChart_DrawObjStatus.be_selected])
  expect(new Set(_drawObjArray.map(({ name }) => name)).size).toBe(2)

  const note = addObject(T.ANCHORED_NOTE)
  // A note that is fixed to the screen moves by px in `absolutePoints`. Its slot index plays no
  // part in this.
  note.absolutePoints = [{ x: 100, y: 100, xIdx: 77 }]
  expect(webChart_CopyDrawObj(note).absolutePoints).toMatchObject([{ x: 100 + 2 * main.wItem, y: 150 }])
  const plotBottom = main.height - main.x_axis.height
  // 50 px lower would be 30 px below the plot area, so the shift is reversed: 20 px above the
  // bottom becomes 70 px above it.
  note.absolutePoints = [{ x: 100, y: plotBottom - 20 }]
  expect(webChart_CopyDrawObj(note).absolutePoints, 'higher, because it would lie below the plot area').toMatchObject([
    { y: plotBottom - 70 },
  ])
})

test('if the time axis ends at a drawing, the copy of the drawing lies lower, but not further right', () => {
  // Leaves only the slot of the newest bar. The points at bars 0 and 5 would go to indexes -2 and
  // 3. Index 3 exists, but -2 doesn't, and the points move to the right together or not at all,
  // because otherwise the drawing would be distorted.
  main.x_stand_array = createSlots(1)
  const copy = webChart_CopyDrawObj(addObject(T.SLASH, main, [0, 5]))
  expect(copy.points.map(({ t }) => t)).toEqual([bars[0].t, bars[5].t])
})

test('a saved chart is restored with its sub-panels, even if one of its indicators fails', () => {
  const calc = () => {
    throw new Error('broken')
  }
  indexModules.register([T.INDEX_ORV_AR], { calc, draw: () => {} })
  const rsi = createNewDrawingObj(T.INDEX_SHOCK_RSI)
  webChart_NewIndexType(rsi, main, true, false)
  // The stroke lies on the sub-panel of the RSI, so it can only return to its place if that
  // sub-panel is restored too.
  const stroke = addObject(T.FREE_LINE_DRAWING, main.child[0])
  addObject(T.INDEX_ORV_AR)
  // The JSON round trip detaches the saved objects from the live ones, as real storage would. The
  // reversed order makes sure that restoring doesn't depend on the order in which the objects were
  // added.
  const saved: DrawObj[] = JSON.parse(JSON.stringify(webChart_GetAllDrawIndexFromPanel('A').reverse()))
  // This rectangle has no points or settings. It is restored nevertheless, whereas the null entry
  // in the list below adds nothing.
  const damaged = { name: 'damaged', belong: 'A', symbolId: 'S', type: T.RECTANGLE }
  webChart_DeletePanel('A')
  vi.spyOn(console, 'error').mockImplementation(() => {})

  // One day later, 24 newer bars have been added, so the points of the stroke have other bar indexes.
  const restoredPanel = webChart_CreatePanelParam('A', { stock: { symbolId: 'S' }, volume_visibility: true })
  panelPointsMap.A = makeBars(200, bars[0].t + 24 * hour)
  webChart_InitDraw(JSON.parse(JSON.stringify([null, damaged, ...saved])), 'A')
  expect(restoredPanel.child.map(({ name }) => name)).toEqual([rsi.draw_where])
  const restored = webChart_GetAllDrawIndexFromPanel('A')
  // The failing indicator is in the list as well: an error in its calculation costs neither the
  // indicator itself nor the objects after it. The volume indicator isn't added by hand here. The
  // new panel was created with `volume_visibility`.
  expect(restored.map(({ type }) => type).sort()).toEqual(
    [T.RECTANGLE, T.FREE_LINE_DRAWING, T.INDEX_ORV_AR, T.INDEX_SHOCK_RSI, T.INDEX_TURNOVER_VOLUMES_IN_BOTTOM].sort(),
  )
  // The stroke was drawn at bars 3 and 6. With 24 newer bars in front of them, the same times are
  // now at 27 and 30.
  expect(restored.find(({ name }) => name === stroke.name)?.points.map(({ xIdx }) => xIdx)).toEqual([27, 30])
})

test('a saved chart is restored even if it and its indicator have the names of built-in fields of objects', () => {
  const chart = webChart_CreatePanelParam('constructor', { stock: { symbolId: 'S' } })
  webChart_addPoints(chart, [...bars])
  const indicator = createIndicator(T.INDEX_PROFILES_PVP)
  // In an ordinary object, the key `constructor` finds an inherited function, and `__proto__`
  // finds Object.prototype. Results written to that entry would then appear in every object of the
  // page.
  Object.assign(indicator, { name: '__proto__', belong: chart.name, draw_where: chart.name, y_control: chart.name })
  const series = { ...indicator, type: T.KLINE }
  webChart_InitDraw([indicator, series], chart.name)
  _draw_top_left_hocl_text(chart)
  expect(indexDataMap[indicator.name]).toMatchObject({ end: bars.length })
  // An empty object literal has these fields only if something has written them to
  // Object.prototype.
  expect('end' in {} || 'current_holcData' in {}, 'other objects have changed').toBe(false)
  webChart_DeletePanel(chart.name)
  // An ordinary object would still return its prototype for this name, so the check also shows
  // that the map inherits nothing.
  expect(indexDataMap[indicator.name]).toBeUndefined()
})

test("a saved indicator without some settings gets the built-in defaults for them, not the user's latest settings", () => {
  // The settings have to be taken before the next statements replace the shared ones, because the
  // expected result is built from these defaults.
  const { strandOption, ...macd } = createIndicator(T.INDEX_SHOCK_MACD)
  const latestSettings = webChart_IndexOptions[T.INDEX_SHOCK_MACD]
  webChart_IndexOptions[T.INDEX_SHOCK_MACD] = {
    ...latestSettings,
    option: strandOption.option.map((option: object) => ({ ...option, value: '99' })),
  }
  // The settings are shared by the whole module, so the values of 99 would otherwise reach later
  // tests.
  onTestFinished(() => {
    webChart_IndexOptions[T.INDEX_SHOCK_MACD] = latestSettings
  })
  const [fast, slow] = strandOption.option
  // Only the first two options are saved, the first with a changed value, and `styleList` is
  // missing entirely.
  const saved = { ...macd, strandOption: { option: [{ ...fast, value: '7' }, slow], horizontals: [] } }
  webChart_InitDraw([{ ...saved, belong: 'A' }], 'A')
  const restored = webChart_GetAllDrawIndexFromPanel('A').find(({ name }) => name === macd.name)
  const { option, styleList } = strandOption
  // The saved 7 stays, and the options after it have their built-in values instead of 99. The
  // empty `horizontals` also stays empty, because a setting that was saved counts even if it has
  // no entries.
  expect(restored?.strandOption).toEqual({
    ...strandOption,
    option: [{ ...fast, value: '7' }, ...option.slice(1)],
    styleList,
    horizontals: [],
  })
})

test('a restored session profile has its saved time zone, or an empty one if that is invalid', () => {
  // Negative and fractional offsets are valid. All four profiles are restored to the same chart,
  // and each is found again by its own name.
  const zones = [8, -3.5, '', 'x'].map((utc) => {
    const { strandOption, ...profile } = createIndicator(T.INDEX_PROFILES_SVP)
    webChart_InitDraw([{ ...profile, belong: 'A', strandOption: { ...strandOption, utc } }], 'A')
    return webChart_GetObjByName(profile.name)?.strandOption.utc
  })
  expect(zones).toEqual([8, -3.5, '', ''])
})

test('hiding and locking apply to the whole chart', () => {
  webChart_NewIndexType(createNewDrawingObj(T.INDEX_SHOCK_RSI), main, true, false)
  const panels = [main, ...main.child]
  // The line is on the sub-panel, whereas the calls below name only the main panel. They have to
  // reach the sub-panels and the drawings on them.
  const line = addObject(T.SLASH, main.child[0])
  webChart_SetGraphHidden('A', drawHideType.ALL)
  webChart_SetEditLock('A', true)
  expect(panels.map((panel) => [panel.hide_type, panel.draw_edit_lock])).toEqual([
    [4, true],
    [4, true],
  ])
  expect(line.lock).toBe(true)
})

test('adding an indicator makes hidden objects visible again', () => {
  webChart_NewIndexType(createNewDrawingObj(T.INDEX_SHOCK_RSI), main, true, false)
  webChart_SetGraphHidden('A', drawHideType.ALL)
  webChart_NewIndexType(createNewDrawingObj(T.INDEX_TREND_MA), main, true, false)
  // The moving average is drawn on the main panel and adds no sub-panel, so the two entries are
  // the main panel and that of the RSI. Both become visible, not just the one that gets the
  // indicator.
  expect([main, ...main.child].map((panel) => panel.hide_type)).toEqual([0, 0])
})

test('removing the bars of a chart keeps its indicators, deletes their results, and scrolls to the newest bar', () => {
  const rsi = createNewDrawingObj(T.INDEX_SHOCK_RSI)
  webChart_NewIndexType(rsi, main, true, false)
  // Sets a result by hand, so that there is something to delete.
  indexDataMap[rsi.name] = { begin: 0, end: 200 }
  for (const panel of [main, ...main.child]) Object.assign(panel, { xOffset: 500, xOffset_prev: 500 })
  webChart_ClearPointsInPanel('A')
  // -40 is the default offset, at which the chart shows its newest bar. Sub-panels have offsets of
  // their own, which must stay equal to that of the main panel.
  expect([main, ...main.child].map(({ xOffset, xOffset_prev }) => [xOffset, xOffset_prev])).toEqual([
    [-40, -40],
    [-40, -40],
  ])
  expect([_drawObjArray.includes(rsi), rsi.name in indexDataMap, panelPointsMap.A]).toEqual([true, false, []])
})

test('a deleted chart leaves no elements on the page, and frees the memory of its canvases', () => {
  webChart_NewIndexType(createNewDrawingObj(T.INDEX_SHOCK_RSI), main, true, false)
  addObject(T.SLASH, main.child[0])
  const box = parentBoxInfoMap.A.el
  // The canvases are collected before the deletion, as they can't be found through the page
  // afterwards. There are three: the cover of the box, the main panel and the sub-panel.
  const canvases = [...box.querySelectorAll('canvas')]
  webChart_DeletePanel('A')
  // A canvas with width 0 has no pixels to store, even while a variable still refers to it.
  expect(canvases.map(({ width }) => width)).toEqual([0, 0, 0])
  expect([_drawObjArray, webChartPanelArray, Object.keys(parentBoxInfoMap), box.isConnected]).toEqual([
    [],
    [],
    [],
    false,
  ])
})

test('webChart_TopPanel brings a chart in front of the others, however often it is called', () => {
  webChart_CreatePanelParam('B')
  webChart_CreatePanelParam('C')
  const order = () => ['A', 'B', 'C'].map((name) => Number(parentBoxInfoMap[name].el.style.zIndex))
  webChart_TopPanel('A')
  webChart_TopPanel('A')
  // The boxes begin with 1, 2 and 3, so A gets 4. The second call leaves it there, because A is
  // already in front.
  expect(parentBoxInfoMap.A.zIndex).toBe(4)
  parentBoxInfoMap.A.zIndex = 500
  webChart_TopPanel('B')
  // Before the call, C has 3 and A has 500. The boxes are numbered again from 1 in the same order,
  // with B in front: C 1, A 2, B 3.
  expect(order()).toEqual([2, 3, 1])
  expect(document.querySelectorAll('.web-chart-box.active')).toHaveLength(1)
})

test('if the eraser hits several drawings, it deletes only the oldest one, and reports the change', async () => {
  // Never reports a hit, so the deletion below can only result from `isEraserIn`.
  const isMouseIn = vi.fn(() => false)
  drawToolModules.register([T.TEST_THREE_POINTS_TO_LINE], {
    draw: () => {},
    isMouseIn,
    // The position is relative to the panel, which is why the calls below add `main.x` and
    // `main.y`.
    isEraserIn: (x, y) => x === 10 && y === 10,
  })
  const [older, newer] = [addObject(T.TEST_THREE_POINTS_TO_LINE), addObject(T.TEST_THREE_POINTS_TO_LINE)]
  const onMessage = vi.fn()
  webChart_registerMsgHandler('test', onMessage)
  webChart_DeleteEraserInDrawObj(main.x + 50, main.y + 10, main)
  expect(_drawObjArray).toEqual([older, newer])
  webChart_DeleteEraserInDrawObj(main.x + 10, main.y + 10, main)
  expect(_drawObjArray).toEqual([newer])
  // The message may arrive after the eraser call has returned, so the test polls for it.
  await expect.poll(() => onMessage.mock.calls).toContainEqual([webChart_msgType.TOOL_DRAW_CUD, {}])
  webchart_history_center.cleanAll()
})

test('the eraser also removes the additional price axis of an indicator', () => {
  // This module has no `isEraserIn`, so the eraser has to rely on `isMouseIn`, which reports a hit
  // everywhere.
  indexModules.register([T.INDEX_SHOCK_RSI], { draw: () => {}, isMouseIn: () => true })
  const { width } = main.y_axis
  // With `draw_where` set to the main panel, the RSI gets no sub-panel, but a second price axis
  // beside the first. This doubles the width, and erasing the indicator must restore it.
  const rsi = Object.assign(createIndicator(T.INDEX_SHOCK_RSI), { draw_where: 'A' })
  webChart_NewIndexType(rsi, main, true, false)
  indexDataMap[rsi.name] = { begin: 0, end: 200 }
  expect(main.y_axis.width).toBe(2 * width)
  webChart_DeleteEraserInDrawObj(main.x + 10, main.y + 10, main)
  expect([_drawObjArray, main.child, main.y_axis.width]).toEqual([[], [], width])
  webchart_history_center.cleanAll()
})
