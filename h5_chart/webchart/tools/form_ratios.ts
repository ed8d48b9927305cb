/**
 * Patterns with dashed lines that show how far a price movement has retraced another one: XABCD,
 * cypher, ABCD and three drives.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type HitSegment, setHitShapes } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_all_inflextion_point, _draw_dashed, calcNumInDashed, placedPoints } from '../paint/primitives'
import type { _PanelParam, Point } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsOfShape } from './shared/bounds'
import { type AreaOptions, createEraserHitTest, fillAreas } from './shared/patternDrawing'
import { polylineSegments, strokePath } from './shared/strokes'

/**
 * The indices of three points. A dashed line connects the first and the last. Its label is the price range from the
 * second to the last point, as a ratio of the range from the first to the second.
 */
type RatioPoints = readonly [start: number, middle: number, end: number]

/** Returns the dashed lines whose points are all placed, with their labels. */
function labelledLinesOf(ratios: readonly RatioPoints[], points: readonly Point[], panel: _PanelParam) {
  return ratios
    .map((indices) => indices.map((i) => points[i]))
    .filter((ratioPoints) => ratioPoints.every((point) => point !== undefined))
    .map(([start, middle, end]) => ({ p1: start, p2: end, text: calcNumInDashed(start, middle, end, panel) }))
}

/** Returns the triangles between points 1 to 3 and between points 3 to 5, if their points are placed. */
function trianglesOf([p1, p2, p3, p4, p5]: readonly Point[]): Point[][] {
  const triangles: Point[][] = []
  if (p3) triangles.push([p1, p2, p3])
  if (p5) triangles.push([p3, p4, p5])
  return triangles
}

const createRatioPattern = (ratios: readonly RatioPoints[]): DrawTool<AreaOptions> => ({
  bounds: boundsOfShape,
  draw(ctx, drawing, panel) {
    const points = placedPoints(drawing)
    const dashedLines = labelledLinesOf(ratios, points, panel)
    const dashedSegments = dashedLines.map(({ p1, p2 }): HitSegment => [p1, p2])

    setHitShapes(drawing, [...polylineSegments(points), ...dashedSegments])
    strokePath(ctx, drawing, points)
    fillAreas(ctx, drawing, trianglesOf(points))
    setContext(ctx, { strokeStyle: drawing.lineColor ?? '' })
    _draw_dashed(dashedLines, ctx, drawing)
    // With `true`, the labels of the points have a background.
    _draw_all_inflextion_point(ctx, drawing, true)
  },
  isEraserIn: createEraserHitTest(trianglesOf),
})

const [X, A, B, C, D] = [0, 1, 2, 3, 4]

export const form_xabcd = createRatioPattern([
  [X, A, B],
  [A, B, C],
  [B, C, D],
  [X, A, D],
])
/**
 * The cypher pattern has the same lines as XABCD, but two labels show other ratios: the label of A–C shows X–C divided
 * by A–X, and the label of X–D shows C–D divided by X–C.
 */
export const form_saif = createRatioPattern([
  [X, A, B],
  [A, X, C],
  [B, C, D],
  [X, C, D],
])
export const form_abcd = createRatioPattern([
  [0, 1, 2],
  [1, 2, 3],
])
export const form_three_drive = createRatioPattern([
  [1, 2, 3],
  [3, 4, 5],
])

drawToolModules.register([T.XABCD_PATTERN], form_xabcd)
drawToolModules.register([T.SAIF_FORM], form_saif)
drawToolModules.register([T.ABCD_PATTERN], form_abcd)
drawToolModules.register([T.THREE_DRIVE_FORM], form_three_drive)
