/**
 * Finds the imbalances of a footprint: rows where one side traded much more than the other. Buyers pay the ask price,
 * and sellers get the bid price below it. Therefore, the sold volume of a row is compared with the bought volume of the
 * next higher row.
 *
 * Several adjacent imbalanced rows are extended to the right as zones. The zone of each row ends at the first bar that
 * trades through it.
 */
import type { KLinePoint } from '../state/records'
import type { FootprintBar } from './footprintData'
import { tradesThrough } from './lineEnds'

/** Returns which of two volumes is much larger: 1 for the first, 2 for the second, 0 for neither. */
export function isImbalanced(first: number, second: number, multiple: number): 0 | 1 | 2 {
  if (first > second * multiple) return 1
  return second > first * multiple ? 2 : 0
}

/** Returns the numbers that belong to runs of at least `minLength` consecutive numbers. */
export function getConsecutiveNumbers(numbers: readonly number[], minLength: number): number[] {
  const runs: number[][] = []
  for (const [i, number] of numbers.entries()) {
    if (i > 0 && number === numbers[i - 1] + 1) runs[runs.length - 1].push(number)
    else runs.push([number])
  }
  return runs.filter(({ length }) => length >= minLength).flat()
}

interface ImbalanceRule {
  /** Minimum ratio of the larger side to the smaller one, in percent: 300 is three times as large. */
  readonly imbalanceMultiple: number
  /** Imbalanced rows become zones if at least this many of them are adjacent. */
  readonly imbalanceSize: number
}

/** An imbalance that is extended to the right. It covers one row, or a cell that combines several rows. */
interface Zone {
  readonly row: number
  readonly isBuy: boolean
}

/** Row indexes of a bar's imbalances. A cell of several rows has the index of its first row. */
interface Imbalances extends ImbalanceRule {
  readonly sells: readonly number[]
  readonly buys: readonly number[]
  readonly zones: readonly Zone[]
  readonly rowsPerCell: number
}

/** Caches the imbalances of each bar. The key is the bar's `volumns` list, which is replaced when a volume changes. */
const cachedImbalances = new WeakMap<readonly number[], Imbalances>()

/**
 * Returns the imbalances of a bar. A cell of several rows is imbalanced if one of its rows is.
 *
 * The result is cached, because it is needed in every frame. Without `mayCompute`, returns the cached result even if it
 * is outdated, or undefined if there is none.
 */
export function getImbalances(
  { buyVols = [], sellVols = [], volumns }: FootprintBar,
  { imbalanceMultiple, imbalanceSize }: ImbalanceRule,
  rowsPerCell = 1,
  mayCompute = true,
): Imbalances | undefined {
  if (!volumns?.length) return undefined
  const cachedResult = cachedImbalances.get(volumns)
  const hasSameRule =
    cachedResult?.imbalanceMultiple === imbalanceMultiple && cachedResult.imbalanceSize === imbalanceSize
  if (!mayCompute || (hasSameRule && cachedResult.rowsPerCell === rowsPerCell)) return cachedResult

  const sellRows: number[] = []
  const buyRows: number[] = []
  for (let row = 0; row + 1 < volumns.length; row++) {
    const largerSide = isImbalanced(sellVols[row], buyVols[row + 1], imbalanceMultiple / 100)
    if (largerSide === 1) sellRows.push(row)
    if (largerSide === 2) buyRows.push(row + 1)
  }
  const getCellStarts = (rows: readonly number[]) =>
    rowsPerCell === 1 ? rows : [...new Set(rows.map((row) => row - (row % rowsPerCell)))]
  const createZones = (rows: readonly number[], isBuy: boolean): Zone[] =>
    getCellStarts(getConsecutiveNumbers(rows, imbalanceSize)).map((row) => ({ row, isBuy }))
  const zones = [...createZones(sellRows, false), ...createZones(buyRows, true)]
  const imbalances = {
    imbalanceMultiple,
    imbalanceSize,
    rowsPerCell,
    sells: getCellStarts(sellRows),
    buys: getCellStarts(buyRows),
    zones,
  }
  cachedImbalances.set(volumns, imbalances)
  return imbalances
}

/**
 * Returns the index of the bar that ends an imbalance zone: the first one that trades through an edge of the zone, from
 * `startIndex` on towards newer bars. Returns -1 if no bar up to `newestIndex` does.
 */
export function findZoneEnd(
  edges: readonly [bottom: number, top: number],
  bars: readonly KLinePoint[],
  startIndex: number,
  newestIndex: number,
): number {
  for (let i = startIndex; i >= newestIndex; i--) if (edges.some((price) => tradesThrough(bars[i], price))) return i
  return -1
}

interface PriceRange {
  readonly low: number
  readonly high: number
}

interface BarZone {
  readonly barIndex: number
  readonly zone: Zone
  /** The lower and the upper price of the zone. */
  readonly edges: readonly [bottom: number, top: number]
}

/** Returns the zones of a bar with their prices. */
export function getBarZones(barIndex: number, { priceRange = [] }: FootprintBar, imbalances: Imbalances): BarZone[] {
  const lastEdgeIndex = priceRange.length - 1
  return imbalances.zones.map((zone) => ({
    barIndex,
    zone,
    edges: [priceRange[zone.row], priceRange[Math.min(zone.row + imbalances.rowsPerCell, lastEdgeIndex)]],
  }))
}

/**
 * Returns the imbalance zones that begin left of the view and reach into it, because no bar in between has traded
 * through them. The search ends as soon as the bars left of the view have traded at all visible prices. That usually
 * takes few bars, even in a long history.
 */
export function findZonesReachingView(
  bars: readonly KLinePoint[],
  footprints: readonly FootprintBar[],
  oldestVisibleIndex: number,
  visiblePrices: PriceRange,
  findImbalances: (bar: FootprintBar) => Imbalances | undefined,
): BarZone[] {
  const reachingZones: BarZone[] = []
  /** The price ranges in which newer bars have traded, without overlaps. */
  let tradedRanges: PriceRange[] = []
  /**
   * The traded range that was extended last. It is checked first, because it contains most of the following bars, and
   * thousands of bars are checked in every frame.
   */
  let lastExtended: PriceRange = { low: Number.POSITIVE_INFINITY, high: Number.NEGATIVE_INFINITY }
  const wasTraded = (bottom: number, top = bottom) => tradedRanges.some(({ low, high }) => low < bottom && high > top)
  for (let index = oldestVisibleIndex + 1; index < footprints.length; index++) {
    const { l, h } = bars[index]
    // Skips a bar if newer bars have traded in its whole price range. A zone ends when a newer bar trades through one
    // of its edges, so none of the bar's zones is left.
    if ((lastExtended.low < l && lastExtended.high > h) || wasTraded(l, h)) continue
    const isVisible = h >= visiblePrices.low && l <= visiblePrices.high
    const imbalances = isVisible && findImbalances(footprints[index])
    if (imbalances) {
      const zones = getBarZones(index, footprints[index], imbalances)
      reachingZones.push(...zones.filter(({ edges }) => !edges.some((price) => wasTraded(price))))
    }
    const overlappingRanges = tradedRanges.filter(({ low, high }) => low < h && high > l)
    tradedRanges = tradedRanges.filter((range) => !overlappingRanges.includes(range))
    lastExtended = {
      low: Math.min(l, ...overlappingRanges.map(({ low }) => low)),
      high: Math.max(h, ...overlappingRanges.map(({ high }) => high)),
    }
    tradedRanges.push(lastExtended)
    if (wasTraded(visiblePrices.low, visiblePrices.high)) break
  }
  return reachingZones
}
