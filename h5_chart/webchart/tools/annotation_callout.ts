/**
 * The callout: a text box with a tail that leads to the position that the text is about. Its points are the tip of the
 * tail and the centre of the box.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { getPlaceholderColour } from '../paint/colours'
import { setHitShapes } from '../paint/hit'
import { rectAround } from '../paint/primitives'
import { canvasFillText, getTextareaSize } from '../paint/textBox'
import { createTail, traceBox } from '../paint/textBubble'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { paintHandles } from './shared/handles'
import {
  boundsOfText,
  boxDragMethods,
  paintBox,
  placeholderOf,
  styleForPanel,
  type TextOptions,
} from './shared/textDrawing'
import { placeFieldOver } from './shared/textEditor'

const draw: DrawTool<TextOptions>['draw'] = (ctx, drawing, panel) => {
  const [tailTip, boxCentre = tailTip] = drawing.points
  const { value, textColor, borderRadiusList: radii, isEditing } = drawing
  const text = value || placeholderOf(drawing)
  const style = styleForPanel(panel, drawing)
  const { clientWidth, clientHeight } = getTextareaSize(text, style)
  const textBox = rectAround(boxCentre.x, boxCentre.y, clientWidth, clientHeight)
  // The text field stays in the plot, and the box follows it.
  const corner = isEditing ? placeFieldOver(drawing, panel, textBox, { isBoxPainted: true }) : textBox
  const box = { ...textBox, x: corner.x, y: corner.y }

  // A box with square corners has no tail.
  const tail = radii?.length ? createTail(tailTip, box) : undefined
  traceBox(ctx, box, radii, tail)
  paintBox(ctx, drawing)
  if (!isEditing) {
    const colour = value ? textColor : getPlaceholderColour(textColor)
    canvasFillText(ctx, box.x, box.y, text, style, colour)
  }
  paintHandles(ctx, drawing, [tailTip])
  setHitShapes(drawing, [box])
}

drawToolModules.register([webChart_ToolType.CALLOUT], { draw, bounds: boundsOfText, ...boxDragMethods({ draw }) })
