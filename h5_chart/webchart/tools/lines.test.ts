/*
 * Checks the line tools and their shared helpers by what painting leaves behind: canvas pixels,
 * the hit shapes in `assistSelect` and the info boxes in `assistEraser`. Each test starts with a
 * freshly painted main panel, and most tests add a drawing to it and then read its points, shapes
 * or texts. The imports without names run the line modules, which register their tools as they
 * load, so that drawings of these types can be painted. Bar indices count back from the newest
 * bar: 0 is the newest, larger ones lie further left, and negative ones lie in the future.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx, webChart_ChangePanelRateLevel } from '../axes/viewport'
import { drawTools } from '../objects/dispatch'
import { createNewDrawingObj } from '../objects/drawObj'
import { getMouseInDrawObj, isMouseInSomeObj } from '../objects/hitTest'
import type { HitRect, HitSegment } from '../paint/hit'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { engine } from '../state/engine'
import type { _PanelParam, Drawing, DrawObj, Point } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedDrawing, addPaintedPanel } from '../testing/paintedPanel'
import { infoPosition } from '../vocabulary/drawToolOptions'
import { webChart_DrawObjStatus, webChart_LineType, webChartPanelType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { type InfoOptions, infoLines } from './shared/infoBox'
import './line_angle'
import './line_horizontal'
import './line_oblique'
import './line_vertical'
import { angleBetween, durationText, statisticsOf, volumeText } from './shared/statistics'
import { setCurvePen, setPen, strokeCurve, strokeLine, strokePath, strokeSegments } from './shared/strokes'

/**
 * Milliseconds, the unit in which `durationText` takes its durations.
 */
const HOUR = 3_600_000
/**
 * Replaced before each test, so the helpers below read it at the time of the call and must not
 * keep an earlier panel.
 */
let panel: _PanelParam

beforeEach(() => {
  // Stands in for the translations. The units return their number with an English word, so `hour`
  // with x = 3 gives "3 hours". Any other key gives "Distance", so a new label in the info box
  // would also read "Distance" here until it gets its own entry.
  page.t = (key, params) => {
    const texts: Record<string, string> = { kLineCount: ' candles', day: ' days', hour: ' hours', minutes: ' minutes' }
    const name = key.replace('chart.', '')
    return name in texts ? `${params?.x}${texts[name]}` : 'Distance'
  }
  // Bars are 5.3 px apart, so positions are mostly fractions of a pixel, and expected lengths must
  // be calculated with 5.3 too.
  panel = addPaintedPanel('main', makeBars(400), { wItem: 5.3, stock: { symbolId: 'S' } })
  webChart_RedrawPanel(panel)
})
afterEach(() => {
  panel.offscreenCanvas.remove()
  clearCharts()
  // `page` is shared by all tests of the module, so the texts set before the test must not outlast
  // it.
  delete page.t
})

const add = (type: number, positions: [index: number, price: number][], options?: Partial<DrawObj>): DrawObj =>
  addPaintedDrawing(panel, type, positions, options)
/**
 * The hit test reports the part that it hit through `edit_status`: the index of a point, or 'move'
 * for the whole line. The status is only read after a hit, because a miss may leave the value of
 * an earlier touch.
 */
const hitPart = (drawing: DrawObj, x: number, y: number) =>
  isMouseInSomeObj(drawing, x, y, panel) ? drawing.edit_status : undefined

test('a touch on a horizontal line hits its point near the bar where the line was placed, and elsewhere the whole line', () => {
  const line = add(T.HORIZONTAL_LINE, [[60, 100]])
  const [{ x, y }] = line.points
  const middle = (panel.width - panel.y_axis.width) / 2
  // The touch at the middle must be well away from the point. Otherwise it could hit the point,
  // and the test would expect the wrong part.
  expect(x).toBeLessThan(middle - 20)
  // The touch 12 px beside the point still gets index 0. At x = 5, far from the point, only the
  // vertical distance counts: 6 px hits the line and 7 px misses it.
  expect([
    hitPart(line, x + 12, y),
    hitPart(line, middle, y),
    hitPart(line, 5, y + 6),
    hitPart(line, 5, y + 7),
  ]).toEqual([0, 'move', 'move', undefined])
})

test('a vertical line is visible in sub-panels, and can be hit there', () => {
  const panelOptions = {
    panel_type: webChartPanelType.w_child,
    belong: panel.name,
    wItem: panel.wItem,
    y: panel.height,
  }
  const subPanel = addPanel('below', [], { ...panelOptions, height: 100 })
  // The two panels refer to each other: `belong` names the main panel, and `child` lists the
  // sub-panel.
  Object.assign(panel, { child: [subPanel], coodGrid_visibility: false })
  const line = add(T.VERTICAL_LINE, [[30, 100]])
  webChart_RedrawPanel(subPanel)
  const { x } = line.points[0]
  // Reads the alpha value at y = 40. The handle of the line is centred at half the panel height,
  // which is y = 50 here, so the sample is taken above that centre.
  const isPainted = (pixelX: number) =>
    subPanel.offscreenCanvas.getContext('2d')!.getImageData(pixelX, 40, 1, 1).data[3] > 0
  expect([x, x + 20].map(isPainted)).toEqual([true, false])
  // The tolerance of 5 px is inclusive on both sides of the line, so 6 px is the first whole
  // distance that misses.
  expect([5, -5, 6].map((offset) => isMouseInSomeObj(line, x + offset, 40, subPanel))).toEqual([true, true, false])
})

/**
 * `paintLine` passes the same segment to the stroke and to the hit shapes, so this is also the
 * line that was painted.
 */
const segmentOf = (drawing: DrawObj): HitSegment => drawing.assistSelect[0] as HitSegment

test.each<[string, number, [number, number][]]>([
  [
    'with its points in the view',
    T.EXTENDED_LINE,
    [
      [50, 100],
      [40, 101],
    ],
  ],
  [
    'with points close together',
    T.EXTENDED_LINE,
    [
      [50, 100],
      [49, 100.1],
    ],
  ],
  [
    'with both points to the left of the view',
    T.EXTENDED_LINE,
    [
      [200, 95],
      [150, 98],
    ],
  ],
  [
    'with both points above the view',
    T.EXTENDED_LINE,
    [
      [0, 140],
      [30, 120],
    ],
  ],
  [
    'that starts to the left of the view',
    T.RAY,
    [
      [150, 98],
      [100, 100],
    ],
  ],
])('an extended line %s crosses the plot exactly through its points', (_name, type, places) => {
  const line = add(type, places)
  const [p1, p2] = line.points
  const [start, end] = segmentOf(line)
  const right = panel.width - panel.y_axis.width
  // The places of each case have different indices, so the points differ in x and the division is
  // never by zero.
  const slope = (p2.y - p1.y) / (p2.x - p1.x)
  // Points that are one bar apart are the hardest case: a small error in their direction grows
  // with the distance to the border.
  for (const { x, y } of [start, end]) expect(y).toBeCloseTo(p1.y + (x - p1.x) * slope, 6)
  // Both ends are at the border or outside the plot.
  const isInside = ({ x, y }: Point) =>
    x > 0.01 && x < right - 0.01 && y > 0.01 && y < panel.height - panel.x_axis.height - 0.01
  // The segment lies on the line through both points, as checked above. With no end inside the
  // plot, it can't stop short of the border either. The margin of 0.01 px allows for rounding at
  // the border.
  expect([start, end].filter(isInside)).toEqual([])
})

test('an info line shows the distances between its points in a box, which the eraser can hit', () => {
  const line = add(T.INFO_LINE, [
    [60, 100],
    [33, 101.5],
  ])
  const texts = infoLines(line as Drawing<InfoOptions>, statisticsOf(line, panel)).map(({ text }) => text)
  // The 27 bars from index 60 to 33 are 27 * 5.3 = 143.1 px wide. The height comes from the
  // painted points, because it depends on the price scale.
  const length = Math.round(Math.hypot(27 * 5.3, line.points[1].y - line.points[0].y))
  expect(texts).toEqual([
    '1.50 (1.50%), 150',
    `27 candles(1 days 3 hours )，Distance: ${length}px`,
    `${angleBetween(line.points[0], line.points[1])}°`,
  ])

  const [box] = line.assistEraser as HitRect[]
  // This position is 2 px inside the bottom right corner of the box. The normal hit test ignores
  // the box, so a touch there doesn't grab the line, while the eraser finds the line through its
  // box.
  const [x, y] = [box.x + box.width - 2, box.y + box.height - 2]
  expect([hitPart(line, x, y), getMouseInDrawObj(x, y, panel)]).toEqual([undefined, line])
  // With every text switched off, `infoLines` returns nothing and no box is painted. The redraw
  // must also empty `assistEraser`, or the eraser would still hit a box that is no longer visible.
  Object.assign(line, { showPriceRange: false, showPercent: false, showPoints: false, showAngle: false })
  Object.assign(line, { showKLineRange: false, showTimeRange: false, showDistance: false })
  webChart_RedrawPanel(panel)
  expect(line.assistEraser).toEqual([])
})

test.each<[string, [number, number][]]>([
  [
    'at the bottom of the plot',
    [
      [60, 88],
      [40, 90],
    ],
  ],
  [
    'at the top of the plot',
    [
      [60, 113],
      [40, 111],
    ],
  ],
  [
    'beside the price axis',
    [
      [10, 100],
      [2, 99],
    ],
  ],
])('the info box of a line %s stays inside the plot', (_name, places) => {
  const line = add(T.INFO_LINE, places)
  const [box] = line.assistEraser as HitRect[]
  expect(box.x + box.width).toBeLessThanOrEqual(panel.width - panel.y_axis.width)
  expect(box.y).toBeGreaterThanOrEqual(0)
  expect(box.y + box.height).toBeLessThanOrEqual(panel.height - panel.x_axis.height)
})

test.each([
  ['below', 'rising', [98, 102]],
  ['above', 'falling', [102, 98]],
])(
  'the info box is %s its anchor point on a %s line, whichever end of the line was placed first',
  (side, _line, prices) => {
    // Index 50 lies to the left of index 30, so prices from 98 to 102 make a rising line.
    // Reversing the list swaps the first and the second point but leaves the same line on the
    // screen.
    const indicesAndPrices: [number, number][] = [[50, prices[0]], [30, prices[1]]] // biome-ignore format: one line
    const anchors = [[infoPosition.LEFT, 0], [infoPosition.CENTER, 0.5], [infoPosition.RIGHT, 1]] // biome-ignore format: one line
    // Without these texts, the box is narrow enough to fit beside each anchor.
    const options = { showTimeRange: false, showDistance: false }
    for (const positions of [indicesAndPrices, [...indicesAndPrices].reverse()]) {
      for (const [position, ratio] of anchors) {
        const { points, assistEraser } = add(T.INFO_LINE, positions, { ...options, position })
        const [start, end] = points
        const [box] = assistEraser as HitRect[]
        // The ratio runs from `points[0]` to `points[1]`, not from left to right. For example, 0.5
        // is the middle of the line in either order.
        const anchor = { x: start.x + ratio * (end.x - start.x), y: start.y + ratio * (end.y - start.y) }
        // The box begins 12 px to the right of its anchor, and its nearest edge is 10 px below or
        // above it.
        expect(box.x - anchor.x).toBeCloseTo(12)
        expect(side === 'below' ? box.y - anchor.y : anchor.y - box.y - box.height).toBeCloseTo(10)
      }
    }
  },
)

test('angleBetween returns the direction from one point to another in degrees', () => {
  const from = { x: 50, y: 50 }
  // Canvas y grows downwards, but angles grow anticlockwise: (50, 10) lies above the start and
  // gives 90. The opposite horizontal direction gives 180 rather than -180, and two equal points
  // give 0.
  const directions = [
    [90, 50],
    [50, 10],
    [10, 50],
    [50, 90],
    [10, 90],
    [90, 90],
    [50, 50],
  ]
  expect(directions.map(([x, y]) => angleBetween(from, { x, y }))).toEqual([0, 90, 180, -90, -135, -45, 0])
})

test('durationText returns a duration with its units', () => {
  const durations: [hours: number, inWholeDays: boolean][] = [
    [37, true],
    [35, true],
    [27, false],
    [1.5, false],
    [0, false],
  ]
  // Whole days are rounded to the nearest one: 37 / 24 = 1.54 gives 2, and 35 / 24 = 1.46 gives 1.
  // Otherwise, units that are zero are left out, so a duration of 0 gives an empty text.
  expect(durations.map(([hours, inWholeDays]) => durationText(hours * HOUR, inWholeDays))).toEqual([
    '2 days ',
    '1 days ',
    '1 days 3 hours ',
    '1 hours 30 minutes',
    '',
  ])
})

test('volumeText abbreviates large volumes', () => {
  const volumes = [999, 1500, 2_500_000, 3_000_000_000, 0]
  // A volume of 0 comes back as the number 0 and not as a text, so callers can test it as a
  // condition.
  expect(volumes.map(volumeText)).toEqual(['Vol 999.00', 'Vol 1.50K', 'Vol 2.50M', 'Vol 3.00B', 0])
})

test.each<[string, number, number, string | undefined]>([
  ['both bars and the bars between them', 4, 2, 'Vol 309.00'],
  ['the bars up to the newest one if a point is in the future', 1, -3, 'Vol 201.00'],
  ['no bars if both points are in the future', -1, -3, undefined],
])('the volume between two points includes %s', (_name, from, to, volume) => {
  const points = [from, to].map((index) => ({ x: getXValueByIdx(index, panel), y: 100 }))
  const drawing = { ...createNewDrawingObj(T.DATE_RANGE, panel), points }
  // The sums match volumes of 100 plus the index: 102 + 103 + 104 = 309 for bars 4 to 2, and 100 +
  // 101 = 201 for bars 1 and 0.
  expect(statisticsOf(drawing, panel, { needVol: true }).valSum).toBe(volume)
})

test('the time between two points includes the future after the last prepared slot', () => {
  const points = [1, -100].map((index) => ({ x: getXValueByIdx(index, panel), y: 100 }))
  // From index 1 to -100 there are 101 slots of one hour, which is 4 * 24 + 5 hours.
  expect(statisticsOf({ ...createNewDrawingObj(T.DATE_RANGE, panel), points }, panel).timeStr).toBe('4 days 5 hours ')
})

test('a dashed line between distant points is only painted near the panel, and looks like the whole line', () => {
  const createContext = () => document.createElement('canvas').getContext('2d')!
  const pixelsOf = (context: CanvasRenderingContext2D) => context.getImageData(0, 0, 300, 150).data
  // The start is 30,003 px to the left of the canvas, which is 1250 periods of 24 px and 3 px
  // more. The line therefore enters the canvas about 3 px into a dash, and a painter that began a
  // new dash at the border would be visibly shifted.
  const [from, to] = [-30_003, 60_000].map((x) => ({ x, y: 50 + x / 1000 }))
  const wholeLine = createContext()
  Object.assign(wholeLine, { lineWidth: 2 }).setLineDash([12, 12])
  wholeLine.moveTo(from.x, from.y)
  wholeLine.lineTo(to.x, to.y)
  wholeLine.stroke()
  const expectedPixels = pixelsOf(wholeLine)
  // Makes sure that the reference isn't blank, because two empty canvases would also match.
  expect(expectedPixels.some((value) => value > 200)).toBe(true)

  const style = { lineColor: '#000000', lineWidth: 2, lineStyle: webChart_LineType.DASHED }
  // This leg lies about 60,000 px to the right, so it must add nothing to the pixels and must not
  // reach `lineTo` with its own coordinates.
  const steepDistantLeg = [to, { x: to.x + 1, y: to.y + 1000 }] as const
  const painters: ((ctx: CanvasRenderingContext2D) => void)[] = [
    (ctx) => strokePath(ctx, style, [from, ...steepDistantLeg]),
    (ctx) => strokeSegments(ctx, style, [[from, to], steepDistantLeg]),
    (ctx) => {
      // `strokeLine` takes no style, so the pen must be set before it. The other two painters get
      // the style as an argument.
      setPen(ctx, style)
      strokeLine(ctx, from.x, from.y, to.x, to.y)
    },
  ]
  for (const paint of painters) {
    const ctx = createContext()
    const lineTo = vi.spyOn(ctx, 'lineTo')
    paint(ctx)
    expect(ctx.lineDashOffset, 'the next line begins with a dash').toBe(0)
    expect(Math.max(...lineTo.mock.calls.flat().map(Math.abs))).toBeLessThan(20_000)
    expect(pixelsOf(ctx).every((value, i) => Math.abs(value - expectedPixels[i]) < 10)).toBe(true)
  }

  // A dash and the gap after it are 24 px long.
  const [pixels, pixelsOfLongLine] = [0, 24e7].map((distance) => {
    const ctx = createContext()
    // Moving the start 240,000,000 px further left adds exactly ten million periods, so the dashes
    // in view must stay where they are. The line is horizontal so that its length is the plain
    // difference in x.
    strokePath(
      ctx,
      style,
      [from.x - distance, to.x].map((x) => ({ x, y: 50 })),
    )
    return pixelsOf(ctx)
  })
  expect(pixelsOfLongLine).toEqual(pixels)
})

test.each([
  { dashes: 'thick dashes', lineStyle: webChart_LineType.DASHED, lineWidth: 2, maxDistance: 50_000 },
  { dashes: 'thin dashes', lineStyle: webChart_LineType.DASHED, lineWidth: 1, maxDistance: 25_000 },
  { dashes: 'thick dots', lineStyle: webChart_LineType.DOTTED, lineWidth: 2, maxDistance: 12_500 },
  { dashes: 'thin dots', lineStyle: webChart_LineType.DOTTED, lineWidth: 1, maxDistance: 10_000 },
])('a shape with $dashes is only solid if a point is more than $maxDistance px away', ({ maxDistance, ...style }) => {
  const ctx = document.createElement('canvas').getContext('2d')!
  const isSolid = (point: Point) => {
    // All calls share one context, so `setCurvePen` must set the dashes or clear them each time,
    // whatever the call before it left.
    setCurvePen(ctx, style, [{ x: 0, y: 0 }, point])
    return ctx.getLineDash().length === 0
  }
  const tooFar = 1.1 * maxDistance
  // Each limit is tested in both directions and on both axes. A point at exactly the limit keeps
  // the dashes, and one that is 10% further loses them.
  expect([isSolid({ x: -maxDistance, y: 100 }), isSolid({ x: 100, y: maxDistance })]).toEqual([false, false])
  expect([isSolid({ x: -tooFar, y: 100 }), isSolid({ x: 100, y: tooFar })]).toEqual([true, true])
})

test('the curves of levels around a distant point are painted without dashes, which would block the page', () => {
  const ctx = document.createElement('canvas').getContext('2d')!
  const style = { lineColor: '#000000', lineWidth: 2, lineStyle: webChart_LineType.DASHED }
  const dashesOfCircle = (centre: Point) => {
    const { x, y } = centre
    // The circle passes through the origin, so its radius is the distance of its centre. At 11,000
    // px, its outline is about 69,000 px long, although only a small part of it can be in view.
    strokeCurve(ctx, style, [{ x: 0, y: 0 }, centre], () => ctx.arc(x, y, Math.hypot(x, y), 0, 2 * Math.PI))
    return ctx.getLineDash()
  }
  expect(dashesOfCircle({ x: 1000, y: 100 })).toEqual([12, 12])
  // `strokeCurve` gives up its dashes much sooner than `setCurvePen`, which keeps thick dashes for
  // points up to 50,000 px away.
  expect(dashesOfCircle({ x: 11_000, y: 100 })).toEqual([])
  expect(dashesOfCircle({ x: 100, y: -11_000 })).toEqual([])
})

test('an angle line keeps its angle and its length when the chart zooms', () => {
  const line = add(
    T.TREND_ANGLE,
    [
      [60, 98],
      [40, 102],
    ],
    { status: webChart_DrawObjStatus.be_selected },
  )
  line.points[0].ing = 1
  webChart_RedrawPanel(panel)
  // Copied before the zoom, so that the points painted afterwards are compared with the earlier
  // values.
  const { angle, distance } = line
  webChart_ChangePanelRateLevel(panel, true, -1, { rateLevel: 40 })
  webChart_RedrawPanel(panel)
  const [p1, p2] = line.points
  // A line that had collapsed to a flat one would have the angle 0, and could pass the next check
  // without proving much.
  expect(angle).toBeGreaterThan(5)
  expect([angleBetween(p1, p2), Math.hypot(p2.x - p1.x, p2.y - p1.y)]).toEqual([angle, expect.closeTo(distance)])
  // As the second point keeps its place relative to the first one on the screen, its price must
  // follow the new scale. Its stored price must lead back to the painted y within half a pixel.
  expect(getYaxisValue(p2.yPrice!, panel)).toBeCloseTo(p2.y, 0)
})

test("on the display canvas, a line is painted only within its panel, and painting doesn't move its points", () => {
  const display = document.createElement('canvas')
  const ctx = display.getContext('2d')!
  engine._displayCtx = ctx
  // Offsets with fractions reveal a conversion that rounds to whole pixels.
  Object.assign(panel, { x: 20.1, y: 40.3 })
  const line = createNewDrawingObj(T.HORIZONTAL_LINE, panel)
  line.points = [{ x: 60.7, y: 90.9, ing: 0 }]
  drawTools(ctx, line, panel)
  // The points are in coordinates of the display canvas before and after painting, so any shift
  // into the panel must not remain in the drawing.
  expect(line.points).toEqual([{ x: 60.7, y: 90.9, ing: 0 }])
  const right = panel.width - panel.y_axis.width
  // The hit shape is relative to the panel: 90.9 - 40.3 = 50.6.
  const y = expect.closeTo(50.6)
  expect(line.assistSelect).toEqual([
    [
      { x: 0, y },
      { x: right, y },
    ],
  ])
  // Reads four rows from y = 89, which include the line at 90.9. The panel begins at x = 20.1, so
  // x = 15 must stay empty while 25 and 200 are painted.
  const isPainted = (x: number) => ctx.getImageData(x, 89, 1, 4).data.some((value) => value > 0)
  expect([15, 25, 200].map(isPainted)).toEqual([false, true, true])
  // `engine` is shared state, so later tests would otherwise still find this canvas as the
  // display.
  engine._displayCtx = null
})
