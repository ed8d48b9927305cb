/** Fibonacci spiral: quarter circles whose radii grow by the Fibonacci numbers, and the ray that gives size and direction. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { endOfRay, plotArea } from '../paint/geometry'
import { type Arc, isMouseInArc, isOnShape, isTaken, lineReach } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { strokeCurve } from './shared/strokes'

interface SpiralOptions {
  /** The number of the last arc; the first is 0. */
  maxSegments: number
  /** The settings call this "counterclockwise", as it looks. */
  isClockwise: boolean
}

/** The first radius is the distance between the points divided by this. */
const unitsBetweenPoints = 4.9
/** px; an arc of such a radius has left every screen, and a damaged drawing may ask for any number of them. */
const largestRadius = 1e6

/** The arcs from the inside out. Each begins where the one before it ended, the first at the first point. */
export function spiralArcs([p1, p2]: readonly Point[], { maxSegments, isClockwise }: SpiralOptions): Arc[] {
  const unit = Math.hypot(p2.x - p1.x, p2.y - p1.y) / unitsBetweenPoints
  const turn = isClockwise ? -Math.PI / 2 : Math.PI / 2
  const arcs: Arc[] = []
  let start = p1
  let startAngle = Math.atan2(p2.y - p1.y, p2.x - p1.x)
  let [smaller, r] = [unit, unit]
  for (let i = 0; i <= maxSegments && r < largestRadius; i++) {
    const endAngle = startAngle + turn
    const [x, y] = [start.x - r * Math.cos(startAngle), start.y - r * Math.sin(startAngle)]
    arcs.push({ x, y, r, startAngle, endAngle, angleState: isClockwise })
    start = { x: x + r * Math.cos(endAngle), y: y + r * Math.sin(endAngle) }
    startAngle = endAngle
    ;[smaller, r] = [r, smaller + r]
  }
  return arcs
}

export const fibonacci_spiral: DrawTool<SpiralOptions> = {
  draw(ctx, drawing, panel) {
    const [p1, p2] = drawing.points
    const end = endOfRay(p1, p2, plotArea(panel))
    ctx.lineCap = 'round'
    strokeCurve(ctx, drawing, () => {
      ctx.moveTo(p1.x, p1.y)
      ctx.lineTo(end.x, end.y)
    })
    strokeCurve(ctx, drawing, () => {
      for (const { x, y, r, startAngle, endAngle, angleState } of spiralArcs(drawing.points, drawing)) {
        ctx.arc(x, y, r, startAngle, endAngle, angleState)
      }
    })
    ctx.lineCap = 'butt'
    _draw_all_inflextion_point(ctx, drawing)
  },
  isMouseIn(x, y, drawing, panel) {
    const { points } = drawing
    const [p1, p2] = points
    const isOnBody = () => {
      const end = endOfRay(p1, p2, plotArea(panel))
      return (
        isOnShape(x, y, [p1, end]) ||
        spiralArcs(points, drawing).some((arc) => isMouseInArc({ xm: x, ym: y }, arc, lineReach).isOnLine)
      )
    }
    return isTaken(x, y, drawing, points, isOnBody)
  },
}

drawToolModules.register([webChart_ToolType.FIBONACCI_SPIRAL], fibonacci_spiral)
