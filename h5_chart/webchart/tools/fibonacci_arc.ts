/** The Fibonacci arcs: half circles around point 1, on the side of point 2. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type HitShape, isMouseIn, lineTolerance, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { Drawing, Point } from '../state/records'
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

type ArcOptions = FibonacciOptions & TrendLineOptions

/** Horizontal distance in px between the labels and the centre of the arcs. */
const labelGap = 6

function radiiOf(drawing: Drawing<ArcOptions>): number[] {
  const [p1, p2] = drawing.points
  const distance = Math.hypot(p2.x - p1.x, p2.y - p1.y)
  return visibleLevelsOf(drawing).map(({ value }) => distance * Math.abs(value))
}

const isSecondPointBelow = ([p1, p2]: readonly Point[]): boolean => p2.y > p1.y

/** Returns the distance from the centre of the arcs, or NaN on the side that has no arcs. */
function distanceFromCentre(x: number, y: number, { points }: Drawing): number {
  const [p1] = points
  return y > p1.y === isSecondPointBelow(points) ? Math.hypot(x - p1.x, y - p1.y) : Number.NaN
}

function hitTestArcs(x: number, y: number, drawing: Drawing<ArcOptions>): boolean {
  if (isMouseIn(x, y, drawing)) return true
  const distance = distanceFromCentre(x, y, drawing)
  if (!radiiOf(drawing).some((radius) => Math.abs(radius - distance) <= lineTolerance)) return false
  drawing.edit_status = 'move'
  return true
}

export const fibonacci_arc: DrawTool<ArcOptions> = {
  bounds: boundsOfCircles,
  draw(ctx, drawing) {
    const [{ x, y }] = drawing.points
    const areArcsBelow = isSecondPointBelow(drawing.points)
    const hitShapes: HitShape[] = paintTrendLine(ctx, drawing)
    const levels = visibleLevelsOf(drawing)
    const radii = radiiOf(drawing)
    const filledLevels = drawing.showBg ? levels : []
    filledLevels.forEach(({ style }, i) => {
      fillCurve(ctx, style, drawing.fillAlpha / 100, () => {
        ctx.arc(x, y, radii[i], 0, Math.PI, !areArcsBelow)
        if (i > 0) ctx.arc(x, y, radii[i - 1], Math.PI, 0, areArcsBelow)
      })
    })
    levels.forEach(({ style }, i) => {
      strokeCurve(ctx, style, () => ctx.arc(x, y, radii[i], 0, Math.PI, !areArcsBelow))
      const labelPosition = { x: x - labelGap, y: y + (areArcsBelow ? radii[i] : -radii[i]) }
      hitShapes.push(writeLabel(ctx, drawing, style, `${style.ratio}`, labelPosition, 'right'))
    })
    setHitShapes(drawing, hitShapes)
    _draw_all_inflextion_point(ctx, drawing)
  },
  isMouseIn: hitTestArcs,
  isEraserIn: (x, y, drawing) =>
    hitTestArcs(x, y, drawing) ||
    (drawing.showBg && distanceFromCentre(x, y, drawing) <= Math.max(...radiiOf(drawing))),
}

drawToolModules.register([webChart_ToolType.FIBONACCI_ARC], fibonacci_arc)
