/**
 * The figures of chart patterns: lines and translucent areas over the candles. What is painted is noted for the finger, which
 * has to meet a line itself, not only come near it: patterns cover much of the chart and would take it from everything else.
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

/** All in panel pixels. */
export interface PatternFigure {
  /** Painted, and hit. */
  readonly lines?: readonly Corners[]
  /** Painted alone. */
  readonly paintedLines?: readonly Corners[]
  /** Hit alone. */
  readonly hiddenLines?: readonly Corners[]
  /** A light area that is hit too. */
  readonly area?: Corners
  /** A stronger one that isn't. */
  readonly band?: Corners
}

type Pen = (x: number, y: number) => Pen

/** Starts a line in the current path. Each call of the pen goes on to the next corner and notes the way there in `lines`. */
export function recordAndDrawLine(ctx: CanvasPath, lines: PatternLine[], lineWidth: number, x: number, y: number): Pen {
  let last = { x, y }
  ctx.moveTo(x, y)
  const pen: Pen = (x1, y1) => {
    ctx.lineTo(x1, y1)
    lines.push({ ...last, x1, y1, lineWidth })
    last = { x: x1, y: y1 }
    return pen
  }
  return pen
}

/** Adds a closed outline to the current path and notes its edges as one polygon. */
export function recordAndDrawPolygon(ctx: CanvasPath, polygon: PaintedLine[][], points: Corners): void {
  const [first] = points
  const last = points[points.length - 1]
  const corners = first.x === last.x && first.y === last.y ? points : [...points, first]
  ctx.moveTo(first.x, first.y)
  for (const { x, y } of corners.slice(1)) ctx.lineTo(x, y)
  polygon.push(corners.slice(1).map(({ x: x1, y: y1 }, k) => ({ x: corners[k].x, y: corners[k].y, x1, y1 })))
}

/** Paints the patterns of an indicator in its style. A finger can hit these from now on, and no others. */
export function paintFigures(ctx: CanvasRenderingContext2D, obj: DrawObj, figures: readonly PatternFigure[]): void {
  const lines: (PatternLine | PatternLine[])[] = []
  const polygon: PaintedLine[][] = []
  objSelAssistMap[obj.name] = { lines, polygon }
  if (figures.length === 0) return

  const { lineColor, lineWidth = 1, lineStyle } = getStyleFromIndexObj(obj).line
  const trace = (path: CanvasPath, [start, ...corners]: Corners): PatternLine[] => {
    const traced: PatternLine[] = []
    let pen = recordAndDrawLine(path, traced, lineWidth, start.x, start.y)
    for (const { x, y } of corners) pen = pen(x, y)
    return traced
  }
  setContext(ctx, { strokeStyle: lineColor, lineWidth })
  setLineStyle(ctx, lineStyle, lineWidth)
  ctx.beginPath()
  for (const figure of figures) {
    for (const line of figure.lines ?? []) lines.push(...trace(ctx, line))
    for (const line of figure.paintedLines ?? []) trace(ctx, line)
    if (figure.hiddenLines) lines.push(figure.hiddenLines.flatMap((line) => trace(new Path2D(), line)))
  }
  ctx.stroke()
  webchart_resetLineStyle(ctx)

  const fill = (corners: Corners | undefined, opacity: number, edges: PaintedLine[][]) => {
    if (!corners) return
    setContext(ctx, { fillStyle: getFillColorByLineColor(lineColor, opacity) })
    ctx.beginPath()
    recordAndDrawPolygon(ctx, edges, corners)
    ctx.fill()
  }
  for (const { area, band } of figures) {
    fill(area, 20, polygon)
    fill(band, 27, [])
  }
}

export function isOnFigures(x: number, y: number, obj: DrawObj): boolean {
  const { lines = [], polygon = [] } = objSelAssistMap[obj.name] ?? {}
  const isHit =
    lines.flat().some((line) => isMouseOnLine(x, y, line.x, line.y, line.x1, line.y1, line.lineWidth)) ||
    polygon.some((edges) => isPointInPolygon3({ x, y }, edges))
  if (isHit) obj.edit_status = ''
  return isHit
}
