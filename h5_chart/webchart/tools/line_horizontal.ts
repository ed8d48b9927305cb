/** The horizontal line: one price across the whole plot. */
import { drawToolModules } from '../objects/kinds'
import { priceTagsAtPoints } from '../paint/axisTags'
import { plotArea } from '../paint/geometry'
import { type HitSegment, recordHits } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfPrice } from './shared/bounds'
import { strokeSegments } from './shared/strokes'

/** The handle stands in the middle, wherever along the line the user placed it. */
const grip = ({ points: [{ y }] }: Drawing, panel: _PanelParam): Point => {
  const { left, right } = plotArea(panel)
  return { x: (left + right) / 2, y }
}

drawToolModules.register([webChart_ToolType.HORIZONTAL_LINE], {
  bounds: boundsOfPrice,
  priceTags: priceTagsAtPoints,
  grip,
  draw(ctx, drawing, panel) {
    const { y, ing } = drawing.points[0]
    const { left, right } = plotArea(panel)
    const line: HitSegment = [
      { x: left, y },
      { x: right, y },
    ]
    strokeSegments(ctx, drawing, [line])
    recordHits(drawing, [line])
    if (ing) _draw_single_inflection_point(ctx, drawing, grip(drawing, panel).x, y)
  },
})
