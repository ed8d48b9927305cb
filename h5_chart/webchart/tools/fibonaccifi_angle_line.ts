/**
 * Fibonacci fan: rays from the first point through the levels of the box that it spans with the second. The time levels stand
 * on whole bars, counted from the second point.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, endOfRay, farEndOfRay, isPointInPolygon, plotArea } from '../paint/geometry'
import { type HitSegment, isMouseIn, recordHits } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { textWidth } from '../paint/text'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { type Level, type LineStyle, shownLevels } from './levels'
import { fillBand, strokeSegments } from './strokes'

type Context = CanvasRenderingContext2D

interface AngleLevel extends LineStyle {
  selected: boolean
  value: number
}

interface LabelOption {
  type: number
  /** Whether the labels of this side show. */
  value: boolean
  key: string
}

interface AngleOptions {
  /** Counts the levels from the other end. */
  fanshou: boolean
  priceLevels: readonly AngleLevel[]
  timeLevels: readonly AngleLevel[]
  /** Of the wedges, in percent. */
  opacity: number
  showBg: boolean
  showGridLine: boolean
  grid: LineStyle
  labelOptions: readonly LabelOption[]
}

type Sides = Record<'left' | 'right' | 'top' | 'bottom', boolean>

/** The upright lines of the time levels in the box, each on a slot of `slotWidth`, from the first point's price to the second's. */
export function timeGrid([p1, p2]: readonly Point[], fractions: readonly number[], slotWidth: number): HitSegment[] {
  return fractions.map((fraction) => {
    // Two decimals first: binary fractions must not decide which way a half goes.
    const slots = Math.round(Number((((p2.x - p1.x) * fraction) / slotWidth).toFixed(2)))
    const x = p2.x - slots * slotWidth
    return [
      { x, y: p1.y },
      { x, y: p2.y },
    ]
  })
}

/** The level lines of the price levels, from the first point's time to the second's. */
export function priceGrid([p1, p2]: readonly Point[], fractions: readonly number[]): HitSegment[] {
  return fractions.map((fraction) => {
    const y = p2.y - (p2.y - p1.y) * fraction
    return [
      { x: p1.x, y },
      { x: p2.x, y },
    ]
  })
}

/** On which sides the labels show. */
export function getTextNumShowState(labelOptions: readonly LabelOption[]): Sides {
  const isShown = (side: keyof Sides) => labelOptions.find(({ key }) => key === side)?.value ?? false
  return { left: isShown('left'), right: isShown('right'), top: isShown('top'), bottom: isShown('bottom') }
}

/** Rays from one point through others, and the wedges between them. Gives what of them can be taken, and what be erased. */
function drawBgLine(
  ctx: Context,
  { showBg, opacity }: AngleOptions,
  start: Point,
  targets: readonly Point[],
  levels: readonly Level<AngleLevel>[],
  plot: Area,
): { rays: HitSegment[]; wedges: Point[][] } {
  const farEnds = targets.map((target) => farEndOfRay(start, target, plot))
  const wedges = farEnds.slice(1).map((end, i) => [start, farEnds[i], end])
  if (showBg) {
    wedges.forEach((wedge, i) => {
      fillBand(ctx, levels[i + 1].style, opacity / 100, wedge)
    })
  }
  const rays = targets.map((target): HitSegment => [start, endOfRay(start, target, plot)])
  rays.forEach((ray, i) => {
    ctx.setLineDash([])
    strokeSegments(ctx, levels[i].style, [ray])
  })
  return { rays, wedges }
}

/** One line of the grid, and the value of its level at its ends. */
function drawLineAndLabel(
  ctx: Context,
  { showGridLine, grid }: AngleOptions,
  line: HitSegment,
  { lineColor, value }: AngleLevel,
  shows: Sides,
): void {
  ctx.setLineDash([])
  if (showGridLine) strokeSegments(ctx, grid, [line])
  const [start, end] = line
  const text = `${value}`
  setContext(ctx, { font: '12px sans-serif', fillStyle: lineColor ?? '', textAlign: 'left' })
  const width = textWidth(ctx, text)
  if (start.x === end.x) {
    setContext(ctx, { textBaseline: 'alphabetic' })
    const left = start.x - width / 2
    if (shows.top) ctx.fillText(text, left, Math.min(start.y, end.y) - 10)
    if (shows.bottom) ctx.fillText(text, left, Math.max(start.y, end.y) + 12)
  } else {
    setContext(ctx, { textBaseline: 'middle' })
    if (shows.left) ctx.fillText(text, Math.min(start.x, end.x) - 10 - width, start.y)
    if (shows.right) ctx.fillText(text, Math.max(start.x, end.x) + 10, start.y)
  }
}

export const fibonaccifi_angle_line: DrawTool<AngleOptions> = {
  draw(ctx, drawing, panel) {
    const { points, fanshou } = drawing
    const [p1, p2] = points
    if (!p2) return
    const plot = plotArea(panel)
    const fractions = (levels: readonly Level<AngleLevel>[]) => levels.map(({ value }) => (fanshou ? 1 - value : value))
    const times = shownLevels(drawing.timeLevels, 'selected', 'value')
    const prices = shownLevels(drawing.priceLevels, 'selected', 'value')
    const families = [
      { levels: times, grid: timeGrid(points, fractions(times), panel.wItem) },
      { levels: prices, grid: priceGrid(points, fractions(prices)) },
    ]
    const painted = families.map(({ levels, grid }) => {
      const targets = grid.map(([, end]) => end)
      return drawBgLine(ctx, drawing, p1, targets, levels, plot)
    })
    const shows = getTextNumShowState(drawing.labelOptions)
    for (const { grid, levels } of families) {
      grid.forEach((line, i) => {
        drawLineAndLabel(ctx, drawing, line, levels[i].style, shows)
      })
    }
    recordHits(drawing, [...families.flatMap(({ grid }) => grid), ...painted.flatMap(({ rays }) => rays)])
    drawing.assistEraser = painted.flatMap(({ wedges }) => wedges)
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: (x, y, drawing) =>
    isMouseIn(x, y, drawing) ||
    (drawing.assistEraser as Point[][]).some((wedge) => isPointInPolygon(x, y, wedge) === 1),
}

drawToolModules.register([webChart_ToolType.FIBONACCI_ANGLES], fibonaccifi_angle_line)
