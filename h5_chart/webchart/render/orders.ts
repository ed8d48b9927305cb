/**
 * Paints the user's orders on a chart in full screen: open orders as horizontal lines at their prices, closed orders as
 * a dashed line from the opening to the closing. The page passes all changed live orders to `update_chart_order_list`.
 */
import { getYaxisValue } from '../axes/priceScale'
import { webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import { paintTimeTag } from '../paint/axisTags'
import { isBesideArea } from '../paint/geometry'
import { setContext } from '../paint/lineStyle'
import { setPen, strokeLine } from '../paint/paths'
import { axisFont } from '../paint/text'
import { webChartPanelArray } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import {
  clearOrders,
  currentOrders,
  getWebchartOrderList,
  upload_order_item,
  upload_review_order_item,
} from '../state/orderLists'
import { plotHeight } from '../state/plot'
import type { _PanelParam, LineStyle, OrderRecord, Point } from '../state/records'
import { webChart_FrameParam, webchart_green_color, webchart_red_color } from '../state/themes'
import { webChart_LineType, webChartPanelType } from '../vocabulary/enumerations'
import { webchart_svg_arrow_left, webchart_svg_arrow_right } from '../vocabulary/interfacePictures'
import { webchart_orderType_map as OrderType, webchart_orderType_label } from '../vocabulary/symbolTexts'
import { webChart_refresh_now } from './frameLoop'
import { orderPainter, webChart_RedrawPanel } from './panelRedraw'

type Context = CanvasRenderingContext2D

/** The lines of an open order: at its open price, its take profit and its stop loss. */
export const webchart_cur_select_orderLineType = { open: 1, stopProfit: 2, stopLoss: 3 } as const
export type OrderLineKind = (typeof webchart_cur_select_orderLineType)[keyof typeof webchart_cur_select_orderLineType]
const { open, stopProfit, stopLoss } = webchart_cur_select_orderLineType

/** For each kind of line, the name of the order's field that contains the line's price. */
export const webchart_orderLineType_priceKeyMap = {
  [open]: 'realOpenPrice',
  [stopProfit]: 'takeProfit',
  [stopLoss]: 'stopLoss',
} as const

/** The `orderStatus` of open orders, which include pending ones. */
const isHolds = [1, 2, 5]
/** The `orderStatus` of closed orders, which include deleted pending ones. */
const isHistorys = [3, 9, 10]
export const iconSize = 24
const closeIconColour = '#F6BC4F'
const closedOrderStyle = { lineColor: '#C2C5CC', lineWidth: 1, lineStyle: webChart_LineType.DASHED }
const labelColour = '#8E939D'
const pinnedOrderColour = '#1bcf3b'

const buyTypes: readonly number[] = [OrderType.buy, OrderType.buyLimit, OrderType.buyStop]
const sellTypes: readonly number[] = [OrderType.sell, OrderType.sellLimit, OrderType.sellStop]
export const isSell = ({ orderType }: OrderRecord): boolean => sellTypes.includes(Number(orderType))
export const isOpenOrder = ({ orderStatus }: OrderRecord): boolean => isHolds.includes(Number(orderStatus))
/** Whether an order is of a pending type. These types have higher numbers than the market orders `buy` and `sell`. */
export const isPending = ({ orderType }: OrderRecord): boolean =>
  Number(orderType) >= OrderType.buyLimit && isLimit(orderType)

/**
 * Whether the type is that of an order to buy or sell. Despite its name, `isLimit` is also true for market orders. It
 * is false for deposits and credits.
 */
export const isLimit = (orderType: number): boolean => [...buyTypes, ...sellTypes].includes(Number(orderType))

/** Returns the open orders on the panel's symbol, or with `isHistory` the closed ones. */
export const getList = ({ stock }: _PanelParam, isHistory = false): readonly OrderRecord[] =>
  currentOrders().select(stock?.symbolId, isHistory ? isHistorys : isHolds)

export const orderLineStyles = (panel: _PanelParam): Record<OrderLineKind, LineStyle> => ({
  [open]: panel._open_position,
  [stopProfit]: panel._stop_profit_position,
  [stopLoss]: panel._stop_loss_position,
})

export interface OrderLine {
  readonly kind: OrderLineKind
  readonly price: number
}

/** Returns a line for each price that is set in an open order: the open price, the take profit and the stop loss. */
export function orderLines(order: OrderRecord): OrderLine[] {
  const lines = [
    { kind: open, price: Number(order.realOpenPrice) },
    { kind: stopProfit, price: Number(order.takeProfit) },
    { kind: stopLoss, price: Number(order.stopLoss) },
  ]
  return lines.filter(({ price }) => price)
}

function draw(ctx: Context, panel: _PanelParam): void {
  if (panel.panel_type !== webChartPanelType.main) return
  if (panel._position_information_visibility) {
    const styles = orderLineStyles(panel)
    for (const order of getList(panel)) {
      for (const { kind, price } of orderLines(order)) {
        renderLineText(ctx, panel, getYaxisValue(price, panel), styles[kind], order, kind)
      }
    }
  }
  if (panel._history_trade_visibility) {
    for (const order of getList(panel, true)) drawClosedOrder(ctx, panel, order)
  }
}

/**
 * Paints one line of an order with its label. While the line is dragged, the label also shows `priceDiff`, the distance
 * from the open price.
 */
export function renderLineText(
  ctx: Context,
  panel: _PanelParam,
  y: number,
  style: LineStyle,
  order: OrderRecord,
  kind: OrderLineKind,
  priceDiff?: number,
): void {
  if (y < 0 || y > plotHeight(panel)) return
  // A line with a width of 1 px is only sharp if its centre is between two pixels.
  const lineY = Math.round(y) + (style.lineWidth === 1 ? 0.5 : 0)
  setPen(ctx, style)
  strokeLine(ctx, 0, lineY, panel.width - panel.y_axis.width, lineY)
  ctx.setLineDash([])

  const font = axisFont(panel.y_axis)
  setContext(ctx, { font, textBaseline: 'bottom', textAlign: 'left', fillStyle: labelColour })
  let text = `#${order.orderId} ${lineName(order, kind)}`
  if (priceDiff !== undefined) {
    const sign = priceDiff >= 0 ? '+' : '-'
    text += `, ${sign}${toPoints(Math.abs(priceDiff), panel)} points`
  }
  ctx.fillText(text, 5, y - 4)
}

function lineName({ orderType, ticket }: OrderRecord, kind: OrderLineKind): string {
  const names = { [open]: `${webchart_orderType_label()[orderType]} ${ticket}`, [stopProfit]: 'TP', [stopLoss]: 'SL' }
  return names[kind]
}

/** Converts a price difference to the smallest units of the price. */
export const toPoints = (priceDifference: number, { y_axis }: _PanelParam): number =>
  Math.round(priceDifference * 10 ** y_axis.precision)

/**
 * Returns the positions on the chart where an order was opened and closed. A position is undefined if its time isn't on
 * the time axis. Both are undefined if the order lacks one of its prices.
 */
export function getClosedOrderEnds(order: OrderRecord, panel: _PanelParam) {
  const { realOpenPrice, realClosePrice, openTime, closeTime } = order
  if (!realOpenPrice || !realClosePrice) return { open: undefined, close: undefined }
  // A deleted pending order was never executed, so both ends have the same price.
  const closePrice = isPending(order) ? realOpenPrice : realClosePrice
  return { open: pointAt(openTime, realOpenPrice, panel), close: pointAt(closeTime, closePrice, panel) }
}

function pointAt(time: number | undefined, price: number | string, panel: _PanelParam): Point | undefined {
  // A missing time becomes NaN, which isn't on the time axis either.
  const x = webChart_getXInPanelByTimeStamp(Number(time), panel)
  return x === 'N/A' ? undefined : { x, y: getYaxisValue(price, panel) }
}

function drawClosedOrder(ctx: Context, panel: _PanelParam, order: OrderRecord): void {
  const { open: openPoint, close: closePoint } = getClosedOrderEnds(order, panel)
  const points = [openPoint, closePoint].filter((point) => point !== undefined)
  const right = panel.width - panel.y_axis.width
  const isVisible = points.length > 0 && !isBesideArea(points, { left: -iconSize, right: right + iconSize })
  if (!isVisible) return

  if (openPoint && closePoint) {
    setPen(ctx, closedOrderStyle)
    strokeLine(ctx, openPoint.x, openPoint.y, closePoint.x, closePoint.y)
    ctx.setLineDash([])
  }
  if (openPoint) drawIcon(ctx, webchart_svg_arrow_right, openIconColour(order), openPoint)
  if (closePoint) drawIcon(ctx, webchart_svg_arrow_left, closeIconColour, closePoint)
}

function openIconColour(order: OrderRecord): string {
  const { candlestick_rise_color, candlestick_fall_color } = webChart_FrameParam
  return isSell(order)
    ? validColourOr(webchart_red_color, candlestick_fall_color)
    : validColourOr(webchart_green_color, candlestick_rise_color)
}

/**
 * Icons by their coloured SVG. An icon that is still loading is painted by `redrawChartsWithOrders`
 * as soon as it has loaded.
 */
const icons = new Map<string, HTMLImageElement>()
const colourPattern = /^(#[\da-f]{6}([\da-f]{2})?|rgba?\([\d\s.,%]+\))$/i
/**
 * Returns `colour`, or `fallback` if `colour` isn't valid. Colours may come from the page's URL,
 * and are inserted into SVG.
 */
const validColourOr = (fallback: string, colour: string): string => (colourPattern.test(colour) ? colour : fallback)

function drawIcon(ctx: Context, svg: string, colour: string, { x, y }: Point): void {
  const icon = getOrLoadIcon(svg.replace(/currentcolor/gi, colour))
  const hasLoaded = icon.complete && icon.naturalWidth > 0
  if (hasLoaded) ctx.drawImage(icon, x - iconSize / 2, y - iconSize / 2, iconSize, iconSize)
}

function getOrLoadIcon(colouredSvg: string): HTMLImageElement {
  const cachedIcon = icons.get(colouredSvg)
  if (cachedIcon) return cachedIcon

  const icon = new Image(iconSize, iconSize)
  icon.onload = redrawChartsWithOrders
  icon.onerror = () => icons.delete(colouredSvg)
  icon.src = `data:image/svg+xml,${encodeURIComponent(colouredSvg)}`
  icons.set(colouredSvg, icon)
  return icon
}

/** Returns the order that is pinned to a chart. */
export const pinnedOrderOf = ({ _fixedOrderId }: _PanelParam): OrderRecord | undefined =>
  _fixedOrderId === undefined ? undefined : currentOrders().find(_fixedOrderId)

/**
 * Marks the opening time of the order that is pinned to the chart (`_fixedOrderId`): with a vertical line,
 * and a tag on the time axis.
 */
function orderfixedToChart(ctx: Context, panel: _PanelParam): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  const order = mainPanel && pinnedOrderOf(mainPanel)
  if (!order) return
  const time = Number(order.openTime)
  const slotX = webChart_getXInPanelByTimeStamp(time, mainPanel)
  if (slotX === 'N/A') return

  const x = Math.round(slotX) + 0.5
  const bottom = plotHeight(panel)
  // Touches on the line are compared with this position.
  mainPanel._fixedOrderId_x = x
  setContext(ctx, { lineWidth: 2, strokeStyle: pinnedOrderColour })
  strokeLine(ctx, x, 0, x, bottom)

  const { x_axis } = panel
  const right = panel.width - panel.y_axis.width
  const isVisible = x >= 0 && x <= right
  if (!x_axis.visibility || !isVisible) return
  const { crossTipBackground: fill, crossTipTextColor: color } = mainPanel._themeOption
  paintTimeTag(ctx, mainPanel, { time, x, top: bottom + x_axis.hPtTag, right, fill, color })
}

function redrawChartsWithOrders(): void {
  const orders = getWebchartOrderList().filter(({ orderType }) => isLimit(orderType))
  const symbolIds = new Set(orders.map(({ symbolId }) => String(symbolId)))
  for (const panel of webChartPanelArray) {
    if (panel.stock && symbolIds.has(String(panel.stock.symbolId))) webChart_RedrawPanel(panel)
  }
}

export const webchart_drawOrderInPanel_instance = {
  getList,
  update: redrawChartsWithOrders,
  draw,
  renderLineText,
  orderfixedToChart,
  isLimit,
}
orderPainter.draw = draw
orderPainter.orderfixedToChart = orderfixedToChart

export function update_chart_order_list(orders: readonly OrderRecord[]): void {
  for (const order of orders) upload_order_item(order)
  if (orders.length > 0) redrawChartsWithOrders()
}

export function update_chart_review_order_list(orders: readonly OrderRecord[]): void {
  for (const order of orders) upload_review_order_item(order)
  if (orders.length > 0) redrawChartsWithOrders()
}

/** Removes the live orders from the charts, or with `ofReplay` those of the replay. Doesn't cancel them. */
export function delete_all_order_list(ofReplay = false): void {
  clearOrders(ofReplay)
  webChart_refresh_now()
}
