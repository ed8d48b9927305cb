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
  /** Lines that are painted and can be hit. */
  readonly lines?: readonly Corners[]
  /** Lines that are painted, but can't be hit. */
  readonly paintOnlyLines?: readonly Corners[]
  /** Lines that aren't painted, but can be hit. */
  readonly hiddenLines?: readonly Corners[]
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
export function recordAndDrawLine(
  ctx: CanvasPath,
  lines: PatternLine[],
  lineWidth: number,
  x: number,
  y: number,
): LineTo {
  let lastCorner = { x, y }
  ctx.moveTo(x, y)
  const lineTo: LineTo = (x1, y1) => {
    ctx.lineTo(x1, y1)
    lines.push({ ...lastCorner, x1, y1, lineWidth })
    lastCorner = { x: x1, y: y1 }
    return lineTo
  }
  return lineTo
}

/** Adds a closed outline to the current path, and records its edges as one polygon. */
export function recordAndDrawPolygon(ctx: CanvasPath, polygons: PaintedLine[][], corners: Corners): void {
  const [firstCorner] = corners
  const lastCorner = corners[corners.length - 1]
  const outline = firstCorner.x === lastCorner.x && firstCorner.y === lastCorner.y ? corners : [...corners, firstCorner]
  ctx.moveTo(firstCorner.x, firstCorner.y)
  for (const { x, y } of outline.slice(1)) ctx.lineTo(x, y)
  polygons.push(outline.slice(1).map(({ x: x1, y: y1 }, k) => ({ x: outline[k].x, y: outline[k].y, x1, y1 })))
}

/** Paints the patterns of an indicator in its style. From now on, only these patterns can be hit. */
export function paintFigures(ctx: CanvasRenderingContext2D, obj: DrawObj, figures: readonly PatternFigure[]): void {
  const lines: (PatternLine | PatternLine[])[] = []
  const polygons: PaintedLine[][] = []
  objSelAssistMap[obj.name] = { lines, polygon: polygons }
  if (figures.length === 0) return

  const { lineColor, lineWidth = 1, lineStyle } = getStyleFromIndexObj(obj).line
  const drawLine = (canvasPath: CanvasPath, [start, ...corners]: Corners): PatternLine[] => {
    const segments: PatternLine[] = []
    let drawTo = recordAndDrawLine(canvasPath, segments, lineWidth, start.x, start.y)
    for (const { x, y } of corners) drawTo = drawTo(x, y)
    return segments
  }
  setContext(ctx, { strokeStyle: lineColor, lineWidth })
  setLineStyle(ctx, lineStyle, lineWidth)
  ctx.beginPath()
  for (const figure of figures) {
    for (const line of figure.lines ?? []) lines.push(...drawLine(ctx, line))
    for (const line of figure.paintOnlyLines ?? []) drawLine(ctx, line)
    if (figure.hiddenLines) lines.push(figure.hiddenLines.flatMap((line) => drawLine(new Path2D(), line)))
  }
  ctx.stroke()
  webchart_resetLineStyle(ctx)

  const fillPolygon = (corners: Corners | undefined, opacity: number, recordedPolygons: PaintedLine[][]) => {
    if (!corners) return
    setContext(ctx, { fillStyle: getFillColorByLineColor(lineColor, opacity) })
    ctx.beginPath()
    recordAndDrawPolygon(ctx, recordedPolygons, corners)
    ctx.fill()
  }
  for (const { area, paintOnlyArea } of figures) {
    fillPolygon(area, 20, polygons)
    fillPolygon(paintOnlyArea, 27, [])
  }
}

export function hitTestFigures(x: number, y: number, obj: DrawObj): boolean {
  const { lines = [], polygon: polygons = [] } = objSelAssistMap[obj.name] ?? {}
  const isHit =
    lines.flat().some((line) => isMouseOnLine(x, y, line.x, line.y, line.x1, line.y1, line.lineWidth)) ||
    polygons.some((edges) => isPointInPolygon3({ x, y }, edges))
  if (isHit) obj.edit_status = ''
  return isHit
}
