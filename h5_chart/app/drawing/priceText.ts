/** Prices as the user types them into a drawing's anchor points. */

import { roundDecimalText } from '../format/numbers'

const limit = 999_999_999

/** Only digits, one point and a minus in front are left of what was typed. */
export const cleanPriceText = (text: string): string =>
  text
    .replace(/(?!^)-/g, '')
    .replace(/[^\d.-]/g, '')
    .replace(/^0(?=\d)/, '')
    .replace(/(\..*)\./g, '$1')

/** Rounded on the written digits, so that 1.005 is "1.01" with two decimals; nothing for a text that holds no number. */
export function roundPriceText(text: string, decimals: number): string | undefined {
  if (text.trim() === '' || Number.isNaN(Number(text))) return undefined
  const value = Math.max(Math.min(Number(text), limit), -limit)
  return roundDecimalText(Math.abs(value) === limit ? value : text, decimals)
}
