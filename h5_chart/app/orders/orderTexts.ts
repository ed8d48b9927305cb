/** How the order screens write sides and results. */
import { formatFixed } from '../format/numbers'
import { orderTypeLabels } from '../tables/orders'
import { isSell } from '../trading/valuation'

/** The same in every language. */
export const sideOf = ({ orderType }: { readonly orderType: number }) => ({
  label: orderTypeLabels[orderType],
  colour: isSell(orderType) ? 'fall-color' : 'rise-color',
})

export const resultOf = ({ profit }: { readonly profit: number }) => ({
  text: `${profit > 0 ? '+' : ''}${formatFixed(profit, 2)}`,
  colour: profit > 0 ? 'rise-color' : 'fall-color',
})
