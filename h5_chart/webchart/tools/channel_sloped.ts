/**
 * Two channels whose lines aren't parallel. The second line of the "flat top/bottom" is horizontal. The second line of
 * the "disjoint channel" falls as much as its first line rises.
 */
import { getValueByY } from '../axes/priceScale'
import { drawToolModules } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import { textWidth } from '../paint/text'
import type { _PanelParam, Drawing, DrawPoint, Point } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { type ArrowOptions, paintArrowHeads } from './shared/arrows'
import type { StyledLine } from './shared/levels'
import { type ChannelOptions, type HandleMoves, TwoLineChannel } from './shared/twoLineChannel'

type Context = CanvasRenderingContext2D

interface SlopedOptions extends ChannelOptions, ArrowOptions {
  showBg: boolean
  priceSelect: boolean
  priceColor: string
  priceFontSize: number
  priceFontWeight: boolean
  priceFontItalic: boolean
}

/** Distance in px between a corner and its price. */
const priceGap = 8

/**
 * For each handle (points 1 to 3 and the fourth corner), the points that a drag of the handle moves. The factor 0
 * doesn't move the point in this direction, and -1 moves it in the opposite one.
 */
const flatMovesByHandle: readonly HandleMoves[] = [
  { first: { pointIndex: 0, xFactor: 1, yFactor: 1 } },
  { first: { pointIndex: 1, xFactor: 1, yFactor: 1 } },
  { first: { pointIndex: 2, xFactor: 1, yFactor: 1 }, second: { pointIndex: 1, xFactor: 1, yFactor: 0 } },
  { first: { pointIndex: 2, xFactor: 0, yFactor: 1 }, second: { pointIndex: 0, xFactor: 1, yFactor: 0 } },
]
/**
 * Vertical moves of point 1, point 2 and the fourth corner are mirrored on the other line. Point 3
 * moves the whole second line.
 */
const disjointMovesByHandle: readonly HandleMoves[] = [
  { first: { pointIndex: 0, xFactor: 1, yFactor: 1 } },
  { first: { pointIndex: 1, xFactor: 1, yFactor: 1 }, second: { pointIndex: 2, xFactor: 1, yFactor: -1 } },
  { first: { pointIndex: 2, xFactor: 1, yFactor: 1 } },
  { first: { pointIndex: 0, xFactor: 1, yFactor: -1 } },
]

export class DrawTools_flat_top_bottom extends TwoLineChannel<SlopedOptions> {
  protected linesOf(drawing: Drawing<SlopedOptions>): StyledLine[] {
    const [p1, p2, p3] = drawing.points
    const firstLine: StyledLine = { line: [p1, p2], style: drawing }
    if (!p3) return [firstLine]
    const p4 = this.secondLineStart(drawing.points, drawing)
    return [firstLine, { line: [p4, p3], style: drawing }]
  }

  protected secondLineStart([p1, p2, p3]: readonly Point[], { type }: Drawing<SlopedOptions>): Point {
    // From here to point 3, the line of a disjoint channel falls as much as the first line rises.
    return { x: p1.x, y: type === T.DISJOINT_CHANNEL ? p3.y + p2.y - p1.y : p3.y }
  }

  protected extraHandles(drawing: Drawing<SlopedOptions>): Point[] {
    return drawing.points.length > 2 ? [this.secondLineStart(drawing.points, drawing)] : []
  }

  protected movesByHandle = ({ type }: Drawing<SlopedOptions>) =>
    type === T.DISJOINT_CHANNEL ? disjointMovesByHandle : flatMovesByHandle
  protected isFilled = ({ showBg }: Drawing<SlopedOptions>) => showBg

  protected override paintDetails(ctx: Context, drawing: Drawing<SlopedOptions>, panel: _PanelParam): void {
    // The arrows are at the points, even if the lines continue beyond them.
    for (const { line } of this.linesOf(drawing)) paintArrowHeads(ctx, drawing, line)
    const [p4] = this.extraHandles(drawing)
    if (drawing.priceSelect) drawPrices(ctx, drawing, panel, p4)
  }
}

/** Writes the price of each corner next to it, outside the channel. `p4` is the corner above or below point 1. */
function drawPrices(ctx: Context, drawing: Drawing<SlopedOptions>, panel: _PanelParam, p4: Point | undefined): void {
  const font = priceFontOf(drawing)
  setContext(ctx, { font, fillStyle: drawing.priceColor, textAlign: 'center', textBaseline: 'middle' })
  const [p1, p2, p3] = drawing.points
  const priceTextOf = ({ yPrice }: DrawPoint): string => Number(yPrice).toFixed(panel.y_axis.precision)
  const distance = textWidth(ctx, priceTextOf(p1)) / 2 + priceGap
  const direction = p1.x < p2.x ? 1 : -1
  const startX = p1.x - direction * distance
  const endX = p2.x + direction * distance

  ctx.fillText(priceTextOf(p1), startX, p1.y)
  ctx.fillText(priceTextOf(p2), endX, p2.y)
  // The second line, from `p4` to `p3`, appears when the user places point 3.
  if (!p4) return
  ctx.fillText(priceTextOf(p3), endX, p3.y)
  ctx.fillText(getValueByY(p4.y, panel), startX, p4.y)
}

function priceFontOf({ priceFontItalic, priceFontWeight, priceFontSize }: SlopedOptions): string {
  const italic = priceFontItalic ? 'italic ' : ''
  const bold = priceFontWeight ? 'bold ' : ''
  return `${italic}${bold}${priceFontSize}px Arial`
}

/**
 * The "disjoint channel" has the same code as the "flat top/bottom". The code distinguishes the two tools by
 * the type of the drawing.
 */
export class DrawTools_disjoint_chanel extends DrawTools_flat_top_bottom {}

export const drawTools_flat_top_bottom = new DrawTools_flat_top_bottom()
export const drawTools_disjoint_chanel = new DrawTools_disjoint_chanel()
drawToolModules.register([T.FLAT_TOP_BOTTOM], drawTools_flat_top_bottom)
drawToolModules.register([T.DISJOINT_CHANNEL], drawTools_disjoint_chanel)
