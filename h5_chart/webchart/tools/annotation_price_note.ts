/** The price note: the price at one point, in a box at the other, and on wish a comment along the line between them. */
import { getValueByY } from '../axes/priceScale'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type HitRect, type HitSegment, recordHits } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { canvasFillText, getTextareaSize, type TextStyle } from '../paint/textBox'
import { traceBox } from '../paint/textBubble'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsAround } from './shared/bounds'
import { strokeSegments } from './shared/strokes'
import { type BoxedText, paintBox, takenByBox, textRoom } from './shared/textDrawing'

/** The names of the two alignments are the wrong way round; saved charts have them so. */
interface PriceNoteOptions extends BoxedText {
  borderColor?: string
  commentchecked: boolean
  comment: string
  commentColor: string
  commentSize: number
  commentBold: boolean
  commentItalic: boolean
  /** Where along the line the comment stands. */
  verticallyAligned: 'left' | 'center' | 'right'
  /** Over, in or under the line. */
  horizontallyAligned: 'top' | 'center' | 'bottom'
}

/** The box stands at the second point, on the side away from the first. */
export function drawPriceNoteStartPoint(price: Point, at: Point, width: number, height: number): HitRect {
  const isBeside = Math.abs(at.x - price.x) > Math.abs(at.y - price.y)
  const x = isBeside ? (price.x > at.x ? at.x - width : at.x) : at.x - width / 2
  const y = isBeside ? at.y - height / 2 : price.y > at.y ? at.y - height : at.y
  return { x, y, width, height }
}

/** How far along a line, as a share, each alignment stands. */
const shares = { left: 0, center: 0.5, right: 1 }

/** The line with a gap for a comment of the given width, and nothing when it is too short for both. */
export function lineAround(from: Point, to: Point, width: number, share: number): HitSegment[] {
  const length = Math.hypot(to.x - from.x, to.y - from.y)
  if (length <= width) return []
  const at = (way: number): Point => ({
    x: from.x + ((to.x - from.x) * way) / length,
    y: from.y + ((to.y - from.y) * way) / length,
  })
  const start = (length - width) * share
  const pieces: HitSegment[] = [
    [from, at(start)],
    [at(start + width), to],
  ]
  // With the comment at one end, nothing is left of the line there.
  return pieces.filter((_, i) => share !== i)
}

function drawLineWithText(ctx: CanvasRenderingContext2D, drawing: Drawing<PriceNoteOptions>): void {
  const [from, to] = [...drawing.points].sort((a, b) => a.x - b.x)
  const { comment, horizontallyAligned, verticallyAligned, borderColor, lineColor, lineWidth } = drawing
  const style: TextStyle = {
    fontSize: drawing.commentSize,
    Bold: drawing.commentBold,
    Italic: drawing.commentItalic,
    paddingSize: 4,
  }
  const { clientWidth: width, clientHeight: height } = getTextareaSize(comment, style)
  const share = shares[verticallyAligned] ?? shares.center
  const isInLine = horizontallyAligned === 'center'
  const line: HitSegment[] = isInLine ? lineAround(from, to, width, share) : [[from, to]]
  strokeSegments(ctx, { lineColor: borderColor || lineColor, lineWidth }, line)

  ctx.save()
  ctx.translate(from.x + (to.x - from.x) * share, from.y + (to.y - from.y) * share)
  ctx.rotate(Math.atan2(to.y - from.y, to.x - from.x))
  const top = { top: -height, center: -height / 2, bottom: 0 }[horizontallyAligned] ?? -height
  canvasFillText(ctx, -width * share, top, comment, style, drawing.commentColor)
  ctx.restore()
}

const draw: DrawTool<PriceNoteOptions>['draw'] = (ctx, drawing, panel) => {
  const [price, at] = drawing.points
  if (!at) return
  const { borderColor, lineColor, lineWidth, borderRadiusList } = drawing
  if (drawing.commentchecked) drawLineWithText(ctx, drawing)
  else strokeSegments(ctx, { lineColor: borderColor || lineColor, lineWidth }, [[price, at]])

  const text = getValueByY(price.y, panel)
  const { clientWidth: width, clientHeight: height } = getTextareaSize(text, drawing)
  const box = drawPriceNoteStartPoint(price, at, width, height)
  traceBox(ctx, box, borderRadiusList)
  paintBox(ctx, drawing)
  _draw_all_inflextion_point(ctx, drawing)
  canvasFillText(ctx, box.x, box.y, text, drawing)
  recordHits(drawing, [box, [price, at]])
}

const priceNote: DrawTool<PriceNoteOptions> = {
  bounds({ comment, commentSize, fontSize = 12 }, places) {
    const around = textRoom(comment, Math.max(commentSize, fontSize))
    return boundsAround(places, around, around)
  },
  draw,
  ...takenByBox({ draw }),
}

drawToolModules.register([webChart_ToolType.PRICE_NOTE], priceNote)
