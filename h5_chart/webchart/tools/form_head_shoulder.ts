/** Head and shoulders: the neckline runs through both troughs, as far as the legs on the outside let it. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, endOfRay, farEndOfRay, getLineSegIntersection, plotArea } from '../paint/geometry'
import type { HitSegment } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_all_inflextion_point, _draw_dashed, placedPoints } from '../paint/primitives'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfRays, boundsOfShape } from './shared/bounds'
import { type AreaOptions, erasedByAreas, fillAreas, paintPatternLine } from './shared/patternDrawing'

interface Figure {
  readonly neckline: HitSegment
  /** The head, and the shoulders that the neckline cuts off. */
  readonly areas: readonly Point[][]
}

/** Known once both troughs are placed. The points: start, shoulder, trough, head, trough, shoulder, end. */
export function neckAndShoulders(points: readonly Point[], plot: Area): Figure | undefined {
  const [start, left, trough1, head, trough2, right, end] = points
  if (!trough2) return undefined
  const isInPlot = ({ x, y }: Point) => x >= plot.left && x <= plot.right && y >= plot.top && y <= plot.bottom
  const borderBeyond = points.every(isInPlot) ? endOfRay : farEndOfRay
  const neckline: [Point, Point] = [borderBeyond(trough2, trough1, plot), borderBeyond(trough1, trough2, plot)]
  const areas = [[trough1, head, trough2]]

  const leftCut = getLineSegIntersection(trough1, neckline[0], start, left)
  if (leftCut) {
    neckline[0] = leftCut
    areas.push([leftCut, left, trough1])
  }
  const rightCut = end && getLineSegIntersection(trough2, neckline[1], right, end)
  if (rightCut) {
    neckline[1] = rightCut
    areas.push([rightCut, trough2, right])
  }
  return { neckline, areas }
}

export const form_head_shoulder: DrawTool<AreaOptions> = {
  bounds(drawing, places, width) {
    const [, , left, , right] = places
    const neckline = [
      [left, right],
      [right, left],
    ] as const
    return right && boundsOfRays(neckline, boundsOfShape(drawing, places), width)
  },
  draw(ctx, drawing, panel) {
    const figure = neckAndShoulders(placedPoints(drawing), plotArea(panel))
    paintPatternLine(ctx, drawing, figure && [figure.neckline])
    if (figure) {
      const [p1, p2] = figure.neckline
      setContext(ctx, { strokeStyle: drawing.lineColor ?? '' })
      _draw_dashed([{ p1, p2 }], ctx, drawing)
      fillAreas(ctx, drawing, figure.areas)
    }
    _draw_all_inflextion_point(ctx, drawing, true)
  },
  isEraserIn: erasedByAreas((points, panel) => neckAndShoulders(points, plotArea(panel))?.areas ?? []),
}

drawToolModules.register([webChart_ToolType.HEAD_AND_SHOULDERS_PATTERN], form_head_shoulder)
