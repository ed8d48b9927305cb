/**
 * Fibonacci retracement: how far the market has come back from a move. And its expansion, which lays the move off from a third
 * point.
 */
import { getValueByY } from '../axes/priceScale'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, plotArea } from '../paint/geometry'
import { type HitSegment, type HitShape, recordHits } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { Point } from '../state/records'
import { textPosition } from '../vocabulary/drawToolOptions'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import {
  areaOfLevels,
  boundsOfLevels,
  type FibonacciOptions,
  isOnLevels,
  type LevelTextOptions,
  levelsOf,
  levelText,
  paintBands,
  paintTendency,
  type TendencyOptions,
  writeLabel,
} from './shared/fibonacci'
import { strokeSegments } from './shared/strokes'

interface Reach {
  extendLeft: boolean
  extendRight: boolean
  /** Measures from the start of the move instead of its end. */
  overturn: boolean
}

interface RetracementOptions extends FibonacciOptions, TendencyOptions, LevelTextOptions, Reach {
  textPosition: number
}

/** px between a text and what stands beside it. */
const gap = 3

/** The line of each ratio, from left to right. */
export function retracementLines(
  [p1, p2, p3]: readonly Point[],
  ratios: readonly number[],
  { extendLeft, extendRight, overturn }: Reach,
  { left, right }: Area,
): HitSegment[] {
  const move = p2.y - p1.y
  const base = p3 ?? (overturn ? p1 : p2)
  const isAlongMove = p3 ? !overturn : overturn
  const [start, end] = (p3 ? [p2.x, p3.x] : [p1.x, p2.x]).sort((a, b) => a - b)
  return ratios.map((ratio) => {
    const y = base.y + (isAlongMove ? ratio : -ratio) * move
    return [
      { x: extendLeft ? left : start, y },
      { x: extendRight ? right : end, y },
    ]
  })
}

const retracement = (pointCount: 2 | 3): DrawTool<RetracementOptions> => ({
  bounds: boundsOfLevels((far, _width, height, { extendLeft, extendRight }: RetracementOptions) => [
    extendLeft || extendRight ? Number.POSITIVE_INFINITY : 0,
    far * height,
  ]),
  draw(ctx, drawing, panel) {
    const { points, extendLeft, extendRight } = drawing
    const hits: HitShape[] = paintTendency(ctx, drawing)
    const isComplete = points.length === pointCount
    const levels = isComplete ? levelsOf(drawing) : []
    const ratios = levels.map(({ value }) => value)
    const lines = isComplete ? retracementLines(points, ratios, drawing, plotArea(panel)) : []
    const styles = levels.map(({ style }) => style)
    paintBands(ctx, drawing, lines, styles.slice(1))

    const isTextRight = drawing.textPosition === textPosition.RIGHT
    const isTextOnLine = isTextRight ? extendRight : extendLeft
    lines.forEach((line, i) => {
      const [start, end] = line
      hits.push(line)
      const text = levelText(drawing, styles[i], getValueByY(start.y, panel))
      let stroke = line
      if (text) {
        // On a line that goes on to the border, the text stands at the border and the line beside it.
        const edge = isTextRight ? end : start
        const isBefore = isTextRight === isTextOnLine
        const place = { x: edge.x + (isBefore ? -gap : gap), y: edge.y }
        const label = writeLabel(ctx, drawing, styles[i], text, place, isBefore ? 'right' : 'left')
        hits.push(label)
        const { x, width } = label
        if (isTextOnLine)
          stroke = isTextRight ? [start, { ...end, x: x - gap }] : [{ ...start, x: x + width + gap }, end]
      }
      strokeSegments(ctx, styles[i], [stroke])
    })
    recordHits(drawing, hits)
    drawing.assistEraser = areaOfLevels(levels, lines)
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: isOnLevels,
})

export const fibonacci_callback = retracement(2)
export const fibonacci_extend = retracement(3)
drawToolModules.register([T.FIBONACCI_RETRACEMENT_LEVELS], fibonacci_callback)
drawToolModules.register([T.FIBONACCI_EXTENSION], fibonacci_extend)
