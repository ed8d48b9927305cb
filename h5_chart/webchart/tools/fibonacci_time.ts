/**
 * The Fibonacci time zones: vertical lines at multiples of the time between two points. The trend-based time zones are
 * the same, but measured from point 3.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, plotArea } from '../paint/geometry'
import { type HitSegment, type HitShape, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { Point } from '../state/records'
import { textPosition } from '../vocabulary/drawToolOptions'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import {
  areaOfLevels,
  boundsOfLevels,
  type FibonacciOptions,
  isEraserOnLevels,
  paintBands,
  paintTrendLine,
  type TrendLineOptions,
  visibleLevelsOf,
  writeLabel,
} from './shared/fibonacci'
import { strokeSegments } from './shared/strokes'

interface FibonacciTimeOptions extends FibonacciOptions, TrendLineOptions {
  /** The vertical position of the labels: at the top, in the middle or at the bottom. */
  textPosition: number
  /** The side of the lines on which the labels are: left or right. A label in the middle interrupts its line. */
  textAlign: number
}

/** Space in px between a label and its line or the top of the plot. */
const labelGap = 4

/** Returns a vertical line for each ratio. Each line runs from top to bottom. */
export function fibonacciTimeLines(
  [p1, p2, p3 = p1]: readonly Point[],
  ratios: readonly number[],
  { top, bottom }: Area,
): HitSegment[] {
  return ratios.map((ratio) => {
    const x = p3.x + ratio * (p2.x - p1.x)
    return [
      { x, y: top },
      { x, y: bottom },
    ]
  })
}

function labelCentreY(position: number, fontSize: number, { top, bottom }: Area): number {
  if (position === textPosition.MIDDLE) return (top + bottom) / 2
  return position === textPosition.BOTTOM ? bottom - fontSize / 2 : top + labelGap + fontSize / 2
}

const createFibonacciTimeTool = (pointCount: 2 | 3): DrawTool<FibonacciTimeOptions> => ({
  bounds: boundsOfLevels((maxLevel, width) => [maxLevel * width, Number.POSITIVE_INFINITY]),
  draw(ctx, drawing, panel) {
    const { points, textAlign, fontSize = 12 } = drawing
    const hitShapes: HitShape[] = paintTrendLine(ctx, drawing)
    const levels = points.length === pointCount ? visibleLevelsOf(drawing) : []
    const plot = plotArea(panel)
    const ratios = levels.map(({ value }) => value)
    const lines = fibonacciTimeLines(points, ratios, plot)
    const styles = levels.map(({ style }) => style)
    paintBands(ctx, drawing, lines, styles.slice(1))

    const y = labelCentreY(drawing.textPosition, fontSize, plot)
    const isLabelOnLine = textAlign === textPosition.MIDDLE
    const isLabelLeft = textAlign === textPosition.LEFT
    lines.forEach((line, i) => {
      const [{ x }] = line
      const align = isLabelOnLine ? 'center' : isLabelLeft ? 'right' : 'left'
      const offset = { left: labelGap, center: 0, right: -labelGap }[align]
      const label = writeLabel(ctx, drawing, styles[i], `${styles[i].ratio}`, { x: x + offset, y }, align)
      strokeSegments(
        ctx,
        styles[i],
        isLabelOnLine ? partsOutsideGap(line, label.y - labelGap, label.y + label.height + labelGap) : [line],
      )
      hitShapes.push(line, label)
    })
    setHitShapes(drawing, hitShapes)
    drawing.assistEraser = areaOfLevels(levels, lines)
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: isEraserOnLevels,
})

/** Returns the parts of a vertical line above and below a gap. */
function partsOutsideGap([start, end]: HitSegment, gapTop: number, gapBottom: number): HitSegment[] {
  const parts: HitSegment[] = [
    [start, { x: start.x, y: gapTop }],
    [{ x: end.x, y: gapBottom }, end],
  ]
  return parts.filter(([from, to]) => from.y < to.y)
}

export const fibonacci_time = createFibonacciTimeTool(2)
export const fibonacci_trend_time = createFibonacciTimeTool(3)
drawToolModules.register([T.FIBONACCI_TIME_CYCLE], fibonacci_time)
drawToolModules.register([T.FIBONACCI_TREND_TIME], fibonacci_trend_time)
