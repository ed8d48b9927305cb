/** Sanitizes and rounds the prices that the user types for the anchor points of a drawing. */

import { roundDecimalText } from '../format/numbers'

const maxPrice = 999_999_999

/**
 * Keeps only digits, decimal points, and a minus at the start. Also removes a leading zero, and the last decimal
 * point if there are several.
 */
export const sanitizePriceText = (text: string): string =>
  text
    .replace(/(?!^)-/g, '')
    .replace(/[^\d.-]/g, '')
    .replace(/^0(?=\d)/, '')
    .replace(/(\..*)\./, '$1')

/**
 * Limits a price, and rounds it by its decimal digits: 1.005 with two decimals becomes "1.01". Returns undefined for a
 * text that isn't a number.
 */
export function roundPriceText(text: string, decimals: number): string | undefined {
  if (text.trim() === '' || Number.isNaN(Number(text))) return undefined
  const price = Number(text)
  if (Math.abs(price) >= maxPrice) return roundDecimalText(Math.sign(price) * maxPrice, decimals)
  return roundDecimalText(text, decimals)
}
