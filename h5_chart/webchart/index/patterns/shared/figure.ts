/**
 * Paints the figures of chart patterns, which are lines and translucent areas over the candles, and does their hit
 * tests. A touch has to be on a line or an area, not only near it, because patterns cover much of the chart and would
 * get the touches for everything else.
 */
import { getStyleFromIndexObj } from '../../../objects/indicatorOptions'
import { getFillColorByLineColor } from '../../../paint/colours'
import { isPointInPolygon3 } from '../../../paint/geometry'
import { isMouseOnLine } from '../../../paint/hit'
import { setContext, setLineStyle } from '../../../paint/lineStyle'
import { objSelAssistMap } from '../../../state/engine'
import type { DrawObj, PaintedLine, PatternLine, Point } from '../../../state/records'
import { webchart_resetLineStyle } from '../../shared/painters'

type Corners = readonly Point[]

/** The lines and areas of a pattern, in panel pixels. */
export interface PatternFigure {
  /** Lines that are painted. */
  readonly lines: readonly Corners[]
  /** Lines that can be hit, painted or not. Default: the painted ones. */
  readonly hitLines?: readonly Corners[]
  /** Area that is painted and can be hit. */
  readonly area?: Corners
  /** Area that is painted, but can't be hit. A little more opaque than `area`. */
  readonly paintOnlyArea?: Corners
}

/** Draws a line to the next corner. Returns itself, so that calls can be chained. */
type LineTo = (x: number, y: number) => LineTo

/**
 * Starts a line in the current path. The returned function draws to the next corner and records
 * each segment in `lines`.
 */
export function recordAndDrawLine(ctx: CanvasPath, lines: PatternLine[], width: number, x: number, y: number): LineTo {
  let lastCorner = { x, y }
  ctx.moveTo(x, y)
  const lineTo: LineTo = (x1, y1) => {
    ctx.lineTo(x1, y1)
    lines.push({ ...lastCorner, x1, y1, lineWidth: width })
    lastCorner = { x: x1, y: y1 }
    // For the next corner: `lineTo(x1, y1)(x2, y2)`.
    return lineTo
  }
  return lineTo
}

/** Adds a line to the current path. */
function traceLine(ctx: CanvasPath, corners: Corners): void {
  ctx.moveTo(corners[0].x, corners[0].y)
  for (let k = 1; k < corners.length; k++) ctx.lineTo(corners[k].x, corners[k].y)
}

/** Returns the segments between successive corners. */
function segmentsOf(corners: Corners): PaintedLine[] {
  const segments: PaintedLine[] = []
  for (let k = 1; k < corners.length; k++) {
    const from = corners[k - 1]
    const to = corners[k]
    segments.push({ x: from.x, y: from.y, x1: to.x, y1: to.y })
  }
  return segments
}

/** Adds a closed outline to the current path, and records its edges as one polygon. */
export function recordAndDrawPolygon(ctx: CanvasPath, polygons: PaintedLine[][], corners: Corners): void {
  const firstCorner = corners[0]
  const lastCorner = corners[corners.length - 1]
  const isClosed = firstCorner.x === lastCorner.x && firstCorner.y === lastCorner.y
  const outline = isClosed ? corners : [...corners, firstCorner]
  traceLine(ctx, outline)
  polygons.push(segmentsOf(outline))
}

/** Fills an area. Adds its outline to `hitAreas`, if given. */
function fillArea(ctx: CanvasRenderingContext2D, corners: Corners, color?: string, hitAreas: PaintedLine[][] = []) {
  setContext(ctx, { fillStyle: color })
  ctx.beginPath()
  recordAndDrawPolygon(ctx, hitAreas, corners)
  ctx.fill()
}

/** Paints the patterns of an indicator in its style. From now on, only these patterns can be hit. */
export function paintFigures(ctx: CanvasRenderingContext2D, obj: DrawObj, figures: readonly PatternFigure[]): void {
  // These lists get the shapes for hit tests while the patterns are painted.
  const hitSegments: PatternLine[] = []
  const hitAreas: PaintedLine[][] = []
  objSelAssistMap[obj.name] = { lines: hitSegments, polygon: hitAreas }
  if (figures.length === 0) return

  const { lineColor, lineWidth = 1, lineStyle } = getStyleFromIndexObj(obj).line
  setContext(ctx, { strokeStyle: lineColor, lineWidth })
  setLineStyle(ctx, lineStyle, lineWidth)
  ctx.beginPath()
  for (const { lines, hitLines = lines } of figures) {
    for (const line of lines) traceLine(ctx, line)
    for (const segment of hitLines.flatMap(segmentsOf)) hitSegments.push({ ...segment, lineWidth })
  }
  ctx.stroke()
  webchart_resetLineStyle(ctx)

  for (const { area, paintOnlyArea } of figures) {
    if (area) fillArea(ctx, area, getFillColorByLineColor(lineColor, 20), hitAreas)
    if (paintOnlyArea) fillArea(ctx, paintOnlyArea, getFillColorByLineColor(lineColor, 27))
  }
}

export function hitTestFigures(x: number, y: number, obj: DrawObj): boolean {
  const { lines = [], polygon: polygons = [] } = objSelAssistMap[obj.name] ?? {}
  const isOnLine = (line: PatternLine) => isMouseOnLine(x, y, line.x, line.y, line.x1, line.y1, line.lineWidth)
  const isInArea = (edges: PaintedLine[]) => isPointInPolygon3({ x, y }, edges)
  const isHit = lines.some(isOnLine) || polygons.some(isInArea)
  // No part of a pattern can be dragged.
  if (isHit) obj.edit_status = ''
  return isHit
}
