import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { webChart_ChangePanelRateLevel } from '../axes/viewport'
import { webchart_history_center } from '../history/log'
import { createNewDrawingObj } from '../objects/drawObj'
import { getMouseInDrawObj, isMouseInSomeObj, objectUnderFinger } from '../objects/hitTest'
import { drawToolModules } from '../objects/kinds'
import { selectObject } from '../objects/selection'
import { atRest, contentOf, isSameObject } from '../objects/transientState'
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
import { holdAt, tapAt, touchAt } from '../testing/touches'
import { webChart_DrawToolOptions } from '../vocabulary/drawToolOptions'
import { drawHideType, fullScreenMode, magnetType } from '../vocabulary/enumerations'
import { factsOf, getDrawObjTotalPointNum, isBrushStroke } from '../vocabulary/toolFacts'
import { isFixedTool, webChart_ToolType } from '../vocabulary/toolTypes'
import './all'
import { webchart_drawlTools_icon_model } from './icon'
import { removeEditText } from './shared/textEditor'

/** What a tool needs before the first tap, such as a chosen icon. */
const preparations: Readonly<Record<number, () => void>> = {
  [webChart_ToolType.ICON]: () => webchart_drawlTools_icon_model.selectIcon(3, 'icons_data_and_chart_shan'),
  [webChart_ToolType.IMAGE]: () => {
    const pixel = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA='
    Object.assign(webChart_DrawToolOptions[webChart_ToolType.IMAGE], {
      imgUrl: pixel,
      width: 60,
      height: 40,
      ratio: 1.5,
    })
  },
}

/** How many of its points have a handle, where not all do: the others only tell how wide the drawing is, or how it runs. */
const heldPoints: Readonly<Record<number, number>> = {
  [webChart_ToolType.ROTATED_RECTANGLE]: 2,
  [webChart_ToolType.OVAL]: 2,
  [webChart_ToolType.TEXT]: 0,
  [webChart_ToolType.ANCHORED_TEXT]: 0,
  [webChart_ToolType.FREE_LINE_DRAWING]: 1,
  [webChart_ToolType.HIGHLIGHTER]: 1,
}

/** The figure for developers, and volume profiles, whose body can't be moved: they have tests of their own. */
const others: readonly number[] = [
  webChart_ToolType.TEST_THREE_POINTS_TO_LINE,
  webChart_ToolType.FIXED_RANGE_VOLUME_PROFILE,
  webChart_ToolType.ANCHORED_VOLUME_PROFILE,
]

/** All that are registered, but those and what the next touch takes away. */
const tools = Object.entries<number>(webChart_ToolType).filter(
  ([, type]) => drawToolModules.find(type) && !others.includes(type) && !factsOf({ type }).isNeverHit,
)

const places: readonly Point[] = [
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

function openChart(hours = 1): void {
  panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: `H${hours}` })
  panelPointsMap.main = makeBars(500 / hours, undefined, hours * HOUR)
  webChart_refresh_now(panel)
}

function closeChart(): void {
  clearCharts()
  webchart_history_center.cleanAll()
  Object.assign(engine, { _curDrawingObj: null, _prevClickedDrawObjName: null, _prev_selected_drawobj: null })
}

const drawings = () => _drawObjArray.filter(({ type }) => type < 200)

function place(type: number): DrawObj {
  preparations[type]?.()
  webChart_SetCurrentToolType(type)
  const count = getDrawObjTotalPointNum(type) || 4
  const [first, ...rest] = places.slice(0, count)
  if (isBrushStroke({ type })) {
    const finger = touchAt(first.x, first.y)
    for (const { x, y } of rest) finger.moveTo(x, y)
    finger.lift()
    // The brush stays in hand for the next stroke.
    webChart_SetCurrentToolType()
  } else {
    for (const { x, y } of [first, ...rest]) tapAt(x, y)
    if (factsOf({ type }).canBeClosed) tapAt(first.x, first.y)
  }
  removeEditText()
  expect(drawings()).toHaveLength(1)
  return drawings()[0]
}

/** The point that goes with the body, where another one stays, or that alone can be moved. */
const bodyPoints: Readonly<Record<number, number>> = {
  [webChart_ToolType.CALLOUT]: 1,
  [webChart_ToolType.ANCHORED_VWAP]: 0,
}

function findPlace(isRight: (x: number, y: number) => boolean): Point {
  for (let y = 30; y < 260; y += 4) {
    for (let x = 30; x < panel.width - 60; x += 4) if (isRight(x, y)) return { x, y }
  }
  throw new Error('Nowhere can the drawing be taken.')
}

/** A place that moves the drawing's body, away from its handles. */
function findGrip(drawing: DrawObj): Point {
  const part = bodyPoints[drawing.type] ?? 'move'
  return findPlace((x, y) => isMouseInSomeObj(drawing, x, y, panel) && drawing.edit_status === part)
}

function drag({ x, y }: Point, dx: number, dy: number): void {
  const finger = holdAt(x, y)
  finger.moveTo(x + dx / 2, y + dy / 2)
  finger.moveTo(x + dx, y + dy)
  finger.lift()
}

/** Where it stands: at bars and prices, or on the screen. */
const standsAt = (drawing: DrawObj) =>
  isFixedTool(drawing)
    ? drawing.absolutePoints!.map(({ x, y }) => [x, y])
    : drawing.points.map(({ t, yPrice }) => [t, Number(yPrice)])

test.each(tools)('%s is placed, moved, copied, saved and erased', (_name, type) => {
  const failures = vi.spyOn(console, 'error')
  openChart()
  const drawing = place(type)
  const placed = contentOf(drawing)
  const stood = standsAt(drawing)
  expect(isSameObject(atRest(drawing), drawing), 'once it is saved, nobody has changed it').toBe(true)

  // Out and back again is no change.
  panel.magnet_type = magnetType.STRONG
  for (const grip of [findGrip(drawing), ...drawing.points.slice(0, heldPoints[type])].map(({ x, y }) => ({ x, y }))) {
    const finger = holdAt(grip.x, grip.y)
    finger.moveTo(grip.x + 40, grip.y + 20)
    finger.moveTo(grip.x, grip.y)
    finger.lift()
    removeEditText()
    expect(contentOf(drawing)).toEqual(placed)
  }
  panel.magnet_type = magnetType.NONE

  // A tap changes nothing, at any zoom.
  for (const isZoomedIn of [true, false]) {
    for (let i = 0; i < 5; i++) webChart_ChangePanelRateLevel(panel, isZoomedIn, -1)
    webChart_refresh_now(panel)
    const painted = contentOf(drawing)
    const { x, y } = findGrip(drawing)
    tapAt(x, y)
    removeEditText()
    expect(contentOf(drawing)).toEqual(painted)
    webChart_refresh_now(panel)
    expect(contentOf(drawing)).toEqual(painted)
  }

  // As a whole, and by each handle; undo takes it back to where it stood.
  drag(findGrip(drawing), 3 * panel.wItem, 15)
  const [[t], [movedTo]] = [stood, standsAt(drawing)].map((points) => points[bodyPoints[type] ?? 0])
  expect(Number(movedTo) - Number(t)).toBeCloseTo(isFixedTool(drawing) ? 3 * panel.wItem : 3 * HOUR, -1)
  webchart_history_center.cancel('main')
  expect(contentOf(drawing)).toEqual(placed)
  // A drag may take other points along, and undo brings new ones.
  const handles = drawing.points.slice(0, heldPoints[type]).map(({ x, y }) => ({ x, y }))
  for (const point of handles) {
    drag(point, -2 * panel.wItem, -12)
    expect(standsAt(drawing)).not.toEqual(stood)
    webchart_history_center.cancel('main')
    expect(contentOf(drawing)).toEqual(placed)
  }

  webChart_CopyDrawObj(drawing)
  expect(drawings()).toHaveLength(2)
  webchart_history_center.cancel('main')

  // Saved, seen in another period and on a turned phone, saved there, and back.
  const { parentElement: frame } = container
  for (const { hours, width } of [
    { hours: 2, width: 700 },
    { hours: 1, width: 390 },
  ]) {
    const saved = JSON.stringify(drawings().map(atRest))
    // It is worth as many lots as that.
    set_webchart_stock_detail_msg({ S: { symbolId: 'S', contractSize: hours } })
    closeChart()
    frame!.style.width = `${width}px`
    openChart(hours)
    BecauseCanvasElementSizeChange()
    webChart_InitDraw(JSON.parse(saved), 'main', true)
    findGrip(drawings()[0])
    expect(isSameObject(JSON.parse(saved)[0], atRest(drawings()[0])), 'nobody has changed it').toBe(true)
  }
  const [back] = drawings()
  expect(standsAt(back)).toEqual(stood)

  const grip = findGrip(back)
  panel.hide_type = drawHideType.DRAW
  expect(isMouseInSomeObj(back, grip.x, grip.y, panel)).toBe(false)
  panel.hide_type = drawHideType.NONE
  webChart_SetCurrentToolType(webChart_ToolType.ERASER)
  // Some are erased by what they enclose alone.
  const inside = findPlace((x, y) => getMouseInDrawObj(x, y, panel) === back)
  tapAt(inside.x, inside.y)
  expect(drawings()).toEqual([])
  webchart_history_center.cancel('main')
  expect(drawings()).toHaveLength(1)
  expect(failures).not.toHaveBeenCalled()
})

test.each([
  ['callout', webChart_ToolType.CALLOUT],
  ['price note', webChart_ToolType.PRICE_NOTE],
])('the box of a %s is dragged alone, and as far as the finger although the magnet is on', (_, type) => {
  openChart()
  panel.magnet_type = magnetType.STRONG
  const drawing = place(type)
  const [tip, box] = drawing.points.map(({ x, y }) => ({ x, y }))
  const grip = findPlace((x, y) => isMouseInSomeObj(drawing, x, y, panel) && drawing.edit_status === 1)
  drag(grip, 3 * panel.wItem, 15)
  const movedBox = { x: expect.closeTo(box.x + 3 * panel.wItem, 1), y: expect.closeTo(box.y + 15, 1) }
  expect(drawing.points).toMatchObject([tip, movedBox])
  drag(tip, -2 * panel.wItem, 0)
  expect(drawing.points).toMatchObject([{ x: expect.closeTo(tip.x - 2 * panel.wItem, 1) }, movedBox])
})

test('the end of an angle line, which stands at its time no more after a zoom, goes with the finger from where it is', () => {
  openChart()
  const line = place(webChart_ToolType.TREND_ANGLE)
  for (let i = 0; i < 10; i++) webChart_ChangePanelRateLevel(panel, true, -1)
  webChart_refresh_now(panel)
  const { x, y } = line.points[1]
  drag({ x, y }, 0, -20)
  expect(Math.abs(line.points[1].x - x)).toBeLessThan(panel.wItem)
  expect(line.points[1].y).toBeCloseTo(y - 20, 0)
})

test('a level angle line stays level from bar to bar, zoomed, moved and undone, and a tap changes nothing', () => {
  openChart()
  const line = place(webChart_ToolType.TREND_ANGLE)
  webChart_refresh_now(panel)
  const [start, end] = line.points
  drag({ ...end }, 0, start.y - end.y)
  const bars = () => Math.round((line.points[1].x - line.points[0].x) / panel.wItem)
  const length = bars()
  const stood = standsAt(line)
  for (const isZoomedIn of [true, false, false]) {
    for (let i = 0; i < 5; i++) webChart_ChangePanelRateLevel(panel, isZoomedIn, -1)
    webChart_refresh_now(panel)
    expect([line.angle, bars()]).toEqual([0, length])
    const before = contentOf(line)
    const grip = findGrip(line)
    tapAt(grip.x, grip.y)
    webChart_refresh_now(panel)
    expect(contentOf(line)).toEqual(before)
    drag(grip, 3 * panel.wItem, 15)
    webChart_refresh_now(panel)
    expect([line.angle, bars(), line.points[1].y]).toEqual([0, length, line.points[0].y])
    webchart_history_center.cancel('main')
    webChart_refresh_now(panel)
    expect(standsAt(line)).toEqual(stood)
  }
})

test('every handle of what is selected is taken where it is painted, whatever newer drawing lies there', () => {
  const arc = vi.spyOn(CanvasRenderingContext2D.prototype, 'arc')
  const missed: string[] = []
  for (const [name, type] of tools) {
    openChart()
    const drawing = place(type)
    const cover = createNewDrawingObj(webChart_ToolType.ICON, panel)
    Object.assign(cover, { points: [{ x: 150, y: 130 }], draw_icon_size: 2000 })
    _drawObjArray.push(cover)
    selectObject(drawing)
    arc.mockClear()
    webChart_RedrawPanel(panel)
    const handles = arc.mock.calls.filter(([, , radius]) => radius === keyPointSize / 2)
    for (const [x, y] of handles) {
      const places = [-10, 10].flatMap((way) => [
        [x + way, y],
        [x, y + way],
      ])
      if (places.some(([left, top]) => objectUnderFinger(left, top, panel) !== drawing)) missed.push(name)
    }
    closeChart()
  }
  expect(missed).toEqual([])
})
