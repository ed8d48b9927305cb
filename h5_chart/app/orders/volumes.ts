/** How large an order is: lots as screens show them, units as orders carry them, and parts that fit the symbol's steps. */
import { DecimalDiv, DecimalModulo, DecimalMul, DecimalSub } from '../../webchart/engine'
import { t } from '../locales/translator'
import type { Stock } from '../records'

export const unitsOf = (
  lots: number | string,
  { isStock, contractSize }: Pick<Stock, 'isStock' | 'contractSize'>,
): number => (isStock ? Number(lots) : DecimalMul(lots, contractSize))

/** No part is chosen: the lots were typed. */
export const noPart = -1
export const partOptions = () => [
  { value: 4, label: '1/4' },
  { value: 3, label: '1/3' },
  { value: 2, label: '1/2' },
  { value: 1, label: t('chart.allClose') },
]

type VolumeRules = Pick<Stock, 'minVolume' | 'volumeStep'>

const cut = (lots: number, { volumeStep }: VolumeRules) => DecimalSub(lots, DecimalModulo(lots, volumeStep))
const raise = (lots: number, { minVolume = 0 }: VolumeRules) => Math.max(lots, minVolume)

/** A part of what the free margin allows. */
export const partToOpen = (most: number, part: number, rules: VolumeRules): number =>
  part === 1 ? most : cut(raise(DecimalDiv(most, part), rules), rules)

/** A part of a held order. What an earlier close left may be less than the least volume. */
export const partToClose = (held: number, part: number, rules: VolumeRules): number =>
  part === 1 ? held : Math.min(raise(cut(DecimalDiv(held, part), rules), rules), held)
