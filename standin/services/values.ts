/** Converts values of the mock market (points and ms) to values of the services (prices, rates and seconds). */
import type { MarketSymbol } from '../market/symbols'

export const toPrice = (symbol: MarketSymbol, points: number) =>
  Number((points / 10 ** symbol.digits).toFixed(symbol.digits))
export const toRate = (change: number, previousPrice: number) => Number((change / previousPrice).toFixed(6))
export const toSeconds = (time: number) => Math.floor(time / 1000)

/** Returns the prices at which a user can buy and sell, in points. */
export const tradePrices = ({ spread }: MarketSymbol, lastPrice: number) => {
  const sell = lastPrice - Math.floor(spread / 2)
  return { buy: sell + spread, sell }
}
