/** The measure: a ruler that shows the way from one point to another until the next touch. */
import { drawToolModules } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import { _draw_round_rect } from '../paint/primitives'
import { textWidth, writeLine } from '../paint/text'
import type { _PanelParam, Drawing } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { type LabelOptions, levelAt, paintWays, priceText, timeTexts, wayInPrice, wayInTime } from './shared/rangeParts'
import { statisticsOf } from './shared/statistics'
import { fillBetween } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface MeasureOptions extends LabelOptions {
  fillColor: string
}

/** px between the label and the second point. */
const labelGap = 6

export class DrawTools_measure extends Chart_DrawTools_common_channel<MeasureOptions> {
  protected render(ctx: Context, drawing: Drawing<MeasureOptions>, panel: _PanelParam): void {
    const [p1, p2] = drawing.points
    fillBetween(ctx, drawing.fillColor, levelAt(p1.y, p1.x, p2.x), levelAt(p2.y, p1.x, p2.x))
    paintWays(ctx, drawing, [wayInPrice(p1, p2), wayInTime(p1, p2)])
    this.paintLabel(ctx, drawing, panel)
  }

  private paintLabel(ctx: Context, drawing: Drawing<MeasureOptions>, panel: _PanelParam): void {
    const { points, labelColor, labelFontSize, labelFillColor } = drawing
    const [p1, p2] = points
    const { fontFamily, font_x_offset: gap } = panel.y_axis
    const info = statisticsOf(drawing, panel, { needVol: true })
    const lines = [priceText(info), ...timeTexts(info, ',')]
    setContext(ctx, { font: `${labelFontSize}px ${fontFamily}`, textBaseline: 'top', textAlign: 'center' })
    const widths = lines.map((line) => textWidth(ctx, line))
    const [middle, width] = [(p1.x + p2.x) / 2, Math.max(...widths)]
    const step = labelFontSize + gap
    // Above the point there is always room for three lines.
    const top = Math.round(p2.y > p1.y ? p2.y + labelGap : p2.y - labelGap - 3 * step - gap)
    const box = { x: middle - width / 2 - gap, y: top, w: width + 2 * gap, h: lines.length * step + gap, r: 4 }
    _draw_round_rect(ctx, box, { fill: labelFillColor })
    setContext(ctx, { fillStyle: labelColor })
    lines.forEach((line, i) => {
      // The first line begins at the left, the others stand in the middle.
      const centre = i === 0 ? middle - (width - widths[0]) / 2 : middle
      writeLine(ctx, line, Math.round(centre), top + gap + i * step)
    })
  }
}

export const drawTools_measure = new DrawTools_measure()
drawToolModules.register([webChart_ToolType.MEASURE], drawTools_measure)
