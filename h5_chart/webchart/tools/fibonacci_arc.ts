/** The Fibonacci arcs: half circles around point 1, on the side of point 2. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { isMouseIn, lineTolerance, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfCircles, type FibonacciOptions, paintTrendLine, visibleLevelsOf, writeLabel } from './shared/fibonacci'
import { fillRings, strokeCurve } from './shared/strokes'

/** Horizontal distance in px between the labels and the centre of the arcs. */
const labelGap = 6

function arcLevels(drawing: Drawing<FibonacciOptions>) {
  const [p1, p2] = drawing.points
  const distance = Math.hypot(p2.x - p1.x, p2.y - p1.y)
  return visibleLevelsOf(drawing).map((level) => ({ ...level, radius: distance * Math.abs(level.ratio) }))
}

const isSecondPointBelow = ([p1, p2]: readonly Point[]): boolean => p2.y > p1.y

/**
 * Returns the distance from the centre of the arcs. On the side that has no arcs, returns NaN, so that all comparisons
 * with the distance are false and nothing is hit.
 */
function distanceFromCentre(x: number, y: number, { points }: Drawing): number {
  const [centre] = points
  const isBelowCentre = y > centre.y
  return isBelowCentre === isSecondPointBelow(points) ? Math.hypot(x - centre.x, y - centre.y) : Number.NaN
}

function hitTestArcs(x: number, y: number, drawing: Drawing<FibonacciOptions>): boolean {
  // Tests the handles, the line between the points and the labels.
  if (isMouseIn(x, y, drawing)) return true
  const distance = distanceFromCentre(x, y, drawing)
  const isOnArc = arcLevels(drawing).some(({ radius }) => Math.abs(radius - distance) <= lineTolerance)
  // A drag of an arc moves the whole drawing.
  if (isOnArc) drawing.edit_status = 'move'
  return isOnArc
}

export const fibonacci_arc: DrawTool<FibonacciOptions> = {
  bounds: boundsOfCircles,
  draw(ctx, drawing) {
    const { points, showBg, fillAlpha } = drawing
    const [centre] = points
    const levels = arcLevels(drawing)
    const areArcsBelow = isSecondPointBelow(points)
    // From the right (0) to the left (π): clockwise through the bottom, counterclockwise through the top.
    const traceArc = ({ radius }: { radius: number }) => ctx.arc(centre.x, centre.y, radius, 0, Math.PI, !areArcsBelow)

    const trendLine = paintTrendLine(ctx, drawing)
    if (showBg) fillRings(ctx, levels, fillAlpha / 100, traceArc)
    const labels = levels.map((level) => {
      strokeCurve(ctx, level.style, drawing.points, () => traceArc(level))
      const labelY = areArcsBelow ? centre.y + level.radius : centre.y - level.radius
      return writeLabel(ctx, drawing, level, { x: centre.x - labelGap, y: labelY }, 'right')
    })

    setHitShapes(drawing, [...trendLine, ...labels])
    _draw_all_inflextion_point(ctx, drawing)
  },
  isMouseIn: hitTestArcs,
  isEraserIn(x, y, drawing) {
    if (hitTestArcs(x, y, drawing)) return true
    const maxRadius = Math.max(...arcLevels(drawing).map(({ radius }) => radius))
    return drawing.showBg && distanceFromCentre(x, y, drawing) <= maxRadius
  },
}

drawToolModules.register([webChart_ToolType.FIBONACCI_ARC], fibonacci_arc)
