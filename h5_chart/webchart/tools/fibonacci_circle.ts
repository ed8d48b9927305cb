/**
 * The Fibonacci circles: ellipses around the middle between two points. They are circles if the box
 * around the points is a square.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { middleOf } from '../paint/geometry'
import {
  type Ellipse,
  type HitRect,
  hitTestObject,
  isMouseInEllipse,
  isNearEllipse,
  isOnShape,
  setHitShapes,
} from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { engine } from '../state/engine'
import type { Drawing, Point } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import {
  boundsOfCircles,
  type FibonacciOptions,
  paintTrendLine,
  type TrendLineOptions,
  visibleLevelsOf,
  writeLabel,
} from './shared/fibonacci'
import { fillCurve, strokeCurve } from './shared/strokes'

interface CircleOptions extends FibonacciOptions, TrendLineOptions {
  /** Whether each ellipse is labelled with its ratio. */
  showHorizontalPosition: boolean
}

function ellipseOf([p1, p2]: readonly Point[], ratio: number): Ellipse {
  const factor = Math.abs(ratio) / 2
  return { ...middleOf(p1, p2), a: factor * Math.abs(p2.x - p1.x), b: factor * Math.abs(p2.y - p1.y) }
}

const ellipsesOf = (drawing: Drawing<CircleOptions>): Ellipse[] =>
  visibleLevelsOf(drawing).map(({ value }) => ellipseOf(drawing.points, value))

/**
 * Returns the corner of a square that is opposite to `fixedCorner`, in the direction of a point. The sides are as long
 * as the larger of the horizontal and vertical distances between `fixedCorner` and the point.
 */
export function squareCorner(fixedCorner: Point, { x, y }: Point): Point {
  const [dx, dy] = [x - fixedCorner.x, y - fixedCorner.y]
  const side = Math.max(Math.abs(dx), Math.abs(dy))
  return { x: fixedCorner.x + (dx > 0 ? side : -side), y: fixedCorner.y + (dy > 0 ? side : -side) }
}

/** Keeps the ellipses circular while the shift key is pressed: moves the dragged point to a corner of a square. */
function keepCircular({ points, status, edit_status }: Drawing): void {
  const isNewDrawing = status === webChart_DrawObjStatus.new_one
  const draggedIndex = isNewDrawing ? 1 : edit_status
  if (!engine.__shiftPressed || (draggedIndex !== 0 && draggedIndex !== 1)) return
  if (isNewDrawing || status === webChart_DrawObjStatus.edit_ing) {
    Object.assign(points[draggedIndex], squareCorner(points[1 - draggedIndex], points[draggedIndex]))
  }
}

function isOnCircles(x: number, y: number, drawing: Drawing<CircleOptions>): boolean {
  const { points, showTendency } = drawing
  const isOnBody = () =>
    (showTendency && isOnShape(x, y, [points[0], points[1]])) ||
    (drawing.assistSelect as HitRect[]).some((label) => isOnShape(x, y, label)) ||
    ellipsesOf(drawing).some((ellipse) => isNearEllipse(x, y, ellipse))
  return hitTestObject(x, y, drawing, points, isOnBody)
}

export const fibonacci_circle: DrawTool<CircleOptions> = {
  bounds: boundsOfCircles,
  draw(ctx, drawing) {
    keepCircular(drawing)
    paintTrendLine(ctx, drawing)
    const levels = visibleLevelsOf(drawing)
    const ellipses = ellipsesOf(drawing)
    const traceEllipse = ({ x, y, a, b }: Ellipse) => {
      ctx.moveTo(x + a, y)
      ctx.ellipse(x, y, a, b, 0, 0, 2 * Math.PI)
    }
    const filledLevels = drawing.showBg ? levels : []
    filledLevels.forEach(({ style }, i) => {
      fillCurve(ctx, style, drawing.fillAlpha / 100, () =>
        ellipses.slice(Math.max(i - 1, 0), i + 1).forEach(traceEllipse),
      )
    })
    const labels = levels.map(({ style }, i) => {
      strokeCurve(ctx, style, () => traceEllipse(ellipses[i]))
      if (!drawing.showHorizontalPosition) return []
      const { x, y, b } = ellipses[i]
      return [writeLabel(ctx, drawing, style, `${style.ratio}`, { x: x - 6, y: y + b }, 'right')]
    })
    setHitShapes(drawing, labels.flat())
    _draw_all_inflextion_point(ctx, drawing)
  },
  drawFinish: keepCircular,
  isMouseIn: isOnCircles,
  isEraserIn(x, y, drawing) {
    const lastEllipse = ellipsesOf(drawing).at(-1)
    const isInside = lastEllipse !== undefined && isMouseInEllipse({ xm: x, ym: y }, lastEllipse) !== 'outside'
    return isOnCircles(x, y, drawing) || isInside
  },
}

drawToolModules.register([webChart_ToolType.FIBONACCI_CIRCLES], fibonacci_circle)
