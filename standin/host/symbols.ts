/** The list of symbols with their live prices. */
import type { stockOf } from '../services/quotes'
import { choose, chosen, find, option } from './choices'
import { openChart } from './phone'
import { control } from './services'

type Stock = ReturnType<typeof stockOf>

const rows = new Map<string, HTMLElement>()
const isOpen = ({ tradeStatus }: Stock) => tradeStatus === 1

function rowOf({ symbolId, symbolCode, name }: Stock): HTMLElement {
  const known = rows.get(symbolId)
  if (known) return known
  const template = find<HTMLTemplateElement>('#symbols template')
  const row = option('symbol', symbolId, template.content.cloneNode(true), openChart)
  row.querySelector('strong')!.textContent = symbolCode
  row.querySelector('small')!.textContent = name
  rows.set(symbolId, row)
  find('#symbols').append(row)
  return row
}

function show(stock: Stock) {
  const row = rowOf(stock)
  row.classList.toggle('open', isOpen(stock))
  row.title = isOpen(stock) ? 'Open' : 'Closed'
  const { close, changeRate, digits } = stock
  if (close === undefined || changeRate === undefined) return
  const [price, change] = row.querySelectorAll('b')
  price.textContent = close.toFixed(digits)
  change.textContent = `${changeRate < 0 ? '' : '+'}${(changeRate * 100).toFixed(2)}%`
  change.className = changeRate < 0 ? 'falls' : 'rises'
}

export async function refreshSymbols() {
  const stocks = await control<Stock[]>('stocks')
  stocks.forEach(show)
  if (chosen.symbol) return
  // On a weekend the first open market has more to show than the first symbol.
  choose('symbol', (stocks.find(isOpen) ?? stocks[0]).symbolId)
}
