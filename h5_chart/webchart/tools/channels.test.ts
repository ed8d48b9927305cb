/*
 * Checks how channels react to drags and touches, and how a line is fitted to bar prices. The
 * tools are looked up by type in `drawToolModules`, where a tool file registers its tools when it
 * is imported, hence the imports without names. The channel tests start from the same three
 * points, which `addChannel` puts into a new drawing and paints on the panel made for that test. A
 * drag is simulated by setting `edit_status` to a handle and then calling `drawInEditMode` with
 * offsets. The test of `fitLine` works on bars alone.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { drawToolModules } from '../objects/kinds'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import type { _PanelParam, DrawObj } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { magnetType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import './channel_equidistant'
import { fitLine } from './channel_regression'
import './channel_sloped'

const ctx = document.createElement('canvas').getContext('2d')!
let panel: _PanelParam

beforeEach(() => {
  panel = addPanel('main', makeBars(100), { wItem: 10 })
})
afterEach(clearCharts)

/** Adds a channel whose first line rises to the right. The third point was tapped to the right of the second one. */
function addChannel(type: number, options: Partial<DrawObj> = {}): DrawObj {
  const drawing = createNewDrawingObj(type, panel)
  drawing.points = [
    { x: 100, y: 150, ing: 1 },
    { x: 200, y: 100, ing: 1 },
    { x: 240, y: 180, ing: 1 },
  ]
  // `options` comes last, so a test can switch the extensions back on.
  Object.assign(drawing, { extendLeft: false, extendRight: false }, options)
  drawToolModules.find(type)?.draw(ctx, drawing, panel)
  return drawing
}

/** Returns both lines as texts, each from the side of point 1 to the side of point 2. */
const linesOf = ({ assistSelect }: DrawObj) =>
  (assistSelect as { x: number; y: number }[][])
    .slice(0, 2)
    .map((line) => line.map(({ x, y }) => `${x} ${y}`).join(' - '))

// Every row drags one handle by 20 px to the right and 10 px down. In the first row, point 1 goes
// to (120, 160), so the first line rises by 60 and the second one has to start at 180 + 60 = 240.
// In the last row, the corner goes down from 130 to 140 and point 1 goes up from 150 to 140.
test.each<[string, number, number, string, string]>([
  ['stays parallel when point 1 moves', T.EQUIDISTANT_CHANNEL, 0, '120 160 - 200 100', '120 240 - 200 180'],
  ['moves both right ends with point 3', T.EQUIDISTANT_CHANNEL, 2, '100 150 - 220 110', '100 230 - 220 190'],
  ['changes its width with its first line', T.EQUIDISTANT_CHANNEL, 4, '100 160 - 200 110', '100 230 - 200 180'],
  ['changes its width with its second line', T.EQUIDISTANT_CHANNEL, 5, '100 150 - 200 100', '100 240 - 200 190'],
  ['keeps a flat bottom when point 3 moves', T.FLAT_TOP_BOTTOM, 2, '100 150 - 220 100', '100 190 - 220 190'],
  ['lowers its flat bottom with the corner', T.FLAT_TOP_BOTTOM, 3, '120 150 - 200 100', '120 190 - 200 190'],
  ['mirrors point 2 on the second line', T.DISJOINT_CHANNEL, 1, '100 150 - 220 110', '100 130 - 220 170'],
  ['mirrors the corner on the first line', T.DISJOINT_CHANNEL, 3, '120 140 - 200 100', '120 140 - 200 180'],
])('a dragged channel %s', (_name, type, handle, ...lines) => {
  const drawing = addChannel(type)
  drawing.edit_status = handle
  drawToolModules.find(type)?.drawInEditMode?.(ctx, drawing, panel, 20, 10, 0, 0)
  expect(linesOf(drawing)).toEqual(lines)
})

test.each([1, 2, 4])("the magnet doesn't change the shape of a channel while handle %i is dragged", (handle) => {
  webChart_RedrawPanel(panel)
  const drawing = addChannel(T.EQUIDISTANT_CHANNEL)
  // Both are functions because they are measured again after the drag. They start at -50 and 80.
  const rise = () => drawing.points[1].y - drawing.points[0].y
  const width = () => drawing.points[2].y - drawing.points[1].y
  const previousSizes = [rise(), width()]
  Object.assign(panel, { magnet_type: magnetType.STRONG })
  drawing.edit_status = handle
  drawToolModules.find(drawing.type)?.drawInEditMode?.(ctx, drawing, panel, 0, 7, 0, 0)
  // Handle 4 drags the first line and so changes the width; the rise has to stay. For the other
  // two handles, it's the width that has to stay.
  expect(handle === 4 ? rise() : width()).toBeCloseTo(previousSizes[handle === 4 ? 0 : 1], 6)
})

test('the eraser hits the whole area between the lines of a channel, also in a corner of the plot', () => {
  const drawing = addChannel(T.EQUIDISTANT_CHANNEL, { extendRight: true, extendLeft: true })
  const tool = drawToolModules.find(drawing.type)!
  // At x = 345 the extended lines are at 27.5 and 107.5, and at x = 4 they are at 198 and 278.
  // Both places are beyond points 1 and 2, so they count only if the area is extended too.
  const pointsInChannel = [
    [150, 145],
    [345, 60],
    [4, 250],
  ]
  // At x = 150 the lines are at 125 and 205, so the two added places are just outside, above and
  // below.
  const touchPoints = [...pointsInChannel, [150, 90], [150, 240]]
  expect(touchPoints.map(([x, y]) => tool.isMouseIn?.(x, y, drawing, panel))).toEqual(touchPoints.map(() => false))
  expect(touchPoints.map(([x, y]) => tool.isEraserIn?.(x, y, drawing, panel))).toEqual([true, true, true, false, false])
})

test.each<[string, number[], { slope: number; startPrice: number; deviation: number }]>([
  ['change direction', [1, 3, 2], { slope: 0.5, startPrice: 1.5, deviation: 0.612372 }],
  ['lie on a line', [1, 2, 3], { slope: 1, startPrice: 1, deviation: 0 }],
])('fitLine fits a line to closing prices that %s', (_name, closes, { slope, startPrice, deviation }) => {
  // Leaves one bar on either side of the fitted range.
  const bars = makeBars(closes.length + 2)
  closes.forEach((c, i) => {
    // Bars run from the newest to the oldest, so the first price goes to the highest index. The
    // highs mirror the closing prices, which gives the second fit below a known result.
    bars[closes.length - i] = { ...bars[0], c, h: 100 - c }
  })
  const barRange = { newest: 1, oldest: closes.length }
  const line = fitLine(bars, barRange, 'c')
  expect([line.slope, line.startPrice]).toEqual([slope, startPrice].map((value) => expect.closeTo(value, 9)))
  expect(line.deviation).toBeCloseTo(deviation, 6)
  // For the prices 1, 3, 2 the mirrored line has the slope -0.5 and starts at 98.5, which shows
  // that the field name selects the price.
  expect(fitLine(bars, barRange, 'h')).toMatchObject({
    slope: expect.closeTo(-slope),
    startPrice: expect.closeTo(100 - startPrice),
  })
})
