/**
 * The long position and the short position: a planned trade with an entry, a target and a stop price. Labels show the
 * possible profit and loss, and an arrow shows the course of the trade. The points are the entry, the right end, the
 * upper price and the lower price.
 */
import { getValueByY, getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { barsOfPanel } from '../bars/barStore'
import { type Bounds, drawToolModules } from '../objects/kinds'
import type { AxisTag } from '../paint/axisTags'
import { colorFrom16toRgba } from '../paint/colours'
import { editGraph } from '../paint/dragStep'
import { plotArea } from '../paint/geometry'
import { isMouseOnRect, isNear } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_round_rect, _draw_single_inflection_point, drawOpenArrow } from '../paint/primitives'
import { fillTextLine, textWidth } from '../paint/text'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, Drawing, DrawPoint, Point } from '../state/records'
import {
  get_webchart_stock_detail_msg,
  webchart_check_stock_isSymbolType,
  webchart_getStockUnit_byPanel,
} from '../state/stockDetail'
import { webChart_LineType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { anchorAt } from './shared/anchors'
import { barRangeBetween, cacheByBarRange } from './shared/barRanges'
import { boundsAround } from './shared/bounds'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { calculateLots, type PlannedPrices, type RiskOptions, simulateTrade, type Trade } from './shared/positionPlan'
import { horizontalSegment } from './shared/rangeParts'
import { percentText, translate } from './shared/statistics'
import { fillBetween, strokeSegments } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface PositionOptions extends RiskOptions {
  targetColor: string
  stopColor: string
  entryColor: string
  textColor: string
  fontSize: number
  showStatsMode: boolean
  showPriceLabel: boolean
  alwaysShowInfo: boolean
  /**
   * This field and all fields below it are computed with each paint. The settings and the tags on
   * the price axis show them.
   */
  lotSize: string
  entryPrice: string
  profitPrice: string
  stopPrice: string
  profitTicks: number | string
  stopTicks: number | string
  topColor?: string
  bottomColor?: string
}

type Position = Drawing<PositionOptions>

const isLongPosition = ({ type }: Position): boolean => type === webChart_ToolType.LONG_POSITION

/** `newest` is an argument because the trade contains indices of bars, which change with each new bar. */
const getSimulatedTrade = cacheByBarRange(
  (bars, range, _newest: number, ...prices: [entry: number, target: number, stop: number]) =>
    simulateTrade(bars, range, ...prices),
)

/**
 * Adds the other three points to the entry that the user has tapped. The zones above and below the
 * entry have the same size.
 */
function addZonePoints({ points }: Position, panel: _PanelParam): void {
  const [entry] = points
  const { x, y } = entry
  const zoneHeight = 0.15 * panel.height
  const right = anchorAt({ x: x + 0.3 * panel.width, y }, panel)
  const upper = anchorAt({ x, y: y - zoneHeight }, panel)
  const lowerPrice = 2 * Number(entry.yPrice) - Number(upper.yPrice)
  const lower = { ...upper, y: y + zoneHeight, yPrice: lowerPrice.toFixed(panel.y_axis.precision) }
  for (const point of [{ ...right, yPrice: entry.yPrice }, upper, lower]) points.push({ ...point, ing: 1 })
}

const copyTimeTo = (point: DrawPoint, { x, t, xIdx }: DrawPoint): DrawPoint => Object.assign(point, { x, t, xIdx })
const copyPriceTo = (point: DrawPoint, { y, yPrice }: DrawPoint): DrawPoint => Object.assign(point, { y, yPrice })

/**
 * Moves the right end to the price of the entry, and the points of the upper and the lower price to the time of the
 * entry. If the user drags one of these prices across the entry, it stays at the entry until it is dragged back.
 */
function alignPoints([entry, right, upper, lower]: readonly DrawPoint[]): void {
  if (right.x < entry.x) copyTimeTo(right, entry)
  copyPriceTo(right, entry)
  for (const point of [upper, lower]) copyTimeTo(point, entry)
  if (upper.y > entry.y) copyPriceTo(upper, entry)
  if (lower.y < entry.y) copyPriceTo(lower, entry)
}

/**
 * Updates the prices of the dragged points, and keeps the right end at least one slot away from the entry. The times of
 * the points are updated when the drag ends.
 */
function applyDragStep({ points, edit_status: draggedHandle }: Position, panel: _PanelParam): void {
  const [entry, right] = points
  for (const [i, point] of points.entries()) {
    if (draggedHandle === 'move' || draggedHandle === i) point.yPrice = getValueByY(point.y, panel)
  }
  if (right.x < entry.x && draggedHandle === 0) copyTimeTo(right, entry)
  if (right.x - entry.x >= panel.wItem) return
  if (draggedHandle === 0) entry.x = right.x - panel.wItem
  else right.x = entry.x + panel.wItem
}

/** The course and the result of a planned trade. Amounts of money are NaN while the contract size isn't known. */
interface PlanResult {
  readonly trade: Trade | undefined
  /**
   * The price at which the trade has ended, or the last close of an open trade. The entry price if there was no trade.
   */
  readonly exitPrice: number
  /** The price change in favour of the trade. */
  readonly gain: number
  /** The account balance if the trade ends at the target or at the stop. */
  readonly balanceAtTarget: number
  readonly balanceAtStop: number
  /** The profit up to now. Negative for a loss. */
  readonly profit: number
}

function evaluatePlan(drawing: Position, prices: PlannedPrices, panel: _PanelParam): PlanResult {
  const { points, lotSize, acountSize } = drawing
  const { entry, target, stop } = prices
  const barRange = barRangeBetween(points[0], points[1], panel)
  const trade = barRange && getSimulatedTrade(drawing, panel, barRange, barRange.newest, entry, target, stop)
  const lastClose = trade ? barsOfPanel(panel)[trade.to].c : entry
  const exitPrice = { target, stop, open: lastClose }[trade?.outcome ?? 'open']
  const direction = isLongPosition(drawing) ? 1 : -1
  const profitPerPriceUnit =
    direction * Number(lotSize || Number.NaN) * Number(get_webchart_stock_detail_msg(panel)?.contractSize)
  const accountSize = Number(acountSize)
  return {
    trade,
    exitPrice,
    gain: direction * (exitPrice - entry),
    balanceAtTarget: accountSize + (target - entry) * profitPerPriceUnit,
    balanceAtStop: accountSize + (stop - entry) * profitPerPriceUnit,
    profit: (exitPrice - entry) * profitPerPriceUnit,
  }
}

const formatAmount = (value: number): string => (Number.isFinite(value) ? value.toFixed(2) : '--')

/** Returns the label texts for the target, the entry and the stop. */
function labelTextsOf(
  drawing: Position,
  { entry, target, stop }: PlannedPrices,
  planResult: PlanResult,
  panel: _PanelParam,
): string[] {
  const { showStatsMode, entryPrice, profitTicks, stopTicks } = drawing
  const lots = drawing.lotSize || '--'
  const [profit, balanceAtTarget, balanceAtStop] = [
    planResult.profit,
    planResult.balanceAtTarget,
    planResult.balanceAtStop,
  ].map(formatAmount)
  const [targetPercent, stopPercent] = [target, stop].map((price) => percentText(Math.abs(price - entry), entry))
  if (showStatsMode) {
    return [
      `${profitTicks} (${targetPercent}) ${balanceAtTarget}`,
      `${entryPrice} ${lots} ${profit}`,
      `${stopTicks} (${stopPercent}) ${balanceAtStop}`,
    ]
  }
  const currency = webchart_getStockUnit_byPanel(panel) ?? ''
  const sizeText = translate(webchart_check_stock_isSymbolType(panel) ? 'thigh' : 'handle', { x: lots })
  const equity = translate('netval')
  return [
    `${translate('profit')} ${profitTicks} points (${targetPercent}), ${equity} ${balanceAtTarget} ${currency}`,
    `${translate('entryPrice')}: ${entryPrice}, ${sizeText}, ${translate('profit_loss')} ${profit} ${currency}`,
    `${translate('stop')} ${stopTicks} points (${stopPercent}), ${equity} ${balanceAtStop} ${currency}`,
  ]
}

interface Label {
  readonly text: string
  readonly fill: string
  /** The y position of the line to which the label belongs. */
  readonly y: number
  /** The side of the line on which the label is painted: -1 is above, 1 is below. */
  readonly side: number
  /** Whether the label is painted on its line if the line is long enough. */
  readonly isOnLine?: boolean
}

/**
 * Paints labels, centred on the zones. Near the border of the plot, a label moves back into the plot, but never so far
 * that it leaves the centre of the zones.
 */
function paintLabels(ctx: Context, drawing: Position, panel: _PanelParam, labels: readonly Label[]): void {
  const { points, fontSize, textColor } = drawing
  const { fontFamily, font_y_offset: margin } = panel.x_axis
  const [zoneWidth, centreX] = [points[1].x - points[0].x, (points[0].x + points[1].x) / 2]
  const { right } = plotArea(panel)
  const height = fontSize + 2 * margin
  setContext(ctx, { font: `${fontSize}px ${fontFamily}`, textBaseline: 'middle', textAlign: 'center' })
  for (const { text, fill, y, side, isOnLine } of labels) {
    const width = textWidth(ctx, text) + 2 * margin
    const xInPlot = Math.max(Math.min(centreX, right - width / 2), width / 2)
    const x = Math.max(Math.min(xInPlot, centreX + width / 2), centreX - width / 2)
    // A label that reaches the handles at both ends of its line is moved 10 px away from the line.
    const handleSpace = width - zoneWidth > (isOnLine ? -10 : 10) ? 10 : 0
    const centreY = isOnLine && handleSpace === 0 ? y : y + side * (handleSpace + height / 2)
    _draw_round_rect(ctx, { x: x - width / 2, y: centreY - height / 2, w: width, h: height, r: 4 }, { fill })
    setContext(ctx, { fillStyle: textColor || '#ffffff' })
    fillTextLine(ctx, text, x, centreY + 1)
  }
}

const opaque = (colour: string): string => colorFrom16toRgba(colour, 1)

/** Maximum horizontal and vertical distance in px between a handle and a touch that hits it. */
const handleTolerance = 14
/**
 * Indices of the handles, in the order of the hit test. The upper and the lower price come first, because their handles
 * can cover the other two.
 */
const handlesByPriority = [2, 3, 1, 0]

const maxLabelLetters = 80

export class DrawTools_longPosition extends Chart_DrawTools_common_channel<PositionOptions> {
  /**
   * Returns the area of the drawing. It is unlimited to the left and right if the price tags are switched on, because
   * these are always visible on the price axis.
   */
  bounds({ showPriceLabel, fontSize = 12 }: Position, points: readonly Point[]): Bounds | undefined {
    if (points.length < 4) return undefined
    return boundsAround(points, showPriceLabel ? Number.POSITIVE_INFINITY : maxLabelLetters * fontSize, 10 * fontSize)
  }

  /**
   * Returns the tags of the upper price, the entry and the lower price. Undefined before the first
   * paint, which adds the points.
   */
  priceTags({ points, showPriceLabel, topColor, entryColor, bottomColor }: Position): AxisTag[] | undefined {
    if (points.length < 4 || !(showPriceLabel || points[0].ing)) return undefined
    return [
      { y: points[2].y, fillColor: topColor },
      { y: points[0].y, fillColor: entryColor },
      { y: points[3].y, fillColor: bottomColor },
    ]
  }

  protected render(ctx: Context, drawing: Position, panel: _PanelParam): void {
    const { points, targetColor, stopColor, entryColor, alwaysShowInfo } = drawing
    if (points.length === 1) addZonePoints(drawing, panel)
    alignPoints(points)
    const [entry, , upper, lower] = points
    const [target, stop] = isLongPosition(drawing) ? [upper, lower] : [lower, upper]
    const prices = { entry: Number(entry.yPrice), target: Number(target.yPrice), stop: Number(stop.yPrice) }
    this.storePlan(drawing, prices, panel)
    const planResult = evaluatePlan(drawing, prices, panel)

    paintZone(ctx, drawing, target, targetColor)
    paintZone(ctx, drawing, stop, stopColor)
    strokeSegments(ctx, drawing, [horizontalSegment(entry.y, entry.x, points[1].x)])
    paintTrade(ctx, drawing, panel, planResult)
    if (alwaysShowInfo || entry.ing) {
      const [targetText, entryText, stopText] = labelTextsOf(drawing, prices, planResult, panel)
      const colour = planResult.profit > 0 ? targetColor : planResult.profit < 0 ? stopColor : entryColor
      const isUpperZoneTaller = entry.y - upper.y > lower.y - entry.y
      const sideOf = (point: Point) => (point === upper ? -1 : 1)
      paintLabels(ctx, drawing, panel, [
        { text: targetText, fill: opaque(targetColor), y: target.y, side: sideOf(target) },
        { text: stopText, fill: opaque(stopColor), y: stop.y, side: sideOf(stop) },
        { text: entryText, fill: opaque(colour), y: entry.y, side: isUpperZoneTaller ? -1 : 1, isOnLine: true },
      ])
    }
    if (!entry.ing) return
    for (const [i, { x, y }] of points.entries()) _draw_single_inflection_point(ctx, drawing, x, y, i > 0)
  }

  /** Stores the values that the settings and the tags on the price axis show. */
  private storePlan(drawing: Position, prices: PlannedPrices, panel: _PanelParam): void {
    const { targetColor, stopColor } = drawing
    const { entry, target, stop } = prices
    const { precision } = (webChart_GetMainPanelByPanel(panel) ?? panel).y_axis
    const [topColor, bottomColor] = isLongPosition(drawing) ? [targetColor, stopColor] : [stopColor, targetColor]
    Object.assign(drawing, {
      entryPrice: entry.toFixed(precision),
      profitPrice: target.toFixed(precision),
      stopPrice: stop.toFixed(precision),
      profitTicks: Math.round(this.getTick(target - entry)),
      stopTicks: Math.round(this.getTick(entry - stop)),
      lotSize: calculateLots(drawing, prices, get_webchart_stock_detail_msg(panel) ?? {}) ?? '',
      topColor: opaque(topColor),
      bottomColor: opaque(bottomColor),
    })
  }

  /** Returns a price difference in ticks. A tick is a unit of the last decimal on the price axis. */
  getTick(priceDiff = 1): number {
    const { precision = 0 } = webChart_GetMainPanelByPanel(this.panelParam)?.y_axis ?? {}
    return Number(Math.abs(priceDiff).toFixed(precision)) * 10 ** precision
  }

  override drawInEditMode(ctx: Context, drawing: Position, panel: _PanelParam, xOffset: number, yOffset: number): void {
    editGraph(ctx, drawing, panel, xOffset, yOffset, () => {
      if (xOffset !== 0 || yOffset !== 0) applyDragStep(drawing, panel)
      this.draw(ctx, drawing, panel)
    })
  }

  isMouseIn(x: number, y: number, drawing: Position): boolean {
    const { points } = drawing
    const handleIndex = handlesByPriority.find((i) => points[i] && isNear(x, y, points[i], handleTolerance))
    if (handleIndex === undefined && !isInZones(x, y, points)) return false
    drawing.edit_status = handleIndex ?? this._movePoint
    return true
  }

  isEraserIn(x: number, y: number, drawing: Position): boolean {
    return this.mouse_isIn_point(x, y, drawing) || isInZones(x, y, drawing.points)
  }
}

export class DrawTools_shortPosition extends DrawTools_longPosition {}

function isInZones(x: number, y: number, [entry, right, upper, lower]: readonly Point[]): boolean {
  return !!lower && isMouseOnRect(x, y, entry.x, upper.y, right.x - entry.x, lower.y - upper.y)
}

/** Paints the area between the entry and the target or the stop. */
function paintZone(ctx: Context, { points, lineWidth, lineStyle }: Position, { y }: Point, colour: string): void {
  const [entry, right] = points
  const zoneBorder = horizontalSegment(y, entry.x, right.x)
  fillBetween(ctx, colour, horizontalSegment(entry.y, entry.x, right.x), zoneBorder)
  strokeSegments(ctx, { lineColor: colorFrom16toRgba(colour, 0.2), lineWidth, lineStyle }, [zoneBorder])
}

/** Paints the course of the trade, from the bar of the entry to the bar of the exit. */
function paintTrade(ctx: Context, drawing: Position, panel: _PanelParam, { trade, exitPrice, gain }: PlanResult): void {
  if (!trade || trade.from === trade.to) return
  const { points, targetColor, stopColor } = drawing
  const entryPoint = { x: getXValueByIdx(trade.from, panel), y: points[0].y }
  const exitPoint = { x: getXValueByIdx(trade.to, panel), y: getYaxisValue(exitPrice, panel) }
  const isProfitable = trade.outcome === 'target' || (trade.outcome === 'open' && gain > 0)
  fillBetween(
    ctx,
    isProfitable ? targetColor : stopColor,
    horizontalSegment(entryPoint.y, entryPoint.x, exitPoint.x),
    horizontalSegment(exitPoint.y, entryPoint.x, exitPoint.x),
  )
  strokeSegments(ctx, { ...drawing, lineStyle: webChart_LineType.DASHED }, [[entryPoint, exitPoint]])
  drawOpenArrow(ctx, drawing, entryPoint, exitPoint)
  ctx.setLineDash([])
}

export const drawTools_longPosition = new DrawTools_longPosition()
export const drawTools_shortPosition = new DrawTools_shortPosition()
drawToolModules.register([webChart_ToolType.LONG_POSITION], drawTools_longPosition)
drawToolModules.register([webChart_ToolType.SHORT_POSITION], drawTools_shortPosition)
