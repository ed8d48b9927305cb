/**
 * The Fibonacci retracement: horizontal lines at fractions of the price move between two points. The Fibonacci
 * extension has the same lines, but measures them from point 3.
 */
import { getValueByY } from '../axes/priceScale'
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
  type LevelTextOptions,
  levelText,
  paintBands,
  paintTrendLine,
  recordLevels,
  visibleLevelsOf,
  writeLabel,
} from './shared/fibonacci'
import type { LineLevel } from './shared/levels'
import { horizontalLine, strokeSegments } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface LineOptions {
  extendLeft: boolean
  extendRight: boolean
  /**
   * Reverses the levels: a retracement measures them from the start of the price move instead of its end, and an
   * extension measures them in the opposite direction.
   */
  overturn: boolean
}

interface RetracementOptions extends FibonacciOptions, LevelTextOptions, LineOptions {
  textPosition: number
}

/** Space in px between a label and its line or the border. */
const labelGap = 3

/**
 * Returns the horizontal line of a ratio, from left to right. The price move runs from point 1 to point 2.
 *
 * Retracement (two points): ratio 0 is at the end of the move, and ratio 1 at its start.
 * Extension (three points): ratio 0 is at point 3, and ratio 1 is as far from there as the move is long.
 * `overturn` reverses both.
 */
export function retracementLine(
  [p1, p2, p3]: readonly Point[],
  ratio: number,
  { extendLeft, extendRight, overturn }: LineOptions,
  plot: Area,
): HitSegment {
  const moveHeight = p2.y - p1.y
  const origin = p3 ?? (overturn ? p1 : p2)
  // The levels of an extension continue in the direction of the move, those of a retracement lead back.
  const isAlongMove = p3 ? !overturn : overturn
  const y = origin.y + (isAlongMove ? ratio : -ratio) * moveHeight

  // The lines lie between the times of the last two points.
  const [start, end] = p3 ? [p2, p3] : [p1, p2]
  const left = extendLeft ? plot.left : Math.min(start.x, end.x)
  const right = extendRight ? plot.right : Math.max(start.x, end.x)
  return horizontalLine(y, left, right)
}

/**
 * Paints the line and the label of a level. The label is beyond the end of the line. If the line is extended to the
 * border of the plot, the label is at the border, and the line ends before the label. Returns the box of the label.
 */
function paintLevel(ctx: Context, drawing: Drawing<RetracementOptions>, level: LineLevel): HitRect | undefined {
  const { text, style, line } = level
  if (!text) {
    strokeSegments(ctx, style, [line])
    return undefined
  }

  const isAtRightEnd = drawing.textPosition === textPosition.RIGHT
  const isLineExtended = isAtRightEnd ? drawing.extendRight : drawing.extendLeft
  // The label of an extended line lies inside the plot. Any other label lies beyond the end of its line.
  const isLabelLeftOfEnd = isAtRightEnd ? isLineExtended : !isLineExtended
  const [start, end] = line
  const { x, y } = isAtRightEnd ? end : start
  const label = isLabelLeftOfEnd
    ? writeLabel(ctx, drawing, level, { x: x - labelGap, y }, 'right')
    : writeLabel(ctx, drawing, level, { x: x + labelGap, y }, 'left')

  strokeSegments(ctx, style, [isLineExtended ? partBesideLabel(line, label, isAtRightEnd) : line])
  return label
}

/** Returns the part of a line that its label doesn't cover. The label is at the left or at the right end of the line. */
function partBesideLabel([start, end]: HitSegment, label: HitRect, isAtRightEnd: boolean): HitSegment {
  if (isAtRightEnd) return [start, { ...end, x: label.x - labelGap }]
  return [{ ...start, x: label.x + label.width + labelGap }, end]
}

const createRetracementTool = (pointCount: 2 | 3): DrawTool<RetracementOptions> => ({
  // How far the lines extend beyond the points.
  bounds: boundsOfLevels((maxLevel, _width, height, { extendLeft, extendRight }: RetracementOptions) => ({
    x: extendLeft || extendRight ? Number.POSITIVE_INFINITY : 0,
    y: maxLevel * height,
  })),
  draw(ctx, drawing, panel) {
    const { points } = drawing
    const plot = plotArea(panel)
    // The levels appear with the last point.
    const visibleLevels = points.length === pointCount ? visibleLevelsOf(drawing) : []
    const levels = visibleLevels.map((level) => {
      const line = retracementLine(points, level.ratio, drawing, plot)
      return { ...level, line, text: levelText(drawing, level, getValueByY(line[0].y, panel)) }
    })

    const trendLine = paintTrendLine(ctx, drawing)
    paintBands(ctx, drawing, levels)
    const labels = levels.flatMap((level) => paintLevel(ctx, drawing, level) ?? [])

    recordLevels(drawing, levels, [...trendLine, ...labels])
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: isEraserOnLevels,
})

export const fibonacci_callback = createRetracementTool(2)
export const fibonacci_extend = createRetracementTool(3)
drawToolModules.register([T.FIBONACCI_RETRACEMENT_LEVELS], fibonacci_callback)
drawToolModules.register([T.FIBONACCI_EXTENSION], fibonacci_extend)
