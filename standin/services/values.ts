/** Prices, rates and times as they travel: the market counts in points and milliseconds. */
import type { MarketSymbol } from '../market/symbols'

export const price = (symbol: MarketSymbol, points: number) =>
  Number((points / 10 ** symbol.digits).toFixed(symbol.digits))
export const rate = (change: number, before: number) => Number((change / before).toFixed(6))
export const seconds = (time: number) => Math.floor(time / 1000)

/** What a buyer pays and a seller gets for a last price, in points. */
export const bothPrices = ({ spread }: MarketSymbol, last: number) => {
  const sell = last - Math.floor(spread / 2)
  return { buy: sell + spread, sell }
}
