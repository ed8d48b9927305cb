/** How the screens of a replay write what was won or lost. */
import { formatFixed } from '../format/numbers'

/** With a sign also when it is a gain. */
export const moneyText = (amount: number, currency?: string | null): string =>
  currency ? `${amount > 0 ? '+' : ''}${formatFixed(amount, 2)} ${currency}` : '--'

export const moneyColour = (amount = 0): string | undefined =>
  amount > 0 ? 'rise-color' : amount < 0 ? 'fall-color' : undefined
