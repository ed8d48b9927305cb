/** The equidistant channel: two parallel lines, and a third one in the middle between them. */
import { drawToolModules } from '../objects/kinds'
import { middleOf } from '../paint/geometry'
import { _draw_single_inflection_point } from '../paint/primitives'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import type { LineStyle } from './shared/levels'
import { type ChannelLine, type ChannelOptions, type PointMove, TwoLineChannel } from './shared/twoLineChannel'

interface EquidistantOptions extends ChannelOptions {
  channel: LineStyle
  mid: LineStyle
}

const startMoves: readonly PointMove[] = [[0, 1, 1]]
const firstEndMove: PointMove = [1, 1, 1]
const secondEndMove: PointMove = [2, 1, 1]
const firstLineMoves: readonly PointMove[] = [
  [0, 0, 1],
  [1, 0, 1],
]
/**
 * For each handle, the points that a drag of the handle moves. The handles are the three points, the corner above or
 * below point 1, and the middles of both lines.
 */
const pointMoves = [
  startMoves,
  [firstEndMove, secondEndMove],
  [secondEndMove, firstEndMove],
  startMoves,
  firstLineMoves,
  [[2, 0, 1]] as const,
]

export class DrawTools_equidistant_channel extends TwoLineChannel<EquidistantOptions> {
  protected secondLineStart([p1, p2, p3]: readonly Point[]): Point {
    return { x: p1.x, y: p1.y + p3.y - p2.y }
  }

  protected linesOf({ points, channel: channelStyle, mid: middleStyle }: Drawing<EquidistantOptions>): ChannelLine[] {
    const [p1, p2, p3] = points
    const firstLine: ChannelLine = { segment: [p1, p2], style: channelStyle }
    if (!p3) return [firstLine]
    const p4 = this.secondLineStart(points)
    return [
      firstLine,
      { segment: [p4, p3], style: channelStyle },
      { segment: [middleOf(p1, p4), middleOf(p2, p3)], style: middleStyle },
    ]
  }

  protected extraHandles({ points }: Drawing<EquidistantOptions>): Point[] {
    const [p1, p2, p3] = points
    if (!p3) return []
    const p4 = this.secondLineStart(points)
    return [p4, middleOf(p1, p2), middleOf(p3, p4)]
  }

  protected pointMovesOf = () => pointMoves
  protected isFilled = () => true

  protected override render(
    ctx: CanvasRenderingContext2D,
    drawing: Drawing<EquidistantOptions>,
    panel: _PanelParam,
  ): void {
    super.render(ctx, drawing, panel)
    this.drawTools_create_channel_point(drawing.points)
    if (!drawing.points[0].ing) return
    const [p4, ...middles] = this.extraHandles(drawing)
    if (p4) _draw_single_inflection_point(ctx, drawing, p4.x, p4.y)
    for (const { x, y } of middles) _draw_single_inflection_point(ctx, drawing, x, y, true)
  }
}

export const drawTools_equidistant_channel = new DrawTools_equidistant_channel()
drawToolModules.register([webChart_ToolType.EQUIDISTANT_CHANNEL], drawTools_equidistant_channel)
