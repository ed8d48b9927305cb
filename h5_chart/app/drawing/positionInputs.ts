/**
 * Applies what the user types into the style panel of a long or short position. The target and the stop stay on their
 * sides of the entry price, and the points of the drawing move to the new prices.
 */
import type { DrawObj } from '../../webchart/engine'
import { formatFixed } from '../format/numbers'
import { dropThousandsPoint, joinThousands } from '../format/parseNumberInput'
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
  const previousRisk = Number(position.risk)
  const risk = mode === percentRiskMode ? (previousRisk * 100) / accountSize : (previousRisk / 100) * accountSize
  position.riskMode = mode
  position.risk = Number.isInteger(risk) ? risk : formatFixed(risk, decimals)
}

/** Parses a typed number. Decides whether "1.234" means 1.234 or 1234. */
function parseTypedNumber(position: DrawObj, field: PositionField, typedText: string, decimals: number): number {
  if (field.endsWith('Price')) return Number(dropThousandsPoint(typedText, Number(position[field])))
  // A risk in percent may have three decimals. An amount may have as many as the prices (see `switchRiskMode`).
  const mayHaveThreeDecimals = field === 'risk' && (position.riskMode === percentRiskMode || decimals === 3)
  return Number(mayHaveThreeDecimals ? typedText : joinThousands(typedText))
}

/** The target or the stop of a position. */
interface ExitLevel {
  readonly priceField: 'profitPrice' | 'stopPrice'
  readonly ticksField: 'profitTicks' | 'stopTicks'
  /** 1 if the exit price is above the entry price, -1 if it is below. */
  readonly direction: 1 | -1
}

const isLong = (position: DrawObj) => position.type === D.LONG_POSITION
const targetOf = (position: DrawObj): ExitLevel => ({
  priceField: 'profitPrice',
  ticksField: 'profitTicks',
  direction: isLong(position) ? 1 : -1,
})
const stopOf = (position: DrawObj): ExitLevel => ({
  priceField: 'stopPrice',
  ticksField: 'stopTicks',
  direction: isLong(position) ? -1 : 1,
})

const priceStepOf = (decimals: number) => 10 ** -decimals
const ticksBetween = (priceA: number, priceB: number, decimals: number) =>
  Math.round(Math.abs(priceA - priceB) / priceStepOf(decimals))

function movePoint(position: DrawObj, index: number, price: string): void {
  const point = position.points[index]
  if (point) point.yPrice = Number(price)
}

/** Writes the price of the target or the stop, and moves its point on the chart. */
function setExitPrice(position: DrawObj, exit: ExitLevel, price: string): void {
  position[exit.priceField] = price
  // Points 0 and 1 are at the entry price, point 2 is above it, and point 3 below.
  movePoint(position, exit.direction === 1 ? 2 : 3, price)
}

function applyExitTicks(position: DrawObj, exit: ExitLevel, typedTicks: number, decimals: number): void {
  const ticks = Math.max(typedTicks, 0)
  const price = Number(position.entryPrice) + exit.direction * ticks * priceStepOf(decimals)
  position[exit.ticksField] = ticks
  setExitPrice(position, exit, formatFixed(price, decimals) ?? '')
}

/** Applies a typed target or stop. A price on the wrong side of the entry price is moved one step to the right side. */
function applyExitPrice(position: DrawObj, exit: ExitLevel, typedPrice: number, decimals: number): void {
  const entryPrice = Number(position.entryPrice)
  const isOnItsSide = exit.direction === 1 ? typedPrice > entryPrice : typedPrice < entryPrice
  const nearestPrice = entryPrice + exit.direction * priceStepOf(decimals)
  const price = formatFixed(isOnItsSide ? typedPrice : nearestPrice, decimals) ?? ''
  setExitPrice(position, exit, price)
  position[exit.ticksField] = ticksBetween(Number(price), entryPrice, decimals)
}

/** Applies a typed entry price. A price that isn't between the target and the stop is moved next to the stop. */
function applyEntryPrice(position: DrawObj, typedPrice: number, decimals: number): void {
  const target = Number(position.profitPrice)
  const stop = Number(position.stopPrice)
  const [lowerPrice, upperPrice] = isLong(position) ? [stop, target] : [target, stop]
  const isBetween = lowerPrice < typedPrice && typedPrice < upperPrice
  const priceNextToStop = stop + targetOf(position).direction * priceStepOf(decimals)
  const price = formatFixed(isBetween ? typedPrice : priceNextToStop, decimals) ?? ''
  position.entryPrice = price
  position.profitTicks = ticksBetween(target, Number(price), decimals)
  position.stopTicks = ticksBetween(stop, Number(price), decimals)
  // Points 0 and 1 are the ends of the entry line.
  movePoint(position, 0, price)
  movePoint(position, 1, price)
}

/** Applies a typed value to a field of the position. Does nothing if the text isn't a number. */
export function applyTypedValue(position: DrawObj, field: PositionField, typedText: string, decimals: number): void {
  if (typedText === '' || Number.isNaN(Number(typedText))) return
  const value = parseTypedNumber(position, field, typedText, decimals)

  switch (field) {
    case 'acountSize':
      position.acountSize = Math.max(value, 1)
      break
    case 'risk':
      position.risk = formatFixed(Math.max(value, 0), 2)
      break
    case 'entryPrice':
      applyEntryPrice(position, value, decimals)
      break
    case 'profitTicks':
      applyExitTicks(position, targetOf(position), value, decimals)
      break
    case 'stopTicks':
      applyExitTicks(position, stopOf(position), value, decimals)
      break
    case 'profitPrice':
      applyExitPrice(position, targetOf(position), value, decimals)
      break
    case 'stopPrice':
      applyExitPrice(position, stopOf(position), value, decimals)
      break
  }
}
