/**
 * Long and short positions: a trade planned on the chart, with its entry, target and stop, what it would win and lose, and how
 * the market has run it since. Points: entry, right end, upper price, lower price.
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
import { textWidth, writeLine } from '../paint/text'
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
import { rememberBySpan, spanBetween } from './shared/barRanges'
import { boundsAround } from './shared/bounds'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { lotsFor, type PlannedPrices, type RiskOptions, replayTrade, type Trade } from './shared/positionPlan'
import { levelAt } from './shared/rangeParts'
import { percentOf, translate } from './shared/statistics'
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
  /** What each paint finds out, for the settings and the tags on the price axis. */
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

const isLong = ({ type }: Position): boolean => type === webChart_ToolType.LONG_POSITION

const tradeOf = rememberBySpan(replayTrade)

/** The entry's point was tapped; the others make a zone of equal size to either side. */
function addZones({ points }: Position, panel: _PanelParam): void {
  const [entry] = points
  const { x, y } = entry
  const reach = 0.15 * panel.height
  const right = anchorAt({ x: x + 0.3 * panel.width, y }, panel)
  const upper = anchorAt({ x, y: y - reach }, panel)
  const lowerPrice = 2 * Number(entry.yPrice) - Number(upper.yPrice)
  const lower = { ...upper, y: y + reach, yPrice: lowerPrice.toFixed(panel.y_axis.precision) }
  for (const point of [{ ...right, yPrice: entry.yPrice }, upper, lower]) points.push({ ...point, ing: 1 })
}

const placeAt = (point: DrawPoint, { x, t, xIdx }: DrawPoint): DrawPoint => Object.assign(point, { x, t, xIdx })
const levelWith = (point: DrawPoint, { y, yPrice }: DrawPoint): DrawPoint => Object.assign(point, { y, yPrice })

/**
 * The right end lies on the entry's level, the other prices stand over and under the entry. A zone that is dragged across the
 * entry collapses onto it, and opens again when the finger comes back.
 */
function keepShape([entry, right, upper, lower]: readonly DrawPoint[]): void {
  if (right.x < entry.x) placeAt(right, entry)
  levelWith(right, entry)
  for (const point of [upper, lower]) placeAt(point, entry)
  if (upper.y > entry.y) levelWith(upper, entry)
  if (lower.y < entry.y) levelWith(lower, entry)
}

/** One or all points have moved. Their times follow when the finger lets go. */
function followDrag({ points, edit_status: held }: Position, panel: _PanelParam): void {
  const [entry, right] = points
  for (const [i, point] of points.entries()) {
    if (held === 'move' || held === i) point.yPrice = getValueByY(point.y, panel)
  }
  if (right.x < entry.x && held === 0) placeAt(right, entry)
  if (right.x - entry.x >= panel.wItem) return
  if (held === 0) entry.x = right.x - panel.wItem
  else right.x = entry.x + panel.wItem
}

/** A plan as the market has run it. Money is not a number while the symbol's contract isn't known. */
interface Run {
  readonly trade: Trade | undefined
  /** Where the trade has ended, or stands now. */
  readonly exitPrice: number
  readonly gain: number
  /** Account at the target and at the stop, and what has been won or lost. */
  readonly atTarget: number
  readonly atStop: number
  readonly result: number
}

function runPlan(drawing: Position, prices: PlannedPrices, panel: _PanelParam): Run {
  const { points, lotSize, acountSize } = drawing
  const { entry, target, stop } = prices
  const span = spanBetween(points[0], points[1], panel)
  const trade = span && tradeOf(drawing, panel, span, entry, target, stop)
  const close = trade ? barsOfPanel(panel)[trade.to].c : entry
  const exitPrice = { target, stop, open: close }[trade?.end ?? 'open']
  const direction = isLong(drawing) ? 1 : -1
  const worth = direction * Number(lotSize || Number.NaN) * Number(get_webchart_stock_detail_msg(panel)?.contractSize)
  const account = Number(acountSize)
  return {
    trade,
    exitPrice,
    gain: direction * (exitPrice - entry),
    atTarget: account + (target - entry) * worth,
    atStop: account + (stop - entry) * worth,
    result: (exitPrice - entry) * worth,
  }
}

const money = (value: number): string => (Number.isFinite(value) ? value.toFixed(2) : '--')

/** The figures at the target, at the entry and at the stop. */
function textsOf(drawing: Position, { entry, target, stop }: PlannedPrices, run: Run, panel: _PanelParam): string[] {
  const { showStatsMode, entryPrice, profitTicks, stopTicks } = drawing
  const lots = drawing.lotSize || '--'
  const [result, atTarget, atStop] = [run.result, run.atTarget, run.atStop].map(money)
  const [toTarget, toStop] = [target, stop].map((price) => percentOf(Math.abs(price - entry), entry))
  if (showStatsMode) {
    return [
      `${profitTicks} (${toTarget}) ${atTarget}`,
      `${entryPrice} ${lots} ${result}`,
      `${stopTicks} (${toStop}) ${atStop}`,
    ]
  }
  const currency = webchart_getStockUnit_byPanel(panel) ?? ''
  const size = translate(webchart_check_stock_isSymbolType(panel) ? 'thigh' : 'handle', { x: lots })
  const equity = translate('netval')
  return [
    `${translate('profit')} ${profitTicks} points (${toTarget}), ${equity} ${atTarget} ${currency}`,
    `${translate('entryPrice')}: ${entryPrice}, ${size}, ${translate('profit_loss')} ${result} ${currency}`,
    `${translate('stop')} ${stopTicks} points (${toStop}), ${equity} ${atStop} ${currency}`,
  ]
}

interface Label {
  readonly text: string
  readonly fill: string
  /** The height of its line, and the side to which it gives way: -1 up, 1 down. */
  readonly y: number
  readonly side: number
  /** It stands on its line rather than beside it. */
  readonly isOnLine?: boolean
}

/** Centred over the zones. One that would leave the plot moves back as far as it still touches their middle. */
function paintLabels(ctx: Context, drawing: Position, panel: _PanelParam, labels: readonly Label[]): void {
  const { points, fontSize, textColor } = drawing
  const { fontFamily, font_y_offset: margin } = panel.x_axis
  const [zoneWidth, middle] = [points[1].x - points[0].x, (points[0].x + points[1].x) / 2]
  const { right } = plotArea(panel)
  const h = fontSize + 2 * margin
  setContext(ctx, { font: `${fontSize}px ${fontFamily}`, textBaseline: 'middle', textAlign: 'center' })
  for (const { text, fill, y, side, isOnLine } of labels) {
    const w = textWidth(ctx, text) + 2 * margin
    const inPlot = Math.max(Math.min(middle, right - w / 2), w / 2)
    const x = Math.max(Math.min(inPlot, middle + w / 2), middle - w / 2)
    // One that reaches the ends of its line makes way for the handles there.
    const push = w - zoneWidth > (isOnLine ? -10 : 10) ? 10 : 0
    const centre = isOnLine && push === 0 ? y : y + side * (push + h / 2)
    _draw_round_rect(ctx, { x: x - w / 2, y: centre - h / 2, w, h, r: 4 }, { fill })
    setContext(ctx, { fillStyle: textColor || '#ffffff' })
    writeLine(ctx, text, x, centre + 1)
  }
}

const opaque = (colour: string): string => colorFrom16toRgba(colour, 1)

/** px within which a finger takes a handle. */
const handleReach = 14
/** The right end and the entry may lie under a collapsed zone's handle. */
const handleOrder = [2, 3, 1, 0]

/** Letters of the longest line that tells of a plan. */
const planLength = 80

export class DrawTools_longPosition extends Chart_DrawTools_common_channel<PositionOptions> {
  /** Its tags on the price axis show from afar. */
  bounds({ showPriceLabel, fontSize = 12 }: Position, places: readonly Point[]): Bounds | undefined {
    if (places.length < 4) return undefined
    return boundsAround(places, showPriceLabel ? Number.POSITIVE_INFINITY : planLength * fontSize, 10 * fontSize)
  }

  /** Target, entry and stop, once the first paint has made them. */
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
    if (points.length === 1) addZones(drawing, panel)
    keepShape(points)
    const [entry, , upper, lower] = points
    const [target, stop] = isLong(drawing) ? [upper, lower] : [lower, upper]
    const prices = { entry: Number(entry.yPrice), target: Number(target.yPrice), stop: Number(stop.yPrice) }
    this.writePlan(drawing, prices, panel)
    const run = runPlan(drawing, prices, panel)

    paintZone(ctx, drawing, target, targetColor)
    paintZone(ctx, drawing, stop, stopColor)
    strokeSegments(ctx, drawing, [levelAt(entry.y, entry.x, points[1].x)])
    paintTrade(ctx, drawing, panel, run)
    if (alwaysShowInfo || entry.ing) {
      const [targetText, entryText, stopText] = textsOf(drawing, prices, run, panel)
      const colour = run.result > 0 ? targetColor : run.result < 0 ? stopColor : entryColor
      const isUpperTaller = entry.y - upper.y > lower.y - entry.y
      const sideOf = (point: Point) => (point === upper ? -1 : 1)
      paintLabels(ctx, drawing, panel, [
        { text: targetText, fill: opaque(targetColor), y: target.y, side: sideOf(target) },
        { text: stopText, fill: opaque(stopColor), y: stop.y, side: sideOf(stop) },
        { text: entryText, fill: opaque(colour), y: entry.y, side: isUpperTaller ? -1 : 1, isOnLine: true },
      ])
    }
    if (!entry.ing) return
    for (const [i, { x, y }] of points.entries()) _draw_single_inflection_point(ctx, drawing, x, y, i > 0)
  }

  /** What the settings and the tags on the price axis show. */
  private writePlan(drawing: Position, prices: PlannedPrices, panel: _PanelParam): void {
    const { targetColor, stopColor } = drawing
    const { entry, target, stop } = prices
    const { precision } = (webChart_GetMainPanelByPanel(panel) ?? panel).y_axis
    const [topColor, bottomColor] = isLong(drawing) ? [targetColor, stopColor] : [stopColor, targetColor]
    Object.assign(drawing, {
      entryPrice: entry.toFixed(precision),
      profitPrice: target.toFixed(precision),
      stopPrice: stop.toFixed(precision),
      profitTicks: Math.round(this.getTick(target - entry)),
      stopTicks: Math.round(this.getTick(entry - stop)),
      lotSize: lotsFor(drawing, prices, get_webchart_stock_detail_msg(panel) ?? {}) ?? '',
      topColor: opaque(topColor),
      bottomColor: opaque(bottomColor),
    })
  }

  /** A difference of prices in the smallest steps that the price axis shows. */
  getTick(priceDiff = 1): number {
    const { precision = 0 } = webChart_GetMainPanelByPanel(this.panelParam)?.y_axis ?? {}
    return Number(Math.abs(priceDiff).toFixed(precision)) * 10 ** precision
  }

  override drawInEditMode(ctx: Context, drawing: Position, panel: _PanelParam, xOffset: number, yOffset: number): void {
    editGraph(ctx, drawing, panel, xOffset, yOffset, () => {
      if (xOffset !== 0 || yOffset !== 0) followDrag(drawing, panel)
      this.draw(ctx, drawing, panel)
    })
  }

  isMouseIn(x: number, y: number, drawing: Position): boolean {
    const { points } = drawing
    const handle = handleOrder.find((i) => points[i] && isNear(x, y, points[i], handleReach))
    if (handle === undefined && !isInZones(x, y, points)) return false
    drawing.edit_status = handle ?? this._movePoint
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

/** The space between the entry and the target or the stop. */
function paintZone(ctx: Context, { points, lineWidth, lineStyle }: Position, { y }: Point, colour: string): void {
  const [entry, right] = points
  const border = levelAt(y, entry.x, right.x)
  fillBetween(ctx, colour, levelAt(entry.y, entry.x, right.x), border)
  strokeSegments(ctx, { lineColor: colorFrom16toRgba(colour, 0.2), lineWidth, lineStyle }, [border])
}

/** From the bar of the entry to the bar where the trade has ended. */
function paintTrade(ctx: Context, drawing: Position, panel: _PanelParam, { trade, exitPrice, gain }: Run): void {
  if (!trade || trade.from === trade.to) return
  const { points, targetColor, stopColor } = drawing
  const from = { x: getXValueByIdx(trade.from, panel), y: points[0].y }
  const to = { x: getXValueByIdx(trade.to, panel), y: getYaxisValue(exitPrice, panel) }
  const hasWon = trade.end === 'target' || (trade.end === 'open' && gain > 0)
  fillBetween(ctx, hasWon ? targetColor : stopColor, levelAt(from.y, from.x, to.x), levelAt(to.y, from.x, to.x))
  strokeSegments(ctx, { ...drawing, lineStyle: webChart_LineType.DASHED }, [[from, to]])
  drawOpenArrow(ctx, drawing, from, to)
  ctx.setLineDash([])
}

export const drawTools_longPosition = new DrawTools_longPosition()
export const drawTools_shortPosition = new DrawTools_shortPosition()
drawToolModules.register([webChart_ToolType.LONG_POSITION], drawTools_longPosition)
drawToolModules.register([webChart_ToolType.SHORT_POSITION], drawTools_shortPosition)
