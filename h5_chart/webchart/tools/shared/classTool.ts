/**
 * The base of the tools that hosts know as classes: channels, pitchforks, Gann figures, cycles, ranges, positions and curves.
 * A tool is one object for all drawings of its type; what belongs to a drawing lives in the drawing or in
 * `_tool_drawData_cache`. A subclass paints in `render` with the functions of `paint/`, and registers its one object in the
 * file's last line. The operations of the base are the same functions, for the paint under way.
 */
import { guarded } from '../../objects/guard'
import type { DrawTool } from '../../objects/kinds'
import { editGraph } from '../../paint/dragStep'
import {
  cornersBetween,
  type EdgePoints,
  edgePoints,
  footOfPerpendicular,
  panelArea,
  pointAhead,
} from '../../paint/geometry'
import { _check_isMouseOnLine, handleAt, isNear } from '../../paint/hit'
import { _draw_single_inflection_point, drawOpenArrow } from '../../paint/primitives'
import { engine } from '../../state/engine'
import type { _PanelParam, Drawing, DrawPoint, Point } from '../../state/records'
import { webChart_ToolType_custom_point_styles } from '../../vocabulary/drawToolOptions'

type Context = CanvasRenderingContext2D

/** Where a panel begins on its own canvas, wherever it stands in the chart. */
export const _webchart_getPanelStartY_bySet = (_y: number): number => 0

/** The name under which a page keeps the pictures of icons. */
export const _window_storage_map_key = '_chart_icon_storage_map'

export abstract class Chart_DrawTools_common_channel<Options = unknown> implements DrawTool<Options> {
  /** What is being painted; known only while a paint runs. */
  ctx?: Context
  drawObj?: Drawing<Options>
  panelParam?: _PanelParam
  /** Labels, and their distance from the line that they belong to. */
  fontSize = '12px'
  fontFamily = 'Arial'
  textSideDistance = 8
  /** px around a target that still count as a hit. */
  lineMouseCheckDiff = 4
  /** The `edit_status` of a drawing that is dragged as a whole. */
  readonly _movePoint = 'move'
  readonly _cusor_pointer = 'pointer'
  readonly _custom_point_styles = webChart_ToolType_custom_point_styles

  protected abstract render(ctx: Context, drawing: Drawing<Options>, panel: _PanelParam): void

  draw(ctx: Context, drawing: Drawing<Options>, panel: _PanelParam): void {
    this.init(ctx, drawing, panel)
  }

  /** Paints one drawing. A failure stays with that drawing. */
  init(ctx: Context, drawObj: Drawing<Options>, panelParam: _PanelParam): void {
    Object.assign(this, { ctx, drawObj, panelParam })
    guarded(drawObj, () => this.initRender())
    this.clearStore()
  }

  initRender(): void {
    const { ctx, drawObj, panelParam } = this
    if (ctx && drawObj && panelParam) this.render(ctx, drawObj, panelParam)
  }

  clearStore(): void {
    this.ctx = undefined
    this.drawObj = undefined
    this.panelParam = undefined
  }

  /** Moves the whole drawing or one of its points. Tools with handles of other kinds have rules of their own. */
  drawInEditMode(
    ctx: Context,
    drawing: Drawing<Options>,
    panel: _PanelParam,
    xOffset: number,
    yOffset: number,
    _x?: number,
    _y?: number,
  ): void {
    editGraph(ctx, drawing, panel, xOffset, yOffset, () => this.draw(ctx, drawing, panel))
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
  mouse_isIn_point(x: number, y: number, drawing: Drawing<Options>): boolean {
    const handle = handleAt(x, y, drawing.points, this._custom_point_styles.size / 2 + this.lineMouseCheckDiff)
    if (handle !== undefined) drawing.edit_status = handle
    return handle !== undefined
  }

  readonly findIntersectionPoint = footOfPerpendicular
  readonly findRightSidePoint = pointAhead
  readonly isMouseOnLine = _check_isMouseOnLine
  readonly drawLineArrow = drawOpenArrow
  readonly deduplicationArrayByKey = firstByNumber

  getPointsByGradient(point1: Point, point2: Point, mode: 1 | 2 = 1): EdgePoints {
    return edgePoints(point1, point2, this.panelBox, mode)
  }

  /** While a path runs along the border from one point to another, takes in the corners between them. */
  addCanvasanglePoint(start: Point, end: Point): void {
    for (const { x, y } of cornersBetween(start, end, this.panelBox)) this.ctx?.lineTo(x, y)
  }

  private get panelBox() {
    if (!this.panelParam) throw new Error('The panel is known only while a drawing is painted.')
    return panelArea(this.panelParam)
  }

  isMouseInTargetPoint(mx: number, my: number, tx: number, ty: number, lineWidth = 1, diff = 0): boolean {
    return isNear(mx, my, { x: tx, y: ty }, lineWidth + (diff || this.lineMouseCheckDiff))
  }

  isInDisplay(ctx = this.ctx): boolean {
    return ctx === engine._displayCtx
  }
}

/** The first entry for each number in a field; the number may stand there as text. */
export function firstByNumber<Entry>(entries: readonly Entry[], key: keyof Entry): Entry[] {
  const seen = new Set<number>()
  return entries.filter((entry) => {
    const value = Number(entry[key])
    return !seen.has(value) && seen.add(value)
  })
}
