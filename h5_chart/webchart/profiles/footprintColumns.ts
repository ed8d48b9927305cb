/**
 * Computes the columns of a footprint beside a bar's narrow candle: their positions, and the values and colours of
 * their cells. A cell shows the volume of one price row, or of several rows if they are very low.
 */
import { calcPocHandle } from '../objects/valueArea'
import type { _PanelParam } from '../state/records'
import type { ValueArea } from '../state/volumeProfiles'
import { DecimalSub } from '../vocabulary/decimals'
import { type FootprintOptions, footprintLayout } from '../vocabulary/footprintOptions'
import type { FootprintBar } from './footprintData'

/** Sizes and positions of a footprint in px. Positions are relative to the centre of the bar. */
export interface FootprintMetrics {
  readonly candleWidth: number
  readonly columnWidth: number
  readonly gap: number
  /** The left edge of each column. */
  readonly columnLefts: readonly number[]
  /** The left and the right edge of the footprint, including its candle. */
  readonly left: number
  readonly right: number
}

export function getFootprintMetrics({ wItemRect }: Pick<_PanelParam, 'wItemRect'>, layout: number): FootprintMetrics {
  // `wItemRect` is the width of an ordinary candle's body. The other sizes are fractions of `width`.
  const width = (wItemRect * 5) / 4
  const candleWidth = (width * 3) / 20
  const gap = width / 40
  const hasTwoColumns = layout === footprintLayout.SELL_AND_BUY
  const singleColumnWidth = (width * 18) / 20
  const columnWidth = hasTwoColumns ? singleColumnWidth / 2 : singleColumnWidth
  // All positions are relative to the centre of the candle. The right column is half a pixel closer to the candle than
  // the left one.
  const rightColumnX = candleWidth / 2 + gap - 0.5
  const leftColumnX = -candleWidth / 2 - columnWidth - gap
  return {
    candleWidth,
    columnWidth,
    gap,
    columnLefts: hasTwoColumns ? [leftColumnX, rightColumnX] : [rightColumnX],
    left: hasTwoColumns ? leftColumnX : -candleWidth / 2,
    right: rightColumnX + columnWidth,
  }
}

/** Returns the bought minus the sold volume of a bar. */
export const deltaOf = ({ inV, outV }: FootprintBar): number => DecimalSub(inV, outV)

/** The values and colours of a column's cells, lowest price first. */
interface FootprintColumn {
  readonly values: readonly number[]
  readonly colors: readonly string[]
}

export interface FootprintCells {
  readonly columns: readonly FootprintColumn[]
  /** Row indexes of the value area. They count rows, even if a cell covers several of them. */
  readonly valueArea: ValueArea | undefined
  readonly rowsPerCell: number
  readonly options: FootprintOptions
}

/**
 * Caches the cells of each bar. The key is the bar's `volumns` list, which is replaced when a volume changes. Cells are
 * computed again if `options` is another object, because the settings have changed then.
 */
const cachedCells = new WeakMap<readonly number[], FootprintCells>()

/**
 * Returns the cells of a bar's footprint. They are cached, because a hundred bars have thousands of cells in every
 * frame. Without `mayCompute`, returns the cached cells even if they are outdated, or undefined if there are none.
 */
export function getFootprintCells(bar: FootprintBar, options: FootprintOptions, rowsPerCell = 1, mayCompute = true) {
  const { volumns = [] } = bar
  const cachedResult = cachedCells.get(volumns)
  const hasSameOptions = cachedResult?.options === options
  const isCurrent = hasSameOptions && cachedResult.rowsPerCell === rowsPerCell
  if (isCurrent || !mayCompute) return cachedResult

  const valueArea = hasSameOptions ? cachedResult.valueArea : computeValueArea(bar, options)
  const cells = { columns: createColumns(bar, options, rowsPerCell), valueArea, rowsPerCell, options }
  cachedCells.set(volumns, cells)
  return cells
}

function computeValueArea(bar: FootprintBar, { type, volumnPoint }: FootprintOptions): ValueArea | undefined {
  const { buyVols = [], sellVols = [], volumns = [] } = bar
  const volume = type === footprintLayout.DELTA ? buyVols.map((buys, row) => buys - sellVols[row]) : volumns
  return calcPocHandle({ volume }, volumnPoint)
}

/** Returns the volume of each cell, which is the sum of its rows. */
function sumCellVolumes(rowVolumes: readonly number[], rowsPerCell: number): readonly number[] {
  if (rowsPerCell === 1) return rowVolumes
  const sums: number[] = []
  for (let firstRow = 0; firstRow < rowVolumes.length; firstRow += rowsPerCell) {
    // The uppermost cell may have fewer rows than the others.
    const endRow = Math.min(firstRow + rowsPerCell, rowVolumes.length)
    let sum = 0
    for (let row = firstRow; row < endRow; row++) sum += rowVolumes[row]
    sums.push(sum)
  }
  return sums
}

function createColumns(bar: FootprintBar, options: FootprintOptions, rowsPerCell: number): FootprintColumn[] {
  const { buyVols = [], sellVols = [], volumns = [] } = bar
  const { isGradient, sellBgs, sellBg, buyBgs, buyBg, sumBgs, sumBg } = options
  const createColorScale = (shades: readonly string[], color: string): ColorScale =>
    isGradient ? createGradient(shades, bar) : () => color
  if (options.type === footprintLayout.TOTAL) {
    return [createColumn(sumCellVolumes(volumns, rowsPerCell), createColorScale(sumBgs, sumBg))]
  }

  const buys = sumCellVolumes(buyVols, rowsPerCell)
  const sells = sumCellVolumes(sellVols, rowsPerCell)
  const buyColor = createColorScale(buyBgs, buyBg)
  const sellColor = createColorScale(sellBgs, sellBg)
  if (options.type === footprintLayout.DELTA) {
    const deltas = buys.map((volume, cell) => volume - sells[cell])
    return [createColumn(deltas, (delta) => (delta < 0 ? sellColor(delta) : buyColor(delta)))]
  }
  return [createColumn(sells, sellColor), createColumn(buys, buyColor)]
}

/** Returns the colour of a cell with the given value. */
type ColorScale = (value: number) => string

const createColumn = (values: readonly number[], colorScale: ColorScale): FootprintColumn => ({
  values,
  colors: values.map(colorScale),
})

/** Chooses one of four shades. It depends on the value as a fraction of the bar's delta, in steps of a quarter. */
function createGradient(shades: readonly string[], bar: FootprintBar): ColorScale {
  const delta = Math.abs(deltaOf(bar))
  return (value) => {
    // 0 / 0 counts as 0. Any other value has the darkest shade if the delta is 0.
    const quarters = Math.trunc((4 * Math.abs(value)) / delta) || 0
    return shades[Math.min(quarters, 3)] ?? '#ffffff'
  }
}
