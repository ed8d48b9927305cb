/**
 * The base of the tools that are classes: channels, pitchforks, Gann figures, cycles, ranges, positions and curves. A tool is
 * one object for all drawings of its type; what belongs to a drawing lives in the drawing or in `_tool_drawData_cache`. A
 * subclass paints in `render` and registers its one object in the file's last line.
 */
import { guarded } from '../objects/guard'
import type { DrawTool } from '../objects/kinds'
import { editGraph } from '../paint/dragStep'
import { _check_isMouseOnLine } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_single_inflection_point } from '../paint/primitives'
import { engine } from '../state/engine'
import type { _PanelParam, DrawObj, DrawPoint, Point } from '../state/records'
import { webChart_ToolType_custom_point_styles } from '../vocabulary/drawToolOptions'
import { cornerOn, type PlotArea } from './plotArea'

type Context = CanvasRenderingContext2D

/** Where a line meets the panel's border, sorted from left to right. */
export interface EdgePoints {
  /** For areas: points at or beyond the border, so that the area between two such lines covers their whole strip. */
  list: Point[]
  /** The points on the border themselves. */
  sortNearList: Point[]
  slope: number
}

const byX = (a: Point, b: Point): number => a.x - b.x

export abstract class Chart_DrawTools_common_channel implements DrawTool {
  /** What is being painted; known only while a paint runs. */
  ctx?: Context
  drawObj?: DrawObj
  panelParam?: _PanelParam
  /** Labels, and their distance from the line that they belong to. */
  fontSize = '12px'
  fontFamily = 'Arial'
  textSideDistance = 8
  /** px around a target that still count as a hit. */
  lineMouseCheckDiff = 4
  /** The `edit_status` of a drawing that is dragged as a whole. */
  readonly _movePoint = 'move'
  readonly _custom_point_styles = webChart_ToolType_custom_point_styles

  protected abstract render(ctx: Context, drawObj: DrawObj, panelParam: _PanelParam): void

  draw(ctx: Context, drawObj: DrawObj, panelParam: _PanelParam): void {
    this.init(ctx, drawObj, panelParam)
  }

  /** Paints one drawing. A failure stays with that drawing. */
  init(ctx: Context, drawObj: DrawObj, panelParam: _PanelParam): void {
    Object.assign(this, { ctx, drawObj, panelParam })
    guarded(drawObj, () => this.render(ctx, drawObj, panelParam))
    this.clearStore()
  }

  clearStore(): void {
    this.ctx = undefined
    this.drawObj = undefined
    this.panelParam = undefined
  }

  /** Moves the whole drawing or one of its points. Tools with handles of other kinds have rules of their own. */
  drawInEditMode(ctx: Context, drawObj: DrawObj, panelParam: _PanelParam, xOffset: number, yOffset: number): void {
    editGraph(ctx, drawObj, panelParam, xOffset, yOffset, () => this.draw(ctx, drawObj, panelParam))
  }

  /** Handles at these points, or only at those that show theirs. */
  drawTools_create_channel_point(points: readonly (DrawPoint | undefined)[], needIng = true): void {
    const { ctx, drawObj } = this
    if (!ctx || !drawObj) return
    for (const point of points) {
      if (point && (!needIng || point.ing === 1)) _draw_single_inflection_point(ctx, drawObj, point.x, point.y)
    }
  }

  /** Whether a place lies on a handle; the drawing then notes which. */
  mouse_isIn_point(x: number, y: number, drawObj: DrawObj): boolean {
    const reach = this._custom_point_styles.size / 2
    const hit = drawObj.points.findIndex((point) => this.isMouseInTargetPoint(x, y, point.x, point.y, reach))
    if (hit >= 0) drawObj.edit_status = hit
    return hit >= 0
  }

  /** The foot of the perpendicular from `c` onto the line through `a` and `b`. */
  findIntersectionPoint(a: Point, b: Point, c: Point): Point {
    const [dx, dy] = [b.x - a.x, b.y - a.y]
    // Points that lie on each other count as upright, too.
    if (dx === 0) return { x: a.x, y: c.y }
    const along = ((c.x - a.x) * dx + (c.y - a.y) * dy) / (dx * dx + dy * dy)
    return { x: a.x + along * dx, y: a.y + along * dy }
  }

  /** Mode 2 gives the border points in both lists. Points that lie on each other have no line: they come back as they are. */
  getPointsByGradient(point1: Point, point2: Point, mode: 1 | 2 = 1): EdgePoints {
    const { left, top, right, bottom } = this.panelBox
    const { x: x1, y: y1 } = point1
    const slope = (point2.y - y1) / (point2.x - x1)
    const alike = (...points: Point[]): EdgePoints => ({ list: [...points], sortNearList: points, slope })
    if (Number.isNaN(slope)) return alike(point1, point2)
    if (slope === 0) return alike({ x: left, y: y1 }, { x: right, y: y1 })
    if (!Number.isFinite(slope)) return alike({ x: x1, y: top }, { x: x1, y: bottom })

    const atX = (x: number): Point => ({ x, y: y1 + (x - x1) * slope })
    const atY = (y: number): Point => ({ x: x1 + (y - y1) / slope, y })
    // Of the four crossings with the border's lines, the inner two are those with the panel itself.
    const sortNearList = [atX(left), atX(right), atY(top), atY(bottom)].sort(byX).slice(1, 3)
    if (mode === 2) return alike(...sortNearList)
    const corners =
      slope < 0 ? [atCorner(left, bottom), atCorner(right, top)] : [atCorner(left, top), atCorner(right, bottom)]
    const list = corners.map((corner) => this.findIntersectionPoint(point1, point2, corner)).sort(byX)
    return { list, sortNearList, slope }
  }

  /** The panel with its axes, on the canvas being painted. */
  private get panelBox(): PlotArea {
    const { ctx, panelParam } = this
    if (!ctx || !panelParam) throw new Error('The panel is known only while a drawing is painted.')
    const { x: left, y: top } = cornerOn(ctx, panelParam)
    return { left, top, right: left + panelParam.width, bottom: top + panelParam.height }
  }

  /** The point of the list that lies farthest in the direction from `other` to `target`. */
  findRightSidePoint(target: Point, other: Point, list: readonly Point[]): Point {
    const axis = target.x === other.x ? 'y' : 'x'
    const isAhead = axis === 'x' ? target.x > other.x : target.y >= other.y
    return list.reduce((best, point) =>
      (isAhead ? point[axis] > best[axis] : point[axis] < best[axis]) ? point : best,
    )
  }

  /** While a path runs along the border from one point to another, takes in the corners between them. */
  addCanvasanglePoint(start: Point, end: Point): void {
    const int = Math.trunc
    if (int(start.x) === int(end.x) || int(start.y) === int(end.y)) return
    const { left, top, right, bottom } = this.panelBox
    const [p1, p2] = [start, end].sort(byX)
    const isFromLeft = int(p1.x) <= int(left) && p2.x > left
    const isToRight = int(p2.x) >= int(right) && p1.x < right
    if (isFromLeft && p1.y > top && int(p2.y) <= int(top)) this.ctx?.lineTo(left, top)
    if (isToRight && p2.y > top && int(p1.y) <= int(top)) this.ctx?.lineTo(right, top)
    if (isToRight && p2.y < bottom && int(p1.y) >= int(bottom)) this.ctx?.lineTo(right, bottom)
    if (isFromLeft && p1.y < bottom && int(p2.y) >= int(bottom)) this.ctx?.lineTo(left, bottom)
  }

  isMouseInTargetPoint(mx: number, my: number, tx: number, ty: number, lineWidth = 1, diff = 0): boolean {
    const reach = lineWidth + (diff || this.lineMouseCheckDiff)
    return Math.abs(mx - tx) <= reach && Math.abs(my - ty) <= reach
  }

  /** An open arrow head that ends just before `targetPoint` and points away from `otherPoint`. */
  drawLineArrow(ctx: Context, drawObj: DrawObj, otherPoint: Point, targetPoint: Point): void {
    const angle = Math.atan2(targetPoint.y - otherPoint.y, targetPoint.x - otherPoint.x)
    const length = drawObj.arrowWidth || this._custom_point_styles.size / 2
    const [x, y] = [targetPoint.x - Math.cos(angle), targetPoint.y - Math.sin(angle)]
    setContext(ctx, { strokeStyle: drawObj.lineColor ?? '', lineWidth: drawObj.lineWidth ?? 1 })
    ctx.beginPath()
    for (const turn of [-Math.PI / 6, Math.PI / 6]) {
      ctx.moveTo(x, y)
      ctx.lineTo(x - length * Math.cos(angle + turn), y - length * Math.sin(angle + turn))
    }
    ctx.stroke()
  }

  readonly isMouseOnLine = _check_isMouseOnLine

  /** The first entry for each number in a field; the number may stand there as text. */
  deduplicationArrayByKey<Entry>(entries: readonly Entry[], key: keyof Entry): Entry[] {
    const seen = new Set<number>()
    return entries.filter((entry) => {
      const value = Number(entry[key])
      return !seen.has(value) && seen.add(value)
    })
  }

  isInDisplay(ctx = this.ctx): boolean {
    return ctx === engine._displayCtx
  }
}

const atCorner = (x: number, y: number): Point => ({ x, y })
