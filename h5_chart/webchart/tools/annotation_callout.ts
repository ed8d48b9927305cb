/**
 * The callout: a text box with a tail that leads to the position that the text is about. Its points are the tip of the
 * tail and the centre of the box.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { getPlaceholderColour } from '../paint/colours'
import { setHitShapes } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import { canvasFillText, getTextareaSize } from '../paint/textBox'
import { createTail, traceBox } from '../paint/textBubble'
import { webChart_ToolType } from '../vocabulary/toolTypes'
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
  const { value, textColor, borderRadiusList } = drawing
  const text = value || placeholderOf(drawing)
  const style = styleForPanel(panel, drawing)
  const { clientWidth: width, clientHeight: height } = getTextareaSize(text, style)
  const defaultCorner = { x: boxCentre.x - width / 2, y: boxCentre.y - height / 2 }
  const boxCorner = drawing.isEditing
    ? placeFieldOver(drawing, panel, defaultCorner, { isBoxPainted: true })
    : defaultCorner
  const box = { ...boxCorner, width, height }
  traceBox(ctx, box, borderRadiusList, borderRadiusList?.length ? createTail(tailTip, box) : undefined)
  paintBox(ctx, drawing)
  if (!drawing.isEditing)
    canvasFillText(ctx, box.x, box.y, text, style, value.trim() ? textColor : getPlaceholderColour(textColor))
  if (tailTip.ing) _draw_single_inflection_point(ctx, drawing, tailTip.x, tailTip.y)
  setHitShapes(drawing, [box])
}

drawToolModules.register([webChart_ToolType.CALLOUT], { draw, bounds: boundsOfText, ...boxDragMethods({ draw }) })
