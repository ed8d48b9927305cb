/**
 * Fibonacci time zones: upright lines at multiples of the time between two points. The trend-based form counts them from a
 * third point.
 */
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
  levelsOf,
  paintBands,
  paintTendency,
  type TendencyOptions,
  writeLabel,
} from './shared/fibonacci'
import { strokeSegments } from './shared/strokes'

interface TimeZoneOptions extends FibonacciOptions, TendencyOptions {
  /** Where the texts stand along their lines, and on which side. */
  textPosition: number
  textAlign: number
}

/** px between a text and its line or the border. */
const gap = 4

/** The line of each ratio, from top to bottom. */
export function timeZoneLines(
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

/** The middle of the texts. */
function textHeight(position: number, fontSize: number, { top, bottom }: Area): number {
  if (position === textPosition.MIDDLE) return (top + bottom) / 2
  return position === textPosition.BOTTOM ? bottom - fontSize / 2 : top + gap + fontSize / 2
}

const timeZones = (pointCount: 2 | 3): DrawTool<TimeZoneOptions> => ({
  bounds: boundsOfLevels((far, width) => [far * width, Number.POSITIVE_INFINITY]),
  draw(ctx, drawing, panel) {
    const { points, textAlign, fontSize = 12 } = drawing
    const hits: HitShape[] = paintTendency(ctx, drawing)
    const levels = points.length === pointCount ? levelsOf(drawing) : []
    const plot = plotArea(panel)
    const ratios = levels.map(({ value }) => value)
    const lines = timeZoneLines(points, ratios, plot)
    const styles = levels.map(({ style }) => style)
    paintBands(ctx, drawing, lines, styles.slice(1))

    const y = textHeight(drawing.textPosition, fontSize, plot)
    const isAround = textAlign === textPosition.MIDDLE
    const isBefore = textAlign === textPosition.LEFT
    lines.forEach((line, i) => {
      const [{ x }] = line
      const align = isAround ? 'center' : isBefore ? 'right' : 'left'
      const offset = { left: gap, center: 0, right: -gap }[align]
      const label = writeLabel(ctx, drawing, styles[i], `${styles[i].ratio}`, { x: x + offset, y }, align)
      strokeSegments(ctx, styles[i], isAround ? partsBeside(line, label.y - gap, label.y + label.height + gap) : [line])
      hits.push(line, label)
    })
    recordHits(drawing, hits)
    drawing.assistEraser = areaOfLevels(levels, lines)
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: isOnLevels,
})

/** What is left of an upright line above and below a gap. */
function partsBeside([start, end]: HitSegment, gapTop: number, gapBottom: number): HitSegment[] {
  const parts: HitSegment[] = [
    [start, { x: start.x, y: gapTop }],
    [{ x: end.x, y: gapBottom }, end],
  ]
  return parts.filter(([from, to]) => from.y < to.y)
}

export const fibonacci_time = timeZones(2)
export const fibonacci_trend_time = timeZones(3)
drawToolModules.register([T.FIBONACCI_TIME_CYCLE], fibonacci_time)
drawToolModules.register([T.FIBONACCI_TREND_TIME], fibonacci_trend_time)
