/**
 * The Fibonacci retracement: horizontal lines at fractions of the price move between two points. The Fibonacci
 * extension has the same lines, but measures them from point 3.
 */
import { getValueByY } from '../axes/priceScale'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, plotArea, pointOnLine } from '../paint/geometry'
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

/** Returns the y of a ratio: 0 is at the end of the price move, and 1 at its start. `overturn` exchanges them. */
const retracementY = ([start, end]: readonly Point[], ratio: number, overturn: boolean): number =>
  overturn ? pointOnLine(start, end, ratio).y : pointOnLine(end, start, ratio).y

/**
 * Returns the y of a ratio: 0 is at point 3, and 1 is as far from there as point 2 is from point 1. `overturn` reverses
 * the direction.
 */
const extensionY = ([p1, p2, p3]: readonly Point[], ratio: number, overturn: boolean): number =>
  p3.y + (overturn ? -ratio : ratio) * (p2.y - p1.y)

/** Returns the horizontal line of a ratio, from left to right. With three points, it is the line of an extension. */
export function retracementLine(
  points: readonly Point[],
  ratio: number,
  { extendLeft, extendRight, overturn }: LineOptions,
  plot: Area,
): HitSegment {
  const isExtension = points.length > 2
  const y = isExtension ? extensionY(points, ratio, overturn) : retracementY(points, ratio, overturn)
  // The line lies between the times of the last two points.
  const [start, end] = points.slice(-2)
  const left = extendLeft ? plot.left : Math.min(start.x, end.x)
  const right = extendRight ? plot.right : Math.max(start.x, end.x)
  return horizontalLine(y, left, right)
}

/** Paints the line and the label of a level. Returns the box of the label, or an empty list if there is no label. */
function paintLevel(ctx: Context, drawing: Drawing<RetracementOptions>, level: LineLevel): HitRect[] {
  const { text, style, line } = level
  const isLabelRight = drawing.textPosition === textPosition.RIGHT
  const isLineExtended = isLabelRight ? drawing.extendRight : drawing.extendLeft
  if (text && isLineExtended) return [paintExtendedLevel(ctx, drawing, level, isLabelRight)]

  strokeSegments(ctx, style, [line])
  if (!text) return []
  // The label lies outside the line, beyond its left or right end.
  const [left, right] = line
  return isLabelRight
    ? [writeLabel(ctx, drawing, level, { x: right.x + labelGap, y: right.y }, 'left')]
    : [writeLabel(ctx, drawing, level, { x: left.x - labelGap, y: left.y }, 'right')]
}

/**
 * Writes the label of a level at the border of the plot, and paints the line up to the label. Returns the label's box.
 */
function paintExtendedLevel(ctx: Context, drawing: Drawing, level: LineLevel, isLabelRight: boolean): HitRect {
  const [left, right] = level.line
  if (isLabelRight) {
    const label = writeLabel(ctx, drawing, level, { x: right.x - labelGap, y: right.y }, 'right')
    strokeSegments(ctx, level.style, [[left, { x: label.x - labelGap, y: right.y }]])
    return label
  }
  const label = writeLabel(ctx, drawing, level, { x: left.x + labelGap, y: left.y }, 'left')
  strokeSegments(ctx, level.style, [[{ x: label.x + label.width + labelGap, y: left.y }, right]])
  return label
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
    const labels = levels.flatMap((level) => paintLevel(ctx, drawing, level))

    recordLevels(drawing, levels, [...trendLine, ...labels])
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: isEraserOnLevels,
})

export const fibonacci_callback = createRetracementTool(2)
export const fibonacci_extend = createRetracementTool(3)
drawToolModules.register([T.FIBONACCI_RETRACEMENT_LEVELS], fibonacci_callback)
drawToolModules.register([T.FIBONACCI_EXTENSION], fibonacci_extend)
