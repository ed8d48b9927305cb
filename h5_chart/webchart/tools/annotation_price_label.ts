/** The price label: a box above a point, with the price of the point and a tail that leads to it. */
import { getValueByY } from '../axes/priceScale'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { canvasFillText, getTextareaSize } from '../paint/textBox'
import { traceBox } from '../paint/textBubble'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfText, paintBox, type TextBoxOptions } from './shared/textDrawing'

/** The top of the box is this distance in px, plus the font size, above the point. */
const textDistance = 30

const priceLabel: DrawTool<TextBoxOptions> = {
  bounds: boundsOfText,
  draw(ctx, drawing, panel) {
    const [{ x, y }] = drawing.points
    const { fontSize = 12, borderRadiusList: radii = [] } = drawing
    const price = getValueByY(y, panel)
    const { clientWidth: width, clientHeight: height } = getTextareaSize(price, drawing)
    const box = { x, y: y - textDistance - fontSize, width, height }
    const bottom = box.y + height
    const tailX = x + (radii[3] ?? 0)
    const tail = [
      { x: tailX + 12, y: bottom },
      { x: x + 4, y: y - 4 },
      { x: x + 2.5, y: y - 2 },
      { x: x + 2, y: y - 4 },
      { x: tailX + 4, y: bottom },
    ]
    traceBox(ctx, box, radii, radii.length > 0 ? { borderPart: 4, path: tail } : undefined)
    paintBox(ctx, drawing)
    _draw_all_inflextion_point(ctx, drawing)
    canvasFillText(ctx, box.x, box.y, price, drawing)
    setHitShapes(drawing, [box])
  },
}

drawToolModules.register([webChart_ToolType.PRICE_LABEL], priceLabel)
