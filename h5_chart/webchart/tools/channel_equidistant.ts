/** The equidistant channel: two parallel lines, and a third one in the middle between them. */
import { drawToolModules } from '../objects/kinds'
import { middleOf } from '../paint/geometry'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import type { Handle } from './shared/handles'
import type { LineStyle, StyledLine } from './shared/levels'
import { type ChannelOptions, type HandleMoves, TwoLineChannel } from './shared/twoLineChannel'

interface EquidistantOptions extends ChannelOptions {
  channel: LineStyle
  mid: LineStyle
}

/** For each handle, the points that a drag of the handle moves. With `xFactor: 0`, a point only moves vertically. */
const movesByHandle: readonly HandleMoves[] = [
  // Points 1, 2 and 3.
  { first: { pointIndex: 0, xFactor: 1, yFactor: 1 } },
  { first: { pointIndex: 1, xFactor: 1, yFactor: 1 }, second: { pointIndex: 2, xFactor: 1, yFactor: 1 } },
  { first: { pointIndex: 2, xFactor: 1, yFactor: 1 }, second: { pointIndex: 1, xFactor: 1, yFactor: 1 } },
  // The corner above or below point 1, and the middles of both lines.
  { first: { pointIndex: 0, xFactor: 1, yFactor: 1 } },
  { first: { pointIndex: 0, xFactor: 0, yFactor: 1 }, second: { pointIndex: 1, xFactor: 0, yFactor: 1 } },
  { first: { pointIndex: 2, xFactor: 0, yFactor: 1 } },
]

export class DrawTools_equidistant_channel extends TwoLineChannel<EquidistantOptions> {
  protected secondLineStart([p1, p2, p3]: readonly Point[]): Point {
    // Point 3 is above or below point 2. The start has the same distance from point 1.
    return { x: p1.x, y: p1.y + p3.y - p2.y }
  }

  protected linesOf({ points, channel: channelStyle, mid: middleStyle }: Drawing<EquidistantOptions>): StyledLine[] {
    const [p1, p2, p3] = points
    const firstLine: StyledLine = { line: [p1, p2], style: channelStyle }
    if (!p3) return [firstLine]

    const p4 = this.secondLineStart(points)
    const secondLine: StyledLine = { line: [p4, p3], style: channelStyle }
    const middleLine: StyledLine = { line: [middleOf(p1, p4), middleOf(p2, p3)], style: middleStyle }
    return [firstLine, secondLine, middleLine]
  }

  protected extraHandles({ points }: Drawing<EquidistantOptions>): Handle[] {
    const [p1, p2, p3] = points
    if (!p3) return []
    const p4 = this.secondLineStart(points)
    return [p4, { ...middleOf(p1, p2), isSquare: true }, { ...middleOf(p3, p4), isSquare: true }]
  }

  protected movesByHandle = () => movesByHandle
  protected isFilled = () => true
}

export const drawTools_equidistant_channel = new DrawTools_equidistant_channel()
drawToolModules.register([webChart_ToolType.EQUIDISTANT_CHANNEL], drawTools_equidistant_channel)
