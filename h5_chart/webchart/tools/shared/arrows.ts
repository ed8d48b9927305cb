/** Paints the arrow heads at the ends of lines. The user can switch on an arrow for each end. */
import { drawLineArrow } from '../../paint/primitives'
import type { Drawing, Point } from '../../state/records'
import { webChart_LineArrow } from '../../vocabulary/enumerations'

type Context = CanvasRenderingContext2D

export interface ArrowOptions {
  /** The end at the first point: one of `webChart_LineArrow`. */
  lineLeftArrow?: number
  /** The end at the last point. */
  lineRightArrow?: number
}

/** Paints the arrow heads of the line through at least two points. */
export function paintArrowHeads(ctx: Context, drawing: Drawing<ArrowOptions>, points: readonly Point[]): void {
  const [first, second] = points
  const [secondLast, last] = points.slice(-2)
  // An arrow head points away from the neighbouring point.
  if (drawing.lineLeftArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawing, second, first)
  if (drawing.lineRightArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawing, secondLast, last)
}
