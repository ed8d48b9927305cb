/** Texts: one belongs to its bar and price, the other to its place on the screen. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { recordHits } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import { traceBox } from '../paint/speechBox'
import { canvasFillText, getPaddingSize, getTextareaSize } from '../paint/textBox'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { isBodyTaken, movePlaced, paintBox, placeOf, shownText, styleOn, type TextOptions } from './textDrawing'
import { layFieldOver } from './textEditor'

const draw: DrawTool<TextOptions>['draw'] = (ctx, drawing, panel) => {
  const place = placeOf(drawing, panel)
  if (drawing.isEditing) {
    layFieldOver(drawing, panel, place)
    return
  }
  const { text, colour } = shownText(drawing)
  const style = styleOn(panel, drawing)
  const { x, y } = place
  const { clientWidth: width, clientHeight: height } = getTextareaSize(text, style)
  traceBox(ctx, { x, y, width, height })
  paintBox(ctx, drawing)
  if (drawing.points[0].ing) _draw_single_inflection_point(ctx, drawing, x + width / 2, y + height)
  canvasFillText(ctx, x, y, text, style, colour)
  // The thumb may miss a short text a little to the right or below.
  const { paddingX, paddingY } = getPaddingSize(drawing.paddingSize)
  recordHits(drawing, [{ x, y, width: width + 2 * paddingX, height: height + 2 * paddingY }])
}

drawToolModules.register([T.TEXT, T.ANCHORED_TEXT], {
  draw,
  drawInEditMode: movePlaced({ draw }),
  isMouseIn: isBodyTaken,
})
