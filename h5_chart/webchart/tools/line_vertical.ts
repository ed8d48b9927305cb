/** The vertical line: a line at one time through all panels of a chart. The user can only move it as a whole. */
import { drawToolModules } from '../objects/kinds'
import { plotArea } from '../paint/geometry'
import { type HitSegment, hitTestObject } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import { stackedPanelsOf } from '../state/lookups'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfTimeRange } from './shared/bounds'
import { strokeSegments } from './shared/strokes'

/** Maximum distance in px between a touch and the line that it hits. */
const hitTolerance = 5

drawToolModules.register([webChart_ToolType.VERTICAL_LINE], {
  draw(ctx, drawing, panel) {
    const { x, ing } = drawing.points[0]
    // Paints a segment of the line for each panel. The canvas of a panel shows only its own segment. During a drag, the
    // display canvas, which lies over all panels, shows all segments.
    for (const stackedPanel of stackedPanelsOf(panel)) {
      const top = stackedPanel.y - panel.y
      const segment: HitSegment = [
        { x, y: top },
        { x, y: top + plotArea(stackedPanel).bottom },
      ]
      strokeSegments(ctx, drawing, [segment])
      if (ing) _draw_single_inflection_point(ctx, drawing, x, top + stackedPanel.height / 2)
    }
  },
  bounds: boundsOfTimeRange,
  moveHandle: ({ points: [{ x }] }, { height }) => ({ x, y: height / 2 }),
  isMouseIn(x, y, drawing) {
    return hitTestObject(x, y, drawing, [], () => Math.abs(x - drawing.points[0].x) <= hitTolerance)
  },
})
