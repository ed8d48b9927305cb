/** Gann box: the rectangle between two points, divided into levels of price and of time. */
import { type Bounds, drawToolModules } from '../objects/kinds'
import { type HitSegment, isMouseOnRect } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfGrid, farthestLevel } from './shared/bounds'
import { Chart_DrawTools_common_channel, firstByNumber } from './shared/classTool'
import { isOnRecordedLine, type MouseLine, recordLines } from './shared/hitLines'
import { type Level, type LineStyle, shownLevels } from './shared/levels'
import { alphaOf, fillBand, strokeSegments } from './shared/strokes'

export interface StepLevel extends LineStyle {
  select: boolean
  val: number | string
}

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
  /** The sides on which the levels are labelled. */
  labels: Record<Side, { select: boolean }>
}

/** From the lowest to the highest, each once. A level may lie beyond the second point, but not before the first. */
export function levelsInBox(steps: readonly StepLevel[]): Level<StepLevel>[] {
  const levels = shownLevels(steps, 'select', 'val').filter(({ value }) => value >= 0)
  return firstByNumber(levels, 'value').sort((a, b) => a.value - b.value)
}

/** The line of a level from side to side, or from top to bottom. */
export function lineInBox([p1, p2]: readonly Point[], { value }: Level<unknown>, isPrice: boolean): HitSegment {
  const [along, across] = isPrice ? (['x', 'y'] as const) : (['y', 'x'] as const)
  const place = p1[across] + (p2[across] - p1[across]) * value
  const at = (end: number): Point => (isPrice ? { x: end, y: place } : { x: place, y: end })
  return [at(Math.min(p1[along], p2[along])), at(Math.max(p1[along], p2[along]))]
}

export class DrawTools_gann_box extends Chart_DrawTools_common_channel<BoxOptions> {
  bounds({ priceSteps, timeSteps }: Drawing<BoxOptions>, places: readonly Point[]): Bounds {
    const [along, across] = [priceSteps, timeSteps].map((steps) => farthestLevel(steps, 'select', 'val'))
    return boundsOfGrid(places, across, along)
  }

  protected render(ctx: CanvasRenderingContext2D, drawing: Drawing<BoxOptions>): void {
    const { points, priceSteps, timeSteps, showBg, opacity } = drawing
    if (points.length < 2) return
    const families = [priceSteps, timeSteps].map((steps, i) =>
      levelsInBox(steps).map((level) => ({ ...level, line: lineInBox(points, level, i === 0) })),
    )
    if (showBg) {
      for (const levels of families) {
        levels.slice(1).forEach(({ style, line }, i) => {
          fillBand(ctx, style, alphaOf(opacity), levels[i].line, line)
        })
      }
    }
    for (const { style, line } of families.flat()) strokeSegments(ctx, style, [line])
    const [prices, times] = families
    this.renderLabels(ctx, drawing, prices, ['left', 'right'])
    this.renderLabels(ctx, drawing, times, ['top', 'bottom'])
    recordLines(
      drawing,
      families.flat().map(({ style, line }): MouseLine => [...line, style.lineWidth]),
    )
    this.drawTools_create_channel_point(points)
  }

  private renderLabels(
    ctx: CanvasRenderingContext2D,
    { labels }: BoxOptions,
    levels: readonly { style: StepLevel; line: HitSegment }[],
    atSides: readonly Side[],
  ): void {
    for (const side of atSides.filter((each) => labels[each]?.select)) {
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
    return this.mouse_isIn_point(x, y, drawing) || isOnRecordedLine(x, y, drawing)
  }

  /** The eraser takes the box by the space between its points, whatever lies beyond them. */
  isEraserIn(x: number, y: number, { points: [p1, p2] }: Drawing<BoxOptions>): boolean {
    const [left, top] = [Math.min(p1.x, p2.x), Math.min(p1.y, p2.y)]
    return isMouseOnRect(x, y, left, top, Math.abs(p2.x - p1.x), Math.abs(p2.y - p1.y))
  }
}

export const drawTools_gann_box = new DrawTools_gann_box()
drawToolModules.register([webChart_ToolType.GANN_BOX], drawTools_gann_box)
