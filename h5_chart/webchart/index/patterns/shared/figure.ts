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
    return lineTo
  }
  return lineTo
}

/** Adds a closed outline to the current path, and records its edges as one polygon. */
export function recordAndDrawPolygon(ctx: CanvasPath, polygons: PaintedLine[][], corners: Corners): void {
  const firstCorner = corners[0]
  const lastCorner = corners[corners.length - 1]
  const isClosed = firstCorner.x === lastCorner.x && firstCorner.y === lastCorner.y
  const outline = isClosed ? corners : [...corners, firstCorner]

  const edges: PaintedLine[] = []
  ctx.moveTo(firstCorner.x, firstCorner.y)
  for (let k = 1; k < outline.length; k++) {
    const from = outline[k - 1]
    const to = outline[k]
    ctx.lineTo(to.x, to.y)
    edges.push({ x: from.x, y: from.y, x1: to.x, y1: to.y })
  }
  polygons.push(edges)
}

/** Adds a line to `path`, and its segments to `segments`. */
function traceLine(path: CanvasPath, corners: Corners, lineWidth: number, segments: PatternLine[]): void {
  const start = corners[0]
  const lineTo = recordAndDrawLine(path, segments, lineWidth, start.x, start.y)
  for (const { x, y } of corners.slice(1)) lineTo(x, y)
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
  // `traceLine` needs a path, but these lines are only for hit tests.
  const unpaintedPath = new Path2D()
  for (const { lines, hitLines } of figures) {
    // Most figures have no `hitLines`: then the painted lines can be hit.
    const paintedSegments = hitLines ? [] : hitSegments
    for (const line of lines) traceLine(ctx, line, lineWidth, paintedSegments)
    for (const line of hitLines ?? []) traceLine(unpaintedPath, line, lineWidth, hitSegments)
  }
  ctx.stroke()
  webchart_resetLineStyle(ctx)

  const fillArea = (corners: Corners, opacityPercent: number, polygons: PaintedLine[][]) => {
    setContext(ctx, { fillStyle: getFillColorByLineColor(lineColor, opacityPercent) })
    ctx.beginPath()
    recordAndDrawPolygon(ctx, polygons, corners)
    ctx.fill()
  }
  for (const { area, paintOnlyArea } of figures) {
    if (area) fillArea(area, 20, hitAreas)
    if (paintOnlyArea) fillArea(paintOnlyArea, 27, [])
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
