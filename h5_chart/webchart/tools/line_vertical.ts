/** The vertical line: one time through all panels of a chart. It has no point to take, and moves as a whole. */
import { drawToolModules } from '../objects/kinds'
import { plotArea } from '../paint/geometry'
import { type HitSegment, isTaken } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import { stackOf } from '../state/lookups'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfTimes } from './shared/bounds'
import { strokeSegments } from './shared/strokes'

/** px to either side that still count as a hit. */
const reach = 5

drawToolModules.register([webChart_ToolType.VERTICAL_LINE], {
  draw(ctx, drawing, panel) {
    const { x, ing } = drawing.points[0]
    // At rest each panel shows its own piece; while a finger holds the line, one canvas shows them all.
    for (const each of stackOf(panel)) {
      const top = each.y - panel.y
      const piece: HitSegment = [
        { x, y: top },
        { x, y: top + plotArea(each).bottom },
      ]
      strokeSegments(ctx, drawing, [piece])
      if (ing) _draw_single_inflection_point(ctx, drawing, x, top + each.height / 2)
    }
  },
  bounds: boundsOfTimes,
  grip: ({ points: [{ x }] }, { height }) => ({ x, y: height / 2 }),
  isMouseIn(x, y, drawing) {
    return isTaken(x, y, drawing, [], () => Math.abs(x - drawing.points[0].x) <= reach)
  },
})
