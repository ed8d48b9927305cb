/**
 * Paints fans: rays from one point, with tinted wedges between neighbouring rays. Used by the Gann
 * fan and the Fibonacci fan.
 */
import { type Area, endOfRay, isPointInPolygon, lastCrossingOfRay } from '../../paint/geometry'
import type { HitSegment } from '../../paint/hit'
import type { Drawing, Point } from '../../state/records'
import type { LineStyle, StyledLine } from './levels'
import { fillBand, neighbours, strokeSegments } from './strokes'

export interface FanRay {
  /** A point on the ray. */
  readonly target: Point
  readonly style: LineStyle
  /** The style whose colour fills the wedge between this ray and the one before it. Undefined if no wedge is filled. */
  readonly wedgeStyle: LineStyle | undefined
}

/**
 * Paints rays from the first point of a drawing. `wedgeAlpha` is the opacity of the wedges from 0 to 1. Returns the
 * painted part of each ray with its style, and adds the wedges to `assistEraser`, which the caller has emptied.
 */
export function paintFan(
  ctx: CanvasRenderingContext2D,
  drawing: Drawing,
  fanRays: readonly FanRay[],
  wedgeAlpha: number,
  area: Area,
): StyledLine[] {
  const [start] = drawing.points
  // An exit may lie beyond a corner of the area, so that the wedges also cover the corners.
  const raysWithExits = fanRays.map((ray) => ({ ...ray, exit: lastCrossingOfRay(start, ray.target, area) }))
  for (const [previousRay, ray] of neighbours(raysWithExits)) {
    const wedge = [start, previousRay.exit, ray.exit]
    if (ray.wedgeStyle) fillBand(ctx, ray.wedgeStyle, wedgeAlpha, wedge)
    drawing.assistEraser.push(wedge)
  }

  return fanRays.map(({ target, style }) => {
    const line: HitSegment = [start, endOfRay(start, target, area)]
    // A style without a line type would keep the dashes of the ray before.
    ctx.setLineDash([])
    strokeSegments(ctx, style, [line])
    return { line, style }
  })
}

export const isInWedge = (x: number, y: number, { assistEraser }: Drawing): boolean =>
  (assistEraser as Point[][]).some((wedge) => isPointInPolygon(x, y, wedge) === 1)
