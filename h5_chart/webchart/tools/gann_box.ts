/** The Gann box: a rectangle between two points, with lines at levels of price and of time. */
import { type Bounds, drawToolModules } from '../objects/kinds'
import { isInBox } from '../paint/geometry'
import type { HitSegment } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfGrid, maxVisibleLevel } from './shared/bounds'
import { uniqueByNumber } from './shared/classTool'
import { LineTool, recordHitLines } from './shared/hitLines'
import { type Level, type LineLevel, type StepLevel, visibleLevels } from './shared/levels'
import { fillBand, horizontalLine, neighbours, opacityFraction, strokeSegments, verticalLine } from './shared/strokes'

type Context = CanvasRenderingContext2D

/**
 * How the labels are placed at each side of the box: at the start or the end of a level's line, and in which direction
 * from there (`dx`, `dy`).
 */
const sides = {
  left: { isAtLineStart: true, dx: -1, dy: 0, textAlign: 'right', textBaseline: 'middle' },
  right: { isAtLineStart: false, dx: 1, dy: 0, textAlign: 'left', textBaseline: 'middle' },
  top: { isAtLineStart: true, dx: 0, dy: -1, textAlign: 'center', textBaseline: 'bottom' },
  bottom: { isAtLineStart: false, dx: 0, dy: 1, textAlign: 'center', textBaseline: 'top' },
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
export function sortedLevels(steps: readonly StepLevel[]): Level[] {
  const levels = visibleLevels(steps, 'select', 'val').filter(({ ratio }) => ratio >= 0)
  return uniqueByNumber(levels, 'ratio').sort((a, b) => a.ratio - b.ratio)
}

/** Returns the line of a price level, from the left to the right side of the box. */
export function priceLine([p1, p2]: readonly Point[], ratio: number): HitSegment {
  const y = p1.y + (p2.y - p1.y) * ratio
  return horizontalLine(y, Math.min(p1.x, p2.x), Math.max(p1.x, p2.x))
}

/** Returns the line of a time level, from the top to the bottom of the box. */
export function timeLine([p1, p2]: readonly Point[], ratio: number): HitSegment {
  const x = p1.x + (p2.x - p1.x) * ratio
  return verticalLine(x, Math.min(p1.y, p2.y), Math.max(p1.y, p2.y))
}

export class DrawTools_gann_box extends LineTool<BoxOptions> {
  bounds({ priceSteps, timeSteps }: Drawing<BoxOptions>, positions: readonly Point[]): Bounds {
    const maxPriceLevel = maxVisibleLevel(priceSteps, 'select', 'val')
    const maxTimeLevel = maxVisibleLevel(timeSteps, 'select', 'val')
    return boundsOfGrid(positions, maxTimeLevel, maxPriceLevel)
  }

  protected render(ctx: Context, drawing: Drawing<BoxOptions>): void {
    const { points, priceSteps, timeSteps, showBg, opacity } = drawing
    if (points.length < 2) return
    const priceLevels = sortedLevels(priceSteps).map((level) => ({ ...level, line: priceLine(points, level.ratio) }))
    const timeLevels = sortedLevels(timeSteps).map((level) => ({ ...level, line: timeLine(points, level.ratio) }))
    const levels = [...priceLevels, ...timeLevels]

    if (showBg) {
      for (const [level, nextLevel] of [...neighbours(priceLevels), ...neighbours(timeLevels)]) {
        fillBand(ctx, nextLevel.style, opacityFraction(opacity), level.line, nextLevel.line)
      }
    }
    for (const { style, line } of levels) strokeSegments(ctx, style, [line])
    this.renderLabels(ctx, drawing, priceLevels, ['left', 'right'])
    this.renderLabels(ctx, drawing, timeLevels, ['top', 'bottom'])

    recordHitLines(drawing, levels)
    this.drawTools_create_channel_point(points)
  }

  /** Writes the labels of some levels at those of the possible sides that have labels. */
  private renderLabels(ctx: Context, { labels }: BoxOptions, levels: LineLevel[], possibleSides: Side[]): void {
    const font = `${this.fontSize} ${this.fontFamily}`
    for (const side of possibleSides.filter((key) => labels[key]?.select)) {
      const { isAtLineStart, dx, dy, textAlign, textBaseline } = sides[side]
      for (const { text, style, line } of levels) {
        const [start, end] = line
        const { x, y } = isAtLineStart ? start : end
        setContext(ctx, { font, fillStyle: style.lineColor ?? '', textAlign, textBaseline })
        ctx.fillText(text, x + dx * this.textSideDistance, y + dy * this.textSideDistance)
      }
    }
  }

  /** Hit test of the eraser, which hits the whole rectangle between the points, but no lines outside the rectangle. */
  isEraserIn(x: number, y: number, { points: [p1, p2] }: Drawing<BoxOptions>): boolean {
    return isInBox({ x, y }, p1, p2)
  }
}

export const drawTools_gann_box = new DrawTools_gann_box()
drawToolModules.register([webChart_ToolType.GANN_BOX], drawTools_gann_box)
