/** The signpost: a text over or under a bar, on a stem from the bar's high or low. */

import { getYaxisValue } from '../axes/priceScale'
import { getElementByX } from '../axes/viewport'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { inkOn } from '../paint/colours'
import { plotArea } from '../paint/geometry'
import { type HitSegment, recordHits } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import { canvasFillText, getTextareaSize } from '../paint/textBox'
import { traceBox } from '../paint/textBubble'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { strokeSegments } from './shared/strokes'
import { besideBorder, hintOf, paintBox, styleOn, type TextOptions } from './shared/textDrawing'
import { layFieldOver } from './shared/textEditor'

/** Where the stem begins and ends, and the top of a box of this height at its end. */
interface Post {
  readonly start: number
  readonly end: number
  readonly top: number
}

/** `high` and `low`: the rows of the bar's ends. The box goes as far as the point, and never covers the bar. */
export function postAtBar(y: number, height: number, high: number, low: number): Post {
  if (y > low) {
    const end = Math.max(low, y - height)
    return { start: low, end, top: end }
  }
  const end = Math.min(high, y + height)
  return { start: high, end, top: end - height }
}

/** Without a bar the stem stands on the foot of the plot. */
function getSignpostEndPoint({ x, y }: Point, height: number, panel: _PanelParam): Post {
  const bar = panel.panel_type === webChartPanelType.main ? getElementByX(x, panel).e : undefined
  if (bar) return postAtBar(y, height, getYaxisValue(bar.h, panel), getYaxisValue(bar.l, panel))
  return { start: plotArea(panel).bottom, end: y, top: y - height }
}

function layout(drawing: Drawing<TextOptions>, panel: _PanelParam) {
  const text = drawing.value || hintOf(drawing)
  const style = styleOn(panel, drawing)
  const { clientWidth: width, clientHeight: height } = getTextareaSize(text, style)
  return { text, style, width, height, ...getSignpostEndPoint(drawing.points[0], height, panel) }
}

const signpost: DrawTool<TextOptions> = {
  draw(ctx, drawing, panel) {
    const [{ x, ing }] = drawing.points
    const { text, style, width, height, start, end, top } = layout(drawing, panel)
    const box = { x: besideBorder(x, width, panel), y: top, width, height }
    const stem: HitSegment = [
      { x, y: start },
      { x, y: end },
    ]
    const { showBg, showBorder, fillColor, lineWidth } = drawing
    const lineColor = inkOn(panel._themeOption.backgroundColor, drawing.lineColor ?? '')
    strokeSegments(ctx, { lineColor: showBg && !showBorder ? fillColor : lineColor, lineWidth }, [stem])
    traceBox(ctx, box)
    paintBox(ctx, { ...drawing, lineColor })
    if (ing) _draw_single_inflection_point(ctx, drawing, x, end)
    if (drawing.isEditing) layFieldOver(drawing, panel, box, { hasBox: true, isBound: true })
    else canvasFillText(ctx, box.x, box.y, text, style)
    recordHits(drawing, [stem, box])
  },
  grip: (drawing, panel) => ({ x: drawing.points[0].x, y: layout(drawing, panel).end }),
}

drawToolModules.register([webChart_ToolType.SIGNPOST], signpost)
