/** Rays from one point, and the tinted wedges between neighbouring ones: what the Gann and the Fibonacci fan share. */
import { type Area, endOfRay, farEndOfRay, isPointInPolygon } from '../../paint/geometry'
import type { HitSegment } from '../../paint/hit'
import type { Drawing, Point } from '../../state/records'
import type { LineStyle } from './levels'
import { fillBand, strokeSegments } from './strokes'

interface Fan {
  readonly start: Point
  /** What each ray runs through. */
  readonly targets: readonly Point[]
  readonly styles: readonly LineStyle[]
  /** Whose colour tints the space between a ray and the next; none for a fan without wedges. */
  readonly wedgeStyles: readonly LineStyle[]
  /** Of the wedges, from 0 to 1. */
  readonly alpha: number
}

/** Gives the rays as they show, and remembers the wedges for the eraser. */
export function paintFan(ctx: CanvasRenderingContext2D, drawing: Drawing, fan: Fan, area: Area): HitSegment[] {
  const { start, targets, styles, wedgeStyles, alpha } = fan
  const farEnds = targets.map((target) => farEndOfRay(start, target, area))
  const wedges = farEnds.slice(1).map((end, i) => [start, farEnds[i], end])
  wedgeStyles.forEach((style, i) => {
    fillBand(ctx, style, alpha, wedges[i])
  })
  const rays = targets.map((target): HitSegment => [start, endOfRay(start, target, area)])
  rays.forEach((ray, i) => {
    ctx.setLineDash([])
    strokeSegments(ctx, styles[i], [ray])
  })
  drawing.assistEraser.push(...wedges)
  return rays
}

export const isInWedge = (x: number, y: number, { assistEraser }: Drawing): boolean =>
  (assistEraser as Point[][]).some((wedge) => isPointInPolygon(x, y, wedge) === 1)
