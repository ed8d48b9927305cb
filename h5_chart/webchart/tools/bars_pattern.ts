/**
 * The bars pattern: a copy of a range of bars, which the user can move, stretch, mirror and flip, to see a past
 * movement again in another place. Two taps choose the range. After that, the two points are corners of the copy, at
 * its oldest and its newest bar.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { barsOfPanel } from '../bars/barStore'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { crispPen } from '../paint/crispLines'
import { editGraph } from '../paint/dragStep'
import { plotArea } from '../paint/geometry'
import { type HitSegment, setHitShapes } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { _PanelParam, Drawing, DrawPoint, KLinePoint, Point } from '../state/records'
import { barsPatternMode as Mode } from '../vocabulary/drawToolOptions'
import { webChart_DrawObjStatus, webChart_LineType, webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { type BarRange, barRangeBetween } from './shared/barRanges'
import { boundsOfTimeRange } from './shared/bounds'
import { polylineSegments, strokePath, strokeSegments, verticalLine } from './shared/strokes'

type Prices = Pick<KLinePoint, 'o' | 'h' | 'l' | 'c'>

/** The position of a copied bar between the corners, as fractions: 0 is at the first corner, and 1 at the second. */
interface CopiedBar {
  readonly xRatio: number
  readonly yTopR: number
  readonly yBottomR: number
  /** The position of the copy in px when it was created. Only stored for other programs that read saved charts. */
  x?: number
  yTop?: number
  yBottom?: number
}

interface PatternOptions {
  /** The prices that are copied, as one of `barsPatternMode`. */
  mode: number
  mirror: boolean
  overturn: boolean
  /** Whether the corners have already been flipped vertically (`mirror`) and horizontally (`overturn`). */
  alreadyMirror: boolean
  alreadyOverturn: boolean
  /** Copies of the chosen bars, newest first. They don't change with the chart. */
  kLineData?: KLinePoint[]
  /**
   * Positions of the copied bars. The list is emptied when the mode changes, so that the next paint computes it again.
   */
  barsInfo?: CopiedBar[]
}

type Pattern = Drawing<PatternOptions>

type CopiedPrices = Readonly<Record<'top' | 'bottom', number>>

const samePrice = (price: number): CopiedPrices => ({ top: price, bottom: price })

/** For each mode, returns the prices that are copied from a bar. */
const copiedPricesByMode: Readonly<Record<number, (bar: Prices) => CopiedPrices>> = {
  [Mode.HIGH_LOW]: ({ h, l }) => ({ top: h, bottom: l }),
  [Mode.OPEN_CLOSE]: ({ o, c }) => ({ top: o, bottom: c }),
  [Mode.CLOSE]: ({ c }) => samePrice(c),
  [Mode.OPEN]: ({ o }) => samePrice(o),
  [Mode.HIGH]: ({ h }) => samePrice(h),
  [Mode.LOW]: ({ l }) => samePrice(l),
  [Mode.HALF_HIGH_LOW]: ({ h, l }) => samePrice((h + l) / 2),
}

/**
 * Returns the positions of the copied bars between two corners: one at the top of the oldest bar, and one at the bottom
 * of the newest bar. Positions are fractions from 0 at the first corner to 1 at the second. `priceChange` is the
 * difference between the corners. `bars` begins with the newest bar.
 */
export function measureBars(bars: readonly Prices[], mode: number): { priceChange: number; copiedBars: CopiedBar[] } {
  const copiedPrices = bars.map(copiedPricesByMode[mode] ?? copiedPricesByMode[Mode.HIGH_LOW])
  const oldestIndex = bars.length - 1
  const startPrice = copiedPrices[oldestIndex].top
  const endPrice = copiedPrices[0].bottom
  const priceChange = endPrice - startPrice
  const yRatioOf = (price: number) => (priceChange === 0 ? 0 : (price - startPrice) / priceChange)
  const copiedBars = copiedPrices.map(({ top, bottom }, i) => ({
    // The distances between the bars are equal, even if the market was closed in between.
    xRatio: oldestIndex === 0 ? 0 : 1 - i / oldestIndex,
    yTopR: yRatioOf(top),
    yBottomR: yRatioOf(bottom),
  }))
  return { priceChange, copiedBars }
}

const guideStyle = { lineColor: '#adb1b9', lineWidth: 1, lineStyle: webChart_LineType.SOLID }
/** Distance in px between the chosen bars and their copy above them. */
const gapBelowCopy = 40

/** Returns the bars between the two points, or the newest bar if there are none, as in future slots. */
const chosenBars = ([p1, p2]: readonly Point[], panel: _PanelParam): BarRange =>
  barRangeBetween(p1, p2, panel) ?? { newest: 0, oldest: 0 }

/**
 * Returns positions in a new copy, which lies above the chosen bars. `start` is its oldest bar, and `end` its newest.
 */
function newCopyPositions(points: readonly Point[], panel: _PanelParam) {
  const { newest, oldest } = chosenBars(points, panel)
  const bars = barsOfPanel(panel)
  const startX = getXValueByIdx(oldest, panel)
  const endX = getXValueByIdx(newest, panel)
  const copyY = (price: number): number => getYaxisValue(price, panel) - gapBelowCopy
  return {
    startHigh: { x: startX, y: copyY(bars[oldest].h) },
    endHigh: { x: endX, y: copyY(bars[newest].h) },
    endLow: { x: endX, y: copyY(bars[newest].l) },
  }
}

const isMainPanel = ({ panel_type }: _PanelParam): boolean => panel_type === webChartPanelType.main

/** Paints vertical lines at both points. In the main panel, also paints a line where the copy will be. */
function paintChosenRange(ctx: CanvasRenderingContext2D, points: readonly Point[], panel: _PanelParam): void {
  const newestX = getXValueByIdx(0, panel)
  const { bottom } = plotArea(panel)
  // Future slots have no bars to copy.
  const borders = points.map(({ x }) => verticalLine(Math.min(x, newestX), 0, bottom))
  strokeSegments(ctx, guideStyle, borders)
  if (!isMainPanel(panel)) return

  const { startHigh, endHigh } = newCopyPositions(points, panel)
  strokePath(ctx, guideStyle, [startHigh, endHigh])
}

/**
 * Copies the chosen bars, and sets the price of the second corner, so that the copy is as high as the bars on the
 * chart. After the first call, the bars are no longer read from the chart, but from the drawing.
 */
function copyBars(drawing: Pattern, panel: _PanelParam): CopiedBar[] {
  const [p1, p2] = drawing.points
  if (!drawing.kLineData?.length) {
    const { newest, oldest } = chosenBars(drawing.points, panel)
    const bars = barsOfPanel(panel).slice(newest, oldest + 1)
    drawing.kLineData = bars.map((bar) => ({ ...bar }))
  }
  const { priceChange, copiedBars } = measureBars(drawing.kLineData, drawing.mode)
  // A copy that is upside down falls where the bars rise.
  const copyPriceChange = drawing.alreadyMirror ? -priceChange : priceChange
  const endPrice = Number(p1.yPrice) + copyPriceChange
  p2.yPrice = endPrice.toFixed(panel.y_axis.precision)
  p2.y = getYaxisValue(endPrice, panel)
  drawing.barsInfo = copiedBars
  return copiedBars
}

/** Exchanges the positions of the corners if the user has switched `mirror` or `overturn`. */
function applyFlips(drawing: Pattern): void {
  const { mirror: flipsVertically, overturn: flipsHorizontally } = drawing
  if (flipsVertically !== drawing.alreadyMirror) swapFields(drawing, ['y', 'yPrice'])
  if (flipsHorizontally !== drawing.alreadyOverturn) swapFields(drawing, ['x', 't', 'xIdx'])
  drawing.alreadyMirror = flipsVertically
  drawing.alreadyOverturn = flipsHorizontally
}

function swapFields({ points: [p1, p2] }: Pattern, fields: readonly (keyof DrawPoint)[]): void {
  for (const field of fields) [p1[field], p2[field]] = [p2[field], p1[field]]
}

/** Returns the position of a copied bar in panel pixels. */
function barPosition({ points: [p1, p2] }: Pattern, { xRatio, yTopR, yBottomR }: CopiedBar) {
  const width = p2.x - p1.x
  const height = p2.y - p1.y
  return { x: p1.x + xRatio * width, yTop: p1.y + yTopR * height, yBottom: p1.y + yBottomR * height }
}

/**
 * Adds the positions in px to the copied bars at their first paint. Only other programs that read saved charts use
 * them.
 */
function storePositions(drawing: Pattern, copiedBars: readonly CopiedBar[]): void {
  const areStored = copiedBars[0]?.yTop !== undefined
  if (areStored) return
  for (const bar of copiedBars) Object.assign(bar, barPosition(drawing, bar))
}

/** Returns a vertical segment for each copied bar, or the line through all bars, depending on the mode. */
function linesOf(drawing: Pattern, copiedBars: readonly CopiedBar[]): HitSegment[] {
  const positions = copiedBars.map((bar) => barPosition(drawing, bar))
  const showsBars = drawing.mode === Mode.HIGH_LOW || drawing.mode === Mode.OPEN_CLOSE
  if (!showsBars && positions.length > 1) {
    const linePoints = positions.map(({ x, yTop }) => ({ x, y: yTop }))
    return polylineSegments(linePoints)
  }

  return positions.map(({ x, yTop, yBottom }) => {
    // At least 1 px high, so that a bar with equal prices is visible.
    const isFlat = Math.abs(yBottom - yTop) < 1
    return verticalLine(x, yTop, isFlat ? yTop + 1 : yBottom)
  })
}

/** Paints the lines as a single path. Vertical lines cover whole device pixels. */
function paintLines(ctx: CanvasRenderingContext2D, { lineColor }: Pattern, lines: readonly HitSegment[]): void {
  const pen = crispPen(ctx, 3)
  setContext(ctx, { strokeStyle: lineColor ?? '', lineWidth: pen.lineWidth })
  ctx.beginPath()
  for (const [from, to] of lines) {
    const isVertical = from.x === to.x
    ctx.moveTo(isVertical ? pen.lineCentre(from.x) : from.x, from.y)
    ctx.lineTo(isVertical ? pen.lineCentre(to.x) : to.x, to.y)
  }
  ctx.stroke()
}

/** Keeps the dragged corner at least one slot away from the other one. */
function separateCorners(drawing: Pattern, panel: _PanelParam): void {
  const { edit_status: draggedHandle } = drawing
  const [p1, p2] = drawing.points
  // A horizontally flipped copy has its second corner on the left.
  const slotStep = drawing.overturn ? -panel.wItem : panel.wItem
  const areTooClose = (p2.x - p1.x) / slotStep < 1
  if (areTooClose && draggedHandle === 0) p1.x = p2.x - slotStep
  if (areTooClose && draggedHandle === 1) p2.x = p1.x + slotStep
}

export const bars_pattern: DrawTool<PatternOptions> = {
  bounds: boundsOfTimeRange,
  draw(ctx, drawing, panel) {
    setHitShapes(drawing, [])
    if (drawing.status === webChart_DrawObjStatus.new_one) {
      paintChosenRange(ctx, drawing.points, panel)
    } else if (isMainPanel(panel)) {
      const copiedBars = drawing.barsInfo?.length ? drawing.barsInfo : copyBars(drawing, panel)
      applyFlips(drawing)
      storePositions(drawing, copiedBars)
      const lines = linesOf(drawing, copiedBars)
      paintLines(ctx, drawing, lines)
      setHitShapes(drawing, lines)
    }
    _draw_all_inflextion_point(ctx, drawing)
  },

  /** Drags all copied bars, or one of their two corners. A corner can't be dragged past the other one. */
  drawInEditMode(ctx, drawing, panel, xOffset, yOffset) {
    editGraph(ctx, drawing, panel, xOffset, yOffset, () => {
      if (xOffset !== 0 || yOffset !== 0) separateCorners(drawing, panel)
      this.draw(ctx, drawing, panel)
    })
  },

  /** Places the copy above the chosen bars. The points of a new drawing are in display pixels. */
  drawFinish(drawing, panel) {
    if (!isMainPanel(panel)) return
    const positions = drawing.points.map(({ x, y }) => ({ x: x - panel.x, y: y - panel.y }))
    const { startHigh, endLow } = newCopyPositions(positions, panel)
    // `ing: 1` shows the handles.
    drawing.points = [startHigh, endLow].map(({ x, y }) => ({ x: x + panel.x, y: y + panel.y, ing: 1 }))
  },
}

drawToolModules.register([webChart_ToolType.BARS_PATTERN], bars_pattern)
