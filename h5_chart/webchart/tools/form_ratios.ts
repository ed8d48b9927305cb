/**
 * Patterns with dashed lines that show how far a price movement has retraced another one: XABCD,
 * cypher, ABCD and three drives.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import type { HitSegment } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_all_inflextion_point, _draw_dashed, calcNumInDashed, placedPoints } from '../paint/primitives'
import type { Point } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsOfShape } from './shared/bounds'
import { type AreaOptions, createEraserHitTest, fillAreas, paintPatternLine } from './shared/patternDrawing'

/**
 * The indices of three points. A dashed line connects the first and the last. Its label is the price range from the
 * second to the last point, as a ratio of the range from the first to the second.
 */
type DashedLine = readonly [start: number, middle: number, end: number]

/**
 * Returns the triangles between points 1 to 3 and between points 3 to 5. Leaves out a triangle whose
 * points aren't all placed.
 */
const trianglesOf = (points: readonly Point[]): Point[][] =>
  [points.slice(0, 3), points.slice(2, 5)].filter(({ length }) => length === 3)

const createRatioPattern = (dashedLines: readonly DashedLine[]): DrawTool<AreaOptions> => ({
  bounds: boundsOfShape,
  draw(ctx, drawing, panel) {
    const points = placedPoints(drawing)
    const labelledLines = dashedLines
      .filter((indices) => indices.every((i) => i < points.length))
      .map(([start, middle, end]) => ({
        p1: points[start],
        p2: points[end],
        text: calcNumInDashed(points[start], points[middle], points[end], panel),
      }))
    paintPatternLine(
      ctx,
      drawing,
      labelledLines.map(({ p1, p2 }): HitSegment => [p1, p2]),
    )
    fillAreas(ctx, drawing, trianglesOf(points))
    setContext(ctx, { strokeStyle: drawing.lineColor ?? '' })
    _draw_dashed(labelledLines, ctx, drawing)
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
