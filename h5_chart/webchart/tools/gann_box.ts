/** The Gann box: a rectangle between two points, with lines at levels of price and of time. */
import { type Bounds, drawToolModules } from '../objects/kinds'
import { type HitSegment, isMouseOnRect } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfGrid, maxVisibleLevel } from './shared/bounds'
import { Chart_DrawTools_common_channel, uniqueByNumber } from './shared/classTool'
import { type HitLine, hitTestLines, recordHitLines } from './shared/hitLines'
import { type Level, type LineStyle, visibleLevels } from './shared/levels'
import { fillBand, opacityFraction, strokeSegments } from './shared/strokes'

export interface StepLevel extends LineStyle {
  select: boolean
  val: number | string
}

/**
 * How the labels are placed at each side of the box: `end` is the end of a level's line (0 or 1), `dx` and `dy` are the
 * direction from there to the label.
 */
const sides = {
  left: { end: 0, dx: -1, dy: 0, textAlign: 'right', textBaseline: 'middle' },
  right: { end: 1, dx: 1, dy: 0, textAlign: 'left', textBaseline: 'middle' },
  top: { end: 0, dx: 0, dy: -1, textAlign: 'center', textBaseline: 'bottom' },
  bottom: { end: 1, dx: 0, dy: 1, textAlign: 'center', textBaseline: 'top' },
} as const
type Side = keyof typeof sides

interface BoxOptions {
  priceSteps: StepLevel[]
  timeSteps: StepLevel[]
  showBg: boolean
  opacity: number
  /** The sides of the box that have labels. */
  labels: Record<Side, { select: boolean }>
}

/**
 * Returns the visible levels in ascending order, without duplicates and negative values. A level
 * above 1 is beyond point 2.
 */
export function sortedLevels(steps: readonly StepLevel[]): Level<StepLevel>[] {
  const levels = visibleLevels(steps, 'select', 'val').filter(({ value }) => value >= 0)
  return uniqueByNumber(levels, 'value').sort((a, b) => a.value - b.value)
}

/**
 * Returns the line of a price level from the left to the right side of the box, or the line of a time level
 * from the top to the bottom.
 */
export function lineInBox([p1, p2]: readonly Point[], { value }: Level<unknown>, isPriceLevel: boolean): HitSegment {
  const [lineAxis, levelAxis] = isPriceLevel ? (['x', 'y'] as const) : (['y', 'x'] as const)
  const linePosition = p1[levelAxis] + (p2[levelAxis] - p1[levelAxis]) * value
  const pointAt = (edge: number): Point => (isPriceLevel ? { x: edge, y: linePosition } : { x: linePosition, y: edge })
  return [pointAt(Math.min(p1[lineAxis], p2[lineAxis])), pointAt(Math.max(p1[lineAxis], p2[lineAxis]))]
}

export class DrawTools_gann_box extends Chart_DrawTools_common_channel<BoxOptions> {
  bounds({ priceSteps, timeSteps }: Drawing<BoxOptions>, positions: readonly Point[]): Bounds {
    const [maxPriceLevel, maxTimeLevel] = [priceSteps, timeSteps].map((steps) =>
      maxVisibleLevel(steps, 'select', 'val'),
    )
    return boundsOfGrid(positions, maxTimeLevel, maxPriceLevel)
  }

  protected render(ctx: CanvasRenderingContext2D, drawing: Drawing<BoxOptions>): void {
    const { points, priceSteps, timeSteps, showBg, opacity } = drawing
    if (points.length < 2) return
    const levelGroups = [priceSteps, timeSteps].map((steps, i) =>
      sortedLevels(steps).map((level) => ({ ...level, line: lineInBox(points, level, i === 0) })),
    )
    if (showBg) {
      for (const levels of levelGroups) {
        levels.slice(1).forEach(({ style, line }, i) => {
          fillBand(ctx, style, opacityFraction(opacity), levels[i].line, line)
        })
      }
    }
    for (const { style, line } of levelGroups.flat()) strokeSegments(ctx, style, [line])
    const [priceLevels, timeLevels] = levelGroups
    this.renderLabels(ctx, drawing, priceLevels, ['left', 'right'])
    this.renderLabels(ctx, drawing, timeLevels, ['top', 'bottom'])
    recordHitLines(
      drawing,
      levelGroups.flat().map(({ style, line }): HitLine => [...line, style.lineWidth]),
    )
    this.drawTools_create_channel_point(points)
  }

  private renderLabels(
    ctx: CanvasRenderingContext2D,
    { labels }: BoxOptions,
    levels: readonly { style: StepLevel; line: HitSegment }[],
    possibleSides: readonly Side[],
  ): void {
    for (const side of possibleSides.filter((key) => labels[key]?.select)) {
      const { end, dx, dy, textAlign, textBaseline } = sides[side]
      for (const { style, line } of levels) {
        const { x, y } = line[end]
        setContext(ctx, {
          font: `${this.fontSize} ${this.fontFamily}`,
          fillStyle: style.lineColor ?? '',
          textAlign,
          textBaseline,
        })
        ctx.fillText(`${style.val}`, x + dx * this.textSideDistance, y + dy * this.textSideDistance)
      }
    }
  }

  isMouseIn(x: number, y: number, drawing: Drawing<BoxOptions>): boolean {
    return this.mouse_isIn_point(x, y, drawing) || hitTestLines(x, y, drawing)
  }

  /** Hit test of the eraser, which hits the whole rectangle between the points, but no lines outside the rectangle. */
  isEraserIn(x: number, y: number, { points: [p1, p2] }: Drawing<BoxOptions>): boolean {
    const [left, top] = [Math.min(p1.x, p2.x), Math.min(p1.y, p2.y)]
    return isMouseOnRect(x, y, left, top, Math.abs(p2.x - p1.x), Math.abs(p2.y - p1.y))
  }
}

export const drawTools_gann_box = new DrawTools_gann_box()
drawToolModules.register([webChart_ToolType.GANN_BOX], drawTools_gann_box)
