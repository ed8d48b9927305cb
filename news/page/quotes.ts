/**
 * Shows live prices.
 * The host sends the ticks of all symbols that it follows, so this has to be fast: ticks of other symbols are ignored
 * at once, and the elements that show prices are looked up only once per render.
 */
import { createTextLookup } from './blocks'
import { analyst } from './card'
import { findBlock } from './dom'
import { parseNumber, parsePrice, priceText, rateText } from './numbers'
import { BUY, IN_TRADE } from './opinion'
import { page } from './state'

interface Quote {
  stockId: string
  askPrice?: string
  bidPrice?: string
  close?: string
  change?: string
  changeRate?: string
  /** 5 before the market opens, 6 after it has closed, any other value during trading hours. */
  tickType: number
}

const PRE_MARKET = 5
const AFTER_MARKET = 6

interface CardElements {
  card: Element
  closeElement: Element
  changeElement: Element
  rateElement: Element
}

interface BoxElements {
  precision: string
  /** The last price when the page was rendered. The colour of the current price shows the change since then. */
  closeAtRender: number | null
  closeElement: Element
  rateElement: Element
  extended?: { closeElement: Element; rateElement: Element; labelElement: Element }
}

/** Maps symbol ids in lower case to the elements that show the symbol's prices. */
let elementsBySymbol = new Map<string, { cards: CardElements[]; boxes: BoxElements[] }>()

/** Finds the elements that show prices, so that quotes can update them. Call at the end of each render. */
export function findPriceElements(): void {
  elementsBySymbol = new Map()
  const getOrCreateElements = (id: string | null) => {
    const key = (id ?? '').toLowerCase()
    const elements = elementsBySymbol.get(key) ?? { cards: [], boxes: [] }
    elementsBySymbol.set(key, elements)
    return elements
  }
  for (const card of findBlock('news_qua_box_app')?.querySelectorAll('.news_qua_box') ?? []) {
    const findInTopRow = (name: string) => card.querySelector(`.news_qua_top .${name}`)!
    getOrCreateElements(card.getAttribute('data-stockId')).cards.push({
      card,
      closeElement: findInTopRow('close'),
      changeElement: findInTopRow('chang_data'),
      rateElement: findInTopRow('chang_rate'),
    })
  }
  for (const box of findBlock('stock_box_app')?.querySelectorAll('.stock_box') ?? []) {
    const findInBox = (selector: string) => box.querySelector(selector)!
    getOrCreateElements(box.getAttribute('data-id')).boxes.push({
      precision: box.getAttribute('data-precision')!,
      closeAtRender: parseNumber(box.getAttribute('data-close')),
      closeElement: findInBox('.symbol_now .close'),
      rateElement: findInBox('.symbol_now .rate'),
      extended: findInBox('.symbol_other') && {
        closeElement: findInBox('.symbol_other .close'),
        rateElement: findInBox('.symbol_other .rate'),
        labelElement: findInBox('.symbol_other .rate_text'),
      },
    })
  }
}

type Trend = 'rise' | 'fall' | 'none'
const trendOf = (value: number | null): Trend => (!value ? 'none' : value > 0 ? 'rise' : 'fall')

const cardTrendClasses = { rise: 'green', fall: 'red' }
const boxTrendClasses = { rise: 'risecolor', fall: 'fallcolor' }

function setTrendClass(element: Element, trend: Trend, classes: typeof cardTrendClasses): void {
  element.classList.toggle(classes.rise, trend === 'rise')
  element.classList.toggle(classes.fall, trend === 'fall')
}

const currentTrend = ({ classList }: Element, classes: typeof cardTrendClasses): Trend =>
  classList.contains(classes.rise) ? 'rise' : classList.contains(classes.fall) ? 'fall' : 'none'

/**
 * Updates the prices of a symbol. `line` is a tick from the host: 21 fields, separated by commas. The page
 * needs only the first 17.
 */
export function initMessageData(line: string): void {
  const fields = line.split(',', 17)
  const stockId = fields[0]!
  if (!page.stockIdAll.includes(stockId)) return
  const elements = elementsBySymbol.get(stockId.toLowerCase())
  if (!elements) return
  const quote: Quote = {
    stockId,
    askPrice: fields[2],
    bidPrice: fields[3],
    close: fields[5],
    change: fields[10],
    changeRate: fields[11],
    tickType: Number(fields[16]),
  }
  if (quote.tickType === PRE_MARKET || quote.tickType === AFTER_MARKET) {
    for (const box of elements.boxes) updateExtendedHours(box, quote)
    return
  }
  if (elements.cards.length > 0) {
    evaluateOpinions(quote)
    const previous = elements.cards.map(({ card, closeElement }) => ({
      price: parseNumber(card.getAttribute('data-close')),
      trend: currentTrend(closeElement, cardTrendClasses),
    }))
    setTimeout(() => {
      for (const [i, card] of elements.cards.entries()) updateCard(card, quote, previous[i]!)
    })
  }
  for (const box of elements.boxes) updateStockBox(box, quote)
}

/** Returns the trend from one price to another, or `fallback` if the prices are equal or one is missing. */
function trendBetween(from: number | null, to: number | null, fallback: Trend): Trend {
  return from === null || to === null || from === to ? fallback : trendOf(to - from)
}

function evaluateOpinions(quote: Quote): void {
  for (const newsId of Object.keys(page.allNewsObj)) {
    const opinion = page.allNewsObj[newsId]
    if (opinion?.tradeStatus !== IN_TRADE || opinion.stockId !== quote.stockId) continue
    const price = parsePrice(opinion.tradeDirection === BUY ? quote.askPrice : quote.bidPrice)
    if (price === null || price === opinion.close) continue
    opinion.close = price
    analyst(newsId)
  }
}

function updateCard(elements: CardElements, quote: Quote, previous: { price: number | null; trend: Trend }): void {
  const { card, closeElement, changeElement, rateElement } = elements
  const precision = card.getAttribute('data-precision')
  const price = parseNumber(quote.close)
  if (price !== null) card.setAttribute('data-close', String(price))
  closeElement.textContent = priceText(quote.close, precision)
  setTrendClass(closeElement, trendBetween(previous.price, price, previous.trend), cardTrendClasses)

  const dayChange = parseNumber(quote.change)
  rateElement.textContent = rateText(quote.changeRate, quote.change)
  changeElement.textContent = (Number(dayChange) > 0 ? '+' : '') + priceText(quote.change, precision)
  for (const element of [rateElement, changeElement]) setTrendClass(element, trendOf(dayChange), cardTrendClasses)
}

function updateStockBox({ closeElement, rateElement, precision, closeAtRender }: BoxElements, quote: Quote): void {
  setTrendClass(
    closeElement,
    trendBetween(closeAtRender, parseNumber(quote.close), currentTrend(closeElement, boxTrendClasses)),
    boxTrendClasses,
  )
  closeElement.textContent = priceText(quote.close, precision)
  setTrendClass(rateElement, trendOf(parseNumber(quote.change)), boxTrendClasses)
  rateElement.textContent = rateText(quote.changeRate, quote.change)
}

function updateExtendedHours({ extended, precision }: BoxElements, quote: Quote): void {
  if (!extended) return
  const textOf = createTextLookup()
  extended.closeElement.textContent = priceText(quote.close, precision)
  extended.rateElement.textContent = rateText(quote.changeRate, quote.change)
  extended.labelElement.textContent = textOf(
    quote.tickType === PRE_MARKET ? 'market_front_post_short' : 'market_after_post_short',
  )
}

/**
 * Handles the message "MARKET_4,id": the market of a symbol begins a new day, so the price has no change yet. Ignores
 * other messages.
 */
export function quaOpenClose(message: string): void {
  const [status, stockId = ''] = message.split(',')
  if (status !== 'MARKET_4') return
  const elements = elementsBySymbol.get(stockId.toLowerCase())
  for (const { card, closeElement, changeElement, rateElement } of elements?.cards ?? []) {
    changeElement.textContent = priceText(0, card.getAttribute('data-precision'))
    rateElement.textContent = '0.00%'
    for (const element of [closeElement, changeElement, rateElement]) setTrendClass(element, 'none', cardTrendClasses)
  }
  for (const { closeElement, rateElement } of elements?.boxes ?? []) {
    rateElement.textContent = '0.00%'
    for (const element of [closeElement, rateElement]) setTrendClass(element, 'none', boxTrendClasses)
  }
}
