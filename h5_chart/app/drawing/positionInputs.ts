/**
 * Applies what the user types into the style panel of a long or short position. The target and the stop stay on their
 * sides of the entry price, and the points of the drawing move to the new prices.
 */
import type { DrawObj } from '../../webchart/engine'
import { formatFixed } from '../format/numbers'
import { dropThousandsPoint } from '../format/parseNumberInput'
import { DrawToolType as D } from '../tables/drawTools'

export type PositionField =
  'acountSize' | 'risk' | 'entryPrice' | 'profitTicks' | 'profitPrice' | 'stopTicks' | 'stopPrice'

export const sanitizeAmount = (text: string): string => text.replace(/[^\d.]/g, '')

const percentRiskMode = 1
/**
 * Switches between a risk in percent of the account and a risk as an amount of money. Converts the number, so that
 * the risk stays the same.
 */
export function switchRiskMode(position: DrawObj, mode: number, decimals: number): void {
  if (mode === position.riskMode) return
  const accountSize = Number(position.acountSize)
  const risk =
    mode === percentRiskMode ? (Number(position.risk) * 100) / accountSize : (Number(position.risk) / 100) * accountSize
  Object.assign(position, { riskMode: mode, risk: Number.isInteger(risk) ? risk : formatFixed(risk, decimals) })
}

/**
 * Returns the number with which `dropThousandsPoint` decides whether "1.234" means 1.234 or 1234:
 * - for a price: the previous price
 * - for a risk that may have three decimals: 0, which means 1.234
 * - for all other fields: Infinity, which means 1234
 *
 * A risk may have three decimals if it is a percentage, or if `switchRiskMode` has written it with
 * the decimals of the prices.
 */
function thousandsPointReference(position: DrawObj, field: PositionField, decimals: number): number {
  if (field.endsWith('Price')) return Number(position[field])
  const mayHaveThreeDecimals = field === 'risk' && (position.riskMode === percentRiskMode || decimals === 3)
  return mayHaveThreeDecimals ? 0 : Number.POSITIVE_INFINITY
}

/** Applies a typed value to a field of the position. Does nothing if the text isn't a number. */
export function applyTypedValue(position: DrawObj, field: PositionField, typedText: string, decimals: number): void {
  if (typedText === '' || Number.isNaN(Number(typedText))) return
  const value = Number(dropThousandsPoint(typedText, thousandsPointReference(position, field, decimals)))
  const priceStep = 10 ** -decimals
  // The target of a long position is above the entry price, and its stop is below. For a short position,
  // it is the other way round.
  const direction = position.type === D.LONG_POSITION ? 1 : -1
  const [profitIndex, stopIndex] = direction > 0 ? [2, 3] : [3, 2]
  const entryPrice = Number(position.entryPrice)
  const formatPrice = (price: number) => formatFixed(price, decimals) ?? ''
  const ticksBetween = (priceA: number, priceB: number) => Math.round(Math.abs(priceA - priceB) / priceStep)
  const setPointPrices = (price: string, ...pointIndexes: number[]) => {
    for (const i of pointIndexes) if (position.points[i]) position.points[i].yPrice = Number(price)
  }

  if (field === 'risk') position.risk = formatFixed(Math.max(value, 0), 2)
  else if (field === 'acountSize') position.acountSize = Math.max(value, 1)
  else if (field === 'profitTicks' || field === 'stopTicks') {
    const ticks = Math.max(value, 0)
    const isProfit = field === 'profitTicks'
    const newPrice = formatPrice(entryPrice + (isProfit ? direction : -direction) * ticks * priceStep)
    Object.assign(position, { [field]: ticks, [isProfit ? 'profitPrice' : 'stopPrice']: newPrice })
    setPointPrices(newPrice, isProfit ? profitIndex : stopIndex)
  } else if (field === 'profitPrice') {
    const newPrice = formatPrice((value - entryPrice) * direction > 0 ? value : entryPrice + direction * priceStep)
    Object.assign(position, { profitPrice: newPrice, profitTicks: ticksBetween(Number(newPrice), entryPrice) })
    setPointPrices(newPrice, profitIndex)
  } else if (field === 'stopPrice') {
    const newPrice = formatPrice((entryPrice - value) * direction > 0 ? value : entryPrice - direction * priceStep)
    Object.assign(position, { stopPrice: newPrice, stopTicks: ticksBetween(Number(newPrice), entryPrice) })
    setPointPrices(newPrice, stopIndex)
  } else {
    const [target, stop] = [Number(position.profitPrice), Number(position.stopPrice)]
    const isBetween = (target - value) * direction > 0 && (value - stop) * direction > 0
    const newPrice = formatPrice(isBetween ? value : stop + direction * priceStep)
    const ticks = {
      profitTicks: ticksBetween(target, Number(newPrice)),
      stopTicks: ticksBetween(stop, Number(newPrice)),
    }
    Object.assign(position, { entryPrice: newPrice, ...ticks })
    setPointPrices(newPrice, 0, 1)
  }
}
