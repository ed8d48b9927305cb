/*
 * Draws with the registered tools by simulated touches and checks that the drawings survive drags,
 * taps, zooms, undo, copying and saving. `drawByTouch` places a drawing, the position helpers scan
 * the panel for a spot that the hit test accepts, and `undoableState` or `anchorsOf` give the
 * values to compare before and after. The helpers share `panel`, which `openChart` replaces, so a
 * chart must be open before any of them runs. Further tests cover the boxes of callouts and price
 * notes, angle lines, and handles under a newer drawing.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { webChart_ChangePanelRateLevel } from '../axes/viewport'
import { webchart_history_center } from '../history/log'
import { createNewDrawingObj } from '../objects/drawObj'
import { findTouchedObject, getMouseInDrawObj, isMouseInSomeObj } from '../objects/hitTest'
import { drawToolModules } from '../objects/kinds'
import { selectObject } from '../objects/selection'
import { isSameObject, savedCopy, undoableState } from '../objects/transientState'
import { keyPointSize } from '../paint/hit'
import { webChart_CreatePanelParam } from '../panels/boxes'
import { webChart_CopyDrawObj } from '../panels/copyDrawing'
import { webChart_SetCurrentToolType } from '../panels/currentTool'
import { BecauseCanvasElementSizeChange } from '../panels/fullScreen'
import { webChart_InitDraw } from '../panels/restoreObjects'
import '../panels/undoObjects'
import { webChart_refresh_now } from '../render/frameLoop'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { _drawObjArray, engine, panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj, Point } from '../state/records'
import { set_webchart_stock_detail_msg } from '../state/stockDetail'
import { startChartPage } from '../testing/chartPage'
import { clearCharts, makeBars } from '../testing/fixtures'
import { startDragAt, tapAt, touchAt } from '../testing/touches'
import { webChart_DrawToolOptions } from '../vocabulary/drawToolOptions'
import { drawHideType, fullScreenMode, magnetType } from '../vocabulary/enumerations'
import { getDrawObjTotalPointNum, isBrushStroke, toolInfoOf } from '../vocabulary/toolFacts'
import { isFixedTool, webChart_ToolType } from '../vocabulary/toolTypes'
import './all'
import { webchart_drawlTools_icon_model } from './icon'
import { removeEditText } from './shared/textEditor'

/** Functions that prepare a tool for the first tap, for example by choosing an icon. */
const preparations: Readonly<Record<number, () => void>> = {
  [webChart_ToolType.ICON]: () => webchart_drawlTools_icon_model.selectIcon(3, 'icons_data_and_chart_shan'),
  [webChart_ToolType.IMAGE]: () => {
    const pixel = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA='
    // `ratio` is the width divided by the height, here 60 / 40.
    Object.assign(webChart_DrawToolOptions[webChart_ToolType.IMAGE], {
      imgUrl: pixel,
      width: 60,
      height: 40,
      ratio: 1.5,
    })
  },
}

/** The number of points with a handle, by tool. Only for tools that also have points without one. */
const handleCount: Readonly<Record<number, number>> = {
  [webChart_ToolType.ROTATED_RECTANGLE]: 2,
  [webChart_ToolType.OVAL]: 2,
  [webChart_ToolType.TEXT]: 0,
  [webChart_ToolType.ANCHORED_TEXT]: 0,
  [webChart_ToolType.FREE_LINE_DRAWING]: 1,
  [webChart_ToolType.HIGHLIGHTER]: 1,
}

/**
 * Tools that this file doesn't test: the test tool for developers, and volume profiles, which can't be moved as a whole
 * and have tests of their own.
 */
const untestedTools: readonly number[] = [
  webChart_ToolType.TEST_THREE_POINTS_TO_LINE,
  webChart_ToolType.FIXED_RANGE_VOLUME_PROFILE,
  webChart_ToolType.ANCHORED_VOLUME_PROFILE,
]

/** All registered tools except `untestedTools` and those whose drawings disappear with the next touch. */
const tools = Object.entries<number>(webChart_ToolType).filter(
  ([, type]) => drawToolModules.find(type) && !untestedTools.includes(type) && !toolInfoOf({ type }).isNeverHit,
)

/**
 * Each position lies to the right of the previous one, and the heights alternate, so no two points
 * coincide and no three neighbours form a line.
 */
const tapPositions: readonly Point[] = [
  { x: 110, y: 170 },
  { x: 150, y: 100 },
  { x: 200, y: 150 },
  { x: 230, y: 90 },
  { x: 260, y: 160 },
  { x: 290, y: 110 },
  { x: 310, y: 180 },
]

const HOUR = 3_600_000
let container: HTMLElement
let panel: _PanelParam

beforeAll(() => {
  container = startChartPage()
  engine._chartFullScreen = fullScreenMode.VERTICAL
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(closeChart)

/**
 * Opens a chart that covers 500 hours in any period, for example 250 bars of two hours. Replaces
 * `panel`, so positions and drawings of the previous chart must not be used afterwards.
 */
function openChart(hours = 1): void {
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: `H${hours}` })
  panelPointsMap.main = makeBars(500 / hours, undefined, hours * HOUR)
  webChart_refresh_now(panel)
}

/**
 * Also runs in the middle of tests that open several charts. The engine's references to the last
 * drawings are reset, because the next chart would otherwise start with drawings that no longer
 * exist.
 */
function closeChart(): void {
  clearCharts()
  webchart_history_center.cleanAll()
  Object.assign(engine, { _curDrawingObj: null, _prevClickedDrawObjName: null, _prev_selected_drawobj: null })
}

const drawings = () => _drawObjArray.filter(({ type }) => type < 200)

/**
 * Places a drawing with the tool at the first `tapPositions` and returns it. Expects a chart
 * without drawings.
 */
function drawByTouch(type: number): DrawObj {
  preparations[type]?.()
  webChart_SetCurrentToolType(type)
  // Tools without a fixed number of points report 0 and get four positions.
  const count = getDrawObjTotalPointNum(type) || 4
  const [first, ...rest] = tapPositions.slice(0, count)
  // A brush records one continuous touch, while the other tools take a separate tap for each
  // point.
  if (isBrushStroke({ type })) {
    const touch = touchAt(first.x, first.y)
    for (const { x, y } of rest) touch.moveTo(x, y)
    touch.lift()
    // The brush stays active for the next stroke.
    webChart_SetCurrentToolType()
  } else {
    for (const { x, y } of [first, ...rest]) tapAt(x, y)
    // Multi-point tools get one more tap, on the first position again. The other tools are
    // complete after `count` taps.
    if (toolInfoOf({ type }).isMultiPoint) tapAt(first.x, first.y)
  }
  removeEditText()
  // Also fails if the last tap has begun a second drawing.
  expect(drawings()).toHaveLength(1)
  return drawings()[0]
}

/**
 * The index of the only point that moves when the user drags the body of the drawing, by tool. All
 * other tools move all points.
 */
const bodyPointIndices: Readonly<Record<number, number>> = {
  [webChart_ToolType.CALLOUT]: 1,
  [webChart_ToolType.ANCHORED_VWAP]: 0,
}

/**
 * Scans the panel row by row in steps of 4 px and returns the first match. Throwing makes each
 * search a check, too: a drawing that no touch can hit fails the test.
 */
function findPosition(isMatch: (x: number, y: number) => boolean): Point {
  for (let y = 30; y < 260; y += 4) {
    for (let x = 30; x < panel.width - 60; x += 4) if (isMatch(x, y)) return { x, y }
  }
  throw new Error('No touch hits the drawing.')
}

/** Returns a position where a touch hits the body of the drawing, not one of its handles. */
function findBody(drawing: DrawObj): Point {
  const part = bodyPointIndices[drawing.type] ?? 'move'
  // The hit test stores the part it has hit in `edit_status`, so it has to run before the
  // comparison.
  return findPosition((x, y) => isMouseInSomeObj(drawing, x, y, panel) && drawing.edit_status === part)
}

/**
 * Moves in two steps, both measured from the start. A tool that added up these distances would
 * move the drawing by 1.5 times `dx`.
 */
function drag({ x, y }: Point, dx: number, dy: number): void {
  const touch = startDragAt(x, y)
  touch.moveTo(x + dx / 2, y + dy / 2)
  touch.moveTo(x + dx, y + dy)
  touch.lift()
}

/** Returns the times and prices of the points, or the position of a drawing that is fixed to the screen. */
const anchorsOf = (drawing: DrawObj) =>
  isFixedTool(drawing)
    ? drawing.absolutePoints!.map(({ x, y }) => [x, y])
    : drawing.points.map(({ t, yPrice }) => [t, Number(yPrice)])

test.each(tools)('a drawing of type %s can be placed, moved, copied, saved and erased', (_name, type) => {
  // Errors that are logged instead of thrown fail the test at its end.
  const consoleError = vi.spyOn(console, 'error')
  openChart()
  const drawing = drawByTouch(type)
  const initialState = undoableState(drawing)
  const initialAnchors = anchorsOf(drawing)
  expect(isSameObject(savedCopy(drawing), drawing), 'the saved drawing counts as unchanged').toBe(true)

  // A drag that ends at its start changes nothing.
  panel.magnet_type = magnetType.STRONG
  // For tools without a `handleCount`, `slice(0, undefined)` keeps all points. The positions are
  // copied because the drags change the points themselves.
  for (const from of [findBody(drawing), ...drawing.points.slice(0, handleCount[type])].map(({ x, y }) => ({ x, y }))) {
    const touch = startDragAt(from.x, from.y)
    touch.moveTo(from.x + 40, from.y + 20)
    touch.moveTo(from.x, from.y)
    touch.lift()
    removeEditText()
    expect(undoableState(drawing)).toEqual(initialState)
  }
  panel.magnet_type = magnetType.NONE

  // A tap changes nothing, at any zoom.
  for (const isZoomedIn of [true, false]) {
    // The first round zooms in by five steps, and the second takes these steps back.
    for (let i = 0; i < 5; i++) webChart_ChangePanelRateLevel(panel, isZoomedIn, -1)
    webChart_refresh_now(panel)
    const stateBeforeTap = undoableState(drawing)
    // The zoom has moved the drawing on the screen, so its body must be found again.
    const { x, y } = findBody(drawing)
    tapAt(x, y)
    removeEditText()
    expect(undoableState(drawing)).toEqual(stateBeforeTap)
    // The second comparison finds changes that only appear with the next repaint.
    webChart_refresh_now(panel)
    expect(undoableState(drawing)).toEqual(stateBeforeTap)
  }

  // Moves the drawing as a whole, and then each handle. Undo restores its position.
  drag(findBody(drawing), 3 * panel.wItem, 15)
  // Compares the first coordinate, a time or an x, of a point that the drag moves. For a callout
  // this is point 1, because its tip stays in place.
  const [[initialX], [movedX]] = [initialAnchors, anchorsOf(drawing)].map(
    (points) => points[bodyPointIndices[type] ?? 0],
  )
  // A precision of -1 allows a difference of less than 5, in ms or px. Three bars of an hour are
  // 10,800,000 ms.
  expect(Number(movedX) - Number(initialX)).toBeCloseTo(isFixedTool(drawing) ? 3 * panel.wItem : 3 * HOUR, -1)
  // A single undo must be enough, although the drag consisted of several moves.
  webchart_history_center.cancel('main')
  expect(undoableState(drawing)).toEqual(initialState)
  // The positions are copied, because a drag may move other points, too, and undo replaces all points.
  const handles = drawing.points.slice(0, handleCount[type]).map(({ x, y }) => ({ x, y }))
  for (const point of handles) {
    drag(point, -2 * panel.wItem, -12)
    // Which coordinates change depends on the tool, so this only requires some change.
    expect(anchorsOf(drawing)).not.toEqual(initialAnchors)
    webchart_history_center.cancel('main')
    expect(undoableState(drawing)).toEqual(initialState)
  }

  webChart_CopyDrawObj(drawing)
  expect(drawings()).toHaveLength(2)
  // Removes the copy again, because the steps below expect a single drawing.
  webchart_history_center.cancel('main')

  // Saves the drawing, opens it in another period on a wider screen, saves it there, and opens it as before.
  const { parentElement: page } = container
  // With bars of two hours, every other hour has no bar of its own. Points at these times must
  // still keep them exactly.
  for (const { hours, width } of [
    { hours: 2, width: 700 },
    { hours: 1, width: 390 },
  ]) {
    // Saved as text, because closing the chart discards the objects. The text is parsed anew for
    // each use, so loading can't alter the value it is compared with.
    const saved = JSON.stringify(drawings().map(savedCopy))
    // Another contract size changes the computed lots of a planned trade. The trade must still count as unchanged.
    set_webchart_stock_detail_msg({ S: { symbolId: 'S', contractSize: hours } })
    closeChart()
    page!.style.width = `${width}px`
    openChart(hours)
    BecauseCanvasElementSizeChange()
    webChart_InitDraw(JSON.parse(saved), 'main', true)
    // Throws if the reopened drawing can't be touched at this width.
    findBody(drawings()[0])
    expect(isSameObject(JSON.parse(saved)[0], savedCopy(drawings()[0])), 'the drawing counts as unchanged').toBe(true)
  }
  const [reopened] = drawings()
  expect(anchorsOf(reopened)).toEqual(initialAnchors)

  // Found while the drawing is visible, so the same touch must miss once drawings are hidden.
  const body = findBody(reopened)
  panel.hide_type = drawHideType.DRAW
  expect(isMouseInSomeObj(reopened, body.x, body.y, panel)).toBe(false)
  panel.hide_type = drawHideType.NONE
  webChart_SetCurrentToolType(webChart_ToolType.ERASER)
  // The eraser hits some drawings only in the area between their points.
  const eraserPosition = findPosition((x, y) => getMouseInDrawObj(x, y, panel) === reopened)
  tapAt(eraserPosition.x, eraserPosition.y)
  expect(drawings()).toEqual([])
  webchart_history_center.cancel('main')
  expect(drawings()).toHaveLength(1)
  expect(consoleError).not.toHaveBeenCalled()
})

test.each([
  ['callout', webChart_ToolType.CALLOUT],
  ['price note', webChart_ToolType.PRICE_NOTE],
])("the box of a %s can be dragged without moving its tip, and the magnet doesn't snap the box", (_, type) => {
  openChart()
  panel.magnet_type = magnetType.STRONG
  const drawing = drawByTouch(type)
  const [tip, box] = drawing.points.map(({ x, y }) => ({ x, y }))
  // `findBody` doesn't work here: for a price note it would look for the part 'move', but the box
  // of both tools is point 1.
  const boxPosition = findPosition((x, y) => isMouseInSomeObj(drawing, x, y, panel) && drawing.edit_status === 1)
  drag(boxPosition, 3 * panel.wItem, 15)
  // The tolerance is 0.05 px, so a box that snapped to a bar or price would normally fail.
  const movedBox = { x: expect.closeTo(box.x + 3 * panel.wItem, 1), y: expect.closeTo(box.y + 15, 1) }
  expect(drawing.points).toMatchObject([tip, movedBox])
  drag(tip, -2 * panel.wItem, 0)
  // The height of the tip isn't checked, because the magnet is on and may change it. The box must
  // stay where the first drag left it.
  expect(drawing.points).toMatchObject([{ x: expect.closeTo(tip.x - 2 * panel.wItem, 1) }, movedBox])
})

test('after a zoom, the end of an angle line can be dragged from where it is painted', () => {
  openChart()
  const line = drawByTouch(webChart_ToolType.TREND_ANGLE)
  for (let i = 0; i < 10; i++) webChart_ChangePanelRateLevel(panel, true, -1)
  webChart_refresh_now(panel)
  // Copied before the drag, which changes the point itself.
  const { x, y } = line.points[1]
  drag({ x, y }, 0, -20)
  // The end may settle on a nearby bar, so x can be off by up to a bar. The height must match to
  // half a pixel.
  expect(Math.abs(line.points[1].x - x)).toBeLessThan(panel.wItem)
  expect(line.points[1].y).toBeCloseTo(y - 20, 0)
})

test('a horizontal angle line keeps its angle and its number of bars after zooms, taps, drags and undo', () => {
  openChart()
  const line = drawByTouch(webChart_ToolType.TREND_ANGLE)
  webChart_refresh_now(panel)
  const [start, end] = line.points
  // Drags the end to the height of the start, which makes the angle 0.
  drag({ ...end }, 0, start.y - end.y)
  // Dividing by the current bar width makes the count independent of the zoom: 40 px at 8 px per
  // bar and 80 px at 16 px are both 5 bars.
  const barCount = () => Math.round((line.points[1].x - line.points[0].x) / panel.wItem)
  const initialBarCount = barCount()
  const initialAnchors = anchorsOf(line)
  // Checks the line zoomed in by five steps, then back at the first zoom, then five steps further
  // out.
  for (const isZoomedIn of [true, false, false]) {
    for (let i = 0; i < 5; i++) webChart_ChangePanelRateLevel(panel, isZoomedIn, -1)
    webChart_refresh_now(panel)
    expect([line.angle, barCount()]).toEqual([0, initialBarCount])
    const stateBeforeTap = undoableState(line)
    const body = findBody(line)
    tapAt(body.x, body.y)
    webChart_refresh_now(panel)
    expect(undoableState(line)).toEqual(stateBeforeTap)
    drag(body, 3 * panel.wItem, 15)
    webChart_refresh_now(panel)
    expect([line.angle, barCount(), line.points[1].y]).toEqual([0, initialBarCount, line.points[0].y])
    webchart_history_center.cancel('main')
    webChart_refresh_now(panel)
    // Compares times and prices, because the positions in pixels differ between zooms.
    expect(anchorsOf(line)).toEqual(initialAnchors)
  }
})

test('a touch hits each handle of the selected drawing, even if a newer drawing covers the handle', () => {
  // The spy still paints. It records the circles, which shows where the handles really appear.
  const arc = vi.spyOn(CanvasRenderingContext2D.prototype, 'arc')
  const missedTools: string[] = []
  for (const [name, type] of tools) {
    openChart()
    const drawing = drawByTouch(type)
    const coveringIcon = createNewDrawingObj(webChart_ToolType.ICON, panel)
    // At this size the icon covers the whole chart. Being last in the array, it is the newest
    // drawing.
    Object.assign(coveringIcon, { points: [{ x: 150, y: 130 }], draw_icon_size: 2000 })
    _drawObjArray.push(coveringIcon)
    selectObject(drawing)
    // Forgets the circles painted while placing the drawing, so that only those of the next
    // repaint count.
    arc.mockClear()
    webChart_RedrawPanel(panel)
    // The radius tells handles from other circles, such as those that belong to a drawing.
    const handles = arc.mock.calls.filter(([, , radius]) => radius === keyPointSize / 2)
    for (const [x, y] of handles) {
      // Touches 10 px to each side of the handle: for one at (110, 170), these are (100, 170),
      // (110, 160), (120, 170) and (110, 180).
      const touchPoints = [-10, 10].flatMap((offset) => [
        [x + offset, y],
        [x, y + offset],
      ])
      if (touchPoints.some(([touchX, touchY]) => findTouchedObject(touchX, touchY, panel) !== drawing))
        missedTools.push(name)
    }
    // `afterEach` runs only after the whole loop, so each chart is closed here.
    closeChart()
  }
  // Comparing the collected names shows all failing tools at once.
  expect(missedTools).toEqual([])
})
