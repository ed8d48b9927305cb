/*
 * Drives a chart page with simulated fingers and checks what taps, drags, long presses and
 * two-finger zooms do to drawings, scrolling, the crosshair, undo and the messages to the page.
 * Before a test runs, a fresh panel `A` gets 500 bars and an offset of 1000, so expected offsets
 * are 1000 plus the scrolled pixels. The tests share `engine`, `_drawObjArray` and the undo
 * history, which are reset after each test. Drawings are compared by time and price, or by pixels
 * calculated back from the price. Where a message or status may be deferred, a test first awaits
 * `nextTask`.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { getValueByY, getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx, webChart_SetMainPanelXOffset } from '../axes/viewport'
import { HISTORY_EVENTS, webchart_history_center } from '../history/log'
import { createNewDrawingObj } from '../objects/drawObj'
import { drawToolModules, indexModules } from '../objects/kinds'
import { webChartUnselectedAll } from '../objects/selection'
import { undoableState } from '../objects/transientState'
import { editGraph } from '../paint/dragStep'
import { isMouseIn } from '../paint/hit'
import { webChart_CreatePanelParam } from '../panels/boxes'
import { webChart_ClearPointsInPanel } from '../panels/clearing'
import { webChart_SetCurrentToolType } from '../panels/currentTool'
import { webChart_DeleteGraph } from '../panels/deletion'
import { webChart_ToggleFullScreen } from '../panels/fullScreen'
import { webChart_LayoutPanel } from '../panels/layout'
import { webChart_SetEditLock } from '../panels/objectSwitches'
import { webChart_ShowLoading } from '../panels/overlays'
import '../panels/undoObjects'
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray, engine, indexDataMap, panelPointsMap } from '../state/engine'
import { type MsgHandler, webChart_registerMsgHandler } from '../state/messages'
import type { _PanelParam, DrawObj } from '../state/records'
import { services } from '../state/services'
import { startChartPage } from '../testing/chartPage'
import { clearCharts, makeBars } from '../testing/fixtures'
import { startDragAt, tapAt, touchAt } from '../testing/touches'
import { webChart_addImage } from '../tools/shared/addImage'
import {
  fullScreenMode,
  loadType,
  magnetType,
  webChart_DrawObjStatus as status,
  webChart_msgType,
} from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

let panel: _PanelParam
const onMessage = vi.fn<MsgHandler>()
/**
 * Maps message codes back to their names, so that the expected lists below can be read without
 * knowing the codes.
 */
const messageNames = new Map(Object.entries(webChart_msgType).map(([name, code]) => [code, name]))
/** Returns the messages to the page, except those about finger movements and requests for newer bars. */
const sentMessages = () =>
  onMessage.mock.calls
    .filter(([type]) => type !== webChart_msgType.CHART_TOUCH_MOVE && type !== webChart_msgType.NEW_DATA)
    .map(([type, data]) => (typeof data === 'object' ? messageNames.get(type) : `${messageNames.get(type)} ${data}`))
/**
 * Resolves in a timer task of its own, so zero-delay timers that were queued earlier have run by
 * then. While `setTimeout` is faked, it resolves only if the test advances the clock.
 */
const nextTask = () => new Promise((done) => setTimeout(done))

type Position = [x: number, y: number]

/** Paints nothing, but lets hit tests find the line between the first two points. */
const draw = (_ctx: CanvasRenderingContext2D, obj: DrawObj) => {
  // One segment joins the first two points. A drawing with a single point, such as a text, gets an
  // empty list, so it offers no line to hit.
  obj.assistSelect = obj.points.length > 1 ? [obj.points.slice(0, 2)] : []
}
// Hit tests and drags use the real `isMouseIn` and `editGraph`; just the painting is replaced.
// `editGraph` gets the same `draw`, so the segment for hit tests is renewed during a drag too.
drawToolModules.register([T.SLASH, T.TEXT, T.NOTE, T.FREE_LINE_DRAWING], {
  draw,
  drawInEditMode: (ctx, obj, on, dx, dy) => editGraph(ctx, obj, on, dx, dy, draw),
  isMouseIn,
})

// The page and the message handler are set up once and serve the whole run. Per-test state belongs
// in `beforeEach`.
beforeAll(() => {
  startChartPage()
  webChart_registerMsgHandler('test', onMessage)
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
// The order matters: the offset and the repaint need the panel and its bars. The mock is cleared
// last, so messages caused by the setup don't show up in a test. Full screen is the default here
// because outside it a finger can drag a drawing only if the drawing is selected. The crosshair
// tool stands for "no drawing tool".
beforeEach(() => {
  panel = webChart_CreatePanelParam('A', { stock: { symbolId: 'S' } })
  // An earlier test may have left the container at its full-screen height.
  webChart_LayoutPanel(panel)
  panelPointsMap.A = makeBars(500)
  webChart_SetMainPanelXOffset(panel, 1000)
  webChart_refresh_now(panel)
  Object.assign(engine, { _curDrawingToolType: T.CROSSHAIR, _chartFullScreen: fullScreenMode.VERTICAL })
  onMessage.mockClear()
})
// Real timers must come back first, because `nextTask` would wait forever for a faked one. Waiting
// lets deferred work finish while the panel still exists. Coasting is stopped before the charts
// are cleared, so that no further frame scrolls a panel that is gone.
afterEach(async () => {
  vi.useRealTimers()
  await nextTask()
  services.stopInertia()
  clearCharts()
  webchart_history_center.cleanAll()
  Object.assign(engine, { _curDrawingObj: null, _prevClickedDrawObjName: null })
})

/** Adds a drawing with points at these positions of the panel, moved to the centres of their slots. */
function addDrawing(type: number, ...positions: Position[]): DrawObj {
  // Bar indexes grow from right to left, so the index is the distance to the left of bar 0,
  // divided by the slot width and rounded. With slots of 8 px, a position 42 px left of bar 0
  // belongs to bar 5. A bar must exist at that index, or reading its time throws. The object goes
  // straight into the array, without an entry in the undo history.
  const obj = createNewDrawingObj(type, panel)
  obj.status = status.normal
  obj.points = positions.map(([x, y]) => {
    const xIdx = Math.round((getXValueByIdx(0, panel) - x) / panel.wItem)
    return { x, y, xIdx, t: panelPointsMap.A[xIdx].t, yPrice: getValueByY(y, panel) }
  })
  _drawObjArray.push(obj)
  // Paints at once, because `draw` fills `assistSelect`, without which a touch right after this
  // call wouldn't find the line.
  webChart_refresh_now(panel)
  return obj
}
/**
 * Time and price fix a point on the chart, whereas its pixels change when the chart scrolls, zooms
 * or rescales.
 */
const anchorsOf = ({ points }: DrawObj) => points.map(({ t, yPrice }) => [t, yPrice])

test('a long press shows the crosshair, which follows the finger and disappears with the next tap', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const finger = touchAt(100, 100)
  // The wait for the crosshair is 500 ms: after 300 + 199 ms it is still hidden, and one more
  // millisecond shows it. The small movement in between must neither cancel nor restart the wait.
  vi.advanceTimersByTime(300)
  // No finger rests quite still.
  finger.moveTo(105, 104)
  vi.advanceTimersByTime(199)
  expect(engine.showCrossLine).toBe(false)
  vi.advanceTimersByTime(1)
  // The crosshair appears at the latest position of the finger, not where the finger came down.
  expect(engine.webchartContainerAreaMouseMove_event).toMatchObject({ offsetX: 105, offsetY: 104 })
  const { xOffset } = panel
  // `moveTo` returns whether the page may scroll. Once the crosshair is visible, the movement
  // belongs to the chart, so the result is false.
  expect(finger.moveTo(300, 120)).toBe(false)
  finger.moveTo(120, 120)
  finger.lift()
  expect(engine.showCrossLine).toBe(true)
  expect(panel.xOffset, 'the chart does not scroll').toBe(xOffset)
  tapAt(100, 100)
  expect(sentMessages()).toEqual([
    'CLICK_BLANK_SPACE 1',
    'CLICK_BLANK_SPACE 5',
    'TOGGLE_MOUSE_CROSS true',
    'CROSS_POSITION_CHANGE left',
    'CROSS_POSITION_CHANGE right',
    'CROSS_POSITION_CHANGE left',
    'CROSS_POSITION_CHANGE right',
    'TOGGLE_MOUSE_CROSS false',
    'CLICK_BLANK_SPACE 1',
    'CLICK_BLANK_SPACE 5',
  ])
})

// The touches are functions because `panel` exists only after `beforeEach`, and because a finger
// must come down after the timers have been faked. Otherwise the long press would run on the real
// clock.
test.each<[string, () => { lift(): void }]>([
  [
    'moves',
    () => {
      // The finger returns to its start, but `isDrag` stays true once it has been set, so resting
      // there afterwards doesn't count as a long press.
      const finger = touchAt(200, 150)
      finger.moveTo(208, 150)
      finger.moveTo(200, 150)
      return finger
    },
  ],
  [
    'is joined by a second one',
    () => {
      const [first, second] = [touchAt(200, 150), touchAt(300, 150)]
      return { lift: () => [second, first].forEach((finger) => void finger.lift()) }
    },
  ],
  [
    'lifts early',
    () => {
      tapAt(200, 150)
      return { lift() {} }
    },
  ],
  ['rests on the price axis', () => touchAt(panel.width - 5, 100)],
  ['rests on a drawing', () => touchAt(110, 60)],
])('a finger that %s shows no crosshair', (_, touch) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  addDrawing(T.SLASH, [60, 60], [160, 60])
  const finger = touch()
  // Twice the 500 ms of a long press, so a crosshair that was merely late would be noticed as
  // well.
  vi.advanceTimersByTime(1000)
  expect(engine.showCrossLine).toBe(false)
  finger.lift()
})

test('a drag moves a drawing, reports the change to the page, and can be undone', async () => {
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  const oldAnchors = anchorsOf(line)
  // `startDragAt` returns a finger whose drag has already begun, as the status shows. From here on
  // the point follows the finger exactly: it ends at y 140, with nothing subtracted for the tap
  // tolerance.
  const finger = startDragAt(160, 100)
  expect(line.status).toBe(status.edit_ing)
  expect(finger.moveTo(200, 130)).toBe(false)
  finger.moveTo(200, 140)
  finger.lift()
  await nextTask()
  expect(sentMessages()).toEqual(['CLICK_BLANK_SPACE 1', 'TOUCH_DRAW_OBJ', 'TOOL_DRAW_OBJ_SELECTED', 'TOOL_DRAW_CUD'])
  expect([line.status, engine._curEditDrawObj, panel.xOffset]).toEqual([status.be_selected, null, 1000])
  expect(line.points[0]).toMatchObject({ t: oldAnchors[0][0], yPrice: oldAnchors[0][1] })
  // The bars are one hour, or 3,600,000 ms, apart. The finger moves 200 - 160 = 40 px to the
  // right; with slots of 8 px that would be 5 bars, so the point would lie 5 hours later.
  expect(line.points[1].t! - Number(oldAnchors[1][0])).toBe(Math.round(40 / panel.wItem) * 3_600_000)
  expect(getYaxisValue(Number(line.points[1].yPrice), panel)).toBeCloseTo(140, 0)

  webchart_history_center.cancel('A')
  expect(anchorsOf(line)).toEqual(oldAnchors)
})

test('outside full screen, a finger drags a drawing only after a tap has selected the drawing', () => {
  engine._chartFullScreen = fullScreenMode.NONE
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  const oldAnchors = anchorsOf(line)
  // Returns whether the page may scroll and whether the drawing has moved. The finger goes almost
  // straight down, which is how a reader scrolls a page.
  const drag = () => {
    const finger = touchAt(110, 80)
    const pageScrolls = finger.moveTo(112, 130)
    finger.lift(100)
    return [pageScrolls, JSON.stringify(anchorsOf(line)) !== JSON.stringify(oldAnchors)]
  }
  // Array elements are evaluated from left to right, so the status is read after the drag.
  expect([drag(), line.status]).toEqual([[true, false], status.normal])
  tapAt(110, 80)
  expect(drag()).toEqual([false, true])
})

test('if two taps are handled at once, only the second one decides what is selected', async () => {
  addDrawing(T.SLASH, [60, 60], [160, 100])
  // Both taps happen before any timer task can run. If the first tap left a report of its
  // selection pending, that report would come after the messages of the second tap and would be
  // the last one.
  tapAt(110, 80)
  tapAt(300, 150)
  await nextTask()
  expect(sentMessages().at(-1)).toBe('CLICK_BLANK_SPACE 5')
})

// The columns are the start of the touch, the y positions the finger visits, the expected shift of
// both ends in px, and the magnet. The first 8 px are subtracted from the movement: from 100 to
// 138 the end moves 38 - 8 = 30 px, and from 80 to 50 the line moves -30 + 8 = -22 px. The
// subtraction keeps its direction for the whole drag, so going down to 140 and back to 106 gives 6
// - 8 = -2 px.
test.each<[string, Position, number[], [number, number], _PanelParam['magnet_type']?]>([
  ['moves a little in a tap on a handle', [160, 100], [107, 102], [0, 0], magnetType.STRONG],
  ['moves a little in a tap on the line', [110, 80], [73, 80], [0, 0], magnetType.STRONG],
  ['moves 8 px', [160, 100], [108], [0, 0]],
  ['moves 9 px', [160, 100], [108, 109], [0, 1]],
  ['moves far in one step', [160, 100], [138], [0, 30]],
  ['drags the whole line', [110, 80], [72, 50], [-22, -22]],
  ['drags a handle away and almost back', [160, 100], [140, 106], [0, -2]],
  ['drags a handle away and back', [160, 100], [108, 140, 108], [0, 0], magnetType.STRONG],
])(
  'a line follows the finger only after 8 px, and only a changed position can be undone: the finger %s',
  async (_, start, path, distances, magnet) => {
    panel.magnet_type = magnet ?? magnetType.NONE
    const line = addDrawing(T.SLASH, [60, 60], [160, 100])
    const previousState = undoableState(line)
    const finger = touchAt(...start)
    for (const y of path) finger.moveTo(start[0], y)
    finger.lift()
    await nextTask()
    // Prices are converted back to pixels and rounded, because an end is stored as a price and
    // needn't return to exactly the same fraction of a pixel.
    const ends = line.points.map(({ yPrice }) => Math.round(getYaxisValue(Number(yPrice), panel)))
    expect(ends).toEqual([60 + distances[0], 100 + distances[1]])
    // The second end is enough to tell, since it moves in each case of the table that moves the
    // line. The history has no entry for the panel until the first step is recorded, hence the
    // fallback to 0.
    const isMoved = distances[1] !== 0
    expect(webchart_history_center.data.A?.h.length ?? 0).toBe(isMoved ? 1 : 0)
    expect([
      JSON.stringify(undoableState(line)) !== JSON.stringify(previousState),
      sentMessages().includes('TOOL_DRAW_CUD'),
    ]).toEqual([isMoved, isMoved])
    expect(line.status).toBe(status.be_selected)
  },
)

test('two fingers zoom the chart even if the first one is on a drawing, which stays in place', async () => {
  // The second line is selected before the touch. The first finger, coming down on the other line,
  // deselects it for the moment, so the end of the test also shows that the start of a zoom
  // restores the earlier selection.
  const [line, selectedLine] = [addDrawing(T.SLASH, [60, 60], [160, 100]), addDrawing(T.SLASH, [60, 160], [160, 200])]
  tapAt(110, 180)
  await nextTask()
  const oldAnchors = [line, selectedLine].map(anchorsOf)
  const { rateLevel } = panel
  const first = touchAt(110, 80)
  // About 7 px of movement is still within a tap, so the drag of the line hasn't begun when the
  // second finger comes down.
  first.moveTo(115, 85)
  const second = touchAt(200, 80)
  // The gap between the fingers grows from 200 - 115 = 85 px to 125 px, so the zoom level has to
  // rise.
  for (const x of [220, 240]) second.moveTo(x, 80)
  expect(panel.rateLevel).toBeGreaterThan(rateLevel)
  second.lift()
  // The remaining finger has no effect.
  first.moveTo(180, 140)
  first.lift()
  await nextTask()
  expect([line, selectedLine].map(anchorsOf)).toEqual(oldAnchors)
  expect([line.status, selectedLine.status, engine._curEditDrawObj]).toEqual([status.normal, status.be_selected, null])
  // Not even an empty history exists for the panel, because no step has been recorded.
  expect(webchart_history_center.data.A).toBeUndefined()
})

test('during the drag of a drawing, a second finger neither zooms the chart nor makes the drawing jump', () => {
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  const { rateLevel } = panel
  const first = startDragAt(160, 100)
  // The end of the line is now at y 120. The movement of the first finger to 180 doesn't count
  // while the second finger is down. After the second one lifts, the drag goes on from there: 190
  // - 180 = 10 px more, which gives 130. Without this new reference the end would jump to 190.
  first.moveTo(160, 120)
  const second = touchAt(250, 100)
  second.moveTo(300, 100)
  first.moveTo(160, 180)
  second.lift()
  first.moveTo(160, 190)
  first.lift()
  expect(panel.rateLevel).toBe(rateLevel)
  expect(getYaxisValue(Number(line.points[1].yPrice), panel)).toBeCloseTo(130, 0)
})

test('a swipe over a drawing on a coasting chart scrolls the chart on, and doesn’t drag the drawing', async () => {
  // The line is far wider than the visible part, so it still lies under the finger after the chart
  // has coasted by an unknown distance.
  const line = addDrawing(T.SLASH, [-900, 60], [900, 60])
  const oldAnchors = anchorsOf(line)
  const fling = (y: number) => {
    const finger = touchAt(200, y)
    for (const x of [220, 240]) finger.moveTo(x, y)
    finger.lift()
  }
  fling(150)
  // Lets the chart coast for a frame, so that the second swipe meets a moving chart. The offset is
  // read afterwards, and the swipe must add just its own 240 - 200 = 40 px.
  await new Promise(requestAnimationFrame)
  const { xOffset } = panel
  fling(60)
  expect([anchorsOf(line), panel.xOffset - xOffset, line.status]).toEqual([oldAnchors, 40, status.normal])
})

test('a tap with a small movement does not make the chart coast, so the next tap selects a drawing', async () => {
  const line = addDrawing(T.SLASH, [-900, 60], [900, 60])
  const finger = touchAt(200, 150)
  // The chart follows even this small movement, by 5 px, which explains the offset of 1005.
  // Without the call of `stopCoasting` at the end of a tap, the chart would still be moving, and
  // the next finger would merely stop it and select nothing.
  finger.moveTo(205, 152)
  finger.lift()
  await new Promise(requestAnimationFrame)
  tapAt(200, 60)
  expect([panel.xOffset, line.status]).toEqual([1005, status.be_selected])
})

test.each([
  ['the eraser', T.ERASER],
  ['the line tool', T.SLASH],
  ['no tool', T.CROSSHAIR],
])('while other bars load, a drag scrolls the chart and changes no drawing: %s active', (_, tool) => {
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  const oldAnchors = anchorsOf(line)
  engine._curDrawingToolType = tool
  webChart_ShowLoading('A', true, loadType.first)
  const finger = touchAt(160, 100)
  finger.moveTo(200, 100)
  finger.lift(100)
  // The drag has scrolled the chart by 40 px, so the end of the line has moved from x 160 to x
  // 200. This tap is therefore right on the line, which the eraser would delete if the bars
  // weren't loading.
  tapAt(200, 100)
  expect(webChart_addImage('A', { imgUrl: 'data:,', width: 90, height: 60, ratio: 1.5 })).toBe(false)
  expect([panel.xOffset, anchorsOf(line), _drawObjArray, engine._curDrawingObj]).toEqual([
    1040,
    oldAnchors,
    [line],
    null,
  ])
  webChart_ShowLoading('A', false)
  tapAt(200, 100)
  // The same tap works again once loading has ended: the eraser removes the line, the line tool
  // begins a new drawing, and without a tool neither happens.
  expect([_drawObjArray.length > 0, engine._curDrawingObj !== null]).toEqual([tool !== T.ERASER, tool === T.SLASH])
})

test('while one point of a line is dragged, the other one keeps its price and time if the price scale changes', () => {
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  const [fixedPoint] = anchorsOf(line)
  const finger = touchAt(160, 100)
  // Raises the high of the bar at x 200, which is visible, so the repaint changes the price scale
  // while the finger is down. A drag that kept the other end by its old pixels would now give it a
  // different price.
  panelPointsMap.A[Math.round((getXValueByIdx(0, panel) - 200) / panel.wItem)].h = 400
  webChart_refresh_now(panel)
  finger.moveTo(170, 110)
  finger.lift()
  expect(anchorsOf(line)[0]).toEqual(fixedPoint)
})

// The last column tells whether the drawing is still on the chart afterwards. Only undo removes
// it, because the recorded step is the one that added it.
test.each([
  ['the bars are removed', () => webChart_ClearPointsInPanel('A'), true],
  ['undo removes the drawing', () => webchart_history_center.cancel('A'), false],
  [
    'the chart enters full screen',
    () => {
      webChart_ToggleFullScreen(fullScreenMode.VERTICAL)
      webChart_ToggleFullScreen(fullScreenMode.NONE)
    },
    true,
  ],
  ['all drawings are locked', () => webChart_SetEditLock('A', true), true],
  ['a tool becomes active', () => webChart_SetCurrentToolType(T.SLASH), true],
  [
    'the phone is rotated',
    async () => {
      // A narrower container stands in for the rotation. The pause gives the page time to react to
      // the new width before the old one returns.
      const { style } = engine._parentDiv!
      style.width = '300px'
      await new Promise((done) => setTimeout(done, 50))
      style.width = ''
    },
    true,
  ],
])('a dragged drawing returns to its prices and times when %s', async (_, interrupt, remains) => {
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  // `addDrawing` records nothing, so the step is added here. It gives undo something to remove,
  // and the final length of 1 shows that the interrupted drag has added no step of its own.
  webchart_history_center.set('A', line.name, HISTORY_EVENTS.ADD_TOOL, { drawObj: line, panelParam: panel })
  const oldAnchors = anchorsOf(line)
  const finger = touchAt(160, 100)
  finger.moveTo(200, 130)
  await interrupt()
  // New bars are supplied in each case, also after the bars were removed. The finger is still
  // down, so its further moves would have data to shift the drawing with if the drag weren't over.
  panelPointsMap.A = makeBars(300)
  webChart_refresh_now(panel)
  finger.moveTo(220, 140)
  finger.lift()
  expect(anchorsOf(line)).toEqual(oldAnchors)
  expect([_drawObjArray.includes(line), line.status, engine._curEditDrawObj]).toEqual([remains, status.normal, null])
  expect(webchart_history_center.data.A.h).toHaveLength(1)
})

test('undo during the drag of a drawing cancels the drag, and also undoes the last step', () => {
  const [line, deletedLine] = [addDrawing(T.SLASH, [60, 60], [160, 100]), addDrawing(T.SLASH, [60, 160], [160, 200])]
  const oldAnchors = anchorsOf(line)
  // `set` merely records the change, so the new colour is assigned by hand. The history then holds
  // two steps, the colour and the deletion, which are undone in reverse order.
  const colours = { from: { lineColor: '#111111' }, to: { lineColor: '#222222' } }
  Object.assign(line, colours.to)
  webchart_history_center.set('A', line.name, HISTORY_EVENTS.CHANGE, colours)
  webChart_DeleteGraph(deletedLine)
  const finger = touchAt(160, 100)
  finger.moveTo(200, 140)
  // One call does two things: it drops the drag that is under way, and it brings back the deleted
  // line, which returns selected. The second call restores the colour.
  webchart_history_center.cancel('A')
  const selectedNames = () => _drawObjArray.filter((obj) => obj.status !== status.normal).map(({ name }) => name)
  expect(selectedNames()).toEqual([deletedLine.name])
  webchart_history_center.cancel('A')
  // Changes the drawing as its open settings do.
  line.lineWidth = 4
  // The finger is still down but no longer drags. Lifting it must not put back a state saved when
  // the touch began, as that would lose the new line width.
  finger.moveTo(200, 180)
  finger.lift()
  expect([anchorsOf(line), selectedNames()]).toEqual([oldAnchors, []])
  expect(line).toMatchObject({ lineColor: '#111111', lineWidth: 4 })
})

test('the drag of a drawing ends when the finger lifts outside the chart, or when the system cancels the touch', () => {
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  const finger = startDragAt(160, 100)
  finger.moveTo(200, 130)
  // At y 600 the finger is outside the chart. The drawing ignores this position and stays at 130,
  // the last one inside.
  finger.moveTo(200, 600)
  finger.lift()
  expect([line.status, engine._curEditDrawObj]).toEqual([status.be_selected, null])
  expect(getYaxisValue(Number(line.points[1].yPrice), panel)).toBeCloseTo(130, 0)
  // The touch starts on the moved end of the line. Although the system cancels it, the movement so
  // far is kept and becomes a second step in the history.
  const cancelledFinger = touchAt(200, 130)
  cancelledFinger.moveTo(220, 150)
  cancelledFinger.cancel()
  expect([line.status, engine._curEditDrawObj]).toEqual([status.be_selected, null])
  // Both moves can be undone.
  expect(webchart_history_center.data.A.h).toHaveLength(2)
})

test('the mini window is on the side of the chart opposite the finger, and closes when the finger lifts', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  addDrawing(T.SLASH, [60, 60], [160, 100])
  const findWindow = () => document.querySelector<HTMLElement>('.mini-window')
  const finger = touchAt(160, 100)
  // The window opens after 50 ms: at 49 ms there is none. On the right, it keeps 4 px from the
  // price axis rather than from the edge of the chart, so the axis stays readable.
  vi.advanceTimersByTime(49)
  expect(findWindow()).toBeNull()
  vi.advanceTimersByTime(1)
  expect(findWindow()?.style).toMatchObject({ left: 'auto', right: `${panel.y_axis.width + 4}px` })
  finger.moveTo(250, 100)
  expect(findWindow()?.style).toMatchObject({ left: '4px', right: 'auto' })
  // The canvas is kept in a variable because it leaves the page with its window. A width of 0
  // shows that its pixel memory has been released.
  const { firstElementChild: canvas } = findWindow()!
  finger.lift()
  expect([findWindow(), canvas]).toMatchObject([null, { width: 0 }])
})

test.each([
  ['the drawing', (line: DrawObj) => Object.assign(line, { lock: true })],
  ['the panel', () => Object.assign(panel, { draw_edit_lock: true })],
])('with a lock on %s, a tap selects the drawing, and a drag scrolls the chart', (_, lock) => {
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  lock(line)
  const oldAnchors = anchorsOf(line)
  const finger = touchAt(160, 100)
  finger.moveTo(200, 100)
  finger.lift(100)
  // The drag scrolls the chart by 40 px and sends no message. The line has scrolled along, so the
  // tap that follows is at x 200 instead of 160.
  expect([line.status, anchorsOf(line), panel.xOffset, sentMessages()]).toEqual([status.normal, oldAnchors, 1040, []])
  tapAt(200, 100)
  expect(sentMessages()).toEqual(['CLICK_BLANK_SPACE 1', 'TOUCH_DRAW_OBJ', 'TOOL_DRAW_OBJ_SELECTED'])
  expect(line.status).toBe(status.be_selected)
})

// The last column names what is selected after the touch. The line is selected beforehand, so "the
// line" means that the touch has changed nothing, and "nothing" that it has cleared the selection.
test.each<[string, () => unknown, 'the indicator' | 'nothing' | 'the line']>([
  ['taps', () => tapAt(200, 150), 'the indicator'],
  ['taps twice', () => [tapAt(200, 150), tapAt(200, 150)], 'the indicator'],
  [
    'moves a little in a tap',
    () => {
      const finger = touchAt(200, 150)
      finger.moveTo(205, 155)
      finger.lift(100)
    },
    'the indicator',
  ],
  [
    'moves the chart there and back',
    () => {
      const finger = touchAt(200, 150)
      finger.moveTo(260, 150)
      finger.moveTo(200, 150)
      finger.lift(100)
    },
    'the line',
  ],
  [
    'stops the coasting chart',
    async () => {
      // The quick swipe leaves the chart coasting. The tap a frame later merely stops it, so the
      // earlier selection remains.
      const finger = touchAt(200, 150)
      finger.moveTo(230, 150)
      finger.moveTo(260, 150)
      finger.lift()
      await new Promise(requestAnimationFrame)
      tapAt(200, 150)
    },
    'the line',
  ],
  [
    'is joined by a second one',
    () => {
      const [first, second] = [touchAt(200, 150), touchAt(300, 150)]
      second.lift()
      first.lift()
    },
    'the line',
  ],
  [
    'rests until the crosshair shows',
    () => {
      vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
      const finger = touchAt(200, 150)
      vi.advanceTimersByTime(500)
      finger.lift()
    },
    'nothing',
  ],
  [
    'hides the crosshair',
    () => {
      // With the crosshair visible, `startGesture` replaces the hit object by null, so the tap
      // clears the selection although the indicator is under the finger.
      engine.showCrossLine = true
      tapAt(200, 150)
    },
    'nothing',
  ],
])('only a tap selects an indicator: the finger %s', async (_, touch, selected) => {
  const line = addDrawing(T.SLASH, [60, 60], [160, 60])
  tapAt(110, 60)
  const indicator = Object.assign(createNewDrawingObj(T.INDEX_TREND_MA, panel), { draw_where: 'A' })
  // The indicator covers the area below y 100. The touches at y 150 hit it, whereas the tap at y
  // 60 reaches the line.
  indexModules.register([T.INDEX_TREND_MA], { draw() {}, isMouseIn: (_x, y) => y > 100 })
  indexDataMap[indicator.name] = {}
  _drawObjArray.push(indicator)
  await touch()
  const isSelected = (obj: DrawObj) => obj.status === status.be_selected
  expect([isSelected(indicator), isSelected(line)]).toEqual([selected === 'the indicator', selected === 'the line'])
})

test('where two drawings overlap, a finger drags the newer one, unless it touches a visible handle of the older one', () => {
  const older = addDrawing(T.SLASH, [60, 60], [160, 100])
  // The older line is selected before the newer one is added, so its handles are visible when the
  // finger comes down at (160, 100), where both lines end.
  tapAt(110, 80)
  const newer = addDrawing(T.SLASH, [60, 60], [160, 100])
  const drag = (x: number, y: number) => {
    const oldAnchors = [older, newer].map(anchorsOf)
    const finger = touchAt(x, y)
    finger.moveTo(x + 30, y + 20)
    finger.lift()
    // Compares just the prices, one flag for each end. Dragging a handle changes one end, and
    // dragging the line between its ends changes both.
    return [older, newer].map((line, i) => anchorsOf(line).map((anchor, k) => anchor[1] !== oldAnchors[i][k][1]))
  }
  expect(drag(160, 100)).toEqual([
    [false, true],
    [false, false],
  ])
  // The point (100, 76) is on the newer line but away from its ends: 40 px to the right of (60,
  // 60), the line is 40 × 0.4 = 16 px lower.
  expect(drag(100, 76)).toEqual([
    [false, false],
    [true, true],
  ])
})

// The distance applies to both axes: 5 px right and 5 px up are about 7.1 px in a straight line,
// still a tap, whereas 6 and 6 make about 8.5 px, which is a drag. A note opens no editor even
// without any movement.
test.each([
  ['a text', T.TEXT, 5, 1],
  ['a text', T.TEXT, 6, 0],
  ['a note', T.NOTE, 0, 0],
])('a second tap on %s (type %i) that moves %i px right and up opens %i editors', (_, type, distance, times) => {
  addDrawing(type, [100, 100])
  tapAt(100, 100)
  // Deselects the drawing. Undo and the choice of another tool do the same.
  webChartUnselectedAll()
  // Since the drawing was deselected, this tap selects it again and opens nothing. The touch after
  // it finds the drawing selected, and the editor opens when the finger lifts, not when it comes
  // down.
  tapAt(100, 100)
  const finger = touchAt(100, 100)
  expect(sentMessages()).not.toContain('DISPLAY_TEXT_INPUT')
  finger.moveTo(100 + distance, 100 - distance)
  finger.lift()
  expect(sentMessages().filter((name) => name === 'DISPLAY_TEXT_INPUT')).toHaveLength(times)
})

test('where drawings overlap, a tap selects the newest one, and the eraser deletes the oldest one', () => {
  const [older, newer] = [addDrawing(T.SLASH, [60, 60], [160, 100]), addDrawing(T.SLASH, [60, 60], [160, 100])]
  // This line is the newest of the three, but it belongs to another symbol. Neither the tap nor
  // the eraser may find it.
  const hiddenLine = addDrawing(T.SLASH, [60, 60], [160, 100])
  hiddenLine.symbolId = 'another'
  tapAt(110, 80)
  expect([older.status, newer.status, hiddenLine.status]).toEqual([status.normal, status.be_selected, status.normal])

  engine._curDrawingToolType = T.ERASER
  const finger = touchAt(110, 80)
  // The eraser deletes as the finger comes down, before any movement. The drag that follows
  // scrolls the chart by 150 - 110 = 40 px and erases nothing more, although the newer line is
  // under the finger.
  expect(_drawObjArray).toEqual([newer, hiddenLine])
  finger.moveTo(150, 80)
  finger.lift(100)
  expect(panel.xOffset).toBe(1040)
})

test('each tap adds a point to a drawing, and a movement of the finger during the tap adds none', async () => {
  engine._curDrawingToolType = T.SLASH
  const finger = touchAt(60, 60)
  expect(finger.moveTo(100, 100)).toBe(false)
  finger.lift()
  // The first tap creates both points at the same place. The second one is a preview until the
  // next tap fixes it, which also completes the line and moves it into `_drawObjArray`.
  expect(engine._curDrawingObj?.points.map(({ y }) => y)).toEqual([60, 60])
  onMessage.mockClear()
  tapAt(160, 100)
  await nextTask()
  expect(sentMessages().slice(-3)).toEqual(['TOUCH_DRAW_OBJ', 'TOOL_DRAW_CUD', 'TOOL_DRAW_OBJ_SELECTED'])
  expect([engine._curDrawingObj, panel.xOffset, _drawObjArray.length]).toEqual([null, 1000, 1])
})

test.each([
  ['the line tool', T.SLASH, 0],
  ['the line tool after its first point', T.SLASH, 1],
  ['the brush', T.FREE_LINE_DRAWING, 0],
])('with %s active, two fingers zoom the chart and add no point', (_, tool, taps) => {
  engine._curDrawingToolType = tool
  for (let i = 0; i < taps; i++) tapAt(60, 60)
  // Copies the coordinates, so that the comparison below uses the earlier values and not the same
  // objects after a change. Without a drawing in progress the result is undefined, before and
  // after.
  const points = () => engine._curDrawingObj?.points.map(({ x, y }) => ({ x, y }))
  const previousPoints = points()
  const { rateLevel } = panel
  const first = touchAt(150, 100)
  first.moveTo(152, 101)
  const second = touchAt(200, 100)
  // The first finger may already have moved the preview point. When the second finger comes down,
  // the points must be back where they were before the touch.
  expect(points()).toEqual(previousPoints)
  second.moveTo(220, 100)
  second.moveTo(240, 100)
  expect(panel.rateLevel).toBeGreaterThan(rateLevel)
  second.lift()
  first.lift()
  expect(engine._curDrawingObj?.points.length).toBe(previousPoints?.length)
  expect([_drawObjArray.length, engine._curDrawingToolType]).toEqual([0, tool])
})

test('with a tool active, a resting finger shows a preview, not the crosshair, and adds a point when it lifts', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  engine._curDrawingToolType = T.SLASH
  tapAt(60, 60)
  const finger = touchAt(160, 100)
  // The preview point is under the finger while it is still down, and the drawing is completed
  // when it lifts.
  expect(engine._curDrawingObj?.points[1]).toMatchObject({ y: 100, ing: 0 })
  vi.advanceTimersByTime(1000)
  expect(engine.showCrossLine).toBe(false)
  finger.lift()
  expect(_drawObjArray).toHaveLength(1)
})

test('between two taps, the first point of a drawing keeps its price when the price scale changes', () => {
  engine._curDrawingToolType = T.SLASH
  tapAt(160, 60)
  const price = getValueByY(60, panel)
  // A higher bar stretches the price scale, so the same price moves down on the screen. The check
  // for more than 80 px proves that the scale has really changed; otherwise keeping the price
  // would be no achievement.
  panelPointsMap.A[Math.round((getXValueByIdx(0, panel) - 200) / panel.wItem)].h = 400
  webChart_refresh_now(panel)
  const [firstPoint, lastPoint] = engine._curDrawingObj!.points
  expect(firstPoint.y).toBeGreaterThan(80)
  expect(firstPoint.y).toBeCloseTo(getYaxisValue(Number(price), panel), 0)
  // The second point hasn't been placed yet, so it has to move along with the first one.
  expect(lastPoint).toMatchObject({ x: firstPoint.x, y: firstPoint.y })
})

test('a brush starts to draw when the finger has moved more than 5 px', () => {
  engine._curDrawingToolType = T.FREE_LINE_DRAWING
  const finger = touchAt(60, 60)
  finger.moveTo(63, 62)
  expect(engine._curDrawingObj).toBeNull()
  finger.moveTo(64, 62)
  finger.moveTo(80, 90)
  // This position is outside the chart and adds no point to the stroke, which the lifting finger
  // then completes.
  finger.moveTo(80, 600)
  expect(engine._curDrawingObj?.points).toHaveLength(3)
  finger.lift()
  expect([engine._curDrawingObj, _drawObjArray.length]).toEqual([null, 1])
})

test('a tap on an event marker opens the details of the event, and the next touch closes them', () => {
  const eventLayer = Object.assign(createNewDrawingObj(T.KLINE_EVENT, panel), { draw_where: 'A' })
  const [close, click] = [vi.fn(), vi.fn()]
  // The marker covers the part of the panel left of x 100, so the first touch hits it and the
  // second one doesn't.
  indexModules.register([T.KLINE_EVENT], { draw() {}, isMouseIn: (x) => x < 100, close, click })
  indexDataMap[eventLayer.name] = {}
  _drawObjArray.push(eventLayer)
  tapAt(50, 50)
  // The simulated touch causes no click by itself, so the test sends the one that a browser sends
  // after a tap. The details open with the click, not with the touch.
  document.elementFromPoint(50, 50)?.dispatchEvent(new MouseEvent('click', { clientX: 50, clientY: 50, bubbles: true }))
  tapAt(200, 50)
  document
    .elementFromPoint(200, 50)
    ?.dispatchEvent(new MouseEvent('click', { clientX: 200, clientY: 50, bubbles: true }))
  // The first touch is on a marker, so `close` also gets the marker and the position in the panel.
  // The second touch hits nothing, so `close` gets just the panel, and its click opens nothing.
  expect(close.mock.calls).toEqual([[panel, eventLayer, 50, 50], [panel]])
  expect(click.mock.calls).toEqual([[50, 50, eventLayer, panel]])
})
