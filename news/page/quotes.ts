/**
 * Live prices. The host pushes a line for each tick of every symbol it follows, so a line of another symbol costs one
 * look into a set, and the cells of a shown symbol are found once for each render.
 */
import { textsIn } from './blocks'
import { analyst } from './card'
import { frameBlock } from './dom'
import { knownPrice, numberIn, priceText, rateText } from './numbers'
import { BUY, IN_TRADE } from './opinion'
import { page } from './state'

interface Quote {
  stockId: string
  askPrice?: string
  bidPrice?: string
  close?: string
  change?: string
  changeRate?: string
  /** 5 before the market opens, 6 after it has closed, anything else a regular tick. */
  tickType: number
}

const PRE_MARKET = 5
const AFTER_MARKET = 6

interface CardCells {
  card: Element
  close: Element
  change: Element
  rate: Element
}

interface BoxCells {
  precision: string
  /** The last price when the page was rendered: the colour of the price says where it has gone since. */
  closeAtRender: number | null
  close: Element
  rate: Element
  extended?: { close: Element; rate: Element; label: Element }
}

/** By lower-case symbol id. */
let cells = new Map<string, { cards: CardCells[]; boxes: BoxCells[] }>()

/** Finds the cells that quotes will write. Every render ends with it. */
export function findPriceCells(): void {
  cells = new Map()
  const of = (id: string | null) => {
    const key = (id ?? '').toLowerCase()
    const found = cells.get(key) ?? { cards: [], boxes: [] }
    cells.set(key, found)
    return found
  }
  for (const card of frameBlock('news_qua_box_app')?.querySelectorAll('.news_qua_box') ?? []) {
    const cell = (name: string) => card.querySelector(`.news_qua_top .${name}`)!
    of(card.getAttribute('data-stockId')).cards.push({
      card,
      close: cell('close'),
      change: cell('chang_data'),
      rate: cell('chang_rate'),
    })
  }
  for (const box of frameBlock('stock_box_app')?.querySelectorAll('.stock_box') ?? []) {
    const cell = (name: string) => box.querySelector(name)!
    of(box.getAttribute('data-id')).boxes.push({
      precision: box.getAttribute('data-precision')!,
      closeAtRender: numberIn(box.getAttribute('data-close')),
      close: cell('.symbol_now .close'),
      rate: cell('.symbol_now .rate'),
      extended: cell('.symbol_other') && {
        close: cell('.symbol_other .close'),
        rate: cell('.symbol_other .rate'),
        label: cell('.symbol_other .rate_text'),
      },
    })
  }
}

type Trend = 'rise' | 'fall' | 'none'
const trendOf = (value: number | null): Trend => (!value ? 'none' : value > 0 ? 'rise' : 'fall')

const cardColors = { rise: 'green', fall: 'red' }
const boxColors = { rise: 'risecolor', fall: 'fallcolor' }

function colorCell(cell: Element, trend: Trend, colors: typeof cardColors): void {
  cell.classList.toggle(colors.rise, trend === 'rise')
  cell.classList.toggle(colors.fall, trend === 'fall')
}

const shownTrend = ({ classList }: Element, colors: typeof cardColors): Trend =>
  classList.contains(colors.rise) ? 'rise' : classList.contains(colors.fall) ? 'fall' : 'none'

/** One line of the app's ticks: 21 fields, of which the pages need eight. */
export function initMessageData(line: string): void {
  const fields = line.split(',', 17)
  const stockId = fields[0]!
  if (!page.stockIdAll.includes(stockId)) return
  const shown = cells.get(stockId.toLowerCase())
  if (!shown) return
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
    for (const box of shown.boxes) updateExtendedHours(box, quote)
    return
  }
  if (shown.cards.length > 0) {
    evaluateOpinions(quote)
    const before = shown.cards.map(({ card, close }) => ({
      price: numberIn(card.getAttribute('data-close')),
      trend: shownTrend(close, cardColors),
    }))
    setTimeout(() => {
      for (const [i, card] of shown.cards.entries()) updateCard(card, quote, before[i]!)
    })
  }
  for (const box of shown.boxes) updateBox(box, quote)
}

/** Where a price went from another; `same` when it has not moved or one of the two is missing. */
function move(from: number | null, to: number | null, same: Trend): Trend {
  return from === null || to === null || from === to ? same : trendOf(to - from)
}

function evaluateOpinions(quote: Quote): void {
  for (const newsId of Object.keys(page.allNewsObj)) {
    const order = page.allNewsObj[newsId]
    if (order?.tradeStatus !== IN_TRADE || order.stockId !== quote.stockId) continue
    const price = knownPrice(order.tradeDirection === BUY ? quote.askPrice : quote.bidPrice)
    if (price === null || price === order.close) continue
    order.close = price
    analyst(newsId)
  }
}

function updateCard(cells: CardCells, quote: Quote, before: { price: number | null; trend: Trend }): void {
  const { card, close, change, rate } = cells
  const precision = card.getAttribute('data-precision')
  const price = numberIn(quote.close)
  if (price !== null) card.setAttribute('data-close', String(price))
  close.textContent = priceText(quote.close, precision)
  colorCell(close, move(before.price, price, before.trend), cardColors)

  const dayChange = numberIn(quote.change)
  rate.textContent = rateText(quote.changeRate, quote.change)
  change.textContent = (Number(dayChange) > 0 ? '+' : '') + priceText(quote.change, precision)
  for (const cell of [rate, change]) colorCell(cell, trendOf(dayChange), cardColors)
}

function updateBox({ close, rate, precision, closeAtRender }: BoxCells, quote: Quote): void {
  colorCell(close, move(closeAtRender, numberIn(quote.close), shownTrend(close, boxColors)), boxColors)
  close.textContent = priceText(quote.close, precision)
  colorCell(rate, trendOf(numberIn(quote.change)), boxColors)
  rate.textContent = rateText(quote.changeRate, quote.change)
}

function updateExtendedHours({ extended, precision }: BoxCells, quote: Quote): void {
  if (!extended) return
  const text = textsIn()
  extended.close.textContent = priceText(quote.close, precision)
  extended.rate.textContent = rateText(quote.changeRate, quote.change)
  extended.label.textContent = text(
    quote.tickType === PRE_MARKET ? 'market_front_post_short' : 'market_after_post_short',
  )
}

/** "MARKET_4,id": a market starts its day anew, with no change yet. No other status is of interest. */
export function quaOpenClose(message: string): void {
  const [status, stockId = ''] = message.split(',')
  if (status !== 'MARKET_4') return
  const shown = cells.get(stockId.toLowerCase())
  for (const { card, close, change, rate } of shown?.cards ?? []) {
    change.textContent = priceText(0, card.getAttribute('data-precision'))
    rate.textContent = '0.00%'
    for (const cell of [close, change, rate]) colorCell(cell, 'none', cardColors)
  }
  for (const { close, rate } of shown?.boxes ?? []) {
    rate.textContent = '0.00%'
    for (const cell of [close, rate]) colorCell(cell, 'none', boxColors)
  }
}
