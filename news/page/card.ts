/**
 * The card of an analyst's opinion on the page. Evaluation rewrites its status, its result and the coloured stretch of its
 * range bar: once for a render, then with every quote that changes the price the opinion goes by.
 */
import { textsIn } from './blocks'
import { buildCard, inUnit, outcomeTexts, startEdge, statusLook } from './cardMarkup'
import { fill, frameBlock } from './dom'
import { knownPrice, numberIn } from './numbers'
import { BUY, CLOSED, clampEnd, EXPIRED, hasRange, IN_TRADE, reachedEnd, resultAt, segmentTo } from './opinion'
import type { AnalystOrderState, NewsDetail } from './record'
import { followQuotes, page } from './state'

const cardPlace = () => frameBlock('news_qua_box_app')

/** Shows the article's opinion; without a full price range there is no card. */
export function doAnalystQua(news: NewsDetail, langId: number): void {
  const order = news.stockInfo
  fill(cardPlace()!, !!order && hasRange(order) && buildCard(news.newsId, order, langId))
  firstHtmlDom()
  placeEntryLabels()
}

/** Registers the cards that are new on the page and evaluates them. */
export function firstHtmlDom(): void {
  for (const card of cardPlace()!.querySelectorAll<HTMLElement>('.qua_first')) {
    card.classList.remove('qua_first')
    const order = readCard(card)
    const newsId = card.getAttribute('data-id')!
    page.allNewsObj[newsId] = order
    followQuotes(order.stockId)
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
    precision: numberIn(value('precision')),
    tradeDirection,
    tradeStatus: Number(value('tradeStatus')),
    close: knownPrice(value(tradeDirection === BUY ? 'askPrice' : 'bidPrice')),
    stockId: value('stockId'),
  }
  // An opinion that was never entered ends where it would have begun.
  const endPrice = order.entryTime ? knownPrice(value('endPrice')) : order.entryPrice
  return { ...order, endPrice: endPrice === null ? null : clampEnd(order, endPrice) }
}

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

  const text = textsIn()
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
  card.querySelector('.orders_value')!.textContent = points === null ? '--' : sign + inUnit(points)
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

/**
 * Moves the entry label above the bar when it would touch the label of an end. However long it is there, it stays between
 * the outer edges of the two: beyond them lie the result box and the edge of the card.
 */
export function speedAdmissionClass(
  bar: HTMLElement,
  startLabel: HTMLElement,
  endLabel: HTMLElement,
  marker: HTMLElement,
  bottomRow: Element,
  langId: number,
): void {
  const label = marker.querySelector<HTMLElement>('.abso')!
  label.style.marginLeft = ''
  bottomRow.classList.remove('top_el')
  const position = Number.parseFloat(marker.style[startEdge(langId)]) / 100
  const width = bar.offsetWidth
  const half = label.offsetWidth / 2
  const touches =
    width * position < startLabel.offsetWidth + half || width * (1 - position) < endLabel.offsetWidth + half
  bottomRow.classList.toggle('top_el', touches)
  if (!touches) return

  const { left, right } = label.getBoundingClientRect()
  const ends = [startLabel, endLabel].map((end) => end.getBoundingClientRect())
  const missingLeft = Math.max(0, Math.min(...ends.map((end) => end.left)) - left)
  const missingRight = Math.max(0, right - Math.max(...ends.map((end) => end.right)))
  label.style.marginLeft = `${missingLeft - missingRight}px`
}
