/**
 * Bar display "bars": a vertical line from high to low, with a short horizontal dash on the left for the open and on
 * the right for the close.
 */
import { panelScale } from '../axes/panelScale'
import { type KLineRenderer, kLineRenderers } from '../objects/kinds'
import { crispPen } from '../paint/crispLines'
import { setContext } from '../paint/lineStyle'
import { webChart_KLineType } from '../vocabulary/enumerations'
import { _kLineXaxisPointWithItemWidth } from './common'
import { groupByDirection, hitTestBars } from './risingFalling'

type Context = CanvasRenderingContext2D
type Pen = ReturnType<typeof crispPen>

/** Returns the left or upper edge of a line whose centre is near `coordinate`. */
const lineStart = (pen: Pen, coordinate: number): number => pen.lineCentre(coordinate) - pen.lineWidth / 2

export const webchart_kLine_barsChart: KLineRenderer = {
  draw(ctx, panel, bars, obj) {
    const scale = panelScale(panel)
    const pen = crispPen(ctx, 1)
    const barWidth = _kLineXaxisPointWithItemWidth(panel)
    for (const group of groupByDirection(panel, bars, obj)) {
      setContext(ctx, { fillStyle: group.frameColor })
      for (const { x: index, e: bar } of group.bars) {
        const left = lineStart(pen, scale.x(index))
        drawHighLowLine(ctx, pen, left, scale.y(bar.h), scale.y(bar.l))
        // A bar of this width has no space for dashes.
        if (barWidth !== 1) drawDashes(ctx, pen, left, barWidth, scale.y(bar.o), scale.y(bar.c))
      }
    }
  },
  isMouseIn: hitTestBars,
}

function drawHighLowLine(ctx: Context, pen: Pen, left: number, highY: number, lowY: number): void {
  const top = pen.snapToPixel(highY)
  // Without the additional pixel, a bar with one price would be invisible.
  const bottom = pen.snapToPixel(lowY - highY < 1 ? lowY + 1 : lowY)
  ctx.fillRect(left, top, pen.lineWidth, bottom - top)
}

/** Paints the dashes for open and close. Both also cover the vertical line, whose left edge is `lineLeft`. */
function drawDashes(ctx: Context, pen: Pen, lineLeft: number, barWidth: number, openY: number, closeY: number): void {
  const { lineWidth } = pen
  const dashLength = pen.snapToPixel((barWidth - lineWidth) / 2) + lineWidth
  const lineRight = lineLeft + lineWidth
  ctx.fillRect(lineRight - dashLength, lineStart(pen, openY), dashLength, lineWidth)
  ctx.fillRect(lineLeft, lineStart(pen, closeY), dashLength, lineWidth)
}

kLineRenderers.register([webChart_KLineType.BARCHART], webchart_kLine_barsChart)
