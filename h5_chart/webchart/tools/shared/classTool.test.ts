/*
 * Tests the geometry, hit test and error handling that drawing tools inherit from their base
 * class. Each test gets a new panel and drawing, while one tool and one canvas context serve all
 * tests. Methods that need the state of a paint run inside `whilePainting`; the others are called
 * on the tool directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createNewDrawingObj } from '../../objects/drawObj'
import { engine } from '../../state/engine'
import type { _PanelParam, DrawObj, Point } from '../../state/records'
import { addPanel, clearCharts } from '../../testing/fixtures'
import { webChart_ToolType } from '../../vocabulary/toolTypes'
import { Chart_DrawTools_common_channel } from './classTool'

let panel: _PanelParam
let drawing: DrawObj
const ctx = document.createElement('canvas').getContext('2d')!

/** Runs a function while the tool paints a drawing, because some methods of the base class only work during a paint. */
class ToolUnderTest extends Chart_DrawTools_common_channel {
  callback = (): unknown => undefined
  result: unknown
  protected render(): void {
    this.result = this.callback()
  }
  /**
   * `init` calls `render` synchronously, which runs the callback and stores its result. If the
   * callback throws, `init` logs the error, and `result` keeps its earlier value.
   */
  whilePainting<Result>(callback: (tool: this) => Result): Result {
    this.callback = () => callback(this)
    this.init(ctx, drawing, panel)
    return this.result as Result
  }
}
const tool = new ToolUnderTest()

beforeEach(() => {
  // The panel is offset on the canvas, yet the expected points below range from 0 to 300 and from
  // 0 to 200, because they are relative to the panel.
  panel = addPanel('main', [], { x: 20, y: 100, width: 300, height: 200 })
  drawing = createNewDrawingObj(webChart_ToolType.CURVE, panel)
})
afterEach(() => {
  clearCharts()
  engine._displayCtx = null
  vi.restoreAllMocks()
})

const at = (x: number, y: number) => ({ x, y })

// The falling line has the slope 0.5, so it meets x = 0 at y = 50 and x = 300 at y = 200. The line
// outside the panel ends on the extended bottom and left edges. In mode 1, the rising line ends 50
// px above the panel.
test.each<[string, Point, Point, 1 | 2, Point[]]>([
  ['horizontal', at(10, 50), at(90, 50), 1, [at(0, 50), at(300, 50)]],
  ['vertical', at(10, 50), at(10, 90), 2, [at(10, 0), at(10, 200)]],
  ['falling', at(100, 100), at(200, 150), 2, [at(0, 50), at(300, 200)]],
  ['outside the panel', at(0, 250), at(50, 300), 2, [at(-50, 200), at(0, 250)]],
  ['rising, for a fill', at(100, 100), at(200, 0), 1, [at(0, 200), at(250, -50)]],
  ['given by two equal points', at(40, 40), at(40, 40), 1, [at(40, 40), at(40, 40)]],
])('getPointsByGradient returns the ends of a line that is %s', (_name, p1, p2, mode, expected) => {
  expect(tool.whilePainting(() => tool.getPointsByGradient(p1, p2, mode).list)).toEqual(expected)
})

// An end at x = 0.4 still counts as lying on the left edge. A point below the panel lies on no
// edge, so no corner is added for it.
test.each<[string, Point, Point, Point[]]>([
  ['left to the top edge', at(0, 80), at(120, 0), [at(0, 0)]],
  ['bottom to the right edge', at(120, 200), at(300, 80), [at(300, 200)]],
  ['left to the right edge', at(0, 80), at(300, 90), []],
  ['left to the left edge', at(0, 20), at(0.4, 80), []],
  ['bottom edge to a point below the panel', at(190, 200), at(300, 270), []],
])(
  'a path along the panel border from the %s includes a corner only between neighbouring edges',
  (_name, start, end, corners) => {
    const lineTo = vi.spyOn(ctx, 'lineTo')
    tool.whilePainting(() => tool.addCanvasanglePoint(start, end))
    // Only corners are expected: the method adds neither `start` nor `end` to the path.
    expect(lineTo.mock.calls).toEqual(corners.map(({ x, y }) => [x, y]))
  },
)

test('findRightSidePoint returns the point on the panel border towards which a line leads', () => {
  const borderPoints = [at(50, 0), at(50, 200)]
  // The line leads from the second argument to the first, here upwards from y = 90 to y = 40.
  // `toBe` requires the border point itself, not a copy.
  expect(tool.findRightSidePoint(at(50, 40), at(50, 90), borderPoints)).toBe(borderPoints[0])
  expect(tool.findRightSidePoint(at(50, 90), at(50, 40), borderPoints)).toBe(borderPoints[1])
  expect(tool.findRightSidePoint(at(10, 90), at(50, 40), [at(0, 9), at(300, 9)])).toEqual(at(0, 9))
})

test('findIntersectionPoint returns the foot of a perpendicular, also for vertical lines and equal points', () => {
  // Two equal points give no direction, and are treated like a vertical line: the foot is (10, 25)
  // in both cases.
  const feet = [at(20, 10), at(10, 30), at(10, 10)].map((b) => tool.findIntersectionPoint(at(10, 10), b, at(15, 25)))
  expect(feet).toEqual([at(15, 10), at(10, 25), at(10, 25)])
})

test('a touch hits the first handle that is at most 12 px away in both directions', () => {
  drawing.points = [at(50, 50), at(60, 50)]
  // x = 62 is within 12 px of both handles, and the first one wins. The hit also stores the
  // handle's index in `edit_status`.
  expect([tool.mouse_isIn_point(62, 62, drawing), drawing.edit_status]).toEqual([true, 0])
  expect([tool.mouse_isIn_point(63, 50, drawing), drawing.edit_status]).toEqual([true, 1])
  expect(tool.mouse_isIn_point(73, 50, drawing)).toBe(false)
})

test('deduplicationArrayByKey treats "0.5" and 0.5 as equal', () => {
  const levels = [{ val: 0.5 }, { val: '0.5' }, { val: 1 }]
  // The first of the equal entries is kept, with its value still a number.
  expect(tool.deduplicationArrayByKey(levels, 'val')).toEqual([levels[0], levels[2]])
})

test('an error while painting is logged, and the tool keeps no reference to the drawing and its panel', () => {
  const reportError = vi.spyOn(console, 'error').mockImplementation(() => {})
  tool.whilePainting(() => {
    throw new Error('damaged')
  })
  expect(reportError).toHaveBeenCalledOnce()
  // The references are cleared even though `render` didn't complete.
  expect([tool.ctx, tool.drawObj, tool.panelParam]).toEqual([undefined, undefined, undefined])
})
