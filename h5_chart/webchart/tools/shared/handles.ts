/** Paints the handles of drawings that have handles beside their points, such as those at the sides of a rectangle. */
import { _draw_single_inflection_point } from '../../paint/primitives'
import type { Drawing, Point } from '../../state/records'

export interface Handle extends Point {
  /** Whether the handle is a square. Default: a circle. */
  readonly isSquare?: boolean
}

/** Paints handles while the drawing is selected. */
export function paintHandles(ctx: CanvasRenderingContext2D, drawing: Drawing, handles: readonly Handle[]): void {
  const isSelected = drawing.points[0].ing
  if (!isSelected) return
  for (const { x, y, isSquare } of handles) _draw_single_inflection_point(ctx, drawing, x, y, isSquare)
}
