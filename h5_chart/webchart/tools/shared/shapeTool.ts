/**
 * Creates the drawing tools for shapes, such as rectangles and ellipses. A shape has an outline, an optional fill, and
 * handles while it is selected. The file of each shape only describes where its outline and its handles are, and
 * registers the tool that `createShapeTool` returns.
 */
import { getXaxisIdx, getXValueByIdx } from '../../axes/viewport'
import type { DrawTool } from '../../objects/kinds'
import { changeOnePoint } from '../../paint/dragStep'
import { hitTestObject } from '../../paint/hit'
import { setContext } from '../../paint/lineStyle'
import type { _PanelParam, Drawing, Point } from '../../state/records'
import { boundsOfShape } from './bounds'
import { type Handle, paintHandles } from './handles'
import { type FillOptions, setCurvePen } from './strokes'

interface ShapeGeometry {
  readonly outline: Path2D
  /** The handles, in the order of the hit test. `edit_status` contains the index of the dragged handle. */
  readonly handles: readonly Handle[]
  /** Whether a touch at this position hits the outline. */
  isOnOutline(x: number, y: number): boolean
}

type ShapeDrawing = Drawing<FillOptions>

/** Applies one step of a drag of a handle, whose index is in `edit_status`. `x` and `y` are the touch point. */
type DragStep = (drawing: Drawing, panel: _PanelParam, xOffset: number, yOffset: number, x: number, y: number) => void

interface ShapeDefinition {
  geometryOf(drawing: ShapeDrawing): ShapeGeometry
  /**
   * Drags one of the handles. Default: each handle is a point of the drawing, and the magnet can snap it to a price.
   */
  drag?: DragStep
  /** Paints the shape. Default: the outline, and then the fill on top of it. */
  paint?(ctx: CanvasRenderingContext2D, drawing: ShapeDrawing, outline: Path2D): void
}

export function createShapeTool({ geometryOf, drag, paint = strokeAndFill }: ShapeDefinition): DrawTool<FillOptions> {
  function draw(ctx: CanvasRenderingContext2D, drawing: ShapeDrawing): void {
    const { outline, handles } = geometryOf(drawing)
    paint(ctx, drawing, outline)
    paintHandles(ctx, drawing, handles)
  }

  function isMouseIn(x: number, y: number, drawing: ShapeDrawing): boolean {
    const { handles, isOnOutline } = geometryOf(drawing)
    return hitTestObject(x, y, drawing, handles, () => isOnOutline(x, y))
  }

  /** Hit test of the eraser, which also hits the fill. */
  function isEraserIn(x: number, y: number, drawing: ShapeDrawing): boolean {
    if (isMouseIn(x, y, drawing)) return true
    return drawing.showBg && isInsideOutline(x, y, geometryOf(drawing).outline)
  }

  const tool: DrawTool<FillOptions> = { draw, bounds: boundsOfShape, isMouseIn, isEraserIn }
  // Without `drawInEditMode`, the points of the drawing follow the drag.
  if (!drag) return tool
  return {
    ...tool,
    drawInEditMode(ctx, drawing, panel, xOffset, yOffset, x, y) {
      if (drawing.edit_status === 'move') movePoints(drawing, panel, xOffset, yOffset)
      else drag(drawing, panel, xOffset, yOffset, x, y)
      draw(ctx, drawing)
    },
  }
}

/** Moves the whole shape, without the magnet. */
export function movePoints({ points }: Drawing, panel: _PanelParam, xOffset: number, yOffset: number): void {
  for (const point of points) changeOnePoint(point, panel, xOffset, yOffset)
}

export function strokeAndFill(ctx: CanvasRenderingContext2D, drawing: ShapeDrawing, outline: Path2D): void {
  setCurvePen(ctx, drawing, drawing.points)
  ctx.stroke(outline)
  if (!drawing.showBg) return
  setContext(ctx, { fillStyle: drawing.fillColor })
  ctx.fill(outline)
}

/** Used for hit tests of paths. Nothing is painted on this canvas. */
const hitTestCtx = document.createElement('canvas').getContext('2d')
const isInsideOutline = (x: number, y: number, outline: Path2D): boolean =>
  hitTestCtx?.isPointInPath(outline, x, y) ?? false

export function pathThrough(points: readonly Point[], isClosed = true): Path2D {
  const path = new Path2D()
  // The first `lineTo` of a path only sets its start.
  for (const { x, y } of points) path.lineTo(x, y)
  if (isClosed) path.closePath()
  return path
}

/** Returns the geometry of a shape that has no third point yet: a line through its points. */
export function unfinishedShape(points: readonly Point[]): ShapeGeometry {
  return { outline: pathThrough(points, false), handles: points, isOnOutline: () => false }
}

/**
 * Returns the vector of length 1 that is perpendicular to the line through two points. It points to the right, or
 * straight up or down if the line is horizontal. Two identical points count as a vertical line.
 */
export function unitNormal(lineStart: Point, lineEnd: Point): Point {
  const dx = lineEnd.x - lineStart.x
  const dy = lineEnd.y - lineStart.y
  if (dx === 0) return { x: 1, y: 0 }
  const length = Math.hypot(dx, dy)
  // Of the two perpendicular directions, the one with a positive x.
  return dy < 0 ? { x: -dy / length, y: dx / length } : { x: dy / length, y: -dx / length }
}

/**
 * Returns the distance of `point` from the line through `lineStart` and `lineEnd`. It is positive on the side to which
 * `unitNormal` points, and negative on the other.
 */
export function signedDistanceFromLine(lineStart: Point, lineEnd: Point, point: Point): number {
  const normal = unitNormal(lineStart, lineEnd)
  return (point.x - lineStart.x) * normal.x + (point.y - lineStart.y) * normal.y
}

/**
 * Drags a shape whose axis is the line between its first two points, and whose third point sets how far it extends to
 * both sides of the axis. The handles of the first two points follow the drag without the magnet. Any other handle
 * moves the third point to the touch point.
 */
export const dragAxisOrWidth: DragStep = ({ edit_status: draggedHandle, points }, panel, xOffset, yOffset, x, y) => {
  const handleIndex = Number(draggedHandle)
  if (handleIndex < 2) {
    changeOnePoint(points[handleIndex], panel, xOffset, yOffset)
  } else if (xOffset !== 0 || yOffset !== 0) {
    // A touch that hasn't moved yet must not change the shape.
    const slot = getXaxisIdx(x, panel)
    const slotCentre = getXValueByIdx(slot.idx, panel)
    // `xEditing` and `yEditing` are the exact position of the point during a drag.
    Object.assign(points[2], { x: slotCentre, y, xEditing: x, yEditing: y })
  }
}
