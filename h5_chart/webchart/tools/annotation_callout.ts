/** The callout: a box with a text, and a pointer to the place that it speaks of. Its points: the tip, the middle of the box. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { placeholderColour } from '../paint/colours'
import { recordHits } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import { canvasFillText, getTextareaSize } from '../paint/textBox'
import { pointerTo, traceBox } from '../paint/textBubble'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfText, hintOf, paintBox, styleOn, type TextOptions, takenByBox } from './shared/textDrawing'
import { layFieldOver } from './shared/textEditor'

const draw: DrawTool<TextOptions>['draw'] = (ctx, drawing, panel) => {
  const [tip, middle = tip] = drawing.points
  const { value, textColor, borderRadiusList } = drawing
  const text = value || hintOf(drawing)
  const style = styleOn(panel, drawing)
  const { clientWidth: width, clientHeight: height } = getTextareaSize(text, style)
  const corner = { x: middle.x - width / 2, y: middle.y - height / 2 }
  const place = drawing.isEditing ? layFieldOver(drawing, panel, corner, { hasBox: true }) : corner
  const box = { ...place, width, height }
  traceBox(ctx, box, borderRadiusList, borderRadiusList?.length ? pointerTo(tip, box) : undefined)
  paintBox(ctx, drawing)
  if (!drawing.isEditing)
    canvasFillText(ctx, box.x, box.y, text, style, value.trim() ? textColor : placeholderColour(textColor))
  if (tip.ing) _draw_single_inflection_point(ctx, drawing, tip.x, tip.y)
  recordHits(drawing, [box])
}

drawToolModules.register([webChart_ToolType.CALLOUT], { draw, bounds: boundsOfText, ...takenByBox({ draw }) })
