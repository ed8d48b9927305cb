/** The vertical line: a line at one time through all panels of a chart. The user can only move it as a whole. */
import { drawToolModules } from '../objects/kinds'
import { plotArea } from '../paint/geometry'
import { hitTestObject } from '../paint/hit'
import { stackedPanelsOf } from '../state/lookups'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfTimeRange } from './shared/bounds'
import { paintHandles } from './shared/handles'
import { strokeSegments, verticalLine } from './shared/strokes'

/** Maximum distance in px between a touch and the line that it hits. */
const hitTolerance = 5

drawToolModules.register([webChart_ToolType.VERTICAL_LINE], {
  draw(ctx, drawing, panel) {
    const [{ x }] = drawing.points
    // Paints a segment of the line for each panel. The canvas of a panel shows only its own segment. During a drag, the
    // display canvas, which lies over all panels, shows all segments.
    for (const stackedPanel of stackedPanelsOf(panel)) {
      const top = stackedPanel.y - panel.y
      const bottom = top + plotArea(stackedPanel).bottom
      strokeSegments(ctx, drawing, [verticalLine(x, top, bottom)])
      paintHandles(ctx, drawing, [{ x, y: top + stackedPanel.height / 2 }])
    }
  },
  bounds: boundsOfTimeRange,
  moveHandle: ({ points: [{ x }] }, { height }) => ({ x, y: height / 2 }),
  isMouseIn(x, y, drawing) {
    return hitTestObject(x, y, drawing, [], () => Math.abs(x - drawing.points[0].x) <= hitTolerance)
  },
})
