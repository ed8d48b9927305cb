/** The mark-up of an opinion card, as a render builds it. `card.ts` keeps it up to date. */
import { textsIn } from './blocks'
import { div, el, span } from './dom'
import { ARABIC } from './languages'
import { numberIn, priceText, rateText } from './numbers'
import { BUY, CLOSED, EXPIRED, IN_TRADE, markerPosition, type Outcome, PENDING } from './opinion'
import type { AnalystOrder } from './record'
import { page } from './state'
import type { NewsTexts } from './texts'
import { formatDates } from './time'

const statusLooks: Record<number, [className: string, text: keyof NewsTexts]> = {
  [PENDING]: ['pending_transaction', 'news_for_analyst_order_pending'],
  [IN_TRADE]: ['in_transaction', 'news_for_analyst_order_trading'],
  [CLOSED]: ['end_transaction', 'news_for_analyst_order_balance'],
  [EXPIRED]: ['expired', 'news_for_analyst_order_expired'],
}
export const statusLook = (status: number) => statusLooks[status] ?? statusLooks[EXPIRED]!

export const outcomeTexts: Record<Outcome, keyof NewsTexts> = {
  flat: 'common_flat',
  profit: 'uilib_chart_pending_price_gain',
  loss: 'uilib_chart_pending_price_loss',
}

export function buildCard(newsId: string | number, order: AnalystOrder, langId: number): HTMLElement {
  const text = textsIn(langId)
  const id = String(order.stockId).toLowerCase()
  const closed = Number(order.tradeStatus) === CLOSED
  return el(
    'div',
    `news_qua_box qua_first news_speed${newsId} news_qua_box${id}`,
    {
      'data-id': newsId,
      'data-entryTime': order.entryTime,
      'data-entryPrice': order.entryPrice,
      'data-endPrice': order.endPrice,
      'data-profitPrice': order.profitPrice,
      'data-stopPrice': order.stopPrice,
      'data-stockId': order.stockId,
      'data-tradeDirection': order.tradeDirection,
      'data-tradeStatus': order.tradeStatus,
      'data-precision': order.precision,
      'data-askPrice': order.askPrice,
      'data-bidPrice': order.bidPrice,
      'data-close': order.close,
    },
    topRow(order, langId),
    div(
      'news_type_box',
      div(
        'news_type_lines',
        div('news_qua_status', span('status_name', text('vip_strategy_order_status')), span('analysis_type')),
        div(
          'news_qua_time',
          span('time_name', text(closed ? 'news_for_analyst_valid_until_end' : 'news_for_analyst_valid_until')),
          span('time_value', formatDates(order.endTime, 16, langId)),
        ),
      ),
      el('div', `quotation_chart quotation_chart${id}`, { id: 'news_quo' }),
    ),
    div('news_qua_bottom', resultBox(order, langId), rangeBar(order, langId)),
  )
}

function topRow(order: AnalystOrder, langId: number): HTMLElement {
  const text = textsIn(langId)
  const buy = Number(order.tradeDirection) === BUY
  const change = Number(order.change)
  const trend = change > 0 ? ' green' : change < 0 ? ' red' : ''
  // Shares go by their code, everything else by its name.
  const [name, otherName] = ['104', '105'].includes(String(order.mainType))
    ? [order.symbol, order.stockName]
    : [order.stockName, order.symbol]
  return div(
    'news_qua_top',
    span(buy ? 'trading_value' : 'trading_value sell', text(buy ? 'news_Buy' : 'news_Sell')),
    el(
      'span',
      'name app_stock',
      { 'data-symbol': order.symbol, 'data-mainType': order.mainType, 'data-id': order.stockId, dir: 'auto' },
      name || otherName,
    ),
    div(
      'close_change denkuan ltr_arlang',
      span('close', numberIn(order.precision) === null ? '--' : priceText(order.close, order.precision)),
      span(`chang_rate${trend}`, rateText(order.changeRate)),
      span(`chang_data${trend}`, priceText(order.change, order.precision)),
    ),
  )
}

/** What the box shows until an evaluation fills it: the status, or for a status of the host's own its verdict. */
function resultBox(order: AnalystOrder, langId: number): HTMLElement {
  const text = textsIn(langId)
  const status = Number(order.tradeStatus)
  const unit = span('orders_name', text(page.point_pip === 1 ? 'news_pointss' : 'signal_pips'))
  if (status in statusLooks) {
    const look = status === PENDING || status === EXPIRED ? 'news_qua_state nodate' : 'news_qua_state'
    return div(look, span('orders_value denkuan', '--'), unit, span('state_name', text(statusLook(status)[1])))
  }
  const verdict: Outcome = order.successStatus === 0 ? 'flat' : order.successStatus === 1 ? 'profit' : 'loss'
  const point = numberIn(order.point)
  const value = span('orders_value denkuan', point === null ? '--' : inUnit(point))
  return div(`news_qua_state ${verdict}`, value, unit, span('state_name', text(outcomeTexts[verdict])))
}

/** Points as they are, or in pips of ten. */
export const inUnit = (points: number) => (page.point_pip === 1 ? String(points) : (points / 10).toFixed(1))

function rangeBar(order: AnalystOrder, langId: number): HTMLElement {
  const text = textsIn(langId)
  const buy = Number(order.tradeDirection) === BUY
  const label = (price: number, name: keyof NewsTexts) =>
    div('abso', span('speed_value denkuan', priceText(price, order.precision)), span('speed_name', text(name)))
  const cross = () => el('i', 'iconfont icon-speed-cross')
  const tick = () => el('i', 'iconfont icon-speed-tick')
  const stop = [cross(), label(order.stopPrice, 'signal_detail_stop_loss_price')]
  const target = [tick(), label(order.profitPrice, 'signal_detail_stop_profit_price')]

  const position = markerPosition(numbersOf(order))
  const side = position < 15 ? ' left_pos' : position > 85 ? ' right_pos' : ''
  return div(
    'news_qua_speed',
    div('speed_stop', ...(buy ? stop : target)),
    div(buy ? 'speed_close' : 'speed_close sell', cross(), tick()),
    el(
      'div',
      `speed_admission${side}`,
      { style: `${startEdge(langId)}:${position.toFixed(2)}%` },
      label(order.entryPrice, 'signal_detail_buy_price'),
    ),
    div('speed_target', ...(buy ? target : stop)),
  )
}

/** The bar is measured from where reading begins. */
export const startEdge = (langId: number | undefined) => (langId === ARABIC ? 'right' : 'left')

const numbersOf = (order: AnalystOrder) => ({
  tradeDirection: Number(order.tradeDirection),
  entryPrice: Number(order.entryPrice),
  stopPrice: Number(order.stopPrice),
  profitPrice: Number(order.profitPrice),
})
