/**
 * What the shapes share: an outline with or without a fill, handles while the shape is in hand, and an eraser that also takes
 * the filled inside. A shape tells where its outline runs; its file registers what `figureTool` makes of it.
 */
import type { DrawTool } from '../../objects/kinds'
import { changeOnePoint } from '../../paint/dragStep'
import { isTaken } from '../../paint/hit'
import { setContext } from '../../paint/lineStyle'
import { _draw_single_inflection_point } from '../../paint/primitives'
import type { _PanelParam, Drawing, Point } from '../../state/records'
import { boundsOfShape } from './bounds'
import { setPen } from './strokes'

type Context = CanvasRenderingContext2D

interface FigureOptions {
  showBg: boolean
  fillColor: string
}

interface Figure {
  readonly outline: Path2D
  /** In the order in which a finger finds them; `edit_status` holds the index. */
  readonly handles: readonly Point[]
  /** Whether a finger at a place takes the figure by its outline. */
  isOnOutline(x: number, y: number): boolean
}

type FigureDrawing = Drawing<FigureOptions>

/** Moves what `edit_status` names; `x` and `y` are the finger's place. */
type Drag = (drawing: Drawing, panel: _PanelParam, xOffset: number, yOffset: number, x: number, y: number) => void

interface FigureKind {
  figureOf(drawing: FigureDrawing): Figure
  /** Without one, handles are the points, and the magnet may attract them. */
  drag?: Drag
  /** Without one, the outline comes first and the fill lies on it. */
  paint?(ctx: Context, drawing: FigureDrawing, outline: Path2D): void
  /** The handles after these are squares. */
  roundHandles?: number
}

export function figureTool({
  figureOf,
  drag,
  paint = strokeAndFill,
  roundHandles = Number.POSITIVE_INFINITY,
}: FigureKind): DrawTool<FigureOptions> {
  const draw: DrawTool<FigureOptions>['draw'] = (ctx, drawing) => {
    const { outline, handles } = figureOf(drawing)
    paint(ctx, drawing, outline)
    if (!drawing.points[0].ing) return
    for (const [i, { x, y }] of handles.entries()) _draw_single_inflection_point(ctx, drawing, x, y, i >= roundHandles)
  }
  const isMouseIn = (x: number, y: number, drawing: FigureDrawing): boolean => {
    const { handles, isOnOutline } = figureOf(drawing)
    return isTaken(x, y, drawing, handles, () => isOnOutline(x, y))
  }
  return {
    draw,
    bounds: boundsOfShape,
    drawInEditMode:
      drag &&
      ((ctx, drawing, panel, ...step) => {
        drag(drawing, panel, ...step)
        draw(ctx, drawing, panel)
      }),
    isMouseIn,
    isEraserIn: (x, y, drawing) =>
      isMouseIn(x, y, drawing) || (drawing.showBg && isInside(x, y, figureOf(drawing).outline)),
  }
}

export function strokeAndFill(ctx: Context, drawing: FigureDrawing, outline: Path2D): void {
  setPen(ctx, drawing)
  ctx.stroke(outline)
  if (!drawing.showBg) return
  setContext(ctx, { fillStyle: drawing.fillColor })
  ctx.fill(outline)
}

/** Only asked about paths; nothing is ever painted on it. */
const asked = document.createElement('canvas').getContext('2d')
const isInside = (x: number, y: number, outline: Path2D): boolean => asked?.isPointInPath(outline, x, y) ?? false

export function pathThrough(points: readonly Point[], isClosed = true): Path2D {
  const path = new Path2D()
  for (const { x, y } of points) path.lineTo(x, y)
  if (isClosed) path.closePath()
  return path
}

/** While its third point is missing, a figure is the line between the others. */
export const unfinished = (points: readonly Point[]): Figure => ({
  outline: pathThrough(points, false),
  handles: points,
  isOnOutline: () => false,
})

/** A step of length 1 across the line through two points, to the right. Points that lie on each other count as upright. */
export function stepAcross(p: Point, q: Point): Point {
  const [dx, dy] = [q.x - p.x, q.y - p.y]
  const length = Math.hypot(dx, dy)
  if (dx === 0) return { x: 1, y: 0 }
  return dy < 0 ? { x: -dy / length, y: dx / length } : { x: dy / length, y: -dx / length }
}

/** How far a point lies from the line through two others, in the direction of `stepAcross`. */
export function distanceAcross(p: Point, q: Point, point: Point): number {
  const step = stepAcross(p, q)
  return (point.x - p.x) * step.x + (point.y - p.y) * step.y
}

/**
 * The drag of a figure that stands on the line between its first two points and reaches as far to either side as the third
 * is away. Those two follow the finger without the magnet; every other handle brings the third to the finger.
 */
export const dragByAxis: Drag = ({ edit_status: held, points }, panel, xOffset, yOffset, x, y) => {
  if (held === 'move') {
    for (const point of points) changeOnePoint(point, panel, xOffset, yOffset)
  } else if (Number(held) < 2) {
    changeOnePoint(points[Number(held)], panel, xOffset, yOffset)
  } else if (xOffset !== 0 || yOffset !== 0) {
    // A finger that has only come down changes nothing yet.
    const third = Object.assign(points[2], { x, y, xEditing: x, yEditing: y })
    changeOnePoint(third, panel, 0, 0)
  }
}
