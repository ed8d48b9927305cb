/**
 * Gann squares: a grid of five by five units from the first point towards the second, with lines at Gann's angles and quarter
 * arcs about the first point. The plain one ends at the second point; the fixed one is square on the screen.
 */
import { getValueByY } from '../axes/priceScale'
import { type Bounds, drawToolModules } from '../objects/kinds'
import {
  type HitSegment,
  isMouseOnRect,
  isTaken,
  webchart_isPointOnArcLine,
  webchart_isPointOnEllipseArc,
} from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsAround, boundsOfGrid, farthestLevel, gridRoom } from './shared/bounds'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { isOnRecordedLine, type MouseLine, recordLines } from './shared/hitLines'
import { type LineStyle, shownLevels } from './shared/levels'
import { fillCurve, strokeCurve, strokeSegments } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface SquareLevel extends LineStyle {
  select: boolean
  val: number
}

interface ArcLevel extends LineStyle {
  select: boolean
  val1: number
  val2: number
}

interface SquareOptions {
  lines: SquareLevel[]
  angles: SquareLevel[]
  circles: ArcLevel[]
  showBg: boolean
  /** Percent. */
  opacity: number
  showLabel: boolean
  labelStyle: { offset: number; fontSize: string }
}

type Square = Drawing<SquareOptions>

/** Units from side to side. */
const size = 5

interface Grid {
  /** One unit, in the direction in which the grid opens. */
  readonly xStep: number
  readonly yStep: number
  /** The quarter of a turn that it takes up, clockwise. */
  readonly startAngle: number
  readonly endAngle: number
}

/** A second point at the height of the first opens the grid upwards, one above or below it to the left. */
export function gridTowards([p1, p2]: readonly Point[], xUnit: number, yUnit: number): Grid {
  const [isRight, isDown] = [p2.x > p1.x, p2.y > p1.y]
  const quarter = isDown ? (isRight ? 0 : 1) : isRight ? 3 : 2
  return {
    xStep: isRight ? xUnit : -xUnit,
    yStep: isDown ? yUnit : -yUnit,
    startAngle: (quarter * Math.PI) / 2,
    endAngle: ((quarter + 1) * Math.PI) / 2,
  }
}

/** The radius of an arc in units: it runs through a place on the grid's side, or through the one a unit beside that. */
export const unitsOf = ({ val1, val2 }: ArcLevel): number =>
  Number(val2) === 0 ? Number(val1) : Math.hypot(Number(val1), 1)

/** The end of an angle line in units: on the far side of the grid, whichever the line meets. */
export const angleEnd = (value: number): Point =>
  value <= 1 ? { x: size * value, y: size } : { x: size, y: size / value }

/** How often a square contains the distance that its side is made of, with the arcs that are wider than it. */
function sidesOf({ lines, circles }: SquareOptions): number {
  const widestArc = farthestLevel(circles, 'select', 'val1') + 1
  return Math.max(farthestLevel(lines, 'select', 'val'), widestArc / size)
}

export class DrawTools_gann_fixed_quare extends Chart_DrawTools_common_channel<SquareOptions> {
  bounds(square: Square, places: readonly Point[]): Bounds {
    const { left, top, right, bottom } = boundsAround(places, 0, 0)
    const reach = size * sidesOf(square) * Math.hypot(right - left, bottom - top) + gridRoom
    return boundsAround(places, reach, reach)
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
      recordLines(drawing, lines)
      this.renderText(ctx, drawing, panel)
    }
    this.drawTools_create_channel_point(points)
  }

  protected renderText(_ctx: Context, _drawing: Square, _panel: _PanelParam): void {}

  private arcsOf({ circles }: Square): ArcLevel[] {
    return circles.filter(({ select }) => select).sort((a, b) => a.val1 - b.val1 || a.val2 - b.val2)
  }

  private renderCircle(ctx: Context, drawing: Square, { xStep, yStep, startAngle, endAngle }: Grid): void {
    const { points, showBg, opacity } = drawing
    const [{ x, y }] = points
    const arcs = this.arcsOf(drawing)
    const trace = (units: number, isBack = false): void => {
      // An arc that would leave the grid begins and ends at its sides.
      const beyond = Math.acos(Math.min(size / units, 1))
      const ends = [startAngle + beyond, endAngle - beyond] as const
      const [from, to] = isBack ? [ends[1], ends[0]] : ends
      ctx.ellipse(x, y, units * Math.abs(xStep), units * Math.abs(yStep), 0, from, to, isBack)
    }
    if (showBg) {
      arcs.forEach((arc, i) => {
        fillCurve(ctx, arc, opacity / 100, () => {
          trace(unitsOf(arc))
          trace(i > 0 ? unitsOf(arcs[i - 1]) : 0, true)
        })
      })
    }
    for (const arc of arcs) strokeCurve(ctx, arc, () => trace(unitsOf(arc)))
  }

  private renderHorizontalLine(ctx: Context, { points, lines }: Square, { xStep, yStep }: Grid): MouseLine[] {
    const [{ x, y }] = points
    const [right, bottom] = [x + size * xStep, y + size * yStep]
    return shownLevels(lines, 'select', 'val').flatMap(({ value, style }) => {
      const [atX, atY] = [x + size * xStep * value, y + size * yStep * value]
      const pair: HitSegment[] = [
        [
          { x, y: atY },
          { x: right, y: atY },
        ],
        [
          { x: atX, y },
          { x: atX, y: bottom },
        ],
      ]
      strokeSegments(ctx, style, pair)
      return pair.map((line): MouseLine => [...line, style.lineWidth])
    })
  }

  private renderAngleLive(ctx: Context, { points: [start], angles }: Square, { xStep, yStep }: Grid): MouseLine[] {
    return shownLevels(angles, 'select', 'val').map(({ value, style }) => {
      const { x, y } = angleEnd(value)
      const end = { x: start.x + x * xStep, y: start.y + y * yStep }
      strokeSegments(ctx, style, [[start, end]])
      return [start, end, style.lineWidth]
    })
  }

  isMouseIn(x: number, y: number, drawing: Square): boolean {
    return (
      this.mouse_isIn_point(x, y, drawing) ||
      isOnRecordedLine(x, y, drawing) ||
      isTaken(x, y, drawing, [], () => this.arcsOf(drawing).some((arc) => this.isOnArc(x, y, drawing, unitsOf(arc))))
    )
  }

  protected isOnArc(x: number, y: number, { points }: Square, units: number): boolean {
    const { xStep, startAngle, endAngle } = this.gridOf(points)
    const [centre] = points
    return webchart_isPointOnArcLine(x, y, centre.x, centre.y, units * Math.abs(xStep), startAngle, endAngle)
  }

  /** The eraser takes the whole grid, and nothing beyond it. */
  isEraserIn(x: number, y: number, { points }: Square): boolean {
    const [p1] = points
    const [width, height] = [size * this.gridOf(points).xStep, size * this.gridOf(points).yStep]
    return isMouseOnRect(x, y, p1.x + Math.min(width, 0), p1.y + Math.min(height, 0), Math.abs(width), Math.abs(height))
  }
}

export class DrawTools_gann_quare extends DrawTools_gann_fixed_quare {
  override bounds(square: Square, places: readonly Point[]): Bounds {
    const sides = sidesOf(square)
    return boundsOfGrid(places, sides, sides)
  }

  protected override gridOf(points: readonly Point[]): Grid {
    const [p1, p2] = points
    return gridTowards(points, Math.abs(p2.x - p1.x) / size, Math.abs(p2.y - p1.y) / size)
  }

  protected override isOnArc(x: number, y: number, { points }: Square, units: number): boolean {
    const { xStep, yStep, startAngle, endAngle } = this.gridOf(points)
    const [xRadius, yRadius] = [units * Math.abs(xStep), units * Math.abs(yStep)]
    return webchart_isPointOnEllipseArc(points[0], xRadius, yRadius, startAngle, endAngle, { x, y })
  }

  /** Bars, price and price for each bar, at the corners that tell of them. */
  protected override renderText(ctx: Context, drawing: Square, panel: _PanelParam): void {
    const { points, lines, showLabel, labelStyle } = drawing
    if (!showLabel) return
    const [p1, p2] = points
    const isRight = p2.x > p1.x
    const { bars, price, slope } = measureSquare(points, panel)
    setContext(ctx, {
      font: `${labelStyle.fontSize} ${this.fontFamily}`,
      fillStyle: lines.at(-1)?.lineColor ?? '',
      textBaseline: 'middle',
    })
    const write = (text: string, x: number, y: number, isAfter: boolean): void => {
      setContext(ctx, { textAlign: isAfter ? 'left' : 'right' })
      ctx.fillText(text, x + (isAfter ? labelStyle.offset : -labelStyle.offset), y)
    }
    write(bars, p2.x, p1.y, isRight)
    write(price, p1.x, p2.y, !isRight)
    write(slope, p2.x, p2.y, isRight)
  }
}

/** What lies between the points, as texts. */
export function measureSquare(
  [p1, p2]: readonly Point[],
  panel: _PanelParam,
): Record<'bars' | 'price' | 'slope', string> {
  const bars = Math.round((p2.x - p1.x) / panel.wItem)
  const price = Number(getValueByY(p2.y, panel)) - Number(getValueByY(p1.y, panel))
  const slope = Math.abs(price / bars)
  return {
    bars: `${bars}`,
    // A currency moves by less than a hundredth.
    price: price ? price.toFixed(Math.max(panel.y_axis.precision, 2)) : '0',
    slope: Number.isFinite(slope) ? `${Number(slope.toFixed(7))}` : '0',
  }
}

export const drawTools_gannFixedQuare = new DrawTools_gann_fixed_quare()
export const drawTools_gann_quare = new DrawTools_gann_quare()
drawToolModules.register([webChart_ToolType.GANN_SQUARE_FIXED], drawTools_gannFixedQuare)
drawToolModules.register([webChart_ToolType.GANN_SQUARE], drawTools_gann_quare)
