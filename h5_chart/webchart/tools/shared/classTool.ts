/**
 * The base class of the drawing tools whose classes are available to hosts on `window`, such as channels, pitchforks,
 * Gann figures and positions.
 *
 * Each tool is a single object for all drawings of its type. The data of one drawing is stored in the drawing or in
 * `_tool_drawData_cache`. A subclass paints in `render` with the functions of `paint/`, and registers its object at the
 * end of its file. Hosts can call the same functions as methods of this base class while a drawing is painted.
 */
import { runGuarded } from '../../objects/guard'
import type { DrawTool } from '../../objects/kinds'
import { editGraph } from '../../paint/dragStep'
import {
  type EdgePoints,
  footOfPerpendicular,
  getCornersBetween,
  getFarthestInDirection,
  getLineEdgePoints,
  panelArea,
} from '../../paint/geometry'
import { _check_isMouseOnLine, findHandleIndex, isNear } from '../../paint/hit'
import { _draw_single_inflection_point, drawOpenArrow } from '../../paint/primitives'
import { engine } from '../../state/engine'
import type { _PanelParam, Drawing, DrawPoint, Point } from '../../state/records'
import { webChart_ToolType_custom_point_styles } from '../../vocabulary/drawToolOptions'

type Context = CanvasRenderingContext2D

/** Returns the y position of a panel on the panel's own canvas. It is 0 for every panel. */
export const _webchart_getPanelStartY_bySet = (_y: number): number => 0

/**
 * The name by which hosts know a global cache of icon images. This cache doesn't exist:
 * `imageCache.ts` keeps the images.
 */
export const _window_storage_map_key = '_chart_icon_storage_map'

export abstract class Chart_DrawTools_common_channel<Options = unknown> implements DrawTool<Options> {
  /** The canvas, drawing and panel of the current paint. Undefined at all other times. */
  ctx?: Context
  drawObj?: Drawing<Options>
  panelParam?: _PanelParam
  /** The font of labels, and their distance in px from their line. */
  fontSize = '12px'
  fontFamily = 'Arial'
  textSideDistance = 8
  /** The tolerance of hit tests in px. It is added to the line width, or to half the size of a handle. */
  lineMouseCheckDiff = 4
  /** The `edit_status` of a drawing that is dragged as a whole. */
  readonly _movePoint = 'move'
  readonly _cusor_pointer = 'pointer'
  readonly _custom_point_styles = webChart_ToolType_custom_point_styles

  protected abstract render(ctx: Context, drawing: Drawing<Options>, panel: _PanelParam): void

  draw(ctx: Context, drawing: Drawing<Options>, panel: _PanelParam): void {
    this.init(ctx, drawing, panel)
  }

  /** Paints a drawing. An error is reported, and doesn't stop the paint of other drawings. */
  init(ctx: Context, drawObj: Drawing<Options>, panelParam: _PanelParam): void {
    Object.assign(this, { ctx, drawObj, panelParam })
    runGuarded(drawObj, () => this.initRender())
    this.clearStore()
  }

  initRender(): void {
    const { ctx, drawObj, panelParam } = this
    if (ctx && drawObj && panelParam) this.render(ctx, drawObj, panelParam)
  }

  clearStore(): void {
    Object.assign(this, { ctx: undefined, drawObj: undefined, panelParam: undefined })
  }

  /**
   * Moves the whole drawing or one of its points by one step of a drag, and paints the drawing. Tools with other
   * handles override this method.
   */
  drawInEditMode(ctx: Context, drawing: Drawing<Options>, panel: _PanelParam, xOffset: number, yOffset: number): void {
    editGraph(ctx, drawing, panel, xOffset, yOffset, () => this.draw(ctx, drawing, panel))
  }

  /**
   * Paints the handles of the points whose `ing` is 1. Selecting a drawing sets `ing` to 1 for all its points. If
   * `needIng` is false, paints the handles of all points.
   */
  drawTools_create_channel_point(points: readonly (DrawPoint | undefined)[], needIng = true): void {
    const { ctx, drawObj } = this
    if (!ctx || !drawObj) return
    for (const point of points) {
      const isVisible = !needIng || point?.ing === 1
      if (point && isVisible) _draw_single_inflection_point(ctx, drawObj, point.x, point.y)
    }
  }

  /** Whether a touch hits a handle. Stores the index of this handle in `edit_status`. */
  mouse_isIn_point(x: number, y: number, drawing: Drawing<Options>): boolean {
    const tolerance = this._custom_point_styles.size / 2 + this.lineMouseCheckDiff
    const handleIndex = findHandleIndex(x, y, drawing.points, tolerance)
    if (handleIndex === undefined) return false
    drawing.edit_status = handleIndex
    return true
  }

  readonly findIntersectionPoint = footOfPerpendicular
  readonly findRightSidePoint = getFarthestInDirection
  readonly isMouseOnLine = _check_isMouseOnLine
  readonly drawLineArrow = drawOpenArrow
  readonly deduplicationArrayByKey = uniqueByNumber

  getPointsByGradient(point1: Point, point2: Point, mode: 1 | 2 = 1): EdgePoints {
    return getLineEdgePoints(point1, point2, this.panelBox, mode)
  }

  /** Adds the corners of the panel that lie between two points on its border to the current path. */
  addCanvasanglePoint(start: Point, end: Point): void {
    for (const { x, y } of getCornersBetween(start, end, this.panelBox)) this.ctx?.lineTo(x, y)
  }

  private get panelBox() {
    if (!this.panelParam) throw new Error('The panel is known only while a drawing is painted.')
    return panelArea(this.panelParam)
  }

  isMouseInTargetPoint(x: number, y: number, targetX: number, targetY: number, lineWidth = 1, tolerance = 0): boolean {
    return isNear(x, y, { x: targetX, y: targetY }, lineWidth + (tolerance || this.lineMouseCheckDiff))
  }

  isInDisplay(ctx = this.ctx): boolean {
    return ctx === engine._displayCtx
  }
}

/**
 * Removes duplicates: keeps only the first entry for each number in the field `key`. The field may
 * contain the number as a string.
 */
export function uniqueByNumber<Entry>(entries: readonly Entry[], key: keyof Entry): Entry[] {
  const entriesByNumber = new Map<number, Entry>()
  for (const entry of entries) {
    const value = Number(entry[key])
    if (!entriesByNumber.has(value)) entriesByNumber.set(value, entry)
  }
  return [...entriesByNumber.values()]
}
