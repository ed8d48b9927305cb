/**
 * The base class of channels between two lines over the same bars. The first line runs from point 1 to point 2. The
 * second line ends above or below point 2, at the height of point 3.
 */
import type { Bounds } from '../../objects/kinds'
import { changeOnePoint, editGraph } from '../../paint/dragStep'
import { endOfRay, isPointInPolygon, plotArea, sideEndOfRay } from '../../paint/geometry'
import { type HitSegment, hitTestObject, isMouseIn, setHitShapes } from '../../paint/hit'
import type { _PanelParam, Drawing, Point } from '../../state/records'
import { boundsAround, boundsOfRays } from './bounds'
import { Chart_DrawTools_common_channel } from './classTool'
import type { LineStyle } from './levels'
import { fillBetween, strokeSegments } from './strokes'

type Context = CanvasRenderingContext2D

export interface ChannelOptions {
  fillColor: string
  /**
   * Whether the lines continue beyond point 1 (`extendLeft`) and beyond point 2 (`extendRight`). Point 1
   * isn't always on the left.
   */
  extendLeft: boolean
  extendRight: boolean
}

export interface ChannelLine {
  readonly segment: HitSegment
  readonly style: LineStyle
}

/**
 * How the drag of a handle moves a point: the index of the point, and factors for the horizontal and the vertical
 * offset of the drag.
 *
 * The magnet can snap the first point that moves vertically. All other points move as far as this one, so that the
 * channel keeps its shape.
 */
export type PointMove = readonly [pointIndex: number, factorX: 0 | 1, factorY: -1 | 0 | 1]

/** Space in px around the channel for handles, arrows and prices. */
const margin = 300

export abstract class TwoLineChannel<Options extends ChannelOptions> extends Chart_DrawTools_common_channel<Options> {
  /** Returns the start of the second line, above or below point 1. */
  protected abstract secondLineStart(points: readonly Point[], drawing: Drawing<Options>): Point
  /**
   * Returns the two lines that limit the channel, and then the lines between them. While there is no third point,
   * returns only the first line.
   */
  protected abstract linesOf(drawing: Drawing<Options>): ChannelLine[]
  /**
   * Returns the positions of the additional handles, which aren't at a point of the drawing. Their indices
   * continue those of the points.
   */
  protected abstract extraHandles(drawing: Drawing<Options>): Point[]
  /** Returns for each handle which points a drag of this handle moves, and in which directions. */
  protected abstract pointMovesOf(drawing: Drawing<Options>): readonly (readonly PointMove[])[]
  protected abstract isFilled(drawing: Drawing<Options>): boolean

  protected render(ctx: Context, drawing: Drawing<Options>, panel: _PanelParam): void {
    const [, p2, p3] = drawing.points
    if (p3) p3.x = p2.x
    const plot = plotArea(panel)
    const segments = this.linesOf(drawing).map(({ segment, style }) => {
      const visibleSegment = extendSegment(segment, drawing, (start, through) => endOfRay(start, through, plot))
      strokeSegments(ctx, style, [visibleSegment])
      return visibleSegment
    })
    setHitShapes(drawing, segments)
    if (p3 && this.isFilled(drawing)) fillBetween(ctx, drawing.fillColor, this.filledAreaOf(drawing, panel))
  }

  bounds(drawing: Drawing<Options>, positions: readonly Point[], panelWidth: number): Bounds | undefined {
    const [p1, p2, p3] = positions
    if (!p3) return undefined
    const secondEnd = { x: p2.x, y: p3.y }
    const secondStart = this.secondLineStart(positions, drawing)
    const channelBounds = boundsAround([p1, p2, secondEnd, secondStart], margin, margin)
    if (!drawing.extendLeft && !drawing.extendRight) return channelBounds
    const lines = [[p1, p2] as const, [secondStart, secondEnd] as const]
    return boundsOfRays([...lines, ...lines.map(([from, to]) => [to, from] as const)], channelBounds, panelWidth)
  }

  private filledAreaOf(drawing: Drawing<Options>, panel: _PanelParam): Point[] {
    const plot = plotArea(panel)
    const [firstLine, secondLine] = this.linesOf(drawing).map(({ segment }) =>
      extendSegment(segment, drawing, (start, through) => sideEndOfRay(start, through, plot)),
    )
    return [firstLine[0], firstLine[1], secondLine[1], secondLine[0]]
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
      let hasSnapped = false
      let verticalOffset = yOffset
      for (const [index, factorX, factorY] of this.pointMovesOf(drawing)[edit_status]) {
        const point = points[index]
        const { y: previousY } = point
        const maySnap: boolean = !hasSnapped && factorY !== 0
        changeOnePoint(point, panel, xOffset * factorX, verticalOffset * factorY, maySnap ? 'change' : 'move')
        if (maySnap) verticalOffset = (point.y - previousY) * factorY
        hasSnapped ||= maySnap
      }
      this.draw(ctx, drawing, panel)
    } else {
      editGraph(ctx, drawing, panel, xOffset, yOffset, () => this.draw(ctx, drawing, panel))
    }
  }

  isMouseIn(x: number, y: number, drawing: Drawing<Options>): boolean {
    const handles = [...drawing.points, ...this.extraHandles(drawing)]
    return hitTestObject(x, y, drawing, handles, () => isMouseIn(x, y, drawing))
  }

  /** Hit test of the eraser, which also hits the filled area between the lines. */
  isEraserIn(x: number, y: number, drawing: Drawing<Options>, panel: _PanelParam): boolean {
    if (this.isMouseIn(x, y, drawing)) return true
    return this.isFilled(drawing) && isPointInPolygon(x, y, this.filledAreaOf(drawing, panel)) === 1
  }
}

function extendSegment(
  [from, to]: HitSegment,
  { extendLeft, extendRight }: ChannelOptions,
  findEnd: (start: Point, through: Point) => Point,
): HitSegment {
  return [extendLeft ? findEnd(to, from) : from, extendRight ? findEnd(from, to) : to]
}
