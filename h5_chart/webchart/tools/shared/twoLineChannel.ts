/**
 * The base class of channels between two lines over the same bars. The first line runs from point 1 to point 2. The
 * second line ends above or below point 2, at the height of point 3.
 */
import type { Bounds } from '../../objects/kinds'
import { changeOnePoint } from '../../paint/dragStep'
import { endOfRay, isPointInPolygon, plotArea, sideEndOfRay } from '../../paint/geometry'
import { type HitSegment, hitTestObject, isMouseIn, setHitShapes } from '../../paint/hit'
import type { _PanelParam, Drawing, Point } from '../../state/records'
import { boundsAround, boundsOfRays } from './bounds'
import { Chart_DrawTools_common_channel } from './classTool'
import { type Handle, paintHandles } from './handles'
import type { StyledLine } from './levels'
import { extendSegment, fillBetween, strokeSegments } from './strokes'

export interface ChannelOptions {
  fillColor: string
  /**
   * Whether the lines continue beyond point 1 (`extendLeft`) and beyond point 2 (`extendRight`). Point 1
   * isn't always on the left.
   */
  extendLeft: boolean
  extendRight: boolean
}

/** How the drag of a handle moves a point: the factors for the horizontal and the vertical offset of the drag. */
interface PointMove {
  readonly pointIndex: number
  readonly xFactor: 0 | 1
  readonly yFactor: -1 | 0 | 1
}

/** The points that the drag of a handle moves. The magnet can snap the first one to a price. */
export interface HandleMoves {
  readonly first: PointMove
  /** Moves vertically as far as the first point, so that the channel keeps its shape. */
  readonly second?: PointMove
}

/** Space in px around the channel for handles, arrows and prices. */
const margin = 300

export abstract class TwoLineChannel<Options extends ChannelOptions> extends Chart_DrawTools_common_channel<Options> {
  /** Returns the start of the second line, above or below point 1. */
  protected abstract secondLineStart(points: readonly Point[], drawing: Drawing<Options>): Point
  /**
   * Returns the two lines that limit the channel, and then the lines between them. While there is no third point,
   * returns only the first line.
   */
  protected abstract linesOf(drawing: Drawing<Options>): StyledLine[]
  /**
   * Returns the additional handles, which aren't at a point of the drawing. Their indices continue those of the points.
   */
  protected abstract extraHandles(drawing: Drawing<Options>): Handle[]
  /** Returns for each handle which points a drag of this handle moves, and in which directions. */
  protected abstract movesByHandle(drawing: Drawing<Options>): readonly HandleMoves[]
  protected abstract isFilled(drawing: Drawing<Options>): boolean
  /** Paints the parts between the channel and its handles, such as labels. */
  protected paintDetails?(ctx: CanvasRenderingContext2D, drawing: Drawing<Options>, panel: _PanelParam): void

  protected render(ctx: CanvasRenderingContext2D, drawing: Drawing<Options>, panel: _PanelParam): void {
    const [, p2, p3] = drawing.points
    // Point 3 only sets a height. Its handle is always above or below point 2.
    if (p3) p3.x = p2.x

    const plot = plotArea(panel)
    const visibleSegments: HitSegment[] = []
    for (const { line, style } of this.linesOf(drawing)) {
      const visibleSegment = extendSegment(line, drawing, plot, endOfRay)
      strokeSegments(ctx, style, [visibleSegment])
      visibleSegments.push(visibleSegment)
    }
    setHitShapes(drawing, visibleSegments)
    if (p3 && this.isFilled(drawing)) fillBetween(ctx, drawing.fillColor, this.filledAreaOf(drawing, panel))

    this.paintDetails?.(ctx, drawing, panel)
    // The handles are on top of everything else: first those of the points, then the additional ones.
    this.drawTools_create_channel_point(drawing.points)
    paintHandles(ctx, drawing, this.extraHandles(drawing))
  }

  bounds(drawing: Drawing<Options>, positions: readonly Point[], panelWidth: number): Bounds | undefined {
    const [p1, p2, p3] = positions
    if (!p3) return undefined
    const firstLine: HitSegment = [p1, p2]
    // Point 3 only sets a height, above or below point 2.
    const secondLineEnd = { x: p2.x, y: p3.y }
    const secondLine: HitSegment = [this.secondLineStart(positions, drawing), secondLineEnd]
    const channelBounds = boundsAround([...firstLine, ...secondLine], margin, margin)
    if (!drawing.extendLeft && !drawing.extendRight) return channelBounds

    // Contains rays in both directions, even if only one side is extended. Larger bounds do no harm.
    const rays = [firstLine, secondLine, reversed(firstLine), reversed(secondLine)]
    return boundsOfRays(rays, channelBounds, panelWidth)
  }

  /** Returns the corners of the area between both lines. It reaches the left and right side of the plot if extended. */
  private filledAreaOf(drawing: Drawing<Options>, panel: _PanelParam): Point[] {
    const plot = plotArea(panel)
    const [firstLine, secondLine] = this.linesOf(drawing)
    const firstSide = extendSegment(firstLine.line, drawing, plot, sideEndOfRay)
    const secondSide = extendSegment(secondLine.line, drawing, plot, sideEndOfRay)
    return [...firstSide, ...reversed(secondSide)]
  }

  override drawInEditMode(
    ctx: CanvasRenderingContext2D,
    drawing: Drawing<Options>,
    panel: _PanelParam,
    xOffset: number,
    yOffset: number,
  ): void {
    const { edit_status: draggedHandle, points } = drawing
    // "move": the user drags the whole channel.
    if (typeof draggedHandle !== 'number') {
      super.drawInEditMode(ctx, drawing, panel, xOffset, yOffset)
      return
    }
    // Which points the handle moves. The factor 0 means no move in that direction, and -1 a move in the opposite one.
    const { first, second } = this.movesByHandle(drawing)[draggedHandle]
    const firstPoint = points[first.pointIndex]
    const previousY = firstPoint.y
    // With "change", the magnet can snap the point to a price, so that it moves farther than the finger, or less far.
    changeOnePoint(firstPoint, panel, xOffset * first.xFactor, yOffset * first.yFactor, 'change')
    if (second) {
      // Vertically, the second point follows the first one instead of the finger, so that the channel keeps its shape.
      const yMoved = firstPoint.y - previousY
      changeOnePoint(points[second.pointIndex], panel, xOffset * second.xFactor, yMoved * second.yFactor)
    }
    this.draw(ctx, drawing, panel)
  }

  isMouseIn(x: number, y: number, drawing: Drawing<Options>): boolean {
    const handles = [...drawing.points, ...this.extraHandles(drawing)]
    // The imported `isMouseIn` tests the recorded lines.
    return hitTestObject(x, y, drawing, handles, () => isMouseIn(x, y, drawing))
  }

  /** Hit test of the eraser, which also hits the filled area between the lines. */
  isEraserIn(x: number, y: number, drawing: Drawing<Options>, panel: _PanelParam): boolean {
    if (this.isMouseIn(x, y, drawing)) return true
    return this.isFilled(drawing) && Boolean(isPointInPolygon(x, y, this.filledAreaOf(drawing, panel)))
  }
}

const reversed = ([from, to]: HitSegment): HitSegment => [to, from]
