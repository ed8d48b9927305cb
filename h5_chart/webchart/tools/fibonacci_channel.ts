/**
 * The Fibonacci channel: parallel lines. The line of ratio 0 runs through points 1 and 2, the line of
 * ratio 1 through point 3.
 */
import { getValueByY } from '../axes/priceScale'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, endOfRay, panelArea, sideEndOfRay } from '../paint/geometry'
import type { HitRect, HitSegment } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { textPosition } from '../vocabulary/drawToolOptions'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import {
  boundsOfLevels,
  isEraserOnLevels,
  type LevelOptions,
  type LevelTextOptions,
  levelText,
  recordLevels,
  visibleLevelsOf,
  writeLabel,
} from './shared/fibonacci'
import type { LineLevel } from './shared/levels'
import { extendSegment, fillBand, neighbours, strokeSegments } from './shared/strokes'

interface ExtensionOptions {
  /** Extends the lines beyond point 1. */
  extendLeft: boolean
  /** Extends the lines beyond point 2. */
  extendRight: boolean
}

interface ChannelOptions extends LevelOptions, LevelTextOptions, ExtensionOptions {
  textPosition: number
}

/** Space in px between a label and the end of its line. */
const labelGap = 6

/** Returns the channel's line at a ratio of its width, without extensions. */
export function channelLine([p1, p2, p3]: readonly Point[], ratio: number): HitSegment {
  const dx = ratio * (p3.x - p1.x)
  const dy = ratio * (p3.y - p1.y)
  return [
    { x: p1.x + dx, y: p1.y + dy },
    { x: p2.x + dx, y: p2.y + dy },
  ]
}

/**
 * Extends a line to the left or right side of the panel, even beyond its top or bottom, so that the band between two
 * lines also covers the corners of the panel. A vertical line is extended to the top or bottom.
 */
export const extendLine = (line: HitSegment, options: ExtensionOptions, area: Area): HitSegment =>
  extendSegment(line, options, area, endAtBorder)

/** Returns the end of the ray that begins at `start` and runs through `target`. */
const endAtBorder = (start: Point, target: Point, area: Area): Point =>
  start.x === target.x ? endOfRay(start, target, area) : sideEndOfRay(start, target, area)

/** A level with its extended line, and the `segment` of this line between its two points. */
type ChannelLevel = LineLevel & { readonly segment: HitSegment }

function channelLevels(drawing: Drawing<ChannelOptions>, panel: _PanelParam): ChannelLevel[] {
  return visibleLevelsOf(drawing).map((level) => {
    const segment = channelLine(drawing.points, level.ratio)
    const text = levelText(drawing, level, getValueByY(segment[0].y, panel))
    return { ...level, text, segment, line: extendLine(segment, drawing, panelArea(panel)) }
  })
}

/**
 * Paints the line through points 1 and 2 if the first level is switched on. With a third point, a first level of ratio
 * 0 is left out here: its line is the same, and is painted with the other levels.
 */
function paintFirstLine(ctx: CanvasRenderingContext2D, { points, lineList }: Drawing<ChannelOptions>): void {
  const [p1, p2, p3] = points
  const [firstLevel] = lineList
  if (!p2 || !firstLevel?.selected) return
  if (p3 && Number(firstLevel.ratio) === 0) return
  strokeSegments(ctx, firstLevel, [[p1, p2]])
}

/** Paints the line and the label of a level. Returns the box of the label, or an empty list if there is no label. */
function paintLevel(ctx: CanvasRenderingContext2D, drawing: Drawing<ChannelOptions>, level: ChannelLevel): HitRect[] {
  strokeSegments(ctx, level.style, [level.line])
  if (!level.text) return []

  // The label lies beyond the start or the end of the segment.
  const [start, end] = level.segment
  const runsRight = start.x <= end.x
  const isAtStart = drawing.textPosition === textPosition.LEFT
  const { x, y } = isAtStart ? start : end
  // The start is on the left if the segment runs to the right, and the end if it runs to the left.
  const isLeftOfSegment = isAtStart === runsRight
  return isLeftOfSegment
    ? [writeLabel(ctx, drawing, level, { x: x - labelGap, y }, 'right')]
    : [writeLabel(ctx, drawing, level, { x: x + labelGap, y }, 'left')]
}

export const fibonacci_channel: DrawTool<ChannelOptions> = {
  // How far the lines extend beyond the points.
  bounds: boundsOfLevels((maxLevel, width, height, { extendLeft, extendRight }: ChannelOptions) =>
    extendLeft || extendRight
      ? { x: Number.POSITIVE_INFINITY, y: Number.POSITIVE_INFINITY }
      : { x: maxLevel * width, y: maxLevel * height },
  ),
  draw(ctx, drawing, panel) {
    const { points, showBg, fillAlpha } = drawing
    const levels = points.length > 2 ? channelLevels(drawing, panel) : []

    paintFirstLine(ctx, drawing)
    if (showBg) {
      for (const [level, nextLevel] of neighbours(levels)) {
        // In this tool, a band has the colour of the level before it.
        fillBand(ctx, level.style, fillAlpha / 100, level.line, nextLevel.line)
      }
    }
    const labels = levels.flatMap((level) => paintLevel(ctx, drawing, level))

    recordLevels(drawing, levels, labels)
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: isEraserOnLevels,
}

drawToolModules.register([webChart_ToolType.FIBONACCI_CHANNELS], fibonacci_channel)
