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
import { type Level, type LineLevel, type LineStyle, type StyledLine, visibleLevels } from './shared/levels'
import { horizontalLine, strokeSegments, verticalLine } from './shared/strokes'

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

type FibonacciFan = Drawing<AngleOptions>
type Sides = Record<'left' | 'right' | 'top' | 'bottom', boolean>

/**
 * Returns the vertical grid line of a time level, from the price of point 1 to the price of point 2. Its distance from
 * point 2 is a whole number of slots.
 */
export function timeGridLine([p1, p2]: readonly Point[], ratio: number, slotWidth: number): HitSegment {
  const distance = (p2.x - p1.x) * ratio
  // Removes rounding errors first. Otherwise, they could decide whether a half is rounded up or down.
  const slotCount = Math.round(Number((distance / slotWidth).toFixed(2)))
  const x = p2.x - slotCount * slotWidth
  return verticalLine(x, p1.y, p2.y)
}

/** Returns the horizontal grid line of a price level, from the time of point 1 to the time of point 2. */
function priceGridLine([p1, p2]: readonly Point[], ratio: number): HitSegment {
  const y = p2.y - (p2.y - p1.y) * ratio
  return horizontalLine(y, p1.x, p2.x)
}

/** Returns on which sides of the box the labels are visible. */
export function getTextNumShowState(labelOptions: readonly LabelOption[]): Sides {
  const isVisible = (side: keyof Sides) => labelOptions.find(({ key }) => key === side)?.value ?? false
  return { left: isVisible('left'), right: isVisible('right'), top: isVisible('top'), bottom: isVisible('bottom') }
}

/**
 * Paints the rays and wedges of the time levels or of the price levels, and adds the wedges to `assistEraser`. Returns
 * the visible part of each ray.
 */
function drawBgLine(ctx: Context, drawing: FibonacciFan, levels: readonly LineLevel[], plot: Area): StyledLine[] {
  const fanRays = levels.map(({ style, line }) => {
    // The ray runs through the end of the grid line.
    const [, target] = line
    return { target, style, wedgeStyle: drawing.showBg ? style : undefined }
  })
  return paintFan(ctx, drawing, fanRays, drawing.opacity / 100, plot)
}

/** Paints a grid line if the grid is visible, and the value of its level at its ends. */
function drawLineAndLabel(ctx: Context, drawing: FibonacciFan, level: LineLevel, labelledSides: Sides): void {
  const { line, text, style } = level
  ctx.setLineDash([])
  if (drawing.showGridLine) strokeSegments(ctx, drawing.grid, [line])
  const [start, end] = line
  setContext(ctx, { font: '12px sans-serif', fillStyle: style.lineColor ?? '', textAlign: 'left' })
  const width = textWidth(ctx, text)
  // The lines of time levels are vertical, and have their labels at the top and bottom.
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
  // With levels from 0 to 1, all rays lie between a horizontal ray (slope 0) and a vertical one (infinite slope).
  bounds: ({ priceLevels, timeLevels }, positions, panelWidth) =>
    [priceLevels, timeLevels].every(areLevelsInBox)
      ? boundsOfFan(positions, 0, Number.POSITIVE_INFINITY, panelWidth)
      : undefined,
  draw(ctx, drawing, panel) {
    const { points, fanshou } = drawing
    const plot = plotArea(panel)
    const ratioOf = (level: Level) => (fanshou ? 1 - level.ratio : level.ratio)
    const timeLevels = visibleLevels(drawing.timeLevels, 'selected', 'value').map((level) => {
      return { ...level, line: timeGridLine(points, ratioOf(level), panel.wItem) }
    })
    const priceLevels = visibleLevels(drawing.priceLevels, 'selected', 'value').map((level) => {
      return { ...level, line: priceGridLine(points, ratioOf(level)) }
    })

    // `drawBgLine` adds the wedges that the eraser can hit.
    drawing.assistEraser = []
    const timeRays = drawBgLine(ctx, drawing, timeLevels, plot)
    const priceRays = drawBgLine(ctx, drawing, priceLevels, plot)
    const levels = [...timeLevels, ...priceLevels]
    const labelledSides = getTextNumShowState(drawing.labelOptions)
    for (const level of levels) drawLineAndLabel(ctx, drawing, level, labelledSides)

    const lines = [...levels, ...timeRays, ...priceRays].map(({ line }) => line)
    setHitShapes(drawing, lines)
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: (x, y, drawing) => isMouseIn(x, y, drawing) || isInWedge(x, y, drawing),
}

drawToolModules.register([webChart_ToolType.FIBONACCI_ANGLES], fibonaccifi_angle_line)
