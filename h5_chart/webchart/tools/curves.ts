/**
 * The curve and the double curve. The user places both ends of a line, and the tool adds one or two points between
 * them. The user can then drag these points to bend the line.
 */
import { drawToolModules } from '../objects/kinds'
import { hitTestObject } from '../paint/hit'
import { drawOpenArrow } from '../paint/primitives'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_DrawObjStatus, webChart_LineArrow } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { anchorAt } from './shared/anchors'
import type { ArrowOptions } from './shared/arrows'
import { controlPointThrough, curvePath, fitControlPoints, isNearCurve, pointOnCurve } from './shared/bezier'
import { boundsOfShape } from './shared/bounds'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { setCurvePen } from './shared/strokes'

interface CurveOptions extends ArrowOptions {
  /** 1 after the points that bend the line have been added to the drawing. */
  _init?: number
}

abstract class BentLine extends Chart_DrawTools_common_channel<CurveOptions> {
  readonly bounds = boundsOfShape
  /** Returns the points that the tool adds between the ends of a new line. */
  protected abstract bendPointsOf(start: Point, end: Point): Point[]
  /**
   * Returns the curve through all points, as its start, control points and end. `points` contains both ends first, and
   * then the points between them.
   */
  protected abstract curveThrough(points: readonly Point[]): Point[]

  protected render(ctx: CanvasRenderingContext2D, drawing: Drawing<CurveOptions>, panel: _PanelParam): void {
    const isFinished = drawing.status !== webChart_DrawObjStatus.new_one
    if (isFinished && !drawing._init) this.addBendPoints(drawing, panel)
    if (drawing.points.length > 1) this.paintCurve(ctx, drawing)
    this.drawTools_create_channel_point(drawing.points)
  }

  private paintCurve(ctx: CanvasRenderingContext2D, drawing: Drawing<CurveOptions>): void {
    const { points, lineLeftArrow, lineRightArrow } = drawing
    const [start, end] = points
    const curve = this.curveOf(drawing)
    // An arrow head has the direction of the curve's outer tenth.
    if (lineLeftArrow === webChart_LineArrow.ARROW) drawOpenArrow(ctx, drawing, pointOnCurve(curve, 0.1), start)
    if (lineRightArrow === webChart_LineArrow.ARROW) drawOpenArrow(ctx, drawing, pointOnCurve(curve, 0.9), end)
    setCurvePen(ctx, drawing, points)
    ctx.stroke(curvePath(curve))
  }

  private addBendPoints(drawing: Drawing<CurveOptions>, panel: _PanelParam): void {
    const [start, end] = drawing.points
    for (const bendPoint of this.bendPointsOf(start, end)) {
      drawing.points.push({ ...anchorAt(bendPoint, panel), ing: end.ing })
    }
    drawing._init = 1
  }

  private curveOf({ points, _init: hasBendPoints }: Drawing<CurveOptions>): Point[] {
    if (hasBendPoints) return this.curveThrough(points)
    // Until the line is finished, the drawing contains only its ends.
    const [start, end] = points
    return this.curveThrough([start, end, ...this.bendPointsOf(start, end)])
  }

  isMouseIn(x: number, y: number, drawing: Drawing<CurveOptions>): boolean {
    if (this.mouse_isIn_point(x, y, drawing)) return true
    const tolerance = (drawing.lineWidth ?? 1) + this.lineMouseCheckDiff
    return hitTestObject(x, y, drawing, [], () => isNearCurve(x, y, this.curveOf(drawing), tolerance))
  }
}

export class DrawTools_draw_curve extends BentLine {
  /**
   * Returns the middle of an arc of 60 degrees, as if `end` were at the height of `start`. The arc bends down if it
   * runs to the right, otherwise up.
   */
  protected bendPointsOf(start: Point, end: Point): Point[] {
    const halfWidth = (end.x - start.x) / 2
    // The height of an arc of 60 degrees, divided by half its width: (1 - cos 30°) / sin 30°.
    const heightRatio = 2 - Math.sqrt(3)
    return [{ x: start.x + halfWidth, y: start.y + heightRatio * halfWidth }]
  }

  protected curveThrough([start, end, middle]: readonly Point[]): Point[] {
    return [start, controlPointThrough(start, middle, end), end]
  }
}

export class DrawTools_doudleCurve extends BentLine {
  /** Returns the points after a quarter and three quarters of an S-shaped curve. */
  protected bendPointsOf(start: Point, end: Point): Point[] {
    const dx = end.x - start.x
    const dy = end.y - start.y
    /** Returns a point at a fraction of the line, and moved `sideways` by a fraction of the line's length. */
    const pointBeside = (fraction: number, sideways: number): Point => ({
      x: start.x + fraction * dx - sideways * dy,
      y: start.y + fraction * dy + sideways * dx,
    })
    const curve = [start, pointBeside(0.33, 0.15), pointBeside(0.67, -0.15), end]
    return [pointOnCurve(curve, 0.25), pointOnCurve(curve, 0.75)]
  }

  protected curveThrough([start, end, quarter, threeQuarters]: readonly Point[]): Point[] {
    return [start, ...fitControlPoints(start, quarter, threeQuarters, end), end]
  }
}

export const drawTools_draw_curve = new DrawTools_draw_curve()
export const drawTools_doudleCurve = new DrawTools_doudleCurve()

drawToolModules.register([T.CURVE], drawTools_draw_curve)
drawToolModules.register([T.DOUBLE_CURVE], drawTools_doudleCurve)
