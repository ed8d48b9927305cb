/**
 * Lines through two points: the trend line, and its kin that go on beyond their points, tell more of what lies between them,
 * or end in an arrow. Their options tell them apart.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { editGraph } from '../paint/dragStep'
import { type HitRect, isMouseIn, isMouseOnRect } from '../paint/hit'
import { _draw_all_inflextion_point, _draw_single_inflection_point, drawLineArrow } from '../paint/primitives'
import type { _PanelParam, DrawObj } from '../state/records'
import { webChart_LineArrow } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { drawInfoBox, infoLines } from './infoBox'
import { endOfRay, type PlotArea, plotOn } from './plotArea'
import { getInfoByPoints } from './statistics'
import { strokeLine } from './strokes'

/** The line without its handles. False when the points lie on each other: there is no line then. */
export function paintLine(ctx: CanvasRenderingContext2D, drawObj: DrawObj, panel: _PanelParam): boolean {
  const [p1, p2] = drawObj.points
  drawObj.assistEraser = []
  if (p1.x === p2.x && p1.y === p2.y) return false
  if (drawObj.lineLeftArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawObj, p2, p1)
  if (drawObj.lineRightArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawObj, p1, p2)

  const plot = plotOn(ctx, panel)
  const start = drawObj.extendLeft ? endOfRay(p2, p1, plot) : p1
  const end = drawObj.extendRight ? endOfRay(p1, p2, plot) : p2
  strokeLine(ctx, drawObj, start, end)
  drawObj.assistSelect = [[start, end].map(({ x, y }) => ({ x, y }))]
  if (tellsInfo(drawObj)) paintInfo(ctx, drawObj, panel, plot)
  return true
}

export const tellsInfo = ({ alwaysShowInfo, points }: DrawObj): boolean => alwaysShowInfo || points[0].ing === 1

function paintInfo(ctx: CanvasRenderingContext2D, drawObj: DrawObj, panel: _PanelParam, plot: PlotArea): void {
  const [p1, p2] = drawObj.points
  if (drawObj.showCenter && p1.ing) {
    _draw_single_inflection_point(ctx, drawObj, (p1.x + p2.x) / 2, (p1.y + p2.y) / 2)
  }
  const lines = infoLines(drawObj, getInfoByPoints(ctx, drawObj, panel))
  if (lines.length > 0) drawInfoBox(ctx, drawObj, lines, plot)
}

const draw: DrawTool['draw'] = (ctx, drawObj, panel) => {
  paintLine(ctx, drawObj, panel)
  _draw_all_inflextion_point(ctx, drawObj)
}

/** The eraser takes the line by its info box, too. */
export const isEraserIn: DrawTool['isEraserIn'] = (x, y, drawObj) => {
  const [box] = drawObj.assistEraser as HitRect[]
  return isMouseIn(x, y, drawObj) || (box && isMouseOnRect(x, y, box.x, box.y, box.width, box.height))
}

export const line_oblique: DrawTool = {
  draw,
  drawInEditMode: (ctx, drawObj, panel, dx, dy) => editGraph(ctx, drawObj, panel, dx, dy, draw),
  isMouseIn,
}

drawToolModules.register([T.SLASH, T.RAY, T.INFO_LINE, T.EXTENDED_LINE], { ...line_oblique, isEraserIn })
drawToolModules.register([T.ARROW], line_oblique)
