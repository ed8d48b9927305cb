/**
 * Time cycles: semicircles side by side at the price of point 1. Each is as wide as the
 * distance between the two points.
 */
import { type Bounds, drawToolModules } from '../objects/kinds'
import { lineTolerance } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsAround } from './shared/bounds'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { type FillOptions, fillBackground, setCurvePen } from './shared/strokes'

type Context = CanvasRenderingContext2D

/**
 * Returns the x positions of the centres of all visible semicircles, and of a few beyond the panel. The two points must
 * have different x positions.
 */
export function cycleCentres({ x: x1 }: Point, { x: x2 }: Point, panelWidth: number): number[] {
  const diameter = Math.abs(x2 - x1)
  // The semicircle between the two points has the index 0.
  const middleX = (x1 + x2) / 2
  /** Returns the index of the first semicircle whose centre isn't to the left of `x`. */
  const indexAt = (x: number): number => Math.ceil((x - middleX) / diameter)
  // The distance of one diameter includes the semicircles that are only partly in the panel.
  const firstIndex = indexAt(-diameter)
  const lastIndex = indexAt(panelWidth + diameter)
  return Array.from({ length: lastIndex - firstIndex + 1 }, (_, i) => middleX + (firstIndex + i) * diameter)
}

/** Space in px around a point for its handle. */
const handleMargin = 50

export class DrawTools_time_cycles extends Chart_DrawTools_common_channel<FillOptions> {
  bounds(_drawing: Drawing, [start, end]: readonly Point[]): Bounds | undefined {
    return end && boundsAround([start], Number.POSITIVE_INFINITY, Math.abs(end.x - start.x) / 2 + handleMargin)
  }

  protected render(ctx: Context, drawing: Drawing<FillOptions>, { width }: _PanelParam): void {
    const { points, lineColor, lineWidth } = drawing
    const [p1, p2] = points
    p2.y = p1.y
    p2.yPrice = p1.yPrice
    const radius = Math.abs(p2.x - p1.x) / 2
    if (radius > 0.5) {
      paintSemicircles(ctx, drawing, radius, width)
    } else {
      // Semicircles that are narrower than a pixel look like a line.
      const thickness = lineWidth ?? 1
      setContext(ctx, { fillStyle: lineColor ?? '' })
      ctx.fillRect(0, p1.y - thickness, width, thickness)
    }
    this.drawTools_create_channel_point(points)
  }

  isMouseIn(x: number, y: number, drawing: Drawing<FillOptions>): boolean {
    if (this.mouse_isIn_point(x, y, drawing)) return true
    const [p1, p2] = drawing.points
    const diameter = Math.abs(p2.x - p1.x)
    if (diameter <= 1) return false

    // The semicircles continue in both directions. Only the nearest one can be hit.
    const middleX = (p1.x + p2.x) / 2
    const nearestIndex = Math.round((x - middleX) / diameter)
    const centreX = middleX + nearestIndex * diameter
    const distance = Math.hypot(x - centreX, y - p1.y)
    const isHit = y <= p1.y && Math.abs(distance - diameter / 2) <= lineTolerance
    if (isHit) drawing.edit_status = 'move'
    return isHit
  }
}

function paintSemicircles(ctx: Context, drawing: Drawing<FillOptions>, radius: number, panelWidth: number): void {
  const [p1, p2] = drawing.points
  setCurvePen(ctx, drawing, drawing.points)
  ctx.beginPath()
  for (const centreX of cycleCentres(p1, p2, panelWidth)) ctx.arc(centreX, p1.y, radius, Math.PI, 2 * Math.PI)
  fillBackground(ctx, drawing)
  ctx.stroke()
}

export const drawTools_time_cycles = new DrawTools_time_cycles()
drawToolModules.register([webChart_ToolType.TIME_CYCLES], drawTools_time_cycles)
