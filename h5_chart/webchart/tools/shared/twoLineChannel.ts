/**
 * The base of the channels between two lines over the same bars. The first runs from point 1 to point 2. The third point
 * gives the height of the second line's end, which always stands above or below point 2.
 */
import type { Bounds } from '../../objects/kinds'
import { changeOnePoint, editGraph } from '../../paint/dragStep'
import { endOfRay, isPointInPolygon, plotArea, sideEndOfRay } from '../../paint/geometry'
import { type HitSegment, isMouseIn, isTaken, recordHits } from '../../paint/hit'
import type { _PanelParam, Drawing, Point } from '../../state/records'
import { boundsAround, boundsOfRays } from './bounds'
import { Chart_DrawTools_common_channel } from './classTool'
import type { LineStyle } from './levels'
import { fillBetween, strokeSegments } from './strokes'

type Context = CanvasRenderingContext2D

export interface ChannelOptions {
  fillColor: string
  /** Beyond point 1 and beyond point 2, whichever of them lies on the left. */
  extendLeft: boolean
  extendRight: boolean
}

export interface ChannelLine {
  readonly between: HitSegment
  readonly style: LineStyle
}

/**
 * What a handle takes along: a point, and its share of the finger's way across and down. The magnet may attract the first that
 * moves up or down; the others go as far as that one has gone, or the channel would lose its form.
 */
export type Follower = readonly [point: number, across: 0 | 1, down: -1 | 0 | 1]

/** px for handles, arrows and prices. */
const room = 300

export abstract class TwoLineChannel<Options extends ChannelOptions> extends Chart_DrawTools_common_channel<Options> {
  /** Above or below point 1, where the second line begins. */
  protected abstract cornerOf(points: readonly Point[], drawing: Drawing<Options>): Point
  /** The two lines that bound the channel, then those within. Only the first while there is no third point. */
  protected abstract linesOf(drawing: Drawing<Options>): ChannelLine[]
  /** Handles that follow from the points; they come after them. */
  protected abstract extraHandles(drawing: Drawing<Options>): Point[]
  /** By handle. */
  protected abstract followersOf(drawing: Drawing<Options>): readonly (readonly Follower[])[]
  protected abstract isFilled(drawing: Drawing<Options>): boolean

  protected render(ctx: Context, drawing: Drawing<Options>, panel: _PanelParam): void {
    const [, p2, p3] = drawing.points
    if (p3) p3.x = p2.x
    const plot = plotArea(panel)
    const segments = this.linesOf(drawing).map(({ between, style }) => {
      const segment = extend(between, drawing, (start, through) => endOfRay(start, through, plot))
      strokeSegments(ctx, style, [segment])
      return segment
    })
    recordHits(drawing, segments)
    if (p3 && this.isFilled(drawing)) fillBetween(ctx, drawing.fillColor, this.bandOf(drawing, panel))
  }

  bounds(drawing: Drawing<Options>, places: readonly Point[], width: number): Bounds | undefined {
    const [p1, p2, p3] = places
    if (!p3) return undefined
    const end = { x: p2.x, y: p3.y }
    const corner = this.cornerOf(places, drawing)
    const box = boundsAround([p1, p2, end, corner], room, room)
    if (!drawing.extendLeft && !drawing.extendRight) return box
    const lines = [[p1, p2] as const, [corner, end] as const]
    return boundsOfRays([...lines, ...lines.map(([from, to]) => [to, from] as const)], box, width)
  }

  private bandOf(drawing: Drawing<Options>, panel: _PanelParam): Point[] {
    const plot = plotArea(panel)
    const [first, second] = this.linesOf(drawing).map(({ between }) =>
      extend(between, drawing, (start, through) => sideEndOfRay(start, through, plot)),
    )
    return [first[0], first[1], second[1], second[0]]
  }

  override drawInEditMode(
    ctx: Context,
    drawing: Drawing<Options>,
    panel: _PanelParam,
    xOffset: number,
    yOffset: number,
  ): void {
    const { edit_status, points } = drawing
    if (typeof edit_status === 'number') {
      let hasLeader = false
      let way = yOffset
      for (const [index, across, down] of this.followersOf(drawing)[edit_status]) {
        const point = points[index]
        const { y } = point
        const leads: boolean = !hasLeader && down !== 0
        changeOnePoint(point, panel, xOffset * across, way * down, leads ? 'change' : 'move')
        if (leads) way = (point.y - y) * down
        hasLeader ||= leads
      }
      this.draw(ctx, drawing, panel)
    } else {
      editGraph(ctx, drawing, panel, xOffset, yOffset, () => this.draw(ctx, drawing, panel))
    }
  }

  isMouseIn(x: number, y: number, drawing: Drawing<Options>): boolean {
    const handles = [...drawing.points, ...this.extraHandles(drawing)]
    return isTaken(x, y, drawing, handles, () => isMouseIn(x, y, drawing))
  }

  /** The eraser takes the channel by its band, too. */
  isEraserIn(x: number, y: number, drawing: Drawing<Options>, panel: _PanelParam): boolean {
    if (this.isMouseIn(x, y, drawing)) return true
    return this.isFilled(drawing) && isPointInPolygon(x, y, this.bandOf(drawing, panel)) === 1
  }
}

function extend(
  [from, to]: HitSegment,
  { extendLeft, extendRight }: ChannelOptions,
  endOf: (start: Point, through: Point) => Point,
): HitSegment {
  return [extendLeft ? endOf(to, from) : from, extendRight ? endOf(from, to) : to]
}
