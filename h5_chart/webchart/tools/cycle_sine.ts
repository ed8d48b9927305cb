/** The sine line: a wave across the whole plot, with a crest at one of its points and a trough at the other. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { middleOf, plotArea } from '../paint/geometry'
import { hitTestObject } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfHorizontalLine } from './shared/bounds'
import { strokePath } from './shared/strokes'

/** The maximum vertical distance in px between the wave and a touch that hits it. */
const hitTolerance = 5

/** Returns the y position of the wave at an x position, or NaN if `p1` and `p2` have the same x. */
export function sineAt(x: number, p1: Point, p2: Point): number {
  const middle = middleOf(p1, p2)
  const amplitude = (p2.y - p1.y) / 2
  // -π/2 at `p1` and π/2 at `p2`, where the sine has its extremes.
  const phase = (Math.PI * (x - middle.x)) / (p2.x - p1.x)
  return middle.y + amplitude * Math.sin(phase)
}

export const sine_wave: DrawTool = {
  bounds: boundsOfHorizontalLine,
  draw(ctx, drawing, panel) {
    const [p1, p2] = drawing.points
    const { right } = plotArea(panel)
    if (p1.x !== p2.x) {
      const wave: Point[] = []
      for (let x = 0; x <= right; x++) wave.push({ x, y: sineAt(x, p1, p2) })
      strokePath(ctx, drawing, wave)
    }
    _draw_all_inflextion_point(ctx, drawing)
  },
  isMouseIn(x, y, drawing) {
    const [p1, p2] = drawing.points
    const isOnWave = () => Math.abs(y - sineAt(x, p1, p2)) <= hitTolerance
    return hitTestObject(x, y, drawing, drawing.points, isOnWave)
  },
}

drawToolModules.register([webChart_ToolType.SINE_LINE], sine_wave)
