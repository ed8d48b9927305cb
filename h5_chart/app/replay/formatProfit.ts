/** How the screens of a replay write what was won or lost. A figure that the service left out is unknown, not zero. */
import { formatFixed, isNumeric } from '../format/numbers'

export const unknown = '--'

/** With a sign also when it is a gain. */
export const moneyText = (amount?: number | null, currency?: string | null): string =>
  currency && isNumeric(amount) ? `${amount > 0 ? '+' : ''}${formatFixed(amount, 2)} ${currency}` : unknown

export const moneyColour = (amount?: number | null): string | undefined => {
  const size = amount ?? 0
  return size > 0 ? 'rise-color' : size < 0 ? 'fall-color' : undefined
}

/** Of a part of one. */
export const percentText = (part?: number | null): string =>
  isNumeric(part) ? `${formatFixed(part * 100, 2)}%` : unknown
