/** The signpost: a text above or below a bar, with a stem to the bar's high or low. */

import { getYaxisValue } from '../axes/priceScale'
import { getElementByX } from '../axes/viewport'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { getVisibleLineColour } from '../paint/colours'
import { plotArea } from '../paint/geometry'
import { setHitShapes } from '../paint/hit'
import { canvasFillText, getTextareaSize } from '../paint/textBox'
import { traceBox } from '../paint/textBubble'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { paintHandles } from './shared/handles'
import { strokeSegments, verticalLine } from './shared/strokes'
import { leftEdgeInPlot, paintBox, placeholderOf, styleForPanel, type TextOptions } from './shared/textDrawing'
import { placeFieldOver } from './shared/textEditor'

/**
 * Returns the y positions of both ends of the stem from a bar to a text box, and of the top of the box. `highY` and
 * `lowY` are the y positions of the bar's high and low. The box begins at `boxAnchorY` and extends towards the bar,
 * unless it would cover the bar.
 */
export function stemAtBar(boxAnchorY: number, boxHeight: number, highY: number, lowY: number) {
  const isBoxBelowBar = boxAnchorY > lowY
  if (isBoxBelowBar) {
    const boxTop = Math.max(lowY, boxAnchorY - boxHeight)
    return { startY: lowY, endY: boxTop, boxTop }
  }
  const boxBottom = Math.min(highY, boxAnchorY + boxHeight)
  return { startY: highY, endY: boxBottom, boxTop: boxBottom - boxHeight }
}

/** Returns the stem of a signpost. If there is no bar at its point, the stem begins at the bottom of the plot. */
function getSignpostEndPoint({ x, y }: Point, height: number, panel: _PanelParam) {
  const isMainPanel = panel.panel_type === webChartPanelType.main
  const bar = isMainPanel ? getElementByX(x, panel).e : undefined
  if (!bar) return { startY: plotArea(panel).bottom, endY: y, boxTop: y - height }
  const highY = getYaxisValue(bar.h, panel)
  const lowY = getYaxisValue(bar.l, panel)
  return stemAtBar(y, height, highY, lowY)
}

function signpostLayout(drawing: Drawing<TextOptions>, panel: _PanelParam) {
  const text = drawing.value || placeholderOf(drawing)
  const style = styleForPanel(panel, drawing)
  const { clientWidth: width, clientHeight: height } = getTextareaSize(text, style)
  const stem = getSignpostEndPoint(drawing.points[0], height, panel)
  return { text, style, width, height, ...stem }
}

/** Returns the colour of the stem: that of the border, or of the background if there is no border. */
const stemColour = ({ showBg, showBorder, fillColor }: Drawing<TextOptions>, borderColour: string): string =>
  showBg && !showBorder ? fillColor : borderColour

const signpost: DrawTool<TextOptions> = {
  draw(ctx, drawing, panel) {
    const [{ x }] = drawing.points
    const { text, style, width, height, startY, endY, boxTop } = signpostLayout(drawing, panel)
    const box = { x: leftEdgeInPlot(x, width, panel), y: boxTop, width, height }
    const stem = verticalLine(x, startY, endY)
    const borderColour = getVisibleLineColour(panel._themeOption.backgroundColor, drawing.lineColor ?? '')

    strokeSegments(ctx, { lineColor: stemColour(drawing, borderColour), lineWidth: drawing.lineWidth }, [stem])
    traceBox(ctx, box)
    paintBox(ctx, { ...drawing, lineColor: borderColour })
    paintHandles(ctx, drawing, [{ x, y: endY }])
    if (drawing.isEditing) placeFieldOver(drawing, panel, box, { isBoxPainted: true, isPositionFixed: true })
    else canvasFillText(ctx, box.x, box.y, text, style)
    setHitShapes(drawing, [stem, box])
  },
  moveHandle: (drawing, panel) => ({ x: drawing.points[0].x, y: signpostLayout(drawing, panel).endY }),
}

drawToolModules.register([webChart_ToolType.SIGNPOST], signpost)
