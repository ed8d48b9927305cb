/**
 * The Fibonacci circles: ellipses around the middle between two points. They are circles if the box
 * around the points is a square.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { middleOf } from '../paint/geometry'
import { type Ellipse, isMouseIn, isMouseInEllipse, isNearEllipse, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { engine } from '../state/engine'
import type { Drawing, Point } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfCircles, type FibonacciOptions, paintTrendLine, visibleLevelsOf, writeLabel } from './shared/fibonacci'
import type { Level } from './shared/levels'
import { fillRings, strokeCurve } from './shared/strokes'

interface CircleOptions extends FibonacciOptions {
  /** Whether each ellipse is labelled with its ratio. */
  showHorizontalPosition: boolean
}

/** Horizontal distance in px between a label and the centre of the ellipses. */
const labelGap = 6

type CircleLevel = Level & { readonly ellipse: Ellipse }

function circleLevels(drawing: Drawing<CircleOptions>): CircleLevel[] {
  const [p1, p2] = drawing.points
  const centre = middleOf(p1, p2)
  const width = Math.abs(p2.x - p1.x)
  const height = Math.abs(p2.y - p1.y)
  return visibleLevelsOf(drawing).map((level) => {
    // With ratio 1, the ellipse fills the box around the points. Its radii `a` and `b` are half as long as the sides.
    const factor = Math.abs(level.ratio) / 2
    return { ...level, ellipse: { ...centre, a: factor * width, b: factor * height } }
  })
}

/**
 * Returns the corner of a square that is opposite to `fixedCorner`, in the direction of a point. The sides are as long
 * as the larger of the horizontal and vertical distances between `fixedCorner` and the point.
 */
export function squareCorner(fixedCorner: Point, { x, y }: Point): Point {
  const side = Math.max(Math.abs(x - fixedCorner.x), Math.abs(y - fixedCorner.y))
  return {
    x: x > fixedCorner.x ? fixedCorner.x + side : fixedCorner.x - side,
    y: y > fixedCorner.y ? fixedCorner.y + side : fixedCorner.y - side,
  }
}

/** Keeps the ellipses circular while the shift key is pressed: moves the dragged point to a corner of a square. */
function keepCircular({ points, status, edit_status: draggedHandle }: Drawing): void {
  if (!engine.__shiftPressed) return
  const [p1, p2] = points
  const isNewDrawing = status === webChart_DrawObjStatus.new_one
  const isDragged = status === webChart_DrawObjStatus.edit_ing
  if (isNewDrawing || (isDragged && draggedHandle === 1)) Object.assign(p2, squareCorner(p1, p2))
  else if (isDragged && draggedHandle === 0) Object.assign(p1, squareCorner(p2, p1))
}

function isOnCircles(x: number, y: number, drawing: Drawing<CircleOptions>): boolean {
  // Tests the handles, the line between the points and the labels.
  if (isMouseIn(x, y, drawing)) return true
  const isOnEllipse = circleLevels(drawing).some(({ ellipse }) => isNearEllipse(x, y, ellipse))
  // A drag of an ellipse moves the whole drawing.
  if (isOnEllipse) drawing.edit_status = 'move'
  return isOnEllipse
}

function traceEllipse(ctx: CanvasRenderingContext2D, { x, y, a, b }: Ellipse): void {
  ctx.moveTo(x + a, y)
  ctx.ellipse(x, y, a, b, 0, 0, 2 * Math.PI)
}

export const fibonacci_circle: DrawTool<CircleOptions> = {
  bounds: boundsOfCircles,
  draw(ctx, drawing) {
    keepCircular(drawing)
    const trendLine = paintTrendLine(ctx, drawing)

    const levels = circleLevels(drawing)
    if (drawing.showBg) fillRings(ctx, levels, drawing.fillAlpha / 100, ({ ellipse }) => traceEllipse(ctx, ellipse))
    const labels = levels.flatMap((level) => {
      const { style, ellipse } = level
      strokeCurve(ctx, style, drawing.points, () => traceEllipse(ctx, ellipse))
      const bottom = { x: ellipse.x - labelGap, y: ellipse.y + ellipse.b }
      return drawing.showHorizontalPosition ? [writeLabel(ctx, drawing, level, bottom, 'right')] : []
    })

    setHitShapes(drawing, [...trendLine, ...labels])
    _draw_all_inflextion_point(ctx, drawing)
  },
  drawFinish: keepCircular,
  isMouseIn: isOnCircles,
  /** Hit test of the eraser, which also hits the inside of the last level's ellipse, even if it isn't filled. */
  isEraserIn(x, y, drawing) {
    if (isOnCircles(x, y, drawing)) return true
    const lastLevel = circleLevels(drawing).at(-1)
    return lastLevel !== undefined && isMouseInEllipse({ xm: x, ym: y }, lastLevel.ellipse) !== 'outside'
  },
}

drawToolModules.register([webChart_ToolType.FIBONACCI_CIRCLES], fibonacci_circle)
