/** Cyclic lines: vertical lines at equal distances, which begin at point 1 and continue in the direction of point 2. */
import { type Bounds, drawToolModules } from '../objects/kinds'
import type { HitSegment } from '../paint/hit'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsAround } from './shared/bounds'
import { LineTool, recordHitLines } from './shared/hitLines'
import { strokeSegments, verticalLine } from './shared/strokes'

interface CyclicOptions {
  /** The line style of the connection between the two points. */
  linkLineStyle: number
}

/** Returns the x positions of all visible lines. They are a whole number of slots apart, and at least one slot. */
export function cyclicLinePositions(x1: number, x2: number, slotWidth: number, panelWidth: number): number[] {
  const slotsBetweenLines = Math.max(Math.round(Math.abs(x2 - x1) / slotWidth), 1)
  const spacing = slotsBetweenLines * slotWidth
  const goesRight = x2 > x1
  // The distances from point 1 to the panel's border behind it, and to the one ahead, in the direction of the lines. If
  // point 1 is before the panel, the first distance is negative.
  const spaceBehind = goesRight ? x1 : panelWidth - x1
  const spaceAhead = goesRight ? panelWidth - x1 : x1
  // The line at point 1 has the index 0. It may be years away, so the lines between it and the panel are skipped.
  const firstIndex = Math.max(Math.ceil(-spaceBehind / spacing), 0)
  const lastIndex = Math.floor(spaceAhead / spacing)
  const lineCount = Math.max(lastIndex - firstIndex + 1, 0)
  const step = goesRight ? spacing : -spacing
  return Array.from({ length: lineCount }, (_, i) => x1 + (firstIndex + i) * step)
}

export class DrawTools_cyclicLines_channel extends LineTool<CyclicOptions> {
  bounds(_drawing: Drawing, [start, end]: readonly Point[]): Bounds {
    const lastLineX = end?.x > start.x ? Number.POSITIVE_INFINITY : Number.NEGATIVE_INFINITY
    // 50 px to the left and right for the handle of point 1, and at any height.
    return boundsAround([start, { x: lastLineX, y: start.y }], 50, Number.POSITIVE_INFINITY)
  }

  protected render(ctx: CanvasRenderingContext2D, drawing: Drawing<CyclicOptions>, panel: _PanelParam): void {
    const { points, lineColor, lineWidth, linkLineStyle } = drawing
    const [p1, p2] = points
    const hasDistance = p1.x !== p2.x
    const positions = hasDistance ? cyclicLinePositions(p1.x, p2.x, panel.wItem, panel.width) : [p1.x]
    const lines = positions.map((x) => verticalLine(x, 0, panel.height))
    // Without a visible line, the connection isn't painted either.
    const connection: HitSegment[] = hasDistance && lines.length > 0 ? [[p1, p2]] : []

    strokeSegments(ctx, drawing, lines)
    strokeSegments(ctx, { lineColor, lineWidth, lineStyle: linkLineStyle }, connection)
    const hitLines = [...connection, ...lines].map((line) => ({ line, style: drawing }))
    recordHitLines(drawing, hitLines)
    this.drawTools_create_channel_point(points)
  }
}

export const drawTools_cyclicLines_channel = new DrawTools_cyclicLines_channel()
drawToolModules.register([webChart_ToolType.CYCLIC_PERIODIC_LINE], drawTools_cyclicLines_channel)
