/**
 * The note and the anchored note: a pin that shows its text in a bubble while it is selected. A note belongs to a time
 * and a price, an anchored note to a position on the screen.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type HitRect, keyPointSize, setHitShapes } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_single_inflection_point } from '../paint/primitives'
import { canvasFillText, getTextareaSize } from '../paint/textBox'
import { traceBox } from '../paint/textBubble'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { primaryColor } from '../vocabulary/primaryColor'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import {
  createDragFunction,
  hitTestBody,
  leftEdgeInPlot,
  paintBox,
  placeholderOf,
  positionOf,
  type TextOptions,
} from './shared/textDrawing'

interface NoteOptions extends TextOptions {
  iconColor?: string
}

const pinSize = { width: 28, height: 36 }
/** The outline of a pin whose tip is at (0, 0). If it is filled by the even-odd rule, the pin has a round hole. */
const noteIcon = new Path2D(
  'M0 0C-3-7-14-12-14-22A14 14 0 0 1 14-22C14-12 3-7 0 0ZM0-26.4A5.1 5.1 0 0 0 0-16.2 5.1 5.1 0 0 0 0-26.4Z',
)

/** Distance in px between the tip of the pin and a bubble above the pin. */
const distanceAbove = 48
/** Distance in px between the tip of the pin and a bubble below the pin. */
const distanceBelow = 14
const tailSize = { halfWidth: 8, length: 6 }
/** Minimum space in px above a bubble. With less space, the bubble is below the pin. */
const minSpaceAbove = 50

/**
 * Returns the colour of the pin. A pin with the default colour gets the border colour instead, because notes that were
 * created by an older release have no pin colour of their own.
 */
function pinColour({ iconColor, lineColor }: Drawing<NoteOptions>): string {
  const ownColour = iconColor === primaryColor ? undefined : iconColor
  return ownColour ?? lineColor ?? ''
}

/**
 * Returns the box of the bubble, and the position of the handle: below the pin if the bubble is above it,
 * otherwise above the pin.
 */
function bubbleLayout(drawing: Drawing<NoteOptions>, panel: _PanelParam) {
  const { x, y } = positionOf(drawing, panel)
  const text = drawing.value || placeholderOf(drawing)
  const { clientWidth: width, clientHeight: height } = getTextareaSize(text, drawing)
  const left = leftEdgeInPlot(x, width, panel)
  const isAbove = y - distanceAbove > height + minSpaceAbove
  const top = isAbove ? y - distanceAbove - height : y + distanceBelow
  const handleY = isAbove ? y + keyPointSize / 2 : y - pinSize.height - keyPointSize / 2
  return { isAbove, box: { x: left, y: top, width, height }, handle: { x, y: handleY } }
}

/** Returns the tail of the bubble. Its tip is at this x position, on the side of the bubble where the pin is. */
function tailOf(x: number, box: HitRect, isAbovePin: boolean) {
  const { halfWidth, length } = tailSize
  const baseY = isAbovePin ? box.y + box.height : box.y
  const baseLeft = { x: x - halfWidth, y: baseY }
  const baseRight = { x: x + halfWidth, y: baseY }
  // Part 4 of the border is the bottom edge, part 0 the top edge. Both paths are clockwise.
  return isAbovePin
    ? { borderPart: 4, path: [baseRight, { x, y: baseY + length }, baseLeft] }
    : { borderPart: 0, path: [baseLeft, { x, y: baseY - length }, baseRight] }
}

function paintBubble(ctx: CanvasRenderingContext2D, drawing: Drawing<NoteOptions>, panel: _PanelParam): void {
  const { x } = positionOf(drawing, panel)
  const { isAbove, box, handle } = bubbleLayout(drawing, panel)
  traceBox(ctx, box, [4, 4, 4, 4], tailOf(x, box, isAbove))
  Object.assign(ctx, { shadowColor: 'rgba(0, 0, 0, 0.2)', shadowBlur: 10, shadowOffsetX: 1, shadowOffsetY: 3 })
  paintBox(ctx, drawing)
  Object.assign(ctx, { shadowColor: 'transparent', shadowBlur: 0, shadowOffsetX: 0, shadowOffsetY: 0 })
  canvasFillText(ctx, box.x, box.y, drawing.value || placeholderOf(drawing), drawing)
  _draw_single_inflection_point(ctx, drawing, handle.x, handle.y)
}

function paintPin(ctx: CanvasRenderingContext2D, drawing: Drawing<NoteOptions>, { x, y }: Point): void {
  ctx.save()
  ctx.translate(x, y)
  setContext(ctx, { fillStyle: pinColour(drawing) })
  ctx.fill(noteIcon, 'evenodd')
  ctx.restore()
}

const draw: DrawTool<NoteOptions>['draw'] = (ctx, drawing, panel) => {
  const position = positionOf(drawing, panel)
  const isSelected = drawing.points[0].ing
  paintPin(ctx, drawing, position)
  if (isSelected) paintBubble(ctx, drawing, panel)
  // The hit area continues a little below the tip, because a touch that aims at the tip may be too low.
  const { width } = pinSize
  const height = pinSize.height + keyPointSize / 2
  setHitShapes(drawing, [{ x: position.x - width / 2, y: position.y - pinSize.height, width, height }])
}

const noteTool: DrawTool<NoteOptions> = {
  draw,
  drawInEditMode: createDragFunction({ draw }),
  moveHandle: (drawing, panel) => bubbleLayout(drawing, panel).handle,
  isMouseIn: hitTestBody,
}

drawToolModules.register([T.NOTE, T.ANCHORED_NOTE], noteTool)
