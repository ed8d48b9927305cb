/**
 * The channels whose lines run apart. The second line is level in the flat top or bottom; in the disjoint channel it falls as
 * far as the first one rises.
 */
import { getValueByY } from '../axes/priceScale'
import { drawToolModules } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import { _draw_single_inflection_point, drawLineArrow } from '../paint/primitives'
import { textWidth } from '../paint/text'
import type { _PanelParam, Drawing, DrawPoint, Point } from '../state/records'
import { webChart_LineArrow } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { type ChannelLine, type ChannelOptions, type Follower, TwoLineChannel } from './shared/twoLineChannel'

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

/** px between a corner and its price. */
const priceGap = 8

const flatFollowers: readonly (readonly Follower[])[] = [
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
/** Whatever moves on one line is mirrored on the other. */
const disjointFollowers: readonly (readonly Follower[])[] = [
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
    const first: ChannelLine = { between: [p1, p2], style: drawing }
    return [first, ...this.extraHandles(drawing).map((p4): ChannelLine => ({ between: [p4, p3], style: drawing }))]
  }

  protected cornerOf([p1, p2, p3]: readonly Point[], { type }: Drawing<SlopedOptions>): Point {
    return { x: p1.x, y: type === T.DISJOINT_CHANNEL ? p3.y + p2.y - p1.y : p3.y }
  }

  protected extraHandles(drawing: Drawing<SlopedOptions>): Point[] {
    return drawing.points.length > 2 ? [this.cornerOf(drawing.points, drawing)] : []
  }

  protected followersOf = ({ type }: Drawing<SlopedOptions>) =>
    type === T.DISJOINT_CHANNEL ? disjointFollowers : flatFollowers
  protected isFilled = ({ showBg }: Drawing<SlopedOptions>) => showBg

  protected override render(ctx: Context, drawing: Drawing<SlopedOptions>, panel: _PanelParam): void {
    super.render(ctx, drawing, panel)
    for (const { between } of this.linesOf(drawing)) drawArrows(ctx, drawing, between)
    const [corner] = this.extraHandles(drawing)
    if (drawing.priceSelect) drawPrices(ctx, drawing, panel, corner)
    this.drawTools_create_channel_point(drawing.points)
    if (corner && drawing.points[0].ing) _draw_single_inflection_point(ctx, drawing, corner.x, corner.y)
  }
}

/** On the points themselves, also where the lines go on. */
function drawArrows(ctx: Context, drawing: Drawing<SlopedOptions>, [from, to]: ChannelLine['between']): void {
  if (drawing.lineLeftArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawing, to, from)
  if (drawing.lineRightArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawing, from, to)
}

/** The price of each corner, on the side away from the channel. */
function drawPrices(
  ctx: Context,
  { points: [p1, p2, p3], ...options }: Drawing<SlopedOptions>,
  panel: _PanelParam,
  corner: Point | undefined,
): void {
  const { priceColor, priceFontSize, priceFontWeight, priceFontItalic } = options
  const font = `${priceFontItalic ? 'italic ' : ''}${priceFontWeight ? 'bold ' : ''}${priceFontSize}px Arial`
  setContext(ctx, { font, fillStyle: priceColor, textAlign: 'center', textBaseline: 'middle' })
  const priceOf = ({ yPrice }: DrawPoint): string => Number(yPrice).toFixed(panel.y_axis.precision)
  const distance = textWidth(ctx, priceOf(p1)) / 2 + priceGap
  const outwards = p1.x < p2.x ? -distance : distance
  ctx.fillText(priceOf(p1), p1.x + outwards, p1.y)
  ctx.fillText(priceOf(p2), p2.x - outwards, p2.y)
  if (!corner) return
  ctx.fillText(priceOf(p3), p3.x - outwards, p3.y)
  ctx.fillText(getValueByY(corner.y, panel), corner.x + outwards, corner.y)
}

/** Its drawings tell by their type that they are disjoint. */
export class DrawTools_disjoint_chanel extends DrawTools_flat_top_bottom {}

export const drawTools_flat_top_bottom = new DrawTools_flat_top_bottom()
export const drawTools_disjoint_chanel = new DrawTools_disjoint_chanel()
drawToolModules.register([T.FLAT_TOP_BOTTOM], drawTools_flat_top_bottom)
drawToolModules.register([T.DISJOINT_CHANNEL], drawTools_disjoint_chanel)
