/**
 * The user's orders on a chart in full screen: held ones as lines at their prices, past ones as a dashed line from opening
 * to closing. The order lists call `update` after every change.
 */
import { getYaxisValue } from '../axes/priceScale'
import { webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import { paintTimeTag } from '../paint/axisTags'
import { setContext, setLineStyle } from '../paint/lineStyle'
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
import type { _PanelParam, LineStyle, OrderRecord } from '../state/records'
import { webChart_FrameParam, webchart_green_color, webchart_red_color } from '../state/themes'
import { webChart_LineType, webChartPanelType } from '../vocabulary/enumerations'
import { webchart_svg_arrow_left, webchart_svg_arrow_right } from '../vocabulary/interfacePictures'
import { webchart_orderType_map as K, webchart_orderType_label } from '../vocabulary/symbolTexts'
import { webChart_refresh_now } from './frameLoop'
import { orderPainter, webChart_RedrawPanel } from './panelRedraw'

type Context = CanvasRenderingContext2D

/** Which of an order's lines. */
export const webchart_cur_select_orderLineType = { open: 1, stopProfit: 2, stopLoss: 3 } as const
export type OrderLineKind = (typeof webchart_cur_select_orderLineType)[keyof typeof webchart_cur_select_orderLineType]
const { open, stopProfit, stopLoss } = webchart_cur_select_orderLineType

/** The price that a line stands at. */
export const webchart_orderLineType_priceKeyMap = {
  [open]: 'realOpenPrice',
  [stopProfit]: 'takeProfit',
  [stopLoss]: 'stopLoss',
} as const

const isHolds = [1, 2, 5]
const isHistorys = [3, 9, 10]
export const iconSize = 24
const closeColour = '#F6BC4F'
const historyColour = '#C2C5CC'
const labelColour = '#8E939D'
const pinColour = '#1bcf3b'

const buyKinds: readonly number[] = [K.buy, K.buyLimit, K.buyStop]
const sellKinds: readonly number[] = [K.sell, K.sellLimit, K.sellStop]
export const isSell = ({ orderType }: OrderRecord): boolean => sellKinds.includes(Number(orderType))
export const isHeld = ({ orderStatus }: OrderRecord): boolean => isHolds.includes(Number(orderStatus))
export const isPending = ({ orderType }: OrderRecord): boolean => Number(orderType) >= K.buyLimit && isLimit(orderType)

/** An order in the market's sense, not an entry of the account. */
export const isLimit = (orderType: number): boolean => [...buyKinds, ...sellKinds].includes(Number(orderType))

export const getList = ({ stock }: _PanelParam, isHistory = false): readonly OrderRecord[] =>
  currentOrders().choose(stock?.symbolId, isHistory ? isHistorys : isHolds)

export const orderStyles = (panel: _PanelParam): Record<OrderLineKind, LineStyle> => ({
  [open]: panel._open_position,
  [stopProfit]: panel._stop_profit_position,
  [stopLoss]: panel._stop_loss_position,
})

/** The lines of a held order that have a price. */
export function orderLines(order: OrderRecord): { kind: OrderLineKind; price: number }[] {
  return [open, stopProfit, stopLoss]
    .map((kind) => ({ kind, price: Number(order[webchart_orderLineType_priceKeyMap[kind]]) }))
    .filter(({ price }) => price)
}

function draw(ctx: Context, panel: _PanelParam): void {
  if (panel.panel_type !== webChartPanelType.main) return
  if (panel._position_information_visibility) {
    const styles = orderStyles(panel)
    for (const order of getList(panel)) {
      for (const { kind, price } of orderLines(order)) {
        renderLineText(ctx, panel, getYaxisValue(price, panel), styles[kind], order, kind)
      }
    }
  }
  if (panel._history_trade_visibility) {
    for (const order of getList(panel, true)) drawTrade(ctx, panel, order)
  }
}

/** One order line with its label. A line that is dragged also tells how far it is from the open price. */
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
  const { lineWidth, lineColor, lineStyle } = style
  const lineY = Math.round(y) + (lineWidth === 1 ? 0.5 : 0)
  setContext(ctx, { lineWidth, strokeStyle: lineColor })
  setLineStyle(ctx, lineStyle, lineWidth)
  ctx.beginPath()
  ctx.moveTo(0, lineY)
  ctx.lineTo(panel.width - panel.y_axis.width, lineY)
  ctx.stroke()
  ctx.setLineDash([])

  const names = {
    [open]: `${webchart_orderType_label()[order.orderType]} ${order.ticket}`,
    [stopProfit]: 'TP',
    [stopLoss]: 'SL',
  }
  const distance =
    priceDiff === undefined
      ? ''
      : `, ${priceDiff >= 0 ? '+' : '-'}${Math.round(Math.abs(priceDiff) * 10 ** panel.y_axis.precision)} points`
  setContext(ctx, {
    font: axisFont(panel.y_axis),
    textBaseline: 'bottom',
    textAlign: 'left',
    fillStyle: labelColour,
  })
  ctx.fillText(`#${order.orderId} ${names[kind]}${distance}`, 5, y - 4)
}

/** Both ends of a past trade on the chart; one whose time has no place there is missing. */
export function tradeEnds(order: OrderRecord, panel: _PanelParam) {
  if (!order.realOpenPrice || !order.realClosePrice) return undefined
  const openY = getYaxisValue(Number(order.realOpenPrice), panel)
  // A pending order that was deleted never reached another price.
  const closeY = isPending(order) ? openY : getYaxisValue(Number(order.realClosePrice), panel)
  const at = (time: number | undefined, y: number) => {
    const x = webChart_getXInPanelByTimeStamp(Number(time), panel)
    return x === 'N/A' ? undefined : { x, y }
  }
  return { open: at(order.openTime, openY), close: at(order.closeTime, closeY) }
}

function drawTrade(ctx: Context, panel: _PanelParam, order: OrderRecord): void {
  const ends = tradeEnds(order, panel)
  if (!ends) return
  const xs = [ends.open, ends.close].flatMap((end) => (end ? [end.x] : []))
  const right = panel.width - panel.y_axis.width + iconSize
  if (xs.length === 0 || Math.max(...xs) < -iconSize || Math.min(...xs) > right) return
  if (ends.open && ends.close) {
    setContext(ctx, { lineWidth: 1, strokeStyle: historyColour })
    setLineStyle(ctx, webChart_LineType.DASHED, 1)
    ctx.beginPath()
    ctx.moveTo(ends.open.x, ends.open.y)
    ctx.lineTo(ends.close.x, ends.close.y)
    ctx.stroke()
    ctx.setLineDash([])
  }
  const { candlestick_rise_color, candlestick_fall_color } = webChart_FrameParam
  const openColour = isSell(order)
    ? colourOr(webchart_red_color, candlestick_fall_color)
    : colourOr(webchart_green_color, candlestick_rise_color)
  if (ends.open) drawIcon(ctx, webchart_svg_arrow_right, openColour, ends.open)
  if (ends.close) drawIcon(ctx, webchart_svg_arrow_left, closeColour, ends.close)
}

/** Icons by picture and colour. One that is still loading shows with the redraw that its arrival asks for. */
const icons = new Map<string, HTMLImageElement>()
const colourForm = /^(#[\da-f]{6}([\da-f]{2})?|rgba?\([\d\s.,%]+\))$/i
/** The app's colours may come from the page's address, and go into markup. */
const colourOr = (standard: string, colour: string): string => (colourForm.test(colour) ? colour : standard)

function drawIcon(ctx: Context, svg: string, colour: string, { x, y }: { x: number; y: number }): void {
  const text = svg.replace(/currentcolor/gi, colour)
  let icon = icons.get(text)
  if (!icon) {
    icon = new Image(iconSize, iconSize)
    icon.onload = update
    icon.onerror = () => icons.delete(text)
    icon.src = `data:image/svg+xml,${encodeURIComponent(text)}`
    icons.set(text, icon)
  }
  if (icon.complete && icon.naturalWidth > 0)
    ctx.drawImage(icon, x - iconSize / 2, y - iconSize / 2, iconSize, iconSize)
}

/** The opening time of the pinned order, as a line through the panel with its time at the foot. */
function orderfixedToChart(ctx: Context, panel: _PanelParam): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  const order = mainPanel?._fixedOrderId !== undefined && currentOrders().find(mainPanel._fixedOrderId)
  if (!mainPanel || !order) return
  const at = webChart_getXInPanelByTimeStamp(Number(order.openTime), mainPanel)
  if (at === 'N/A') return
  const x = Math.round(at) + 0.5
  mainPanel._fixedOrderId_x = x
  const { x_axis } = panel
  const bottom = plotHeight(panel)
  setContext(ctx, { lineWidth: 2, strokeStyle: pinColour })
  ctx.beginPath()
  ctx.moveTo(x, 0)
  ctx.lineTo(x, bottom)
  ctx.stroke()
  const right = panel.width - panel.y_axis.width
  if (!x_axis.visibility || x < 0 || x > right) return

  const { crossTipBackground: fill, crossTipTextColor: color } = mainPanel._themeOption
  const top = bottom + x_axis.hPtTag
  paintTimeTag(ctx, mainPanel, { time: Number(order.openTime), x, top, right, fill, color })
}

/** Redraws the charts whose symbol has orders. */
function update(): void {
  const symbols = new Set(
    getWebchartOrderList()
      .filter(({ orderType }) => isLimit(orderType))
      .map(({ symbolId }) => String(symbolId)),
  )
  for (const panel of webChartPanelArray) {
    if (panel.stock && symbols.has(String(panel.stock.symbolId))) webChart_RedrawPanel(panel)
  }
}

export const webchart_drawOrderInPanel_instance = { getList, update, draw, renderLineText, orderfixedToChart, isLimit }
orderPainter.draw = draw
orderPainter.orderfixedToChart = orderfixedToChart

export function update_chart_order_list(orders: readonly OrderRecord[]): void {
  for (const order of orders) upload_order_item(order)
  if (orders.length > 0) update()
}

export function update_chart_review_order_list(orders: readonly OrderRecord[]): void {
  for (const order of orders) upload_review_order_item(order)
  if (orders.length > 0) update()
}

/** Empties the live list, or with `ofReplay` that of the replay. */
export function delete_all_order_list(ofReplay = false): void {
  clearOrders(ofReplay)
  webChart_refresh_now()
}
