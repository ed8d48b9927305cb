/** A symbol's prices as the screens show them: with its own decimals, and changes with their sign. */
import type { Stock } from '../records'
import { formatFixed, isNumeric } from './numbers'

const signed = (value: Stock['change'], text: string | null) =>
  isNumeric(value) ? `${Number(value) > 0 ? '+' : ''}${text}` : '--'

export const priceText = ({ digits, precision }: Stock, price: Stock['close']): string =>
  formatFixed(price, digits ?? precision) ?? '--'

export const quoteTexts = (stock: Stock) => ({
  lastPrice: stock.close ? priceText(stock, stock.close) : '--',
  change: signed(stock.change, priceText(stock, stock.change)),
  changeRate: signed(stock.changeRate, `${formatFixed(Number(stock.changeRate) * 100, 2)}%`),
})
