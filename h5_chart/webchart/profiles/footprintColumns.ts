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

export interface FootprintCells {
  readonly columns: readonly FootprintColumn[]
  /** In rows, not in cells. */
  readonly area: ValueArea | undefined
  /** So many rows make a cell. */
  readonly shared: number
  readonly options: FootprintOptions
}

/** By the bar's volumes: a list that is replaced when one of them changes. New settings are a new record. */
const known = new WeakMap<readonly number[], FootprintCells>()

/**
 * What the cells of a bar show. A hundred bars have thousands of them in every frame, so they are worked out once. Who has no
 * time for that now gets what there is.
 */
export function footprintCells(bar: FootprintBar, options: FootprintOptions): FootprintCells
export function footprintCells(
  bar: FootprintBar,
  options: FootprintOptions,
  shared: number,
  hasTime: boolean,
): FootprintCells | undefined
export function footprintCells(bar: FootprintBar, options: FootprintOptions, shared = 1, hasTime = true) {
  const { volumns = [] } = bar
  const found = known.get(volumns)
  if (!hasTime || (found?.options === options && found.shared === shared)) return found
  const area = found?.options === options ? found.area : areaOf(bar, options)
  const cells = { columns: columnsOf(bar, options, shared), area, shared, options }
  known.set(volumns, cells)
  return cells
}

function areaOf({ buyVols = [], sellVols = [], volumns = [] }: FootprintBar, { type, volumnPoint }: FootprintOptions) {
  const volume = type === footprintLayout.DELTA ? buyVols.map((buys, row) => buys - sellVols[row]) : volumns
  return calcPocHandle({ volume }, volumnPoint)
}

/** The volumes of cells that hold so many rows each. */
function sharedVolumes(volumes: readonly number[], shared: number): readonly number[] {
  if (shared === 1) return volumes
  const sums: number[] = []
  for (let first = 0; first < volumes.length; first += shared) {
    let sum = 0
    for (let row = first; row < first + shared && row < volumes.length; row++) sum += volumes[row]
    sums.push(sum)
  }
  return sums
}

function columnsOf(bar: FootprintBar, options: FootprintOptions, shared: number): FootprintColumn[] {
  const volumesOf = (side: 'buyVols' | 'sellVols' | 'volumns') => sharedVolumes(bar[side] ?? [], shared)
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
  if (options.type === footprintLayout.TOTAL) {
    return [column(volumesOf('volumns'), shaded(options.sumBgs, options.sumBg))]
  }
  const [buys, sells] = [volumesOf('buyVols'), volumesOf('sellVols')]
  if (options.type === footprintLayout.DELTA) {
    const deltas = buys.map((volume, row) => volume - sells[row])
    return [column(deltas, (value) => (value < 0 ? sell(value) : buy(value)))]
  }
  return [column(sells, sell), column(buys, buy)]
}
