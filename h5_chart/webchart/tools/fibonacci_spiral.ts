/**
 * The Fibonacci spiral: quarter circles whose radii grow like the Fibonacci numbers, and a ray from point 1 through
 * point 2, which sets the size and the direction of the spiral.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { endOfRay, plotArea } from '../paint/geometry'
import { type Arc, hitTestObject, isMouseInArc, isOnShape, lineTolerance } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { strokeCurve, strokePath } from './shared/strokes'

interface SpiralOptions {
  /** The index of the last arc. The first arc has the index 0. */
  maxSegments: number
  /** Despite its name, true means counterclockwise on the screen. The settings label it correctly. */
  isClockwise: boolean
}

/** The radius of the first arc is the distance between the two points divided by this number. */
const firstRadiusDivisor = 4.9
/** Maximum radius in px. Larger arcs are never visible, and a damaged drawing may have a huge number of them. */
const maxRadius = 1e6

/**
 * Returns the radii of the arcs, up to the one with the index `maxSegments`. Each is the sum of the two before it, like
 * the Fibonacci numbers.
 */
function spiralRadii(firstRadius: number, maxSegments: number): number[] {
  const radii: number[] = []
  let previousRadius = firstRadius
  let radius = firstRadius
  while (radii.length <= maxSegments && radius < maxRadius) {
    radii.push(radius)
    const nextRadius = previousRadius + radius
    previousRadius = radius
    radius = nextRadius
  }
  return radii
}

/**
 * Returns the arcs from the inside to the outside. The first arc begins at point 1, each other one at the end of the
 * arc before it.
 */
export function spiralArcs([p1, p2]: readonly Point[], { maxSegments, isClockwise }: SpiralOptions): Arc[] {
  // The option `isClockwise` means the opposite of its name. It can't be renamed, because saved charts contain it.
  const isCounterclockwise = isClockwise
  const firstRadius = Math.hypot(p2.x - p1.x, p2.y - p1.y) / firstRadiusDivisor
  const quarterTurn = isCounterclockwise ? -Math.PI / 2 : Math.PI / 2
  const arcs: Arc[] = []
  let start = p1
  let startAngle = Math.atan2(p2.y - p1.y, p2.x - p1.x)
  for (const r of spiralRadii(firstRadius, maxSegments)) {
    const endAngle = startAngle + quarterTurn
    // The centre of the arc. From there, `start` is in the direction `startAngle`. The centre of the first arc is
    // behind point 1, on the side away from point 2.
    const x = start.x - r * Math.cos(startAngle)
    const y = start.y - r * Math.sin(startAngle)
    // `angleState` is the direction in which the arc is painted.
    arcs.push({ x, y, r, startAngle, endAngle, angleState: isCounterclockwise })

    // The next arc continues where this one ends.
    start = { x: x + r * Math.cos(endAngle), y: y + r * Math.sin(endAngle) }
    startAngle = endAngle
  }
  return arcs
}

function isOnSpiral(x: number, y: number, drawing: Drawing<SpiralOptions>, panel: _PanelParam): boolean {
  const [p1, p2] = drawing.points
  const rayEnd = endOfRay(p1, p2, plotArea(panel))
  if (isOnShape(x, y, [p1, rayEnd])) return true
  return spiralArcs(drawing.points, drawing).some((arc) => isMouseInArc({ xm: x, ym: y }, arc, lineTolerance).isOnLine)
}

export const fibonacci_spiral: DrawTool<SpiralOptions> = {
  draw(ctx, drawing, panel) {
    const [p1, p2] = drawing.points
    const rayEnd = endOfRay(p1, p2, plotArea(panel))
    ctx.lineCap = 'round'
    strokePath(ctx, drawing, [p1, rayEnd])
    strokeCurve(ctx, drawing, drawing.points, () => {
      for (const { x, y, r, startAngle, endAngle, angleState } of spiralArcs(drawing.points, drawing)) {
        ctx.arc(x, y, r, startAngle, endAngle, angleState)
      }
    })
    ctx.lineCap = 'butt'
    _draw_all_inflextion_point(ctx, drawing)
  },
  isMouseIn: (x, y, drawing, panel) =>
    hitTestObject(x, y, drawing, drawing.points, () => isOnSpiral(x, y, drawing, panel)),
}

drawToolModules.register([webChart_ToolType.FIBONACCI_SPIRAL], fibonacci_spiral)
