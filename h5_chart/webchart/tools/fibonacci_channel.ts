/**
 * The Fibonacci channel: parallel lines. The line of ratio 0 runs through points 1 and 2, the line of
 * ratio 1 through point 3.
 */
import { getValueByY } from '../axes/priceScale'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, endOfRay, panelArea, sideEndOfRay } from '../paint/geometry'
import { type HitSegment, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { Point } from '../state/records'
import { textPosition } from '../vocabulary/drawToolOptions'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import {
  areaOfLevels,
  boundsOfLevels,
  type FibonacciOptions,
  isEraserOnLevels,
  type LevelTextOptions,
  levelText,
  paintBands,
  visibleLevelsOf,
  writeLabel,
} from './shared/fibonacci'
import { strokeSegments } from './shared/strokes'

interface ExtensionOptions {
  /** Extends the lines beyond point 1. */
  extendLeft: boolean
  /** Extends the lines beyond point 2. */
  extendRight: boolean
}

interface ChannelOptions extends FibonacciOptions, LevelTextOptions, ExtensionOptions {
  textPosition: number
}

/** Space in px between a label and the end of its line. */
const labelGap = 6

/** Returns the channel's line at a ratio of its width, without extensions. */
export function channelLine([p1, p2, p3]: readonly Point[], ratio: number): HitSegment {
  const [dx, dy] = [ratio * (p3.x - p1.x), ratio * (p3.y - p1.y)]
  return [
    { x: p1.x + dx, y: p1.y + dy },
    { x: p2.x + dx, y: p2.y + dy },
  ]
}

/**
 * Extends a line to the left or right side of the panel, even beyond its top or bottom, so that the band between two
 * lines also covers the corners of the panel. A vertical line is extended to the top or bottom.
 */
export function extendLine(
  [start, end]: HitSegment,
  { extendLeft, extendRight }: ExtensionOptions,
  area: Area,
): HitSegment {
  return [extendLeft ? endAtBorder(end, start, area) : start, extendRight ? endAtBorder(start, end, area) : end]
}

const endAtBorder = (start: Point, target: Point, area: Area): Point =>
  (start.x === target.x ? endOfRay : sideEndOfRay)(start, target, area)

export const fibonacci_channel: DrawTool<ChannelOptions> = {
  bounds: boundsOfLevels((maxLevel, width, height, { extendLeft, extendRight }: ChannelOptions) =>
    extendLeft || extendRight
      ? [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY]
      : [maxLevel * width, maxLevel * height],
  ),
  draw(ctx, drawing, panel) {
    const { points, lineList } = drawing
    const [p1, p2, p3] = points
    const [firstLevel] = lineList
    // Paints the line through points 1 and 2 if the first level is switched on. With a third point, a first level of
    // ratio 0 is left out here: its line is the same, and is painted with the other levels.
    if (p2 && firstLevel?.selected && (!p3 || Number(firstLevel.ratio) !== 0))
      strokeSegments(ctx, firstLevel, [[p1, p2]])
    if (!p3) {
      _draw_all_inflextion_point(ctx, drawing)
      return
    }
    const levels = visibleLevelsOf(drawing)
    const styles = levels.map(({ style }) => style)
    const segments = levels.map(({ value }) => channelLine(points, value))
    const lines = segments.map((line) => extendLine(line, drawing, panelArea(panel)))
    paintBands(ctx, drawing, lines, styles)

    const isLabelAtPoint2 = drawing.textPosition !== textPosition.LEFT
    const isLabelRight = isLabelAtPoint2 === p1.x <= p2.x
    const labels = segments.flatMap((line, i) => {
      strokeSegments(ctx, styles[i], [lines[i]])
      const text = levelText(drawing, styles[i], getValueByY(line[0].y, panel))
      if (!text) return []
      const { x, y } = line[isLabelAtPoint2 ? 1 : 0]
      const labelPosition = { x: x + (isLabelRight ? labelGap : -labelGap), y }
      return [writeLabel(ctx, drawing, styles[i], text, labelPosition, isLabelRight ? 'left' : 'right')]
    })
    setHitShapes(drawing, [...lines, ...labels])
    drawing.assistEraser = areaOfLevels(levels, lines)
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: isEraserOnLevels,
}

drawToolModules.register([webChart_ToolType.FIBONACCI_CHANNELS], fibonacci_channel)
