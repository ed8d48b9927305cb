/** Fibonacci circles: ellipses about the middle of the two points. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { middleOf } from '../paint/geometry'
import {
  type HitRect,
  isMouseInEllipse,
  isNearEllipse,
  isOnShape,
  isTaken,
  recordHits,
  type UprightEllipse,
} from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { engine } from '../state/engine'
import type { Drawing, Point } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import {
  boundsOfCircles,
  type FibonacciOptions,
  levelsOf,
  paintTendency,
  type TendencyOptions,
  writeLabel,
} from './shared/fibonacci'
import { fillCurve, strokeCurve } from './shared/strokes'

interface CircleOptions extends FibonacciOptions, TendencyOptions {
  /** Writes the ratios at the circles' feet. */
  showHorizontalPosition: boolean
}

function ellipseOf([p1, p2]: readonly Point[], ratio: number): UprightEllipse {
  const size = Math.abs(ratio) / 2
  return { ...middleOf(p1, p2), a: size * Math.abs(p2.x - p1.x), b: size * Math.abs(p2.y - p1.y) }
}

const ellipsesOf = (drawing: Drawing<CircleOptions>): UprightEllipse[] =>
  levelsOf(drawing).map(({ value }) => ellipseOf(drawing.points, value))

/** The corner of the square from `holding` that a point spans with its larger distance. */
export function squareCorner(holding: Point, { x, y }: Point): Point {
  const [dx, dy] = [x - holding.x, y - holding.y]
  const side = Math.max(Math.abs(dx), Math.abs(dy))
  return { x: holding.x + (dx > 0 ? side : -side), y: holding.y + (dy > 0 ? side : -side) }
}

/** While the shift key is held, the point that goes with the finger keeps the circles round. */
function keepRound({ points, status, edit_status }: Drawing): void {
  const isNew = status === webChart_DrawObjStatus.new_one
  const moving = isNew ? 1 : edit_status
  if (!engine.__shiftPressed || (moving !== 0 && moving !== 1)) return
  if (isNew || status === webChart_DrawObjStatus.edit_ing) {
    Object.assign(points[moving], squareCorner(points[1 - moving], points[moving]))
  }
}

function isOnCircles(x: number, y: number, drawing: Drawing<CircleOptions>): boolean {
  const { points, showTendency } = drawing
  const isOnBody = () =>
    (showTendency && isOnShape(x, y, [points[0], points[1]])) ||
    (drawing.assistSelect as HitRect[]).some((label) => isOnShape(x, y, label)) ||
    ellipsesOf(drawing).some((ellipse) => isNearEllipse(x, y, ellipse))
  return isTaken(x, y, drawing, points, isOnBody)
}

export const fibonacci_circle: DrawTool<CircleOptions> = {
  bounds: boundsOfCircles,
  draw(ctx, drawing) {
    keepRound(drawing)
    paintTendency(ctx, drawing)
    const levels = levelsOf(drawing)
    const ellipses = ellipsesOf(drawing)
    const trace = ({ x, y, a, b }: UprightEllipse) => {
      ctx.moveTo(x + a, y)
      ctx.ellipse(x, y, a, b, 0, 0, 2 * Math.PI)
    }
    const tinted = drawing.showBg ? levels : []
    tinted.forEach(({ style }, i) => {
      fillCurve(ctx, style, drawing.fillAlpha / 100, () => ellipses.slice(Math.max(i - 1, 0), i + 1).forEach(trace))
    })
    const labels = levels.map(({ style }, i) => {
      strokeCurve(ctx, style, () => trace(ellipses[i]))
      if (!drawing.showHorizontalPosition) return []
      const { x, y, b } = ellipses[i]
      return [writeLabel(ctx, drawing, style, `${style.ratio}`, { x: x - 6, y: y + b }, 'right')]
    })
    recordHits(drawing, labels.flat())
    _draw_all_inflextion_point(ctx, drawing)
  },
  drawFinish: keepRound,
  isMouseIn: isOnCircles,
  isEraserIn(x, y, drawing) {
    const last = ellipsesOf(drawing).at(-1)
    const isInside = last !== undefined && isMouseInEllipse({ xm: x, ym: y }, last) !== 'outside'
    return isOnCircles(x, y, drawing) || isInside
  },
}

drawToolModules.register([webChart_ToolType.FIBONACCI_CIRCLES], fibonacci_circle)
