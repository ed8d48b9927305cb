/**
 * Paints the parts that chart patterns have in common: the line through their points and the filled areas. The eraser
 * can hit a pattern by these areas, too.
 */
import type { DrawTool } from '../../objects/kinds'
import { isPointInPolygon } from '../../paint/geometry'
import { type HitSegment, isMouseIn, setHitShapes } from '../../paint/hit'
import { placedPoints } from '../../paint/primitives'
import type { _PanelParam, Drawing, Point } from '../../state/records'
import { fillBetween, polylineSegments, strokePath } from './strokes'

/** Options of the filled areas. Undefined for patterns without areas. */
export interface AreaOptions {
  showBg?: boolean
  fillColor?: string
}

/** Paints the line through the points, and records it with `extraSegments` for the hit test. */
export function paintPatternLine(
  ctx: CanvasRenderingContext2D,
  drawing: Drawing,
  extraSegments: readonly HitSegment[] = [],
): void {
  const points = placedPoints(drawing)
  setHitShapes(drawing, [...polylineSegments(points), ...extraSegments])
  strokePath(ctx, drawing, points)
}

export function fillAreas(
  ctx: CanvasRenderingContext2D,
  { showBg, fillColor = '' }: AreaOptions,
  areas: readonly (readonly Point[])[],
): void {
  if (showBg) for (const area of areas) fillBetween(ctx, fillColor, area)
}

/** Creates the hit test of the eraser, which hits the line, the handles and the filled areas of a pattern. */
export function createEraserHitTest(
  areasOf: (points: readonly Point[], panel: _PanelParam) => readonly (readonly Point[])[],
): DrawTool<AreaOptions>['isEraserIn'] {
  return (x, y, drawing, panel) => {
    if (isMouseIn(x, y, drawing)) return true
    if (!drawing.showBg) return false
    return areasOf(drawing.points, panel).some((area) => isPointInPolygon(x, y, area) === 1)
  }
}
