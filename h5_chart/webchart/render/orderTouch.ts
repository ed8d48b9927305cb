/**
 * Orders under a finger: finds the order line or the past trade that is touched, explains it in a tip, and drags a line to
 * another price. The touch pipeline leaves orders alone; whoever lets traders change them on the chart calls this.
 */
import { getValueByY, getYaxisValue } from '../axes/priceScale'
import { _check_isMouseOnLine, isMouseOnRect } from '../paint/hit'
import { _draw_round_rect, defaultPointColor } from '../paint/primitives'
import { engine, webChart_OperateHabit, webChartPanelArray } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import { currentOrders } from '../state/orderLists'
import type { _PanelParam, OrderRecord } from '../state/records'
import { webchart_getStockUnit_byPanel } from '../state/stockDetail'
import { tipTimeText } from '../time/axisText'
import { webChartPanelType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import { webchart_getChartLangStr, webchart_orderType_label } from '../vocabulary/symbolTexts'
import { clearedCover } from './coverCanvas'
import {
  getList,
  iconSize,
  isPending,
  isSell,
  webchart_cur_select_orderLineType as Line,
  type OrderLineKind,
  orderLines,
  orderStyles,
  webchart_orderLineType_priceKeyMap as priceKeys,
  renderLineText,
  tradeEnds,
  webchart_drawOrderInPanel_instance,
} from './orders'

/** px around a line that still count as the line. */
const reach = 2
const tipDelay = 300
/** The selection outlives a drag by this time, so that a second tap finds it. */
const selectionRest = 500

const DragTrading = { withAlt: 2, never: 3 } as const

const Tip = {
  line: 'webchart_order_line_tooltip',
  trade: 'webchart_order_history_line_tooltip',
  icon: 'webchart_order_history_tooltip',
} as const

/** A line on its way to another price. */
let drag: { readonly mainPanel: _PanelParam; readonly kind: OrderLineKind; readonly price: number } | undefined
let tipTimer: ReturnType<typeof setTimeout> | undefined

function forget(): void {
  engine.webchart_cur_select_orderLine_info = null
  engine.webchart_cur_select_order_history_info = null
  engine.webchart_cur_select_order_history_openCloseLine_info = null
  engine.webchart_cur_select_fixedOrderTochart = null
  hideTips()
}

function hideTips(): void {
  clearTimeout(tipTimer)
  for (const id of Object.values(Tip)) document.getElementById(id)?.remove()
}

/** Shows lines of text beside a place of the chart, once the finger has rested. */
function tipTimerFn(id: string, x: number, y: number, lines: readonly string[]): void {
  clearTimeout(tipTimer)
  tipTimer = setTimeout(() => {
    const chart = engine._parentDiv?.getBoundingClientRect()
    const tip = document.createElement('div')
    tip.id = id
    tip.className = 'order-tip'
    tip.style.left = `${(chart?.left ?? 0) + x + 10}px`
    tip.style.top = `${(chart?.top ?? 0) + y + 10}px`
    tip.textContent = lines.join('\n')
    document.body.append(tip)
  }, tipDelay)
}

const points = (difference: number, { y_axis }: _PanelParam): number => Math.round(difference * 10 ** y_axis.precision)

function lineTooltip(order: OrderRecord, kind: OrderLineKind, panel: _PanelParam): string[] {
  if (kind === Line.open) {
    return [webchart_getChartLangStr(isPending(order) ? 'drawToChangePendding' : 'drawToChangeProfitOrLoss')]
  }
  const distance = points(Math.abs(Number(order[priceKeys[kind]]) - Number(order.realOpenPrice)), panel)
  return kind === Line.stopProfit
    ? [`${webchart_getChartLangStr('drawToChangeProfit')} (+${distance} points)`]
    : [`${webchart_getChartLangStr('drawToChangeLoss')} (-${distance} points)`]
}

function historyOrderLineTip(order: OrderRecord, panel: _PanelParam): string[] {
  const { orderId, realOpenPrice, realClosePrice } = order
  const text = `#${orderId} ${realOpenPrice} → ${realClosePrice}`
  if (isPending(order)) return [text]
  const gain = Number(realClosePrice) - Number(realOpenPrice)
  return [text, `${points(isSell(order) ? -gain : gain, panel)} points`]
}

function historyOrderTip(order: OrderRecord, isOpen: boolean, panel: _PanelParam): string[] {
  const { orderId, orderType, ticket, realOpenPrice, realClosePrice, openTime, closeTime, comment } = order
  const time = tipTimeText(Number(isOpen ? openTime : closeTime), panel)
  const kind = webchart_orderType_label()[orderType]
  const symbol = panel.stock?.symbolCode ?? ''
  if (isOpen) return [`#${orderId} ${kind} ${ticket} ${symbol} ${realOpenPrice}`, `${time} ${comment ?? ''}`.trim()]
  const profit = Number(order.totalProfit ?? 0).toFixed(order.profitDigits ?? 2)
  return [`#${orderId} ${time}`, `${realClosePrice} ${profit} ${webchart_getStockUnit_byPanel(panel) ?? ''}`.trim()]
}

/** Finds what of the orders lies at a place of the panel, and selects it. `xInDisplay` and `yInDisplay` place the tip. */
function isMouseIn(x: number, y: number, xInDisplay: number, yInDisplay: number, panel: _PanelParam): boolean {
  forget()
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel) return false
  const showTip = (id: string, lines: string[]) => tipTimerFn(id, xInDisplay, yInDisplay, lines)

  const { _fixedOrderId, _fixedOrderId_x } = mainPanel
  const pinned = _fixedOrderId === undefined ? undefined : currentOrders().find(_fixedOrderId)
  if (pinned && _fixedOrderId_x !== undefined && Math.abs(x - _fixedOrderId_x) <= reach) {
    engine.webchart_cur_select_fixedOrderTochart = pinned
    drawPinHandle(mainPanel, _fixedOrderId_x)
    showTip(Tip.icon, historyOrderTip(pinned, true, mainPanel))
    return true
  }
  if (panel.panel_type !== webChartPanelType.main) return false

  for (const order of getList(panel)) {
    const line = orderLines(order).find(({ price }) => Math.abs(y - getYaxisValue(price, panel)) <= reach)
    if (!line) continue
    engine.webchart_cur_select_orderLine_info = { ...order, selectLineType: line.kind }
    showTip(Tip.line, lineTooltip(order, line.kind, panel))
    return true
  }
  for (const order of getList(panel, true)) {
    const ends = tradeEnds(order, panel)
    const icon = [ends?.open, ends?.close].find(
      (end) => end && isMouseOnRect(x, y, end.x - iconSize / 2, end.y - iconSize / 2, iconSize),
    )
    if (icon) {
      const isOpen = icon === ends?.open
      engine.webchart_cur_select_order_history_info = { ...order, isOpen }
      const [iconX, iconY] = [xInDisplay - x + icon.x, yInDisplay - y + icon.y]
      tipTimerFn(Tip.icon, iconX, iconY, historyOrderTip(order, isOpen, panel))
      return true
    }
    if (ends?.open && ends.close) {
      const { open, close } = ends
      if (!_check_isMouseOnLine(x, y, open.x, open.y, close.x, close.y, 1, 4)) continue
      engine.webchart_cur_select_order_history_openCloseLine_info = order
      showTip(Tip.trade, historyOrderLineTip(order, panel))
      return true
    }
  }
  return false
}

/** The handle of the pinned order, halfway down the chart and its sub-panels. */
function drawPinHandle(mainPanel: _PanelParam, x: number): void {
  const cover = clearedCover(mainPanel)
  const last = mainPanel.child.at(-1) ?? mainPanel
  const box = { x: mainPanel.x + x - 4, y: (mainPanel.y + last.y + last.height) / 2 - 4, w: 8, h: 8, r: 2 }
  if (cover) _draw_round_rect(cover.ctx, box, { fill: '#ffffff', stroke: defaultPointColor, lineW: 2 })
}

/** Moves the selected line to the finger. A market order's open line pulls out a take profit or a stop loss. */
function mouseDownAndMove(displayY: number, _clientY: number, panel: _PanelParam, altKey = false): void {
  const order = engine.webchart_cur_select_orderLine_info
  const { dragTrading } = webChart_OperateHabit
  if (!order || dragTrading === DragTrading.never || (dragTrading === DragTrading.withAlt && !altKey)) return
  hideTips()
  const y = displayY - panel.y
  const price = Number(getValueByY(y, panel))
  const gain = (price - Number(order.realOpenPrice)) * (isSell(order) ? -1 : 1)
  const pullsOut = order.selectLineType === Line.open && !isPending(order)
  const kind = !pullsOut ? order.selectLineType : gain > 0 ? Line.stopProfit : Line.stopLoss
  drag = { mainPanel: panel, kind, price }
  const cover = clearedCover(panel)
  if (!cover) return
  cover.ctx.save()
  cover.ctx.translate(panel.x, panel.y)
  renderLineText(cover.ctx, panel, y, orderStyles(panel)[kind], order, kind, gain)
  cover.ctx.restore()
}

/** The finger lets go of the line: the app hears of the new price. */
function mouseup(): void {
  const order = engine.webchart_cur_select_orderLine_info
  if (order && drag) {
    const { mainPanel, kind, price } = drag
    clearedCover(mainPanel)
    const { selectLineType, ...record } = order
    const key = priceKeys[kind]
    if (price !== Number(record[key]))
      page.webchart_order_toEdit?.({ type: 'edit', params: { ...record, [key]: price } })
  }
  drag = undefined
  setTimeout(() => {
    if (engine.webchart_cur_select_orderLine_info === order) engine.webchart_cur_select_orderLine_info = null
  }, selectionRest)
}

function dbclick(_panel?: _PanelParam): void {
  const order = engine.webchart_cur_select_orderLine_info
  if (order) page.webchart_open_orderDetail?.({ ...order })
}

/** Callers find it with the rest of what they do with orders on the chart. */
export const webchart_orderTouch = Object.assign(webchart_drawOrderInPanel_instance, {
  isMouseIn,
  mouseDownAndMove,
  mouseup,
  dbclick,
})

/** Empties the covers of all charts. */
export function clearPanelBoxCoverCanvas(): void {
  for (const panel of webChartPanelArray) {
    if (panel.panel_type === webChartPanelType.main) clearedCover(panel)
  }
}
