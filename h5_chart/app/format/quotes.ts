/** Formats the prices of a symbol with its number of decimals, and their changes with a sign. */
import type { Stock } from '../records'
import { formatFixed, isNumeric } from './numbers'

const withSign = (value: Stock['change'], text: string | null) =>
  isNumeric(value) ? `${Number(value) > 0 ? '+' : ''}${text}` : '--'

export const priceText = ({ digits, precision }: Stock, price: Stock['close']): string =>
  formatFixed(price, digits ?? precision) ?? '--'

export const quoteTexts = (stock: Stock) => ({
  lastPrice: stock.close ? priceText(stock, stock.close) : '--',
  change: withSign(stock.change, priceText(stock, stock.change)),
  changeRate: withSign(stock.changeRate, `${formatFixed(Number(stock.changeRate) * 100, 2)}%`),
})

/** Returns the CSS class that colours a rise or a fall. */
export function trendClassOf(difference: number): string | undefined {
  if (difference > 0) return 'rise-color'
  return difference < 0 ? 'fall-color' : undefined
}
