/** Converts and rounds the sizes of orders. Screens show sizes in lots, and requests contain them in units. */
import { DecimalDiv, DecimalModulo, DecimalMul, DecimalSub } from '../../webchart/engine'
import { toPlainNumberText } from '../format/numbers'
import { t } from '../locales/translator'
import type { Stock } from '../records'

/** Converts lots to units. The size of a stock order is in units already. */
export const unitsOf = (
  lots: number | string,
  { isStock, contractSize }: Pick<Stock, 'isStock' | 'contractSize'>,
): number => (isStock ? Number(lots) : DecimalMul(lots, contractSize))

/** Returns lots as the text of an input field, or "0" if they are unknown. */
export const lotsText = (lots: number | undefined): string => String(toPlainNumberText(lots))

/** Means that the user hasn't selected a part, such as a quarter of the largest possible order, but types the lots. */
export const noPart = -1
/**
 * The parts of the largest possible order, or of an order to close, that the user can select. `value` is the
 * divisor: 4 for a quarter.
 */
export const orderPartOptions = () => [
  { value: 4, label: '1/4' },
  { value: 3, label: '1/3' },
  { value: 2, label: '1/2' },
  { value: 1, label: t('chart.allClose') },
]

type VolumeRules = Pick<Stock, 'minVolume' | 'volumeStep'>

const roundToStep = (lots: number, { volumeStep }: VolumeRules) => DecimalSub(lots, DecimalModulo(lots, volumeStep))
const raiseToMinimum = (lots: number, { minVolume = 0 }: VolumeRules) => Math.max(lots, minVolume)

/** Returns the lots for a new order: a part of the largest order that the free margin allows. */
export function lotsToOpen(maxLots: number, divisor: number, rules: VolumeRules): number {
  if (divisor === 1) return maxLots
  const partLots = DecimalDiv(maxLots, divisor)
  return roundToStep(raiseToMinimum(partLots, rules), rules)
}

/**
 * Returns the lots to close: a part of an open order, but at least the minimum volume. An order that was partly closed
 * before may be smaller than the minimum, and is then closed completely.
 */
export function lotsToClose(orderLots: number, divisor: number, rules: VolumeRules): number {
  if (divisor === 1) return orderLots
  const partLots = roundToStep(DecimalDiv(orderLots, divisor), rules)
  return Math.min(raiseToMinimum(partLots, rules), orderLots)
}
