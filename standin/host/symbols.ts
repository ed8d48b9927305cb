/** The list of symbols with their live prices. */
import type { stockOf } from '../services/quotes'
import { changeSetting, createOption, findElement, settings } from './choices'
import { openChart } from './phone'
import { callControl } from './services'

type Stock = ReturnType<typeof stockOf>

/**
 * Keeps each row between refreshes, so that `updateRow` changes it in place and the list isn't
 * built again.
 */
const rowsById = new Map<string, HTMLElement>()
const isOpen = ({ tradeStatus }: Stock) => tradeStatus === 1

function getOrCreateRow({ symbolId, symbolCode, name }: Stock): HTMLElement {
  const existingRow = rowsById.get(symbolId)
  if (existingRow) return existingRow
  const template = findElement<HTMLTemplateElement>('#symbols template')
  // The template's content is cloned, because appending the content itself would empty the
  // template for the next row.
  const row = createOption('symbol', symbolId, template.content.cloneNode(true), openChart)
  row.querySelector('strong')!.textContent = symbolCode
  row.querySelector('small')!.textContent = name
  rowsById.set(symbolId, row)
  findElement('#symbols').append(row)
  return row
}

function updateRow(stock: Stock) {
  const row = getOrCreateRow(stock)
  row.classList.toggle('open', isOpen(stock))
  row.title = isOpen(stock) ? 'Open' : 'Closed'
  const { close, changeRate, digits } = stock
  // Without a price or a change, the row keeps the texts it had before. Its open state is already
  // updated.
  if (close === undefined || changeRate === undefined) return
  const [price, change] = row.querySelectorAll('b')
  price.textContent = close.toFixed(digits)
  // The rate is a fraction, and a negative number brings its own sign: 0.0123 gives "+1.23%",
  // -0.004 gives "-0.40%". Zero counts as a rise.
  change.textContent = `${changeRate < 0 ? '' : '+'}${(changeRate * 100).toFixed(2)}%`
  change.className = changeRate < 0 ? 'falls' : 'rises'
}

export async function refreshSymbols() {
  const stocks = await callControl<Stock[]>('stocks')
  stocks.forEach(updateRow)
  // A refresh must not replace a symbol that is already chosen.
  if (settings.symbol) return
  // On a weekend, prefer the first symbol whose market is open: it has live prices.
  changeSetting('symbol', (stocks.find(isOpen) ?? stocks[0]).symbolId)
}
