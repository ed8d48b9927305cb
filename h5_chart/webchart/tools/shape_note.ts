/**
 * The note and the anchored note: a pin that shows its text in a bubble while it is selected. A note belongs to a time
 * and a price, an anchored note to a position on the screen.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { keyPointSize, setHitShapes } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_single_inflection_point } from '../paint/primitives'
import { canvasFillText, getTextareaSize } from '../paint/textBox'
import { traceBox } from '../paint/textBubble'
import type { _PanelParam, Drawing } from '../state/records'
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
const pinColour = ({ iconColor, lineColor }: Drawing<NoteOptions>): string =>
  (iconColor === primaryColor ? lineColor : iconColor) ?? lineColor ?? ''

/**
 * Returns the box of the bubble, and the position of the handle: below the pin if the bubble is above it,
 * otherwise above the pin.
 */
function bubbleLayout(drawing: Drawing<NoteOptions>, panel: _PanelParam) {
  const { x, y } = positionOf(drawing, panel)
  const { clientWidth: width, clientHeight: height } = getTextareaSize(drawing.value || placeholderOf(drawing), drawing)
  const isAbove = y - distanceAbove > height + minSpaceAbove
  const box = {
    x: leftEdgeInPlot(x, width, panel),
    y: isAbove ? y - distanceAbove - height : y + distanceBelow,
    width,
    height,
  }
  const handle = { x, y: isAbove ? y + keyPointSize / 2 : y - pinSize.height - keyPointSize / 2 }
  return { isAbove, box, handle }
}

function paintBubble(ctx: CanvasRenderingContext2D, drawing: Drawing<NoteOptions>, panel: _PanelParam): void {
  const { x } = positionOf(drawing, panel)
  const { isAbove, box, handle } = bubbleLayout(drawing, panel)
  const { halfWidth, length } = tailSize
  const [borderY, yDirection, borderPart] = isAbove ? [box.y + box.height, 1, 4] : [box.y, -1, 0]
  const tailPoints = [
    { x: x + yDirection * halfWidth, y: borderY },
    { x, y: borderY + yDirection * length },
    { x: x - yDirection * halfWidth, y: borderY },
  ]
  const shadow = { shadowColor: 'rgba(0, 0, 0, 0.2)', shadowBlur: 10, shadowOffsetX: 1, shadowOffsetY: 3 }
  traceBox(ctx, box, [4, 4, 4, 4], { borderPart, path: tailPoints })
  Object.assign(ctx, shadow)
  paintBox(ctx, drawing)
  Object.assign(ctx, { shadowColor: 'transparent', shadowBlur: 0, shadowOffsetX: 0, shadowOffsetY: 0 })
  canvasFillText(ctx, box.x, box.y, drawing.value || placeholderOf(drawing), drawing)
  _draw_single_inflection_point(ctx, drawing, handle.x, handle.y)
}

const draw: DrawTool<NoteOptions>['draw'] = (ctx, drawing, panel) => {
  const { x, y } = positionOf(drawing, panel)
  ctx.save()
  ctx.translate(x, y)
  setContext(ctx, { fillStyle: pinColour(drawing) })
  ctx.fill(noteIcon, 'evenodd')
  ctx.restore()
  if (drawing.points[0].ing) paintBubble(ctx, drawing, panel)
  // The hit area continues a little below the tip, because a touch that aims at the tip may be too low.
  const height = pinSize.height + keyPointSize / 2
  setHitShapes(drawing, [{ x: x - pinSize.width / 2, y: y - pinSize.height, width: pinSize.width, height }])
}

const noteTool: DrawTool<NoteOptions> = {
  draw,
  drawInEditMode: createDragFunction({ draw }),
  moveHandle: (drawing, panel) => bubbleLayout(drawing, panel).handle,
  isMouseIn: hitTestBody,
}

drawToolModules.register([T.NOTE, T.ANCHORED_NOTE], noteTool)
