/**
 * The Fibonacci time zones: vertical lines at multiples of the time between two points. The trend-based time zones are
 * the same, but measured from point 3.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, plotArea } from '../paint/geometry'
import type { HitRect, HitSegment } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { Drawing, Point } from '../state/records'
import { textPosition } from '../vocabulary/drawToolOptions'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import {
  boundsOfLevels,
  type FibonacciOptions,
  isEraserOnLevels,
  paintBands,
  paintTrendLine,
  recordLevels,
  visibleLevelsOf,
  writeLabel,
} from './shared/fibonacci'
import type { LineLevel } from './shared/levels'
import { strokeSegments, verticalLine } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface FibonacciTimeOptions extends FibonacciOptions {
  /** The vertical position of the labels: at the top, in the middle or at the bottom. */
  textPosition: number
  /** The side of the lines on which the labels are: left or right. A label in the middle interrupts its line. */
  textAlign: number
}

/** Space in px between a label and its line or the top of the plot. */
const labelGap = 4

/**
 * Returns the vertical line of a ratio, from top to bottom. The line of ratio 0 runs through point 3 if there is one,
 * otherwise through point 1.
 */
export function fibonacciTimeLine([p1, p2, p3 = p1]: readonly Point[], ratio: number, plot: Area): HitSegment {
  const x = p3.x + ratio * (p2.x - p1.x)
  return verticalLine(x, plot.top, plot.bottom)
}

function labelCentreY(drawing: Drawing<FibonacciTimeOptions>, plot: Area): number {
  const { textPosition: labelPosition, fontSize = 12 } = drawing
  if (labelPosition === textPosition.MIDDLE) return (plot.top + plot.bottom) / 2
  if (labelPosition === textPosition.BOTTOM) return plot.bottom - fontSize / 2
  return plot.top + labelGap + fontSize / 2
}

/** Paints the line and the label of a level. Returns the box of the label. */
function paintLevel(ctx: Context, drawing: Drawing<FibonacciTimeOptions>, level: LineLevel, plot: Area): HitRect {
  const { style, line } = level
  const [{ x }] = line
  const y = labelCentreY(drawing, plot)
  if (drawing.textAlign === textPosition.MIDDLE) {
    const label = writeLabel(ctx, drawing, level, { x, y }, 'center')
    strokeSegments(ctx, style, partsOutsideLabel(line, label))
    return label
  }

  const label =
    drawing.textAlign === textPosition.LEFT
      ? writeLabel(ctx, drawing, level, { x: x - labelGap, y }, 'right')
      : writeLabel(ctx, drawing, level, { x: x + labelGap, y }, 'left')
  strokeSegments(ctx, style, [line])
  return label
}

/** Returns the parts of a vertical line above and below its label. */
function partsOutsideLabel([top, bottom]: HitSegment, label: HitRect): HitSegment[] {
  const partAbove: HitSegment = [top, { x: top.x, y: label.y - labelGap }]
  const partBelow: HitSegment = [{ x: bottom.x, y: label.y + label.height + labelGap }, bottom]
  return [partAbove, partBelow].filter(([start, end]) => start.y < end.y)
}

const createFibonacciTimeTool = (pointCount: 2 | 3): DrawTool<FibonacciTimeOptions> => ({
  // How far the lines extend beyond the points.
  bounds: boundsOfLevels((maxLevel, width) => ({ x: maxLevel * width, y: Number.POSITIVE_INFINITY })),
  draw(ctx, drawing, panel) {
    const { points } = drawing
    const plot = plotArea(panel)
    // The levels appear with the last point.
    const visibleLevels = points.length === pointCount ? visibleLevelsOf(drawing) : []
    const levels = visibleLevels.map((level) => ({ ...level, line: fibonacciTimeLine(points, level.ratio, plot) }))

    const trendLine = paintTrendLine(ctx, drawing)
    paintBands(ctx, drawing, levels)
    const labels = levels.map((level) => paintLevel(ctx, drawing, level, plot))

    recordLevels(drawing, levels, [...trendLine, ...labels])
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: isEraserOnLevels,
})

export const fibonacci_time = createFibonacciTimeTool(2)
export const fibonacci_trend_time = createFibonacciTimeTool(3)
drawToolModules.register([T.FIBONACCI_TIME_CYCLE], fibonacci_time)
drawToolModules.register([T.FIBONACCI_TREND_TIME], fibonacci_trend_time)
