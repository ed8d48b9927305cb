/**
 * Shows an analyst's opinion on a card: to buy or sell a symbol, with an entry price, a stop and a target. Keeps the
 * status, the result and the coloured segment of the range bar up to date.
 * An opinion is evaluated after each render, and whenever a quote changes the price that decides its result.
 */
import { createTextLookup } from './blocks'
import { buildCard, formatPoints, outcomeTextKeys, startSide, statusDisplay } from './cardMarkup'
import { findBlock, setChildren } from './dom'
import { parseNumber, parsePrice } from './numbers'
import {
  BUY,
  CLOSED,
  clampEndPrice,
  EXPIRED,
  IN_TRADE,
  isValidOpinion,
  rangeBarSegment,
  reachedStopOrTarget,
  resultAt,
} from './opinion'
import type { AnalystOrderState, NewsDetail } from './record'
import { acceptQuotes, page } from './state'

const findCardBlock = () => findBlock('news_qua_box_app')

/** Shows the card with the opinion of an article. Shows no card if the opinion has no valid price range. */
export function doAnalystQua(news: NewsDetail, langId: number): void {
  const opinion = news.stockInfo
  setChildren(findCardBlock()!, !!opinion && isValidOpinion(opinion) && buildCard(news.newsId, opinion, langId))
  firstHtmlDom()
  placeEntryLabels()
}

/** Subscribes the new cards to quotes, and evaluates their opinions for the first time. */
export function firstHtmlDom(): void {
  for (const card of findCardBlock()!.querySelectorAll<HTMLElement>('.qua_first')) {
    card.classList.remove('qua_first')
    const opinion = readCard(card)
    const newsId = card.getAttribute('data-id')!
    page.allNewsObj[newsId] = opinion
    acceptQuotes(opinion.stockId)
    analyst(newsId)
  }
}

function readCard(card: HTMLElement): AnalystOrderState {
  const readData = (name: string) => card.getAttribute(`data-${name}`)!
  const tradeDirection = Number(readData('tradeDirection'))
  const opinion = {
    entryTime: readData('entryTime'),
    entryPrice: Number(readData('entryPrice')),
    profitPrice: Number(readData('profitPrice')),
    stopPrice: Number(readData('stopPrice')),
    precision: parseNumber(readData('precision')),
    tradeDirection,
    tradeStatus: Number(readData('tradeStatus')),
    close: parsePrice(readData(tradeDirection === BUY ? 'askPrice' : 'bidPrice')),
    stockId: readData('stockId'),
  }
  // If the trade of an opinion was never entered, the opinion ends at its entry price, without a profit or loss.
  const endPrice = opinion.entryTime ? parsePrice(readData('endPrice')) : opinion.entryPrice
  return { ...opinion, endPrice: endPrice === null ? null : clampEndPrice(opinion, endPrice) }
}

/** Evaluates an opinion at its current price, and updates its card. */
export function analyst(newsId: string | number): void {
  const opinion = page.allNewsObj[newsId]
  if (!opinion) return
  const card = findCardBlock()?.getElementsByClassName(`news_speed${newsId}`)[0]
  if (!card) {
    // A later render has replaced the card.
    page.allNewsObj[newsId] = undefined
    return
  }
  const endPrice =
    opinion.tradeStatus === IN_TRADE && opinion.close !== null ? reachedStopOrTarget(opinion, opinion.close) : null
  if (endPrice !== null) {
    opinion.tradeStatus = CLOSED
    opinion.endPrice = endPrice
  }
  if (opinion.tradeStatus === CLOSED || opinion.tradeStatus === EXPIRED) page.allNewsObj[newsId] = undefined

  const textOf = createTextLookup()
  const [statusClass, statusTextKey] = statusDisplay(opinion.tradeStatus)
  const status = card.querySelector('.analysis_type')!
  status.className = `analysis_type ${statusClass}`
  status.textContent = textOf(statusTextKey)

  const price =
    opinion.tradeStatus === IN_TRADE ? opinion.close : opinion.tradeStatus === CLOSED ? opinion.endPrice : null
  if (price === null) return

  const { outcome, points } = resultAt(opinion, price)
  status.classList.add(outcome)
  card.querySelector('.news_qua_state')!.className = `news_qua_state ${outcome}`
  const sign = { flat: '', profit: '+', loss: '-' }[outcome]
  card.querySelector('.orders_value')!.textContent = points === null ? '--' : sign + formatPoints(points)
  card.querySelector('.state_name')!.textContent = textOf(outcomeTextKeys[outcome])

  const stage = opinion.tradeStatus === IN_TRADE ? 'open' : opinion.entryTime ? 'closed' : 'neverEntered'
  const { start, length, className } = rangeBarSegment(opinion, price, stage)
  const segment = card.querySelector('.speed_close')!
  const sellClass = opinion.tradeDirection === BUY || className === 'flat' ? '' : ' sell'
  segment.className = `speed_type speed_close ${className}${sellClass}`
  segment.setAttribute('style', `${startSide(page.langId)}:${start}%;width:${length}%;`)
}

/**
 * Positions the entry label on each card. Call after a render, and when the fonts, the font level or the width of the
 * page have changed. Quotes don't move the label.
 */
export function placeEntryLabels(): void {
  for (const row of findCardBlock()?.querySelectorAll('.news_qua_bottom') ?? []) {
    const findInRow = (selector: string) => row.querySelector<HTMLElement>(selector)!
    speedAdmissionClass(
      findInRow('.news_qua_speed'),
      findInRow('.speed_stop .abso'),
      findInRow('.speed_target .abso'),
      findInRow('.speed_admission'),
      row,
      page.langId ?? 0,
    )
  }
}

/**
 * Moves the entry label above the range bar if it would overlap the label at one of the bar's ends. Then also keeps it
 * between the outer edges of these two labels, so that it doesn't reach the result box or the edge of the card.
 */
export function speedAdmissionClass(
  bar: HTMLElement,
  startLabel: HTMLElement,
  endLabel: HTMLElement,
  entryMarker: HTMLElement,
  bottomRow: Element,
  langId: number,
): void {
  const entryLabel = entryMarker.querySelector<HTMLElement>('.abso')!
  entryLabel.style.marginLeft = ''
  bottomRow.classList.remove('top_el')
  const entryFraction = Number.parseFloat(entryMarker.style[startSide(langId)]) / 100
  const barWidth = bar.offsetWidth
  const halfLabelWidth = entryLabel.offsetWidth / 2
  const wouldOverlap =
    barWidth * entryFraction < startLabel.offsetWidth + halfLabelWidth ||
    barWidth * (1 - entryFraction) < endLabel.offsetWidth + halfLabelWidth
  bottomRow.classList.toggle('top_el', wouldOverlap)
  if (!wouldOverlap) return

  const { left, right } = entryLabel.getBoundingClientRect()
  const endRects = [startLabel, endLabel].map((label) => label.getBoundingClientRect())
  const overflowLeft = Math.max(0, Math.min(...endRects.map((rect) => rect.left)) - left)
  const overflowRight = Math.max(0, right - Math.max(...endRects.map((rect) => rect.right)))
  entryLabel.style.marginLeft = `${overflowLeft - overflowRight}px`
}
