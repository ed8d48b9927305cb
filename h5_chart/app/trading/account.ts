/**
 * Calculates the used margin, the profit and the net worth of the simulated account from its open orders. Used by the
 * replay store, and for each new bar to check whether orders must be closed by force.
 */
import { DecimalAdd, DecimalSub, exactDecimal } from '../../webchart/engine'
import type { ReplayOrder } from './records'
import { isSell } from './valuation'

type Position = Pick<ReplayOrder, 'symbolId' | 'orderType' | 'margin' | 'totalProfit'>

const zero = exactDecimal(0)

/**
 * Returns the margin that open orders use. Buys and sells of a symbol hedge each other, so only the
 * larger side needs margin.
 */
function usedMarginOf(positions: readonly Position[]): number {
  const marginsBySymbol = new Map<Position['symbolId'], { buy: typeof zero; sell: typeof zero }>()
  for (const { symbolId, orderType, margin } of positions) {
    const margins = marginsBySymbol.get(symbolId) ?? { buy: zero, sell: zero }
    marginsBySymbol.set(symbolId, margins)
    if (isSell(orderType)) margins.sell = margins.sell.plus(margin)
    else margins.buy = margins.buy.plus(margin)
  }

  let usedMargin = zero
  for (const { buy, sell } of marginsBySymbol.values()) usedMargin = usedMargin.plus(buy.gt(sell) ? buy : sell)
  return usedMargin.toNumber()
}

/** Returns the account's values with these open orders. The field `position` is their total profit. */
export function accountTotals(positions: readonly Position[], balance: number) {
  const usedMargin = usedMarginOf(positions)
  const openProfit = positions
    .reduce((sum, { totalProfit }) => sum.plus(exactDecimal(totalProfit).toDecimalPlaces(2)), zero)
    .toNumber()
  const netWorth = DecimalAdd(balance, openProfit)
  return { usedMargin, position: openProfit, netWorth, remainMargin: DecimalSub(netWorth, usedMargin) }
}
