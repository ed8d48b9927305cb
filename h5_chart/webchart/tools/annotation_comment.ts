/** The comment: a speech bubble whose lower left corner is at its point. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { canvasFillText, getTextareaSize } from '../paint/textBox'
import { traceBox } from '../paint/textBubble'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfText, displayedText, paintBox, styleForPanel, type TextOptions } from './shared/textDrawing'
import { placeFieldOver } from './shared/textEditor'

const comment: DrawTool<TextOptions> = {
  bounds: boundsOfText,
  draw(ctx, drawing, panel) {
    const [{ x, y }] = drawing.points
    const { text, colour } = displayedText(drawing)
    const style = styleForPanel(panel, drawing)
    const { clientWidth: width, clientHeight: height } = getTextareaSize(text, style)
    // The point's y is the bottom edge, as y grows downwards: with a point at y = 200 and a height
    // of 24, the box reaches from 176 to 200.
    const box = { x, y: y - height, width, height }
    if (drawing.isEditing) {
      // The text field shows the box, too.
      placeFieldOver(drawing, panel, box)
      // Continuing would paint the box and its text a second time beneath the field.
      return
    }
    // `traceBox` supplies the path that `paintBox` then paints, so nothing may start another path
    // in between. The text comes after both, or the background would cover it.
    traceBox(ctx, box, drawing.borderRadiusList)
    paintBox(ctx, drawing)
    _draw_all_inflextion_point(ctx, drawing)
    canvasFillText(ctx, box.x, box.y, text, style, colour)
    setHitShapes(drawing, [box])
  },
}

drawToolModules.register([webChart_ToolType.COMMENT], comment)
