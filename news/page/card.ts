/**
 * The card of an analyst's opinion. It is built once for a render; evaluation then rewrites its status, its result and
 * the coloured stretch of its range bar, at once and with every quote that changes the price it goes by.
 */
import { textsIn } from './blocks'
import { el, fill, frameBlock } from './dom'
import { ARABIC } from './languages'
import { addPlusMinus, numberIn, priceText } from './numbers'
import {
  BUY,
  CLOSED,
  clampEnd,
  EXPIRED,
  hasRange,
  IN_TRADE,
  markerPosition,
  type Outcome,
  PENDING,
  reachedEnd,
  resultAt,
  segmentTo,
} from './opinion'
import type { AnalystOrder, AnalystOrderState, NewsDetail } from './record'
import { page } from './state'
import type { NewsTexts } from './texts'
import { formatDates } from './time'

const statusLooks: Record<number, [className: string, text: keyof NewsTexts]> = {
  [PENDING]: ['pending_transaction', 'news_for_analyst_order_pending'],
  [IN_TRADE]: ['in_transaction', 'news_for_analyst_order_trading'],
  [CLOSED]: ['end_transaction', 'news_for_analyst_order_balance'],
  [EXPIRED]: ['expired', 'news_for_analyst_order_expired'],
}
const statusLook = (status: number) => statusLooks[status] ?? statusLooks[EXPIRED]!

const outcomeTexts: Record<Outcome, keyof NewsTexts> = {
  flat: 'common_flat',
  profit: 'uilib_chart_pending_price_gain',
  loss: 'uilib_chart_pending_price_loss',
}

const cardPlace = () => frameBlock('news_qua_box_app')

/** Shows the article's opinion; without a full price range there is no card. */
export function doAnalystQua(news: NewsDetail, langId: number): void {
  const order = news.stockInfo
  fill(cardPlace()!, !!order && hasRange(order) && buildCard(news.newsId, order, langId))
  firstHtmlDom()
  placeEntryLabels()
}

function buildCard(newsId: string | number, order: AnalystOrder, langId: number): HTMLElement {
  const text = textsIn(langId)
  const id = order.stockId.toLowerCase()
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
    el(
      'div',
      'news_type_box',
      {},
      el(
        'div',
        'news_type_lines',
        {},
        el(
          'div',
          'news_qua_status',
          {},
          el('span', 'status_name', {}, text('vip_strategy_order_status')),
          el('span', 'analysis_type'),
        ),
        el(
          'div',
          'news_qua_time',
          {},
          el(
            'span',
            'time_name',
            {},
            text(closed ? 'news_for_analyst_valid_until_end' : 'news_for_analyst_valid_until'),
          ),
          el('span', 'time_value', {}, formatDates(order.endTime, 16, langId)),
        ),
      ),
      el('div', `quotation_chart quotation_chart${id}`, { id: 'news_quo' }),
    ),
    el('div', 'news_qua_bottom', {}, resultBox(order, langId), rangeBar(order, langId)),
  )
}

function topRow(order: AnalystOrder, langId: number): HTMLElement {
  const text = textsIn(langId)
  const buy = Number(order.tradeDirection) === BUY
  const change = Number(order.change)
  const trend = change > 0 ? ' green' : change < 0 ? ' red' : ''
  const rate = numberIn(order.changeRate) === null ? '--' : `${addPlusMinus(order.changeRate)}%`
  // Shares go by their code, everything else by its name.
  const name = ['104', '105'].includes(String(order.mainType)) ? order.symbol : order.stockName
  return el(
    'div',
    'news_qua_top',
    {},
    el('span', buy ? 'trading_value' : 'trading_value sell', {}, text(buy ? 'news_Buy' : 'news_Sell')),
    el(
      'span',
      'name app_stock',
      { 'data-symbol': order.symbol, 'data-mainType': order.mainType, 'data-id': order.stockId },
      name,
    ),
    el(
      'div',
      'close_change denkuan ltr_arlang',
      {},
      el('span', 'close', {}, order.precision === undefined ? '--' : priceText(order.close, order.precision)),
      el('span', `chang_rate${trend}`, {}, rate),
      el('span', `chang_data${trend}`, {}, priceText(order.change, order.precision)),
    ),
  )
}

/** What the box shows until an evaluation fills it: the status, or for a status of the host's own its verdict. */
function resultBox(order: AnalystOrder, langId: number): HTMLElement {
  const text = textsIn(langId)
  const status = Number(order.tradeStatus)
  const verdict: Outcome = order.successStatus === 0 ? 'flat' : order.successStatus === 1 ? 'profit' : 'loss'
  const known = status in statusLooks
  const point = numberIn(order.point)
  const waiting = status === PENDING || status === EXPIRED
  return el(
    'div',
    `news_qua_state${waiting ? ' nodate' : known ? '' : ` ${verdict}`}`,
    {},
    el('span', 'orders_value denkuan', {}, known || point === null ? '--' : inUnit(point)),
    el('span', 'orders_name', {}, text(page.point_pip === 1 ? 'news_pointss' : 'signal_pips')),
    el('span', 'state_name', {}, text(known ? statusLook(status)[1] : outcomeTexts[verdict])),
  )
}

/** Points as they are, or in pips of ten. */
const inUnit = (points: number) => (page.point_pip === 1 ? String(points) : (points / 10).toFixed(1))

function rangeBar(order: AnalystOrder, langId: number): HTMLElement {
  const text = textsIn(langId)
  const buy = Number(order.tradeDirection) === BUY
  const label = (price: number, name: keyof NewsTexts) =>
    el(
      'div',
      'abso',
      {},
      el('span', 'speed_value denkuan', {}, priceText(price, order.precision)),
      el('span', 'speed_name', {}, text(name)),
    )
  const cross = () => el('i', 'iconfont icon-speed-cross')
  const tick = () => el('i', 'iconfont icon-speed-tick')
  const stop = [cross(), label(order.stopPrice, 'signal_detail_stop_loss_price')]
  const target = [tick(), label(order.profitPrice, 'signal_detail_stop_profit_price')]

  const position = markerPosition(numbersOf(order))
  const side = position < 15 ? ' left_pos' : position > 85 ? ' right_pos' : ''
  return el(
    'div',
    'news_qua_speed',
    {},
    el('div', 'speed_stop', {}, ...(buy ? stop : target)),
    el('div', buy ? 'speed_close' : 'speed_close sell', {}, cross(), tick()),
    el(
      'div',
      `speed_admission${side}`,
      { style: `${startEdge(langId)}:${position.toFixed(2)}%` },
      label(order.entryPrice, 'signal_detail_buy_price'),
    ),
    el('div', 'speed_target', {}, ...(buy ? target : stop)),
  )
}

/** The bar is measured from where reading begins. */
const startEdge = (langId: number | undefined) => (langId === ARABIC ? 'right' : 'left')

const numbersOf = (order: AnalystOrder) => ({
  tradeDirection: Number(order.tradeDirection),
  entryPrice: Number(order.entryPrice),
  stopPrice: Number(order.stopPrice),
  profitPrice: Number(order.profitPrice),
})

/** Registers the cards that are new on the page and evaluates them. */
export function firstHtmlDom(): void {
  for (const card of cardPlace()!.querySelectorAll<HTMLElement>('.qua_first')) {
    card.classList.remove('qua_first')
    const order = readCard(card)
    const newsId = card.getAttribute('data-id')!
    page.allNewsObj[newsId] = order
    page.stockIdAll.add(order.stockId)
    analyst(newsId)
  }
}

function readCard(card: HTMLElement): AnalystOrderState {
  const value = (name: string) => card.getAttribute(`data-${name}`)!
  const tradeDirection = Number(value('tradeDirection'))
  const order = {
    entryTime: value('entryTime'),
    entryPrice: Number(value('entryPrice')),
    profitPrice: Number(value('profitPrice')),
    stopPrice: Number(value('stopPrice')),
    precision: Number(value('precision')),
    tradeDirection,
    tradeStatus: Number(value('tradeStatus')),
    close: knownPrice(value(tradeDirection === BUY ? 'askPrice' : 'bidPrice')),
    stockId: value('stockId'),
  }
  // An opinion that was never entered ends where it would have begun.
  const endPrice = order.entryTime ? knownPrice(value('endPrice')) : order.entryPrice
  return { ...order, endPrice: endPrice === null ? null : clampEnd(order, endPrice) }
}

/** A price that is missing arrives as an empty field or as 0, which would lie below every stop. */
export const knownPrice = (field: string | undefined) => numberIn(field) || null

/** Evaluates one opinion at its current price and rewrites its card. */
export function analyst(newsId: string | number): void {
  const order = page.allNewsObj[newsId]
  if (!order) return
  const card = cardPlace()?.getElementsByClassName(`news_speed${newsId}`)[0]
  if (!card) {
    // A later render has replaced the card.
    page.allNewsObj[newsId] = undefined
    return
  }
  const end = order.tradeStatus === IN_TRADE && order.close !== null ? reachedEnd(order, order.close) : null
  if (end !== null) {
    order.tradeStatus = CLOSED
    order.endPrice = end
  }
  if (order.tradeStatus === CLOSED || order.tradeStatus === EXPIRED) page.allNewsObj[newsId] = undefined

  const text = textsIn(page.langId ?? 0)
  const [statusClass, statusText] = statusLook(order.tradeStatus)
  const status = card.querySelector('.analysis_type')!
  status.className = `analysis_type ${statusClass}`
  status.textContent = text(statusText)

  const price = order.tradeStatus === IN_TRADE ? order.close : order.tradeStatus === CLOSED ? order.endPrice : null
  if (price === null) return

  const { outcome, points } = resultAt(order, price)
  status.classList.add(outcome)
  card.querySelector('.news_qua_state')!.className = `news_qua_state ${outcome}`
  const sign = { flat: '', profit: '+', loss: '-' }[outcome]
  card.querySelector('.orders_value')!.textContent = sign + inUnit(points)
  card.querySelector('.state_name')!.textContent = text(outcomeTexts[outcome])

  const stage = order.tradeStatus === IN_TRADE ? 'open' : order.entryTime ? 'closed' : 'neverEntered'
  const { start, length, look } = segmentTo(order, price, stage)
  const segment = card.querySelector('.speed_close')!
  const sell = order.tradeDirection === BUY || look === 'flat' ? '' : ' sell'
  segment.className = `speed_type speed_close ${look}${sell}`
  segment.setAttribute('style', `${startEdge(page.langId)}:${start}%;width:${length}%;`)
}

/**
 * Gives the entry label its place on every card. What decides it changes with a render, the fonts, the font level and
 * the width of the page, never with a quote.
 */
export function placeEntryLabels(): void {
  for (const row of cardPlace()?.querySelectorAll('.news_qua_bottom') ?? []) {
    const part = (selector: string) => row.querySelector<HTMLElement>(selector)!
    speedAdmissionClass(
      part('.news_qua_speed'),
      part('.speed_stop .abso'),
      part('.speed_target .abso'),
      part('.speed_admission'),
      row,
      page.langId ?? 0,
    )
  }
}

/** Moves the entry label above the bar when it would touch the label of an end. */
export function speedAdmissionClass(
  bar: HTMLElement,
  startLabel: HTMLElement,
  endLabel: HTMLElement,
  marker: HTMLElement,
  bottomRow: Element,
  langId: number,
): void {
  bottomRow.classList.remove('top_el')
  const position = Number.parseFloat(marker.style[startEdge(langId)]) / 100
  const width = bar.offsetWidth
  const half = marker.querySelector<HTMLElement>('.abso')!.offsetWidth / 2
  const touches =
    width * position < startLabel.offsetWidth + half || width * (1 - position) < endLabel.offsetWidth + half
  bottomRow.classList.toggle('top_el', touches)
}
