/**
 * The text and the anchored text. A text belongs to a bar and a price, an anchored text to a position on the screen.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type HitRect, setHitShapes } from '../paint/hit'
import { canvasFillText, getPaddingSize, getTextareaSize } from '../paint/textBox'
import { traceBox } from '../paint/textBubble'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { paintHandles } from './shared/handles'
import {
  boundsOfText,
  createDragFunction,
  displayedText,
  hitTestBody,
  paintBox,
  positionOf,
  styleForPanel,
  type TextOptions,
} from './shared/textDrawing'
import { placeFieldOver } from './shared/textEditor'

function boxOf(drawing: Drawing<TextOptions>, panel: _PanelParam): HitRect {
  const { text } = displayedText(drawing)
  const { clientWidth: width, clientHeight: height } = getTextareaSize(text, styleForPanel(panel, drawing))
  return { ...positionOf(drawing, panel), width, height }
}

const handleOf = ({ x, y, width, height }: HitRect): Point => ({ x: x + width / 2, y: y + height })

const draw: DrawTool<TextOptions>['draw'] = (ctx, drawing, panel) => {
  if (drawing.isEditing) {
    // The text field shows the box, too.
    placeFieldOver(drawing, panel, positionOf(drawing, panel))
    return
  }
  const { text, colour } = displayedText(drawing)
  const box = boxOf(drawing, panel)
  traceBox(ctx, box)
  paintBox(ctx, drawing)
  paintHandles(ctx, drawing, [handleOf(box)])
  canvasFillText(ctx, box.x, box.y, text, styleForPanel(panel, drawing), colour)

  // The hit area is larger than the box at the right and at the bottom, because a touch can easily miss a short text.
  const { paddingX, paddingY } = getPaddingSize(drawing.paddingSize)
  setHitShapes(drawing, [{ ...box, width: box.width + 2 * paddingX, height: box.height + 2 * paddingY }])
}

const textTool: DrawTool<TextOptions> = {
  draw,
  bounds: boundsOfText,
  drawInEditMode: createDragFunction({ draw }),
  moveHandle: (drawing, panel) => (drawing.isEditing ? undefined : handleOf(boxOf(drawing, panel))),
  isMouseIn: hitTestBody,
}

drawToolModules.register([T.TEXT, T.ANCHORED_TEXT], textTool)
