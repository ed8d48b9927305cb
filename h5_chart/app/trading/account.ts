/** The figures of the simulated account, from its orders. The replay store keeps them, the sweep of a bar watches them. */
import { DecimalAdd, DecimalSub, exactDecimal } from '../../webchart/engine'
import type { ReplayOrder } from './records'

type Position = Pick<ReplayOrder, 'symbolId' | 'orderType' | 'margin' | 'totalProfit'>

const zero = exactDecimal(0)

/** Buys and sells of a symbol secure each other: only the larger side takes margin. */
export function usedMarginOf(held: readonly Position[]): number {
  const sides = new Map<string, { symbolId: Position['symbolId']; margin: typeof zero }>()
  for (const { symbolId, orderType, margin } of held) {
    const side = `${symbolId} ${orderType}`
    sides.set(side, { symbolId, margin: (sides.get(side)?.margin ?? zero).plus(margin) })
  }
  const symbols = new Map<Position['symbolId'], typeof zero>()
  for (const { symbolId, margin } of sides.values()) {
    const largest = symbols.get(symbolId)
    if (!largest || margin.gt(largest)) symbols.set(symbolId, margin)
  }
  return [...symbols.values()].reduce((sum, margin) => sum.plus(margin), zero).toNumber()
}

/** What the account is worth with these orders held. */
export function accountFigures(held: readonly Position[], balance: number, usedMargin = usedMarginOf(held)) {
  const position = held
    .reduce((sum, { totalProfit }) => sum.plus(exactDecimal(totalProfit).toDecimalPlaces(2)), zero)
    .toNumber()
  const netWorth = DecimalAdd(balance, position)
  return { usedMargin, position, netWorth, remainMargin: DecimalSub(netWorth, usedMargin) }
}
