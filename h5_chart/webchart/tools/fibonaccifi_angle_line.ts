/**
 * Fibonacci fan: rays from the first point through the levels of the box that it spans with the second. The time levels stand
 * on whole bars, counted from the second point.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, plotArea } from '../paint/geometry'
import { type HitSegment, isMouseIn, recordHits } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { textWidth } from '../paint/text'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfFan } from './shared/bounds'
import { isInWedge, paintFan } from './shared/fans'
import { type Level, type LineStyle, shownLevels } from './shared/levels'
import { strokeSegments } from './shared/strokes'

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
function priceGrid([p1, p2]: readonly Point[], fractions: readonly number[]): HitSegment[] {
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

/** The rays of one family of levels, through the far ends of its grid lines. */
function drawBgLine(
  ctx: Context,
  drawing: Drawing<AngleOptions>,
  grid: readonly HitSegment[],
  levels: readonly Level<AngleLevel>[],
  plot: Area,
): HitSegment[] {
  const { points, showBg, opacity } = drawing
  const styles = levels.map(({ style }) => style)
  const targets = grid.map(([, end]) => end)
  const wedgeStyles = showBg ? styles.slice(1) : []
  return paintFan(ctx, drawing, { start: points[0], targets, styles, wedgeStyles, alpha: opacity / 100 }, plot)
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

/** Rays through levels outside the box may go anywhere. */
const isInBox = (levels: readonly AngleLevel[] = []): boolean =>
  levels.every(({ selected, value }) => !selected || (Number(value) >= 0 && Number(value) <= 1))

export const fibonaccifi_angle_line: DrawTool<AngleOptions> = {
  bounds: ({ priceLevels, timeLevels }, places, width) =>
    [priceLevels, timeLevels].every(isInBox) ? boundsOfFan(places, 0, Number.POSITIVE_INFINITY, width) : undefined,
  draw(ctx, drawing, panel) {
    const { points, fanshou } = drawing
    const plot = plotArea(panel)
    const fractions = (levels: readonly Level<AngleLevel>[]) => levels.map(({ value }) => (fanshou ? 1 - value : value))
    const times = shownLevels(drawing.timeLevels, 'selected', 'value')
    const prices = shownLevels(drawing.priceLevels, 'selected', 'value')
    const families = [
      { levels: times, grid: timeGrid(points, fractions(times), panel.wItem) },
      { levels: prices, grid: priceGrid(points, fractions(prices)) },
    ]
    drawing.assistEraser = []
    const rays = families.flatMap(({ levels, grid }) => drawBgLine(ctx, drawing, grid, levels, plot))
    const shows = getTextNumShowState(drawing.labelOptions)
    for (const { grid, levels } of families) {
      grid.forEach((line, i) => {
        drawLineAndLabel(ctx, drawing, line, levels[i].style, shows)
      })
    }
    recordHits(drawing, [...families.flatMap(({ grid }) => grid), ...rays])
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: (x, y, drawing) => isMouseIn(x, y, drawing) || isInWedge(x, y, drawing),
}

drawToolModules.register([webChart_ToolType.FIBONACCI_ANGLES], fibonaccifi_angle_line)
