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

/** Returns those of some ascending numbers that belong to runs of at least `minLength` consecutive ones. */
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

export interface PriceRange {
  readonly low: number
  readonly high: number
}

/** An imbalanced cell of a footprint, and its prices. It covers one row, or several rows that are combined. */
export interface Imbalance extends PriceRange {
  /** Index of the cell's lowest row. */
  readonly row: number
  readonly isBuy: boolean
  /** Whether the imbalance is extended to the right. */
  readonly isZone: boolean
}

interface CachedImbalances {
  readonly rule: ImbalanceRule
  readonly rowsPerCell: number
  /** First the sells, then the buys. */
  readonly imbalances: readonly Imbalance[]
}

/** Caches the imbalances of each bar. The key is the bar's `volumns` list, which is replaced when a volume changes. */
const cachedImbalances = new WeakMap<readonly number[], CachedImbalances>()

/**
 * Returns the imbalances of a bar. A cell of several rows is imbalanced if one of its rows is.
 *
 * The result is cached, because it is needed in every frame. Without `mayCompute`, returns the cached result even if it
 * is outdated, or undefined if there is none.
 */
export function getImbalances(bar: FootprintBar, rule: ImbalanceRule, rowsPerCell = 1, mayCompute = true) {
  if (!bar.volumns?.length) return undefined
  const cached = cachedImbalances.get(bar.volumns)
  // The settings are another object after the user has changed them.
  const isCurrent = cached?.rule === rule && cached.rowsPerCell === rowsPerCell
  if (isCurrent || !mayCompute) return cached?.imbalances

  const imbalances = computeImbalances(bar, rule, rowsPerCell)
  cachedImbalances.set(bar.volumns, { rule, rowsPerCell, imbalances })
  return imbalances
}

function computeImbalances(bar: FootprintBar, rule: ImbalanceRule, rowsPerCell: number): Imbalance[] {
  const { priceRange = [] } = bar
  const { sellRows, buyRows } = findImbalancedRows(bar, rule.imbalanceMultiple / 100)
  // A cell joins `rowsPerCell` rows, and is identified by its lowest row.
  const createImbalances = (rows: readonly number[], isBuy: boolean): Imbalance[] => {
    // Zones need at least `imbalanceSize` adjacent rows.
    const zoneRows = getConsecutiveNumbers(rows, rule.imbalanceSize)
    const zoneCells = cellsOfRows(zoneRows, rowsPerCell)
    return Array.from(cellsOfRows(rows, rowsPerCell), (cell) => ({
      row: cell,
      low: priceRange[cell],
      // The uppermost cell may have fewer rows than the others.
      high: priceRange[Math.min(cell + rowsPerCell, priceRange.length - 1)],
      isBuy,
      isZone: zoneCells.has(cell),
    }))
  }
  return [...createImbalances(sellRows, false), ...createImbalances(buyRows, true)]
}

function findImbalancedRows({ buyVols = [], sellVols = [], volumns = [] }: FootprintBar, multiple: number) {
  const sellRows: number[] = []
  const buyRows: number[] = []
  for (let row = 0; row + 1 < volumns.length; row++) {
    // Compares the sells with the buys of the next higher row, because the ask price is above the bid price. 1 means
    // that the sells are much larger, 2 that the buys are.
    const largerSide = isImbalanced(sellVols[row], buyVols[row + 1], multiple)
    if (largerSide === 1) sellRows.push(row)
    if (largerSide === 2) buyRows.push(row + 1)
  }
  return { sellRows, buyRows }
}

/** Returns the cells that contain some of the given rows. A cell is identified by its lowest row. */
const cellsOfRows = (rows: readonly number[], rowsPerCell: number): Set<number> =>
  new Set(rows.map((row) => row - (row % rowsPerCell)))

/**
 * Returns the index of the bar that ends an imbalance zone: the first one that trades through an edge of the zone, from
 * `startIndex` on towards newer bars. Returns -1 if no bar up to `newestIndex` does.
 */
export function findZoneEnd(zone: PriceRange, bars: readonly KLinePoint[], startIndex: number, newestIndex: number) {
  for (let i = startIndex; i >= newestIndex; i--) {
    if (tradesThrough(bars[i], zone.low) || tradesThrough(bars[i], zone.high)) return i
  }
  return -1
}

/** The prices at which bars have traded. */
class TradedPrices {
  /**
   * Without overlaps. The range that was extended last comes first, because it contains most of the following bars, and
   * thousands of bars are checked in every frame.
   */
  private ranges: PriceRange[] = []

  /** Returns whether the bars have traded at all prices from `low` to `high`, and beyond both. */
  includeRange(low: number, high: number): boolean {
    for (const range of this.ranges) if (range.low < low && range.high > high) return true
    return false
  }

  include(price: number): boolean {
    return this.includeRange(price, price)
  }

  add({ l, h }: KLinePoint): void {
    const extended = { low: l, high: h }
    const otherRanges: PriceRange[] = []
    // Merges the bar with all ranges that it overlaps.
    for (const range of this.ranges) {
      if (range.low < h && range.high > l) {
        extended.low = Math.min(extended.low, range.low)
        extended.high = Math.max(extended.high, range.high)
      } else otherRanges.push(range)
    }
    this.ranges = [extended, ...otherRanges]
  }
}

export interface BarZone {
  readonly barIndex: number
  readonly zone: Imbalance
}

/**
 * Returns the imbalance zones that begin left of the view and reach into it, because no bar in between has traded
 * through them. Searches from the view towards older bars, and ends as soon as the bars left of the view have traded at
 * all visible prices. That usually takes few bars, even in a long history.
 */
export function findZonesReachingView(
  bars: readonly KLinePoint[],
  footprints: readonly FootprintBar[],
  oldestVisibleIndex: number,
  visiblePrices: PriceRange,
  findImbalances: (bar: FootprintBar) => readonly Imbalance[] | undefined,
): BarZone[] {
  const reachingZones: BarZone[] = []
  /** The prices of the bars between the checked bar and the view. */
  const tradedPrices = new TradedPrices()
  for (let barIndex = oldestVisibleIndex + 1; barIndex < footprints.length; barIndex++) {
    const bar = bars[barIndex]
    // Newer bars have traded at all prices of this bar. So its zones have all ended, and it adds no prices.
    if (tradedPrices.includeRange(bar.l, bar.h)) continue

    const isVisible = bar.h >= visiblePrices.low && bar.l <= visiblePrices.high
    const imbalances = isVisible ? findImbalances(footprints[barIndex]) : undefined
    for (const imbalance of imbalances ?? []) {
      // A zone ends when a newer bar trades through one of its edges.
      const hasEnded = tradedPrices.include(imbalance.low) || tradedPrices.include(imbalance.high)
      if (imbalance.isZone && !hasEnded) reachingZones.push({ barIndex, zone: imbalance })
    }
    tradedPrices.add(bar)
    if (tradedPrices.includeRange(visiblePrices.low, visiblePrices.high)) break
  }
  return reachingZones
}
