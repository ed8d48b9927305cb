/** Builds the card for an analyst's opinion. `card.ts` updates the card later. */
import { createTextLookup } from './blocks'
import { div, el, span } from './dom'
import { ARABIC } from './languages'
import { parseNumber, priceText, rateText } from './numbers'
import { BUY, CLOSED, EXPIRED, IN_TRADE, type Outcome, PENDING, rangeBarPosition } from './opinion'
import type { AnalystOrder } from './record'
import { page } from './state'
import type { NewsTexts } from './texts'
import { formatDates } from './time'

/**
 * Also decides who provides the result: `buildResultBox` shows the host's result for a status that
 * isn't a key here. A status added here shows "--" until `analyst` calculates its result.
 */
const statusDisplays: Record<number, [className: string, text: keyof NewsTexts]> = {
  [PENDING]: ['pending_transaction', 'news_for_analyst_order_pending'],
  [IN_TRADE]: ['in_transaction', 'news_for_analyst_order_trading'],
  [CLOSED]: ['end_transaction', 'news_for_analyst_order_balance'],
  [EXPIRED]: ['expired', 'news_for_analyst_order_expired'],
}
export const statusDisplay = (status: number) => statusDisplays[status] ?? statusDisplays[EXPIRED]!

export const outcomeTextKeys: Record<Outcome, keyof NewsTexts> = {
  flat: 'common_flat',
  profit: 'uilib_chart_pending_price_gain',
  loss: 'uilib_chart_pending_price_loss',
}

/**
 * The `data-` attributes hand the opinion to `readCard`, which reads them back as text; a missing
 * value becomes an empty string. `qua_first` marks a card that `firstHtmlDom` still has to
 * subscribe, and `analyst` finds the card by `news_speed` and the article's id. Call it only for
 * an opinion that passed `isValidOpinion`.
 */
export function buildCard(newsId: string | number, opinion: AnalystOrder, langId: number): HTMLElement {
  const textOf = createTextLookup(langId)
  // The class names contain the id in lower case. `data-stockId` keeps the original spelling, with
  // which the card subscribes to quotes.
  const id = String(opinion.stockId).toLowerCase()
  const isClosed = Number(opinion.tradeStatus) === CLOSED
  return el(
    'div',
    `news_qua_box qua_first news_speed${newsId} news_qua_box${id}`,
    {
      'data-id': newsId,
      'data-entryTime': opinion.entryTime,
      'data-entryPrice': opinion.entryPrice,
      'data-endPrice': opinion.endPrice,
      'data-profitPrice': opinion.profitPrice,
      'data-stopPrice': opinion.stopPrice,
      'data-stockId': opinion.stockId,
      'data-tradeDirection': opinion.tradeDirection,
      'data-tradeStatus': opinion.tradeStatus,
      'data-precision': opinion.precision,
      'data-askPrice': opinion.askPrice,
      'data-bidPrice': opinion.bidPrice,
      'data-close': opinion.close,
    },
    buildTopRow(opinion, langId),
    div(
      'news_type_box',
      div(
        'news_type_lines',
        div('news_qua_status', span('status_name', textOf('vip_strategy_order_status')), span('analysis_type')),
        div(
          'news_qua_time',
          span('time_name', textOf(isClosed ? 'news_for_analyst_valid_until_end' : 'news_for_analyst_valid_until')),
          span('time_value', formatDates(opinion.endTime, 16, langId)),
        ),
      ),
      el('div', `quotation_chart quotation_chart${id}`, { id: 'news_quo' }),
    ),
    div('news_qua_bottom', buildResultBox(opinion, langId), buildRangeBar(opinion, langId)),
  )
}

function buildTopRow(opinion: AnalystOrder, langId: number): HTMLElement {
  const textOf = createTextLookup(langId)
  const isBuy = Number(opinion.tradeDirection) === BUY
  const change = Number(opinion.change)
  // A missing change becomes NaN, for which both comparisons are false, so it gets no colour, just
  // like a change of 0.
  const trendClass = change > 0 ? ' green' : change < 0 ? ' red' : ''
  // Shares are shown by their symbol, everything else by its name.
  const [name, fallbackName] = ['104', '105'].includes(String(opinion.mainType))
    ? [opinion.symbol, opinion.stockName]
    : [opinion.stockName, opinion.symbol]
  return div(
    'news_qua_top',
    span(isBuy ? 'trading_value' : 'trading_value sell', textOf(isBuy ? 'news_Buy' : 'news_Sell')),
    el(
      'span',
      'name app_stock',
      { 'data-symbol': opinion.symbol, 'data-mainType': opinion.mainType, 'data-id': opinion.stockId, dir: 'auto' },
      name || fallbackName,
    ),
    div(
      'close_change denkuan ltr_arlang',
      span('close', parseNumber(opinion.precision) === null ? '--' : priceText(opinion.close, opinion.precision)),
      span(`chang_rate${trendClass}`, rateText(opinion.changeRate)),
      span(`chang_data${trendClass}`, priceText(opinion.change, opinion.precision)),
    ),
  )
}

/**
 * Builds the box for the result of an opinion. The box shows the status of the opinion until `card.ts` has calculated
 * the result. If the page doesn't know the status, the box shows the result that the host has sent.
 */
function buildResultBox(opinion: AnalystOrder, langId: number): HTMLElement {
  const textOf = createTextLookup(langId)
  const status = Number(opinion.tradeStatus)
  const unit = span('orders_name', textOf(page.point_pip === 1 ? 'news_pointss' : 'signal_pips'))
  // `nodate` marks the two statuses for which no result follows. For the others, `analyst`
  // replaces the class, the "--" and the status text as soon as it has a price.
  if (status in statusDisplays) {
    const className = status === PENDING || status === EXPIRED ? 'news_qua_state nodate' : 'news_qua_state'
    return div(
      className,
      span('orders_value denkuan', '--'),
      unit,
      span('state_name', textOf(statusDisplay(status)[1])),
    )
  }
  // Any value other than 0 and 1 counts as a loss, also a missing one. The points are shown as the
  // host sent them, without the sign that `analyst` adds: 12 becomes "12", or "1.2" in pips.
  const outcome: Outcome = opinion.successStatus === 0 ? 'flat' : opinion.successStatus === 1 ? 'profit' : 'loss'
  const points = parseNumber(opinion.point)
  const value = span('orders_value denkuan', points === null ? '--' : formatPoints(points))
  return div(`news_qua_state ${outcome}`, value, unit, span('state_name', textOf(outcomeTextKeys[outcome])))
}

/** Formats points, or converts them to pips: one pip is ten points. */
export const formatPoints = (points: number) => (page.point_pip === 1 ? String(points) : (points / 10).toFixed(1))

/**
 * The bar runs from the lower to the higher price. A purchase therefore starts with its stop and
 * ends with its target, and a sale the other way round.
 */
function buildRangeBar(opinion: AnalystOrder, langId: number): HTMLElement {
  const textOf = createTextLookup(langId)
  const isBuy = Number(opinion.tradeDirection) === BUY
  const priceLabel = (price: number, textKey: keyof NewsTexts) =>
    div('abso', span('speed_value denkuan', priceText(price, opinion.precision)), span('speed_name', textOf(textKey)))
  // Creates a new icon for each call, because an element can have only one place in the page: a
  // shared icon would move from the end of the bar into the segment.
  const createCrossMark = () => el('i', 'iconfont icon-speed-cross')
  const createCheckMark = () => el('i', 'iconfont icon-speed-tick')
  const stopElements = [createCrossMark(), priceLabel(opinion.stopPrice, 'signal_detail_stop_loss_price')]
  const targetElements = [createCheckMark(), priceLabel(opinion.profitPrice, 'signal_detail_stop_profit_price')]

  // For a purchase with a stop of 1.08, an entry price of 1.0822 and a target of 1.095, this is
  // 0.0022 / 0.015 = 14.67, so the marker gets `left_pos`.
  const entryPercent = rangeBarPosition(toTradePlan(opinion))
  const sideClass = entryPercent < 15 ? ' left_pos' : entryPercent > 85 ? ' right_pos' : ''
  // The segment has no position or length until `analyst` sets them. The marker's inline style is
  // more than decoration: `speedAdmissionClass` reads the percentage back from it, on the side
  // that belongs to `page.langId`. If `langId` meant another side here, that would give NaN, and
  // the label would never move above the bar.
  return div(
    'news_qua_speed',
    div('speed_stop', ...(isBuy ? stopElements : targetElements)),
    div(isBuy ? 'speed_close' : 'speed_close sell', createCrossMark(), createCheckMark()),
    el(
      'div',
      `speed_admission${sideClass}`,
      { style: `${startSide(langId)}:${entryPercent.toFixed(2)}%` },
      priceLabel(opinion.entryPrice, 'signal_detail_buy_price'),
    ),
    div('speed_target', ...(isBuy ? targetElements : stopElements)),
  )
}

/** Returns the side on which the range bar starts: the right one on Arabic pages. */
export const startSide = (langId: number | undefined) => (langId === ARABIC ? 'right' : 'left')

/**
 * The host may send prices as text, such as "1.0800". They have to be numbers before
 * `rangeBarPosition` calculates with them.
 */
const toTradePlan = (opinion: AnalystOrder) => ({
  tradeDirection: Number(opinion.tradeDirection),
  entryPrice: Number(opinion.entryPrice),
  stopPrice: Number(opinion.stopPrice),
  profitPrice: Number(opinion.profitPrice),
})
