/**
 * The trend line, the ray, the extended line, the info line and the arrow: lines through two points. They share their
 * code, and differ in their default options.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { priceTagsAtPoints } from '../paint/axisTags'
import { endOfRay, middleOf, plotArea } from '../paint/geometry'
import { type HitRect, isMouseIn, isOnShape, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { type ArrowOptions, paintArrowHeads } from './shared/arrows'
import { boundsAround, boundsOfRays } from './shared/bounds'
import { paintHandles } from './shared/handles'
import { drawInfoBox, type InfoOptions, infoLines } from './shared/infoBox'
import { statisticsOf } from './shared/statistics'
import { extendSegment, strokeSegments } from './shared/strokes'

export interface LineOptions extends InfoOptions, ArrowOptions {
  extendLeft: boolean
  extendRight: boolean
  showCenter: boolean
  alwaysShowInfo: boolean
  priceLabel?: boolean
  /** For angle lines only: the distance between the points in px, which stays the same on the screen. */
  distance?: number
}

/** Whether the points of a line are at different positions. Otherwise, there is no line to paint. */
export const hasLength = ({ points: [p1, p2] }: Drawing): boolean => p1.x !== p2.x || p1.y !== p2.y

/** Paints the line with its arrows and its info box, but without the handles of its points. */
export function paintLine(ctx: CanvasRenderingContext2D, drawing: Drawing<LineOptions>, panel: _PanelParam): void {
  const [p1, p2] = drawing.points
  // `drawInfoBox` records the visible box for the eraser.
  drawing.assistEraser = []
  setHitShapes(drawing, [])
  if (!hasLength(drawing)) return

  const plot = plotArea(panel)
  const line = extendSegment([p1, p2], drawing, plot, endOfRay)
  paintArrowHeads(ctx, drawing, drawing.points)
  strokeSegments(ctx, drawing, [line])
  setHitShapes(drawing, [line])

  // Without info, the line isn't selected, so it has no handle in the middle either.
  if (!isInfoVisible(drawing)) return
  const info = infoLines(drawing, statisticsOf(drawing, panel))
  if (info.length > 0) drawInfoBox(ctx, drawing, info, plot)
  if (drawing.showCenter) paintHandles(ctx, drawing, [middleOf(p1, p2)])
}

export const isInfoVisible = ({ alwaysShowInfo, points }: Drawing<LineOptions>): boolean =>
  alwaysShowInfo || points[0].ing === 1

/** Space in px around a point for its handle, an arrow and the angle. */
const handleMargin = 120
/** Space in px around a point for the info box. */
const infoBoxMargin = 500

const boundsOfLine: DrawTool<LineOptions>['bounds'] = (line, positions, panelWidth) => {
  // An angle line ends `distance` px from its first point, wherever the time and price of its second point are.
  const margin = (isInfoVisible(line) ? infoBoxMargin : handleMargin) + (line.distance ?? 0)
  // The price tags are visible even if the line is far to the left or right of the panel.
  const marginX = line.priceLabel ? Number.POSITIVE_INFINITY : margin
  const pointBounds = boundsAround(positions, marginX, margin)
  const [start, end] = positions
  const isExtended = line.extendLeft || line.extendRight
  if (!end || !isExtended) return pointBounds

  const rays: [Point, Point][] = []
  if (line.extendLeft) rays.push([end, start])
  if (line.extendRight) rays.push([start, end])
  return boundsOfRays(rays, pointBounds, panelWidth)
}

const arrowTool: DrawTool<LineOptions> = {
  bounds: boundsOfLine,
  priceTags: (line) => (line.priceLabel ? priceTagsAtPoints(line) : undefined),
  draw(ctx, drawing, panel) {
    paintLine(ctx, drawing, panel)
    _draw_all_inflextion_point(ctx, drawing)
  },
}

export const trendLineTool: DrawTool<LineOptions> = {
  ...arrowTool,
  /** Hit test of the eraser, which also hits the info box. */
  isEraserIn(x, y, drawing) {
    const infoBoxes = drawing.assistEraser as HitRect[]
    return isMouseIn(x, y, drawing) || infoBoxes.some((box) => isOnShape(x, y, box))
  },
}

drawToolModules.register([T.SLASH, T.RAY, T.INFO_LINE, T.EXTENDED_LINE], trendLineTool)
drawToolModules.register([T.ARROW], arrowTool)
