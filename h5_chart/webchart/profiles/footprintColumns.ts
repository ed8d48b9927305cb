/** Where the columns of a footprint stand beside a bar's narrow candle, and what each of their cells shows. */
import { calcPocHandle } from '../objects/valueArea'
import type { _PanelParam } from '../state/records'
import type { ValueArea } from '../state/volumeProfiles'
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
  readonly colors: readonly string[]
}

interface FootprintCells {
  readonly columns: readonly FootprintColumn[]
  readonly area: ValueArea | undefined
}

/** By the bar's volumes: a list that is replaced when one of them changes. New settings are a new record. */
const known = new WeakMap<readonly number[], FootprintCells & { readonly options: FootprintOptions }>()

/** What the cells of a bar show. A hundred bars have thousands of them in every frame, so they are worked out once. */
export function footprintCells(bar: FootprintBar, options: FootprintOptions): FootprintCells {
  const { volumns = [] } = bar
  const found = known.get(volumns)
  if (found?.options === options) return found
  const cells = { ...cellsOf(bar, options), options }
  known.set(volumns, cells)
  return cells
}

function cellsOf(bar: FootprintBar, options: FootprintOptions): FootprintCells {
  const { buyVols = [], sellVols = [], volumns = [] } = bar
  const delta = Math.abs(deltaOf(bar))
  /** The whole quarters that a value makes of the bar's delta choose among the four shades. */
  const shaded = (shades: readonly string[], color: string) => (value: number) =>
    options.isGradient ? (shades[Math.min(Math.trunc((4 * Math.abs(value)) / delta) || 0, 3)] ?? '#ffffff') : color
  const sell = shaded(options.sellBgs, options.sellBg)
  const buy = shaded(options.buyBgs, options.buyBg)
  const column = (values: readonly number[], colorOf: (value: number) => string) => ({
    values,
    colors: values.map(colorOf),
  })
  const areaOf = (volume: readonly number[]) => calcPocHandle({ volume }, options.volumnPoint)
  if (options.type === footprintLayout.TOTAL) {
    return { columns: [column(volumns, shaded(options.sumBgs, options.sumBg))], area: areaOf(volumns) }
  }
  if (options.type === footprintLayout.DELTA) {
    const deltas = buyVols.map((volume, row) => volume - sellVols[row])
    return { columns: [column(deltas, (value) => (value < 0 ? sell(value) : buy(value)))], area: areaOf(deltas) }
  }
  return { columns: [column(sellVols, sell), column(buyVols, buy)], area: areaOf(volumns) }
}
