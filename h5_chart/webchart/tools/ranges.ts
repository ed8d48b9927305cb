/** Ranges: how far two points lie apart in time, in price or in both. A label beside the second one holds the figures. */
import { type Bounds, drawToolModules } from '../objects/kinds'
import { type HitSegment, isMouseOnRect } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_round_rect } from '../paint/primitives'
import { textWidth, writeLine } from '../paint/text'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_LineType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsAround } from './shared/bounds'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { isOnRecordedLine, type MouseLine, recordedLines, recordLines } from './shared/hitLines'
import {
  type LabelOptions,
  levelAt,
  paintWays,
  priceText,
  timeTexts,
  uprightAt,
  wayInPrice,
  wayInTime,
} from './shared/rangeParts'
import { statisticsOf } from './shared/statistics'
import { fillBetween, strokeSegments } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface RangeOptions extends LabelOptions {
  showBg: boolean
  fillColor: string
  showLabelBg: boolean
  extendTop?: boolean
  extendBottom?: boolean
  extendLeft?: boolean
  extendRight?: boolean
  showFrame?: boolean
  frameLineColor?: string
  frameLineWidth?: number
}

type Range = Drawing<RangeOptions>

/** px between the label's border and its lines. */
interface Padding {
  readonly x: number
  readonly y: number
}

function paintLabel(
  ctx: Context,
  drawing: Range,
  panel: _PanelParam,
  lines: readonly string[],
  padding: Padding,
): void {
  const { points, labelColor, labelFontSize, labelFillColor, showLabelBg } = drawing
  const [p1, p2] = points
  const { fontFamily, font_x_offset: gap } = panel.y_axis
  setContext(ctx, { font: `${labelFontSize}px ${fontFamily}`, textBaseline: 'top', textAlign: 'center' })
  const width = Math.max(...lines.map((line) => textWidth(ctx, line))) + 2 * padding.x
  const height = lines.length * (labelFontSize + gap) - gap + 2 * padding.y
  const middle = Math.round((p1.x + p2.x) / 2)
  const top = Math.round(p2.y > p1.y ? p2.y + gap : p2.y - height - gap)
  if (showLabelBg) {
    const box = { x: Math.round(middle - width / 2), y: top, w: Math.round(width), h: height, r: 4 }
    _draw_round_rect(ctx, box, { fill: labelFillColor }, true)
  }
  setContext(ctx, { fillStyle: labelColor })
  lines.forEach((line, i) => {
    writeLine(ctx, line, middle, top + padding.y + i * (labelFontSize + gap))
  })
}

/** Around the points, in sizes of the label's letters. */
const labelRoom = 30

type Borders = readonly [HitSegment, HitSegment]

abstract class RangeTool extends Chart_DrawTools_common_channel<RangeOptions> {
  /** Two lines that run the same way; the range lies between them. */
  protected abstract bordersOf(drawing: Range, panel: _PanelParam): Borders
  protected abstract readonly ways: readonly ((p1: Point, p2: Point) => HitSegment)[]
  protected abstract paintLabel(ctx: Context, drawing: Range, panel: _PanelParam): void

  bounds(range: Range, places: readonly Point[]): Bounds {
    const { extendLeft, extendRight, extendTop, extendBottom, labelFontSize } = range
    const around = labelRoom * labelFontSize
    return boundsAround(
      places,
      extendLeft || extendRight ? Number.POSITIVE_INFINITY : around,
      extendTop || extendBottom ? Number.POSITIVE_INFINITY : around,
    )
  }

  protected render(ctx: Context, drawing: Range, panel: _PanelParam): void {
    const { points, showBg, fillColor, lineWidth } = drawing
    const borders = this.bordersOf(drawing, panel)
    const ways = this.ways.map((way) => way(points[0], points[1]))
    if (showBg) fillBetween(ctx, fillColor, ...borders)
    this.paintBorders(ctx, drawing, borders)
    paintWays(ctx, drawing, ways, (lineWidth ?? 1) + 12)
    this.paintLabel(ctx, drawing, panel)
    this.drawTools_create_channel_point(points)
    recordLines(
      drawing,
      [...borders, ...ways].map((line): MouseLine => [...line, lineWidth]),
    )
  }

  protected paintBorders(ctx: Context, drawing: Range, borders: Borders): void {
    strokeSegments(ctx, { ...drawing, lineStyle: webChart_LineType.SOLID }, borders)
  }

  isMouseIn(x: number, y: number, drawing: Range): boolean {
    if (recordedLines(drawing).length === 0) return false
    return this.mouse_isIn_point(x, y, drawing) || isOnRecordedLine(x, y, drawing, 2)
  }

  /** The eraser takes the filled range, too, as far as the points reach. */
  isEraserIn(x: number, y: number, drawing: Range): boolean {
    const [p1, p2] = drawing.points
    const [left, top] = [Math.min(p1.x, p2.x), Math.min(p1.y, p2.y)]
    const [width, height] = [Math.abs(p2.x - p1.x), Math.abs(p2.y - p1.y)]
    return this.isMouseIn(x, y, drawing) || (drawing.showBg && isMouseOnRect(x, y, left, top, width, height))
  }
}

const timePadding: Padding = { x: 12, y: 8 }

export class DrawTools_time_range extends RangeTool {
  protected readonly ways = [wayInTime]

  protected bordersOf({ points: [p1, p2], extendTop, extendBottom }: Range, { height }: _PanelParam): Borders {
    const top = extendTop ? 0 : Math.min(p1.y, p2.y)
    const bottom = extendBottom ? height : Math.max(p1.y, p2.y)
    return [uprightAt(p1.x, top, bottom), uprightAt(p2.x, top, bottom)]
  }

  protected paintLabel(ctx: Context, drawing: Range, panel: _PanelParam): void {
    const info = statisticsOf(drawing, panel, { needVol: true })
    paintLabel(ctx, drawing, panel, timeTexts(info, ', '), timePadding)
  }
}

export class DrawTools_price_range extends RangeTool {
  protected readonly ways = [wayInPrice]

  protected bordersOf({ points: [p1, p2], extendLeft, extendRight }: Range, { width }: _PanelParam): Borders {
    const left = extendLeft ? 0 : Math.min(p1.x, p2.x)
    const right = extendRight ? width : Math.max(p1.x, p2.x)
    return [levelAt(p1.y, left, right), levelAt(p2.y, left, right)]
  }

  protected paintLabel(ctx: Context, drawing: Range, panel: _PanelParam): void {
    const gap = panel.y_axis.font_x_offset
    paintLabel(ctx, drawing, panel, [priceText(statisticsOf(drawing, panel))], { x: gap, y: gap })
  }
}

export class DrawTools_time_and_price_range extends RangeTool {
  protected readonly ways = [wayInTime, wayInPrice]

  protected bordersOf({ points: [p1, p2] }: Range): Borders {
    return [levelAt(p1.y, p1.x, p2.x), levelAt(p2.y, p1.x, p2.x)]
  }

  /** The arrows tell how far it goes; a frame shows on wish only. */
  protected override paintBorders(
    ctx: Context,
    { showFrame, frameLineColor, frameLineWidth }: Range,
    [upper, lower]: Borders,
  ): void {
    if (!showFrame) return
    const style = { lineColor: frameLineColor, lineWidth: frameLineWidth, lineStyle: webChart_LineType.SOLID }
    strokeSegments(ctx, style, [upper, lower, [upper[0], lower[0]], [upper[1], lower[1]]])
  }

  protected paintLabel(ctx: Context, drawing: Range, panel: _PanelParam): void {
    const info = statisticsOf(drawing, panel, { needVol: true })
    const lines = [priceText(info), ...timeTexts(info, ', ')]
    paintLabel(ctx, drawing, panel, lines, timePadding)
  }
}

export const drawTools_time_range = new DrawTools_time_range()
export const drawTools_price_range = new DrawTools_price_range()
export const drawTools_time_and_price_range = new DrawTools_time_and_price_range()

drawToolModules.register([T.DATE_RANGE], drawTools_time_range)
drawToolModules.register([T.PRICE_RANGE], drawTools_price_range)
drawToolModules.register([T.DATE_PRICE_RANGE], drawTools_time_and_price_range)
