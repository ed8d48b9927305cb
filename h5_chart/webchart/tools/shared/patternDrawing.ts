/** Fills the areas of chart patterns. The eraser can hit a pattern by these areas, too. */
import type { DrawTool } from '../../objects/kinds'
import { isPointInPolygon } from '../../paint/geometry'
import { isMouseIn } from '../../paint/hit'
import type { _PanelParam, Point } from '../../state/records'
import { type FillOptions, fillBetween } from './strokes'

type Context = CanvasRenderingContext2D
/** Returns the corners of each filled area. */
type AreasFunction = (points: readonly Point[], panel: _PanelParam) => readonly Point[][]

/** Options of the filled areas. Undefined for patterns without areas. */
export type AreaOptions = Partial<FillOptions>

export function fillAreas(ctx: Context, { showBg, fillColor = '' }: AreaOptions, areas: readonly Point[][]): void {
  if (showBg) for (const area of areas) fillBetween(ctx, fillColor, area)
}

/** Creates the hit test of the eraser, which hits the line, the handles and the filled areas of a pattern. */
export function createEraserHitTest(areasOf: AreasFunction): DrawTool<AreaOptions>['isEraserIn'] {
  return (x, y, drawing, panel) => {
    if (isMouseIn(x, y, drawing)) return true
    if (!drawing.showBg) return false
    return areasOf(drawing.points, panel).some((area) => isPointInPolygon(x, y, area))
  }
}
