/**
 * Three tools that measure the distance between two points: the "date range" in time, the "price range" in price, and
 * the "date and price range" in both. A label beside point 2 contains the values.
 */
import { type Bounds, drawToolModules } from '../objects/kinds'
import { type HitSegment, isMouseOnRect } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_round_rect } from '../paint/primitives'
import { fillTextLine, textWidth } from '../paint/text'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_LineType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsAround } from './shared/bounds'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { type HitLine, hitLinesOf, hitTestLines, recordHitLines } from './shared/hitLines'
import {
  horizontalArrow,
  horizontalSegment,
  type LabelOptions,
  paintArrows,
  priceRangeText,
  timeRangeTexts,
  verticalArrow,
  verticalSegment,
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

/** Space in px between the border of a label and its text. */
interface Padding {
  readonly x: number
  readonly y: number
}

function paintLabelLines(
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
  const centreX = Math.round((p1.x + p2.x) / 2)
  const top = Math.round(p2.y > p1.y ? p2.y + gap : p2.y - height - gap)
  if (showLabelBg) {
    const box = { x: Math.round(centreX - width / 2), y: top, w: Math.round(width), h: height, r: 4 }
    _draw_round_rect(ctx, box, { fill: labelFillColor }, true)
  }
  setContext(ctx, { fillStyle: labelColor })
  lines.forEach((line, i) => {
    fillTextLine(ctx, line, centreX, top + padding.y + i * (labelFontSize + gap))
  })
}

/** The space around the points for the label is the label's font size times this number. */
const labelMarginFactor = 30

type Borders = readonly [HitSegment, HitSegment]

abstract class RangeTool extends Chart_DrawTools_common_channel<RangeOptions> {
  /** Returns the two parallel lines between which the range lies. */
  protected abstract bordersOf(drawing: Range, panel: _PanelParam): Borders
  /** Functions that return the segments of the arrows. */
  protected abstract readonly arrowBuilders: readonly ((p1: Point, p2: Point) => HitSegment)[]
  protected abstract paintLabel(ctx: Context, drawing: Range, panel: _PanelParam): void

  bounds(drawing: Range, positions: readonly Point[]): Bounds {
    const { extendLeft, extendRight, extendTop, extendBottom, labelFontSize } = drawing
    const margin = labelMarginFactor * labelFontSize
    return boundsAround(
      positions,
      extendLeft || extendRight ? Number.POSITIVE_INFINITY : margin,
      extendTop || extendBottom ? Number.POSITIVE_INFINITY : margin,
    )
  }

  protected render(ctx: Context, drawing: Range, panel: _PanelParam): void {
    const { points, showBg, fillColor, lineWidth } = drawing
    const borders = this.bordersOf(drawing, panel)
    const arrows = this.arrowBuilders.map((arrowBetween) => arrowBetween(points[0], points[1]))
    if (showBg) fillBetween(ctx, fillColor, ...borders)
    this.paintBorders(ctx, drawing, borders)
    paintArrows(ctx, drawing, arrows, (lineWidth ?? 1) + 12)
    this.paintLabel(ctx, drawing, panel)
    this.drawTools_create_channel_point(points)
    recordHitLines(
      drawing,
      [...borders, ...arrows].map((line): HitLine => [...line, lineWidth]),
    )
  }

  protected paintBorders(ctx: Context, drawing: Range, borders: Borders): void {
    strokeSegments(ctx, { ...drawing, lineStyle: webChart_LineType.SOLID }, borders)
  }

  isMouseIn(x: number, y: number, drawing: Range): boolean {
    if (hitLinesOf(drawing).length === 0) return false
    return this.mouse_isIn_point(x, y, drawing) || hitTestLines(x, y, drawing, 2)
  }

  /** Hit test of the eraser, which also hits the filled area between the two points. */
  isEraserIn(x: number, y: number, drawing: Range): boolean {
    const [p1, p2] = drawing.points
    const [left, top] = [Math.min(p1.x, p2.x), Math.min(p1.y, p2.y)]
    const [width, height] = [Math.abs(p2.x - p1.x), Math.abs(p2.y - p1.y)]
    return this.isMouseIn(x, y, drawing) || (drawing.showBg && isMouseOnRect(x, y, left, top, width, height))
  }
}

const timePadding: Padding = { x: 12, y: 8 }

export class DrawTools_time_range extends RangeTool {
  protected readonly arrowBuilders = [horizontalArrow]

  protected bordersOf({ points: [p1, p2], extendTop, extendBottom }: Range, { height }: _PanelParam): Borders {
    const top = extendTop ? 0 : Math.min(p1.y, p2.y)
    const bottom = extendBottom ? height : Math.max(p1.y, p2.y)
    return [verticalSegment(p1.x, top, bottom), verticalSegment(p2.x, top, bottom)]
  }

  protected paintLabel(ctx: Context, drawing: Range, panel: _PanelParam): void {
    const info = statisticsOf(drawing, panel, { needVol: true })
    paintLabelLines(ctx, drawing, panel, timeRangeTexts(info, ', '), timePadding)
  }
}

export class DrawTools_price_range extends RangeTool {
  protected readonly arrowBuilders = [verticalArrow]

  protected bordersOf({ points: [p1, p2], extendLeft, extendRight }: Range, { width }: _PanelParam): Borders {
    const left = extendLeft ? 0 : Math.min(p1.x, p2.x)
    const right = extendRight ? width : Math.max(p1.x, p2.x)
    return [horizontalSegment(p1.y, left, right), horizontalSegment(p2.y, left, right)]
  }

  protected paintLabel(ctx: Context, drawing: Range, panel: _PanelParam): void {
    const gap = panel.y_axis.font_x_offset
    paintLabelLines(ctx, drawing, panel, [priceRangeText(statisticsOf(drawing, panel))], { x: gap, y: gap })
  }
}

export class DrawTools_time_and_price_range extends RangeTool {
  protected readonly arrowBuilders = [horizontalArrow, verticalArrow]

  protected bordersOf({ points: [p1, p2] }: Range): Borders {
    return [horizontalSegment(p1.y, p1.x, p2.x), horizontalSegment(p2.y, p1.x, p2.x)]
  }

  /** Paints a frame around the range if the frame is switched on. */
  protected override paintBorders(
    ctx: Context,
    { showFrame, frameLineColor, frameLineWidth }: Range,
    [firstBorder, secondBorder]: Borders,
  ): void {
    if (!showFrame) return
    const style = { lineColor: frameLineColor, lineWidth: frameLineWidth, lineStyle: webChart_LineType.SOLID }
    strokeSegments(ctx, style, [
      firstBorder,
      secondBorder,
      [firstBorder[0], secondBorder[0]],
      [firstBorder[1], secondBorder[1]],
    ])
  }

  protected paintLabel(ctx: Context, drawing: Range, panel: _PanelParam): void {
    const info = statisticsOf(drawing, panel, { needVol: true })
    const lines = [priceRangeText(info), ...timeRangeTexts(info, ', ')]
    paintLabelLines(ctx, drawing, panel, lines, timePadding)
  }
}

export const drawTools_time_range = new DrawTools_time_range()
export const drawTools_price_range = new DrawTools_price_range()
export const drawTools_time_and_price_range = new DrawTools_time_and_price_range()

drawToolModules.register([T.DATE_RANGE], drawTools_time_range)
drawToolModules.register([T.PRICE_RANGE], drawTools_price_range)
drawToolModules.register([T.DATE_PRICE_RANGE], drawTools_time_and_price_range)
