/**
 * Paints fans: rays from one point, with tinted wedges between neighbouring rays. Used by the Gann
 * fan and the Fibonacci fan.
 */
import { type Area, endOfRay, isPointInPolygon, lastCrossingOfRay } from '../../paint/geometry'
import type { HitSegment } from '../../paint/hit'
import type { Drawing, Point } from '../../state/records'
import type { LineStyle, StyledLine } from './levels'
import { fillBand, neighbours, strokeSegments } from './strokes'

type Context = CanvasRenderingContext2D

interface FanRay {
  /** A point on the ray. */
  readonly target: Point
  readonly style: LineStyle
  /** The style whose colour fills the wedge between this ray and the one before it. Undefined if no wedge is filled. */
  readonly wedgeStyle: LineStyle | undefined
}

/**
 * Fills the wedges between neighbouring rays, and adds them to `assistEraser`. `alpha` is their opacity from 0 to 1.
 */
function paintWedges(ctx: Context, drawing: Drawing, rays: readonly FanRay[], alpha: number, area: Area): void {
  const [start] = drawing.points
  for (const [previousRay, ray] of neighbours(rays)) {
    // Both sides of the triangle end outside the area, so that it also covers a corner of the area between the rays.
    const previousCorner = lastCrossingOfRay(start, previousRay.target, area)
    const corner = lastCrossingOfRay(start, ray.target, area)
    const wedge = [start, previousCorner, corner]
    if (ray.wedgeStyle) fillBand(ctx, ray.wedgeStyle, alpha, wedge)
    drawing.assistEraser.push(wedge)
  }
}

/**
 * Paints rays from the first point of a drawing. `wedgeAlpha` is the opacity of the wedges from 0 to 1. Returns the
 * painted part of each ray with its style, and adds the wedges to `assistEraser`, which the caller has emptied.
 */
export function paintFan(
  ctx: Context,
  drawing: Drawing,
  fanRays: readonly FanRay[],
  wedgeAlpha: number,
  area: Area,
): StyledLine[] {
  paintWedges(ctx, drawing, fanRays, wedgeAlpha, area)
  const [start] = drawing.points
  return fanRays.map(({ target, style }) => {
    const line: HitSegment = [start, endOfRay(start, target, area)]
    // A style without a line type would keep the dashes of the ray before.
    ctx.setLineDash([])
    strokeSegments(ctx, style, [line])
    return { line, style }
  })
}

export const isInWedge = (x: number, y: number, { assistEraser }: Drawing): boolean =>
  (assistEraser as Point[][]).some((wedge) => isPointInPolygon(x, y, wedge))
