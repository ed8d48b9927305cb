/** How the order screens write sides and results. */
import { formatFixed } from '../format/numbers'
import { t } from '../locales/translator'
import { isBuySide, OrderType, orderTypeLabels, orderTypeOptions } from '../tables/orders'

/** The same in every language. */
export const sideOf = ({ orderType }: { readonly orderType: number }) => ({
  label: orderTypeLabels[orderType],
  colour: isBuySide(orderType) ? 'rise-color' : 'fall-color',
})

/** As the user's language calls them, beside each other. */
export const sides = [
  { type: OrderType.buy, label: 'vn.forex_signal_buy', colour: 'rise-color' },
  { type: OrderType.sell, label: 'vn.forex_signal_sell', colour: 'fall-color' },
]

export const sideName = (orderType: number): string =>
  orderTypeLabels[isBuySide(orderType) ? OrderType.buy : OrderType.sell]

/** At market, with a limit or with a stop. */
export const kindOf = (orderType: number): string =>
  t(orderTypeOptions(3).find(({ value }) => value === orderType)?.label ?? '')

export const resultOf = ({ profit }: { readonly profit: number }) => ({
  text: `${profit > 0 ? '+' : ''}${formatFixed(profit, 2)}`,
  colour: profit > 0 ? 'rise-color' : 'fall-color',
})
