/** Texts: one belongs to its bar and price, the other to its place on the screen. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type HitRect, recordHits } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import { canvasFillText, getPaddingSize, getTextareaSize } from '../paint/textBox'
import { traceBox } from '../paint/textBubble'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import {
  boundsOfText,
  isBodyTaken,
  movePlaced,
  paintBox,
  placeOf,
  shownText,
  styleOn,
  type TextOptions,
} from './shared/textDrawing'
import { layFieldOver } from './shared/textEditor'

function boxOf(drawing: Drawing<TextOptions>, panel: _PanelParam): HitRect {
  const { clientWidth: width, clientHeight: height } = getTextareaSize(shownText(drawing).text, styleOn(panel, drawing))
  return { ...placeOf(drawing, panel), width, height }
}

const gripOn = ({ x, y, width, height }: HitRect): Point => ({ x: x + width / 2, y: y + height })

const draw: DrawTool<TextOptions>['draw'] = (ctx, drawing, panel) => {
  if (drawing.isEditing) {
    layFieldOver(drawing, panel, placeOf(drawing, panel))
    return
  }
  const { text, colour } = shownText(drawing)
  const box = boxOf(drawing, panel)
  const { x, y, width, height } = box
  traceBox(ctx, box)
  paintBox(ctx, drawing)
  const grip = gripOn(box)
  if (drawing.points[0].ing) _draw_single_inflection_point(ctx, drawing, grip.x, grip.y)
  canvasFillText(ctx, x, y, text, styleOn(panel, drawing), colour)
  // The thumb may miss a short text a little to the right or below.
  const { paddingX, paddingY } = getPaddingSize(drawing.paddingSize)
  recordHits(drawing, [{ x, y, width: width + 2 * paddingX, height: height + 2 * paddingY }])
}

const text: DrawTool<TextOptions> = {
  draw,
  bounds: boundsOfText,
  drawInEditMode: movePlaced({ draw }),
  grip: (drawing, panel) => (drawing.isEditing ? undefined : gripOn(boxOf(drawing, panel))),
  isMouseIn: isBodyTaken,
}

drawToolModules.register([T.TEXT, T.ANCHORED_TEXT], text)
