/** Where the columns of a footprint stand beside a bar's narrow candle, and what each of their cells shows. */
import type { _PanelParam } from '../state/records'
import { DecimalSub } from '../vocabulary/decimals'
import { type FootprintOptions, footprintLayout } from '../vocabulary/footprintOptions'
import type { FootprintBar } from './footprintData'

/** In px; places are distances from the centre of the bar. */
export interface FootprintPlaces {
  readonly candleWidth: number
  readonly columnWidth: number
  readonly gap: number
  /** The left edges of the columns. */
  readonly columns: readonly number[]
  /** From where to where the bar reaches. */
  readonly left: number
  readonly right: number
}

export function footprintPlaces({ wItemRect }: Pick<_PanelParam, 'wItemRect'>, type: number): FootprintPlaces {
  const width = (wItemRect * 5) / 4
  const candleWidth = (width * 3) / 20
  const gap = width / 40
  const hasTwo = type === footprintLayout.SELL_AND_BUY
  const columnWidth = (width * (hasTwo ? 9 : 18)) / 20
  const rightColumn = candleWidth / 2 + gap - 0.5
  const leftColumn = -candleWidth / 2 - columnWidth - gap
  return {
    candleWidth,
    columnWidth,
    gap,
    columns: hasTwo ? [leftColumn, rightColumn] : [rightColumn],
    left: hasTwo ? leftColumn : -candleWidth / 2,
    right: rightColumn + columnWidth,
  }
}

/** Bought less sold. */
export const deltaOf = ({ inV, outV }: FootprintBar): number => DecimalSub(inV, outV)

interface FootprintColumn {
  readonly values: readonly number[]
  colorOf(value: number): string
}

/** The columns of a bar, and the values among which the busiest row and the value area are sought. */
export function footprintColumns(bar: FootprintBar, options: FootprintOptions) {
  const { buyVols = [], sellVols = [], volumns = [] } = bar
  const delta = Math.abs(deltaOf(bar))
  /** The whole quarters that a value makes of the bar's delta choose among the four shades. */
  const shaded = (shades: readonly string[], color: string) => (value: number) =>
    options.isGradient ? (shades[Math.min(Math.trunc((4 * Math.abs(value)) / delta) || 0, 3)] ?? '#ffffff') : color
  const sell = shaded(options.sellBgs, options.sellBg)
  const buy = shaded(options.buyBgs, options.buyBg)
  const only = (values: readonly number[], colorOf: FootprintColumn['colorOf']) => ({
    weights: values,
    columns: [{ values, colorOf }],
  })
  if (options.type === footprintLayout.TOTAL) return only(volumns, shaded(options.sumBgs, options.sumBg))
  if (options.type === footprintLayout.DELTA) {
    const deltas = buyVols.map((volume, row) => volume - sellVols[row])
    return only(deltas, (value) => (value < 0 ? sell(value) : buy(value)))
  }
  const columns: readonly FootprintColumn[] = [
    { values: sellVols, colorOf: sell },
    { values: buyVols, colorOf: buy },
  ]
  return { weights: volumns, columns }
}
