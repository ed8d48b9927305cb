/**
 * Two channels whose lines aren't parallel. The second line of the "flat top/bottom" is horizontal. The second line of
 * the "disjoint channel" falls as much as its first line rises.
 */
import { getValueByY } from '../axes/priceScale'
import { drawToolModules } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import { _draw_single_inflection_point, drawLineArrow } from '../paint/primitives'
import { textWidth } from '../paint/text'
import type { _PanelParam, Drawing, DrawPoint, Point } from '../state/records'
import { webChart_LineArrow } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { type ChannelLine, type ChannelOptions, type PointMove, TwoLineChannel } from './shared/twoLineChannel'

type Context = CanvasRenderingContext2D

interface SlopedOptions extends ChannelOptions {
  showBg: boolean
  lineLeftArrow: number
  lineRightArrow: number
  priceSelect: boolean
  priceColor: string
  priceFontSize: number
  priceFontWeight: boolean
  priceFontItalic: boolean
}

/** Distance in px between a corner and its price. */
const priceGap = 8

const flatPointMoves: readonly (readonly PointMove[])[] = [
  [[0, 1, 1]],
  [[1, 1, 1]],
  [
    [2, 1, 1],
    [1, 1, 0],
  ],
  [
    [0, 1, 0],
    [2, 0, 1],
  ],
]
/**
 * Vertical moves of point 1, point 2 and the fourth corner are mirrored on the other line. Point 3
 * moves the whole second line.
 */
const disjointPointMoves: readonly (readonly PointMove[])[] = [
  [[0, 1, 1]],
  [
    [1, 1, 1],
    [2, 1, -1],
  ],
  [[2, 1, 1]],
  [[0, 1, -1]],
]

export class DrawTools_flat_top_bottom extends TwoLineChannel<SlopedOptions> {
  protected linesOf(drawing: Drawing<SlopedOptions>): ChannelLine[] {
    const [p1, p2, p3] = drawing.points
    const firstLine: ChannelLine = { segment: [p1, p2], style: drawing }
    return [firstLine, ...this.extraHandles(drawing).map((p4): ChannelLine => ({ segment: [p4, p3], style: drawing }))]
  }

  protected secondLineStart([p1, p2, p3]: readonly Point[], { type }: Drawing<SlopedOptions>): Point {
    return { x: p1.x, y: type === T.DISJOINT_CHANNEL ? p3.y + p2.y - p1.y : p3.y }
  }

  protected extraHandles(drawing: Drawing<SlopedOptions>): Point[] {
    return drawing.points.length > 2 ? [this.secondLineStart(drawing.points, drawing)] : []
  }

  protected pointMovesOf = ({ type }: Drawing<SlopedOptions>) =>
    type === T.DISJOINT_CHANNEL ? disjointPointMoves : flatPointMoves
  protected isFilled = ({ showBg }: Drawing<SlopedOptions>) => showBg

  protected override render(ctx: Context, drawing: Drawing<SlopedOptions>, panel: _PanelParam): void {
    super.render(ctx, drawing, panel)
    for (const { segment } of this.linesOf(drawing)) drawArrows(ctx, drawing, segment)
    const [p4] = this.extraHandles(drawing)
    if (drawing.priceSelect) drawPrices(ctx, drawing, panel, p4)
    this.drawTools_create_channel_point(drawing.points)
    if (p4 && drawing.points[0].ing) _draw_single_inflection_point(ctx, drawing, p4.x, p4.y)
  }
}

/** Paints the arrows at the points, even if the lines continue beyond them. */
function drawArrows(ctx: Context, drawing: Drawing<SlopedOptions>, [from, to]: ChannelLine['segment']): void {
  if (drawing.lineLeftArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawing, to, from)
  if (drawing.lineRightArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawing, from, to)
}

/** Writes the price of each corner next to it, outside the channel. */
function drawPrices(
  ctx: Context,
  { points: [p1, p2, p3], ...options }: Drawing<SlopedOptions>,
  panel: _PanelParam,
  p4: Point | undefined,
): void {
  const { priceColor, priceFontSize, priceFontWeight, priceFontItalic } = options
  const font = `${priceFontItalic ? 'italic ' : ''}${priceFontWeight ? 'bold ' : ''}${priceFontSize}px Arial`
  setContext(ctx, { font, fillStyle: priceColor, textAlign: 'center', textBaseline: 'middle' })
  const priceTextOf = ({ yPrice }: DrawPoint): string => Number(yPrice).toFixed(panel.y_axis.precision)
  const distance = textWidth(ctx, priceTextOf(p1)) / 2 + priceGap
  const outwardOffset = p1.x < p2.x ? -distance : distance
  ctx.fillText(priceTextOf(p1), p1.x + outwardOffset, p1.y)
  ctx.fillText(priceTextOf(p2), p2.x - outwardOffset, p2.y)
  if (!p4) return
  ctx.fillText(priceTextOf(p3), p3.x - outwardOffset, p3.y)
  ctx.fillText(getValueByY(p4.y, panel), p4.x + outwardOffset, p4.y)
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
