import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { getValueByY, getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx, webChart_SetMainPanelXOffset } from '../axes/viewport'
import { HISTORY_EVENTS, webchart_history_center } from '../history/log'
import { createNewDrawingObj } from '../objects/drawObj'
import { drawToolModules, indexModules } from '../objects/kinds'
import { webChartUnselectedAll } from '../objects/selection'
import { contentOf } from '../objects/transientState'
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
import { holdAt, tapAt, touchAt } from '../testing/touches'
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
const app = vi.fn<MsgHandler>()
const names = new Map(Object.entries(webChart_msgType).map(([name, code]) => [code, name]))
/** What the app has been told, without the steps of the finger. */
const told = () =>
  app.mock.calls
    .filter(([type]) => type !== webChart_msgType.CHART_TOUCH_MOVE && type !== webChart_msgType.NEW_DATA)
    .map(([type, data]) => (typeof data === 'object' ? names.get(type) : `${names.get(type)} ${data}`))
const nextTask = () => new Promise((done) => setTimeout(done))

type Place = [x: number, y: number]

/** A line between two points, or one point, that shows nothing but can be touched. */
const draw = (_ctx: CanvasRenderingContext2D, obj: DrawObj) => {
  obj.assistSelect = obj.points.length > 1 ? [obj.points.slice(0, 2)] : []
}
drawToolModules.register([T.SLASH, T.TEXT, T.NOTE, T.FREE_LINE_DRAWING], {
  draw,
  drawInEditMode: (ctx, obj, on, dx, dy) => editGraph(ctx, obj, on, dx, dy, draw),
  isMouseIn,
})

beforeAll(() => {
  startChartPage()
  webChart_registerMsgHandler('test', app)
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
beforeEach(() => {
  panel = webChart_CreatePanelParam('A', { stock: { symbolId: 'S' } })
  // A test before may have left the container as high as in full screen.
  webChart_LayoutPanel(panel)
  panelPointsMap.A = makeBars(500)
  webChart_SetMainPanelXOffset(panel, 1000)
  webChart_refresh_now(panel)
  Object.assign(engine, { _curDrawingToolType: T.CROSSHAIR, _chartFullScreen: fullScreenMode.VERTICAL })
  app.mockClear()
})
afterEach(async () => {
  vi.useRealTimers()
  await nextTask()
  services.stopInertia()
  clearCharts()
  webchart_history_center.cleanAll()
  Object.assign(engine, { _curDrawingObj: null, _prevClickedDrawObjName: null })
})

/** A drawing with anchors at these places of the panel, snapped to the slots. */
function addDrawing(type: number, ...places: Place[]): DrawObj {
  const obj = createNewDrawingObj(type, panel)
  obj.status = status.normal
  obj.points = places.map(([x, y]) => {
    const xIdx = Math.round((getXValueByIdx(0, panel) - x) / panel.wItem)
    return { x, y, xIdx, t: panelPointsMap.A[xIdx].t, yPrice: getValueByY(y, panel) }
  })
  _drawObjArray.push(obj)
  webChart_refresh_now(panel)
  return obj
}
const anchors = ({ points }: DrawObj) => points.map(({ t, yPrice }) => [t, yPrice])

test('a finger that rests shows the crosshair, which follows it and goes with the next tap', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const finger = touchAt(100, 100)
  vi.advanceTimersByTime(300)
  // None rests quite still.
  finger.moveTo(105, 104)
  vi.advanceTimersByTime(199)
  expect(engine.showCrossLine).toBe(false)
  vi.advanceTimersByTime(1)
  expect(engine.webchartContainerAreaMouseMove_event).toMatchObject({ offsetX: 105, offsetY: 104 })
  const { xOffset } = panel
  expect(finger.moveTo(300, 120)).toBe(false)
  finger.moveTo(120, 120)
  finger.lift()
  expect(engine.showCrossLine).toBe(true)
  expect(panel.xOffset, 'the chart stays').toBe(xOffset)
  tapAt(100, 100)
  expect(told()).toEqual([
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

test.each<[string, () => { lift(): void }]>([
  [
    'moves',
    () => {
      const finger = touchAt(200, 150)
      finger.moveTo(208, 150)
      finger.moveTo(200, 150)
      return finger
    },
  ],
  [
    'is joined by another',
    () => {
      const [first, second] = [touchAt(200, 150), touchAt(300, 150)]
      return { lift: () => [second, first].forEach((finger) => void finger.lift()) }
    },
  ],
  [
    'lifts',
    () => {
      tapAt(200, 150)
      return { lift() {} }
    },
  ],
  ['rests on the price axis', () => touchAt(panel.width - 5, 100)],
  ['holds a drawing', () => touchAt(110, 60)],
])('no crosshair under a finger that %s', (_, touch) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  addDrawing(T.SLASH, [60, 60], [160, 60])
  const fingers = touch()
  vi.advanceTimersByTime(1000)
  expect(engine.showCrossLine).toBe(false)
  fingers.lift()
})

test('a drawing follows the finger, tells the app, and goes back with undo', async () => {
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  const before = anchors(line)
  const finger = holdAt(160, 100)
  expect(line.status).toBe(status.edit_ing)
  expect(finger.moveTo(200, 130)).toBe(false)
  finger.moveTo(200, 140)
  finger.lift()
  await nextTask()
  expect(told()).toEqual(['CLICK_BLANK_SPACE 1', 'TOUCH_DRAW_OBJ', 'TOOL_DRAW_OBJ_SELECTED', 'TOOL_DRAW_CUD'])
  expect([line.status, engine._curEditDrawObj, panel.xOffset]).toEqual([status.be_selected, null, 1000])
  expect(line.points[0]).toMatchObject({ t: before[0][0], yPrice: before[0][1] })
  expect(line.points[1].t! - Number(before[1][0])).toBe(Math.round(40 / panel.wItem) * 3_600_000)
  expect(getYaxisValue(Number(line.points[1].yPrice), panel)).toBeCloseTo(140, 0)

  webchart_history_center.cancel('A')
  expect(anchors(line)).toEqual(before)
})

test('in the small view, a thumb that scrolls the page takes no line along, until a tap has selected it', () => {
  engine._chartFullScreen = fullScreenMode.NONE
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  const before = anchors(line)
  const drag = () => {
    const finger = touchAt(110, 80)
    const isPageFree = finger.moveTo(112, 130)
    finger.lift(100)
    return [isPageFree, JSON.stringify(anchors(line)) !== JSON.stringify(before)]
  }
  expect([drag(), line.status]).toEqual([[true, false], status.normal])
  tapAt(110, 80)
  expect(drag()).toEqual([false, true])
})

test('two taps that a busy phone hears at once select only what the second one means', async () => {
  addDrawing(T.SLASH, [60, 60], [160, 100])
  tapAt(110, 80)
  tapAt(300, 150)
  await nextTask()
  expect(told().at(-1)).toBe('CLICK_BLANK_SPACE 5')
})

test.each<[string, Place, number[], [number, number], _PanelParam['magnet_type']?]>([
  ['strays in a tap on a handle', [160, 100], [107, 102], [0, 0], magnetType.STRONG],
  ['strays in a tap on the line', [110, 80], [73, 80], [0, 0], magnetType.STRONG],
  ['has gone 8 px', [160, 100], [108], [0, 0]],
  ['has gone one more', [160, 100], [108, 109], [0, 1]],
  ['goes far at once', [160, 100], [138], [0, 30]],
  ['takes the whole line', [110, 80], [72, 50], [-22, -22]],
  ['moves a handle a little after all', [160, 100], [140, 106], [0, -2]],
  ['brings a handle back', [160, 100], [108, 140, 108], [0, 0], magnetType.STRONG],
])('a finger that %s: the ends of the line move with it, and undo knows of it', async (_, from, way, moved, magnet) => {
  panel.magnet_type = magnet ?? magnetType.NONE
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  const before = contentOf(line)
  const finger = touchAt(...from)
  for (const y of way) finger.moveTo(from[0], y)
  finger.lift()
  await nextTask()
  const heights = line.points.map(({ yPrice }) => Math.round(getYaxisValue(Number(yPrice), panel)))
  expect(heights).toEqual([60 + moved[0], 100 + moved[1]])
  const isMoved = moved[1] !== 0
  expect(webchart_history_center.data.A?.h.length ?? 0).toBe(isMoved ? 1 : 0)
  expect([JSON.stringify(contentOf(line)) !== JSON.stringify(before), told().includes('TOOL_DRAW_CUD')]).toEqual([
    isMoved,
    isMoved,
  ])
  expect(line.status).toBe(status.be_selected)
})

test('two fingers zoom when the first has come down on a drawing, which stands where it stood', async () => {
  const [line, other] = [addDrawing(T.SLASH, [60, 60], [160, 100]), addDrawing(T.SLASH, [60, 160], [160, 200])]
  tapAt(110, 180)
  await nextTask()
  const before = [line, other].map(anchors)
  const { rateLevel } = panel
  const first = touchAt(110, 80)
  first.moveTo(115, 85)
  const second = touchAt(200, 80)
  for (const x of [220, 240]) second.moveTo(x, 80)
  expect(panel.rateLevel).toBeGreaterThan(rateLevel)
  second.lift()
  // The finger that is left does nothing more.
  first.moveTo(180, 140)
  first.lift()
  await nextTask()
  expect([line, other].map(anchors)).toEqual(before)
  expect([line.status, other.status, engine._curEditDrawObj]).toEqual([status.normal, status.be_selected, null])
  expect(webchart_history_center.data.A).toBeUndefined()
})

test('once a drawing has gone with the finger, another one neither zooms nor makes it jump', () => {
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  const { rateLevel } = panel
  const first = holdAt(160, 100)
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

test('a finger on a chart that coasts flicks it on, and takes no drawing along', async () => {
  const line = addDrawing(T.SLASH, [-900, 60], [900, 60])
  const before = anchors(line)
  const fling = (y: number) => {
    const finger = touchAt(200, y)
    for (const x of [220, 240]) finger.moveTo(x, y)
    finger.lift()
  }
  fling(150)
  await new Promise(requestAnimationFrame)
  const { xOffset } = panel
  fling(60)
  expect([anchors(line), panel.xOffset - xOffset, line.status]).toEqual([before, 40, status.normal])
})

test('a tap that strays flicks no chart on, which the next tap would only stop', async () => {
  const line = addDrawing(T.SLASH, [-900, 60], [900, 60])
  const finger = touchAt(200, 150)
  finger.moveTo(205, 152)
  finger.lift()
  await new Promise(requestAnimationFrame)
  tapAt(200, 60)
  expect([panel.xOffset, line.status]).toEqual([1005, status.be_selected])
})

test.each([
  ['the eraser', T.ERASER],
  ['a line', T.SLASH],
  ['nothing', T.CROSSHAIR],
])(
  'a chart that fades while other bars load still follows the finger, which draws and moves nothing with %s in hand',
  (_, tool) => {
    const line = addDrawing(T.SLASH, [60, 60], [160, 100])
    const before = anchors(line)
    engine._curDrawingToolType = tool
    webChart_ShowLoading('A', true, loadType.first)
    const finger = touchAt(160, 100)
    finger.moveTo(200, 100)
    finger.lift(100)
    tapAt(200, 100)
    expect(webChart_addImage('A', { imgUrl: 'data:,', width: 90, height: 60, ratio: 1.5 })).toBe(false)
    expect([panel.xOffset, anchors(line), _drawObjArray, engine._curDrawingObj]).toEqual([1040, before, [line], null])
    webChart_ShowLoading('A', false)
    tapAt(200, 100)
    expect([_drawObjArray.length > 0, engine._curDrawingObj !== null]).toEqual([tool !== T.ERASER, tool === T.SLASH])
  },
)

test('while a point is held, the other one keeps its price and time, whatever the market does', () => {
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  const [fixedPoint] = anchors(line)
  const finger = touchAt(160, 100)
  panelPointsMap.A[Math.round((getXValueByIdx(0, panel) - 200) / panel.wItem)].h = 400
  webChart_refresh_now(panel)
  finger.moveTo(170, 110)
  finger.lift()
  expect(anchors(line)[0]).toEqual(fixedPoint)
})

test.each([
  ['the bars go', () => webChart_ClearPointsInPanel('A'), true],
  ['undo takes it', () => webchart_history_center.cancel('A'), false],
  [
    'the chart fills the screen',
    () => {
      webChart_ToggleFullScreen(fullScreenMode.VERTICAL)
      webChart_ToggleFullScreen(fullScreenMode.NONE)
    },
    true,
  ],
  ['all drawings are locked', () => webChart_SetEditLock('A', true), true],
  ['a tool is taken in hand', () => webChart_SetCurrentToolType(T.SLASH), true],
  [
    'the phone turns',
    async () => {
      const { style } = engine._parentDiv!
      style.width = '300px'
      await new Promise((done) => setTimeout(done, 50))
      style.width = ''
    },
    true,
  ],
])('a held drawing keeps its prices and times when %s', async (_, happens, stays) => {
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  webchart_history_center.set('A', line.name, HISTORY_EVENTS.ADD_TOOL, { drawObj: line, panelParam: panel })
  const before = anchors(line)
  const finger = touchAt(160, 100)
  finger.moveTo(200, 130)
  await happens()
  panelPointsMap.A = makeBars(300)
  webChart_refresh_now(panel)
  finger.moveTo(220, 140)
  finger.lift()
  expect(anchors(line)).toEqual(before)
  expect([_drawObjArray.includes(line), line.status, engine._curEditDrawObj]).toEqual([stays, status.normal, null])
  expect(webchart_history_center.data.A.h).toHaveLength(1)
})

test('undo takes a drawing out of the hand, and then takes back its last step', () => {
  const [line, other] = [addDrawing(T.SLASH, [60, 60], [160, 100]), addDrawing(T.SLASH, [60, 160], [160, 200])]
  const before = anchors(line)
  const colours = { from: { lineColor: '#111111' }, to: { lineColor: '#222222' } }
  Object.assign(line, colours.to)
  webchart_history_center.set('A', line.name, HISTORY_EVENTS.CHANGE, colours)
  webChart_DeleteGraph(other)
  const finger = touchAt(160, 100)
  finger.moveTo(200, 140)
  webchart_history_center.cancel('A')
  const selected = () => _drawObjArray.filter((obj) => obj.status !== status.normal).map(({ name }) => name)
  expect(selected()).toEqual([other.name])
  webchart_history_center.cancel('A')
  // As open settings do.
  line.lineWidth = 4
  finger.moveTo(200, 180)
  finger.lift()
  expect([anchors(line), selected()]).toEqual([before, []])
  expect(line).toMatchObject({ lineColor: '#111111', lineWidth: 4 })
})

test('a drawing is let go when the finger leaves the chart, or the system takes the touch away', () => {
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  const finger = holdAt(160, 100)
  finger.moveTo(200, 130)
  finger.moveTo(200, 600)
  finger.lift()
  expect([line.status, engine._curEditDrawObj]).toEqual([status.be_selected, null])
  expect(getYaxisValue(Number(line.points[1].yPrice), panel)).toBeCloseTo(130, 0)
  const taken = touchAt(200, 130)
  taken.moveTo(220, 150)
  taken.cancel()
  expect([line.status, engine._curEditDrawObj]).toEqual([status.be_selected, null])
  // Both moves can be taken back.
  expect(webchart_history_center.data.A.h).toHaveLength(2)
})

test('a small window shows what a finger hides, on the other side of the chart, until it lifts', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  addDrawing(T.SLASH, [60, 60], [160, 100])
  const find = () => document.querySelector<HTMLElement>('.mini-window')
  const finger = touchAt(160, 100)
  vi.advanceTimersByTime(49)
  expect(find()).toBeNull()
  vi.advanceTimersByTime(1)
  expect(find()?.style).toMatchObject({ left: 'auto', right: `${panel.y_axis.width + 4}px` })
  finger.moveTo(250, 100)
  expect(find()?.style).toMatchObject({ left: '4px', right: 'auto' })
  const { firstElementChild: canvas } = find()!
  finger.lift()
  expect([find(), canvas]).toMatchObject([null, { width: 0 }])
})

test.each([
  ['the drawing', (line: DrawObj) => Object.assign(line, { lock: true })],
  ['the panel', () => Object.assign(panel, { draw_edit_lock: true })],
])('with a lock on %s, a tap selects a drawing, and a drag moves the chart', (_, lock) => {
  const line = addDrawing(T.SLASH, [60, 60], [160, 100])
  lock(line)
  const before = anchors(line)
  const finger = touchAt(160, 100)
  finger.moveTo(200, 100)
  finger.lift(100)
  expect([line.status, anchors(line), panel.xOffset, told()]).toEqual([status.normal, before, 1040, []])
  tapAt(200, 100)
  expect(told()).toEqual(['CLICK_BLANK_SPACE 1', 'TOUCH_DRAW_OBJ', 'TOOL_DRAW_OBJ_SELECTED'])
  expect(line.status).toBe(status.be_selected)
})

test.each<[string, () => unknown, 'the indicator' | 'nothing' | 'the line']>([
  ['taps', () => tapAt(200, 150), 'the indicator'],
  ['taps twice', () => [tapAt(200, 150), tapAt(200, 150)], 'the indicator'],
  [
    'trembles in a tap',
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
    'stops the chart that it has flung',
    async () => {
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
    'is joined by another',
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
      engine.showCrossLine = true
      tapAt(200, 150)
    },
    'nothing',
  ],
])('a finger on an indicator that %s', async (_, touch, selected) => {
  const line = addDrawing(T.SLASH, [60, 60], [160, 60])
  tapAt(110, 60)
  const indicator = Object.assign(createNewDrawingObj(T.INDEX_TREND_MA, panel), { draw_where: 'A' })
  indexModules.register([T.INDEX_TREND_MA], { draw() {}, isMouseIn: (_x, y) => y > 100 })
  indexDataMap[indicator.name] = {}
  _drawObjArray.push(indicator)
  await touch()
  const isSelected = (obj: DrawObj) => obj.status === status.be_selected
  expect([isSelected(indicator), isSelected(line)]).toEqual([selected === 'the indicator', selected === 'the line'])
})

test('a handle on show is taken before newer drawings that lie over it, and only a handle', () => {
  const old = addDrawing(T.SLASH, [60, 60], [160, 100])
  tapAt(110, 80)
  const young = addDrawing(T.SLASH, [60, 60], [160, 100])
  const drag = (x: number, y: number) => {
    const before = [old, young].map(anchors)
    const finger = touchAt(x, y)
    finger.moveTo(x + 30, y + 20)
    finger.lift()
    return [old, young].map((line, i) => anchors(line).map((anchor, k) => anchor[1] !== before[i][k][1]))
  }
  expect(drag(160, 100)).toEqual([
    [false, true],
    [false, false],
  ])
  expect(drag(100, 76)).toEqual([
    [false, false],
    [true, true],
  ])
})

test.each([
  ['a text', T.TEXT, 5, 1],
  ['a text', T.TEXT, 6, 0],
  ['a note', T.NOTE, 0, 0],
])('%s (%i) tapped again and lifted %i px beside and above opens the editor %i times', (_, type, way, times) => {
  addDrawing(type, [100, 100])
  tapAt(100, 100)
  // As undo and another tool do.
  webChartUnselectedAll()
  tapAt(100, 100)
  const finger = touchAt(100, 100)
  expect(told()).not.toContain('DISPLAY_TEXT_INPUT')
  finger.moveTo(100 + way, 100 - way)
  finger.lift()
  expect(told().filter((name) => name === 'DISPLAY_TEXT_INPUT')).toHaveLength(times)
})

test('where drawings overlap, the finger takes the newest and the eraser the oldest', () => {
  const [old, young] = [addDrawing(T.SLASH, [60, 60], [160, 100]), addDrawing(T.SLASH, [60, 60], [160, 100])]
  const hidden = addDrawing(T.SLASH, [60, 60], [160, 100])
  hidden.symbolId = 'another'
  tapAt(110, 80)
  expect([old.status, young.status, hidden.status]).toEqual([status.normal, status.be_selected, status.normal])

  engine._curDrawingToolType = T.ERASER
  const finger = touchAt(110, 80)
  expect(_drawObjArray).toEqual([young, hidden])
  finger.moveTo(150, 80)
  finger.lift(100)
  expect(panel.xOffset).toBe(1040)
})

test('taps give a drawing its points, the finger between them nothing', async () => {
  engine._curDrawingToolType = T.SLASH
  const finger = touchAt(60, 60)
  expect(finger.moveTo(100, 100)).toBe(false)
  finger.lift()
  expect(engine._curDrawingObj?.points.map(({ y }) => y)).toEqual([60, 60])
  app.mockClear()
  tapAt(160, 100)
  await nextTask()
  expect(told().slice(-3)).toEqual(['TOUCH_DRAW_OBJ', 'TOOL_DRAW_CUD', 'TOOL_DRAW_OBJ_SELECTED'])
  expect([engine._curDrawingObj, panel.xOffset, _drawObjArray.length]).toEqual([null, 1000, 1])
})

test.each([
  ['a line', T.SLASH, 0],
  ['a line that has its first point', T.SLASH, 1],
  ['a brush', T.FREE_LINE_DRAWING, 0],
])('with %s in hand, two fingers zoom and leave no point', (_, tool, taps) => {
  engine._curDrawingToolType = tool
  for (let i = 0; i < taps; i++) tapAt(60, 60)
  const points = () => engine._curDrawingObj?.points.map(({ x, y }) => ({ x, y }))
  const before = points()
  const { rateLevel } = panel
  const first = touchAt(150, 100)
  first.moveTo(152, 101)
  const second = touchAt(200, 100)
  expect(points()).toEqual(before)
  second.moveTo(220, 100)
  second.moveTo(240, 100)
  expect(panel.rateLevel).toBeGreaterThan(rateLevel)
  second.lift()
  first.lift()
  expect(engine._curDrawingObj?.points.length).toBe(before?.length)
  expect([_drawObjArray.length, engine._curDrawingToolType]).toEqual([0, tool])
})

test('a finger that rests with a tool in hand shows the line it will make, and places the point when it lifts', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  engine._curDrawingToolType = T.SLASH
  tapAt(60, 60)
  const finger = touchAt(160, 100)
  expect(engine._curDrawingObj?.points[1]).toMatchObject({ y: 100, ing: 0 })
  vi.advanceTimersByTime(1000)
  expect(engine.showCrossLine).toBe(false)
  finger.lift()
  expect(_drawObjArray).toHaveLength(1)
})

test('between two taps the first point stays at its price, whatever the market does', () => {
  engine._curDrawingToolType = T.SLASH
  tapAt(160, 60)
  const price = getValueByY(60, panel)
  panelPointsMap.A[Math.round((getXValueByIdx(0, panel) - 200) / panel.wItem)].h = 400
  webChart_refresh_now(panel)
  const [placed, waiting] = engine._curDrawingObj!.points
  expect(placed.y).toBeGreaterThan(80)
  expect(placed.y).toBeCloseTo(getYaxisValue(Number(price), panel), 0)
  expect(waiting).toMatchObject({ x: placed.x, y: placed.y })
})

test('a brush draws once the finger has gone more than 5 px', () => {
  engine._curDrawingToolType = T.FREE_LINE_DRAWING
  const finger = touchAt(60, 60)
  finger.moveTo(63, 62)
  expect(engine._curDrawingObj).toBeNull()
  finger.moveTo(64, 62)
  finger.moveTo(80, 90)
  finger.moveTo(80, 600)
  expect(engine._curDrawingObj?.points).toHaveLength(3)
  finger.lift()
  expect([engine._curDrawingObj, _drawObjArray.length]).toEqual([null, 1])
})

test('an event marker opens with a tap, and the event closes with the next touch', () => {
  const layer = Object.assign(createNewDrawingObj(T.KLINE_EVENT, panel), { draw_where: 'A' })
  const [close, click] = [vi.fn(), vi.fn()]
  indexModules.register([T.KLINE_EVENT], { draw() {}, isMouseIn: (x) => x < 100, close, click })
  indexDataMap[layer.name] = {}
  _drawObjArray.push(layer)
  tapAt(50, 50)
  document.elementFromPoint(50, 50)?.dispatchEvent(new MouseEvent('click', { clientX: 50, clientY: 50, bubbles: true }))
  tapAt(200, 50)
  document
    .elementFromPoint(200, 50)
    ?.dispatchEvent(new MouseEvent('click', { clientX: 200, clientY: 50, bubbles: true }))
  expect(close.mock.calls).toEqual([[panel, layer, 50, 50], [panel]])
  expect(click.mock.calls).toEqual([[50, 50, layer, panel]])
})
