/**
 * The Gann square and the fixed Gann square: a grid of 5 × 5 cells that begins at point 1, with angle lines and with
 * arcs around point 1. The Gann square ends at point 2. The fixed one is always a square on the screen, and each of its
 * cells is as wide as the distance between the two points.
 */
import { getValueByY } from '../axes/priceScale'
import { type Bounds, drawToolModules } from '../objects/kinds'
import { isInBox } from '../paint/geometry'
import { hitTestObject, webchart_isPointOnArcLine, webchart_isPointOnEllipseArc } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsAround, boundsOfGrid, gridMargin, maxVisibleLevel } from './shared/bounds'
import { LineTool, recordHitLines } from './shared/hitLines'
import { type LineStyle, type StyledLine, visibleLevels } from './shared/levels'
import { fillCurve, horizontalLine, strokeCurve, strokeSegments, verticalLine } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface SquareLevel extends LineStyle {
  select: boolean
  /** The name of the level in the settings. */
  text: string
  val: number
}

interface ArcLevel extends LineStyle {
  select: boolean
  /** The column and the row of the grid point through which the arc runs (see `arcRadiusInCells`). */
  val1: number
  val2: number
}

interface SquareOptions {
  lines: SquareLevel[]
  angles: SquareLevel[]
  circles: ArcLevel[]
  showBg: boolean
  /** The opacity of the filled arcs in percent. */
  opacity: number
  showLabel: boolean
  labelStyle: { offset: number; fontSize: string }
}

type Square = Drawing<SquareOptions>

/** The number of cells in each row and column of the grid. */
const gridSize = 5

/**
 * Returns the grid that extends from point 1 in the direction of point 2. If both points have the same price, the grid
 * extends upwards. If they have the same time, it extends to the left.
 */
export function gridTowards([p1, p2]: readonly Point[], cellWidth: number, cellHeight: number) {
  const isRight = p2.x > p1.x
  const isDown = p2.y > p1.y
  // The quarters of a circle count clockwise. Quarter 0 is to the right and down.
  const quarterBelow = isRight ? 0 : 1
  const quarterAbove = isRight ? 3 : 2
  const quarter = isDown ? quarterBelow : quarterAbove
  return {
    /** The width and height of a cell in px. Negative if the grid extends to the left or upwards. */
    xStep: isRight ? cellWidth : -cellWidth,
    yStep: isDown ? cellHeight : -cellHeight,
    /** The clockwise angles of the quarter circle around point 1 in which the grid lies. */
    startAngle: (quarter * Math.PI) / 2,
    endAngle: ((quarter + 1) * Math.PI) / 2,
  }
}
type Grid = ReturnType<typeof gridTowards>

/**
 * Returns the radius of an arc, measured in cells. If `row` is 0, the arc runs through the point (`column`, 0) of the
 * grid, otherwise through (`column`, 1).
 */
export const arcRadiusInCells = ({ val1: column, val2: row }: ArcLevel): number =>
  Number(row) === 0 ? Number(column) : Math.hypot(Number(column), 1)

/** Returns the visible arcs from the inside to the outside, with their radii in cells. */
function visibleArcsOf({ circles }: SquareOptions) {
  // By column, then by row. The radii grow in this order: 2 for (2, 0), 2.2 for (2, 1), 3 for (3, 0), 3.2 for (3, 1).
  // Rows above 1 count as row 1.
  return (
    circles
      .filter(({ select }) => select)
      .sort((a, b) => a.val1 - b.val1 || a.val2 - b.val2)
      .map((level) => ({ radius: arcRadiusInCells(level), style: level }))
      // The canvas throws an error for a negative radius, which a damaged level can have.
      .filter(({ radius }) => radius >= 0)
  )
}

/** Adds an arc of the grid to the current path. `radius` is in cells. */
function traceArc(ctx: Context, centre: Point, grid: Grid, radius: number, direction: 'forwards' | 'backwards'): void {
  const xRadius = radius * Math.abs(grid.xStep)
  const yRadius = radius * Math.abs(grid.yStep)
  // The grid covers a quarter of the circle. An arc that is larger than the grid begins and ends at its sides. The
  // hidden parts at both ends are equal, with cos(hiddenAngle) * radius = gridSize.
  const hiddenAngle = radius > gridSize ? Math.acos(gridSize / radius) : 0
  const startAngle = grid.startAngle + hiddenAngle
  const endAngle = grid.endAngle - hiddenAngle
  if (direction === 'forwards') ctx.ellipse(centre.x, centre.y, xRadius, yRadius, 0, startAngle, endAngle)
  else ctx.ellipse(centre.x, centre.y, xRadius, yRadius, 0, endAngle, startAngle, true)
}

/** Returns the point where an angle line reaches the far side of the grid, measured in cells from point 1. */
export const angleLineEnd = (xPerY: number): Point =>
  xPerY <= 1 ? { x: gridSize * xPerY, y: gridSize } : { x: gridSize, y: gridSize / xPerY }

/** Returns how far the visible lines and arcs extend at most, as a multiple of the length of a side. */
function maxExtentRatio({ lines, circles }: SquareOptions): number {
  // The levels of lines are multiples of a side, and the radii of arcs are in cells.
  const maxLineLevel = maxVisibleLevel(lines, 'select', 'val')
  // An arc runs through a grid point in the column `val1` and in row 0 or 1, so its radius is at most `val1` + 1.
  const maxArcRadius = maxVisibleLevel(circles, 'select', 'val1') + 1
  return Math.max(maxLineLevel, maxArcRadius / gridSize)
}

export class DrawTools_gann_fixed_quare extends LineTool<SquareOptions> {
  bounds(square: Square, positions: readonly Point[]): Bounds {
    const [p1, p2 = p1] = positions
    // Each cell is as wide as the distance between the points.
    const cellWidth = Math.hypot(p2.x - p1.x, p2.y - p1.y)
    const margin = gridSize * maxExtentRatio(square) * cellWidth + gridMargin
    return boundsAround(positions, margin, margin)
  }

  protected gridOf(points: readonly Point[]): Grid {
    const [p1, p2] = points
    const distance = Math.hypot(p2.x - p1.x, p2.y - p1.y)
    return gridTowards(points, distance, distance)
  }

  protected render(ctx: Context, drawing: Square, panel: _PanelParam): void {
    const { points } = drawing
    if (points.length > 1) {
      const grid = this.gridOf(points)
      this.renderCircle(ctx, drawing, grid)
      const lines = [...this.renderHorizontalLine(ctx, drawing, grid), ...this.renderAngleLive(ctx, drawing, grid)]
      recordHitLines(drawing, lines)
      this.renderText(ctx, drawing, panel)
    }
    // Paints the handles, also that of the first point while the second one isn't placed yet.
    this.drawTools_create_channel_point(points)
  }

  protected renderText(_ctx: Context, _drawing: Square, _panel: _PanelParam): void {}

  private renderCircle(ctx: Context, drawing: Square, grid: Grid): void {
    const { points, showBg, opacity } = drawing
    const [centre] = points
    const arcs = visibleArcsOf(drawing)
    if (showBg) {
      arcs.forEach(({ radius, style }, i) => {
        // Fills the area between this arc and the next smaller one, or point 1.
        const innerRadius = i > 0 ? arcs[i - 1].radius : 0
        fillCurve(ctx, style, opacity / 100, () => {
          traceArc(ctx, centre, grid, radius, 'forwards')
          traceArc(ctx, centre, grid, innerRadius, 'backwards')
        })
      })
    }
    for (const { radius, style } of arcs)
      strokeCurve(ctx, style, points, () => traceArc(ctx, centre, grid, radius, 'forwards'))
  }

  /** Paints a horizontal and a vertical line for each level. */
  private renderHorizontalLine(ctx: Context, { points, lines }: Square, { xStep, yStep }: Grid): StyledLine[] {
    const [{ x: left, y: top }] = points
    const width = gridSize * xStep
    const height = gridSize * yStep
    return visibleLevels(lines, 'select', 'val').flatMap(({ ratio, style }) => {
      const x = left + width * ratio
      const y = top + height * ratio
      const levelLines = [horizontalLine(y, left, left + width), verticalLine(x, top, top + height)]
      strokeSegments(ctx, style, levelLines)
      return levelLines.map((line) => ({ line, style }))
    })
  }

  /** Paints a line from point 1 for each visible angle. */
  private renderAngleLive(ctx: Context, { points, angles }: Square, { xStep, yStep }: Grid): StyledLine[] {
    const [start] = points
    return visibleLevels(angles, 'select', 'val').map(({ ratio, style }) => {
      const { x, y } = angleLineEnd(ratio)
      const end = { x: start.x + x * xStep, y: start.y + y * yStep }
      strokeSegments(ctx, style, [[start, end]])
      return { line: [start, end], style }
    })
  }

  override isMouseIn(x: number, y: number, drawing: Square): boolean {
    if (super.isMouseIn(x, y, drawing)) return true
    const isOnVisibleArc = () => visibleArcsOf(drawing).some(({ radius }) => this.isOnArc(x, y, drawing, radius))
    // The handles have been tested above.
    return hitTestObject(x, y, drawing, [], isOnVisibleArc)
  }

  /** In the fixed square, all cells are squares, so that the arcs are circular. */
  protected isOnArc(x: number, y: number, { points }: Square, radiusInCells: number): boolean {
    const { xStep, startAngle, endAngle } = this.gridOf(points)
    const [centre] = points
    return webchart_isPointOnArcLine(x, y, centre.x, centre.y, radiusInCells * Math.abs(xStep), startAngle, endAngle)
  }

  /** Hit test of the eraser, which hits the whole grid, but no lines and arcs outside the grid. */
  isEraserIn(x: number, y: number, { points }: Square): boolean {
    const [start] = points
    const { xStep, yStep } = this.gridOf(points)
    const end = { x: start.x + gridSize * xStep, y: start.y + gridSize * yStep }
    return isInBox({ x, y }, start, end)
  }
}

export class DrawTools_gann_quare extends DrawTools_gann_fixed_quare {
  override bounds(square: Square, positions: readonly Point[]): Bounds {
    const maxExtent = maxExtentRatio(square)
    return boundsOfGrid(positions, maxExtent, maxExtent)
  }

  protected override gridOf(points: readonly Point[]): Grid {
    const [p1, p2] = points
    return gridTowards(points, Math.abs(p2.x - p1.x) / gridSize, Math.abs(p2.y - p1.y) / gridSize)
  }

  protected override isOnArc(x: number, y: number, { points }: Square, radiusInCells: number): boolean {
    const [centre] = points
    const { xStep, yStep, startAngle, endAngle } = this.gridOf(points)
    const xRadius = radiusInCells * Math.abs(xStep)
    const yRadius = radiusInCells * Math.abs(yStep)
    return webchart_isPointOnEllipseArc(centre, xRadius, yRadius, startAngle, endAngle, { x, y })
  }

  /** Writes the number of bars, the price change and the price change per bar at three corners of the grid. */
  protected override renderText(ctx: Context, drawing: Square, panel: _PanelParam): void {
    const { points, lines, showLabel, labelStyle } = drawing
    if (!showLabel) return
    const [p1, p2] = points
    const extendsRight = p2.x > p1.x
    const { bars, price, slope } = measureSquare(points, panel)
    setContext(ctx, {
      font: `${labelStyle.fontSize} ${this.fontFamily}`,
      fillStyle: lines.at(-1)?.lineColor ?? '',
      textBaseline: 'middle',
    })
    const writeBeside = (corner: Point, text: string, isRight: boolean): void => {
      const x = isRight ? corner.x + labelStyle.offset : corner.x - labelStyle.offset
      setContext(ctx, { textAlign: isRight ? 'left' : 'right' })
      ctx.fillText(text, x, corner.y)
    }
    writeBeside({ x: p2.x, y: p1.y }, bars, extendsRight)
    writeBeside({ x: p1.x, y: p2.y }, price, !extendsRight)
    writeBeside(p2, slope, extendsRight)
  }
}

/**
 * Returns the number of bars, the price change and the absolute price change per bar between two points, as texts. The
 * number of bars is negative if point 2 is on the left.
 */
export function measureSquare([p1, p2]: readonly Point[], panel: _PanelParam) {
  const barCount = Math.round((p2.x - p1.x) / panel.wItem)
  const price = Number(getValueByY(p2.y, panel)) - Number(getValueByY(p1.y, panel))
  const slope = Math.abs(price / barCount)
  return {
    bars: `${barCount}`,
    // At least two decimals.
    price: price ? price.toFixed(Math.max(panel.y_axis.precision, 2)) : '0',
    // The slope isn't finite if both points are in the same slot.
    slope: Number.isFinite(slope) ? `${Number(slope.toFixed(7))}` : '0',
  }
}

export const drawTools_gannFixedQuare = new DrawTools_gann_fixed_quare()
export const drawTools_gann_quare = new DrawTools_gann_quare()
drawToolModules.register([webChart_ToolType.GANN_SQUARE_FIXED], drawTools_gannFixedQuare)
drawToolModules.register([webChart_ToolType.GANN_SQUARE], drawTools_gann_quare)
