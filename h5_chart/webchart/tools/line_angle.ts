/** The angle line: a trend line that keeps its angle and length on the screen, whatever the zoom and the price scale. */
import { getValueByY } from '../axes/priceScale'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { editGraph } from '../paint/dragStep'
import { isMouseIn } from '../paint/hit'
import { setContext, setLineStyle } from '../paint/lineStyle'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { _PanelParam, DrawObj } from '../state/records'
import { webChart_DrawObjStatus, webChart_LineType } from '../vocabulary/enumerations'
import { primaryColor } from '../vocabulary/primaryColor'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { isEraserIn, paintLine, tellsInfo } from './line_oblique'
import { cornerOn } from './plotArea'
import { angleBetween } from './statistics'

type Context = CanvasRenderingContext2D

const radius = 50
const toRadians = (degrees: number): number => (degrees * Math.PI) / 180

const draw: DrawTool['draw'] = (ctx, drawObj, panel) => {
  const { status, points } = drawObj
  const isInHand = status === webChart_DrawObjStatus.edit_ing || status === webChart_DrawObjStatus.new_one
  if (!isInHand && drawObj.angle && drawObj.distance) placeEnd(ctx, drawObj, panel)
  if (paintLine(ctx, drawObj, panel)) {
    const [p1, p2] = points
    const angle = angleBetween(p1, p2)
    if (tellsInfo(drawObj)) Object.assign(drawObj, { angle, distance: Math.hypot(p2.x - p1.x, p2.y - p1.y) })
    paintAngle(ctx, drawObj, angle)
  }
  _draw_all_inflextion_point(ctx, drawObj)
}

/** Puts the second point where the angle and the length want it. */
function placeEnd(ctx: Context, { points, angle, distance }: DrawObj, panel: _PanelParam): void {
  const [p1, p2] = points
  p2.x = p1.x + distance * Math.cos(toRadians(angle))
  p2.y = p1.y - distance * Math.sin(toRadians(angle))
  p2.yPrice = getValueByY(p2.y - cornerOn(ctx, panel).y, panel)
}

function paintAngle(ctx: Context, { points: [{ x, y }], lineColor }: DrawObj, angle: number): void {
  setContext(ctx, { strokeStyle: lineColor ?? '', lineWidth: 1 })
  setLineStyle(ctx, webChart_LineType.DOTTED, 1)
  ctx.beginPath()
  ctx.moveTo(x, y)
  ctx.lineTo(x + radius, y)
  if (angle !== 0) ctx.arc(x, y, radius, 0, -toRadians(angle), angle > 0)
  ctx.stroke()
  setContext(ctx, { fillStyle: primaryColor, font: '12px serif', textAlign: 'left', textBaseline: 'middle' })
  ctx.fillText(`${angle}°`, x + radius + 10, y)
}

export const line_angle: DrawTool = {
  draw,
  drawInEditMode: (ctx, drawObj, panel, dx, dy) => editGraph(ctx, drawObj, panel, dx, dy, draw),
  isMouseIn,
  isEraserIn,
}

drawToolModules.register([webChart_ToolType.TREND_ANGLE], line_angle)
