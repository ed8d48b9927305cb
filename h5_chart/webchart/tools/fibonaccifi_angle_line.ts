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
 * Paints a ray through the end of each grid line, and wedges between the rays. Returns the visible parts of the rays,
 * and adds the wedges to `assistEraser`.
 */
function drawBgLine(ctx: Context, drawing: FibonacciFan, levels: readonly LineLevel[], plot: Area): StyledLine[] {
  const fanRays = levels.map(({ style, line: [, target] }) => {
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

/** Returns the visible levels with their grid lines. */
function gridLevels(drawing: FibonacciFan, slotWidth: number): Record<'timeLevels' | 'priceLevels', LineLevel[]> {
  const { points, fanshou } = drawing
  const ratioOf = (level: Level) => (fanshou ? 1 - level.ratio : level.ratio)
  const timeLevels = visibleLevels(drawing.timeLevels, 'selected', 'value')
  const priceLevels = visibleLevels(drawing.priceLevels, 'selected', 'value')
  return {
    timeLevels: timeLevels.map((level) => ({ ...level, line: timeGridLine(points, ratioOf(level), slotWidth) })),
    priceLevels: priceLevels.map((level) => ({ ...level, line: priceGridLine(points, ratioOf(level)) })),
  }
}

export const fibonaccifi_angle_line: DrawTool<AngleOptions> = {
  bounds({ priceLevels, timeLevels }, positions, panelWidth) {
    // Rays outside the box may lead anywhere.
    if (!areLevelsInBox(priceLevels) || !areLevelsInBox(timeLevels)) return undefined
    // All rays lie between a horizontal one (slope 0) and a vertical one (infinite slope).
    return boundsOfFan(positions, 0, Number.POSITIVE_INFINITY, panelWidth)
  },
  draw(ctx, drawing, panel) {
    const { timeLevels, priceLevels } = gridLevels(drawing, panel.wItem)
    const levels = [...timeLevels, ...priceLevels]
    // `drawBgLine` adds the wedges that the eraser can hit.
    drawing.assistEraser = []
    const timeRays = drawBgLine(ctx, drawing, timeLevels, plotArea(panel))
    const priceRays = drawBgLine(ctx, drawing, priceLevels, plotArea(panel))
    const labelledSides = getTextNumShowState(drawing.labelOptions)
    for (const level of levels) drawLineAndLabel(ctx, drawing, level, labelledSides)

    const lines = [...levels, ...timeRays, ...priceRays].map(({ line }) => line)
    setHitShapes(drawing, lines)
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: (x, y, drawing) => isMouseIn(x, y, drawing) || isInWedge(x, y, drawing),
}

drawToolModules.register([webChart_ToolType.FIBONACCI_ANGLES], fibonaccifi_angle_line)
