/** The equidistant channel: two parallel lines with a third in their middle. */
import { drawToolModules } from '../objects/kinds'
import { middleOf } from '../paint/geometry'
import { _draw_single_inflection_point } from '../paint/primitives'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import type { LineStyle } from './shared/levels'
import { type ChannelLine, type ChannelOptions, type Follower, TwoLineChannel } from './shared/twoLineChannel'

interface EquidistantOptions extends ChannelOptions {
  channel: LineStyle
  mid: LineStyle
}

const start: readonly Follower[] = [[0, 1, 1]]
const firstEnd: Follower = [1, 1, 1]
const secondEnd: Follower = [2, 1, 1]
const firstLine: readonly Follower[] = [
  [0, 0, 1],
  [1, 0, 1],
]
/** After the points come the corner above or below point 1, and the middles of both lines. */
const followers = [start, [firstEnd, secondEnd], [secondEnd, firstEnd], start, firstLine, [[2, 0, 1]] as const]

export class DrawTools_equidistant_channel extends TwoLineChannel<EquidistantOptions> {
  protected cornerOf([p1, p2, p3]: readonly Point[]): Point {
    return { x: p1.x, y: p1.y + p3.y - p2.y }
  }

  protected linesOf({ points, channel, mid }: Drawing<EquidistantOptions>): ChannelLine[] {
    const [p1, p2, p3] = points
    const first: ChannelLine = { between: [p1, p2], style: channel }
    if (!p3) return [first]
    const p4 = this.cornerOf(points)
    return [first, { between: [p4, p3], style: channel }, { between: [middleOf(p1, p4), middleOf(p2, p3)], style: mid }]
  }

  protected extraHandles({ points }: Drawing<EquidistantOptions>): Point[] {
    const [p1, p2, p3] = points
    if (!p3) return []
    const p4 = this.cornerOf(points)
    return [p4, middleOf(p1, p2), middleOf(p3, p4)]
  }

  protected followersOf = () => followers
  protected isFilled = () => true

  protected override render(
    ctx: CanvasRenderingContext2D,
    drawing: Drawing<EquidistantOptions>,
    panel: _PanelParam,
  ): void {
    super.render(ctx, drawing, panel)
    this.drawTools_create_channel_point(drawing.points)
    if (!drawing.points[0].ing) return
    const [corner, ...middles] = this.extraHandles(drawing)
    if (corner) _draw_single_inflection_point(ctx, drawing, corner.x, corner.y)
    for (const { x, y } of middles) _draw_single_inflection_point(ctx, drawing, x, y, true)
  }
}

export const drawTools_equidistant_channel = new DrawTools_equidistant_channel()
drawToolModules.register([webChart_ToolType.EQUIDISTANT_CHANNEL], drawTools_equidistant_channel)
