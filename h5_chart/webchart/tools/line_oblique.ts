/**
 * Lines through two points: the trend line, and its kin that go on beyond their points, tell more of what lies between them,
 * or end in an arrow. Their options tell them apart.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { priceTagsAtPoints } from '../paint/axisTags'
import { type Area, endOfRay, plotArea } from '../paint/geometry'
import { type HitRect, isMouseIn, isOnShape, recordHits } from '../paint/hit'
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
  /** px between the points, of a line that keeps them on the screen. */
  distance?: number
}

/** The line without its handles. False when the points lie on each other: there is no line then. */
export function paintLine(ctx: CanvasRenderingContext2D, drawing: Drawing<LineOptions>, panel: _PanelParam): boolean {
  const [p1, p2] = drawing.points
  drawing.assistEraser = []
  recordHits(drawing, [])
  if (p1.x === p2.x && p1.y === p2.y) return false
  if (drawing.lineLeftArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawing, p2, p1)
  if (drawing.lineRightArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawing, p1, p2)

  const plot = plotArea(panel)
  const start = drawing.extendLeft ? endOfRay(p2, p1, plot) : p1
  const end = drawing.extendRight ? endOfRay(p1, p2, plot) : p2
  strokeSegments(ctx, drawing, [[start, end]])
  recordHits(drawing, [[start, end]])
  if (tellsInfo(drawing)) paintInfo(ctx, drawing, panel, plot)
  return true
}

export const tellsInfo = ({ alwaysShowInfo, points }: Drawing<LineOptions>): boolean =>
  alwaysShowInfo || points[0].ing === 1

function paintInfo(ctx: CanvasRenderingContext2D, drawing: Drawing<LineOptions>, panel: _PanelParam, plot: Area): void {
  const [p1, p2] = drawing.points
  const lines = infoLines(drawing, statisticsOf(drawing, panel))
  if (lines.length > 0) drawInfoBox(ctx, drawing, lines, plot)
  if (drawing.showCenter && p1.ing) {
    _draw_single_inflection_point(ctx, drawing, (p1.x + p2.x) / 2, (p1.y + p2.y) / 2)
  }
}

/** px around a point for its handle, an arrow and the angle, and for the box that tells of the line. */
const [handle, infoBox] = [120, 500]

export const boundsOfLine: DrawTool<LineOptions>['bounds'] = (line, places, width) => {
  const around = (tellsInfo(line) ? infoBox : handle) + (line.distance ?? 0)
  // Its price tags show from afar.
  const box = boundsAround(places, line.priceLabel ? Number.POSITIVE_INFINITY : around, around)
  const [start, end] = places
  if (!end || !(line.extendLeft || line.extendRight)) return box
  const rays: [Point, Point][] = []
  if (line.extendLeft) rays.push([end, start])
  if (line.extendRight) rays.push([start, end])
  return boundsOfRays(rays, box, width)
}

export const priceTags: DrawTool<LineOptions>['priceTags'] = (line) =>
  line.priceLabel ? priceTagsAtPoints(line) : undefined

const line: DrawTool<LineOptions> = {
  bounds: boundsOfLine,
  priceTags,
  draw(ctx, drawing, panel) {
    paintLine(ctx, drawing, panel)
    _draw_all_inflextion_point(ctx, drawing)
  },
}

/** The eraser takes the line by its info box, too. */
export const isEraserIn: DrawTool['isEraserIn'] = (x, y, drawing) =>
  isMouseIn(x, y, drawing) || (drawing.assistEraser as HitRect[]).some((box) => isOnShape(x, y, box))

drawToolModules.register([T.SLASH, T.RAY, T.INFO_LINE, T.EXTENDED_LINE], { ...line, isEraserIn })
drawToolModules.register([T.ARROW], line)
