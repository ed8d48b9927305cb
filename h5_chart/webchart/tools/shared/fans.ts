/**
 * Paints fans: rays from one point, with tinted wedges between neighbouring rays. Used by the Gann
 * fan and the Fibonacci fan.
 */
import { type Area, endOfRay, isPointInPolygon, lastCrossingOfRay } from '../../paint/geometry'
import type { HitSegment } from '../../paint/hit'
import type { Drawing, Point } from '../../state/records'
import type { LineStyle } from './levels'
import { fillBand, strokeSegments } from './strokes'

interface Fan {
  readonly start: Point
  /** One point on each ray. */
  readonly targets: readonly Point[]
  readonly rayStyles: readonly LineStyle[]
  /** The styles whose colours fill the wedges. Empty for a fan without wedges. */
  readonly wedgeStyles: readonly LineStyle[]
  /** The opacity of the wedges, from 0 to 1. */
  readonly alpha: number
}

/** Paints a fan. Returns the painted part of each ray, and records the wedges for the eraser. */
export function paintFan(ctx: CanvasRenderingContext2D, drawing: Drawing, fan: Fan, area: Area): HitSegment[] {
  const { start, targets, rayStyles, wedgeStyles, alpha } = fan
  const wedgeCorners = targets.map((target) => lastCrossingOfRay(start, target, area))
  const wedges = wedgeCorners.slice(1).map((corner, i) => [start, wedgeCorners[i], corner])
  wedgeStyles.forEach((style, i) => {
    fillBand(ctx, style, alpha, wedges[i])
  })
  const rays = targets.map((target): HitSegment => [start, endOfRay(start, target, area)])
  rays.forEach((ray, i) => {
    ctx.setLineDash([])
    strokeSegments(ctx, rayStyles[i], [ray])
  })
  drawing.assistEraser.push(...wedges)
  return rays
}

export const isInWedge = (x: number, y: number, { assistEraser }: Drawing): boolean =>
  (assistEraser as Point[][]).some((wedge) => isPointInPolygon(x, y, wedge) === 1)
