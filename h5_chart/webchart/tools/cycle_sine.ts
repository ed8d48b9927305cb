/** The sine line: a wave across the whole plot, with a crest at one of its points and a trough at the other. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { plotArea } from '../paint/geometry'
import { hitTestObject } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsAround } from './shared/bounds'
import { strokePath } from './shared/strokes'

/** The maximum vertical distance in px between the wave and a touch that hits it. */
const hitTolerance = 5

/** Returns the y position of the wave at an x position, or NaN if `p1` and `p2` have the same x. */
export function sineAt(x: number, p1: Point, p2: Point): number {
  const [middleX, middleY] = [(p1.x + p2.x) / 2, (p1.y + p2.y) / 2]
  return middleY + ((p2.y - p1.y) / 2) * Math.sin((Math.PI * (x - middleX)) / (p2.x - p1.x))
}

/** Space in px around a point for its handle. */
const handleMargin = 50

export const sine_wave: DrawTool = {
  bounds: (_drawing, positions) => boundsAround(positions, Number.POSITIVE_INFINITY, handleMargin),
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
    return hitTestObject(x, y, drawing, drawing.points, () => Math.abs(y - sineAt(x, p1, p2)) <= hitTolerance)
  },
}

drawToolModules.register([webChart_ToolType.SINE_LINE], sine_wave)
