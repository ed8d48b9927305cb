/**
 * Formats profits and rates for the screens of a replay. A number that the service left out is shown
 * as unknown, not as zero.
 */
import { formatFixed, isNumeric } from '../format/numbers'
import { trendClassOf } from '../format/quotes'

export const unknownText = '--'

/** Formats an amount of money. Positive amounts get a plus sign. */
export const moneyText = (amount?: number | null, currency?: string | null): string =>
  currency && isNumeric(amount) ? `${amount > 0 ? '+' : ''}${formatFixed(amount, 2)} ${currency}` : unknownText

/** Returns the CSS class that colours a profit or a loss. */
export const moneyClass = (amount?: number | null): string | undefined => trendClassOf(amount ?? 0)

export const percentText = (fraction?: number | null): string =>
  isNumeric(fraction) ? `${formatFixed(fraction * 100, 2)}%` : unknownText
