/** Notes: a pin on the chart, or on the screen, that shows its text while it is selected. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { keyPointSize, recordHits } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_single_inflection_point } from '../paint/primitives'
import { canvasFillText, getTextareaSize } from '../paint/textBox'
import { traceBox } from '../paint/textBubble'
import type { _PanelParam, Drawing } from '../state/records'
import { primaryColor } from '../vocabulary/primaryColor'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import {
  besideBorder,
  hintOf,
  isBodyTaken,
  movePlaced,
  paintBox,
  placeOf,
  type TextOptions,
} from './shared/textDrawing'

interface NoteOptions extends TextOptions {
  iconColor?: string
}

const pin = { width: 28, height: 36 }
/** With a round hole, when it is filled by the even-odd rule. Its tip is at 0, 0. */
const noteIcon = new Path2D(
  'M0 0C-3-7-14-12-14-22A14 14 0 0 1 14-22C14-12 3-7 0 0ZM0-26.4A5.1 5.1 0 0 0 0-16.2 5.1 5.1 0 0 0 0-26.4Z',
)

/** px from the point to the bubble, past the pin or below the point. */
const above = 48
const below = 14
const pointer = { half: 8, length: 6 }
/** px that the bubble needs above itself, or it stands below. */
const headRoom = 50

/** Notes from before pins had a colour of their own show that of their border. */
const pinColour = ({ iconColor, lineColor }: Drawing<NoteOptions>): string =>
  (iconColor === primaryColor ? lineColor : iconColor) ?? lineColor ?? ''

/** The bubble's box, and the handle on the side of the pin that it leaves free. */
function layout(drawing: Drawing<NoteOptions>, panel: _PanelParam) {
  const { x, y } = placeOf(drawing, panel)
  const { clientWidth: width, clientHeight: height } = getTextareaSize(drawing.value || hintOf(drawing), drawing)
  const isAbove = y - above > height + headRoom
  const box = { x: besideBorder(x, width, panel), y: isAbove ? y - above - height : y + below, width, height }
  const grip = { x, y: isAbove ? y + keyPointSize / 2 : y - pin.height - keyPointSize / 2 }
  return { isAbove, box, grip }
}

function paintBubble(ctx: CanvasRenderingContext2D, drawing: Drawing<NoteOptions>, panel: _PanelParam): void {
  const { x } = placeOf(drawing, panel)
  const { isAbove, box, grip } = layout(drawing, panel)
  const { half, length } = pointer
  const [border, way, side] = isAbove ? [box.y + box.height, 1, 4] : [box.y, -1, 0]
  const path = [
    { x: x + way * half, y: border },
    { x, y: border + way * length },
    { x: x - way * half, y: border },
  ]
  const shadow = { shadowColor: 'rgba(0, 0, 0, 0.2)', shadowBlur: 10, shadowOffsetX: 1, shadowOffsetY: 3 }
  traceBox(ctx, box, [4, 4, 4, 4], { side, path })
  Object.assign(ctx, shadow)
  paintBox(ctx, drawing)
  Object.assign(ctx, { shadowColor: 'transparent', shadowBlur: 0, shadowOffsetX: 0, shadowOffsetY: 0 })
  canvasFillText(ctx, box.x, box.y, drawing.value || hintOf(drawing), drawing)
  _draw_single_inflection_point(ctx, drawing, grip.x, grip.y)
}

const draw: DrawTool<NoteOptions>['draw'] = (ctx, drawing, panel) => {
  const { x, y } = placeOf(drawing, panel)
  ctx.save()
  ctx.translate(x, y)
  setContext(ctx, { fillStyle: pinColour(drawing) })
  ctx.fill(noteIcon, 'evenodd')
  ctx.restore()
  if (drawing.points[0].ing) paintBubble(ctx, drawing, panel)
  // A thumb that aims at the tip may come down a little below it.
  const height = pin.height + keyPointSize / 2
  recordHits(drawing, [{ x: x - pin.width / 2, y: y - pin.height, width: pin.width, height }])
}

const note: DrawTool<NoteOptions> = {
  draw,
  drawInEditMode: movePlaced({ draw }),
  grip: (drawing, panel) => layout(drawing, panel).grip,
  isMouseIn: isBodyTaken,
}

drawToolModules.register([T.NOTE, T.ANCHORED_NOTE], note)
