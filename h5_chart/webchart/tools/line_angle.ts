/**
 * The angle line: a trend line that keeps its angle and its length on the screen, even if the zoom or
 * the price scale changes.
 */
import { getValueByY } from '../axes/priceScale'
import { drawToolModules } from '../objects/kinds'
import { setContext, setLineStyle } from '../paint/lineStyle'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { _PanelParam, Drawing } from '../state/records'
import { webChart_DrawObjStatus, webChart_LineType } from '../vocabulary/enumerations'
import { primaryColor } from '../vocabulary/primaryColor'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { hasLength, isInfoVisible, type LineOptions, paintLine, trendLineTool } from './line_oblique'
import { angleBetween } from './shared/statistics'

interface AngleOptions extends LineOptions {
  /** The angle in degrees. Undefined before the line is painted for the first time. */
  angle?: number
  _isDraging?: boolean
}

const arcRadius = 50
const toRadians = (degrees: number): number => (degrees * Math.PI) / 180

function draw(ctx: CanvasRenderingContext2D, drawing: Drawing<AngleOptions>, panel: _PanelParam): void {
  if (keepsAngle(drawing)) moveSecondPoint(drawing, panel)
  // A selected line shows its info. Before the user selects it, a line without a stored angle only follows its points.
  else if (isInfoVisible(drawing) && hasLength(drawing)) storeAngle(drawing)
  paintLine(ctx, drawing, panel)
  if (hasLength(drawing)) paintAngle(ctx, drawing)
  _draw_all_inflextion_point(ctx, drawing)
}

/** Stores the current angle and length, which later paints restore. */
function storeAngle(drawing: Drawing<AngleOptions>): void {
  const [p1, p2] = drawing.points
  Object.assign(drawing, { angle: angleBetween(p1, p2), distance: Math.hypot(p2.x - p1.x, p2.y - p1.y) })
}

/**
 * Whether the line must keep its angle and its length. False before they are stored, and while the user creates the
 * line or drags one of its points.
 */
function keepsAngle({ angle, distance, status, edit_status, _isDraging }: Drawing<AngleOptions>): boolean {
  const isPointDragged = _isDraging === true && edit_status !== 'move'
  const isChanging = status === webChart_DrawObjStatus.new_one || isPointDragged
  return angle !== undefined && Boolean(distance) && !isChanging
}

/** Moves point 2 to the stored angle and distance from point 1. If the angle is 0, point 2 keeps its time. */
function moveSecondPoint({ points, angle = 0, distance = 0 }: Drawing<AngleOptions>, panel: _PanelParam): void {
  const [p1, p2] = points
  if (angle !== 0) p2.x = p1.x + distance * Math.cos(toRadians(angle))
  p2.y = p1.y - distance * Math.sin(toRadians(angle))
  p2.yPrice = getValueByY(p2.y, panel)
}

function paintAngle(ctx: CanvasRenderingContext2D, { points: [p1, p2], lineColor }: Drawing): void {
  const { x, y } = p1
  const angle = angleBetween(p1, p2)
  setContext(ctx, { strokeStyle: lineColor ?? '', lineWidth: 1 })
  setLineStyle(ctx, webChart_LineType.DOTTED, 1)
  ctx.beginPath()
  ctx.moveTo(x, y)
  ctx.lineTo(x + arcRadius, y)
  // Canvas angles count clockwise, so an upward angle is negative, and its arc is painted counter-clockwise.
  if (angle !== 0) ctx.arc(x, y, arcRadius, 0, -toRadians(angle), angle > 0)
  ctx.stroke()
  setContext(ctx, { fillStyle: primaryColor, font: '12px serif', textAlign: 'left', textBaseline: 'middle' })
  ctx.fillText(`${angle}°`, x + arcRadius + 10, y)
}

drawToolModules.register([webChart_ToolType.TREND_ANGLE], { ...trendLineTool, draw })
