/** Texts: one belongs to its bar and price, the other to its place on the screen. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { recordHits } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import { traceBox } from '../paint/speechBox'
import { canvasFillText, getPaddingSize } from '../paint/textBox'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boxAt, isBodyTaken, movePlaced, paintBox, placeOf, shownText, type TextOptions } from './textDrawing'
import { layFieldOver } from './textEditor'

const draw: DrawTool<TextOptions>['draw'] = (ctx, drawing, panel) => {
  const place = placeOf(drawing, panel)
  if (drawing.isEditing) {
    layFieldOver(drawing, panel, place)
    return
  }
  const { text, colour } = shownText(drawing)
  const box = boxAt(place, text, drawing)
  const { x, y, width, height } = box
  traceBox(ctx, box)
  paintBox(ctx, drawing)
  if (drawing.points[0].ing) _draw_single_inflection_point(ctx, drawing, x + width / 2, y + height)
  canvasFillText(ctx, x, y, text, drawing, colour)
  // The thumb may miss a short text a little to the right or below.
  const { paddingX, paddingY } = getPaddingSize(drawing.paddingSize)
  recordHits(drawing, [{ x, y, width: width + 2 * paddingX, height: height + 2 * paddingY }])
}

drawToolModules.register([T.TEXT, T.ANCHORED_TEXT], {
  draw,
  drawInEditMode: movePlaced({ draw }),
  isMouseIn: isBodyTaken,
})
