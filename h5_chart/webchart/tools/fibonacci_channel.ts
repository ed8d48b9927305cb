/** Fibonacci channel: copies of the line through the first two points, shifted towards the third by each ratio. */
import { getValueByY } from '../axes/priceScale'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, endOfRay, panelArea, sideEndOfRay } from '../paint/geometry'
import { type HitSegment, recordHits } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { Point } from '../state/records'
import { textPosition } from '../vocabulary/drawToolOptions'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import {
  areaOfLevels,
  boundsOfLevels,
  type FibonacciOptions,
  isOnLevels,
  type LevelTextOptions,
  levelsOf,
  levelText,
  paintBands,
  writeLabel,
} from './shared/fibonacci'
import { strokeSegments } from './shared/strokes'

interface Reach {
  /** Beyond the first point's end, and beyond the second's. */
  extendLeft: boolean
  extendRight: boolean
}

interface ChannelOptions extends FibonacciOptions, LevelTextOptions, Reach {
  textPosition: number
}

/** px between a text and the end of its line. */
const gap = 6

/** The line of a ratio, as long as the one through the first two points. */
export function channelLine([p1, p2, p3]: readonly Point[], ratio: number): HitSegment {
  const [x, y] = [ratio * (p3.x - p1.x), ratio * (p3.y - p1.y)]
  return [
    { x: p1.x + x, y: p1.y + y },
    { x: p2.x + x, y: p2.y + y },
  ]
}

/**
 * The line up to the panel's sides, an upright one up to its top and bottom. Bands between such lines have no corners that
 * would be missing at the border.
 */
export function extendLine([start, end]: HitSegment, { extendLeft, extendRight }: Reach, area: Area): HitSegment {
  return [extendLeft ? atBorder(end, start, area) : start, extendRight ? atBorder(start, end, area) : end]
}

const atBorder = (from: Point, through: Point, area: Area): Point =>
  (from.x === through.x ? endOfRay : sideEndOfRay)(from, through, area)

export const fibonacci_channel: DrawTool<ChannelOptions> = {
  bounds: boundsOfLevels((far, width, height, { extendLeft, extendRight }: ChannelOptions) =>
    extendLeft || extendRight ? [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY] : [far * width, far * height],
  ),
  draw(ctx, drawing, panel) {
    const { points, lineList } = drawing
    const [p1, p2, p3] = points
    const [first] = lineList
    // A level of ratio 0 is that line itself.
    if (p2 && first?.selected && (!p3 || Number(first.ratio) !== 0)) strokeSegments(ctx, first, [[p1, p2]])
    if (!p3) {
      _draw_all_inflextion_point(ctx, drawing)
      return
    }
    const levels = levelsOf(drawing)
    const styles = levels.map(({ style }) => style)
    const own = levels.map(({ value }) => channelLine(points, value))
    const lines = own.map((line) => extendLine(line, drawing, panelArea(panel)))
    paintBands(ctx, drawing, lines, styles)

    const isTextAtEnd = drawing.textPosition !== textPosition.LEFT
    const isTextAfter = isTextAtEnd === p1.x <= p2.x
    const labels = own.flatMap((line, i) => {
      strokeSegments(ctx, styles[i], [lines[i]])
      const text = levelText(drawing, styles[i], getValueByY(line[0].y, panel))
      if (!text) return []
      const { x, y } = line[isTextAtEnd ? 1 : 0]
      const place = { x: x + (isTextAfter ? gap : -gap), y }
      return [writeLabel(ctx, drawing, styles[i], text, place, isTextAfter ? 'left' : 'right')]
    })
    recordHits(drawing, [...lines, ...labels])
    drawing.assistEraser = areaOfLevels(levels, lines)
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: isOnLevels,
}

drawToolModules.register([webChart_ToolType.FIBONACCI_CHANNELS], fibonacci_channel)
