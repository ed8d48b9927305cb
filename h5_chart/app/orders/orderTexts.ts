/** Texts and colours for the types, sides and profits of orders. Used by the order screens. */
import { formatFixed } from '../format/numbers'
import { t } from '../locales/translator'
import { isBuySide, OrderType, orderTypeLabels, orderTypeOptions } from '../tables/orders'

/** Returns the untranslated label of an order's type, and the CSS class with the colour for buy or sell. */
export const orderTypeDisplay = ({ orderType }: { readonly orderType: number }) => ({
  label: orderTypeLabels[orderType],
  colour: isBuySide(orderType) ? 'rise-color' : 'fall-color',
})

/** The two sides of an order. `label` is the key of the translated name. */
export const sides = [
  { type: OrderType.buy, label: 'vn.forex_signal_buy', colour: 'rise-color' },
  { type: OrderType.sell, label: 'vn.forex_signal_sell', colour: 'fall-color' },
]

/** Returns "Buy" or "Sell". These names aren't translated. */
export const sideName = (orderType: number): string =>
  orderTypeLabels[isBuySide(orderType) ? OrderType.buy : OrderType.sell]

/** Returns the name of an order type in the user's language: market, limit or stop order. */
export const orderTypeName = (orderType: number): string =>
  t(orderTypeOptions(3).find(({ value }) => value === orderType)?.label ?? '')

export const profitDisplay = ({ profit }: { readonly profit: number }) => ({
  text: `${profit > 0 ? '+' : ''}${formatFixed(profit, 2)}`,
  colour: profit > 0 ? 'rise-color' : 'fall-color',
})
