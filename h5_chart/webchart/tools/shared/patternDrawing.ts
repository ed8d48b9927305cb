/** What chart patterns share: the line through their points, filled areas, and an eraser that takes them by those areas, too. */
import type { DrawTool } from '../../objects/kinds'
import { isPointInPolygon } from '../../paint/geometry'
import { type HitSegment, isMouseIn, recordHits } from '../../paint/hit'
import { placedPoints } from '../../paint/primitives'
import type { _PanelParam, Drawing, Point } from '../../state/records'
import { fillBetween, legsOf, strokePath } from './strokes'

/** Patterns without areas don't have these. */
export interface AreaOptions {
  showBg?: boolean
  fillColor?: string
}

/** Paints the line and records it, together with what else of the pattern a finger can take. */
export function paintPatternLine(
  ctx: CanvasRenderingContext2D,
  drawing: Drawing,
  furtherHits: readonly HitSegment[] = [],
): void {
  const points = placedPoints(drawing)
  recordHits(drawing, [...legsOf(points), ...furtherHits])
  strokePath(ctx, drawing, points)
}

export function fillAreas(
  ctx: CanvasRenderingContext2D,
  { showBg, fillColor = '' }: AreaOptions,
  areas: readonly (readonly Point[])[],
): void {
  if (showBg) for (const area of areas) fillBetween(ctx, fillColor, area)
}

export const erasedByAreas =
  (
    areasOf: (points: readonly Point[], panel: _PanelParam) => readonly (readonly Point[])[],
  ): DrawTool<AreaOptions>['isEraserIn'] =>
  (x, y, drawing, panel) =>
    isMouseIn(x, y, drawing) ||
    (!!drawing.showBg && areasOf(drawing.points, panel).some((area) => isPointInPolygon(x, y, area) === 1))
