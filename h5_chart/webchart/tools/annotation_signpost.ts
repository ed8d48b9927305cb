/** The signpost: a text above or below a bar, with a stem to the bar's high or low. */

import { getYaxisValue } from '../axes/priceScale'
import { getElementByX } from '../axes/viewport'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { getVisibleLineColour } from '../paint/colours'
import { plotArea } from '../paint/geometry'
import { type HitSegment, setHitShapes } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import { canvasFillText, getTextareaSize } from '../paint/textBox'
import { traceBox } from '../paint/textBubble'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { strokeSegments } from './shared/strokes'
import { leftEdgeInPlot, paintBox, placeholderOf, styleForPanel, type TextOptions } from './shared/textDrawing'
import { placeFieldOver } from './shared/textEditor'

/** The y positions of both ends of the stem, and of the top of the text box at its end. */
interface Stem {
  readonly startY: number
  readonly endY: number
  readonly boxTop: number
}

/**
 * Returns the stem from a bar to a text box. `highY` and `lowY` are the y positions of the bar's high and low. The box
 * begins at `boxAnchorY` and extends towards the bar, unless it would cover the bar.
 */
export function stemAtBar(boxAnchorY: number, boxHeight: number, highY: number, lowY: number): Stem {
  if (boxAnchorY > lowY) {
    const endY = Math.max(lowY, boxAnchorY - boxHeight)
    return { startY: lowY, endY, boxTop: endY }
  }
  const endY = Math.min(highY, boxAnchorY + boxHeight)
  return { startY: highY, endY, boxTop: endY - boxHeight }
}

/** Returns the stem of a signpost. If there is no bar at its point, the stem begins at the bottom of the plot. */
function getSignpostEndPoint({ x, y }: Point, height: number, panel: _PanelParam): Stem {
  const bar = panel.panel_type === webChartPanelType.main ? getElementByX(x, panel).e : undefined
  if (bar) return stemAtBar(y, height, getYaxisValue(bar.h, panel), getYaxisValue(bar.l, panel))
  return { startY: plotArea(panel).bottom, endY: y, boxTop: y - height }
}

function signpostLayout(drawing: Drawing<TextOptions>, panel: _PanelParam) {
  const text = drawing.value || placeholderOf(drawing)
  const style = styleForPanel(panel, drawing)
  const { clientWidth: width, clientHeight: height } = getTextareaSize(text, style)
  return { text, style, width, height, ...getSignpostEndPoint(drawing.points[0], height, panel) }
}

const signpost: DrawTool<TextOptions> = {
  draw(ctx, drawing, panel) {
    const [{ x, ing }] = drawing.points
    const { text, style, width, height, startY, endY, boxTop } = signpostLayout(drawing, panel)
    const box = { x: leftEdgeInPlot(x, width, panel), y: boxTop, width, height }
    const stem: HitSegment = [
      { x, y: startY },
      { x, y: endY },
    ]
    const { showBg, showBorder, fillColor, lineWidth } = drawing
    const lineColor = getVisibleLineColour(panel._themeOption.backgroundColor, drawing.lineColor ?? '')
    strokeSegments(ctx, { lineColor: showBg && !showBorder ? fillColor : lineColor, lineWidth }, [stem])
    traceBox(ctx, box)
    paintBox(ctx, { ...drawing, lineColor })
    if (ing) _draw_single_inflection_point(ctx, drawing, x, endY)
    if (drawing.isEditing) placeFieldOver(drawing, panel, box, { isBoxPainted: true, isPositionFixed: true })
    else canvasFillText(ctx, box.x, box.y, text, style)
    setHitShapes(drawing, [stem, box])
  },
  moveHandle: (drawing, panel) => ({ x: drawing.points[0].x, y: signpostLayout(drawing, panel).endY }),
}

drawToolModules.register([webChart_ToolType.SIGNPOST], signpost)
