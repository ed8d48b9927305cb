/** The horizontal line: a line at one price across the whole plot. */
import { drawToolModules } from '../objects/kinds'
import { priceTagsAtPoints } from '../paint/axisTags'
import { plotArea } from '../paint/geometry'
import { setHitShapes } from '../paint/hit'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfHorizontalLine } from './shared/bounds'
import { paintHandles } from './shared/handles'
import { horizontalLine, strokeSegments } from './shared/strokes'

/** Returns the position of the handle. It is in the middle of the plot, wherever the user has tapped. */
const handleOf = ({ points: [{ y }] }: Drawing, panel: _PanelParam): Point => {
  const { left, right } = plotArea(panel)
  return { x: (left + right) / 2, y }
}

drawToolModules.register([webChart_ToolType.HORIZONTAL_LINE], {
  bounds: boundsOfHorizontalLine,
  priceTags: priceTagsAtPoints,
  moveHandle: handleOf,
  draw(ctx, drawing, panel) {
    const [{ y }] = drawing.points
    const { left, right } = plotArea(panel)
    const line = horizontalLine(y, left, right)
    strokeSegments(ctx, drawing, [line])
    setHitShapes(drawing, [line])
    paintHandles(ctx, drawing, [handleOf(drawing, panel)])
  },
})
