/** Fibonacci arcs: half circles around the first point, open towards the second. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type HitShape, isMouseIn, lineReach, recordHits } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { Drawing, Point } from '../state/records'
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

type ArcOptions = FibonacciOptions & TendencyOptions

/** px between a text and the upright through the centre. */
const labelGap = 6

function radiiOf(drawing: Drawing<ArcOptions>): number[] {
  const [p1, p2] = drawing.points
  const distance = Math.hypot(p2.x - p1.x, p2.y - p1.y)
  return levelsOf(drawing).map(({ value }) => distance * Math.abs(value))
}

const opensDown = ([p1, p2]: readonly Point[]): boolean => p2.y > p1.y

/** How far a place lies from the centre; not a number on the side that has no arcs. */
function distanceInArcs(x: number, y: number, { points }: Drawing): number {
  const [p1] = points
  return y > p1.y === opensDown(points) ? Math.hypot(x - p1.x, y - p1.y) : Number.NaN
}

function isOnArcs(x: number, y: number, drawing: Drawing<ArcOptions>): boolean {
  if (isMouseIn(x, y, drawing)) return true
  const distance = distanceInArcs(x, y, drawing)
  if (!radiiOf(drawing).some((radius) => Math.abs(radius - distance) <= lineReach)) return false
  drawing.edit_status = 'move'
  return true
}

export const fibonacci_arc: DrawTool<ArcOptions> = {
  bounds: boundsOfCircles,
  draw(ctx, drawing) {
    const [{ x, y }] = drawing.points
    const isDown = opensDown(drawing.points)
    const hits: HitShape[] = paintTendency(ctx, drawing)
    const levels = levelsOf(drawing)
    const radii = radiiOf(drawing)
    const tinted = drawing.showBg ? levels : []
    tinted.forEach(({ style }, i) => {
      fillCurve(ctx, style, drawing.fillAlpha / 100, () => {
        ctx.arc(x, y, radii[i], 0, Math.PI, !isDown)
        if (i > 0) ctx.arc(x, y, radii[i - 1], Math.PI, 0, isDown)
      })
    })
    levels.forEach(({ style }, i) => {
      strokeCurve(ctx, style, () => ctx.arc(x, y, radii[i], 0, Math.PI, !isDown))
      const place = { x: x - labelGap, y: y + (isDown ? radii[i] : -radii[i]) }
      hits.push(writeLabel(ctx, drawing, style, `${style.ratio}`, place, 'right'))
    })
    recordHits(drawing, hits)
    _draw_all_inflextion_point(ctx, drawing)
  },
  isMouseIn: isOnArcs,
  isEraserIn: (x, y, drawing) =>
    isOnArcs(x, y, drawing) || (drawing.showBg && distanceInArcs(x, y, drawing) <= Math.max(...radiiOf(drawing))),
}

drawToolModules.register([webChart_ToolType.FIBONACCI_ARC], fibonacci_arc)
