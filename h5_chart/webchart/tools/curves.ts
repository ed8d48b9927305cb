/**
 * The curve and the double curve: the user places both ends, the tool adds one or two points on the line between them, by which
 * the line is then bent.
 */
import { drawToolModules } from '../objects/kinds'
import { isTaken } from '../paint/hit'
import { drawOpenArrow } from '../paint/primitives'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_DrawObjStatus, webChart_LineArrow } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { anchorAt } from './shared/anchors'
import { controlsNear, controlThrough, curvePath, isNearCurve, pointOnCurve } from './shared/bezier'
import { boundsOfShape } from './shared/bounds'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { setPen } from './shared/strokes'

interface CurveOptions {
  lineLeftArrow?: number
  lineRightArrow?: number
  /** 1 once the added points belong to the drawing. */
  _init?: number
}

abstract class BentLine extends Chart_DrawTools_common_channel<CurveOptions> {
  readonly bounds = boundsOfShape
  /** The points that the tool adds to both ends of a new line. */
  protected abstract bendsOf(start: Point, end: Point): Point[]
  /** Start, control points and end of the curve through all points. */
  protected abstract curveThrough(points: readonly Point[]): Point[]

  protected render(ctx: CanvasRenderingContext2D, drawing: Drawing<CurveOptions>, panel: _PanelParam): void {
    const { points, lineLeftArrow, lineRightArrow } = drawing
    if (!drawing._init && drawing.status !== webChart_DrawObjStatus.new_one) this.addBends(drawing, panel)
    if (points.length > 1) {
      const curve = this.curveOf(drawing)
      const [start, end] = points
      if (lineLeftArrow === webChart_LineArrow.ARROW) drawOpenArrow(ctx, drawing, pointOnCurve(curve, 0.1), start)
      if (lineRightArrow === webChart_LineArrow.ARROW) drawOpenArrow(ctx, drawing, pointOnCurve(curve, 0.9), end)
      setPen(ctx, drawing)
      ctx.stroke(curvePath(curve))
    }
    this.drawTools_create_channel_point(points)
  }

  private addBends(drawing: Drawing<CurveOptions>, panel: _PanelParam): void {
    const [start, end] = drawing.points
    for (const bend of this.bendsOf(start, end)) drawing.points.push({ ...anchorAt(bend, panel), ing: end.ing })
    drawing._init = 1
  }

  private curveOf({ points, _init }: Drawing<CurveOptions>): Point[] {
    const [start, end] = points
    return this.curveThrough(_init ? points : [start, end, ...this.bendsOf(start, end)])
  }

  isMouseIn(x: number, y: number, drawing: Drawing<CurveOptions>): boolean {
    const reach = (drawing.lineWidth ?? 1) + this.lineMouseCheckDiff
    return (
      this.mouse_isIn_point(x, y, drawing) ||
      isTaken(x, y, drawing, [], () => isNearCurve(x, y, this.curveOf(drawing), reach))
    )
  }
}

export class DrawTools_draw_curve extends BentLine {
  /** Half way, on an arc of 60 degrees that begins at the start's height. */
  protected bendsOf(start: Point, end: Point): Point[] {
    const half = (end.x - start.x) / 2
    return [{ x: start.x + half, y: start.y + (2 - Math.sqrt(3)) * half }]
  }

  protected curveThrough([start, end, middle]: readonly Point[]): Point[] {
    return [start, controlThrough(start, middle, end), end]
  }
}

export class DrawTools_doudleCurve extends BentLine {
  /** A quarter and three quarters of the way along an S. */
  protected bendsOf(start: Point, end: Point): Point[] {
    const [dx, dy] = [end.x - start.x, end.y - start.y]
    const beside = (share: number, side: number): Point => ({
      x: start.x + share * dx - side * dy,
      y: start.y + share * dy + side * dx,
    })
    const curve = [start, beside(0.33, 0.15), beside(0.67, -0.15), end]
    return [pointOnCurve(curve, 0.25), pointOnCurve(curve, 0.75)]
  }

  protected curveThrough([start, end, quarter, threeQuarters]: readonly Point[]): Point[] {
    return [start, ...controlsNear(start, quarter, threeQuarters, end), end]
  }
}

export const drawTools_draw_curve = new DrawTools_draw_curve()
export const drawTools_doudleCurve = new DrawTools_doudleCurve()

drawToolModules.register([T.CURVE], drawTools_draw_curve)
drawToolModules.register([T.DOUBLE_CURVE], drawTools_doudleCurve)
