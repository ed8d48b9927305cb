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
  type MeasureOptions,
  paintArrows,
  priceRangeText,
  timeRangeTexts,
  verticalArrow,
} from './shared/rangeParts'
import { statisticsOf } from './shared/statistics'
import { fillBetween, horizontalLine } from './shared/strokes'

/** Space in px between the label and point 2. */
const labelGap = 6

export class DrawTools_measure extends Chart_DrawTools_common_channel<MeasureOptions> {
  protected render(ctx: CanvasRenderingContext2D, drawing: Drawing<MeasureOptions>, panel: _PanelParam): void {
    const [p1, p2] = drawing.points
    const startPriceLine = horizontalLine(p1.y, p1.x, p2.x)
    const endPriceLine = horizontalLine(p2.y, p1.x, p2.x)
    fillBetween(ctx, drawing.fillColor, startPriceLine, endPriceLine)
    paintArrows(ctx, drawing, [verticalArrow(p1, p2), horizontalArrow(p1, p2)])
    this.paintLabel(ctx, drawing, panel)
  }

  private paintLabel(ctx: CanvasRenderingContext2D, drawing: Drawing<MeasureOptions>, panel: _PanelParam): void {
    const { labelFontSize } = drawing
    const { fontFamily, font_x_offset: padding } = panel.y_axis
    const statistics = statisticsOf(drawing, panel, { needVol: true })
    const priceText = priceRangeText(statistics)
    const timeTexts = timeRangeTexts(statistics, ',')
    setContext(ctx, { font: `${labelFontSize}px ${fontFamily}`, textBaseline: 'top', textAlign: 'center' })
    const priceWidth = textWidth(ctx, priceText)
    const width = Math.max(priceWidth, ...timeTexts.map((text) => textWidth(ctx, text)))
    const lineHeight = labelFontSize + padding

    const [p1, p2] = drawing.points
    const centreX = (p1.x + p2.x) / 2
    // Above point 2, the label begins at the same height with two lines (without a volume) as with three.
    const topAbove = p2.y - labelGap - 3 * lineHeight - padding
    const top = Math.round(p2.y > p1.y ? p2.y + labelGap : topAbove)
    const left = centreX - width / 2
    const height = (1 + timeTexts.length) * lineHeight + padding
    const box = { x: left - padding, y: top, w: width + 2 * padding, h: height, r: 4 }
    _draw_round_rect(ctx, box, { fill: drawing.labelFillColor })

    setContext(ctx, { fillStyle: drawing.labelColor })
    // The price is aligned to the left, and the other lines are centred. `fillTextLine` gets the centre of each text.
    fillTextLine(ctx, priceText, Math.round(left + priceWidth / 2), top + padding)
    timeTexts.forEach((text, i) => {
      fillTextLine(ctx, text, Math.round(centreX), top + padding + (i + 1) * lineHeight)
    })
  }
}

export const drawTools_measure = new DrawTools_measure()
drawToolModules.register([webChart_ToolType.MEASURE], drawTools_measure)
