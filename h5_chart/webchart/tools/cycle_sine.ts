/** The sine line: a wave across the plot with a crest and a trough at its two points. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { plotArea } from '../paint/geometry'
import { isTaken } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsAround } from './shared/bounds'
import { strokePath } from './shared/strokes'

/** px above and below the wave that still count as a hit. */
const reach = 5

/** The height of the wave at an x. Points in one column have no wave: not a number. */
export function sineAt(x: number, p1: Point, p2: Point): number {
  const [middleX, middleY] = [(p1.x + p2.x) / 2, (p1.y + p2.y) / 2]
  return middleY + ((p2.y - p1.y) / 2) * Math.sin((Math.PI * (x - middleX)) / (p2.x - p1.x))
}

/** px around a point. */
const handle = 50

export const sine_wave: DrawTool = {
  bounds: (_drawing, places) => boundsAround(places, Number.POSITIVE_INFINITY, handle),
  draw(ctx, drawing, panel) {
    const [p1, p2] = drawing.points
    const { right } = plotArea(panel)
    if (p1.x !== p2.x) {
      const wave = Array.from({ length: Math.floor(right) + 1 }, (_, x) => ({ x, y: sineAt(x, p1, p2) }))
      strokePath(ctx, drawing, wave)
    }
    _draw_all_inflextion_point(ctx, drawing)
  },
  isMouseIn(x, y, drawing) {
    const [p1, p2] = drawing.points
    return isTaken(x, y, drawing, drawing.points, () => Math.abs(y - sineAt(x, p1, p2)) <= reach)
  },
}

drawToolModules.register([webChart_ToolType.SINE_LINE], sine_wave)
