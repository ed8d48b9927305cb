/**
 * The trend line, the ray, the extended line, the info line and the arrow: lines through two points. They share their
 * code, and differ in their default options.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { priceTagsAtPoints } from '../paint/axisTags'
import { type Area, endOfRay, plotArea } from '../paint/geometry'
import { type HitRect, isMouseIn, isOnShape, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point, _draw_single_inflection_point, drawLineArrow } from '../paint/primitives'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_LineArrow } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsAround, boundsOfRays } from './shared/bounds'
import { drawInfoBox, type InfoOptions, infoLines } from './shared/infoBox'
import { statisticsOf } from './shared/statistics'
import { strokeSegments } from './shared/strokes'

export interface LineOptions extends InfoOptions {
  lineLeftArrow?: number
  lineRightArrow?: number
  extendLeft: boolean
  extendRight: boolean
  showCenter: boolean
  alwaysShowInfo: boolean
  priceLabel?: boolean
  /** For angle lines only: the distance between the points in px, which stays the same on the screen. */
  distance?: number
}

/**
 * Paints the line without the handles of its points. Paints nothing and returns false if both points
 * are at the same position.
 */
export function paintLine(ctx: CanvasRenderingContext2D, drawing: Drawing<LineOptions>, panel: _PanelParam): boolean {
  const [p1, p2] = drawing.points
  drawing.assistEraser = []
  setHitShapes(drawing, [])
  if (p1.x === p2.x && p1.y === p2.y) return false
  if (drawing.lineLeftArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawing, p2, p1)
  if (drawing.lineRightArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawing, p1, p2)

  const plot = plotArea(panel)
  const start = drawing.extendLeft ? endOfRay(p2, p1, plot) : p1
  const end = drawing.extendRight ? endOfRay(p1, p2, plot) : p2
  strokeSegments(ctx, drawing, [[start, end]])
  setHitShapes(drawing, [[start, end]])
  if (isInfoVisible(drawing)) paintInfo(ctx, drawing, panel, plot)
  return true
}

export const isInfoVisible = ({ alwaysShowInfo, points }: Drawing<LineOptions>): boolean =>
  alwaysShowInfo || points[0].ing === 1

function paintInfo(ctx: CanvasRenderingContext2D, drawing: Drawing<LineOptions>, panel: _PanelParam, plot: Area): void {
  const [p1, p2] = drawing.points
  const lines = infoLines(drawing, statisticsOf(drawing, panel))
  if (lines.length > 0) drawInfoBox(ctx, drawing, lines, plot)
  if (drawing.showCenter && p1.ing) {
    _draw_single_inflection_point(ctx, drawing, (p1.x + p2.x) / 2, (p1.y + p2.y) / 2)
  }
}

/** Space in px around a point for its handle, an arrow and the angle, and space in px for the info box. */
const [handleMargin, infoBoxMargin] = [120, 500]

export const boundsOfLine: DrawTool<LineOptions>['bounds'] = (line, positions, panelWidth) => {
  const margin = (isInfoVisible(line) ? infoBoxMargin : handleMargin) + (line.distance ?? 0)
  // The price tags are visible even if the line is far to the left or right of the panel.
  const pointBounds = boundsAround(positions, line.priceLabel ? Number.POSITIVE_INFINITY : margin, margin)
  const [start, end] = positions
  if (!end || !(line.extendLeft || line.extendRight)) return pointBounds
  const rays: [Point, Point][] = []
  if (line.extendLeft) rays.push([end, start])
  if (line.extendRight) rays.push([start, end])
  return boundsOfRays(rays, pointBounds, panelWidth)
}

export const priceTags: DrawTool<LineOptions>['priceTags'] = (line) =>
  line.priceLabel ? priceTagsAtPoints(line) : undefined

const lineTool: DrawTool<LineOptions> = {
  bounds: boundsOfLine,
  priceTags,
  draw(ctx, drawing, panel) {
    paintLine(ctx, drawing, panel)
    _draw_all_inflextion_point(ctx, drawing)
  },
}

/** Hit test of the eraser, which also hits the info box. */
export const isEraserIn: DrawTool['isEraserIn'] = (x, y, drawing) =>
  isMouseIn(x, y, drawing) || (drawing.assistEraser as HitRect[]).some((box) => isOnShape(x, y, box))

drawToolModules.register([T.SLASH, T.RAY, T.INFO_LINE, T.EXTENDED_LINE], { ...lineTool, isEraserIn })
drawToolModules.register([T.ARROW], lineTool)
