/** Patterns that are told by how far their legs retrace each other: XABCD, cypher, ABCD and three drives. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import type { HitSegment } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_all_inflextion_point, _draw_dashed, calcNumInDashed, placedPoints } from '../paint/primitives'
import type { Point } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsOfShape } from './shared/bounds'
import { type AreaOptions, erasedByAreas, fillAreas, paintPatternLine } from './shared/patternDrawing'

/** A dashed leg from one point to another, labelled with the way from `over` to its end as a part of the way there. */
type RatioLeg = readonly [from: number, over: number, to: number]

/** The triangles between the points, as far as those are placed. */
const trianglesOf = (points: readonly Point[]): Point[][] =>
  [points.slice(0, 3), points.slice(2, 5)].filter(({ length }) => length === 3)

const ratioPattern = (legs: readonly RatioLeg[]): DrawTool<AreaOptions> => ({
  bounds: boundsOfShape,
  draw(ctx, drawing, panel) {
    const points = placedPoints(drawing)
    const dashed = legs
      .filter((leg) => leg.every((i) => i < points.length))
      .map(([from, over, to]) => ({
        p1: points[from],
        p2: points[to],
        text: calcNumInDashed(points[from], points[over], points[to], panel),
      }))
    paintPatternLine(
      ctx,
      drawing,
      dashed.map(({ p1, p2 }): HitSegment => [p1, p2]),
    )
    fillAreas(ctx, drawing, trianglesOf(points))
    setContext(ctx, { strokeStyle: drawing.lineColor ?? '' })
    _draw_dashed(dashed, ctx, drawing)
    _draw_all_inflextion_point(ctx, drawing, true)
  },
  isEraserIn: erasedByAreas(trianglesOf),
})

const [X, A, B, C, D] = [0, 1, 2, 3, 4]

export const form_xabcd = ratioPattern([
  [X, A, B],
  [A, B, C],
  [B, C, D],
  [X, A, D],
])
/** The cypher measures its last two legs from X and from C. */
export const form_saif = ratioPattern([
  [X, A, B],
  [A, X, C],
  [B, C, D],
  [X, C, D],
])
export const form_abcd = ratioPattern([
  [0, 1, 2],
  [1, 2, 3],
])
export const form_three_drive = ratioPattern([
  [1, 2, 3],
  [3, 4, 5],
])

drawToolModules.register([T.XABCD_PATTERN], form_xabcd)
drawToolModules.register([T.SAIF_FORM], form_saif)
drawToolModules.register([T.ABCD_PATTERN], form_abcd)
drawToolModules.register([T.THREE_DRIVE_FORM], form_three_drive)
