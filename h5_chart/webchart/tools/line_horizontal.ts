/** The horizontal line: one price across the whole plot. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { editGraph } from '../paint/dragStep'
import { isMouseIn } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { plotOn } from './plotArea'
import { strokeLine } from './strokes'

const draw: DrawTool['draw'] = (ctx, drawObj, panel) => {
  const { y, ing } = drawObj.points[0]
  const { left, right } = plotOn(ctx, panel)
  const [start, end] = [left, right].map((x) => ({ x, y }))
  strokeLine(ctx, drawObj, start, end)
  drawObj.assistSelect = [[start, end]]
  // The handle stands in the middle, wherever along the line the user placed it.
  if (ing) _draw_single_inflection_point(ctx, drawObj, (left + right) / 2, y)
}

export const line_horizontal: DrawTool = {
  draw,
  drawInEditMode: (ctx, drawObj, panel, dx, dy) => editGraph(ctx, drawObj, panel, dx, dy, draw),
  isMouseIn,
}

drawToolModules.register([webChart_ToolType.HORIZONTAL_LINE], line_horizontal)
