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
import { boundsAround, clamp } from './shared/bounds'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { calculateLots, type PlannedPrices, type RiskOptions, simulateTrade, type Trade } from './shared/positionPlan'
import { percentText, translate } from './shared/statistics'
import { fillBetween, horizontalLine, strokeSegments } from './shared/strokes'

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

/** Returns the points of a position by their names. The target of a short position is its lower price. */
function pointsOf(drawing: Position) {
  const [entry, rightEnd, upper, lower] = drawing.points
  const isLong = isLongPosition(drawing)
  return { entry, rightEnd, upper, lower, target: isLong ? upper : lower, stop: isLong ? lower : upper }
}

/**
 * Adds the other three points to the entry that the user has tapped. The zones above and below the
 * entry have the same size.
 */
function addZonePoints({ points }: Position, panel: _PanelParam): void {
  const [entry] = points
  const { x, y } = entry
  const zoneHeight = 0.15 * panel.height
  const rightEnd = { ...anchorAt({ x: x + 0.3 * panel.width, y }, panel), yPrice: entry.yPrice }
  const upper = anchorAt({ x, y: y - zoneHeight }, panel)
  // As far below the entry as the upper price is above it.
  const lowerPrice = 2 * Number(entry.yPrice) - Number(upper.yPrice)
  const lower = { ...upper, y: y + zoneHeight, yPrice: lowerPrice.toFixed(panel.y_axis.precision) }
  // `ing: 1` shows the handle of the point.
  for (const point of [rightEnd, upper, lower]) points.push({ ...point, ing: 1 })
}

const xAndTimeOf = ({ x, t, xIdx }: DrawPoint) => ({ x, t, xIdx })
const yAndPriceOf = ({ y, yPrice }: DrawPoint) => ({ y, yPrice })

/**
 * Moves the right end to the price of the entry, and the points of the upper and the lower price to the time of the
 * entry. If the user drags one of these prices across the entry, it stays at the entry until it is dragged back.
 */
function alignPoints(drawing: Position): void {
  const { entry, rightEnd, upper, lower } = pointsOf(drawing)
  if (rightEnd.x < entry.x) Object.assign(rightEnd, xAndTimeOf(entry))
  Object.assign(rightEnd, yAndPriceOf(entry))
  Object.assign(upper, xAndTimeOf(entry))
  Object.assign(lower, xAndTimeOf(entry))
  if (upper.y > entry.y) Object.assign(upper, yAndPriceOf(entry))
  if (lower.y < entry.y) Object.assign(lower, yAndPriceOf(entry))
}

/** Updates the prices of the dragged points, and limits the drag. The times are updated when the drag ends. */
function applyDragStep(drawing: Position, panel: _PanelParam): void {
  const { points, edit_status: draggedHandle } = drawing
  for (const [i, point] of points.entries()) {
    if (draggedHandle === 'move' || draggedHandle === i) point.yPrice = getValueByY(point.y, panel)
  }
  separateEnds(drawing, panel)
}

/** Keeps the right end at least one slot to the right of the entry. */
function separateEnds(drawing: Position, { wItem: slotWidth }: _PanelParam): void {
  const { entry, rightEnd } = pointsOf(drawing)
  if (rightEnd.x - entry.x >= slotWidth) return
  const isEntryDragged = drawing.edit_status === 0
  if (isEntryDragged) {
    // An entry that is dragged past the right end takes it along, and stays one slot to its left.
    if (entry.x > rightEnd.x) Object.assign(rightEnd, xAndTimeOf(entry))
    entry.x = rightEnd.x - slotWidth
  } else {
    rightEnd.x = entry.x + slotWidth
  }
}

/** Returns the course of the planned trade. Undefined if there are no bars between the entry and the right end. */
function tradeOf(drawing: Position, { entry, target, stop }: PlannedPrices, panel: _PanelParam): Trade | undefined {
  const points = pointsOf(drawing)
  const range = barRangeBetween(points.entry, points.rightEnd, panel)
  return range && getSimulatedTrade(drawing, panel, range, range.newest, entry, target, stop)
}

/** `newest` is an argument because the trade contains indices of bars, which change with each new bar. */
const getSimulatedTrade = cacheByBarRange(
  (bars, range, _newest: number, ...prices: [entry: number, target: number, stop: number]) =>
    simulateTrade(bars, range, ...prices),
)

/** Returns the course and the result of a planned trade. The profit is NaN while the contract size isn't known. */
function evaluatePlan(drawing: Position, prices: PlannedPrices, panel: _PanelParam) {
  const { entry, target, stop } = prices
  const trade = tradeOf(drawing, prices, panel)
  const exitPrice = exitPriceOf(trade, prices, panel)

  const direction = isLongPosition(drawing) ? 1 : -1
  // An empty `lotSize` means that the lots aren't known. Without NaN, they would count as 0.
  const lots = Number(drawing.lotSize || Number.NaN)
  const contractSize = Number(get_webchart_stock_detail_msg(panel)?.contractSize)
  const profitPerPriceUnit = direction * lots * contractSize
  const profitAt = (price: number) => (price - entry) * profitPerPriceUnit
  const accountSize = Number(drawing.acountSize)
  return {
    trade,
    exitPrice,
    /** The price change in favour of the trade. */
    gain: direction * (exitPrice - entry),
    /** The account balance if the trade ends at the target or at the stop. */
    balanceAtTarget: formatAmount(accountSize + profitAt(target)),
    balanceAtStop: formatAmount(accountSize + profitAt(stop)),
    /** The profit up to now. Negative for a loss. */
    profit: profitAt(exitPrice),
  }
}
type PlanResult = ReturnType<typeof evaluatePlan>

/**
 * Returns the price at which the trade has ended, or the last close of an open trade. Returns the entry price if there
 * was no trade.
 */
function exitPriceOf(trade: Trade | undefined, prices: PlannedPrices, panel: _PanelParam): number {
  if (!trade) return prices.entry
  return trade.outcome === 'open' ? barsOfPanel(panel)[trade.to].c : prices[trade.outcome]
}

const formatAmount = (value: number): string => (Number.isFinite(value) ? value.toFixed(2) : '--')

function labelTextsOf(drawing: Position, prices: PlannedPrices, result: PlanResult, panel: _PanelParam) {
  const { entryPrice, profitTicks, stopTicks } = drawing
  const lots = drawing.lotSize || '--'
  const targetPercent = percentText(Math.abs(prices.target - prices.entry), prices.entry)
  const stopPercent = percentText(Math.abs(prices.stop - prices.entry), prices.entry)
  const { balanceAtTarget, balanceAtStop } = result
  const profit = formatAmount(result.profit)
  if (drawing.showStatsMode) {
    return {
      target: `${profitTicks} (${targetPercent}) ${balanceAtTarget}`,
      entry: `${entryPrice} ${lots} ${profit}`,
      stop: `${stopTicks} (${stopPercent}) ${balanceAtStop}`,
    }
  }

  const currency = webchart_getStockUnit_byPanel(panel) ?? ''
  const equity = translate('netval')
  const sizeKey = webchart_check_stock_isSymbolType(panel) ? 'thigh' : 'handle'
  const size = translate(sizeKey, { x: lots })
  return {
    target: `${translate('profit')} ${profitTicks} points (${targetPercent}), ${equity} ${balanceAtTarget} ${currency}`,
    entry: `${translate('entryPrice')}: ${entryPrice}, ${size}, ${translate('profit_loss')} ${profit} ${currency}`,
    stop: `${translate('stop')} ${stopTicks} points (${stopPercent}), ${equity} ${balanceAtStop} ${currency}`,
  }
}

interface Label {
  readonly text: string
  readonly fill: string
  /** The y position of the line to which the label belongs. */
  readonly y: number
  /** Whether the label is painted above its line. Otherwise, it is below. */
  readonly isAbove: boolean
  /** Whether the label is painted on its line if the line is long enough. */
  readonly prefersLine?: boolean
}

function labelsOf(drawing: Position, prices: PlannedPrices, result: PlanResult, panel: _PanelParam): Label[] {
  const { entry, upper, lower, target, stop } = pointsOf(drawing)
  const texts = labelTextsOf(drawing, prices, result, panel)
  const entryFill = opaque(profitColour(drawing, result.profit))
  const isUpperZoneTaller = entry.y - upper.y > lower.y - entry.y
  return [
    { text: texts.target, fill: opaque(drawing.targetColor), y: target.y, isAbove: target === upper },
    { text: texts.stop, fill: opaque(drawing.stopColor), y: stop.y, isAbove: stop === upper },
    // On the line of the entry if that is long enough, otherwise in the taller zone.
    { text: texts.entry, fill: entryFill, y: entry.y, isAbove: isUpperZoneTaller, prefersLine: true },
  ]
}

function profitColour({ targetColor, stopColor, entryColor }: Position, profit: number): string {
  if (profit > 0) return targetColor
  if (profit < 0) return stopColor
  return entryColor
}

function paintLabel(ctx: Context, drawing: Position, panel: _PanelParam, label: Label): void {
  const { fontSize, textColor } = drawing
  const { fontFamily, font_y_offset: margin } = panel.x_axis
  setContext(ctx, { font: `${fontSize}px ${fontFamily}`, textBaseline: 'middle', textAlign: 'center' })
  const width = textWidth(ctx, label.text) + 2 * margin
  const height = fontSize + 2 * margin

  const { entry, rightEnd } = pointsOf(drawing)
  const zoneCentre = (entry.x + rightEnd.x) / 2
  const x = labelCentreX(zoneCentre, width, plotArea(panel).right)
  // How much longer the line is than the label. Negative if the label is longer.
  const freeLength = rightEnd.x - entry.x - width
  const y = labelCentreY(label, height, freeLength)
  const box = { x: x - width / 2, y: y - height / 2, w: width, h: height, r: 4 }
  _draw_round_rect(ctx, box, { fill: label.fill })
  setContext(ctx, { fillStyle: textColor || '#ffffff' })
  fillTextLine(ctx, label.text, x, y + 1)
}

/**
 * Centres a label on the zones. Near the border of the plot, the label moves back into the plot, but never so far that
 * it leaves the centre of the zones.
 */
function labelCentreX(zoneCentre: number, width: number, plotRight: number): number {
  const xInPlot = clamp(zoneCentre, width / 2, plotRight - width / 2)
  return clamp(xInPlot, zoneCentre - width / 2, zoneCentre + width / 2)
}

/**
 * Places a label on, above or below its line. `freeLength` is the length of the line minus the width of the label, and
 * negative if the label is wider.
 */
function labelCentreY({ y, isAbove, prefersLine }: Label, height: number, freeLength: number): number {
  const fitsOnLine = freeLength >= 10
  if (prefersLine && fitsOnLine) return y
  // Leaves a gap for the handles at the ends of the line if the label would cover them.
  const coversHandles = prefersLine || freeLength < -10
  const distance = coversHandles ? height / 2 + 10 : height / 2
  return isAbove ? y - distance : y + distance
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
  priceTags(drawing: Position): AxisTag[] | undefined {
    if (drawing.points.length < 4) return undefined
    const { entry, upper, lower } = pointsOf(drawing)
    // `ing` is 1 while the handles are visible, as in a selected drawing.
    if (!drawing.showPriceLabel && !entry.ing) return undefined
    return [
      { y: upper.y, fillColor: drawing.topColor },
      { y: entry.y, fillColor: drawing.entryColor },
      { y: lower.y, fillColor: drawing.bottomColor },
    ]
  }

  protected render(ctx: Context, drawing: Position, panel: _PanelParam): void {
    if (drawing.points.length === 1) addZonePoints(drawing, panel)
    alignPoints(drawing)
    const { entry, rightEnd, target, stop } = pointsOf(drawing)
    const prices = { entry: Number(entry.yPrice), target: Number(target.yPrice), stop: Number(stop.yPrice) }
    // The next steps need the lots and the ticks that this call stores.
    this.storePlan(drawing, prices, panel)
    const result = evaluatePlan(drawing, prices, panel)

    paintZone(ctx, drawing, target, drawing.targetColor)
    paintZone(ctx, drawing, stop, drawing.stopColor)
    strokeSegments(ctx, drawing, [horizontalLine(entry.y, entry.x, rightEnd.x)])
    paintTrade(ctx, drawing, panel, result)
    // `ing` is 1 while the drawing is selected or being created.
    const areHandlesVisible = Boolean(entry.ing)
    if (drawing.alwaysShowInfo || areHandlesVisible) {
      for (const label of labelsOf(drawing, prices, result, panel)) paintLabel(ctx, drawing, panel, label)
    }
    if (!areHandlesVisible) return
    // The handle of the entry is round, the others are square.
    for (const point of drawing.points) _draw_single_inflection_point(ctx, drawing, point.x, point.y, point !== entry)
  }

  /** Stores the values that the labels, the settings and the tags on the price axis show. */
  private storePlan(drawing: Position, prices: PlannedPrices, panel: _PanelParam): void {
    const { entry, target, stop } = prices
    const { precision } = (webChart_GetMainPanelByPanel(panel) ?? panel).y_axis
    const contractTerms = get_webchart_stock_detail_msg(panel) ?? {}
    const isLong = isLongPosition(drawing)
    Object.assign(drawing, {
      entryPrice: entry.toFixed(precision),
      profitPrice: target.toFixed(precision),
      stopPrice: stop.toFixed(precision),
      // `getTick` ignores the sign of a difference.
      profitTicks: Math.round(this.getTick(target - entry)),
      stopTicks: Math.round(this.getTick(entry - stop)),
      lotSize: calculateLots(drawing, prices, contractTerms) ?? '',
      topColor: opaque(isLong ? drawing.targetColor : drawing.stopColor),
      bottomColor: opaque(isLong ? drawing.stopColor : drawing.targetColor),
    })
  }

  /** Returns a price difference in ticks. A tick is a unit of the last decimal on the price axis. */
  getTick(priceDiff = 1): number {
    // `panelParam` is only set while a drawing is painted.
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
    // Before the first paint, there is only the entry.
    const handleIndex = handlesByPriority.find((i) => points[i] && isNear(x, y, points[i], handleTolerance))
    if (handleIndex === undefined && !isInZones(x, y, drawing)) return false
    drawing.edit_status = handleIndex ?? this._movePoint
    return true
  }

  isEraserIn(x: number, y: number, drawing: Position): boolean {
    return this.mouse_isIn_point(x, y, drawing) || isInZones(x, y, drawing)
  }
}

export class DrawTools_shortPosition extends DrawTools_longPosition {}

function isInZones(x: number, y: number, drawing: Position): boolean {
  // Before the first paint, there is only the entry.
  if (drawing.points.length < 4) return false
  const { entry, rightEnd, upper, lower } = pointsOf(drawing)
  return isMouseOnRect(x, y, entry.x, upper.y, rightEnd.x - entry.x, lower.y - upper.y)
}

/** Paints the area between the entry and the target or the stop. */
function paintZone(ctx: Context, drawing: Position, { y }: Point, colour: string): void {
  const { entry, rightEnd } = pointsOf(drawing)
  const entryLine = horizontalLine(entry.y, entry.x, rightEnd.x)
  const zoneBorder = horizontalLine(y, entry.x, rightEnd.x)
  fillBetween(ctx, colour, entryLine, zoneBorder)
  strokeSegments(ctx, { ...drawing, lineColor: colorFrom16toRgba(colour, 0.2) }, [zoneBorder])
}

/** Paints the course of the trade, from the bar of the entry to the bar of the exit. */
function paintTrade(ctx: Context, drawing: Position, panel: _PanelParam, { trade, exitPrice, gain }: PlanResult): void {
  // A trade within a single bar has no width on the chart.
  if (!trade || trade.from === trade.to) return
  const entryPoint = { x: getXValueByIdx(trade.from, panel), y: pointsOf(drawing).entry.y }
  const exitPoint = { x: getXValueByIdx(trade.to, panel), y: getYaxisValue(exitPrice, panel) }
  const entryLine = horizontalLine(entryPoint.y, entryPoint.x, exitPoint.x)
  const exitLine = horizontalLine(exitPoint.y, entryPoint.x, exitPoint.x)
  const isProfitable = trade.outcome === 'open' ? gain > 0 : trade.outcome === 'target'
  fillBetween(ctx, isProfitable ? drawing.targetColor : drawing.stopColor, entryLine, exitLine)

  strokeSegments(ctx, { ...drawing, lineStyle: webChart_LineType.DASHED }, [[entryPoint, exitPoint]])
  drawOpenArrow(ctx, drawing, entryPoint, exitPoint)
  ctx.setLineDash([])
}

export const drawTools_longPosition = new DrawTools_longPosition()
export const drawTools_shortPosition = new DrawTools_shortPosition()
drawToolModules.register([webChart_ToolType.LONG_POSITION], drawTools_longPosition)
drawToolModules.register([webChart_ToolType.SHORT_POSITION], drawTools_shortPosition)
