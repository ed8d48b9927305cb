/**
 * The Fibonacci fan: rays from point 1. The price and time levels form a grid in the box between the two points, and a
 * ray runs through the end of each grid line.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, plotArea } from '../paint/geometry'
import { type HitSegment, isMouseIn, setHitShapes } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { textWidth } from '../paint/text'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfFan } from './shared/bounds'
import { isInWedge, paintFan } from './shared/fans'
import { type Level, type LineStyle, visibleLevels } from './shared/levels'
import { strokeSegments } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface AngleLevel extends LineStyle {
  selected: boolean
  value: number
}

interface LabelOption {
  type: number
  /** Whether the labels on this side are visible. */
  value: boolean
  key: string
}

interface AngleOptions {
  /** Measures the levels from point 1 instead of point 2. */
  fanshou: boolean
  priceLevels: readonly AngleLevel[]
  timeLevels: readonly AngleLevel[]
  /** The opacity of the wedges in percent. */
  opacity: number
  showBg: boolean
  showGridLine: boolean
  grid: LineStyle
  labelOptions: readonly LabelOption[]
}

type Sides = Record<'left' | 'right' | 'top' | 'bottom', boolean>

/**
 * Returns the vertical grid line of each time level, from the price of point 1 to the price of point 2. The distance of
 * each line from point 2 is a whole number of slots.
 */
export function timeGridLines(
  [p1, p2]: readonly Point[],
  fractions: readonly number[],
  slotWidth: number,
): HitSegment[] {
  return fractions.map((fraction) => {
    // Removes rounding errors first. Otherwise, they could decide whether a half is rounded up or down.
    const slotCount = Math.round(Number((((p2.x - p1.x) * fraction) / slotWidth).toFixed(2)))
    const x = p2.x - slotCount * slotWidth
    return [
      { x, y: p1.y },
      { x, y: p2.y },
    ]
  })
}

/** Returns the horizontal grid line of each price level, from the time of point 1 to the time of point 2. */
function priceGridLines([p1, p2]: readonly Point[], fractions: readonly number[]): HitSegment[] {
  return fractions.map((fraction) => {
    const y = p2.y - (p2.y - p1.y) * fraction
    return [
      { x: p1.x, y },
      { x: p2.x, y },
    ]
  })
}

/** Returns on which sides of the box the labels are visible. */
export function getTextNumShowState(labelOptions: readonly LabelOption[]): Sides {
  const isVisible = (side: keyof Sides) => labelOptions.find(({ key }) => key === side)?.value ?? false
  return { left: isVisible('left'), right: isVisible('right'), top: isVisible('top'), bottom: isVisible('bottom') }
}

/** Paints the rays and wedges of the time levels or of the price levels. Returns the visible part of each ray. */
function drawBgLine(
  ctx: Context,
  drawing: Drawing<AngleOptions>,
  gridLines: readonly HitSegment[],
  levels: readonly Level<AngleLevel>[],
  plot: Area,
): HitSegment[] {
  const { points, showBg, opacity } = drawing
  const styles = levels.map(({ style }) => style)
  const targets = gridLines.map(([, end]) => end)
  const wedgeStyles = showBg ? styles.slice(1) : []
  return paintFan(
    ctx,
    drawing,
    { start: points[0], targets, rayStyles: styles, wedgeStyles, alpha: opacity / 100 },
    plot,
  )
}

/** Paints a grid line if the grid is visible, and the value of its level at its ends. */
function drawLineAndLabel(
  ctx: Context,
  { showGridLine, grid }: AngleOptions,
  line: HitSegment,
  { lineColor, value }: AngleLevel,
  labelledSides: Sides,
): void {
  ctx.setLineDash([])
  if (showGridLine) strokeSegments(ctx, grid, [line])
  const [start, end] = line
  const text = `${value}`
  setContext(ctx, { font: '12px sans-serif', fillStyle: lineColor ?? '', textAlign: 'left' })
  const width = textWidth(ctx, text)
  if (start.x === end.x) {
    setContext(ctx, { textBaseline: 'alphabetic' })
    const textLeft = start.x - width / 2
    if (labelledSides.top) ctx.fillText(text, textLeft, Math.min(start.y, end.y) - 10)
    if (labelledSides.bottom) ctx.fillText(text, textLeft, Math.max(start.y, end.y) + 12)
  } else {
    setContext(ctx, { textBaseline: 'middle' })
    if (labelledSides.left) ctx.fillText(text, Math.min(start.x, end.x) - 10 - width, start.y)
    if (labelledSides.right) ctx.fillText(text, Math.max(start.x, end.x) + 10, start.y)
  }
}

/** Whether all visible levels are from 0 to 1. If they are, all rays run through the box between the two points. */
const areLevelsInBox = (levels: readonly AngleLevel[] = []): boolean =>
  levels.every(({ selected, value }) => !selected || (Number(value) >= 0 && Number(value) <= 1))

export const fibonaccifi_angle_line: DrawTool<AngleOptions> = {
  bounds: ({ priceLevels, timeLevels }, positions, panelWidth) =>
    [priceLevels, timeLevels].every(areLevelsInBox)
      ? boundsOfFan(positions, 0, Number.POSITIVE_INFINITY, panelWidth)
      : undefined,
  draw(ctx, drawing, panel) {
    const { points, fanshou } = drawing
    const plot = plotArea(panel)
    const fractionsOf = (levels: readonly Level<AngleLevel>[]) =>
      levels.map(({ value }) => (fanshou ? 1 - value : value))
    const timeLevels = visibleLevels(drawing.timeLevels, 'selected', 'value')
    const priceLevels = visibleLevels(drawing.priceLevels, 'selected', 'value')
    const levelGroups = [
      { levels: timeLevels, grid: timeGridLines(points, fractionsOf(timeLevels), panel.wItem) },
      { levels: priceLevels, grid: priceGridLines(points, fractionsOf(priceLevels)) },
    ]
    drawing.assistEraser = []
    const rays = levelGroups.flatMap(({ levels, grid }) => drawBgLine(ctx, drawing, grid, levels, plot))
    const labelledSides = getTextNumShowState(drawing.labelOptions)
    for (const { grid, levels } of levelGroups) {
      grid.forEach((line, i) => {
        drawLineAndLabel(ctx, drawing, line, levels[i].style, labelledSides)
      })
    }
    setHitShapes(drawing, [...levelGroups.flatMap(({ grid }) => grid), ...rays])
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: (x, y, drawing) => isMouseIn(x, y, drawing) || isInWedge(x, y, drawing),
}

drawToolModules.register([webChart_ToolType.FIBONACCI_ANGLES], fibonaccifi_angle_line)
