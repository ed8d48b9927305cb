/**
 * Three tools that measure the distance between two points: the "date range" in time, the "price range" in price, and
 * the "date and price range" in both. A label beside point 2 contains the values.
 */
import { type Bounds, drawToolModules } from '../objects/kinds'
import { isInBox } from '../paint/geometry'
import type { HitSegment } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_round_rect } from '../paint/primitives'
import { fillTextLine, textWidth } from '../paint/text'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_LineType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsAround } from './shared/bounds'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { hitLinesOf, hitTestLines, recordHitLines } from './shared/hitLines'
import {
  horizontalArrow,
  type MeasureOptions,
  paintArrows,
  priceRangeText,
  timeRangeTexts,
  verticalArrow,
} from './shared/rangeParts'
import { statisticsOf } from './shared/statistics'
import { fillBetween, horizontalLine, strokeSegments, verticalLine } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface RangeOptions extends MeasureOptions {
  showBg: boolean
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

/** Paints the label above or below point 2, on the side that faces away from point 1. */
function paintLabel(ctx: Context, drawing: Range, panel: _PanelParam, lines: string[], padding: Point): void {
  const { labelFontSize } = drawing
  const { fontFamily, font_x_offset: gap } = panel.y_axis
  setContext(ctx, { font: `${labelFontSize}px ${fontFamily}`, textBaseline: 'top', textAlign: 'center' })
  const lineWidths = lines.map((line) => textWidth(ctx, line))
  const width = Math.max(...lineWidths) + 2 * padding.x
  const lineHeight = labelFontSize + gap
  // There is no gap below the last line.
  const height = lines.length * lineHeight - gap + 2 * padding.y

  const [p1, p2] = drawing.points
  const isBelow = p2.y > p1.y
  const centreX = Math.round((p1.x + p2.x) / 2)
  const top = Math.round(isBelow ? p2.y + gap : p2.y - height - gap)
  if (drawing.showLabelBg) {
    const box = { x: Math.round(centreX - width / 2), y: top, w: Math.round(width), h: height, r: 4 }
    // `true` adds a drop shadow.
    _draw_round_rect(ctx, box, { fill: drawing.labelFillColor }, true)
  }
  setContext(ctx, { fillStyle: drawing.labelColor })
  lines.forEach((line, i) => {
    fillTextLine(ctx, line, centreX, top + padding.y + i * lineHeight)
  })
}

/** The space around the points for the label is the label's font size times this number. */
const labelMarginFactor = 30

interface RangeLines {
  /** The two parallel lines between which the range lies. */
  readonly borders: readonly [HitSegment, HitSegment]
  readonly arrows: HitSegment[]
}

abstract class RangeTool extends Chart_DrawTools_common_channel<RangeOptions> {
  protected abstract linesOf(drawing: Range, panel: _PanelParam): RangeLines
  protected abstract labelLines(drawing: Range, panel: _PanelParam): string[]
  /** Returns the space in px between the border of the label and its text. */
  protected labelPadding = (_panel: _PanelParam): Point => ({ x: 12, y: 8 })

  bounds(drawing: Range, positions: readonly Point[]): Bounds {
    const labelMargin = labelMarginFactor * drawing.labelFontSize
    const isWidthUnlimited = drawing.extendLeft || drawing.extendRight
    const isHeightUnlimited = drawing.extendTop || drawing.extendBottom
    const marginX = isWidthUnlimited ? Number.POSITIVE_INFINITY : labelMargin
    const marginY = isHeightUnlimited ? Number.POSITIVE_INFINITY : labelMargin
    return boundsAround(positions, marginX, marginY)
  }

  protected render(ctx: Context, drawing: Range, panel: _PanelParam): void {
    const { borders, arrows } = this.linesOf(drawing, panel)
    if (drawing.showBg) fillBetween(ctx, drawing.fillColor, ...borders)
    this.paintBorders(ctx, drawing, borders)
    // The last argument is the size of the arrow heads.
    paintArrows(ctx, drawing, arrows, (drawing.lineWidth ?? 1) + 12)
    paintLabel(ctx, drawing, panel, this.labelLines(drawing, panel), this.labelPadding(panel))
    this.drawTools_create_channel_point(drawing.points)

    const hitLines = [...borders, ...arrows].map((line) => ({ line, style: drawing }))
    recordHitLines(drawing, hitLines)
  }

  protected paintBorders(ctx: Context, drawing: Range, borders: RangeLines['borders']): void {
    strokeSegments(ctx, { ...drawing, lineStyle: webChart_LineType.SOLID }, borders)
  }

  isMouseIn(x: number, y: number, drawing: Range): boolean {
    // The drawing hasn't been painted yet.
    if (hitLinesOf(drawing).length === 0) return false
    // The last argument is the tolerance in px.
    return this.mouse_isIn_point(x, y, drawing) || hitTestLines(x, y, drawing, 2)
  }

  /** Hit test of the eraser, which also hits the filled area between the two points. */
  isEraserIn(x: number, y: number, drawing: Range): boolean {
    const [p1, p2] = drawing.points
    return this.isMouseIn(x, y, drawing) || (drawing.showBg && isInBox({ x, y }, p1, p2))
  }
}

export class DrawTools_time_range extends RangeTool {
  protected linesOf(drawing: Range, panel: _PanelParam): RangeLines {
    const [p1, p2] = drawing.points
    const top = drawing.extendTop ? 0 : Math.min(p1.y, p2.y)
    const bottom = drawing.extendBottom ? panel.height : Math.max(p1.y, p2.y)
    return {
      borders: [verticalLine(p1.x, top, bottom), verticalLine(p2.x, top, bottom)],
      arrows: [horizontalArrow(p1, p2)],
    }
  }

  protected labelLines = (drawing: Range, panel: _PanelParam) =>
    timeRangeTexts(statisticsOf(drawing, panel, { needVol: true }), ', ')
}

export class DrawTools_price_range extends RangeTool {
  protected linesOf(drawing: Range, panel: _PanelParam): RangeLines {
    const [p1, p2] = drawing.points
    const left = drawing.extendLeft ? 0 : Math.min(p1.x, p2.x)
    const right = drawing.extendRight ? panel.width : Math.max(p1.x, p2.x)
    return {
      borders: [horizontalLine(p1.y, left, right), horizontalLine(p2.y, left, right)],
      arrows: [verticalArrow(p1, p2)],
    }
  }

  protected labelLines = (drawing: Range, panel: _PanelParam) => [priceRangeText(statisticsOf(drawing, panel))]
  protected override labelPadding = ({ y_axis }: _PanelParam) => ({ x: y_axis.font_x_offset, y: y_axis.font_x_offset })
}

export class DrawTools_time_and_price_range extends RangeTool {
  protected linesOf({ points: [p1, p2] }: Range): RangeLines {
    return {
      borders: [horizontalLine(p1.y, p1.x, p2.x), horizontalLine(p2.y, p1.x, p2.x)],
      arrows: [horizontalArrow(p1, p2), verticalArrow(p1, p2)],
    }
  }

  /** Paints a frame around the range if the frame is switched on. */
  protected override paintBorders(ctx: Context, drawing: Range, borders: RangeLines['borders']): void {
    const { points, showFrame, frameLineColor, frameLineWidth } = drawing
    if (!showFrame) return
    const [p1, p2] = points
    const sides = [verticalLine(p1.x, p1.y, p2.y), verticalLine(p2.x, p1.y, p2.y)]
    const style = { lineColor: frameLineColor, lineWidth: frameLineWidth, lineStyle: webChart_LineType.SOLID }
    strokeSegments(ctx, style, [...borders, ...sides])
  }

  protected labelLines(drawing: Range, panel: _PanelParam): string[] {
    const statistics = statisticsOf(drawing, panel, { needVol: true })
    return [priceRangeText(statistics), ...timeRangeTexts(statistics, ', ')]
  }
}

export const drawTools_time_range = new DrawTools_time_range()
export const drawTools_price_range = new DrawTools_price_range()
export const drawTools_time_and_price_range = new DrawTools_time_and_price_range()

drawToolModules.register([T.DATE_RANGE], drawTools_time_range)
drawToolModules.register([T.PRICE_RANGE], drawTools_price_range)
drawToolModules.register([T.DATE_PRICE_RANGE], drawTools_time_and_price_range)
