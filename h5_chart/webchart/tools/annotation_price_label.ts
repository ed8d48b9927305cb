/** The price label: the price at its point, in a box with a spike down to it. */
import { getValueByY } from '../axes/priceScale'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { recordHits } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { canvasFillText, getTextareaSize } from '../paint/textBox'
import { traceBox } from '../paint/textBubble'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { type BoxedText, boundsOfText, paintBox } from './shared/textDrawing'

/** px from the point up to the first line's foot. */
const rise = 30

const priceLabel: DrawTool<BoxedText> = {
  bounds: boundsOfText,
  draw(ctx, drawing, panel) {
    const [{ x, y }] = drawing.points
    const { fontSize = 12, borderRadiusList: radii = [] } = drawing
    const price = getValueByY(y, panel)
    const { clientWidth: width, clientHeight: height } = getTextareaSize(price, drawing)
    const box = { x, y: y - rise - fontSize, width, height }
    const bottom = box.y + height
    const start = x + (radii[3] ?? 0)
    const spike = [
      { x: start + 12, y: bottom },
      { x: x + 4, y: y - 4 },
      { x: x + 2.5, y: y - 2 },
      { x: x + 2, y: y - 4 },
      { x: start + 4, y: bottom },
    ]
    traceBox(ctx, box, radii, radii.length > 0 ? { side: 4, path: spike } : undefined)
    paintBox(ctx, drawing)
    _draw_all_inflextion_point(ctx, drawing)
    canvasFillText(ctx, box.x, box.y, price, drawing)
    recordHits(drawing, [box])
  },
}

drawToolModules.register([webChart_ToolType.PRICE_LABEL], priceLabel)
