/**
 * The price note: a box at its second point that shows the price of its first point. The line between the
 * points can have a comment.
 */
import { getValueByY } from '../axes/priceScale'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type HitRect, type HitSegment, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { canvasFillText, getTextareaSize, type TextStyle } from '../paint/textBox'
import { traceBox } from '../paint/textBubble'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsAround } from './shared/bounds'
import type { LineStyle } from './shared/levels'
import { strokeSegments } from './shared/strokes'
import { boxDragMethods, maxTextExtent, paintBox, type TextBoxOptions } from './shared/textDrawing'

/**
 * The names `verticallyAligned` and `horizontallyAligned` are swapped. They can't be corrected, because
 * saved charts contain them.
 */
interface PriceNoteOptions extends TextBoxOptions {
  borderColor?: string
  commentchecked: boolean
  comment: string
  commentColor: string
  commentSize: number
  commentBold: boolean
  commentItalic: boolean
  /** The position of the comment along the line. */
  verticallyAligned: 'left' | 'center' | 'right'
  /** Whether the comment is above, in or below the line. */
  horizontallyAligned: 'top' | 'center' | 'bottom'
}

/** Returns the box with the price. It lies next to the second point, on the side away from the first point. */
export function drawPriceNoteStartPoint(pricePoint: Point, boxPoint: Point, width: number, height: number): HitRect {
  const dx = boxPoint.x - pricePoint.x
  const dy = boxPoint.y - pricePoint.y
  const isBeside = Math.abs(dx) > Math.abs(dy)
  if (isBeside) {
    const x = dx < 0 ? boxPoint.x - width : boxPoint.x
    return { x, y: boxPoint.y - height / 2, width, height }
  }
  const y = dy < 0 ? boxPoint.y - height : boxPoint.y
  return { x: boxPoint.x - width / 2, y, width, height }
}

/** Position of the comment along the line, as a fraction of the line's length. */
const positionsAlongLine = { left: 0, center: 0.5, right: 1 }
/** Distance from the line down to the top of the comment, as a multiple of the comment's height. */
const offsetsFromLine = { top: -1, center: -0.5, bottom: 0 }

/**
 * Returns the parts of a line on both sides of a comment with a given width. Empty if the line isn't
 * longer than the comment.
 */
export function segmentsAroundComment(from: Point, to: Point, commentWidth: number, fraction: number): HitSegment[] {
  const length = Math.hypot(to.x - from.x, to.y - from.y)
  if (length <= commentWidth) return []
  const pointAt = (distance: number): Point => ({
    x: from.x + ((to.x - from.x) * distance) / length,
    y: from.y + ((to.y - from.y) * distance) / length,
  })
  const commentStart = (length - commentWidth) * fraction
  const partBefore: HitSegment = [from, pointAt(commentStart)]
  const partAfter: HitSegment = [pointAt(commentStart + commentWidth), to]
  // A comment at an end of the line has a part of the line only on one side.
  if (fraction === 0) return [partAfter]
  return fraction === 1 ? [partBefore] : [partBefore, partAfter]
}

function linePenOf({ borderColor, lineColor, lineWidth }: Drawing<PriceNoteOptions>): LineStyle {
  return { lineColor: borderColor || lineColor, lineWidth }
}

function commentStyleOf({ commentSize, commentBold, commentItalic }: PriceNoteOptions): TextStyle {
  return { fontSize: commentSize, Bold: commentBold, Italic: commentItalic, paddingSize: 4 }
}

/** Paints the line with its comment. A comment in the line interrupts the line. */
function drawLineWithText(ctx: CanvasRenderingContext2D, drawing: Drawing<PriceNoteOptions>): void {
  const { comment, verticallyAligned, horizontallyAligned } = drawing
  // The comment runs from left to right, whichever point was placed first.
  const [leftPoint, rightPoint] = [...drawing.points].sort((a, b) => a.x - b.x)
  const style = commentStyleOf(drawing)
  const { clientWidth: width, clientHeight: height } = getTextareaSize(comment, style)
  // The names of the two options are swapped: `verticallyAligned` is the position along the line.
  const fraction = positionsAlongLine[verticallyAligned] ?? positionsAlongLine.center
  const offset = offsetsFromLine[horizontallyAligned] ?? offsetsFromLine.top
  const isInLine = offset === offsetsFromLine.center
  const segments: HitSegment[] = isInLine
    ? segmentsAroundComment(leftPoint, rightPoint, width, fraction)
    : [[leftPoint, rightPoint]]
  strokeSegments(ctx, linePenOf(drawing), segments)

  ctx.save()
  moveOriginOntoLine(ctx, leftPoint, rightPoint, fraction)
  // At the start of the line, the comment begins at the origin. In the middle, it is centred on the origin, and at the
  // end of the line, it ends there.
  canvasFillText(ctx, -width * fraction, height * offset, comment, style, drawing.commentColor)
  ctx.restore()
}

/** Moves the origin of the canvas to a fraction of a line, and turns the x axis into the direction of the line. */
function moveOriginOntoLine(ctx: CanvasRenderingContext2D, from: Point, to: Point, fraction: number): void {
  const dx = to.x - from.x
  const dy = to.y - from.y
  ctx.translate(from.x + dx * fraction, from.y + dy * fraction)
  ctx.rotate(Math.atan2(dy, dx))
}

const draw: DrawTool<PriceNoteOptions>['draw'] = (ctx, drawing, panel) => {
  const [pricePoint, boxPoint] = drawing.points
  if (!boxPoint) return
  if (drawing.commentchecked) drawLineWithText(ctx, drawing)
  else strokeSegments(ctx, linePenOf(drawing), [[pricePoint, boxPoint]])

  const text = getValueByY(pricePoint.y, panel)
  const { clientWidth: width, clientHeight: height } = getTextareaSize(text, drawing)
  // Despite its name, `drawPriceNoteStartPoint` only computes the box.
  const box = drawPriceNoteStartPoint(pricePoint, boxPoint, width, height)
  traceBox(ctx, box, drawing.borderRadiusList)
  paintBox(ctx, drawing)
  _draw_all_inflextion_point(ctx, drawing)
  canvasFillText(ctx, box.x, box.y, text, drawing)
  setHitShapes(drawing, [box, [pricePoint, boxPoint]])
}

const priceNote: DrawTool<PriceNoteOptions> = {
  bounds({ comment, commentSize, fontSize = 12 }, positions) {
    const margin = maxTextExtent(comment, Math.max(commentSize, fontSize))
    return boundsAround(positions, margin, margin)
  },
  draw,
  ...boxDragMethods({ draw }),
}

drawToolModules.register([webChart_ToolType.PRICE_NOTE], priceNote)
