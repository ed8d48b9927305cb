/** The callout: a box with a text, and a pointer to the place that it speaks of. Its points: the tip, the middle of the box. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { placeholderColour } from '../paint/colours'
import { recordHits } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import { pointerTo, traceBox } from '../paint/speechBox'
import { canvasFillText, getTextareaSize } from '../paint/textBox'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boxAt, hintOf, paintBox, type TextOptions, takenByBox } from './textDrawing'
import { layFieldOver } from './textEditor'

const draw: DrawTool<TextOptions>['draw'] = (ctx, drawing, panel) => {
  const [tip, middle = tip] = drawing.points
  const { value, textColor, borderRadiusList } = drawing
  const text = value || hintOf(drawing)
  const { clientWidth, clientHeight } = getTextareaSize(text, drawing)
  const box = boxAt({ x: middle.x - clientWidth / 2, y: middle.y - clientHeight / 2 }, text, drawing)
  traceBox(ctx, box, borderRadiusList, borderRadiusList?.length ? pointerTo(tip, box) : undefined)
  paintBox(ctx, drawing)
  if (drawing.isEditing) layFieldOver(drawing, panel, box, true)
  else canvasFillText(ctx, box.x, box.y, text, drawing, value.trim() ? textColor : placeholderColour(textColor))
  if (tip.ing) _draw_single_inflection_point(ctx, drawing, tip.x, tip.y)
  recordHits(drawing, [box])
}

drawToolModules.register([webChart_ToolType.CALLOUT], { draw, ...takenByBox({ draw }) })
