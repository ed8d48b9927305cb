/**
 * Handles touches on orders: selects the touched order line or closed order, explains it in a tooltip, and drags a line
 * to another price. The chart's own touch handling doesn't use this module. It is for callers that let users change
 * orders on the chart.
 */
import { getValueByY, getYaxisValue } from '../axes/priceScale'
import { distanceToSegment } from '../paint/geometry'
import { isNear } from '../paint/hit'
import { _draw_round_rect, defaultPointColor } from '../paint/primitives'
import { engine, webChart_OperateHabit, webChartPanelArray } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, OrderRecord } from '../state/records'
import { webchart_getStockUnit_byPanel } from '../state/stockDetail'
import { tipTimeText } from '../time/axisText'
import { webChartPanelType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webchart_getChartLangStr, webchart_orderType_label } from '../vocabulary/symbolTexts'
import { clearCoverCanvas } from './coverCanvas'
import {
  getClosedOrderEnds,
  getList,
  iconSize,
  isPending,
  isSell,
  webchart_cur_select_orderLineType as Line,
  type OrderLine,
  type OrderLineKind,
  orderLineStyles,
  orderLines,
  pinnedOrderOf,
  webchart_orderLineType_priceKeyMap as priceKeys,
  renderLineText,
  toPoints,
  webchart_drawOrderInPanel_instance,
} from './orders'

/** Maximum distance in px between a touch and a horizontal or vertical line. */
const hitTolerance = 2
/** Maximum distance in px between a touch and the sloped line of a closed order. */
const closedOrderTolerance = 5
const tipDelayMs = 300
/** How long a line stays selected after a touch, so that a double tap on the line still finds it selected. */
const keepSelectionMs = 500

/**
 * Values of the setting `dragTrading`: the user can drag order lines only with the Alt key, or never. With
 * any other value, always.
 */
const DragTrading = { withAlt: 2, never: 3 } as const

/**
 * Element ids of the tooltips: `line` for the lines of open orders, `closedOrder` for the line between the two icons of
 * a closed order, and `icon` for these icons and for the pinned order.
 */
const tipIds = {
  line: 'webchart_order_line_tooltip',
  closedOrder: 'webchart_order_history_line_tooltip',
  icon: 'webchart_order_history_tooltip',
} as const

/** The dragged line and its new price. */
let drag: { readonly mainPanel: _PanelParam; readonly kind: OrderLineKind; readonly price: number } | undefined
let tipTimer: ReturnType<typeof setTimeout> | undefined

function clearOrderSelection(): void {
  engine.webchart_cur_select_orderLine_info = null
  engine.webchart_cur_select_order_history_info = null
  engine.webchart_cur_select_order_history_openCloseLine_info = null
  engine.webchart_cur_select_fixedOrderTochart = null
  hideTips()
}

function hideTips(): void {
  clearTimeout(tipTimer)
  for (const id of Object.values(tipIds)) document.getElementById(id)?.remove()
}

/** Shows a tooltip beside a position on the chart after a delay. */
function tipTimerFn(id: string, x: number, y: number, text: string): void {
  clearTimeout(tipTimer)
  tipTimer = setTimeout(() => {
    const chartRect = engine._parentDiv?.getBoundingClientRect()
    const left = (chartRect?.left ?? 0) + x + 10
    const top = (chartRect?.top ?? 0) + y + 10
    const tip = Object.assign(document.createElement('div'), { id, className: 'order-tip', textContent: text })
    Object.assign(tip.style, { left: `${left}px`, top: `${top}px` })
    document.body.append(tip)
  }, tipDelayMs)
}

function lineTooltip(order: OrderRecord, { kind, price }: OrderLine, panel: _PanelParam): string {
  const openPriceText = isPending(order) ? 'drawToChangePendding' : 'drawToChangeProfitOrLoss'
  if (kind === Line.open) return webchart_getChartLangStr(openPriceText)
  const distance = toPoints(Math.abs(price - Number(order.realOpenPrice)), panel)
  if (kind === Line.stopProfit) return `${webchart_getChartLangStr('drawToChangeProfit')} (+${distance} points)`
  return `${webchart_getChartLangStr('drawToChangeLoss')} (-${distance} points)`
}

function historyOrderLineTip(order: OrderRecord, panel: _PanelParam): string {
  const { orderId, realOpenPrice, realClosePrice } = order
  const text = `#${orderId} ${realOpenPrice} → ${realClosePrice}`
  if (isPending(order)) return text
  const priceChange = Number(realClosePrice) - Number(realOpenPrice)
  const priceGain = isSell(order) ? -priceChange : priceChange
  return `${text}\n${toPoints(priceGain, panel)} points`
}

/** Returns the tooltip of the opening or the closing of an order. */
const historyOrderTip = (order: OrderRecord, isOpening: boolean, panel: _PanelParam): string =>
  isOpening ? openingTip(order, panel) : closingTip(order, panel)

function openingTip(order: OrderRecord, panel: _PanelParam): string {
  const { orderId, orderType, ticket, realOpenPrice, openTime } = order
  const typeLabel = webchart_orderType_label()[orderType]
  const symbol = panel.stock?.symbolCode ?? ''
  const time = tipTimeText(Number(openTime), panel)
  return `#${orderId} ${typeLabel} ${ticket} ${symbol} ${realOpenPrice}\n${time} ${order.comment ?? ''}`.trim()
}

function closingTip(order: OrderRecord, panel: _PanelParam): string {
  const { orderId, realClosePrice, closeTime } = order
  const time = tipTimeText(Number(closeTime), panel)
  const profit = Number(order.totalProfit ?? 0).toFixed(order.profitDigits ?? 2)
  const currency = webchart_getStockUnit_byPanel(panel) ?? ''
  return `#${orderId} ${time}\n${realClosePrice} ${profit} ${currency}`.trim()
}

/** A touched position in the panel, and the same position on the display canvas, for the tooltip. */
type Touch = Readonly<Record<'x' | 'y' | 'xInDisplay' | 'yInDisplay', number>>

/**
 * Selects the order or order line at a position in the panel. Returns false if there is none. `xInDisplay` and
 * `yInDisplay` are the same position on the display canvas, for the tooltip.
 */
function isMouseIn(x: number, y: number, xInDisplay: number, yInDisplay: number, panel: _PanelParam): boolean {
  clearOrderSelection()
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel) return false
  const touch = { x, y, xInDisplay, yInDisplay }
  // Each of these functions selects what it finds, and returns whether it has found something. The first hit wins.
  if (selectPinnedOrder(touch, mainPanel)) return true
  if (panel.panel_type !== webChartPanelType.main) return false
  return (
    getList(panel).some((order) => selectOrderLine(touch, order, panel)) ||
    getList(panel, true).some((order) => selectClosedOrder(touch, order, panel))
  )
}

function selectPinnedOrder({ x, xInDisplay, yInDisplay }: Touch, mainPanel: _PanelParam): boolean {
  const order = pinnedOrderOf(mainPanel)
  const lineX = mainPanel._fixedOrderId_x
  if (!order || lineX === undefined || Math.abs(x - lineX) > hitTolerance) return false
  engine.webchart_cur_select_fixedOrderTochart = order
  drawPinnedOrderHandle(mainPanel, lineX)
  tipTimerFn(tipIds.icon, xInDisplay, yInDisplay, historyOrderTip(order, true, mainPanel))
  return true
}

function selectOrderLine({ y, xInDisplay, yInDisplay }: Touch, order: OrderRecord, panel: _PanelParam): boolean {
  const line = orderLines(order).find(({ price }) => Math.abs(y - getYaxisValue(price, panel)) <= hitTolerance)
  if (!line) return false
  engine.webchart_cur_select_orderLine_info = { ...order, selectLineType: line.kind }
  tipTimerFn(tipIds.line, xInDisplay, yInDisplay, lineTooltip(order, line, panel))
  return true
}

/** Selects the opening or the closing of an order if its icon is touched, or the line between them. */
function selectClosedOrder({ x, y, xInDisplay, yInDisplay }: Touch, order: OrderRecord, panel: _PanelParam): boolean {
  const { open, close } = getClosedOrderEnds(order, panel)
  const touchedEnd = [open, close].find((end) => end && isNear(x, y, end, iconSize / 2))
  if (touchedEnd) {
    const isOpen = touchedEnd === open
    engine.webchart_cur_select_order_history_info = { ...order, isOpen }
    // The tooltip is beside the icon, wherever the icon is touched.
    const panelLeft = xInDisplay - x
    const panelTop = yInDisplay - y
    tipTimerFn(tipIds.icon, panelLeft + touchedEnd.x, panelTop + touchedEnd.y, historyOrderTip(order, isOpen, panel))
    return true
  }
  if (open && close && distanceToSegment(x, y, open.x, open.y, close.x, close.y) <= closedOrderTolerance) {
    engine.webchart_cur_select_order_history_openCloseLine_info = order
    tipTimerFn(tipIds.closedOrder, xInDisplay, yInDisplay, historyOrderLineTip(order, panel))
    return true
  }
  return false
}

/** Paints the handle of the pinned order's line, halfway down the chart with its sub-panels. */
function drawPinnedOrderHandle(mainPanel: _PanelParam, x: number): void {
  const coverCanvas = clearCoverCanvas(mainPanel)
  const lowestPanel = mainPanel.child.at(-1) ?? mainPanel
  const middleY = (mainPanel.y + lowestPanel.y + lowestPanel.height) / 2
  const box = { x: mainPanel.x + x - 4, y: middleY - 4, w: 8, h: 8, r: 2 }
  if (coverCanvas) _draw_round_rect(coverCanvas.ctx, box, { fill: '#ffffff', stroke: defaultPointColor, lineW: 2 })
}

/**
 * Drags the selected line to the touch point, whose y on the display canvas is `displayY`. The open price of a position
 * can't change: a drag of its line sets a take profit or a stop loss.
 */
function mouseDownAndMove(displayY: number, _clientY: number, panel: _PanelParam, altKey = false): void {
  const order = engine.webchart_cur_select_orderLine_info
  const { dragTrading } = webChart_OperateHabit
  const isForbidden = dragTrading === DragTrading.never || (dragTrading === DragTrading.withAlt && !altKey)
  if (!order || isForbidden) return
  hideTips()

  const y = displayY - panel.y
  const price = Number(getValueByY(y, panel))
  const priceGain = (price - Number(order.realOpenPrice)) * (isSell(order) ? -1 : 1)
  // A price at which the order makes a profit becomes its take profit, any other its stop loss.
  const stopKind = priceGain > 0 ? Line.stopProfit : Line.stopLoss
  const isOpenPriceOfPosition = order.selectLineType === Line.open && !isPending(order)
  const kind = isOpenPriceOfPosition ? stopKind : order.selectLineType
  drag = { mainPanel: panel, kind, price }

  const ctx = clearCoverCanvas(panel)?.ctx
  if (!ctx) return
  ctx.save()
  ctx.translate(panel.x, panel.y)
  renderLineText(ctx, panel, y, orderLineStyles(panel)[kind], order, kind, priceGain)
  ctx.restore()
}

/** Ends the drag of a line. If its price has changed, passes the changed order to the page. */
function mouseup(): void {
  const order = engine.webchart_cur_select_orderLine_info
  if (order && drag) {
    const { selectLineType, ...record } = order
    const priceKey = priceKeys[drag.kind]
    const hasChanged = drag.price !== Number(record[priceKey])
    clearCoverCanvas(drag.mainPanel)
    if (hasChanged) page.webchart_order_toEdit?.({ type: 'edit', params: { ...record, [priceKey]: drag.price } })
  }
  drag = undefined
  // Until then, a second tap finds the order still selected, and opens its details.
  setTimeout(() => {
    if (engine.webchart_cur_select_orderLine_info === order) engine.webchart_cur_select_orderLine_info = null
  }, keepSelectionMs)
}

function dbclick(_panel?: _PanelParam): void {
  const order = engine.webchart_cur_select_orderLine_info
  if (order) page.webchart_open_orderDetail?.({ ...order })
}

/** Adds the touch functions to the object with which hosts paint orders. */
export const webchart_orderTouch = Object.assign(webchart_drawOrderInPanel_instance, {
  isMouseIn,
  mouseDownAndMove,
  mouseup,
  dbclick,
})

/** Clears the cover canvases of all charts. */
export function clearPanelBoxCoverCanvas(): void {
  for (const panel of webChartPanelArray) {
    if (panel.panel_type === webChartPanelType.main) clearCoverCanvas(panel)
  }
}
