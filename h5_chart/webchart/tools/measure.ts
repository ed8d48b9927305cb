/** The measure tool: shows the price change and the time between two points until the next touch. */
import { drawToolModules } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import { _draw_round_rect } from '../paint/primitives'
import { fillTextLine, textWidth } from '../paint/text'
import type { _PanelParam, Drawing } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import {
  horizontalArrow,
  horizontalSegment,
  type LabelOptions,
  paintArrows,
  priceRangeText,
  timeRangeTexts,
  verticalArrow,
} from './shared/rangeParts'
import { statisticsOf } from './shared/statistics'
import { fillBetween } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface MeasureOptions extends LabelOptions {
  fillColor: string
}

/** Space in px between the label and point 2. */
const labelGap = 6

export class DrawTools_measure extends Chart_DrawTools_common_channel<MeasureOptions> {
  protected render(ctx: Context, drawing: Drawing<MeasureOptions>, panel: _PanelParam): void {
    const [p1, p2] = drawing.points
    fillBetween(ctx, drawing.fillColor, horizontalSegment(p1.y, p1.x, p2.x), horizontalSegment(p2.y, p1.x, p2.x))
    paintArrows(ctx, drawing, [verticalArrow(p1, p2), horizontalArrow(p1, p2)])
    this.paintLabel(ctx, drawing, panel)
  }

  private paintLabel(ctx: Context, drawing: Drawing<MeasureOptions>, panel: _PanelParam): void {
    const { points, labelColor, labelFontSize, labelFillColor } = drawing
    const [p1, p2] = points
    const { fontFamily, font_x_offset: padding } = panel.y_axis
    const info = statisticsOf(drawing, panel, { needVol: true })
    const lines = [priceRangeText(info), ...timeRangeTexts(info, ',')]
    setContext(ctx, { font: `${labelFontSize}px ${fontFamily}`, textBaseline: 'top', textAlign: 'center' })
    const widths = lines.map((line) => textWidth(ctx, line))
    const [centreX, width] = [(p1.x + p2.x) / 2, Math.max(...widths)]
    const lineHeight = labelFontSize + padding
    // Above point 2, the label always has space for three lines.
    const top = Math.round(p2.y > p1.y ? p2.y + labelGap : p2.y - labelGap - 3 * lineHeight - padding)
    const box = {
      x: centreX - width / 2 - padding,
      y: top,
      w: width + 2 * padding,
      h: lines.length * lineHeight + padding,
      r: 4,
    }
    _draw_round_rect(ctx, box, { fill: labelFillColor })
    setContext(ctx, { fillStyle: labelColor })
    lines.forEach((line, i) => {
      // The first line is aligned to the left. The other lines are centred.
      const centre = i === 0 ? centreX - (width - widths[0]) / 2 : centreX
      fillTextLine(ctx, line, Math.round(centre), top + padding + i * lineHeight)
    })
  }
}

export const drawTools_measure = new DrawTools_measure()
drawToolModules.register([webChart_ToolType.MEASURE], drawTools_measure)
