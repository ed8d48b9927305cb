/**
 * The Fibonacci retracement: horizontal lines at fractions of the price move between two points. The Fibonacci
 * extension has the same lines, but measures them from point 3.
 */
import { getValueByY } from '../axes/priceScale'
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
  type LevelTextOptions,
  levelText,
  paintBands,
  paintTrendLine,
  type TrendLineOptions,
  visibleLevelsOf,
  writeLabel,
} from './shared/fibonacci'
import { strokeSegments } from './shared/strokes'

interface LineOptions {
  extendLeft: boolean
  extendRight: boolean
  /**
   * Reverses the levels: a retracement measures them from the start of the price move instead of its end, and an
   * extension measures them in the opposite direction.
   */
  overturn: boolean
}

interface RetracementOptions extends FibonacciOptions, TrendLineOptions, LevelTextOptions, LineOptions {
  textPosition: number
}

/** Space in px between a label and its line or the border. */
const labelGap = 3

/** Returns a horizontal line for each ratio. Each line runs from left to right. */
export function retracementLines(
  [p1, p2, p3]: readonly Point[],
  ratios: readonly number[],
  { extendLeft, extendRight, overturn }: LineOptions,
  { left, right }: Area,
): HitSegment[] {
  const moveHeight = p2.y - p1.y
  const origin = p3 ?? (overturn ? p1 : p2)
  const isAlongMove = p3 ? !overturn : overturn
  const [startX, endX] = (p3 ? [p2.x, p3.x] : [p1.x, p2.x]).sort((a, b) => a - b)
  return ratios.map((ratio) => {
    const y = origin.y + (isAlongMove ? ratio : -ratio) * moveHeight
    return [
      { x: extendLeft ? left : startX, y },
      { x: extendRight ? right : endX, y },
    ]
  })
}

const createRetracementTool = (pointCount: 2 | 3): DrawTool<RetracementOptions> => ({
  bounds: boundsOfLevels((maxLevel, _width, height, { extendLeft, extendRight }: RetracementOptions) => [
    extendLeft || extendRight ? Number.POSITIVE_INFINITY : 0,
    maxLevel * height,
  ]),
  draw(ctx, drawing, panel) {
    const { points, extendLeft, extendRight } = drawing
    const hitShapes: HitShape[] = paintTrendLine(ctx, drawing)
    const isComplete = points.length === pointCount
    const levels = isComplete ? visibleLevelsOf(drawing) : []
    const ratios = levels.map(({ value }) => value)
    const lines = isComplete ? retracementLines(points, ratios, drawing, plotArea(panel)) : []
    const styles = levels.map(({ style }) => style)
    paintBands(ctx, drawing, lines, styles.slice(1))

    const isLabelAtRightEnd = drawing.textPosition === textPosition.RIGHT
    const isLabelOnLine = isLabelAtRightEnd ? extendRight : extendLeft
    lines.forEach((line, i) => {
      const [start, end] = line
      hitShapes.push(line)
      const text = levelText(drawing, styles[i], getValueByY(start.y, panel))
      let visibleLine = line
      if (text) {
        // If the line is extended to the border of the plot, the label is painted at the border, and the line ends
        // before the label. Otherwise, the label is beyond the end of the line.
        const labelledEnd = isLabelAtRightEnd ? end : start
        const isLabelLeftOfEnd = isLabelAtRightEnd === isLabelOnLine
        const labelPosition = { x: labelledEnd.x + (isLabelLeftOfEnd ? -labelGap : labelGap), y: labelledEnd.y }
        const label = writeLabel(ctx, drawing, styles[i], text, labelPosition, isLabelLeftOfEnd ? 'right' : 'left')
        hitShapes.push(label)
        const { x, width } = label
        if (isLabelOnLine)
          visibleLine = isLabelAtRightEnd
            ? [start, { ...end, x: x - labelGap }]
            : [{ ...start, x: x + width + labelGap }, end]
      }
      strokeSegments(ctx, styles[i], [visibleLine])
    })
    setHitShapes(drawing, hitShapes)
    drawing.assistEraser = areaOfLevels(levels, lines)
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: isEraserOnLevels,
})

export const fibonacci_callback = createRetracementTool(2)
export const fibonacci_extend = createRetracementTool(3)
drawToolModules.register([T.FIBONACCI_RETRACEMENT_LEVELS], fibonacci_callback)
drawToolModules.register([T.FIBONACCI_EXTENSION], fibonacci_extend)
