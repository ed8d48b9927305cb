/*
 * Checks the drawing tools on two levels: first pure geometry on plain points, then whole drawings
 * on a painted panel. In the second group `add` places a drawing on slot centres, `drag` hits and
 * moves it, and `positionsOf` reads its points back. Other tests finish a drawing through
 * `finishDrawingObj`, or change the bars, the period or the offset of the panel, and compare
 * positions before and after. They share the drawing list, the bars by panel name and
 * localStorage, so the hooks build a new panel before each test and clean up after it.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { getValueByY, getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { drawToolsInEditMode } from '../objects/dispatch'
import { anchorBrushStroke, convertPanelIdxPrice2PanelXy, createNewDrawingObj } from '../objects/drawObj'
import { getMouseInDrawObj, isMouseInSomeObj } from '../objects/hitTest'
import { webChart_CopyDrawObj } from '../panels/copyDrawing'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { _drawObjArray, panelPointsMap, parentBoxInfoMap } from '../state/engine'
import type { _PanelParam, DrawObj, Point } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { webchart_drawlTools_icon_model as icons } from './icon'
import { wideArrow } from './marks'
import { apexOf } from './shape_arc'
import { ellipseEquation, ellipseThrough } from './shape_ellipse'
import { rotatedCorners } from './shape_rotate_rectangle'
import { webChart_addImage } from './shared/addImage'
import { curvePath, fitControlPoints, isNearCurve, pointOnCurve } from './shared/bezier'
import { finishDrawingObj } from './shared/lifeCycle'
import './all'
import { webChart_ZoomOutKLine } from './zoomIn'

const at = (x: number, y: number): Point => ({ x, y })
/**
 * `expect.closeTo` without a precision accepts a difference below 0.005, which absorbs rounding
 * errors from the normals and square roots.
 */
const near = ({ x, y }: Point) => ({ x: expect.closeTo(x), y: expect.closeTo(y) })

// Each row holds a function, so a calculation that throws fails only its own test. In the arc with
// a sloping base, the base is 100 long and its middle is (40, 30). Point 3 is 40 away from the
// line, along the normal (-0.6, 0.8), so the apex is (40 - 24, 30 + 32) = (16, 62).
test.each<[string, () => Point | Point[], Point | Point[]]>([
  [
    'a rotated rectangle with a vertical axis',
    () => rotatedCorners([at(50, 10), at(50, 90), at(70, 40)]),
    [at(70, 10), at(30, 10), at(30, 90), at(70, 90)],
  ],
  [
    'a rotated rectangle without width',
    () => rotatedCorners([at(0, 0), at(30, 40), at(60, 80)]),
    [at(0, 0), at(0, 0), at(30, 40), at(30, 40)],
  ],
  ['an arc with a sloping base', () => apexOf([at(0, 0), at(80, 60), at(0, 50)]), at(16, 62)],
  ['an arc with a vertical base', () => apexOf([at(50, 0), at(50, 60), at(20, 5)]), at(20, 30)],
  ['a short arrow', () => wideArrow(at(0, 0), at(50, 0)).slice(0, 4), [at(0, 0), at(30, 8), at(28, 16), at(50, 0)]],
  [
    'a long arrow',
    () => wideArrow(at(0, 0), at(0, 500)).slice(0, 4),
    [at(0, 0), at(-25, 410), at(-50, 405), at(0, 500)],
  ],
])('the outline of %s runs through the expected points', (_name, computePoints, expected) => {
  expect(computePoints()).toEqual(Array.isArray(expected) ? expected.map(near) : near(expected))
})

test('ellipseEquation returns 0 on the outline, and its result grows from the inside to the outside', () => {
  // The centre is (100, 100), and the radii are 100 and 50. The third test point is 100 * √1.02
  // from the centre on the long axis, so the equation gives 1.02 - 1 = 0.02. The centre itself
  // gives -1.
  const ellipse = ellipseThrough([at(0, 100), at(200, 100), at(30, 150)])
  const testPoints = [at(200, 100), at(100, 50), at(100 + 100 * Math.sqrt(1.02), 100), at(100, 100)]
  expect(testPoints.map(({ x, y }) => ellipseEquation(x, y, ellipse))).toEqual(
    [0, 0, 0.02, -1].map((n) => expect.closeTo(n)),
  )
})

test('a curve to a point that is months away is painted near the panel, and can be hit there', () => {
  // The parabola y = x² / 1000.
  const curve = [0, 1e6, 2e6].map((x, i) => ({ x, y: i === 2 ? 4e9 : 0 }))
  const ctx = document.createElement('canvas').getContext('2d')!
  // The spy still calls the real `lineTo`, so `path` is complete. The call shows that straight
  // segments are used for a curve this long.
  const addLine = vi.spyOn(Path2D.prototype, 'lineTo')
  const path = curvePath(curve)
  expect(addLine).toHaveBeenCalled()
  addLine.mockRestore()
  for (const [x, y, isOnCurve] of [
    [200, 40, true],
    [300, 90, true],
    [300, 100, false],
  ] as const) {
    // The default line width of 1 leaves only half a pixel on each side. At x = 300 the curve has
    // y = 90, so the point (300, 100) misses it, also with the tolerance of 2 in `isNearCurve`.
    expect(ctx.isPointInStroke(path, x, y)).toBe(isOnCurve)
    expect(ctx.isPointInStroke(curvePath([...curve].reverse()), x, y)).toBe(isOnCurve)
    expect(isNearCurve(x, y, curve, 2)).toBe(isOnCurve)
  }
})

// The descent has not converged after 3000 steps: the controls are still some tenths of a pixel
// away from an exact fit. The start at (0, 0), the factor 0.01 and the number of steps are
// therefore part of the expected result.
test('fitControlPoints returns the result of a gradient descent with 3000 steps', () => {
  const points = [at(30, 200), at(111, 140), at(200, 190), at(300, 90)]
  const controls = [at(0, 0), at(0, 0)]
  for (let step = 0; step < 3000; step++) {
    // Both errors are computed before a control point moves, so that each step uses one consistent
    // curve.
    const errors = [0.25, 0.75].map((t, i) => {
      const curvePoint = pointOnCurve([points[0], ...controls, points[3]], t)
      return { t, x: curvePoint.x - points[i + 1].x, y: curvePoint.y - points[i + 1].y }
    })
    for (const { t, x, y } of errors) {
      // The derivatives of the squared error by the two control points. For t = 0.25 they are
      // 0.84375 and 0.28125 times the error, for t = 0.75 the reverse.
      const weights = [6 * (1 - t) ** 2 * t, 6 * (1 - t) * t * t]
      for (const [i, weight] of weights.entries()) {
        controls[i].x -= 0.01 * weight * x
        controls[i].y -= 0.01 * weight * y
      }
    }
  }
  const [start, quarter, threeQuarters, end] = points
  expect(fitControlPoints(start, quarter, threeQuarters, end)).toEqual(
    controls.map(({ x, y }) => ({ x: expect.closeTo(x, 8), y: expect.closeTo(y, 8) })),
  )
})

let panel: _PanelParam
// These hooks stand at the top level, so they also run for the geometry tests above, which don't
// use the panel.
beforeEach(() => {
  panel = addPaintedPanel('main', makeBars(400), { wItem: 10, stock: { symbolId: 'S' } })
  webChart_RedrawPanel(panel)
  // Moves the slots, which are 10 px wide, so that their centres are at multiples of 10 px.
  panel.xOffset = -(panel.width - panel.y_axis.width) % 10
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  panel.offscreenCanvas.remove()
  clearCharts()
  localStorage.clear()
})

/** Adds an unselected drawing. Its points must be at the centres of slots. */
function add(type: number, positions: readonly Point[], options: Partial<DrawObj> = {}): DrawObj {
  const drawing = createNewDrawingObj(type, panel)
  const points = positions.map(({ x, y }) => {
    // Indices grow from right to left, one per slot: a point 600 px to the left of bar 0 gets
    // index 60. The index must exist in the bars, or reading `t` throws.
    const index = Math.round((getXValueByIdx(0, panel) - x) / panel.wItem)
    return { x, y, t: panelPointsMap.main[index].t, xIdx: index, yPrice: getValueByY(y, panel), ing: 0 }
  })
  // The options come last, so a test can also override the points or the status.
  Object.assign(drawing, { points, status: webChart_DrawObjStatus.normal }, options)
  _drawObjArray.push(drawing)
  webChart_RedrawPanel(panel)
  return drawing
}

/** Drags a drawing. A touch at `from` must hit it. */
function drag(drawing: DrawObj, from: Point, dx: number, dy: number): void {
  expect(isMouseInSomeObj(drawing, from.x, from.y, panel)).toBe(true)
  const ctx = panel.offscreenCanvas.getContext('2d')!
  // The first step has no offset, like a touch that has not moved yet. The second one passes the
  // whole movement at once.
  drawToolsInEditMode(ctx, drawing, panel, 0, 0, from.x, from.y)
  drawToolsInEditMode(ctx, drawing, panel, dx, dy, from.x + dx, from.y + dy)
}

/**
 * Returns the positions of the points, with each y rounded to 5 px: prices have only two decimals, which
 * shifts the points a little.
 */
const positionsOf = ({ points }: DrawObj) => points.map(({ x, y }) => [Math.round(x), 5 * Math.round(y / 5)])

// The expected pairs are points 1 and 2. The corner at (200, 100) takes its x from point 2 and its
// y from point 1, so one coordinate of each point changes. The touch at (125, 100) lies between
// the handles at x = 100 and x = 150, and moves both points.
test.each<[string, Point, number[][]]>([
  [
    'a corner that is one of its points',
    at(100, 100),
    [
      [120, 115],
      [200, 180],
    ],
  ],
  [
    'another corner',
    at(200, 100),
    [
      [100, 115],
      [220, 180],
    ],
  ],
  [
    'a side',
    at(100, 140),
    [
      [120, 100],
      [200, 180],
    ],
  ],
  [
    'its outline',
    at(125, 100),
    [
      [120, 115],
      [220, 195],
    ],
  ],
])('a drag of %s moves the expected corners of a rectangle', (_name, from, expected) => {
  // The movement of 20 px is two whole slots, so the points end at slot centres again.
  const rectangle = add(T.RECTANGLE, [at(100, 100), at(200, 180)])
  drag(rectangle, from, 20, 15)
  expect(positionsOf(rectangle)).toEqual(expected)
})

test('a dragged corner changes the width of a rotated rectangle, and a touch without movement changes nothing', () => {
  const rectangle = add(T.ROTATED_RECTANGLE, [at(100, 50), at(100, 150), at(130, 100)])
  // Point 3 is 30 px from the axis, so one corner is at (70, 50). This touch is slightly beside
  // it, and point 3 must not jump to the corner or to the touch.
  drag(rectangle, at(72, 52), 0, 0)
  expect(positionsOf(rectangle)[2]).toEqual([130, 100])
  // Now point 3 takes the position of the dragged corner, (70 - 20, 50 + 10), on the other side of
  // the axis.
  drag(rectangle, at(70, 50), -20, 10)
  expect(positionsOf(rectangle)).toEqual([
    [100, 50],
    [100, 150],
    [50, 60],
  ])
})

test('a dragged centre moves a circle, and a dragged point on the outline resizes it, even if it is small', () => {
  const circle = add(T.CIRCLE, [at(100, 100), at(110, 100)])
  // With a radius of 10 the two handles overlap. The touch is 8 px from the centre and 2 px from
  // the edge, and must get the edge handle.
  drag(circle, at(108, 100), 30, 0)
  expect(positionsOf(circle)).toEqual([
    [100, 100],
    [140, 100],
  ])
  drag(circle, at(100, 100), 30, 0)
  expect(positionsOf(circle)).toEqual([
    [130, 100],
    [170, 100],
  ])
})

test.each([true, false])('the eraser hits the inside of a shape only if the shape is filled: %s', (showBg) => {
  // The centre is (160, 100) and the radii are 100 and 60. At (120, 110) the equation gives about
  // -0.81, far from the outline, so a normal touch misses the shape even if it is filled.
  const ellipse = add(T.OVAL, [at(60, 100), at(260, 100), at(150, 160)], { showBg })
  expect(getMouseInDrawObj(120, 110, panel)).toBe(showBg ? ellipse : undefined)
  expect(isMouseInSomeObj(ellipse, 120, 110, panel)).toBe(false)
})

test('a dragged corner resizes an image, which keeps its proportions and a minimum size', () => {
  const image = add(T.IMAGE, [at(150, 100)], { width: 90, height: 60, ratio: 1.5, imgUrl: 'data:,' })
  // The opposite corner stays at (105, 70). The width grows by 30 to 120, and the ratio of 1.5
  // gives a height of 80, although the touch moved down by only 10. The centre becomes (165, 110).
  drag(image, at(195, 130), 30, 10)
  expect([image.width, image.height, ...positionsOf(image)]).toEqual([120, 80, [165, 110]])
  drag(image, at(225, 150), -200, -200)
  expect([image.width, image.height]).toEqual([15, 10])
})

test('a new image is placed in the middle of its panel, wherever the panel is on the page', () => {
  Object.assign(panel, { x: 30, y: 70 })
  webChart_addImage(panel.name, { imgUrl: 'data:,', width: 90, height: 60, ratio: 1.5, alpha: 50 })
  webChart_addImage('closed panel', { imgUrl: 'data:,', width: 90, height: 60, ratio: 1.5 })
  // The image is expected at index 1 with nothing after it, so the call with the unknown panel
  // name must not add anything.
  const [, image, ...otherObjects] = _drawObjArray
  const middle = [panel.width - panel.y_axis.width, panel.height - panel.x_axis.height].map((length) => length / 2)
  const [{ x, y }] = image.points
  // In x the image may be half a slot away from the middle, because points stand at slot centres.
  expect([Math.abs(x - middle[0]) <= panel.wItem / 2, Math.abs(y - middle[1]) < 1, otherObjects]).toEqual([
    true,
    true,
    [],
  ])
  expect(image).toMatchObject({ alpha: 50, status: webChart_DrawObjStatus.be_selected })
})

test.each(['a stroke', 'a copied stroke'])('in another period, %s of the brush keeps its shape', (strokeKind) => {
  const original = createNewDrawingObj(T.FREE_LINE_DRAWING, panel)
  const originalXs = [100, 107, 113, 121, 128]
  original.points = originalXs.map((x, i) => ({ x, y: 50 + 10 * (i % 2) }))
  finishDrawingObj(original, panel)
  // The copy is made before the bars are replaced, so it must carry what is needed to find its
  // place in the other period.
  const stroke = strokeKind === 'a stroke' ? original : webChart_CopyDrawObj(original)
  // Bars of two hours. The slot width stays the same, so the gaps of 6 to 8 px must shrink to
  // about half, and must not snap to whole slots of 10 px.
  panelPointsMap.main = makeBars(200, undefined, 7_200_000)
  panel.period = 'H2'
  anchorBrushStroke(stroke, panel)
  convertPanelIdxPrice2PanelXy(stroke, panel)
  const widthRatios = stroke.points
    .slice(1)
    .map(({ x }, i) => (x - stroke.points[i].x) / (originalXs[i + 1] - originalXs[i]))
  expect(widthRatios).toEqual(originalXs.slice(1).map(() => expect.closeTo(0.5, 1)))
})

test('a brush stroke on a tick chart keeps its shape after another period was shown', () => {
  const minutes = makeBars(20, undefined, 60_000)
  // Each minute contains several ticks.
  const ticks = makeBars(200, undefined, 7000).map((tick) => ({ ...tick, te: tick.t }))
  panelPointsMap.main = ticks
  panel.period = 'T1'
  const stroke = createNewDrawingObj(T.FREE_LINE_DRAWING, panel)
  stroke.points = [100, 101, 103, 106, 110, 115].map((x, i) => ({ x, y: 50 + 10 * (i % 2) }))
  finishDrawingObj(stroke, panel)
  // Not a pure read: each call anchors the stroke to the current bars and overwrites the positions
  // of its points.
  const currentXs = () => {
    anchorBrushStroke(stroke, panel)
    convertPanelIdxPrice2PanelXy(stroke, panel)
    return stroke.points.map(({ x }) => Math.round(x))
  }
  const initialXs = currentXs()
  Object.assign(panel, { period: 'M1' })
  panelPointsMap.main = minutes
  // The result is ignored. The call matters because it anchors the stroke to the minute bars,
  // which must not lose the finer positions within a minute.
  currentXs()
  Object.assign(panel, { period: 'T1' })
  panelPointsMap.main = ticks
  expect(currentXs()).toEqual(initialXs)
  // Without this check, two equally distorted results would pass the comparison above.
  expect(initialXs).toEqual([100, 101, 103, 106, 110, 115].map((x) => x - panel.x))
})

test.each([
  ['left to right', 0],
  ['right to left', 1],
])('a zoom box drawn from %s zooms to its bars and prices, and the zoom can be undone', (_name, isReversed) => {
  // The prices are read before the zoom, because the same y stands for another price afterwards.
  const [low, high] = [getValueByY(200, panel), getValueByY(120, panel)]
  const initialView = [panel.rateLevel, panel.xOffset]
  const corners = [
    { x: getXValueByIdx(20, panel), y: 120 },
    { x: getXValueByIdx(11, panel), y: 200 },
  ]
  const box = createNewDrawingObj(T.ZOOMIN, panel)
  box.points = isReversed ? corners.reverse() : corners
  finishDrawingObj(box, panel)
  webChart_RedrawPanel(panel)
  const right = panel.width - panel.y_axis.width
  // `wItem` is already the new slot width here: bar 11 must fill the last slot at the right edge,
  // and bar 20 must begin inside the plot.
  expect(getXValueByIdx(11, panel)).toBeCloseTo(right - panel.wItem / 2)
  expect(getXValueByIdx(20, panel) - panel.wItem / 2).toBeGreaterThan(0)
  const [top, bottom] = [getYaxisValue(high, panel), getYaxisValue(low, panel)]
  // The box was 80 px high, so its price range must now take more space and still fit into the
  // panel.
  expect([top > 0, bottom - top > 80, bottom < panel.height]).toEqual([true, true, true])
  expect(_drawObjArray).not.toContain(box)

  webChart_ZoomOutKLine(panel)
  // The second call finds the initial view already restored, and must leave it as it is.
  webChart_ZoomOutKLine(panel)
  expect([panel.rateLevel, panel.xOffset]).toEqual(initialView)
})

test('the handles of an icon resize and rotate it, down to a minimum size', () => {
  const icon = add(T.ICON, [at(150, 100)], { draw_icon_key: 'icons_data_and_chart_shan', draw_icon_size: 60 })
  const rightHandle = at(190, 100)
  expect(isMouseInSomeObj(icon, rightHandle.x, rightHandle.y, panel), 'hit test of an invisible handle').toBe(false)
  // Selects the icon, which makes its handles available to the hit test.
  icon.points[0].ing = 1
  drag(icon, rightHandle, 10, 0)
  drag(icon, at(150, 52), 90, 0)
  expect([icon.draw_icon_size, icon.rotate]).toEqual([70, 90])
  // After the rotation by 90 degrees, the right handle is below the centre. A movement of -100
  // would make the size of 70 negative, so it stops at 16.
  drag(icon, at(150, 147), -100, 0)
  expect(icon.draw_icon_size).toBe(16)
})

test('an animated sticker moves while it is near the plot, and its chart rests otherwise', () => {
  // The fake clock must be in place before the sticker is painted, so that its timers can be
  // advanced by the test.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  parentBoxInfoMap.main = { el: document.createElement('div'), zIndex: 1, panelName: 'main', noDataType: 0 }
  const stickerOptions = { draw_icon_key: 'stickers_tobrin_stickers_column_tobrin_bye', draw_icon_isGif: true }
  add(T.ICON, [at(150, 100)], stickerOptions)
  const paint = vi.spyOn(icons, 'draw')
  const paintsInOneSecond = () => {
    // Drops the earlier paints, so that only those within the second count.
    paint.mockClear()
    vi.advanceTimersByTime(1000)
    return paint.mock.calls.length
  }
  expect(paintsInOneSecond()).toBeGreaterThan(7)

  const { xOffset } = panel
  panel.xOffset += 1000
  // The frame that is still pending paints once more. It finds the sticker far from the plot and
  // starts no further one.
  expect(paintsInOneSecond()).toBe(1)
  expect(paintsInOneSecond()).toBe(0)

  panel.xOffset = xOffset
  // The animation has stopped by now, so a redraw is needed to start it again.
  webChart_RedrawPanel(panel)
  expect(paintsInOneSecond()).toBeGreaterThan(7)
})

test('recent pictures are sorted by their last use without duplicates', () => {
  const [smile, bye] = ['emotes_goods_shouji', 'stickers_tobrin_stickers_column_tobrin_bye']
  icons.selectIcon(1, smile)
  icons.selectIcon(2, bye)
  icons.selectIcon(1, smile)
  // An unknown key must throw and leave the list as it is: the assertion below accepts exactly two
  // entries.
  expect(() => icons.selectIcon(1, 'unknown')).toThrow()
  expect(icons.getStorage()).toMatchObject([
    { draw_icon_key: smile, draw_icon_isGif: false, draw_icon_size: 40 },
    { draw_icon_key: bye, draw_icon_isGif: true, draw_icon_size: 120 },
  ])
})

test("the list of recent pictures is empty if the stored list can't be read", () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // A single brace is invalid JSON, so parsing it fails. `getStorage` must return an empty list
  // and not pass the error on.
  localStorage.setItem('_WEB_CHART_ICON_KEY', '{')
  expect(icons.getStorage()).toEqual([])
})
