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
import { barRangeBetween } from './shared/barRanges'
import { boundsOfTimeRange } from './shared/bounds'
import { verticalSegment } from './shared/rangeParts'
import { polylineSegments, strokePath, strokeSegments } from './shared/strokes'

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

/** For each mode, returns the upper and the lower price that are copied from a bar. */
const pricesByMode: Readonly<Record<number, (bar: Prices) => readonly [top: number, bottom: number]>> = {
  [Mode.HIGH_LOW]: ({ h, l }) => [h, l],
  [Mode.OPEN_CLOSE]: ({ o, c }) => [o, c],
  [Mode.CLOSE]: ({ c }) => [c, c],
  [Mode.OPEN]: ({ o }) => [o, o],
  [Mode.HIGH]: ({ h }) => [h, h],
  [Mode.LOW]: ({ l }) => [l, l],
  [Mode.HALF_HIGH_LOW]: ({ h, l }) => [(h + l) / 2, (h + l) / 2],
}

/**
 * Returns the positions of the copied bars as fractions of the width and height between the two corners, and the
 * price change from the first corner to the second. `bars` begins with the newest bar. The distances between the
 * bars are equal, even if the market was closed in between. If there is no price change, or only one bar, the
 * fractions in that direction are 0.
 */
export function measureBars(bars: readonly Prices[], mode: number): { priceChange: number; copiedBars: CopiedBar[] } {
  const topBottomPairs = bars.map(pricesByMode[mode] ?? pricesByMode[Mode.HIGH_LOW])
  const lastIndex = topBottomPairs.length - 1
  const [startPrice] = topBottomPairs[lastIndex]
  const priceChange = topBottomPairs[0][1] - startPrice
  const fractionOf = (price: number) => (priceChange === 0 ? 0 : (price - startPrice) / priceChange)
  const copiedBars = topBottomPairs.map(([top, bottom], i) => ({
    xRatio: lastIndex === 0 ? 0 : 1 - i / lastIndex,
    yTopR: fractionOf(top),
    yBottomR: fractionOf(bottom),
  }))
  return { priceChange, copiedBars }
}

const guideStyle = { lineColor: '#adb1b9', lineWidth: 1, lineStyle: webChart_LineType.SOLID }
/** Distance in px between the chosen bars and their copy above them. */
const gapBelowCopy = 40

/**
 * Returns the positions of the leftmost and the rightmost copied bar in panel pixels. The copy is painted above the
 * range of bars between the two points.
 */
function endsOfCopiedBars([p1, p2]: readonly Point[], panel: _PanelParam) {
  const { newest, oldest } = barRangeBetween(p1, p2, panel) ?? { newest: 0, oldest: 0 }
  return [oldest, newest].map((index) => {
    const { h, l } = barsOfPanel(panel)[index]
    const [highY, lowY] = [h, l].map((price) => getYaxisValue(price, panel) - gapBelowCopy)
    return { x: getXValueByIdx(index, panel), highY, lowY }
  })
}

const isMainPanel = ({ panel_type }: _PanelParam): boolean => panel_type === webChartPanelType.main

function paintChosenRange(ctx: CanvasRenderingContext2D, points: readonly Point[], panel: _PanelParam): void {
  const newestX = getXValueByIdx(0, panel)
  const { bottom } = plotArea(panel)
  strokeSegments(
    ctx,
    guideStyle,
    points.map(({ x }) => verticalSegment(Math.min(x, newestX), 0, bottom)),
  )
  if (!isMainPanel(panel)) return
  const [left, right] = endsOfCopiedBars(points, panel)
  strokePath(ctx, guideStyle, [
    { x: left.x, y: left.highY },
    { x: right.x, y: right.highY },
  ])
}

/**
 * Copies the chosen bars, and sets the price of the second corner, so that the copy is as high as the bars on the
 * chart. After the first call, the bars are no longer read from the chart, but from the drawing.
 */
function copyBars(drawing: Pattern, panel: _PanelParam): CopiedBar[] {
  const [p1, p2] = drawing.points
  if (!drawing.kLineData?.length) {
    const { newest, oldest } = barRangeBetween(p1, p2, panel) ?? { newest: 0, oldest: 0 }
    drawing.kLineData = barsOfPanel(panel)
      .slice(newest, oldest + 1)
      .map((bar) => ({ ...bar }))
  }
  const { priceChange, copiedBars } = measureBars(drawing.kLineData, drawing.mode)
  const price = Number(p1.yPrice) + (drawing.alreadyMirror ? -priceChange : priceChange)
  Object.assign(p2, { yPrice: price.toFixed(panel.y_axis.precision), y: getYaxisValue(price, panel) })
  drawing.barsInfo = copiedBars
  return copiedBars
}

/** Exchanges the positions of the corners if the user has switched `mirror` or `overturn`. */
function applyFlips(drawing: Pattern): void {
  const { points, mirror: flipsVertically, overturn: flipsHorizontally } = drawing
  const swapFields = (fields: readonly (keyof DrawPoint)[]) => {
    const [first, second] = points.map((point) => Object.fromEntries(fields.map((field) => [field, point[field]])))
    Object.assign(points[0], second)
    Object.assign(points[1], first)
  }
  if (flipsVertically !== drawing.alreadyMirror) swapFields(['y', 'yPrice'])
  if (flipsHorizontally !== drawing.alreadyOverturn) swapFields(['x', 't', 'xIdx'])
  Object.assign(drawing, { alreadyMirror: flipsVertically, alreadyOverturn: flipsHorizontally })
}

const barPositions = ([p1, p2]: readonly Point[], copiedBars: readonly CopiedBar[]) => {
  const [width, height] = [p2.x - p1.x, p2.y - p1.y]
  return copiedBars.map(({ xRatio, yTopR, yBottomR }) => ({
    x: p1.x + xRatio * width,
    yTop: p1.y + yTopR * height,
    yBottom: p1.y + yBottomR * height,
  }))
}

/** Returns a vertical segment for each copied bar, or the line through all bars, depending on the mode. */
function linesOf({ points, mode }: Pattern, copiedBars: readonly CopiedBar[]): HitSegment[] {
  const barSegments = barPositions(points, copiedBars).map(({ x, yTop, yBottom }) =>
    // At least 1 px high, so that a bar with equal prices is visible.
    verticalSegment(x, yTop, Math.abs(yBottom - yTop) < 1 ? yTop + 1 : yBottom),
  )
  const isLine = mode !== Mode.HIGH_LOW && mode !== Mode.OPEN_CLOSE && barSegments.length > 1
  return isLine ? polylineSegments(barSegments.map(([top]) => top)) : barSegments
}

export const bars_pattern: DrawTool<PatternOptions> = {
  bounds: boundsOfTimeRange,
  draw(ctx, drawing, panel) {
    const { points, status, lineColor } = drawing
    setHitShapes(drawing, [])
    if (status === webChart_DrawObjStatus.new_one) {
      paintChosenRange(ctx, points, panel)
    } else if (isMainPanel(panel)) {
      const copiedBars = drawing.barsInfo?.length ? drawing.barsInfo : copyBars(drawing, panel)
      applyFlips(drawing)
      if (copiedBars[0]?.yTop === undefined) {
        for (const [i, position] of barPositions(points, copiedBars).entries()) Object.assign(copiedBars[i], position)
      }
      const lines = linesOf(drawing, copiedBars)
      const pen = crispPen(ctx, 3)
      setContext(ctx, { strokeStyle: lineColor ?? '', lineWidth: pen.lineWidth })
      ctx.beginPath()
      for (const [from, to] of lines) {
        const isVertical = from.x === to.x
        ctx.moveTo(isVertical ? pen.lineCentre(from.x) : from.x, from.y)
        ctx.lineTo(isVertical ? pen.lineCentre(to.x) : to.x, to.y)
      }
      ctx.stroke()
      setHitShapes(drawing, lines)
    }
    _draw_all_inflextion_point(ctx, drawing)
  },

  /** Drags all copied bars, or one of their two corners. A corner can't be dragged past the other one. */
  drawInEditMode(ctx, drawing, panel, xOffset, yOffset) {
    const { points, edit_status: draggedHandle, overturn } = drawing
    editGraph(ctx, drawing, panel, xOffset, yOffset, () => {
      const [p1, p2] = points
      const slotStep = overturn ? -panel.wItem : panel.wItem
      const hasMoved = xOffset !== 0 || yOffset !== 0
      if (hasMoved && (p2.x - p1.x) / slotStep < 1) {
        if (draggedHandle === 0) p1.x = p2.x - slotStep
        if (draggedHandle === 1) p2.x = p1.x + slotStep
      }
      this.draw(ctx, drawing, panel)
    })
  },

  /** Places the copy above the chosen bars. The points of a new drawing are in display pixels. */
  drawFinish(drawing, panel) {
    if (!isMainPanel(panel)) return
    const positions = drawing.points.map(({ x, y }) => ({ x: x - panel.x, y }))
    const [left, right] = endsOfCopiedBars(positions, panel)
    const corners = [
      { x: left.x, y: left.highY },
      { x: right.x, y: right.lowY },
    ]
    drawing.points = corners.map(({ x, y }) => ({ x: x + panel.x, y: y + panel.y, ing: 1 }))
  },
}

drawToolModules.register([webChart_ToolType.BARS_PATTERN], bars_pattern)
