/** The price label: a box above a point, with the price of the point and a tail that leads to it. */
import { getValueByY } from '../axes/priceScale'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type HitRect, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { canvasFillText, getTextareaSize } from '../paint/textBox'
import { traceBox } from '../paint/textBubble'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfText, paintBox, type TextBoxOptions } from './shared/textDrawing'

/** The top of the box is this distance in px, plus the font size, above the point. */
const textDistance = 30

/** Returns the tail: a thin triangle from the bottom edge of the box down to the point (x, y). */
function tailOf({ x, y }: Point, box: HitRect, [, , , lowerLeftRadius = 0]: readonly number[]) {
  const bottom = box.y + box.height
  // Where the bottom edge begins, to the right of the rounded corner.
  const edgeStart = box.x + lowerLeftRadius
  // Clockwise. At the edge, the tail is 8 px wide.
  const path = [
    { x: edgeStart + 12, y: bottom },
    // The tip is about 2 px wide, and ends just above the point.
    { x: x + 4, y: y - 4 },
    { x: x + 2.5, y: y - 2 },
    { x: x + 2, y: y - 4 },
    { x: edgeStart + 4, y: bottom },
  ]
  // Part 4 of the border is the bottom edge.
  return { borderPart: 4, path }
}

const priceLabel: DrawTool<TextBoxOptions> = {
  bounds: boundsOfText,
  draw(ctx, drawing, panel) {
    const [point] = drawing.points
    const { fontSize = 12, borderRadiusList: radii = [] } = drawing
    const price = getValueByY(point.y, panel)
    const { clientWidth: width, clientHeight: height } = getTextareaSize(price, drawing)
    // The box begins straight above the point, and extends to the right.
    const top = point.y - textDistance - fontSize
    const box = { x: point.x, y: top, width, height }

    // A box with square corners has no tail.
    traceBox(ctx, box, radii, radii.length > 0 ? tailOf(point, box, radii) : undefined)
    paintBox(ctx, drawing)
    _draw_all_inflextion_point(ctx, drawing)
    canvasFillText(ctx, box.x, box.y, price, drawing)
    setHitShapes(drawing, [box])
  },
}

drawToolModules.register([webChart_ToolType.PRICE_LABEL], priceLabel)
